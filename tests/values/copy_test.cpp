// Copies of values: equal to what they were made from, and on their own.
#include <gtest/gtest.h>

#include <vector>

#include "core/base/undo.hpp"
#include "core/memory/locked.hpp"
#include "core/memory/manager.hpp"
#include "core/notes/notes.hpp"
#include "tests/support/all_kinds.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"
#include "vyr/compare_copy.h"
#include "vyr/link.h"
#include "vyr/memory.h"
#include "vyr/memory_handles.h"
#include "vyr/settings.h"

namespace vyr::test {
namespace {

// Each sample is copied, the copy is copied again, and the first copy is freed before the second
// is looked at. A second copy that still pointed into the first would show up there.
TEST(Copy, EveryKindInEveryForm)
{
    TableBuilder types;
    const AllKinds kinds(types);
    inAnyMemory([&] {
        World world(types);
        for (const KindSample& sample : kinds.samples()) {
            SCOPED_TRACE(sample.name);
            // NULL asks the copier to allocate the value. The caller then owns it and gives it
            // back with vyrFreePDU.
            void* copy = nullptr;
            ASSERT_EQ(vyrCpyValue(&world, sample.pdu, sample.value, &copy), 0);
            EXPECT_EQ(vyrCmpValue(&world, sample.pdu, sample.value, copy), 0);

            // Of a value in the memory manager's storage, which is gone when the copy is looked at.
            void* second = nullptr;
            ASSERT_EQ(vyrCpyValue(&world, sample.pdu, copy, &second), 0);
            EXPECT_EQ(vyrFreePDU(&world, sample.pdu, copy), 0);
            EXPECT_EQ(vyrCmpValue(&world, sample.pdu, sample.value, second), 0);
            EXPECT_EQ(vyrFreePDU(&world, sample.pdu, second), 0);

            // Among the others there are empty and missing ones.
            for (const void* other : sample.others) {
                copy = nullptr;
                ASSERT_EQ(vyrCpyValue(&world, sample.pdu, other, &copy), 0);
                EXPECT_EQ(vyrCmpValue(&world, sample.pdu, other, copy), 0);
                // A result of 1 means different. Without this check, a comparison that finds
                // everything equal would make the checks above worthless.
                EXPECT_EQ(vyrCmpValue(&world, sample.pdu, sample.value, copy), 1);
                EXPECT_EQ(vyrFreePDU(&world, sample.pdu, copy), 0);
            }
        }
    });
}

// The list entry and its element type are changed by hand so that an element has size 0. Three
// elements then come to 3 * 0 = 0 bytes, and copying has to cope with a list that has a count but
// no storage to speak of.
TEST(Copy, NullsThatTakeNoRoom)
{
    inAnyMemory([] {
        TableBuilder types;
        const Type nulls = types.sequenceOf(types.null()).as<Counted<std::uint8_t>>();
        World world(types.pdu(nulls));
        VyrTypeEntry& list = types.records().types[types.index(nulls)];
        list.count = 0;
        types.records().types[list.index].size = 0;
        // It gives the list an address that is not NULL; with elements of size 0 there is nothing
        // to read from it.
        std::uint8_t none = 0;
        const Counted<std::uint8_t> value{3, &none};
        void* copy = nullptr;
        ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
        EXPECT_EQ(vyrCmpValue(&world, 1, &value, copy), 0);
        EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);
    });
}

// For each sample the first allocation is made to fail, then the second, and so on, until a copy
// gets by without reaching the failure. If a copy takes 3 allocations, n = 1 to 3 must fail
// without a trace and n = 4 succeeds and ends the loop.
TEST(Copy, NothingIsLeftWhenAnAllocationFails)
{
    TableBuilder types;
    const AllKinds kinds(types);
    // The manager has to be in use before the world is built, and it must outlive it.
    const BlockManager::InUse manager;
    World world(types);
    // Counted after the world is set up, so that the world's own blocks are not taken for leaks.
    const std::size_t blocks = BlockManager::liveBlocks();
    for (const KindSample& sample : kinds.samples()) {
        SCOPED_TRACE(sample.name);
        for (long n = 1;; ++n) {
            void* copy = nullptr;
            BlockManager::failAt = n;
            const int code = vyrCpyValue(&world, sample.pdu, sample.value, &copy);
            // The manager sets failAt back to 0 when the failure strikes. A number that is still
            // there means that the copy took fewer than n allocations.
            const bool wasReached = BlockManager::failAt == 0;
            // A failure still pending would otherwise strike in a later call.
            BlockManager::failAt = 0;
            if (!wasReached) {
                EXPECT_EQ(code, 0);
                EXPECT_EQ(vyrFreePDU(&world, sample.pdu, copy), 0);
                break;
            }
            EXPECT_EQ(code, VYR_RC_OUT_OF_MEMORY);
            EXPECT_EQ(copy, nullptr);
            // A leak ends the test at once, because every later count would be off by the same
            // blocks.
            ASSERT_EQ(BlockManager::liveBlocks(), blocks) << "after allocation " << n;
        }
    }
    EXPECT_EQ(BlockManager::liveBlocks(), blocks);
}

// ---- Parts of a value ----

struct Parts
{
    // Bit 0x80 stands for octets. number has no bit and is absent when NULL, and inPlace has room
    // for four octets within the structure itself.
    std::uint8_t present;
    Counted<std::uint8_t> octets;
    Varying<std::uint8_t, 4> inPlace;
    std::int32_t* number;
};

class CopyParts : public ::testing::Test
{
protected:
    // PDU 1 is the sequence, PDU 2 a linked list whose elements are pointers to integers. The body
    // runs after the member initialisers below, so both types exist by then.
    CopyParts() { types.withoutPduTags().pdu(parts).pdu(types.sequenceOf(integer).as<Node<std::int32_t*>*>()); }

    TableBuilder types;
    // The members are initialised in the order of their declaration: types comes first, and
    // automatic tagging is switched on here, before the sequence is made.
    const Type integer = types.automaticTags().integer();
    const Type parts = types.sequence<Parts>("Parts").fields({
        types.field("octets", types.octetString(), &Parts::octets).optional(0x80),
        types.field("inPlace", types.octetString(), &Parts::inPlace),
        types.field("number", integer, &Parts::number).optional(),
    });
    std::int32_t five = 5;
};

TEST_F(CopyParts, MissingAndWrongOnes)
{
    inAnyMemory([&] {
        World world(types);
        // Absent octets, a length that is more than there is room for, a NULL pointer.
        const Parts value{0, {4, reinterpret_cast<std::uint8_t*>(8)}, {99, {1, 2, 3, 4}}, nullptr};
        // The address 8 would fault if it were read. It is not, as the presence bit of octets is
        // clear.
        void* copy = nullptr;
        ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
        const auto& copied = *static_cast<const Parts*>(copy);
        // The wrong count is copied as it stands, together with the four elements that exist. The
        // copier neither corrects it nor reads 99 elements.
        EXPECT_EQ(copied.inPlace.count, 99u);
        EXPECT_EQ(copied.inPlace.elements[3], 4);
        EXPECT_EQ(copied.number, nullptr);
        EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);

        // The last element is a NULL pointer, and it has to remain one in the copy instead of
        // ending the list early.
        Node<std::int32_t*> second{nullptr, nullptr};
        Node<std::int32_t*> first{&second, &five};
        const Node<std::int32_t*>* list = &first;
        ASSERT_EQ(vyrCpyValue(&world, 2, &list, &copy), 0);
        EXPECT_EQ(vyrCmpValue(&world, 2, &list, copy), 0);
        EXPECT_EQ((*static_cast<const Node<std::int32_t*>**>(copy))->next->element, nullptr);
        EXPECT_EQ(vyrFreePDU(&world, 2, copy), 0);
    });
}

// With a decoding length set, the pointer handed in names the caller's buffer, and the whole value
// with all its parts goes there. With a length of 0 the same pointer is ignored and memory is
// allocated.
TEST_F(CopyParts, IntoTheCallersMemory)
{
    inAnyMemory([&] {
        World world(types);
        const Parts value{0x80, pointingTo<std::uint8_t>("octets"), {1, {1}}, &five};
        alignas(8) char area[200];
        void* copy = area;
        vyrSetDecodingLength(&world, sizeof area);
        ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
        EXPECT_EQ(copy, area);
        EXPECT_EQ(vyrCmpValue(&world, 1, &value, copy), 0);
        const auto* const number = reinterpret_cast<const char*>(static_cast<const Parts*>(copy)->number);
        // The structure itself takes the start of the area, so a part it points to must lie
        // strictly behind that.
        EXPECT_TRUE(number > area && number < std::end(area));

        // The structure fits, but its parts do not: "octets" takes 6 bytes and the integer 4,
        // which makes 10 where 8 are left. The caller's pointer stays as it was.
        vyrSetDecodingLength(&world, sizeof(Parts) + 8);
        EXPECT_EQ(vyrCpyValue(&world, 1, &value, &copy), VYR_RC_BUFFER_TOO_SMALL);
        EXPECT_EQ(copy, area);
        // This copy comes from the memory manager, so unlike the one in the area it has to be
        // freed.
        vyrSetDecodingLength(&world, 0);
        ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
        EXPECT_NE(copy, area);
        EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);
    });
}

struct Nested
{
    std::uint8_t present;
    Nested* inner;
};

TEST(Copy, LongListsAndDeepValues)
{
    TableBuilder types;
    const Type nested = types.sequence<Nested>("Nested");
    // The type contains itself, so it has to exist before its fields can be given.
    nested.fields({types.field("inner", nested, &Nested::inner).optional()});
    types.pdu(types.sequenceOf(types.integer()).as<Node<std::int32_t>*>()).pdu(nested);
    World world(types);

    // A copier that made a nested call for each node would need a million stack frames here. The
    // second value is nested in its type, 2000 levels deep, and tests real depth instead of
    // length.
    std::vector<Node<std::int32_t>> nodes(1'000'000);
    for (std::size_t i = 1; i < nodes.size(); ++i) nodes[i - 1].next = &nodes[i];
    const Node<std::int32_t>* list = nodes.data();
    std::vector<Nested> levels(2000);
    for (std::size_t i = 1; i < levels.size(); ++i) levels[i - 1].inner = &levels[i];

    // A value of PDU 1 is the pointer to the first node, so the address of that pointer is passed.
    // A value of PDU 2 is the structure itself.
    const void* const values[] = {&list, levels.data()};
    for (const int pdu : {1, 2}) {
        void* copy = nullptr;
        ASSERT_EQ(vyrCpyValue(&world, pdu, values[pdu - 1], &copy), 0);
        EXPECT_EQ(vyrCmpValue(&world, pdu, values[pdu - 1], copy), 0);
        EXPECT_EQ(vyrFreePDU(&world, pdu, copy), 0);
    }
}

// ---- Open and contained types ----

class CopyEncodings : public ::testing::Test
{
protected:
    // PDU 1 is the integer, PDU 2 the open type and PDU 3 the octet string that contains the
    // integer. The numbers in the open values below refer to this order.
    CopyEncodings()
    {
        types.withoutPduTags()
            .pdu(integer)
            .pdu(types.openType().as<VyrOpenTypeValue>())
            .pdu(types.containing(types.octetString(), integer).as<Contained<std::int32_t>>());
    }
    TableBuilder types;
    const Type integer = types.integer().as<std::int32_t>();
    std::int32_t five = 5;
    char x[1] = {'x'};
};

// Both forms, encoded and decoded, are present in the source, and each flag takes one of them out
// of the copy. With both flags set the copy has neither and the call still succeeds.
TEST_F(CopyEncodings, FormsThatAreLeftOut)
{
    World world(types);
    const VyrOpenTypeValue open{1, 1, x, &five};
    const Contained<std::int32_t> contained{pointingTo<std::uint8_t>("x"), &five};
    for (const std::uint32_t flags : {0, DONT_DO_ENCODED, DONT_DO_DECODED, DONT_DO_ENCODED | DONT_DO_DECODED}) {
        SCOPED_TRACE(flags);
        vyrSetEncodingFlags(&world, flags);
        void* copy = nullptr;
        ASSERT_EQ(vyrCpyValue(&world, 2, &open, &copy), 0);
        const auto& copiedOpen = *static_cast<const VyrOpenTypeValue*>(copy);
        EXPECT_EQ(copiedOpen.encoding == nullptr, (flags & DONT_DO_ENCODED) != 0);
        // The length has to go with the encoding: a NULL pointer beside a length of 1 would make
        // the next reader go astray.
        EXPECT_EQ(copiedOpen.length, flags & DONT_DO_ENCODED ? 0u : 1u);
        EXPECT_EQ(copiedOpen.decoded == nullptr, (flags & DONT_DO_DECODED) != 0);
        EXPECT_EQ(vyrFreePDU(&world, 2, copy), 0);

        ASSERT_EQ(vyrCpyValue(&world, 3, &contained, &copy), 0);
        const auto& copiedContained = *static_cast<const Contained<std::int32_t>*>(copy);
        EXPECT_EQ(copiedContained.encoded.count, flags & DONT_DO_ENCODED ? 0u : 1u);
        EXPECT_EQ(copiedContained.encoded.elements == nullptr, (flags & DONT_DO_ENCODED) != 0);
        EXPECT_EQ(copiedContained.decoded == nullptr, (flags & DONT_DO_DECODED) != 0);
        EXPECT_EQ(vyrFreePDU(&world, 3, copy), 0);
    }
}

TEST_F(CopyEncodings, TheApplicationsPart)
{
    World world(types);
    const VyrOpenTypeValue value{1, 0, nullptr, &five};
    // It is static because the routine is a plain function pointer, so its lambda cannot capture
    // anything.
    static const void* seen;
    // The routine sees the original value and a copy that already has storage of its own. It
    // returns 0 for success, and any of its checks failing would make the copy fail.
    vyrSetUserFieldCpyCmp(&world, reinterpret_cast<VyrRoutine>(+[](VyrGlobal*, const void* source, void* copy) {
        seen = source;
        return copy && copy != source ? 0 : 1;
    }),
                          nullptr);
    void* copy = nullptr;
    ASSERT_EQ(vyrCpyValue(&world, 2, &value, &copy), 0);
    EXPECT_EQ(seen, &value);
    EXPECT_EQ(vyrFreePDU(&world, 2, copy), 0);
    // A result other than 0 ends the copy with a code of its own. The pointer, which still holds
    // the address of the freed copy, must come back as NULL.
    vyrSetUserFieldCpyCmp(&world, reinterpret_cast<VyrRoutine>(+[](VyrGlobal*, const void*, void*) { return 1; }), nullptr);
    EXPECT_EQ(vyrCpyValue(&world, 2, &value, &copy), VYR_RC_USER_FIELD_FUNCTION);
    EXPECT_EQ(copy, nullptr);
}

TEST_F(CopyEncodings, TheFifthWord)
{
    struct WithUserWord
    {
        VyrOpenTypeValue open;
        std::uintptr_t word;
    };
    World world(types);
    const WithUserWord value{{1, 0, nullptr, &five}, 7};
    // The map counts from 0, so entry 1 is PDU 2. Its size is enlarged so that the word behind the
    // open type belongs to the value and gets room in the copy.
    const_cast<VyrTypeEntry&>(world.controlTable->types[world.controlTable->pduMap[1]]).size = sizeof value;
    vyrSetPresetDecFlags(&world, VYR_PRESET_USER_WORD);
    // The source has 7 in its word. The copy must get 8 from the world, so the word is set anew
    // and not carried over.
    world.block->openTypeExtra = 8;
    void* copy = nullptr;
    ASSERT_EQ(vyrCpyValue(&world, 2, &value, &copy), 0);
    EXPECT_EQ(static_cast<const WithUserWord*>(copy)->word, 8u) << "as a decoder would have set it";
    EXPECT_EQ(vyrFreePDU(&world, 2, copy), 0);
}

// With this type the elements pointer can be the handle of a marked object in place of the address
// of octets. The copy has to get an object of the same kind but with a handle of its own.
TEST(Copy, MarkedObjects)
{
    TableBuilder types;
    using Octets8 = Counted<std::uint8_t>;
    types.pdu(types.octetString().with(VYR_TYPE_OBJECT_HANDLE).as<Octets8>());
    inAnyMemory([&] {
        World world(types);
        char octets[] = "abc";
        for (const int kind : {VYR_MEMORY, VYR_FILE}) {
            SCOPED_TRACE(kind);
            void* const object = vyrMarkObj(&world, kind, octets);
            const Octets8 value{3, static_cast<std::uint8_t*>(object)};
            void* copy = nullptr;
            ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
            const void* const copied = static_cast<const Octets8*>(copy)->elements;
            EXPECT_NE(copied, object);
            EXPECT_EQ(vyrTestObj(&world, copied), kind);
            EXPECT_EQ(vyrCmpValue(&world, 1, &value, copy), 0);
            EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);
            // Freeing the copy ends the copy's object and leaves the original's alone, which is
            // therefore unmarked by hand below.
            EXPECT_EQ(vyrTestObj(&world, copied), VYR_OBJECT_NONE);
            EXPECT_EQ(vyrTestObj(&world, object), kind);
            vyrUnmarkObj(&world, object);
        }
    });
}

// Whatever the encoding rules are: not all can encode a file, but each copies it.
TEST(Copy, MarkedFilesUnderAllRules)
{
    TableBuilder types;
    using Octets8 = Counted<std::uint8_t>;
    types.pdu(types.octetString().with(VYR_TYPE_OBJECT_HANDLE).as<Octets8>());
    char name[] = "name";
    for (const Rules* const rules : allRules()) {
        SCOPED_TRACE(rules->name);
        inAnyMemory([&] {
            World world(types, linkOf(*rules, types));
            ASSERT_EQ(vyrSetEncodingRules(&world, rules->number), 0);
            // The handle is kept nowhere but in the value, so the unmarking at the end takes it
            // from there.
            const Octets8 value{3, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_FILE, name))};
            void* copy = nullptr;
            ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
            const void* const copied = static_cast<const Octets8*>(copy)->elements;
            EXPECT_EQ(vyrTestObj(&world, copied), VYR_FILE);
            EXPECT_EQ(vyrCmpValue(&world, 1, &value, copy), 0);
            EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);
            EXPECT_EQ(vyrTestObj(&world, copied), VYR_OBJECT_NONE);
            vyrUnmarkObj(&world, value.elements);
        });
    }
}

class CopiedObjects : public ::testing::TestWithParam<int>
{
protected:
    using Octets8 = Counted<std::uint8_t>;

    CopiedObjects() { types.pdu(types.octetString().with(VYR_TYPE_OBJECT_HANDLE).as<Octets8>()); }

    // The source's object is unmarked before the return, so any object found later through the
    // copy belongs to the copy. With an area the copy is put there, provided that the decoding
    // length was set before; without one it is allocated.
    Octets8* copyOfMarked(VyrGlobal& world, void* area = nullptr)
    {
        void* const object = vyrMarkObj(&world, GetParam(), octets);
        const Octets8 value{3, static_cast<std::uint8_t*>(object)};
        void* copy = area;
        EXPECT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
        vyrUnmarkObj(&world, object);
        return static_cast<Octets8*>(copy);
    }
    static int kindIn(VyrGlobal& world, const Octets8* copy) { return vyrTestObj(&world, copy->elements); }

    char octets[4] = "abc";
    TableBuilder types;
};

TEST_P(CopiedObjects, StayUntilTheCopyIsFreed)
{
    World world(types);
    Octets8* copy;
    {
        // The world that made the copy is gone when the block ends. The object must neither end
        // with it nor with the object stack of the world that remains, but with the freeing of the
        // copy.
        World other(types);
        copy = copyOfMarked(other);
    }
    vyrFreeObjectStack(&world);
    EXPECT_EQ(kindIn(world, copy), GetParam());
    EXPECT_EQ(vyrCmpValue(&world, 1, copy, copy), 0);
    // The handle is read before the copy is freed, since the structure that holds it goes too.
    const void* const object = copy->elements;
    EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);
    EXPECT_EQ(vyrTestObj(&world, object), VYR_OBJECT_NONE);
}

// An object lives as long as the memory handle that its copy was allocated from. Cleaning that
// handle, freeing the PDU while it is active, and deleting it each end the object.
TEST_P(CopiedObjects, EndWithTheMemoryHandle)
{
    World world(types);
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world, 1000);
    const Octets8* copy = copyOfMarked(world);
    const void* object = copy->elements;
    vyrCleanMemoryHandle(&world, handle);
    EXPECT_EQ(vyrTestObj(&world, object), VYR_OBJECT_NONE);

    copy = copyOfMarked(world);
    object = copy->elements;
    // A new handle becomes the active one. The first attempt to free the copy therefore leaves it
    // alone, and the second works once the old handle is active again.
    VyrMemoryHandle* const another = vyrCreateMemoryHandle(&world, 1000);
    vyrFreePDU(&world, 1, const_cast<Octets8*>(copy));
    EXPECT_EQ(kindIn(world, copy), GetParam()) << "only the active handle's memory is freed";
    vyrSetActiveMemoryHandle(&world, handle);
    vyrFreePDU(&world, 1, const_cast<Octets8*>(copy));
    EXPECT_EQ(vyrTestObj(&world, object), VYR_OBJECT_NONE);

    object = copyOfMarked(world)->elements;
    // The copy belongs to the other handle, which was made active above. The object has to end at
    // the latest when that one is deleted.
    vyrDeleteMemoryHandle(&world, another);
    vyrDeleteMemoryHandle(&world, handle);
    EXPECT_EQ(vyrTestObj(&world, object), VYR_OBJECT_NONE);
}

// Nobody frees a value in the caller's buffer, so its object has to end in another way: with the
// next copy into the same buffer, even if the new value is empty.
TEST_P(CopiedObjects, LieInTheCallersBuffer)
{
    alignas(8) char area[100];
    World world(types);
    vyrSetDecodingLength(&world, sizeof area);
    const Octets8* const copy = copyOfMarked(world, area);
    const void* const object = copy->elements;
    vyrFreeObjectStack(&world);
    EXPECT_EQ(kindIn(world, copy), GetParam());

    const Octets8 empty{};
    void* next = area;
    EXPECT_EQ(vyrCpyValue(&world, 1, &empty, &next), 0);
    EXPECT_EQ(vyrTestObj(&world, object), VYR_OBJECT_NONE);
}

INSTANTIATE_TEST_SUITE_P(, CopiedObjects, ::testing::Values(VYR_MEMORY, VYR_FILE));

// A memory manager of the application's may have objects that ours has not, and let values share them.
TEST(Copy, SharedObjects)
{
    TableBuilder types;
    using Octets8 = Counted<std::uint8_t>;
    types.pdu(types.octetString().with(VYR_TYPE_OBJECT_HANDLE).as<Octets8>());
    World world(types);
    // A copy of the table with two functions replaced. It is declared before the Restore, so it
    // still exists when the world's own table is put back.
    VyrMemMgrTable manager = *world.memMgr;
    manager.testObj = [](VyrGlobal*, const void*) -> int { return VYR_SOCKET; };
    manager.getObj = [](VyrGlobal*, void*) { return reinterpret_cast<void*>(1); };
    const Restore restored{world.memMgr, &manager};
    // Address 16 is no memory that can be read. The copy must take over the handle as it is,
    // without looking behind it.
    const Octets8 value{3, reinterpret_cast<std::uint8_t*>(16)};
    void* copy = nullptr;
    ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
    EXPECT_EQ(static_cast<const Octets8*>(copy)->elements, value.elements);
    // Just the block of the structure is freed, as the object behind the handle is shared and not
    // the copy's own.
    vyrFree(&world, copy);
}

// ---- Failures ----

TEST_F(CopyEncodings, ReturnCodes)
{
    World world(types);
    void* copy = nullptr;
    EXPECT_EQ(vyrCpyValue(nullptr, 1, &five, &copy), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCpyValue(&world, 1, nullptr, &copy), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCpyValue(&world, 1, &five, nullptr), VYR_RC_BAD_ARGUMENT);
    VyrGlobal notSetUp{};
    EXPECT_EQ(vyrCpyValue(&notSetUp, 1, &five, &copy), VYR_RC_NO_CONTROL_TABLE);
    vyrInitRootContext(&notSetUp, world.controlTable);
    notSetUp.memMgr = world.memMgr;
    EXPECT_EQ(vyrCpyValue(&notSetUp, 1, &five, &copy), VYR_RC_NO_CONTROL_TABLE) << "a table alone gives a world no plan";
    // The table has PDUs 1 to 3. Negative numbers are refused as well until the flag below allows
    // them.
    for (const int pdu : {0, 5, -1, -2, INT32_MIN}) EXPECT_EQ(vyrCpyValue(&world, pdu, &five, &copy), VYR_RC_BAD_PDU_NUMBER);
    // The decoded value is there, but PDU number 0 does not tell its type, so it cannot be copied.
    const VyrOpenTypeValue unknown{0, 0, nullptr, &five};
    EXPECT_EQ(vyrCpyValue(&world, 2, &unknown, &copy), VYR_RC_OPEN_TYPE_AUTO);
    EXPECT_EQ(copy, nullptr);

    // With the flag, -1 is accepted and copies an integer, as PDU 1 would. INT32_MIN stays
    // refused: its positive counterpart 2147483648 does not fit into 32 bits, where the largest
    // number is 2147483647.
    vyrSetInternalFlags(&world, VYR_API_NEGATIVE_PDUS);
    EXPECT_EQ(vyrCpyValue(&world, INT32_MIN, &five, &copy), VYR_RC_BAD_PDU_NUMBER);
    ASSERT_EQ(vyrCpyValue(&world, -1, &five, &copy), 0);
    EXPECT_EQ(*static_cast<std::int32_t*>(copy), 5);
    EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);
}

TEST_F(CopyEncodings, FaultsEndTheCallAlone)
{
    inAnyMemory([&] {
        World world(types);
        // The encoding can be read and the decoded value at address 8 cannot, so the fault comes
        // in the middle of a copy for which memory was already needed.
        const VyrOpenTypeValue bad{1, 1, x, reinterpret_cast<void*>(8)};
        vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
        vyrSetDecodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
        void* copy = nullptr;
        EXPECT_EQ(vyrCpyValue(&world, 2, &bad, &copy), VYR_RC_ACCESS_VIOLATION);
        EXPECT_EQ(copy, nullptr);
        // What the call had set in the world must be taken back after a fault too, or the next
        // call would start from a state left behind. The copy below shows that the world still
        // works.
        EXPECT_EQ(world.callerIsDecoder, 0u);
        EXPECT_EQ(world.errorRoutine, nullptr);
        ASSERT_EQ(vyrCpyValue(&world, 1, &five, &copy), 0);
        EXPECT_EQ(vyrFreePDU(&world, 1, copy), 0);
    });
}

// ---- The decoders' copier ----

// Decodes nothing, but has a call running, a value in the making, and allocation routines that remember their blocks, as the
// E-XER decoder has.
class LinkedCopy : public ::testing::Test
{
protected:
    // Work runs between the start and the end of a call, as the copier expects memory for decoding
    // to be open. The replaced members are put back when the function returns, also if work
    // throws.
    template <class Work>
    void asDecoder(World& world, Work work)
    {
        const Restore errorRoutine{world.errorRoutine, failSilently};
        const Restore walkTable{world.walkTable, world.controlTable};
        const Restore routine{world.block->allocHooks.allocValue, +[](VyrGlobal* world, std::size_t size, int root) {
                                  void* const block = world->memMgr->allocDecoded(world, size, root);
                                  made.push_back(block);
                                  return block;
                              }};
        // The list is static, as a plain function fills it, so blocks of an earlier run have to be
        // dropped first.
        made.clear();
        memory::beginCall(world);
        memory::beginDecodeMemory(world, nullptr, 0, nullptr);
        work();
        void* value = nullptr;
        memory::memoryUsed(world, &value);
        memory::endCall(world);
    }

    // The copier works in two ways. With a source it copies that into the value, and makes the
    // value first if the handle is NULL. With a NULL source it gives the existing value new blocks
    // for its parts. Handle and offset are references because both can change.
    static void copy(World& world, const Type& type, void*& handle, std::uint32_t& offset, const void* source)
    {
        world.block->copyRoutine(&world, &world.types().entry(type), &handle, &offset, source);
    }

    static inline std::vector<void*> made;
};

TEST_F(LinkedCopy, MakesNewValues)
{
    TableBuilder types;
    const AllKinds kinds(types);
    inAnyMemory([&] {
        World world(types, vyrLinkCpyValue);
        for (const KindSample& sample : kinds.samples()) {
            SCOPED_TRACE(sample.name);
            void* value = nullptr;
            // A leftover number: the copier must set the offset to 0 for a value that it makes
            // itself.
            std::uint32_t offset = 77;
            asDecoder(world, [&] { copy(world, sample.type, value, offset, sample.value); });
            EXPECT_EQ(offset, 0u);
            EXPECT_EQ(vyrCmpValue(&world, sample.pdu, sample.value, value), 0);
            EXPECT_EQ(vyrFreePDU(&world, sample.pdu, value), 0);
        }
    });
}

// The decoder frees all blocks of an attempt to decode. What the value needs was copied before.
TEST_F(LinkedCopy, GivesAValueNewBlocksInPlace)
{
    TableBuilder types;
    const AllKinds kinds(types);
    inAnyMemory([&] {
        World world(types, vyrLinkCpyValue);
        for (const KindSample& sample : kinds.samples()) {
            SCOPED_TRACE(sample.name);
            void* value = nullptr;
            std::uint32_t offset = 0;
            asDecoder(world, [&] {
                value = memory::allocDecoded(world, sizeof(void*) + sample.type.shape->size, true);
                copy(world, sample.type, value, offset, sample.value);
                // A snapshot, because the next copy adds its own blocks to made. Freeing those as
                // well would destroy the value that is to survive.
                const std::vector<void*> attempt = made;
                copy(world, sample.type, value, offset, nullptr);
                for (void* const block : attempt) memory::freeHandle(world, block);
            });
            // The old blocks are gone by now, so a part that had not been moved would be read from
            // freed memory.
            EXPECT_EQ(vyrCmpValue(&world, sample.pdu, sample.value, value), 0);
            EXPECT_EQ(vyrFreePDU(&world, sample.pdu, value), 0);
        }
    });
}

// Each part hangs on a pointer, so each has a block of its own whose move can be seen by its
// address.
struct Related
{
    std::uint8_t present;
    std::int32_t* key;
    std::int32_t* other;
    Contained<std::int32_t>* contained;
    VyrOpenTypeValue* open;
};

// Component relations and contained values go on with a value that has moved.
TEST_F(LinkedCopy, NotesFollowWhatHasMoved)
{
    TableBuilder types;
    const Type integer = types.automaticTags().integer().as<std::int32_t>();
    const Type containing = types.containing(types.octetString(), integer);
    // Just key is marked as referenced. other has the same type without the mark, which makes the
    // difference in what the notes do later.
    const Type type = types.sequence<Related>("Related").fields({
        types.field("key", integer, &Related::key).with(VYR_FIELD_REFERENCED),
        types.field("other", integer, &Related::other),
        types.field("contained", containing, &Related::contained),
        types.field("open", types.openType().explicitTag(9), &Related::open),
    });
    types.pdu(type);
    inAnyMemory([&] {
        World world(types, vyrLinkCpyValue);
        std::int32_t five = 5;
        Contained<std::int32_t> contained{{0, nullptr}, &five};
        VyrOpenTypeValue open{};
        const Related source{0, &five, &five, &contained, &open};
        void* value = nullptr;
        std::uint32_t offset = 0;
        asDecoder(world, [&] {
            copy(world, type, value, offset, &source);
            const std::vector<void*> attempt = made;
            // It locks the value's handle and reads the structure afresh each time, since the
            // pointers in it change with the second copy.
            const auto partsNow = [&] { return load<Related>(Locked{world, value}.at()); };
            const Related before = partsNow();
            WorldNotes& notes = notesOf(world);
            // The notes are entered by hand, as a decoder would have left them: they name the
            // blocks of the first copy, which are about to be replaced.
            notes.references.add(0, 0, {before.key, 0});
            notes.references.add(0, 1, {before.other, 0});
            notes.keptEncodings.push_back({{before.contained, 0}, 8});
            notes.scopes.wait({{}, {before.open, 0}}, false);
            // Set for the second copy, which is the one that has to bring the notes up to date.
            const Restore flags{world.nestedDecFlags, AUTOMATIC_ENCDEC};
            // The notes must be corrected in this call, while the old blocks still exist and can
            // be told from the new ones.
            copy(world, type, value, offset, nullptr);
            for (void* const block : attempt)
                if (block != value) memory::freeHandle(world, block);

            EXPECT_EQ(notes.references[0].block, partsNow().key);
            // This note still names the old block, which has been freed. The address is compared
            // and not followed.
            EXPECT_EQ(notes.references[1].block, before.other) << "no relation refers to it";
            EXPECT_EQ(notes.keptEncodings[0].place.block, partsNow().contained);
            EXPECT_EQ(notes.scopes.openTypes()[0].place.block, partsNow().open);
        });
        EXPECT_EQ(vyrCmpValue(&world, 1, &source, value), 0);
        EXPECT_EQ(vyrFreePDU(&world, 1, value), 0);
    });
}

} // namespace
} // namespace vyr::test

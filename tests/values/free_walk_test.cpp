// The freeing walk finds every block of a value once, contents before what holds them.
#include <gtest/gtest.h>

#include <type_traits>
#include <vector>

#include "core/memory/manager.hpp"
#include "core/memory/pointer_set.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/world.hpp"
#include "vyr/flags.h"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/settings.h"

namespace vyr::test {
namespace {

using Blocks = std::vector<const void*>;

// The walk's callback gets a world and a block but no pointer for a test's own data, so what it
// sees is collected in this shared object. The two vectors grow together: flags[i] is the state of
// decFlags at the moment blocks[i] was handed over.
struct Visits
{
    Blocks blocks;
    std::vector<std::uint32_t> flags;
} visits;

// Records the address and leaves the memory alone. A test can therefore walk one value several
// times, walk values that live on the stack, and still pass a made value to vyrFreePDU afterwards.
void noteVisit(VyrGlobal* world, void* block)
{
    visits.blocks.push_back(block);
    visits.flags.push_back(world->decFlags);
}

// Clears the record first, so visits describes the latest call. Tests that call dpduWalk directly
// have to clear it themselves before they look at it. The result is the walk's return code, 0 on
// success.
int walk(VyrGlobal& world, int pdu, void* value)
{
    visits = {};
    return dpduWalk(&world, pdu, value, world.controlTable, noteVisit);
}

// Makes values as a decoder does. A test makes their blocks in the order in which the walk has to come by.
class Maker
{
public:
    explicit Maker(VyrGlobal& world) : world_{world} { memory::beginDecodeMemory(world, nullptr, 0, nullptr); }

    // Copies content into a fresh block and appends its address to made. Arguments are evaluated
    // before the call, so in make(Node{nullptr, string()}) the octets are allocated and noted
    // first and the node second, which gives the contents-first order.
    template <class T>
    T* make(const T& content)
    {
        void* const block = memory::allocDecoded(world_, sizeof(T));
        std::memcpy(block, &content, sizeof content);
        made.push_back(block);
        return static_cast<T*>(block);
    }
    // The array is the sole member of its block, so the address returned here is the same one that
    // make noted.
    std::uint8_t* octets() { return &make<Four>({{1, 2, 3, 4}})->octets[0]; }
    char* text() { return make<Text>({"text"})->characters; }
    Counted<std::uint8_t> string() { return {4, octets()}; }

    // Compared as a whole with visits.blocks, so a missing, repeated or misplaced block makes a
    // test fail.
    Blocks made;

private:
    struct Four
    {
        std::uint8_t octets[4];
    };
    struct Text
    {
        char characters[5];
    };
    VyrGlobal& world_;
};

// Mixes components that lead to blocks (string, text, inner) with ones stored inside the record
// (number, inPlace, inPlaceText), which must add no visit of their own.
struct Record
{
    std::uint16_t present;
    std::int32_t number;
    Counted<std::uint8_t> string;
    Varying<std::uint8_t, 4> inPlace;
    char* text;
    char inPlaceText[8];
    Record* inner;
    Counted<std::uint8_t> notThere;
};

struct Choice
{
    // Counts the alternatives from 1, so 2 selects string.
    std::uint16_t choice;
    union
    {
        std::int32_t number;
        Counted<std::uint8_t> string;
        char* text;
    };
};

class FreeWalk : public ::testing::Test
{
protected:
    // The type is created first and gets its fields afterwards, because inner refers to the type
    // itself. The tests leave present at 0 and still expect a non-null inner to be followed, so
    // the pointer tells its presence. For notThere the bit 0x8000 in present decides, whatever its
    // pointer holds.
    Type recordType()
    {
        const Type type = types.automaticTags().sequence<Record>("Record");
        return type.fields({
            types.field("number", types.integer(), &Record::number),
            types.field("string", types.octetString(), &Record::string),
            types.field("inPlace", types.any(), &Record::inPlace),
            types.field("text", types.ia5String(), &Record::text),
            types.field("inPlaceText", types.ia5String(), &Record::inPlaceText),
            types.field("inner", type, &Record::inner).optional(),
            types.field("notThere", types.octetString(), &Record::notThere).optional(0x8000),
        });
    }

    // build makes a value of the type; what it made last is the value's own block.
    template <class Build>
    void expectBlocks(const char* what, const Type& type, Build build)
    {
        using T = std::invoke_result_t<Build, Maker&>;
        SCOPED_TRACE(what);
        // T is what build returns, so one abstract type can be tried in several C++ layouts: a
        // lambda returning a Node pointer tests the linked form, one returning Counted the array
        // form. If T is a pointer, the value's own block holds just that pointer.
        const Type held = type.as<T>();
        // Registered before World is built from types. Several calls within one test add to the
        // same builder, so the number is looked up with pduNumber and not assumed to be 1.
        types.pdu(held);
        inAnyMemory([&] {
            World world(types);
            Maker maker(world);
            const T content = build(maker);
            void* value = maker.make(content);
            memory::memoryUsed(world, &value);
            EXPECT_EQ(walk(world, types.pduNumber(held), value), 0);
            EXPECT_EQ(visits.blocks, maker.made);
            // The walk above released nothing, so the library's own function gets the value intact
            // and has to succeed on the same blocks.
            EXPECT_EQ(vyrFreePDU(&world, types.pduNumber(held), value), 0);
        });
    }

    TableBuilder types;
};

TEST_F(FreeWalk, Structures)
{
    const Type record = recordType();
    // Six visits are expected: the octets and text of outer, the octets and text of inner, inner
    // itself, and last the block of outer.
    expectBlocks("components", record, [](Maker& m) {
        Record outer{};
        outer.string = m.string();
        outer.text = m.text();
        Record inner{};
        inner.string = m.string();
        inner.text = m.text();
        // Maker never made a block at 0x10, so following this pointer would add an address to
        // visits that made lacks.
        inner.notThere = {4, reinterpret_cast<std::uint8_t*>(0x10)}; // its presence bit is clear
        outer.inner = m.make(inner);
        return outer;
    });
    // Two blocks here, the record and then the pointer to it. With NULL in the next case, the
    // block that holds the pointer is still visited, alone.
    expectBlocks("behind a pointer", record, [](Maker& m) { return m.make(Record{}); });
    expectBlocks("NULL", record, [](Maker&) { return static_cast<Record*>(nullptr); });

    const Type choice = types.choice<Choice>("Choice").fields({
        types.field("number", types.integer(), &Choice::number),
        types.field("string", types.octetString(), &Choice::string),
        types.field("text", types.ia5String(), &Choice::text),
    });
    expectBlocks("alternative with data", choice, [](Maker& m) {
        Choice value{2, {}};
        value.string = m.string();
        return value;
    });
    // There are three alternatives, so 0 lies below the range, 4 just above it, and 0xFFFF is the
    // greatest selector. The union still holds a non-null pointer, which must not be followed: the
    // one visit is the choice itself.
    for (const std::uint16_t selector : {0, 4, 0xFFFF}) {
        expectBlocks("no alternative", choice, [&](Maker&) {
            Choice value{selector, {}};
            value.string = {4, reinterpret_cast<std::uint8_t*>(0x10)};
            return value;
        });
    }
}

TEST_F(FreeWalk, Lists)
{
    const Type strings = types.sequenceOf(types.octetString());
    // Each node follows its own data and precedes the data of the next: octets 1, node 1, octets
    // 2, node 2, octets 3, node 3, then the block with the first pointer. A callback that frees
    // ends the node's life, so the walk must have read next before it hands the node over.
    expectBlocks("linked", strings, [](Maker& m) {
        auto* const first = m.make(Node<Counted<std::uint8_t>>{nullptr, m.string()});
        first->next = m.make(Node<Counted<std::uint8_t>>{nullptr, m.string()});
        first->next->next = m.make(Node<Counted<std::uint8_t>>{nullptr, m.string()});
        return first;
    });
    expectBlocks("with a header", strings, [](Maker& m) {
        auto* const first = m.make(DoubleNode<Counted<std::uint8_t>>{nullptr, nullptr, m.string()});
        first->next = m.make(DoubleNode<Counted<std::uint8_t>>{nullptr, first, m.string()});
        // The header is the value itself, so it comes last, after two pairs of octets and node.
        // Its second pointer leads to a node already reached through next, which must not cause a
        // second visit.
        return ListHeader<Counted<std::uint8_t>>{first, first->next, 2};
    });
    expectBlocks("counted", strings, [](Maker& m) {
        const Counted<std::uint8_t> first = m.string();
        const Counted<std::uint8_t> second = m.string();
        // Both elements have to share one block, and make copies one object, so the array is
        // wrapped in a structure. The order is first octets, second octets, array, value.
        struct Two
        {
            Counted<std::uint8_t> strings[2];
        };
        return Counted<Counted<std::uint8_t>>{2, m.make(Two{{first, second}})->strings};
    });
    expectBlocks("in place", strings, [](Maker& m) {
        // Room for three elements but a count of two. The elements lie in the value's own block,
        // so there is no separate visit for an array.
        Varying<Counted<std::uint8_t>, 3> list{2, {}};
        list.elements[0] = m.string();
        list.elements[1] = m.string();
        list.elements[2] = {4, reinterpret_cast<std::uint8_t*>(0x10)}; // not counted
        return list;
    });
    // With a count of 0 there are no elements to look into, yet the array pointer still leads to a
    // block. That block has to be visited before the value, giving two visits.
    expectBlocks("counted, empty", strings, [](Maker& m) {
        return Counted<Counted<std::uint8_t>>{0, m.make(Counted<std::uint8_t>{})};
    });
}

TEST_F(FreeWalk, Strings)
{
    using Octets = Counted<std::uint8_t>;
    expectBlocks("segments with pointers", types.octetString(), [](Maker& m) {
        auto* const first = m.make(Node<Octets>{nullptr, m.string()});
        // An empty segment in the middle adds its node but no data block, and must not end the
        // walk: octets, node, node, octets, node, then the block with the first pointer.
        first->next = m.make(Node<Octets>{nullptr, {0, nullptr}});
        first->next->next = m.make(Node<Octets>{nullptr, m.string()});
        return first;
    });
    expectBlocks("segments with data", types.octetString(), [](Maker& m) {
        // The octets lie inside the nodes here, so the walk yields the two nodes and the block
        // that points to the first, and nothing for the data.
        auto* const first = m.make(DoubleNode<Varying<std::uint8_t, 4>>{nullptr, nullptr, {2, {1, 2}}});
        first->next = m.make(DoubleNode<Varying<std::uint8_t, 4>>{nullptr, first, {1, {3}}});
        return first;
    });
    expectBlocks("linked arcs", types.objectIdentifier(), [](Maker& m) {
        auto* const first = m.make(Node<std::uint32_t>{nullptr, 1});
        first->next = m.make(Node<std::uint32_t>{nullptr, 2});
        return first;
    });
    expectBlocks("huge INTEGER", types.integer(), [](Maker& m) { return m.string(); });
    expectBlocks("encoded identifier", types.objectIdentifier(), [](Maker& m) { return m.string(); });
    expectBlocks("encoded identifier in place", types.objectIdentifier(), [](Maker&) {
        return Varying<std::uint8_t, 4>{1, {42}};
    });
    // The first member tells which part of the union is in use: 1 for text, 0 for the number. In
    // the second case the bits of 1.5 must not be taken for a pointer.
    expectBlocks("REAL as text", types.real(), [](Maker& m) {
        MixedReal value{1, {}};
        value.text = m.text();
        return value;
    });
    expectBlocks("REAL as a number", types.real(), [](Maker&) { return MixedReal{0, {1.5}}; });
}

TEST_F(FreeWalk, ValuesInsideOthers)
{
    const Type record = recordType();
    expectBlocks("CONTAINING", types.containing(types.octetString(), record), [](Maker& m) {
        // Both forms are present. The encoded octets come first, then the octets of the decoded
        // record, the record, and last the value that holds them.
        Contained<Record> value{m.string(), nullptr};
        Record inner{};
        inner.string = m.string();
        value.decoded = m.make(inner);
        return value;
    });
    expectBlocks("encoded open type", types.openType(), [](Maker& m) { return VyrOpenTypeValue{0, 4, m.octets(), nullptr}; });
    expectBlocks("open type with a layout of its own", types.openType(), [](Maker& m) {
        return DescribedOpenType<>{0, {4, m.octets()}, nullptr};
    });
    expectBlocks("deferred", types.deferred(record), [](Maker& m) { return VyrOpenTypeValue{0, 4, m.octets(), nullptr}; });
}

// The memory manager frees decoded values of open types, by a walk of its own.
TEST_F(FreeWalk, DecodedOpenTypes)
{
    const Type record = recordType();
    // The order of registration gives the numbers used below: 1 for the record, 2 for the open
    // type, 3 for the deferred type. The open value stores 1 to say that its decoded content is a
    // record.
    types.pdu(record).pdu(types.openType().as<VyrOpenTypeValue>()).pdu(types.deferred(record).as<DescribedOpenType<>>());
    inAnyMemory([&] {
        World world(types);
        Maker maker(world);
        Record inner{};
        inner.string = maker.string();
        void* const open = maker.make(VyrOpenTypeValue{1, 0, nullptr, maker.make(inner)});
        inner.string = maker.string();
        void* const bound = maker.make(DescribedOpenType<>{0, {0, nullptr}, maker.make(inner)}); // its type names the PDU
        void* value = open;
        memory::memoryUsed(world, &value);

        // The decoded record and its octets were made before the open value but do not appear
        // here: the walk stops at the open type's own block.
        EXPECT_EQ(walk(world, 2, open), 0);
        EXPECT_EQ(visits.blocks, Blocks{open});
        // The table and the callback of the walk stay set in the world after it returns.
        EXPECT_EQ(world.walkTable, world.controlTable);
        EXPECT_EQ(world.walkCallback, noteVisit);
        EXPECT_EQ(walk(world, 3, bound), 0);
        EXPECT_EQ(visits.blocks, Blocks{bound});
        memory::freeHandle(world, open);
        memory::freeHandle(world, bound);
    });
}

// ---- What the walk leaves alone ----

struct Defaults
{
    std::uint8_t present;
    std::int32_t* number;
    Node<std::int32_t>* list;
    Node<Counted<char>>* segments;
    std::int32_t* own;
};

// Decoders give absent components their DEFAULT values, and those that are pointers then lead into the control table.
TEST_F(FreeWalk, DefaultValuesOfTheTableAreNotFreed)
{
    std::int32_t five = 5;
    char text[] = "text";
    Node<std::int32_t> node{nullptr, 6};
    Node<Counted<char>> segment{nullptr, {4, text}};
    const Type integer = types.automaticTags().integer();
    const Type type = types.sequence<Defaults>("Defaults")
                          .fields({
                              types.field("number", integer, &Defaults::number).defaultsTo(&five),
                              types.field("list", types.sequenceOf(integer), &Defaults::list).defaultsTo(&node),
                              types.field("segments", types.ia5String(), &Defaults::segments).defaultsTo(&segment),
                              types.field("own", integer, &Defaults::own).defaultsTo(&five),
                          });
    types.pdu(type);
    inAnyMemory([&] {
        World world(types);
        Maker maker(world);
        // Holds 5, just as the DEFAULT does, but in a block of its own. It must be visited, so a
        // default is told by its address and not by its content.
        std::int32_t* const own = maker.make(5);
        Defaults* value = maker.make(Defaults{0, nullptr, nullptr, nullptr, own});
        memory::memoryUsed(world, reinterpret_cast<void**>(&value));
        world.walkTable = world.controlTable;
        // Fills the three null components with pointers to the local objects above and keeps own.
        // The walk must then visit two blocks, own and the structure, and pass over the default
        // nodes and the text behind the segment.
        vyr_setDEFAULT(&world, &types.entry(type), value, 0);
        EXPECT_EQ(value->number, &five);
        EXPECT_EQ(value->list, &node);
        EXPECT_EQ(value->segments, &segment);
        EXPECT_EQ(value->own, own);
        EXPECT_EQ(walk(world, 1, value), 0);
        EXPECT_EQ(visits.blocks, maker.made);
        EXPECT_EQ(vyrFreePDU(&world, 1, value), 0);
    });
}

// A set that holds what it is given, as code outside of the library would make it.
class SharedBlocks
{
public:
    // Chains one node per address into two buckets, each new node in front of the earlier ones.
    // The nodes are allocated at full size beforehand, because the buckets point into the vector.
    // The world keeps a pointer into this object, so it must be detached before the object is
    // destroyed.
    SharedBlocks(VyrGlobal& world, const Blocks& blocks) : nodes_(blocks.size())
    {
        for (std::size_t i = 0; i < blocks.size(); ++i) {
            const auto key = reinterpret_cast<std::uintptr_t>(blocks[i]);
            VyrPointerSetNode*& bucket = buckets_[hashKey(static_cast<std::uint32_t>(key)) & 1];
            nodes_[i] = {bucket, key};
            bucket = &nodes_[i];
        }
        world.runTimeTables = &other_;
        vyrSetInternalFlags(&world, VYR_API_VISITED_SET);
    }

private:
    std::vector<VyrPointerSetNode> nodes_;
    VyrPointerSetNode* buckets_[2]{};
    VyrPointerSet set_{buckets_, 2, {}, 1};
    RunTimeTable table_{nullptr, RunTimeTable::pointerSet, &set_};
    // Stands first in the world's list with a different kind and no data, so a search for the set
    // has to go past it to table_.
    RunTimeTable other_{&table_, 5, nullptr};
};

TEST_F(FreeWalk, SharedBlocksAndWhatTheyLeadTo)
{
    using String = Counted<std::uint8_t>;
    types.pdu(types.sequenceOf(types.octetString()).as<Node<String>*>());
    types.pdu(types.octetString().as<Node<String>*>());
    World world(types);
    std::uint8_t octets[3]{};
    Node<String> nodes[3]{{&nodes[1], {1, &octets[0]}}, {&nodes[2], {1, &octets[1]}}, {nullptr, {1, &octets[2]}}};
    Node<String>* list = nodes;
    // A shared node hides itself, its data and everything after it: with nodes[1] shared,
    // octets[0], nodes[0] and the list pointer remain. Shared data hides just itself, so the walk
    // still visits its node and goes on to the next.
    const struct
    {
        const char* what;
        Blocks shared, visited;
    } cases[] = {
        {"nothing", {}, {&octets[0], &nodes[0], &octets[1], &nodes[1], &octets[2], &nodes[2], &list}},
        {"the first node", {&nodes[0]}, {&list}},
        {"another node", {&nodes[1]}, {&octets[0], &nodes[0], &list}},
        {"data", {&octets[1]}, {&octets[0], &nodes[0], &nodes[1], &octets[2], &nodes[2], &list}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const SharedBlocks shared(world, c.shared);
        // Both PDUs use the same C++ layout, once as a list of strings and once as the segments of
        // a single string, so the same visits are expected.
        for (const int pdu : {1, 2}) {
            EXPECT_EQ(walk(world, pdu, &list), 0);
            EXPECT_EQ(visits.blocks, c.visited) << pdu;
        }
        // Detaches the tables before shared goes out of scope and the next case installs its own.
        world.runTimeTables = nullptr;
    }
}

TEST_F(FreeWalk, OpenTypesOnRequestOnly)
{
    types.pdu(types.openType().as<VyrOpenTypeValue>());
    types.pdu(types.deferred(types.integer().as<std::int32_t>(), VYR_KIND_OPEN_TYPE_REF_B).as<VyrOpenTypeValue>());
    World world(types);
    std::uint8_t encoding[3]{};
    VyrOpenTypeValue value{0, 3, encoding, nullptr};
    const Blocks all{encoding, &value};

    EXPECT_EQ(walk(world, 1, &value), 0);
    EXPECT_EQ(visits.blocks, all);
    vyrFreeOpenTypeEncoding = 0;
    EXPECT_EQ(walk(world, 1, &value), 0);
    // This setting is global, so it is restored before the result is checked and later walks see
    // the usual value. visits still holds what the walk with 0 found.
    vyrFreeOpenTypeEncoding = 1;
    EXPECT_EQ(visits.blocks, Blocks{&value});

    EXPECT_EQ(walk(world, 2, &value), 0);
    EXPECT_EQ(visits.blocks, Blocks{&value}) << "the encoding of a deferred value is borrowed";
    // The setting above is 1 again and yet the deferred value kept its encoding, so for this kind
    // it is this flag on the world that adds the octets to the walk.
    vyrSetInternalFlags(&world, VYR_API_FREE_BOUND_ENCODINGS);
    EXPECT_EQ(walk(world, 2, &value), 0);
    EXPECT_EQ(visits.blocks, all);
}

// ---- Marked objects, failures, extremes ----

TEST_F(FreeWalk, TellsWhatMayBeAMarkedObject)
{
    struct Two
    {
        std::uint8_t present;
        Counted<std::uint8_t> object, plain;
    };
    types.pdu(types.automaticTags().sequence<Two>("Two").fields({
        types.field("object", types.octetString().with(VYR_TYPE_OBJECT_HANDLE), &Two::object),
        types.field("plain", types.octetString(), &Two::plain),
    }));
    World world(types);
    std::uint8_t octets[2]{};
    Two value{0, {1, &octets[0]}, {1, &octets[1]}};
    const std::uint32_t flags = world.decFlags;
    EXPECT_EQ(walk(world, 1, &value), 0);
    // The extra bits are present for the octets of object alone, then gone for those of plain and
    // for the structure. The walk therefore has to clear them after each marked component, and
    // decFlags must end as it began.
    EXPECT_EQ(visits.flags, (std::vector<std::uint32_t>{flags | SMART_POINTER | OBJECT_HANDLE, flags, flags}));
    EXPECT_EQ(world.decFlags, flags);
    // Under these encoding rules the same marked component is reported without the extra bits.
    world.encRules = VYR_PER_ALIGNED;
    EXPECT_EQ(walk(world, 1, &value), 0);
    EXPECT_EQ(visits.flags, (std::vector<std::uint32_t>{flags, flags, flags}));
}

TEST_F(FreeWalk, ReturnCodes)
{
    // Number 1 is an integer, number 2 is an entry without a PDU, and 3 lies past the end. The
    // last two must give the same range error.
    types.pdu(types.integer().as<std::int32_t>()).noPdu();
    World world(types);
    const VyrControlTable* const table = world.controlTable;
    std::int32_t value = 0;
    EXPECT_EQ(dpduWalk(nullptr, 1, &value, table, noteVisit), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(dpduWalk(&world, 1, &value, table, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(dpduWalk(&world, 1, &value, nullptr, noteVisit), VYR_RC_NO_CONTROL_TABLE);
    EXPECT_EQ(dpduWalk(&world, 2, &value, table, noteVisit), VYR_RC_PARAMETER_RANGE);
    EXPECT_EQ(dpduWalk(&world, 3, &value, table, noteVisit), VYR_RC_PARAMETER_RANGE);
    // A null value is no error: there is nothing to visit and the result is 0.
    EXPECT_EQ(dpduWalk(&world, 1, nullptr, table, noteVisit), 0);
    VyrGlobal notSetUp{};
    EXPECT_EQ(dpduWalk(&notSetUp, 1, &value, table, noteVisit), VYR_RC_NO_MEMORY_MANAGER);

    for (const std::uint32_t kind : {52, 61, 66, 73, 79, 83, 84, 5000}) {
        // A table made by hand with one type: PDU 1 maps to type 0, whose kind the walk must
        // refuse. It has to fail before the first callback, so even the value's own block is not
        // handed over.
        VyrTypeEntry type{};
        type.kind = kind;
        const std::uint16_t map[] = {0};
        VyrControlTable odd{};
        odd.types = &type;
        odd.pduMap = map;
        odd.typeCount = odd.pduCount = 1;
        visits = {};
        EXPECT_EQ(dpduWalk(&world, 1, &value, &odd, noteVisit), VYR_RC_SERIOUS_ERROR) << kind;
        EXPECT_TRUE(visits.blocks.empty()) << kind;
    }
}

struct Nested
{
    std::uint8_t present;
    Nested* inner;
};

TEST_F(FreeWalk, LongListsAndDeepValues)
{
    const Type nested = types.sequence<Nested>("Nested");
    nested.fields({types.field("inner", nested, &Nested::inner).optional()});
    types.pdu(types.sequenceOf(types.integer()).as<Node<std::int32_t>*>()).pdu(nested);
    World world(types);

    // A walk that called itself once per node would need a million nested calls here. The vector
    // has its final size before the nodes are linked, so their addresses stay valid.
    std::vector<Node<std::int32_t>> nodes(1'000'000);
    for (std::size_t i = 1; i < nodes.size(); ++i) nodes[i - 1].next = &nodes[i];
    Node<std::int32_t>* list = nodes.data();
    EXPECT_EQ(walk(world, 1, &list), 0);
    // The additional visit is the variable list, which is the value itself.
    EXPECT_EQ(visits.blocks.size(), nodes.size() + 1);

    std::vector<Nested> levels(1000);
    for (std::size_t i = 1; i < levels.size(); ++i) levels[i - 1].inner = &levels[i];
    // Nesting goes 1000 levels deep. The value is the outermost level, not a pointer to it, so the
    // count is exactly the number of levels.
    EXPECT_EQ(walk(world, 2, levels.data()), 0);
    EXPECT_EQ(visits.blocks.size(), levels.size());
}

} // namespace
} // namespace vyr::test

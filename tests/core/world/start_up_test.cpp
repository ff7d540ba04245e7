/*
 * Sets worlds up with vyrinit, copies them with vyrDupWorld and ends them with vyrterm, then
 * checks the return codes, what two worlds share and which blocks are left. Set-up is steered by a
 * control table: vyrinit runs its link function, which fills the world's block with kind tables,
 * coders or a shut-down hook. StartUp offers a blank world, Duplicate adds a source that is
 * already set up and a copy to fill, and ShutDown hangs allocated data on that source.
 * BlockManager::failAt and liveBlocks are static, so a test that makes allocations fail sets
 * failAt back to 0 before it goes on.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "core/base/shared_blocks.hpp"
#include "core/memory/manager_loading.hpp"
#include "core/memory/pointer_set.hpp"
#include "core/notes/notes.hpp"
#include "core/world/kind_tables.hpp"
#include "tests/support/block_manager.hpp"
#include "vyrapi.h"

using namespace vyr;
using namespace vyr::test;

namespace {

// Whatever isn't set here stays zero, so a table names no types and no values unless the test adds
// them. The world keeps a pointer to its table, so the caller's table has to live until vyrterm.
VyrControlTable controlTable(void (*initFunc)(VyrGlobal*), std::uint16_t flags = 0)
{
    VyrControlTable table{};
    table.initFunc = initFunc;
    table.version = VYR_TABLE_VERSION;
    table.flags = flags;
    return table;
}

// Reports success and leaves the buffer alone. The tests need no more than its address, as a coder
// slot that isn't null.
int encodeNothing(VyrGlobal*, int, const void*, VyrBuf*, std::uint32_t) { return 0; }

// The tests compare addresses and need three different ones. A linker told to merge functions with
// equal bodies would make the comparisons worthless.
void routineA() {}
void routineB() {}
void notSupported() {}

// As generated code for OER with PER's time types would.
void linkTables(VyrGlobal* world)
{
    // Runs parallel to routines: entry i there belongs to kind i here. VYR_KIND_SEQUENCE stands
    // twice, first with routineA and then with routineB, so that FillsKindTables can tell which
    // entry wins.
    constexpr std::uint32_t kinds[] = {VYR_KIND_INTEGER, VYR_KIND_SEQUENCE, VYR_KIND_SEQUENCE, 4711};
    constexpr VyrRoutine routines[] = {routineA, routineA, routineB, routineA};
    // The chain stops at the first table that can't be made. The result is dropped because a link
    // function returns nothing; vyrinit still reports the failure, which
    // LeavesNothingBehindWhicheverAllocationFails relies on.
    linkKindTable(*world, &VyrWorldBlock::oerEncKinds, VYR_KIND_COUNT, notSupported, kinds, routines) &&
        linkKindTable(*world, &VyrWorldBlock::oerDecKinds, VYR_KIND_COUNT, notSupported, kinds, routines) &&
        linkKindTable(*world, &VyrWorldBlock::perTimeEncKinds, 55, notSupported, {}, nullptr);
}

class StartUp : public testing::Test
{
protected:
    // Declared before world_, so it is constructed before the world and destroyed after it.
    BlockManager::InUse manager_;
    VyrGlobal world_{};
};

TEST_F(StartUp, RefusesWhatItCannotSetUp)
{
    // Differs from the good table in its version alone, so a refusal can have no other cause.
    VyrControlTable old = controlTable(nullptr);
    old.version = 14;
    const VyrControlTable good = controlTable(nullptr);
    EXPECT_EQ(vyrinit(nullptr, &good), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrinit(&world_, nullptr), VYR_RC_NO_CONTROL_TABLE);
    EXPECT_EQ(BlockManager::liveBlocks(), 0u);
    EXPECT_EQ(vyrinit(&world_, &old), VYR_RC_VERSION_MISMATCH);
    EXPECT_EQ(BlockManager::liveBlocks(), 0u);
    // A refused world must look as blank as before the call. The two calls of vyrterm below then
    // show that ending a blank world, or none, does no harm.
    EXPECT_FALSE(world_.controlTable || world_.block || world_.memMgr);
    vyrterm(&world_);
    vyrterm(nullptr);
}

TEST_F(StartUp, LeavesNothingBehindWhicheverAllocationFails)
{
    const VyrControlTable table = controlTable(linkTables);
    int attempts = 0;
    // Round n lets the n-th allocation of vyrinit fail, starting with attempts 0 and failAt 1. The
    // loop ends with the first round in which vyrinit succeeds, because it then needed fewer
    // allocations than failAt asked for.
    for (int code = VYR_RC_OUT_OF_MEMORY; code != 0; ++attempts) {
        // Stops a vyrinit that never succeeds from keeping the loop running for ever.
        ASSERT_LT(attempts, 100);
        BlockManager::failAt = attempts + 1;
        code = vyrinit(&world_, &table);
        // The manager has brought failAt down to 0 or below once the chosen allocation was
        // reached. A value still above 0 means that no allocation failed, and then vyrinit must
        // return 0.
        const bool failed = BlockManager::failAt <= 0;
        ASSERT_EQ(code != 0, failed) << attempts;
        if (code) {
            // Looked at before vyrterm runs, since vyrinit has to clean up after its own failure
            // and not leave that to the caller.
            EXPECT_EQ(BlockManager::liveBlocks(), 0u) << attempts;
            EXPECT_TRUE(code == VYR_RC_OUT_OF_MEMORY || code == VYR_RC_NO_MEMORY_MANAGER) << code;
        }
        BlockManager::failAt = 0;
        vyrterm(&world_);
        EXPECT_EQ(BlockManager::liveBlocks(), 0u) << attempts;
    }
    // The round that succeeds is counted too, so a value above 4 means at least four failed rounds
    // and a good one.
    EXPECT_GT(attempts, 4); // the block and three tables, each of which failed once
}

TEST_F(StartUp, ReturnsTheCodeOfALinkFunction)
{
    // Static because a lambda that becomes a plain function pointer can't capture. It is set to 0
    // separately so that a repeated run of the test in one process starts afresh.
    static int hooksRun;
    hooksRun = 0;
    const VyrControlTable table = controlTable([](VyrGlobal* world) {
        linkTables(world);
        // Counts a run only if the table and the block are still there, so hooksRun also proves
        // that the hook comes before the world is taken apart.
        world->block->termHook = [](VyrGlobal* ended) { hooksRun += ended->controlTable && ended->block; };
        // An error that the link function leaves in the world becomes the result of vyrinit, even
        // though all tables were linked.
        world->firstError = VYR_RC_OBJECT_SET_COPY;
    });
    EXPECT_EQ(vyrinit(&world_, &table), VYR_RC_OBJECT_SET_COPY);
    // The failing vyrinit has run the hook itself. The world is blank afterwards, so the duplicate
    // is refused and the later vyrterm doesn't run the hook a second time.
    EXPECT_EQ(hooksRun, 1);
    EXPECT_EQ(BlockManager::liveBlocks(), 0u);

    VyrGlobal copy{};
    EXPECT_EQ(vyrDupWorld(&world_, &copy), VYR_RC_NO_CONTROL_TABLE);
    vyrterm(&world_);
    EXPECT_EQ(hooksRun, 1);
}

TEST_F(StartUp, KeepsTheApplicationsVariableWhenAsked)
{
    const VyrControlTable table = controlTable(nullptr);
    for (const int clears : {1, 0}) {
        _vyrSetGlobalUserVar = clears;
        // Garbage instead of zeros shows that vyrinit doesn't count on a cleared world. The cast
        // to void* keeps the compiler from warning about memset on a structure.
        std::memset(static_cast<void*>(&world_), 0xAA, sizeof world_);
        world_.userVar = 42;
        ASSERT_EQ(vyrinit(&world_, &table), 0);
        EXPECT_EQ(world_.userVar, clears ? 0u : 42u);
        // Still holds the garbage, so vyrinit sets the fields it needs and doesn't clear the whole
        // structure.
        EXPECT_EQ(world_.unused[0], 0xAAAAAAAA);
        vyrterm(&world_);
    }
    // The switch belongs to the process, not to the world, and would otherwise stay 0 for the
    // tests that follow.
    _vyrSetGlobalUserVar = 1;
}

TEST_F(StartUp, FillsKindTables)
{
    const VyrControlTable table = controlTable(linkTables);
    ASSERT_EQ(vyrinit(&world_, &table), 0);
    const VyrRoutine* const routines = world_.block->oerEncKinds;
    EXPECT_EQ(routines[VYR_KIND_INTEGER], routineA);
    EXPECT_EQ(routines[VYR_KIND_SEQUENCE], routineB); // named twice: the later one
    // A kind that the link function doesn't name gets the fallback routine, so a caller can use an
    // entry without testing it for null.
    EXPECT_EQ(routines[VYR_KIND_BOOLEAN], notSupported);
    EXPECT_EQ(routines[VYR_KIND_SKIPPED], notSupported);
    linkTables(&world_); // again: the first tables go
    vyrterm(&world_);
}

// ---- Default encoding rules ----

struct RulesCase
{
    // Becomes the last part of the test's name, so it may hold only letters, digits and
    // underscores and must be unique.
    const char* what;
    std::uint16_t tableFlags;
    std::uint32_t moreBits; // 0: the generated code installs no array of its own
    // Tells which encoder slot of the block the link function fills; null leaves them all as they
    // are.
    VyrEncodeEntry VyrWorldBlock::*coder;
    std::uint32_t expected;
};

// Makes a word with the numbered bits set: bits(4, 5) is 0x10 | 0x20 = 0x30. Numbers must lie
// below 32, and a call without numbers doesn't compile, as a fold over | needs an operand.
constexpr std::uint32_t bits(auto... numbers) { return ((1u << numbers) | ...); }

// Carries the parameter into the link function, which is a plain function pointer and can't
// capture it.
const RulesCase* rulesCase;

class DefaultRules : public StartUp, public testing::WithParamInterface<RulesCase>
{
};

TEST_P(DefaultRules, FollowFromWhatIsLinked)
{
    rulesCase = &GetParam();
    const VyrControlTable table = controlTable(
        [](VyrGlobal* world) {
            // Static because the world keeps the pointer and reads the array after the link
            // function has returned.
            static std::uint32_t array[1];
            array[0] = rulesCase->moreBits;
            if (rulesCase->moreBits) vyrPrivateSetMoreFlags(world, 12, array);
            if (rulesCase->coder) world->block->*rulesCase->coder = encodeNothing;
        },
        rulesCase->tableFlags);
    ASSERT_EQ(vyrinit(&world_, &table), 0);
    EXPECT_EQ(vyrGetEncodingRules(&world_), rulesCase->expected);
    vyrterm(&world_);
}

// Each row pairs what the table or the array allows with the coder that is linked, and both count.
// With bits 0 and 12 set, the OER coder leads to OER and the BER coder to BER. With
// VYR_TABLE_NO_BER_PER, the PER coder leads to DER and the BER coder to BER. Where several rules
// remain, one goes first: bits 4 and 5 give XER, bit 5 alone CXER. The PER coder without any flag
// still gives BER.
INSTANTIATE_TEST_SUITE_P(
    , DefaultRules,
    testing::Values(RulesCase{"BerAmongSeveral", 0, 0, &VyrWorldBlock::berEncode, VYR_BER},
                    RulesCase{"PerAloneWithoutTheFlagThatSaysSo", 0, 0, &VyrWorldBlock::perEncode, VYR_BER},
                    RulesCase{"PerAlone", VYR_TABLE_NO_BER_DER, 0, &VyrWorldBlock::perEncode, VYR_PER_ALIGNED},
                    RulesCase{"UnalignedAndDer", VYR_TABLE_NO_BER_PER, 0, &VyrWorldBlock::perEncode, VYR_DER},
                    RulesCase{"UnalignedAndDerWithBerCoder", VYR_TABLE_NO_BER_PER, 0, &VyrWorldBlock::berEncode, VYR_BER},
                    RulesCase{"UnalignedAlone", VYR_TABLE_NO_BER_PER_DER, 0, &VyrWorldBlock::perEncode, VYR_PER_UNALIGNED},
                    RulesCase{"BerAndDer", VYR_TABLE_NO_PER, 0, &VyrWorldBlock::berEncode, VYR_BER},
                    RulesCase{"None", VYR_TABLE_NO_PER | VYR_TABLE_NO_BER_DER, 0, nullptr, VYR_BER},
                    RulesCase{"XerAndCxer", 0, bits(4, 5), &VyrWorldBlock::xerEncode, VYR_XER},
                    RulesCase{"CxerAlone", 0, bits(5), &VyrWorldBlock::xerEncode, VYR_CXER},
                    RulesCase{"CerAlone", 0, bits(7), &VyrWorldBlock::berEncode, VYR_CER},
                    RulesCase{"DerAndCer", 0, bits(3, 7), &VyrWorldBlock::berEncode, VYR_DER},
                    RulesCase{"ExerAlone", 0, bits(8), &VyrWorldBlock::exerEncode, VYR_EXER},
                    RulesCase{"ForeignPer", 0, bits(10), nullptr, VYR_PER_ALIGNED},
                    RulesCase{"OerAlone", 0, bits(12), &VyrWorldBlock::oerEncode, VYR_OER},
                    RulesCase{"OerBesideMissingBer", 0, bits(0, 12), &VyrWorldBlock::oerEncode, VYR_OER},
                    RulesCase{"OerBesideBer", 0, bits(0, 12), &VyrWorldBlock::berEncode, VYR_BER}),
    [](const auto& info) { return std::string{info.param.what}; });

TEST_F(StartUp, TheFirstArrayOfRulesBitsStays)
{
    const VyrControlTable table = controlTable(nullptr);
    ASSERT_EQ(vyrinit(&world_, &table), 0);
    std::uint32_t first[2]{}, second[2]{};
    EXPECT_EQ(vyrPrivateSetMoreFlags(&world_, 40, first), first);
    // The second call is turned down: it returns the block instead of the array it was given, and
    // count and array below are still those of the first call.
    EXPECT_EQ(vyrPrivateSetMoreFlags(&world_, 12, second), world_.block);
    std::int32_t count = 0;
    std::uint32_t* array = nullptr;
    vyrPrivateGetMoreFlags(&world_, &count, &array);
    EXPECT_EQ(count, 40);
    EXPECT_EQ(array, first);
    vyrterm(&world_);
}

// ---- PER's alphabets ----

struct NarrowIndex
{
    // One entry for each 7-bit character: its place in the alphabet, or 0xFF if it isn't in there.
    // The library writes here through a bare address, so order and sizes of the members must match
    // what it expects.
    std::uint8_t positions[128];
    std::uint8_t mark;
};

struct WideIndex
{
    // Has a base in front and covers 256 characters. Unlike NarrowIndex, it gives a character
    // outside the alphabet the number of letters, 5 for the vowels, and not 0xFF.
    std::uint32_t base;
    std::uint8_t positions[256];
    std::uint8_t mark;
};

TEST_F(StartUp, BuildsTheIndexesOfPermittedAlphabets)
{
    const std::uint8_t vowels[] = {'A', 'E', 'I', 'O', 'U'};
    const std::uint8_t digits[] = {0, 1, 2, 3, 4, 5, 6, 7};
    NarrowIndex sparse{}, dense{}, old{}, ofGeneral{};
    WideIndex wide{}, ofTree{};
    // Marks this index as built. Its positions stay zero, so the 0 found for 'U' at the end proves
    // that it wasn't built again.
    old.mark = 0xFF;

    const auto word = [](const auto& object) { return reinterpret_cast<std::uintptr_t>(&object); };
    // Groups of three words: number of letters, address of the letters, address of the index to
    // fill. A type's slot is the place of its group's first word, so slot 4 finds 8, digits and
    // dense. Word 0 belongs to no group, and slot 0 is used by the type without an alphabet. The
    // comments give the slots, which must match those in types.
    const std::uintptr_t values[] = {0,
                                     5,
                                     word(vowels),
                                     word(sparse), // 1
                                     8,
                                     word(digits),
                                     word(dense), // 4
                                     5,
                                     word(vowels),
                                     word(old), // 7
                                     5,
                                     word(vowels),
                                     word(ofGeneral), // 10
                                     5,
                                     word(vowels),
                                     word(wide), // 13
                                     5 | 0x1000,
                                     word(vowels),
                                     word(ofTree)}; // 16
    // Builds an entry from the three fields that matter here and leaves the rest zero.
    const auto type = [](std::uint32_t kind, std::uint32_t subKind, std::uint16_t slot) {
        VyrTypeEntry entry{};
        entry.kind = kind;
        entry.subKind = subKind;
        entry.index = slot;
        return entry;
    };
    // One type for each group in values, and a last one with slot 0. The types of slots 10 and 16
    // must leave their indexes alone: the first differs in its subKind, the second has 0x1000 set
    // in its count.
    const VyrTypeEntry types[] = {
        type(VYR_KIND_CHAR_STRING_PAD, 22, 1),     type(VYR_KIND_CHAR_STRING_UNBND, 18, 4),
        type(VYR_KIND_CHAR_STRING_VARYING, 22, 7), type(VYR_KIND_CHAR_STRING_NLLTRM, 27, 10),
        type(VYR_KIND_BMP_STRING, 30, 13),         type(VYR_KIND_UNIVERSAL_STRING, 28, 16),
        type(VYR_KIND_CHAR_STRING_NLLTRM, 19, 0),
    };
    // The first round runs with the flag and must write nothing, the second without it. Both use
    // the same indexes, so the order can't be turned round.
    VyrControlTable table = controlTable(nullptr, VYR_TABLE_PER_PREBUILT);
    table.types = types;
    table.typeCount = std::size(types);
    table.values = values;
    ASSERT_EQ(vyrinit(&world_, &table), 0);
    vyrterm(&world_);
    EXPECT_EQ(sparse.mark, 0); // the flag says that all is there

    table.flags = 0;
    ASSERT_EQ(vyrinit(&world_, &table), 0);
    vyrterm(&world_);

    // Five letters take 3 bits as positions and 7 as themselves, eight digits take 3 either way.
    EXPECT_EQ(sparse.positions['A'], 0);
    EXPECT_EQ(sparse.positions['U'], 4);
    EXPECT_EQ(sparse.positions['B'], 0xFF);
    EXPECT_EQ(sparse.mark, 0xFF);
    EXPECT_EQ(dense.positions[7], 7);
    EXPECT_EQ(dense.positions[8], 0xFF);
    EXPECT_EQ(wide.base, 0u);
    EXPECT_EQ(wide.positions['I'], 2);
    // 'J' isn't a vowel, and neither is 255, so both get 5, one more than the last position, 4.
    EXPECT_EQ(wide.positions['J'], 5);
    EXPECT_EQ(wide.positions[255], 5);
    EXPECT_EQ(wide.mark, 0xFF);
    EXPECT_EQ(old.positions['U'], 0);
    EXPECT_EQ(ofGeneral.mark, 0);
    EXPECT_EQ(ofTree.mark, 0);
}

// ---- Duplicates ----

class Duplicate : public StartUp
{
protected:
    // Uses EXPECT_EQ because a fatal assertion returns from its function with a value-less
    // statement that gtest doesn't allow in constructors. The member table_ is complete by now,
    // since members are initialised before the body runs.
    Duplicate() { EXPECT_EQ(vyrinit(&world_, &table_), 0); }

    // Uses what the two share and what each must have of its own.
    static void expectAlive(VyrGlobal& world)
    {
        // Reading the shared data after another world has ended shows that it wasn't freed with
        // that one; setting the rules shows that this world can still be changed.
        EXPECT_EQ(world.block->oerEncKinds[VYR_KIND_SEQUENCE], routineB);
        EXPECT_EQ(*static_cast<int*>(world.block->runTimeCopy), 7);
        EXPECT_EQ(vyrSetEncodingRules(&world, VYR_DER), 0);
    }

    VyrControlTable table_ = controlTable([](VyrGlobal* world) {
        linkTables(world);
        world->block->berEncode = encodeNothing;
        // Comes from the world's own allocator, so that vyrterm can give it back.
        world->block->runTimeCopy = world->libAlloc(sizeof(int));
        *static_cast<int*>(world->block->runTimeCopy) = 7;
    });
    VyrGlobal copy_{};
};

TEST_F(Duplicate, OutlivesAndIsOutlived)
{
    VyrGlobal copyOfCopy{};
    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    ASSERT_EQ(vyrDupWorld(&copy_, &copyOfCopy), 0);
    // The middle of the chain goes first, then the source, then the copy of the copy. What they
    // share must therefore last until its last user ends, whoever made it, and be gone after that.
    vyrterm(&copy_);
    expectAlive(world_);
    vyrterm(&world_);
    expectAlive(copyOfCopy);
    vyrterm(&copyOfCopy);
    EXPECT_EQ(BlockManager::liveBlocks(), 0u);
}

TEST_F(Duplicate, HasTheSettingsOfItsSource)
{
    vyrSetEncodingRules(&world_, VYR_DER);
    vyrSetEncodingFlags(&world_, VYR_TRAP_ACCESS_VIOLATIONS);
    vyrSetDecodingFlags(&world_, NOCONSTRAIN);
    vyrSetRuntimeVersion(&world_, 3);
    vyrSetSeqSetNestingLimit(&world_, 5);
    vyrSetMinFileSize(&world_, 1000);
    vyrLinkCer(&world_);
    world_.userVar = 42;
    vyrSetUserPrint(&world_, stdout, nullptr);
    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    EXPECT_EQ(vyrGetEncodingRules(&copy_), VYR_DER);
    EXPECT_EQ(vyrGetEncodingFlags(&copy_), vyrGetEncodingFlags(&world_));
    EXPECT_EQ(vyrGetDecodingFlags(&copy_), vyrGetDecodingFlags(&world_));
    EXPECT_EQ(vyrGetRuntimeVersion(&copy_), 3);
    EXPECT_EQ(vyrGetSeqSetNestingLimit(&copy_), 5u);
    EXPECT_EQ(vyrGetMinFileSize(&copy_), 1000);
    // Compared as a whole: apart from the mark of a duplicate, only the flag set by vyrLinkCer has
    // come across.
    EXPECT_EQ(copy_.internalFlags, std::uint32_t{VYR_IF_DUPLICATE | VYR_IF_CER_LINKED});
    EXPECT_EQ(copy_.userVar, 42u);
    EXPECT_EQ(copy_.printStream, stdout);
    vyrterm(&copy_);
    vyrterm(&world_);
}

TEST_F(Duplicate, HasPrefixesOfItsOwn)
{
    const VyrExerNamespace given[] = {{0, 0, "urn:a", "a"}, {0, 0, "urn:b", "b"}};
    VyrExerTable exer{};
    exer.nsCount = 2;
    exer.namespaces = given;
    world_.block->exerTable = &exer;
    // Stands in the source's own memory, as a copy of given, so the source may change it and
    // vyrterm may free it.
    world_.block->namespaces = world_.libAlloc(sizeof given);
    std::memcpy(world_.block->namespaces, given, sizeof given);

    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    // Changed after the copy was made. If both worlds used one array, the copy would read
    // "changed", or freed memory once the source has ended.
    static_cast<VyrExerNamespace*>(world_.block->namespaces)[1].prefix = "changed";
    vyrterm(&world_);
    EXPECT_STREQ(static_cast<VyrExerNamespace*>(copy_.block->namespaces)[1].prefix, "b");
    vyrterm(&copy_);
}

TEST_F(Duplicate, OfARunningCallKnowsNothingOfIt)
{
    int inCall = 0;
    // Gives the source the marks of a call in progress: notes, a reuse pointer, a nesting count
    // and two buffers. A copy that took over the buffers would free them a second time.
    world_.block->perReuse = &inCall;
    notesOf(world_).references.add(0, 0, {&inCall, 0});
    world_.block->nestedCall = 1;
    world_.block->scratch = world_.libAlloc(16);
    world_.block->extErrMsg = static_cast<char*>(world_.libAlloc(16));
    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    EXPECT_FALSE(copy_.block->notes || copy_.block->perReuse || copy_.block->nestedCall);
    vyrterm(&copy_); // frees no memory of its source
    vyrterm(&world_);
}

TEST_F(Duplicate, LeavesTheMemoryHandleToItsSource)
{
    static int handle;
    const VyrUserMalloc ofHandle = [](VyrGlobal*, std::size_t) -> void* { return &handle; };
    const VyrUserMalloc ofProgram = [](VyrGlobal*, std::size_t) -> void* { return nullptr; };
    VyrUserMalloc allocate{};
    VyrUserFree release{};
    VyrUserRealloc resize{};
    vyrGetUserMallocFreeRealloc(&world_, &allocate, &release, &resize);
    // Puts the source in the state of a world with an active memory handle: the handle's functions
    // are in use, and the program's own wait in the pending fields.
    world_.block->activeMemoryHandle = &handle;
    world_.block->pendingMalloc = ofProgram;
    world_.block->pendingFree = release;
    vyrSetUserMallocFreeRealloc(&world_, ofHandle, release, resize);

    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    // The two allocators answer differently, null for the program's and &handle for the handle's,
    // so the results tell which one each world uses. The copy has gone back to the program's.
    EXPECT_EQ(vyrMalloc(&copy_, 1), nullptr);
    EXPECT_EQ(vyrMalloc(&world_, 1), &handle);
    EXPECT_EQ(copy_.block->activeMemoryHandle, nullptr);
    // The real allocator returns before the source ends, because vyrterm has to work with the
    // functions its blocks came from.
    vyrSetUserMallocFreeRealloc(&world_, allocate, release, resize);
    vyrterm(&copy_);
    vyrterm(&world_);
}

TEST_F(Duplicate, UndoesAllWhenAnAllocationFails)
{
    // The source is already set up and holds blocks, so each round must come back to this number
    // and not to 0.
    const std::size_t before = BlockManager::liveBlocks();
    int attempts = 0;
    // Works like the loop for vyrinit, but here running out of memory is the only code a failed
    // allocation may give.
    for (int code = VYR_RC_OUT_OF_MEMORY; code != 0; ++attempts) {
        ASSERT_LT(attempts, 100);
        BlockManager::failAt = attempts + 1;
        code = vyrDupWorld(&world_, &copy_);
        ASSERT_EQ(code, BlockManager::failAt <= 0 ? VYR_RC_OUT_OF_MEMORY : 0) << attempts;
        BlockManager::failAt = 0;
        EXPECT_EQ(copy_.controlTable && copy_.block && copy_.memMgr, code == 0);
        // Also called after a failed copy, which must then have nothing left to free.
        vyrterm(&copy_);
        EXPECT_EQ(BlockManager::liveBlocks(), before) << attempts;
    }
    EXPECT_GT(attempts, 1);
    vyrterm(&world_);
}

TEST_F(Duplicate, IsRefusedWithoutASource)
{
    EXPECT_EQ(vyrDupWorld(nullptr, &copy_), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrDupWorld(&world_, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrDupWorld(&world_, &world_), VYR_RC_BAD_ARGUMENT);
    VyrGlobal blank{};
    // A blank world and an ended one are refused with different codes: the first lacks a memory
    // manager, the second its control table.
    EXPECT_EQ(vyrDupWorld(&blank, &copy_), VYR_RC_NO_MEMORY_MANAGER);
    vyrterm(&world_);
    EXPECT_EQ(vyrDupWorld(&world_, &copy_), VYR_RC_NO_CONTROL_TABLE);
}

TEST_F(Duplicate, WritesIntoTheSameTraceFile)
{
    const std::string path = testing::TempDir() + "vyr_shared_trace.txt";
    vyrSetUserPrint(&world_, stderr, nullptr);
    ASSERT_EQ(vyrOpenTraceFile(&world_, path.c_str()), 0);
    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    vyrPrint(&world_, "source ");
    // Closing gives the source its earlier stream back, but the file stays open for the copy,
    // whose text must still arrive.
    EXPECT_EQ(vyrCloseTraceFile(&world_), 0);
    EXPECT_EQ(world_.printStream, stderr);
    vyrterm(&world_);
    vyrPrint(&copy_, "duplicate");
    vyrterm(&copy_);

    std::array<char, 64> text{};
    std::FILE* const file = std::fopen(path.c_str(), "r");
    ASSERT_TRUE(file);
    // Reads at most 63 characters into 64 zeroed ones, so the text ends in a zero and can be
    // compared as a string.
    std::fread(text.data(), 1, text.size() - 1, file);
    std::fclose(file);
    std::remove(path.c_str());
    EXPECT_STREQ(text.data(), "source duplicate");
}

TEST_F(Duplicate, MayOpenATraceFileOfItsOwn)
{
    const std::string paths[] = {testing::TempDir() + "vyr_source_trace.txt", testing::TempDir() + "vyr_own_trace.txt"};
    vyrSetUserPrint(&world_, stderr, nullptr);
    ASSERT_EQ(vyrOpenTraceFile(&world_, paths[0].c_str()), 0);
    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    EXPECT_EQ(vyrOpenTraceFile(&copy_, paths[1].c_str()), 0);
    // Refused because the copy now has a file of its own open. The file it shared with its source
    // didn't stand in the way of the first call.
    EXPECT_EQ(vyrOpenTraceFile(&copy_, paths[1].c_str()), VYR_RC_TRACE_FILE_BUSY);
    vyrPrint(&world_, "source");
    vyrPrint(&copy_, "duplicate");
    // "source" has 6 characters and "duplicate" 9, so each file holds its own world's text and
    // nothing else.
    EXPECT_EQ(std::ftell(world_.printStream), 6);
    EXPECT_EQ(std::ftell(copy_.printStream), 9);
    EXPECT_EQ(vyrCloseTraceFile(&copy_), 0);
    EXPECT_EQ(copy_.printStream, stderr);
    vyrterm(&copy_);
    vyrterm(&world_);
    for (const std::string& path : paths) std::remove(path.c_str());
}

// ---- Shut-down ----

class ShutDown : public Duplicate
{
protected:
    template <class T>
    T* allocated(const T& contents)
    {
        // Makes a copy of contents in memory of the source world. The memory is freed without a
        // destructor call, so T must not need one.
        return new (vyrMalloc(&world_, sizeof(T))) T{contents};
    }
};

TEST_F(ShutDown, FreesRunTimeTables)
{
    struct Node
    {
        void* next;
        void* block;
    };
    // Two linked nodes, each with a block of its own, which makes four allocations. A plainList
    // has two, linked by their first word.
    const auto list = [&] { return allocated(Node{allocated(Node{nullptr, allocated(1)}), allocated(2)}); };
    const auto plainList = [&] { return allocated<void*>(allocated<void*>(nullptr)); };
    // Puts the new entry in front, so the table added last is met first.
    const auto add = [&](std::uint32_t kind, void* data) {
        world_.runTimeTables = allocated(RunTimeTable{static_cast<RunTimeTable*>(world_.runTimeTables), kind, data});
    };
    VyrPointerSet set{};
    set.bucketCount = 1;
    set.buckets = allocated<VyrPointerSetNode*>(allocated(VyrPointerSetNode{}));
    int notOwned = 0;

    // The kind decides how deep the freeing goes: plain chains for 0 and 3, nodes with blocks for
    // 1, a pointer set for 2, one block for 5. Together with the seven entries that makes 7 + 2 +
    // 4 + 3 + 2 + 1 = 19 blocks.
    add(0, plainList());
    add(1, list());
    add(2, allocated(set));
    add(3, plainList());
    add(4, nullptr);
    add(5, allocated(3));
    // Points to a local variable, so the entry must go while its data is left alone.
    add(6, &notOwned);
    vyrterm(&world_);
    EXPECT_EQ(world_.runTimeTables, nullptr);
    EXPECT_EQ(BlockManager::liveBlocks(), 0u);
}

TEST_F(ShutDown, RemovesTheTraceWindowsFile)
{
    const std::string path = testing::TempDir() + "vyr_window_trace.txt";
    world_.tempTraceFile = std::fopen(path.c_str(), "w");
    world_.tempTraceName = strdup(path.c_str());
    vyrterm(&world_);
    // Opening for reading fails only if the file has gone, so vyrterm has both closed and removed
    // it.
    EXPECT_EQ(std::fopen(path.c_str(), "r"), nullptr);
}

TEST_F(ShutDown, RunsTheHookWhileTheWorldStillWorks)
{
    static int freed;
    freed = 0;
    world_.objectSets = vyrMalloc(&world_, 8);
    // Both worlds run this hook for the same objectSets. letGo is true just for the last holder,
    // so the source leaves the memory alone and the copy frees it, with a vyrFree that must still
    // work at that point.
    world_.block->termHook = [](VyrGlobal* world) {
        if (!letGo(world->objectSets)) return;
        vyrFree(world, world->objectSets);
        ++freed;
    };
    ASSERT_EQ(vyrDupWorld(&world_, &copy_), 0);
    vyrterm(&world_);
    EXPECT_EQ(freed, 0);
    vyrterm(&copy_);
    EXPECT_EQ(freed, 1);
    // The world has already ended, so the hook must not run again and free the memory twice.
    vyrterm(&copy_);
    EXPECT_EQ(freed, 1);
}

} // namespace

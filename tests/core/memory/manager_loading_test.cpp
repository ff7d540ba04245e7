/*
 * Checks how a world gets, changes and loses its memory manager, and how control tables are loaded
 * from libraries. The fixture puts a changeable copy of the test manager in the default one's
 * place, so a test can spoil the copy before vyrinit() or vyrLoadMemoryManager() takes it up.
 * Other tests follow the application's own routines across such a change and call the interface on
 * worlds that have no manager. The last ones load real libraries.
 */
#include "core/memory/manager_loading.hpp"

#include <gtest/gtest.h>

#include <cstddef>
#include <cstring>

#include "core/world/table_library.hpp"
#include "platform/libraries.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/empty_table.hpp"
#include "vyrapi.h"

using namespace vyr;
using namespace vyr::test;

namespace {

constexpr int callersKind = 5;

// A copy of the test manager whose slots can be changed, in the default manager's place.
class MemoryManagers : public testing::Test
{
protected:
    MemoryManagers() { builtInManager = &table_; }
    // Called by the tests themselves, not by GoogleTest, whose hook is spelled SetUp(). Some tests
    // need vyrinit() to fail or start the world twice.
    void setUp() { ASSERT_EQ(vyrinit(&world_, &emptyTable), 0); }

    BlockManager::InUse manager_;
    VyrMemMgrTable table_ = *BlockManager::table();
    VyrGlobal world_{};
};

TEST_F(MemoryManagers, TheWorldKeepsItsManagerWhenThereIsNoOther)
{
    setUp();
    const VyrMemMgrTable* const before = world_.memMgr;
    // The kinds 0 and 5 are left out, as other tests load with them. A refused kind must not touch
    // the manager in use, although the name is that of a real library.
    for (const int kind : {-1, 1, 2, 3, 4, 6, 7})
        EXPECT_EQ(vyrLoadMemoryManager(&world_, kind, "libvyrdmem.so"), nullptr) << kind;
    for (const char* name : {static_cast<const char*>(nullptr), "", "libvyr-nowhere.so", "/nowhere/vyrdmem.dll"}) {
        EXPECT_EQ(vyrLoadMemoryManager(&world_, callersKind, name), nullptr) << name;
    }
    EXPECT_EQ(vyrLoadMemoryManager(nullptr, 0, nullptr), nullptr);
    EXPECT_EQ(world_.memMgr, before);
    vyrterm(&world_);
}

TEST_F(MemoryManagers, AnIncompleteOneIsRefused)
{
    for (std::size_t slot : {0, 40, 62}) {
        table_ = *BlockManager::table();
        // Treats the table as a row of pointers and clears one of them, near the start, in the
        // middle or further on. The copy is renewed in each round, so just one slot is missing at
        // a time.
        std::memset(reinterpret_cast<char*>(&table_) + slot * sizeof(void*), 0, sizeof(void*));
        EXPECT_EQ(vyrinit(&world_, &emptyTable), VYR_RC_NO_MEMORY_MANAGER) << slot;
    }
    table_ = *BlockManager::table();
    // A complete table is refused as well when its init() reports a failure, here by returning 1.
    table_.init = [](VyrGlobal*) { return 1; };
    EXPECT_EQ(vyrinit(&world_, &emptyTable), VYR_RC_NO_MEMORY_MANAGER);
    EXPECT_EQ(world_.memMgr, nullptr);
}

// A manager that is found but useless leaves the world without any, and so does one that can't start.
TEST_F(MemoryManagers, AFailedSwitchLeavesAWorldThatCanStillBeEnded)
{
    setUp();
    // The library is there but is no use as a manager. Unlike a name that isn't found, this costs
    // the world the manager it had.
    EXPECT_EQ(vyrLoadMemoryManager(&world_, callersKind, "libvyr_test_plugin.so"), nullptr);
    EXPECT_EQ(vyrFreePDU(&world_, 1, this), VYR_RC_NO_MEMORY_MANAGER);
    EXPECT_EQ(vyrMalloc(&world_, 1), nullptr);
    VyrGlobal copy{};
    EXPECT_EQ(vyrDupWorld(&world_, &copy), VYR_RC_NO_MEMORY_MANAGER);
    // Ending the world must work without a manager, and the same world can then be started again.
    vyrterm(&world_);

    setUp();
    EXPECT_EQ(vyrLoadMemoryManager(&world_, callersKind, "libvyr_test_plugin.so"), nullptr);
    // The loss is not final: the default manager can be loaded into the same world and serves it
    // as usual.
    EXPECT_NE(vyrLoadMemoryManager(&world_, 0, nullptr), nullptr);
    void* const block = vyrMalloc(&world_, 1);
    EXPECT_NE(block, nullptr);
    vyrFree(&world_, block);
    vyrterm(&world_);
}

TEST_F(MemoryManagers, AnActiveMemoryHandleMovesOnToTheNextManager)
{
    static int handle;
    const VyrUserMalloc ofHandle = [](VyrGlobal*, std::size_t) -> void* { return &handle; };
    const VyrUserFree nothing = [](VyrGlobal*, void*) {};
    setUp();
    // Imitates an active handle with no more than a mark in the world's block and a routine that
    // returns a recognizable address.
    world_.block->activeMemoryHandle = &handle;
    vyrSetUserMallocFreeRealloc(&world_, ofHandle, nothing, nullptr);
    ASSERT_NE(vyrLoadMemoryManager(&world_, 0, nullptr), nullptr);
    // The handle's routines outlast the change of manager. Those of the new manager wait in the
    // block's pending fields meanwhile.
    EXPECT_EQ(vyrMalloc(&world_, 1), &handle);

    // Deactivating it gives the new manager's own routines back.
    VyrWorldBlock& block = *world_.block;
    vyrSetUserMallocFreeRealloc(&world_, block.pendingMalloc, block.pendingFree, block.pendingRealloc);
    void* const memory = vyrMalloc(&world_, 1);
    EXPECT_TRUE(memory && memory != &handle);
    vyrFree(&world_, memory);
    vyrterm(&world_);
}

TEST_F(MemoryManagers, MallocAndFreeAreTheApplications)
{
    static int given, freed;
    setUp();
    // The routine answers only size 7 with a world, so the result also shows that both arguments
    // arrive unchanged.
    vyrSetUserMallocFreeRealloc(
        &world_, [](VyrGlobal* world, std::size_t size) -> void* { return size == 7 && world ? &given : nullptr; },
        [](VyrGlobal*, void* block) { freed += block == &given; }, nullptr);
    EXPECT_EQ(vyrMalloc(&world_, 7), &given);
    vyrFree(&world_, &given);
    EXPECT_EQ(freed, 1);

    vyrSetUserMallocFreeRealloc(&world_, nullptr, nullptr, nullptr);
    // Null routines don't bring the manager's own back: nothing is allocated, and freeing no
    // longer reaches the application, so freed stays 1.
    EXPECT_EQ(vyrMalloc(&world_, 7), nullptr);
    vyrFree(&world_, &given);
    EXPECT_EQ(freed, 1);

    void* const plain = vyrGetMem(10);
    // The failed resizing leaves the old block with the caller, who still has to release it.
    EXPECT_EQ(vyrReallocMem(plain, 20), nullptr);
    vyrReleaseMem(plain);
    vyrterm(&world_);
}

// Before start-up, after shut-down and without a world at all, there is no manager to ask.
TEST_F(MemoryManagers, BearNoWorldAndDeadWorlds)
{
    // One world was never started, the other was started and ended. With null these are the three
    // cases below, and null gets a code of its own.
    VyrGlobal blank{}, ended{};
    ASSERT_EQ(vyrinit(&ended, &emptyTable), 0);
    vyrterm(&ended);
    for (VyrGlobal* world : {static_cast<VyrGlobal*>(nullptr), &blank, &ended}) {
        const int code = world ? VYR_RC_NO_MEMORY_MANAGER : VYR_RC_BAD_ARGUMENT;
        VyrBuf buffer{};
        VyrUserMalloc allocate{};
        VyrUserFree release{};
        VyrUserRealloc resize{};
        char object[] = "object";

        // The control table is looked for before the manager, so its absence is what a world
        // without either reports.
        EXPECT_EQ(vyrFreePDU(world, 1, object), world ? VYR_RC_NO_CONTROL_TABLE : VYR_RC_BAD_ARGUMENT);
        EXPECT_EQ(freePDU(world, 1, object, nullptr), vyrFreePDU(world, 1, object));
        vyrFreeBuf(world, object);
        freeBUF(world, object);
        // Without a world these two succeed with 0, unlike the calls below, which return
        // VYR_RC_BAD_ARGUMENT.
        EXPECT_EQ(vyrSetUserMallocFreeRealloc(world, nullptr, nullptr, nullptr), world ? code : 0);
        EXPECT_EQ(vyrGetUserMallocFreeRealloc(world, &allocate, &release, &resize), world ? code : 0);
        EXPECT_EQ(vyrMalloc(world, 1), nullptr);
        vyrFree(world, object);
        EXPECT_EQ(vyrMarkObj(world, VYR_FILE, object), nullptr);
        EXPECT_EQ(vyrUnmarkObj(world, object), code);
        EXPECT_EQ(vyrGetObj(world, object), nullptr);
        EXPECT_EQ(vyrTestObj(world, object), VYR_OBJECT_NONE);
        EXPECT_EQ(vyrFreeObjectStack(world), code);
        EXPECT_EQ(vyrOpenDecoderInputFile(world, object), code);
        EXPECT_EQ(vyrCloseDecoderInputFile(world), code);
        EXPECT_EQ(vyrOpenEncoderOutputFile(world, object), code);
        EXPECT_EQ(vyrCloseEncoderOutputFile(world), code);
        EXPECT_EQ(vyrSetMinFileSize(world, 1), code);
        // The size is the return value here, so -1 takes the place of an error code.
        EXPECT_EQ(vyrGetMinFileSize(world), -1);
        EXPECT_EQ(vyrGetBuffer(world, &buffer), code);
        EXPECT_EQ(vyrSetBuffer(world, &buffer), code);
        EXPECT_EQ(vyrSetTimeout(world, 1), code);

        vyrLinkDer(world);
        vyrLinkCer(world);
        EXPECT_EQ(vyrPrivateSetMoreFlags(world, 12, nullptr), nullptr);
        EXPECT_EQ(vyrSetExtParms(world, nullptr), nullptr);
        EXPECT_EQ(vyrSetPaddingBits(world, 3), nullptr);
        // Both start with values that are neither 0 nor null, so the check shows that the call
        // really resets them.
        std::int32_t count = 1;
        std::uint32_t* array = &buffer.length;
        vyrPrivateGetMoreFlags(world, &count, &array);
        EXPECT_TRUE(count == 0 && !array);
    }
}

// ---- Libraries ----

TEST(Libraries, TheDefaultManagerIsFoundByItsName)
{
    VyrGlobal world{};
    ASSERT_EQ(vyrinit(&world, &emptyTable), 0);
    void* const block = vyrMalloc(&world, 10);
    EXPECT_NE(block, nullptr);
    // Given by its file's name it is the same library.
    void* const module = world.mmModule;
    // The block above was allocated before this second load and is freed after it, which works
    // because both loads lead to the same library.
    EXPECT_EQ(vyrLoadMemoryManager(&world, callersKind, "libvyrdmem.so"), module);
    vyrFree(&world, block);
    vyrterm(&world);
}

TEST(Libraries, AControlTableComesFromOne)
{
    VyrGlobal world{};
    // A load that fails must leave the world able to take a table later, as the third call shows.
    EXPECT_EQ(loadControlTable(world, "libvyr-nowhere.so"), nullptr);
    EXPECT_EQ(loadControlTable(world, nullptr), nullptr);
    const VyrControlTable* const table = loadControlTable(world, "libvyr_test_plugin.so");
    ASSERT_TRUE(table);
    EXPECT_EQ(table->pduCount, 3);
    EXPECT_EQ(loadControlTable(world, "libvyr-nowhere.so"), table); // the world has its library
    // Neither world here was started with vyrinit(), so vyrterm() isn't called and the library is
    // released by hand.
    platform::releaseLibrary(world.ctModule);

    VyrGlobal other{};
    EXPECT_EQ(loadControlTable(other, "libm.so.6"), nullptr); // a library without the function
    platform::releaseLibrary(other.ctModule);
}

} // namespace

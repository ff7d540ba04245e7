// The test manager notices what it is there to notice.
#include "tests/support/block_manager.hpp"

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include "tests/memory_manager/managed_world.hpp"
#include "vyr/messages.h"

using namespace vyr;
using namespace vyr::test;

namespace {

// Expected failures have to reach what they use without captures.
ManagedWorld* world;
void* handle;

class BlockManagerTest : public testing::Test
{
protected:
    BlockManagerTest()
    {
        world = &world_;
        handle = world_.mm->allocDecoded(&world_, 8, 0);
    }

    BlockManager::InUse inUse_;
    ManagedWorld world_;
};

TEST_F(BlockManagerTest, SeesBlocksThatAreFreedTwiceOrAreNone)
{
    world_.mm->releaseHandle(&world_, handle, 1);
    EXPECT_NONFATAL_FAILURE(world->mm->releaseHandle(world, handle, 1), "freed already");
    EXPECT_NONFATAL_FAILURE(vyrFree(world, &handle), "no block");
    EXPECT_NONFATAL_FAILURE(world->mm->lockHandle(world, handle), "freed block");
}

using BlockManagerDeathTest = BlockManagerTest;

TEST_F(BlockManagerDeathTest, SeesHandlesUsedAsAddresses)
{
    *static_cast<char*>(handle) = 'x'; // between calls they are
    const auto readInCall = [&] {
        world_.mm->beginCall(&world_);
        return *static_cast<volatile char*>(handle);
    };
    EXPECT_DEATH(readInCall(), "");
    EXPECT_EQ(*world_.at(handle), 'x');
    world_.mm->freeBuf(&world_, handle);
}

TEST_F(BlockManagerTest, SeesWhatIsWrittenBesideABlock)
{
    static_cast<char*>(handle)[8] = 'x';
    EXPECT_NONFATAL_FAILURE(world->mm->freeBuf(world, handle), "beside a block");
}

TEST_F(BlockManagerTest, SeesCallsThatEndWithoutHavingBegun)
{
    EXPECT_NONFATAL_FAILURE(world->mm->endCall(world), "had not begun");
    EXPECT_NONFATAL_FAILURE(world->mm->endValueWalk(world, handle), "had not begun");
    world_.mm->freeBuf(&world_, handle);
}

TEST_F(BlockManagerTest, CountsWhatIsLeft)
{
    const std::size_t before = BlockManager::liveBlocks();
    void* const block = vyrMalloc(&world_, 1);
    void* const other = world_.allocHook(1);
    EXPECT_EQ(BlockManager::liveBlocks(), before + 2);
    vyrFree(&world_, block);
    world_.freeHook(other);
    world_.mm->freeBuf(&world_, handle);
    EXPECT_EQ(BlockManager::liveBlocks(), before - 1);
}

TEST_F(BlockManagerTest, FailsTheAllocationThatItIsToldTo)
{
    BlockManager::failAt = 2;
    EXPECT_EQ(world_.call([&] {
        world_.mm->allocHandle(&world_, 1);
        world_.mm->allocHandle(&world_, 1);
    }),
              VYR_RC_OUT_OF_MEMORY);
    EXPECT_EQ(BlockManager::failAt, 0);
    world_.mm->freeBuf(&world_, handle);
}

} // namespace

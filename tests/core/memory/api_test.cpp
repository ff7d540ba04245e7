/*
 * Checks the calls that get and free memory for values, first on a world without a manager and
 * then with two routines put straight into its private slots. A count of live blocks shows that
 * both allocations reach the routines and that both blocks are given back.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>

#include "vyr/memory.h"

namespace vyr::test {
namespace {

TEST(ValueMemory, ComesFromTheMemoryManagerOrNotAtAll)
{
    VyrGlobal world{};
    EXPECT_EQ(vyrGetMemory(&world, 8), nullptr) << "no manager";
    EXPECT_EQ(vyrGetInitializedMemory(&world, 8), nullptr);
    EXPECT_EQ(vyrGetMemory(nullptr, 8), nullptr);
    vyrFreeMemory(&world, nullptr);
    vyrFreeMemory(nullptr, nullptr);

    static int blocks;
    blocks = 0;
    const VyrUserMalloc allocate = [](VyrGlobal*, std::size_t size) {
        // The 0xAA filling tells memory passed on as it came from memory that was cleared: plain
        // must still show it, zeros must not.
        ++blocks;
        return std::memset(std::malloc(size), 0xAA, size);
    };
    const VyrUserFree release = [](VyrGlobal*, void* block) {
        --blocks;
        std::free(block);
    };
    world.mmPrivate[0] = reinterpret_cast<void*>(allocate);
    world.mmPrivate[1] = reinterpret_cast<void*>(release);
    void* const plain = vyrGetMemory(&world, 8);
    void* const zeros = vyrGetInitializedMemory(&world, 8);
    EXPECT_EQ(blocks, 2);
    EXPECT_EQ(std::memcmp(plain, "\xAA\xAA\xAA\xAA\xAA\xAA\xAA\xAA", 8), 0);
    EXPECT_EQ(std::memcmp(zeros, "\0\0\0\0\0\0\0\0", 8), 0);
    vyrFreeMemory(&world, plain);
    vyrFreeMemory(&world, zeros);
    EXPECT_EQ(blocks, 0);
}

} // namespace
} // namespace vyr::test

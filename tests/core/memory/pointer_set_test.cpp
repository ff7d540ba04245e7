/*
 * Pins values of the hash, then checks lookup and release on a pointer set laid out by hand.
 * Twenty keys go into four buckets, so a lookup has to follow chains and can't stop at the first
 * node.
 */
#include "core/memory/pointer_set.hpp"

#include <gtest/gtest.h>

#include "tests/support/world.hpp"
#include "vyr/memory.h"

namespace vyr::test {
namespace {

TEST(PointerSet, Hash)
{
    EXPECT_EQ(hashKey(0), 0U);
    EXPECT_EQ(hashKey(1), 0xDC6D9AB7U);
    EXPECT_EQ(hashKey(0x01000000), 0x04C11DB7U) << "the highest octet goes last";
    // The XOR of two keys hashes to the XOR of their hashes, which needs hashKey(0) to be 0.
    EXPECT_EQ(hashKey(0x01000001), 0xDC6D9AB7U ^ 0x04C11DB7U) << "a CRC is linear";
}

TEST(PointerSet, HoldsWholeAddressesAndFreesAll)
{
    TableBuilder types;
    inAnyMemory([&] {
        World world(types);
        const auto allocate = [&](std::size_t size) { return std::memset(vyrMalloc(&world, size), 0, size); };
        auto* const set = static_cast<VyrPointerSet*>(allocate(sizeof(VyrPointerSet)));
        set->bucketCount = 4;
        set->mask = 3;
        set->buckets = static_cast<VyrPointerSetNode**>(allocate(4 * sizeof(void*)));
        const auto key = [](int i) { return std::uintptr_t{0x1000} + 16 * static_cast<std::uintptr_t>(i); };
        for (int i = 0; i < 20; ++i) {
            auto* const node = static_cast<VyrPointerSetNode*>(allocate(sizeof(VyrPointerSetNode)));
            // A reference to the head of the list: the new node first takes over the old head,
            // then becomes the head itself.
            VyrPointerSetNode*& bucket = set->buckets[hashKey(static_cast<std::uint32_t>(key(i))) & 3];
            *node = {bucket, key(i)};
            bucket = node;
        }
        const auto holds = [&](std::uintptr_t address) { return contains(set, reinterpret_cast<const void*>(address)); };
        for (int i = 0; i < 20; ++i) EXPECT_TRUE(holds(key(i))) << i;
        EXPECT_FALSE(holds(key(20)));
        EXPECT_FALSE(holds(0));
        // With 8-octet pointers the extra bit is bit 40, so 0x1030 becomes 0x10000001030. Both
        // share a bucket, and just the whole address tells them apart.
        if (sizeof(void*) == 8) {
            EXPECT_FALSE(holds(key(3) | std::uintptr_t{1} << (sizeof(void*) * 4 + 8))) << "the same low half";
        }
        EXPECT_FALSE(contains(nullptr, set));
        freePointerSet(world, set);
        freePointerSet(world, nullptr);
    });
}

} // namespace
} // namespace vyr::test

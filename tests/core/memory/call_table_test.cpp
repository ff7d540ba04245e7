/*
 * Checks that the call table finds addresses laid out at regular distances without long searches.
 * The key type counts its comparisons, and a limit on that count stands in for a measurement of
 * time.
 */
#include "core/memory/call_table.hpp"

#include <gtest/gtest.h>

#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

struct Counting : AddressKey
{
    bool hasKeyOf(const Counting& other) const { return ++comparisons, address == other.address; }

    // Static, so that the const hasKeyOf() can count and copies in the table share one total. It
    // is reset for each distance.
    static inline long comparisons;
};

// The elements of an array, of any size.
TEST(CallTable, FindsAddressesAtEqualDistances)
{
    TableBuilder types;
    World world(types.pdu(types.integer().as<int>()));
    constexpr std::size_t count = 4096;
    for (std::uintptr_t distance = 8; distance <= 2048; distance += 8) {
        CallTable<Counting> table{world};
        const auto address = [&](std::size_t i) {
            return reinterpret_cast<const void*>(std::uintptr_t{0x34123450} + i * distance);
        };
        Counting::comparisons = 0;
        for (std::size_t i = 0; i < count; ++i) EXPECT_TRUE(table.add({{address(i)}}));
        for (std::size_t i = 0; i < count; ++i) EXPECT_TRUE(table.find({{address(i)}}));
        EXPECT_FALSE(table.add({{address(7)}}));
        EXPECT_FALSE(table.find({{address(count)}}));
        // The 8194 calls may make fewer than 81,920 comparisons, about ten each. Comparing with
        // every earlier key would take millions.
        EXPECT_LT(Counting::comparisons, 20 * count) << distance;
    }
}

} // namespace
} // namespace vyr::test

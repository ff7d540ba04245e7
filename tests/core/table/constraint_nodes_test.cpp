/*
 * Checks how the constraint nodes of a control table are walked and read. Nodes lie in one array;
 * a type names the first, and the walk goes on up to and including the node that ends the list.
 * Bounds are then fetched from the data a node points to, in the width and sign that type and node
 * call for.
 */
#include "core/table/constraint_nodes.hpp"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace vyr::test {
namespace {

template <class T>
std::uintptr_t address(const T& data)
{
    return reinterpret_cast<std::uintptr_t>(&data);
}

TEST(ConstraintNodes, AListRunsThroughItsLastNode)
{
    // The walk from 0 stops after the fourth node, whose first number is 0; the fifth is a list by
    // itself.
    const VyrConstraintNode nodes[] = {{5, 14, 0, 0}, {5, 0, 0, 0}, {2, 3, 0, 0}, {0, 1, 0, 0x00070003}, {0, 6, 0, 0}};
    VyrControlTable table{};
    table.constraints = nodes;
    const auto kinds = [&](std::size_t first) {
        std::vector<ConstraintKind> found;
        for (const VyrConstraintNode& node : ConstraintNodes{table, first}) found.push_back(kindOf(node));
        return found;
    };
    using enum ConstraintKind;
    EXPECT_EQ(kinds(0), (std::vector{bounds, none, range, singleValue}));
    EXPECT_EQ(skipMarkers(table, 0), 2u);
    EXPECT_EQ(skipMarkers(table, 3), 3u);
    EXPECT_EQ(kinds(4), (std::vector{size}));
    // Two indexes share one word: 0x00070003 holds 3 in the low half and 7 in the high half.
    EXPECT_EQ(indexIn(nodes[3]), 3);
    EXPECT_EQ(secondIndexIn(nodes[3]), 7);
}

TEST(ConstraintNodes, BoundsAreReadInTheWidthAndSignOfTheType)
{
    const std::uint16_t small[] = {10, 300};
    const std::int8_t octets[] = {-5, 100};
    const std::uint64_t wide[] = {1, ~std::uint64_t{0}};
    const VyrConstraintNode nodes[] = {{5, 14, 0, address(small)},
                                       {5, 15, 0, address(octets)},
                                       {5, 14, 0, address(octets)},
                                       {5, 14, 0, address(wide)},
                                       {0, 3, 0, address(small)}};
    VyrControlTable table{};
    table.constraints = nodes;
    const auto type = [](std::uint16_t node, std::uint16_t width) {
        VyrTypeEntry entry{};
        entry.constraint = node;
        entry.lenWidth = width;
        entry.flags = VYR_TYPE_PER_BOUNDS;
        return entry;
    };

    const auto size = sizeBounds(table, type(0, 2));
    EXPECT_TRUE(size.hasLower && size.hasUpper);
    EXPECT_TRUE(size.contain(10) && size.contain(300) && !size.contain(9) && !size.contain(301));

    // Node 1 has only a lower bound; the upper one becomes the greatest value of the type asked
    // for, although 100 stands in the data.
    const auto from = valueBounds<std::int64_t>(table, type(1, 1));
    EXPECT_TRUE(from.hasLower && !from.hasUpper);
    EXPECT_EQ(from.lower, -5);
    EXPECT_EQ(from.upper, std::numeric_limits<std::int64_t>::max());
    EXPECT_EQ(valueBounds<std::int64_t>(table, type(2, 1)).upper, 100);
    EXPECT_EQ(valueBounds<std::uint64_t>(table, type(3, 8)).upper, ~std::uint64_t{0});

    // A linked list has no count field, so its type may name no width.
    const auto unlimited = sizeBounds(table, type(0, 0));
    EXPECT_TRUE(unlimited.hasUpper && unlimited.contain(0) && unlimited.contain(~std::uint64_t{0}));

    // No bounds in two ways: node 4 is of another sort, and node 0 is read without its flag.
    for (auto entry : {type(4, 2), type(0, 2)}) {
        if (entry.constraint == 0) entry.flags = 0;
        const auto none = sizeBounds(table, entry);
        EXPECT_TRUE(!none.hasLower && !none.hasUpper && none.contain(0) && none.contain(~std::uint64_t{0}));
    }
}

} // namespace
} // namespace vyr::test

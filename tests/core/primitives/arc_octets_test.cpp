/*
 * Checks the octets of single arcs of an object identifier and the limits on its leading arcs.
 * ArcOctets and arcLength must agree on the size of an arc, while ArcRules takes the arcs one
 * after another and remembers where it is.
 */
#include "core/primitives/arc_octets.hpp"

#include <gtest/gtest.h>

#include <vector>

namespace vyr::test {
namespace {

TEST(ArcsCodec, AnArcTakesTheOctetsThatItsLengthSays)
{
    using Octets = std::vector<std::uint8_t>;
    // Seven bits go into an octet, and the top bit marks that more follow: 128 is 1 * 128 + 0, so
    // 81 00. The largest arc needs ten octets, the first with a single bit.
    const struct
    {
        std::uint64_t arc;
        Octets octets;
    } cases[] = {{0, {0x00}},
                 {127, {0x7F}},
                 {128, {0x81, 0x00}},
                 {16383, {0xFF, 0x7F}},
                 {16384, {0x81, 0x80, 0x00}},
                 {~std::uint64_t{0}, {0x81, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x7F}}};
    for (const auto& [arc, octets] : cases) {
        const ArcOctets written{arc};
        EXPECT_EQ((Octets{written.octets().begin(), written.octets().end()}), octets);
        EXPECT_EQ(arcLength(arc), static_cast<int>(octets.size()));
    }
}

TEST(ArcsCodec, TheFirstThreeArcsHaveRules)
{
    // Gives the index of the first arc that breaks a rule, or -1. The rules object must see the
    // arcs in order, since 40 is allowed behind 2 but not behind 0 or 1.
    const auto firstBroken = [](std::initializer_list<std::uint64_t> arcs) {
        ArcRules rules;
        for (const std::uint64_t arc : arcs) {
            if (const auto place = rules.broken(arc)) return *place;
        }
        return -1;
    };
    EXPECT_EQ(firstBroken({0, 0, 26, 0}), -1);
    EXPECT_EQ(firstBroken({0, 1, 0}), -1);
    EXPECT_EQ(firstBroken({1, 0, 0}), -1);
    EXPECT_EQ(firstBroken({2, 0, 0}), -1);
    EXPECT_EQ(firstBroken({2, ~std::uint64_t{0}, 27}), -1);
    EXPECT_EQ(firstBroken({3}), 0);
    EXPECT_EQ(firstBroken({0, 40}), 1);
    EXPECT_EQ(firstBroken({1, 40}), 1);
    EXPECT_EQ(firstBroken({0, 0, 0}), 2);
    EXPECT_EQ(firstBroken({0, 0, 27}), 2);
}

} // namespace
} // namespace vyr::test

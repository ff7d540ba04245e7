/*
 * Checks how decimal digits are written into fields of fixed width and taken from the front of a
 * text. A successful take moves the view past the digits, and a refused one leaves it as it was.
 */
#include "core/primitives/digits.hpp"

#include <gtest/gtest.h>

#include "tests/support/listening_world.hpp"

namespace vyr::test {
namespace {

TEST(Digits, ATimeFieldGetsItsWidthAndReportsWhatIsLost)
{
    ListeningWorld world;
    char out[] = "....";
    putTimeField(world, out, 7, 2);
    EXPECT_STREQ(out, "07..");
    EXPECT_TRUE(world.heard.empty());
    // Starts on the 7 of "07.." and has room for two digits, so 123 loses its 1 and leaves "023.".
    putTimeField(world, out + 1, 123, 2);
    EXPECT_STREQ(out, "023.");
    ASSERT_EQ(world.heard.size(), 1u);
    EXPECT_EQ(world.heard[0].row, Row::timeOutOfRange);
}

TEST(Digits, ExactlySoManyAreTaken)
{
    std::string_view text = "2024x";
    EXPECT_EQ(takeDigits(text, 4), 2024u);
    EXPECT_EQ(text, "x");
    for (const std::string_view wrong : {"20a4", "202", "", "-204", "20 4"}) {
        text = wrong;
        EXPECT_EQ(takeDigits(text, 4), std::nullopt) << wrong;
        EXPECT_EQ(text, wrong);
    }
    text = "65535";
    EXPECT_EQ(takeDigits(text, 5), 65535u);
}

TEST(Digits, ANumberIsTakenWithAllItsDigits)
{
    // Leading zeros don't count against the range: thirteen digits still give 2^32 - 1, while
    // 4294967296 is refused.
    std::string_view text = "0004294967295-1";
    EXPECT_EQ(leadingDigits(text), "0004294967295");
    EXPECT_EQ(takeNumber(text), 4294967295u);
    EXPECT_EQ(text, "-1");
    for (const std::string_view wrong : {"4294967296", "-1", "+1", " 1", ""}) {
        text = wrong;
        EXPECT_EQ(takeNumber(text), std::nullopt) << wrong;
        EXPECT_EQ(text, wrong);
    }
}

} // namespace
} // namespace vyr::test

/*
 * Checks UTF-8 from three sides: single characters written and taken back, whole strings counted,
 * and characters stored in fields of 1, 2 or 4 octets. The codec covers 31 bits in up to six
 * octets, more than Unicode uses. Refused input leaves the text or the field unchanged.
 */
#include "core/primitives/utf8.hpp"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "tests/support/listening_world.hpp"
#include "vyr/values.h"

namespace vyr::test {
namespace {

std::span<const std::uint8_t> octets(std::string_view text)
{
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// Gives the number of characters, or 0 for malformed text. An empty string gives 0 as well, so the
// result alone doesn't tell the two apart.
std::uint32_t check(std::string_view text)
{
    return vyrCheckUTF8String(octets(text).data(), static_cast<std::uint32_t>(text.size()));
}

TEST(Utf8, WritesAndReadsTheLimitsOfEachLength)
{
    // Largest and smallest characters on both sides of each change of length, such as 7FF with two
    // octets and 800 with three. The zero character needs its size spelled out, because the view
    // would otherwise end before it.
    const struct
    {
        std::uint32_t character;
        std::string_view text;
    } cases[] = {
        {0x00, {"\0", 1}},
        {0x7F, "\x7F"},
        {0x80, "\xC2\x80"},
        {0xE9, "\xC3\xA9"},
        {0x7FF, "\xDF\xBF"},
        {0x800, "\xE0\xA0\x80"},
        {0x20AC, "\xE2\x82\xAC"},
        {0xFFFF, "\xEF\xBF\xBF"},
        {0x10000, "\xF0\x90\x80\x80"},
        {0x1F600, "\xF0\x9F\x98\x80"},
        {0x1FFFFF, "\xF7\xBF\xBF\xBF"},
        {0x200000, "\xF8\x88\x80\x80\x80"},
        {0x3FFFFFF, "\xFB\xBF\xBF\xBF\xBF"},
        {0x4000000, "\xFC\x84\x80\x80\x80\x80"},
        {0x7FFFFFFF, "\xFD\xBF\xBF\xBF\xBF\xBF"},
    };
    for (const auto& [character, text] : cases) {
        std::uint8_t out[longestUtf8] = {};
        ASSERT_EQ(putUtf8(character, out), static_cast<int>(text.size())) << character;
        EXPECT_EQ((std::string_view{reinterpret_cast<const char*>(out), text.size()}), text) << character;

        // The x behind the character shows that exactly its own octets are taken: one octet must
        // remain.
        const std::string followed = std::string{text} + "x";
        auto rest = octets(followed);
        EXPECT_EQ(takeUtf8(rest), character);
        EXPECT_EQ(rest.size(), 1u);
    }
    std::uint8_t out[longestUtf8] = {0xAA};
    // One past the 31 bits that six octets can hold, so the length is 0 and nothing is written.
    EXPECT_EQ(putUtf8(0x80000000, out), 0);
    EXPECT_EQ(out[0], 0xAA);
}

TEST(Utf8, RefusesMalformedTextAndLeavesItWhereItWas)
{
    // Nothing at all, a lone continuation octet, sequences cut short or broken off by a g, and the
    // octets FE and FF, which start no character.
    for (const std::string_view text :
         {"", "\xA9", "\xC3", "\xC3g", "\xE2\x82", "\xE2\x82g", "\xFE\x80\x80\x80\x80\x80\x80", "\xFF"}) {
        auto rest = octets(text);
        EXPECT_EQ(takeUtf8(rest), std::nullopt) << text;
        EXPECT_EQ(rest.size(), text.size());
        EXPECT_EQ(check(text), 0u) << text;
    }
}

TEST(Utf8, CountsCharactersWhereverTheLongOnesLie)
{
    EXPECT_EQ(check("abc"), 3u);
    EXPECT_EQ(check("\xC3\xA9"), 1u);
    EXPECT_EQ(check("\xC0\x80"), 1u) << "overlong forms pass";
    EXPECT_EQ(vyrCheckUTF8String(nullptr, 5), 0u);
    // Moves a character of three octets through twenty offsets and twenty tail lengths, so a
    // counter that takes several octets at once would meet it in different positions. Without its
    // last octet the whole text must count as 0.
    for (std::size_t before = 0; before < 20; ++before) {
        for (std::size_t behind = 0; behind < 20; ++behind) {
            const std::string head(before, 'a');
            const std::string tail(behind, 'b');
            EXPECT_EQ(check(head + "\xE2\x82\xAC" + tail), before + 1 + behind);
            EXPECT_EQ(check(head + "\xE2\x82" + tail), 0u) << before << ", " << behind;
        }
    }
}

TEST(Utf8, StoresACharacterOnlyWhereItFits)
{
    ListeningWorld world;
    std::uint32_t place = 0;
    storeCharacter(world, &place, 1, 0xFF);
    EXPECT_EQ(load<std::uint8_t>(&place), 0xFF);
    storeCharacter(world, &place, 2, 0xFFFF);
    EXPECT_EQ(load<std::uint16_t>(&place), 0xFFFF);
    storeCharacter(world, &place, 4, 0x7FFFFFFF);
    EXPECT_EQ(place, 0x7FFFFFFFu);
    EXPECT_TRUE(world.heard.empty());

    // The first number past what one and two octets hold, then a width that isn't supported, for
    // which the report carries the size 3 and not the character.
    EXPECT_THROW(storeCharacter(world, &place, 1, 0x100), CallFailure);
    EXPECT_THROW(storeCharacter(world, &place, 2, 0x10000), CallFailure);
    EXPECT_THROW(storeCharacter(world, &place, 3, 0x41), CallFailure);
    EXPECT_EQ(place, 0x7FFFFFFFu);
    EXPECT_EQ(world.heard,
              (std::vector<Message>{{Row::characterTooLong, 0x100}, {Row::characterTooLong, 0x10000}, {Row::unknownSize, 3}}));
}

} // namespace
} // namespace vyr::test

/*
 * Tests the test support itself: World, the value forms and the hex reader. The fixture registers
 * one PDU, Note, and SmallCoder is linked in as the coder, so a World can be tried without the
 * real encoding rules. Most tests start a World on the fixture's builder, and one calls vyrinit
 * directly on a copied table.
 */
#include "tests/support/world.hpp"

#include <gtest/gtest.h>

#include "core/base/errors.hpp"
#include "tests/support/small_coder.hpp"

namespace vyr::test {
namespace {

struct Note
{
    std::int16_t number;
    char* text;
};

class WorldFixture : public ::testing::Test
{
protected:
    WorldFixture()
    {
        t.pdu(t.sequence<Note>("Note").fields({
            t.field("number", t.integer(), &Note::number),
            t.field("text", t.ia5String(), &Note::text).optional(),
        }));
    }

    TableBuilder t;
    char text[4] = "abc";
};

TEST_F(WorldFixture, CodesValues)
{
    inAnyMemory([this] {
        World world(t, SmallCoder::link);
        const Note note{258, text};
        const Octets octets = world.encode(VYR_BER, note);
        // 258 is 0x0102, held in eight octets, and "abc" is 61 62 63 behind its length of 3.
        EXPECT_EQ(octets, hex("00 00 00 00 00 00 01 02  01 03 61 62 63"));

        const auto decoded = world.decode<Note>(VYR_BER, octets);
        ASSERT_TRUE(decoded) << world.message();
        EXPECT_EQ(decoded->number, 258);
        EXPECT_STREQ(decoded->text, text);
    });
}

TEST_F(WorldFixture, SaysWhatFailed)
{
    World world(t, SmallCoder::link);
    const SmallCoder::Hooks hooks;
    // Set after the world has started. Encoding and decoding both run into it, which is why both
    // report badCharacter below.
    SmallCoder::atValue = [](VyrGlobal& running) { raise(running, Row::badCharacter, 'x'); };

    const Octets octets = world.encode(VYR_BER, Note{});
    EXPECT_NE(octets, Octets{}) << "a failure is no empty encoding";
    EXPECT_EQ(world.code(), codeOf(Row::badCharacter));
    EXPECT_NE(octets.failure.find(world.message()), std::string::npos);
    EXPECT_FALSE(world.decode<Note>(VYR_BER, hex("00 00 00 00 00 00 01 02 00")));
    EXPECT_EQ(world.code(), codeOf(Row::badCharacter));
}

// Start-up writes PER's index tables into the control table.
TEST_F(WorldFixture, HasAlphabetsIndexed)
{
    const auto indexes = [this](const Type& type) {
        const VyrTypeEntry& entry = t.entry(type);
        return reinterpret_cast<const std::uint8_t*>(t.table().values[entry.index + 2]);
    };
    const std::uint8_t* const vowels = indexes(t.printableString().from("aeiou").as<Counted<char>>());
    const std::uint8_t* const greek = indexes(t.bmpString().constrained(from(U"\u03B1\u03C9")).as<Counted<char16_t>>()) + 4;
    // The result is not read. This alphabet, from 'a' to U+10000, is here so that start-up has to
    // index it too.
    indexes(t.universalString().constrained(from(U"a\U00010000")).as<Counted<char32_t>>());
    // The pointers above were taken before start-up and are read after it.
    const World world(t, SmallCoder::link);
    // The vowels are indexed by character code: 'u' is the fifth of "aeiou", so 4, and 0xFF marks
    // a character outside.
    EXPECT_EQ(vowels['u'], 4);
    EXPECT_EQ(vowels['b'], 0xFF);
    // The Greek table counts from its lowest character: U+03C9 lies 24 after U+03B1 and has index
    // 1. Here the alphabet's size, 2, marks a character outside.
    EXPECT_EQ(greek[0x3C9 - 0x3B1], 1);
    EXPECT_EQ(greek[1], 2) << "not in the alphabet";
}

TEST_F(WorldFixture, StartsUpFromACopyOfItsTable)
{
    VyrControlTable table = t.table({SmallCoder::link});
    // Changes the copy alone, so the builder's own table keeps its flags.
    table.flags |= VYR_TABLE_CONSTRAINTS;
    VyrGlobal world;
    ASSERT_EQ(vyrinit(&world, &table), 0);
    EXPECT_NE(world.block->berEncode, nullptr);
    vyrterm(&world);
}

TEST(ValueForms, ReadLikeTextsAndLists)
{
    EXPECT_EQ(textOf(pointingTo<std::uint8_t>("abc")), "abc");
    EXPECT_EQ(textOf(Counted<char>{0, nullptr}), "");
    const Varying<int, 4> list{2, {7, 8}};
    EXPECT_EQ(elementsOf(list).back(), 8);
}

TEST(Hex, ReadsAndShowsOctets)
{
    // Blanks and line ends may stand even inside an octet: "1 0" reads as 0x10.
    EXPECT_EQ(hex("0aFF 1 0\n"), (Octets{0x0A, 0xFF, 0x10}));
    EXPECT_THROW(hex("0"), std::invalid_argument);
    EXPECT_THROW(hex("0G"), std::invalid_argument);
    EXPECT_EQ(::testing::PrintToString(hex("0A FF")), "0A FF (2 octets)");
}

} // namespace
} // namespace vyr::test

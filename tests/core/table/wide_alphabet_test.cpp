/*
 * Checks lookups in alphabets that are written as ranges and lists packed into 32-bit words. A
 * lookup leads from a position to its character and back, or only tells whether a character
 * belongs. Alphabets can also be written out in order, which takes two passes: one to learn the
 * length, one to fill the words.
 */
#include "core/table/wide_alphabet.hpp"

#include <gtest/gtest.h>

#include <vector>

#include "vyr/alphabets.h"

namespace vyr {
namespace {

constexpr std::uint32_t range = 1u << 30;
constexpr std::uint32_t list = 2u << 30;
constexpr std::uint32_t hasBefore = 1u << 25;

using Words = std::vector<std::uint32_t>;

Words written(const Words& alphabet)
{
    std::uint32_t position = 0;
    std::uint32_t count = 0;
    vyrMultiPlaneAlphabetLength(alphabet.data(), &position, &count);
    // One word more than told is allocated, so a single word too many stays inside the vector; it
    // is dropped before the return.
    Words words(count + 1, 7);
    std::uint32_t* cursor = words.data();
    // Set back, since the pass that counts could have moved it.
    position = 0;
    vyrMultiPlaneAlphabet(alphabet.data(), &position, &cursor);
    EXPECT_EQ(cursor, words.data() + count) << "the length told before differs";
    words.pop_back();
    return words;
}

// a..e, then U+10000..U+1FFFF, then five single characters.
const Words alphabet{5,       range | hasBefore | 8, 0x10000, 0x1FFFF, 0,       range,   'a',    'e',
                     0x10005, list | 7u << 26,       0x20001, 0x20003, 0x20005, 0x20007, 0x20009};

TEST(WideAlphabet, FindsCharactersAndPositions)
{
    const struct
    {
        // The range starts at position 5 and holds 0x10000 characters, so 0x1FFFF stands at
        // 0x10004 and the list begins at 0x10005.
        std::uint32_t position, character;
    } members[] = {{0, 'a'}, {4, 'e'}, {5, 0x10000}, {6, 0x10001}, {0x10004, 0x1FFFF}, {0x10005, 0x20001}, {0x10009, 0x20009}};
    for (const auto& member : members) {
        EXPECT_EQ(vyrCharByIndex(alphabet.data(), member.position), member.character);
        EXPECT_EQ(vyrIndexByChar(alphabet.data(), member.character), member.position);
        EXPECT_TRUE(alphabetContains(alphabet.data(), member.character));
    }
    for (const std::uint32_t character : {0x60, 0x66, 0xFFFF, 0x20000, 0x20002, 0x2000A}) {
        EXPECT_EQ(vyrIndexByChar(alphabet.data(), character), VYR_NO_POSITION);
        EXPECT_FALSE(alphabetContains(alphabet.data(), character));
    }
    // 5 + 0x10000 + 5 characters make 0x1000A, the first position outside.
    EXPECT_EQ(vyrCharByIndex(alphabet.data(), 0x1000A), VYR_NO_CHARACTER);
}

TEST(WideAlphabet, CanBeWrittenOut)
{
    // A range comes out as first, two dots, last; listed characters stand alone.
    EXPECT_EQ(written(alphabet),
              (Words{'a', '.', '.', 'e', 0x10000, '.', '.', 0x1FFFF, 0x20001, 0x20003, 0x20005, 0x20007, 0x20009}));
    std::uint32_t greatest = 0;
    vyrMaxChar(&greatest, alphabet.data());
    EXPECT_EQ(greatest, 0x20009u);
}

TEST(WideAlphabet, MayLeaveOutThePositions)
{
    // The first word says that positions are left out, so here only membership is asked.
    const Words short_{0xFFFFFFFF, range | hasBefore | 5, 0x10000, 0x1FFFF, 0, 'a', list | 4u << 26, 0x20001, 0x20003};
    EXPECT_TRUE(alphabetContains(short_.data(), 'a'));
    EXPECT_TRUE(alphabetContains(short_.data(), 0x1FFFF));
    EXPECT_TRUE(alphabetContains(short_.data(), 0x20003));
    EXPECT_FALSE(alphabetContains(short_.data(), 'b'));
}

// A list has a word behind its characters, and only then comes what stands before it in the alphabet.
TEST(WideAlphabet, FindsWhatStandsBeforeAList)
{
    const Words withPositions{1, list | 5u << 26 | hasBefore, 'd', 'f', 'h', 0, 0, 0, 'a'};
    EXPECT_EQ(vyrCharByIndex(withPositions.data(), 0), std::uint32_t{'a'});
    EXPECT_EQ(vyrIndexByChar(withPositions.data(), 'a'), 0u);
    // The a comes out first although it is stored last.
    EXPECT_EQ(written(withPositions), (Words{'a', 'd', 'f', 'h'}));

    const Words without{0xFFFFFFFF, list | 5u << 26 | hasBefore, 'd', 'f', 'h', 0, 0, 'a'};
    EXPECT_TRUE(alphabetContains(without.data(), 'a'));
    EXPECT_FALSE(alphabetContains(without.data(), 'b'));
}

} // namespace
} // namespace vyr

/*
 * Runs pattern programs, which are given as arrays of 32-bit words, against texts. Most tests go
 * through judge(), which puts the program on a UTF8String, checks a value and turns the outcome
 * into one string to compare. One test calls matchesPattern directly, so that it can also look at
 * the memory the matcher uses. Together they cover the verdicts, time and memory on ambiguous
 * patterns, malformed UTF-8 and a world without the matcher.
 */
#include "tests/values/constraints/verdict.hpp"
#include "values/constraints/pattern_matcher.hpp"

namespace vyr::test {
namespace {

using Program = std::vector<std::uint32_t>;

// This and noLimit both become the largest 32-bit value. They differ in where they stand: one as a
// link to another word, the other as a count.
constexpr std::uint32_t end = -1;
constexpr std::uint32_t noLimit = -1;

class Patterns : public testing::Test
{
protected:
    // Takes the text by value because Counted needs a pointer to characters that may be changed.
    // The copy lives until the function returns, longer than the world needs it.
    std::string judge(const Program& program, std::string text, bool isLinked = true)
    {
        TableBuilder t;
        t.flags(VYR_TABLE_CONSTRAINTS);
        // The size is given in octets, not in words.
        const std::size_t size = program.size() * sizeof program[0];
        t.pdu(t.utf8String().as<Counted<char>>().constrained(withData(ConstraintKind::pattern, program.data(), size)));
        World world(
            t, vyrLinkBer, vyrLinkConstraint, isLinked ? vyrLinkPatternConstraint : +[](VyrGlobal*) {});
        const Counted<char> value{static_cast<std::uint32_t>(text.size()), text.data()};
        // The number in the result comes from this check, the words after it from the message that
        // encoding leaves behind. For a valid value the outcome of the encoding is not looked at.
        const int code = vyrCheckConstraints(&world, 1, &value);
        world.encode(VYR_BER, value);
        return code == 0 ? "ok" : std::to_string(code) + ": " + detailOf(world.message());
    }
};

TEST_F(Patterns, MatchWholeTexts)
{
    // A text is good only if the pattern takes all of it, so "abc" is bad for ab. Counts start
    // afresh in a new pass: in "aaaabaab" the second pass has two of the four letters it needs.
    // The last case loops without reading a character, and must end with a refusal.
    const struct
    {
        const char* what;
        Program program;
        std::vector<const char*> good;
        std::vector<const char*> bad;
    } cases[] = {
        {"nothing", {0}, {""}, {"a"}},
        {"ab", {2, 1, 1, 'a', 0, 1, end, 'b', 0}, {"ab"}, {"", "a", "abc", "ba"}},
        {"[0-9]{2,3}", {3, 5, 1, end, 2, 3, 0, 2, 2, '0', '9', 0, 6, 0, 0}, {"12", "123"}, {"1", "1234", "12a"}},
        {"[0-9]{2,}", {3, 5, 1, end, 2, noLimit, 0, 2, 2, '0', '9', 0, 6, 0, 0}, {"12", "12345"}, {"1", ""}},
        {"a*(ab){0,1}",
         {5, 1, 0, 'a', 7, 1, 0, 5, 2, end, 0, 1, 0, 1, 3, 'a', 0, 1, 4, 'b', 0, 6, 1, 0},
         {"", "ab", "aab", "aaa"},
         {"abab", "b", "aba"}},
        {"((a{2}){2}b)*",
         {8, 5, 1, end, 0, noLimit, 0, 5, 2, 5, 2,   2, 0, 5, 3, 4, 2, 2,
          0, 1, 6, 'a', 0, 6,       1, 0, 1, 7, 'b', 0, 6, 2, 0, 6, 0, 0},
         {"", "aaaab", "aaaabaaaab"},
         {"aab", "aaaa", "aaaabaab"}},
        {"\\b.", {2, 4, 1, 0, 3, end, 0}, {"a"}, {" "}},
        {"(a?){3}: passes may take nothing",
         {4, 5, 1, end, 3, 3, 0, 1, 2, 'a', 7, 2, 0, 6, 0, 0, 0},
         {"", "a", "aaa"},
         {"aaaa", "b"}},
        {"nothing over and over", {1, 7, 0, 0}, {}, {"", "a"}},
    };
    for (const auto& item : cases) {
        SCOPED_TRACE(item.what);
        for (const char* const text : item.good) EXPECT_EQ(judge(item.program, text), "ok") << text;
        for (const char* const text : item.bad) EXPECT_EQ(judge(item.program, text), "17: value = '" + std::string{text} + "'");
    }
}

// (a|aa)*b: there are more ways through the text than atoms in the world.
TEST_F(Patterns, TakeTimeInProportionToTheText)
{
    // Ten letters can already be split into ones and twos in 89 ways, and the number grows
    // exponentially. Trying them in turn would not end for this text, so places reached in several
    // ways have to be merged.
    const Program program{2, 1, 0, 'a', 1, 1, 'a', 1, end, 'b', 0, 1, 0, 'a', 0};
    std::string text(1'000'000, 'a');
    EXPECT_EQ(judge(program, text), "17: value = 'aaaaaaaaaaaaaaaaaaaa...'");
    text.back() = 'b';
    EXPECT_EQ(judge(program, text), "ok");
}

// (a{least,most}\.?){outerLeast,outerMost}
Program labels(std::uint32_t least, std::uint32_t most, std::uint32_t outerLeast, std::uint32_t outerMost)
{
    // clang-format off
    return {6,
            5, 1, end, outerLeast, outerMost, 0,
            5, 2, 4, least, most, 0,
            1, 3, 'a', 0,
            6, 1, 0,
            1, 5, '.', 7, 5, 0,
            6, 0, 0};
    // clang-format on
}

TEST_F(Patterns, CountAmbiguousPassesExactly)
{
    const auto accepts = [&](const Program& program, const std::string& text) {
        TableBuilder t;
        const VyrTypeEntry& type = t.entry(t.ia5String().as<Counted<char>>());
        VyrGlobal world{};
        world.mmPlainHandles = 1;
        const Counted<char> value = pointingTo(text);
        PatternMemory memory;
        const bool isMatch = matchesPattern(memory, program.data(), Characters{valueAt(world, type, &value)});
        // Holds for the texts of about 8000 characters below as well, so the links must not grow
        // with the length of the text.
        EXPECT_LT(memory.links.capacity(), 200u) << "ways at a time";
        return isMatch;
    };
    // The limits leave different gaps. For {4,5} repeated without limit, the lengths 4, 5, 8, 9
    // and 10 fit but 6, 7 and 11 do not.
    for (const auto [least, most, outerLeast, outerMost] :
         {std::array{1u, 3u, 1u, 4u}, {3u, 4u, 2u, 3u}, {0u, 2u, 3u, 3u}, {4u, 5u, 0u, noLimit}, {5u, noLimit, 2u, 2u}}) {
        for (std::uint64_t length = 0; length < 16; ++length) {
            bool fits = false;
            // Sixteen passes are enough where the outer count has no limit: a pass then takes at
            // least 4 letters and the texts have at most 15. The counter has 64 bits so that
            // passes * most does not overflow when most is noLimit.
            for (std::uint64_t passes = outerLeast; passes <= std::min(outerMost, 16u); ++passes)
                fits |= passes * least <= length && length <= passes * most;
            EXPECT_EQ(accepts(labels(least, most, outerLeast, outerMost), std::string(length, 'a')), fits)
                << length << " for {" << least << ',' << most << "}{" << outerLeast << ',' << outerMost << '}';
        }
    }
    // 63 * 127 is 8001, the longest text that fits. One letter more must fail.
    EXPECT_TRUE(accepts(labels(1, 63, 1, 127), std::string(63 * 127, 'a')));
    EXPECT_FALSE(accepts(labels(1, 63, 1, 127), std::string(63 * 127 + 1, 'a')));
    EXPECT_TRUE(accepts(labels(0, noLimit, 0, 1'000'000), ""));
}

TEST_F(Patterns, ReadCharactersNotOctets)
{
    const Program oneCharacter{1, 3, end, 0};
    EXPECT_EQ(judge(oneCharacter, "\xC3\xA9"), "ok");
    EXPECT_EQ(judge(oneCharacter, "\xC3"), "17: E0120S: Incorrect sequence of octets in UTF8String");
    // The octets C1 81 would give 0x41, the letter A, in a longer form than needed, which UTF-8
    // forbids. The error speaks of the octets and not of the pattern.
    EXPECT_EQ(judge(oneCharacter, "a\xC1\x81"), "17: E0120S: Incorrect sequence of octets in UTF8String");
}

TEST_F(Patterns, NeedTheMatcher)
{
    // The program would accept the empty text, so the error can only come from the missing
    // matcher.
    EXPECT_EQ(judge({0}, "", false), "101: E0163S: Pattern constraint checker not linked or initialized");
}

} // namespace
} // namespace vyr::test

/*
 * Feeds keyword texts to the parser of the harness settings, as strings, program arguments and an
 * environment variable, and checks the flags, steps, run number and chop count that result. The
 * settings are global and successive texts build on each other, so the order of calls within a
 * test is part of what it checks. Seen fetches the state after a call, and the step numbers in it
 * are rows of the step table.
 */
#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "tests/diag/fresh_settings.hpp"

namespace vyr::test {
namespace {

using testing::ElementsAre;
using HarnessSettings = FreshSettings;

// Must be created after the parsing it is meant to show: flags, run and count are taken at
// construction, while steps() reads through record when called.
struct Seen
{
    Seen() { flags = vyrGetTestEnv(&run, &count, &record); }
    std::vector<int> steps() const { return {record->steps, record->steps + count}; }

    std::uint32_t flags;
    int run;
    int count;
    VyrTestEnv* record;
};

TEST_F(HarnessSettings, keywordsChangeTheFlags)
{
    // The coder flags that hold as long as no keyword touches them.
    constexpr std::uint32_t usual = 0x40022002;
    const struct
    {
        const char* text;
        // The value the parser returns, which follows the last keyword: "+nocopy:alt" gives 10 for
        // alt, and a text that ends in a step gives 0.
        int row;
        std::uint32_t test, encoding, decoding;
    } cases[] = {
        {"", 0, 0x40003C00, usual, usual},
        {"::unknown:ppdux:der", 0, 0x40003C00, usual, usual},
        {"xer:cxer:ppdu", 12, 0x800, usual, usual},
        {"+Buf", 15, 0x7C00, usual, usual},
        {"+nocopy:alt", 10, 0x2E00, usual, usual}, // only the first keyword can drop the defaults
        {"alt:#t:notrace", 11, 0x3A00, 0x40022000, 0x40022000},
        {"NOTRAP", 22, 0, 0x40002202, 0x40002202},
        {"NOTRAP:TRAP", 22, 0, usual, usual},
        {"nocc", 14, 0, usual | 0x800, usual},
        {"noconstrain:cc", 14, 0x2000, usual, usual | 0x800},
        {"no_xml", 20, 0, usual | 0x4000000, usual},
        {"strict_enc:vyr_rel", 21, 0, usual | 0x20000000, usual | 0x400},
        {"def", 24, 0x4000, usual, usual},
        {"front", 35, 0x4000, usual | 0x80, usual},
        {"nodefer", 37, 0, usual | 0x400000, usual | 0x400000},
        {"compress", 42, 0x2000000, usual, usual},
        {"nocompress", 42, 0, 0x22002, 0x22002},
    };
    // Take "+nocopy:alt": the plus keeps the checks 0x3C00, nocopy removes 0x1000 and alt adds
    // 0x200, which makes 0x2E00.
    for (const auto& one : cases) {
        SCOPED_TRACE(one.text);
        // Without this, flags of the previous case would leak into the next.
        renew();
        EXPECT_EQ(vyrParseString(one.text), one.row);
        const Seen seen;
        EXPECT_EQ(seen.flags, one.test);
        EXPECT_EQ(*seen.record->encodingFlags, one.encoding);
        EXPECT_EQ(*seen.record->decodingFlags, one.decoding);
    }
    EXPECT_EQ(vyrParseString(nullptr), 0);
}

TEST_F(HarnessSettings, aNumberSelectsARunUnlessItFollowsChop)
{
    // The first number behind asn1chop is the chop count, even with other keywords between them.
    // The next one selects the run, and the letter after its digit is ignored.
    vyrParseString("asn1chop:der:restrain:50:3x");
    EXPECT_EQ(*Seen{}.record->chopCount, 50);
    EXPECT_EQ(Seen{}.run, 3);
    vyrParseString("asn1chop:copy:7");
    EXPECT_EQ(*Seen{}.record->chopCount, 50);
    EXPECT_EQ(Seen{}.run, 7);
}

TEST_F(HarnessSettings, theStepListHas22Places)
{
    // 20 times cer and one oer fill 21 places. Of the default steps just the first, 0, still fits,
    // and xer finds no room. Entry 22 holds the end mark 255.
    std::string text;
    for (int i = 0; i < 20; ++i) text += "cer:";
    vyrParseString((text + "oer").c_str());
    harness::settings.addDefaultSteps();
    vyrParseString("xer");
    const Seen seen;
    ASSERT_EQ(seen.count, 22);
    EXPECT_THAT(std::vector(seen.record->steps + 19, seen.record->steps + 23), ElementsAre(7, 10, 0, 255));
}

TEST_F(HarnessSettings, aNewTextReplacesTheStepsOnlyWhenItNamesSome)
{
    EXPECT_EQ(vyrSetTestFlags("iber:u:c"), 0);
    // No step is named, so the three from before stay.
    EXPECT_EQ(vyrSetTestFlags("alt"), 1);
    EXPECT_THAT(Seen{}.steps(), ElementsAre(1, 4, 6));
    EXPECT_EQ(vyrSetTestFlags("e"), 0);
    EXPECT_THAT(Seen{}.steps(), ElementsAre(8));
    // The flags do start afresh with a new text: nothing of alt is left.
    EXPECT_EQ(Seen{}.flags, 0x40003C00u);
}

TEST_F(HarnessSettings, argumentsAreFinal)
{
    // Strings provide the writable characters that an argument list of char pointers needs.
    std::string words[] = {"ber", "buf", "der", "alt"};
    char* arguments[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data()};
    EXPECT_EQ(vyrSetTestFlagsEx(4, arguments), 15);
    setenv("VYR_TEST_RULES", "xer:copy", 1);
    EXPECT_EQ(vyrParseEnvironment(), 0);
    EXPECT_EQ(vyrSetTestFlags("per:ppdu"), 0);
    // The later of the two named steps, der, is left, and buf with alt gives 0x4200. Neither the
    // environment nor the text after it has changed anything.
    EXPECT_THAT(Seen{}.steps(), ElementsAre(2));
    EXPECT_EQ(Seen{}.flags, 0x80004200u);
}

TEST_F(HarnessSettings, theEnvironmentIsReadOnce)
{
    // A call that finds no variable does not use up the one reading, as the 1 further down shows.
    EXPECT_EQ(vyrParseEnvironment(), 0);
    vyrSetTestFlags("der:alt");
    setenv("VYR_TEST_RULES", "xer:copy", 1);
    EXPECT_EQ(vyrParseEnvironment(), 1);
    setenv("VYR_TEST_RULES", "oer:ppdu", 1);
    EXPECT_EQ(vyrParseEnvironment(), 0);
    // The step of xer and the flag of copy have replaced what der:alt had set, and the second
    // value of the variable was not looked at.
    EXPECT_THAT(Seen{}.steps(), ElementsAre(5));
    EXPECT_EQ(Seen{}.flags, 0x80001000u);
}

TEST_F(HarnessSettings, flagsAreNamedByTheirKeywords)
{
    using harness::FlagsText;
    EXPECT_STREQ(FlagsText{0}.get(), "NO FLAGS");
    // The names do not follow the order of the bits: NOTRAPPING is 0x200 but comes after
    // IGNORE_DEFER_DECODING, which is 0x400000.
    EXPECT_STREQ(FlagsText{0x4400A02}.get(), "DEBUGPDU+NOCONSTRAIN+IGNORE_DEFER_DECODING+NOTRAPPING+NO_XML_DECLARATION");
    // With every bit set the text is at its longest, and its end must not be cut off.
    EXPECT_THAT(FlagsText{~0u}.get(), testing::EndsWith("+RESTRAIN+BUFFER_PROVIDED"));
}

} // namespace
} // namespace vyr::test

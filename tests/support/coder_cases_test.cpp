// Cases that are wrong fail their test.
#include "tests/support/coder_cases.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest-spi.h>

namespace vyr::test {
namespace {

// Runs the described cases under DER and CER and returns what failed. While the reporter lives,
// failures go to results and not to the running test. The cases are declared after it and so end
// before it, which catches failures from their destruction too.
std::vector<std::string> failures(const std::function<void(CoderCases&, const Type&)>& describe)
{
    testing::TestPartResultArray results;
    {
        const testing::ScopedFakeTestPartResultReporter reporter{&results};
        CoderCases cases{"DER", "CER"};
        describe(cases, cases.types.boolean());
        cases.run();
    }
    std::vector<std::string> messages;
    for (int i = 0; i < results.size(); ++i) messages.push_back(results.GetTestPartResult(i).message());
    return messages;
}

bool fails(const std::function<void(CoderCases&, const Type&)>& describe) { return !failures(describe).empty(); }

TEST(CoderCases, passWhenTheyAreRight)
{
    CoderCases cases{"BER", "CER"};
    TableBuilder& t = cases.types;
    std::int8_t five = 5;
    // The first encoding gives the length, 3 octets; the second, for CER, leaves it open with 80
    // and ends with 00 00.
    cases.add("a list", t.sequenceOf(t.integer()), Counted<std::int8_t>{1, &five}, {"30 03 02 01 05", "30 80 02 01 05 00 00"});
    cases.accept("a long length", t.integer(), five, hex("02 81 01 05"));
    cases.refuse<std::int8_t>("cut off", t.integer(), "02 01", VYR_RC_INPUT_TOO_SHORT, "D0");
    // The count of 3 is more than the 2 elements the value has room for.
    cases.refuseValue("too long", t.octetString(), Varying<std::uint8_t, 2>{3, {}}, VYR_RC_SIZE_EXCEEDED, "E0");
    cases.run();
}

TEST(CoderCases, failWhenTheyAreWrong)
{
    EXPECT_FALSE(fails([](CoderCases& cases, const Type& type) { cases.add("", type, true, "01 01 FF"); }));
    // Right for DER in row 0 and wrong for CER in row 1, so this fails only if the second encoding
    // is really used.
    EXPECT_TRUE(fails([](CoderCases& cases, const Type& type) { cases.add("", type, true, {"01 01 FF", "01 01 01"}); }));
    EXPECT_TRUE(fails([](CoderCases& cases, const Type& type) { cases.accept("", type, true, "01 01 00"); }));
    // These octets are a proper false, so decoding succeeds where a refusal was expected.
    EXPECT_TRUE(fails([](CoderCases& cases, const Type& type) { cases.refuse<bool>("", type, "01 01 00", ""); }));
    // The input lacks its one octet of contents; the message, too, has to match.
    EXPECT_TRUE(fails([](CoderCases& cases, const Type& type) {
        cases.refuse<bool>("", type, "01 01", VYR_RC_INPUT_TOO_SHORT, "other words");
    }));
    EXPECT_TRUE(fails([](CoderCases& cases, const Type& type) { cases.refuseValue("", type, true, ""); }));
}

TEST(CoderCases, sayWhereTheyStand)
{
    const auto isNamed = [](const Line& line, const std::function<void(CoderCases&, const Type&)>& describe) {
        // The trace that run sets begins with file and line, then the name of the rules and of the
        // case. DER is named first in failures, so its row is the one looked for.
        const std::string place = std::string{line.file} + ":" + std::to_string(line.number) + ": DER, wrong";
        EXPECT_THAT(failures(describe), testing::Contains(testing::HasSubstr(place)));
    };
    // Both Line::here() calls, this one and the default argument of add, must stand on the same
    // source line, or the places differ.
    isNamed(Line::here(), [](CoderCases& cases, const Type& type) { cases.add("wrong", type, true, "01 01 01"); });
    isNamed(Line::here(), [](CoderCases& cases, const Type& type) { cases.accept("wrong", type, true, "01 01 00"); });
    isNamed(Line::here(), [](CoderCases& cases, const Type& type) { cases.refuse<bool>("wrong", type, "01 01 00", ""); });
    isNamed(Line::here(), [](CoderCases& cases, const Type& type) { cases.refuseValue("wrong", type, true, ""); });
}

} // namespace
} // namespace vyr::test

/*
 * Checks the calls that turn GeneralizedTime and UTCTime texts into separate integers and back.
 * Thin wrappers in the fixture move one Numbers value in or out of a call and turn a failing code
 * into a comparable text, so the tests can be tables of texts and numbers. The outcome depends on
 * world.encRules, which stays as it was last set: a test has to set it before a group of calls,
 * since DER and CER refuse with 12 much that BER takes. The last two tests bypass the wrappers,
 * because they look at output variables after a failure and at null arguments.
 */
#include <gtest/gtest.h>

#include <array>
#include <string>

#include "tests/values/time/time_world.hpp"

namespace vyr::test {
namespace {

// The order of the members matters: the table rows fill them by position and toNumbers() binds
// names to them in the same order.
struct Numbers
{
    // Without an initializer these are indeterminate after "Numbers numbers;", so they may be read
    // only once a call has succeeded. "Numbers{}" sets them to zero.
    std::array<std::int32_t, 6> fields; // year, month, day, hour, minute, second
    // Counts units of the last of fractionDigits decimal places: 50 with 3 digits is .050, and 5
    // with 3 digits is .005.
    std::int32_t fraction = 0;
    std::uint16_t fractionDigits = 0;
    // In minutes, with two special values: 0 is a time without a zone in GeneralizedTime, and 1 is
    // Z. A text ending in +0001 therefore gives the same number as one ending in Z.
    std::int32_t zone = 0;
    // Compares the number of digits too, so a fraction of 0 with 3 digits differs from one with
    // none.
    friend bool operator==(const Numbers&, const Numbers&) = default;
};

// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of
// Numbers. Without it a failed comparison would show raw bytes.
void PrintTo(const Numbers& numbers, std::ostream* out)
{
    for (const int field : numbers.fields) *out << field << ' ';
    *out << "fraction " << numbers.fraction << " of " << numbers.fractionDigits << ", zone " << numbers.zone;
}

class ClockConversions : public TimeTest
{
protected:
    int toNumbers(const char* text, Numbers& numbers)
    {
        // Both bindings are references, so the addresses passed below lead into the caller's
        // object. Without the & the call would fill a copy and the caller would see nothing.
        auto& [fields, fraction, digits, zone] = numbers;
        auto& [year, month, day, hour, minute, second] = fields;
        return vyrGeneralizedTimeToInts(&world, text, &year, &month, &day, &hour, &minute, &second, &fraction, &digits, &zone);
    }
    int utcToNumbers(const char* text, Numbers& numbers)
    {
        // A UTCTime has no fraction, so fraction and fractionDigits keep what the caller had
        // there. The zeros in the expected rows rely on their defaults.
        auto& [year, month, day, hour, minute, second] = numbers.fields;
        return vyrUTCTimeToInts(&world, text, &year, &month, &day, &hour, &minute, &second, &numbers.zone);
    }

    // Takes the number of digits apart from numbers because the call accepts 32 bits where Numbers
    // holds 16; this lets a test pass -1 or INT32_MAX.
    std::string toText(const Numbers& numbers, std::int32_t fractionDigits)
    {
        const auto& [year, month, day, hour, minute, second] = numbers.fields;
        char text[64];
        const int code = vyrIntsToGeneralizedTime(&world, year, month, day, hour, minute, second, numbers.fraction,
                                                  fractionDigits, numbers.zone, text);
        // The buffer starts without contents, so it is read only after code 0. A refusal becomes
        // "code 12", which a table can hold in place of a text.
        return code ? "code " + std::to_string(code) : text;
    }
    std::string toText(const Numbers& numbers) { return toText(numbers, numbers.fractionDigits); }
    std::string toUtcText(const Numbers& numbers)
    {
        const auto& [year, month, day, hour, minute, second] = numbers.fields;
        // Just enough for the longest form: 12 digits, a difference such as +0100 with 5
        // characters, and the terminating zero make 18.
        char text[18];
        const int code = vyrIntsToUTCTime(&world, year, month, day, hour, minute, second, numbers.zone, text);
        return code ? "code " + std::to_string(code) : text;
    }
};

TEST_F(ClockConversions, GeneralizedTimeToNumbers)
{
    const struct
    {
        const char* text;
        // A fraction of an hour is spread by multiplying: .123456789 h is 444.4444404 s, hence 7
        // minutes, 24 seconds and 4444404 of 7 digits. Zeros at the end go away in this
        // conversion, while a fraction of a second keeps them (.000 has 3 digits). No more than
        // nine significant digits are kept and the rest is cut, not rounded: ,00123456789123
        // becomes 123456789 of 11 digits.
        Numbers numbers;
        // Whether DER and CER take the text as well. A lower-case z and +0001 pass here, but a
        // missing zone, missing seconds, a comma or a fraction ending in zero do not.
        bool der;
    } good[] = {
        {"20240229103015Z", {{2024, 2, 29, 10, 30, 15}, 0, 0, 1}, true},
        {"00000101000000Z", {{0, 1, 1, 0, 0, 0}, 0, 0, 1}, true},
        {"99991231235959.999999999Z", {{9999, 12, 31, 23, 59, 59}, 999999999, 9, 1}, true},
        {"20240229103015+0001", {{2024, 2, 29, 10, 30, 15}, 0, 0, 1}, true},
        {"20240229103015", {{2024, 2, 29, 10, 30, 15}, 0, 0, 0}, false},
        {"20240229103015z", {{2024, 2, 29, 10, 30, 15}, 0, 0, 1}, true},
        {"20240229103015+01", {{2024, 2, 29, 10, 30, 15}, 0, 0, 60}, false},
        {"20240229103015+0000", {{2024, 2, 29, 10, 30, 15}, 0, 0, 1}, false},
        {"20240229103015-2359", {{2024, 2, 29, 10, 30, 15}, 0, 0, -1439}, false},
        {"20240231103015.050Z", {{2024, 2, 31, 10, 30, 15}, 50, 3, 1}, false},
        {"20240229103015.000Z", {{2024, 2, 29, 10, 30, 15}, 0, 3, 1}, false},
        {"20240229103015,00123456789123Z", {{2024, 2, 29, 10, 30, 15}, 123456789, 11, 1}, false},
        {"202402291030", {{2024, 2, 29, 10, 30, 0}, 0, 0, 0}, false},
        {"2024022910", {{2024, 2, 29, 10, 0, 0}, 0, 0, 0}, false},
        // A fraction of the hour or the minute goes into the fields below.
        {"2024022910,5", {{2024, 2, 29, 10, 30, 0}, 0, 0, 0}, false},
        {"202402291030.25Z", {{2024, 2, 29, 10, 30, 15}, 0, 0, 1}, false},
        {"202402291030.33", {{2024, 2, 29, 10, 30, 19}, 8, 1, 0}, false},
        {"2024022910.123456789", {{2024, 2, 29, 10, 7, 24}, 4444404, 7, 0}, false},
        {"2024022910.999999999", {{2024, 2, 29, 10, 59, 59}, 9999964, 7, 0}, false},
        {"202402291030.00999999999", {{2024, 2, 29, 10, 30, 0}, 599999999, 9, 0}, false},
        {"202402291030.00000000000000000000000001", {{2024, 2, 29, 10, 30, 0}, 6, 25, 0}, false},
        {"2024022910.000", {{2024, 2, 29, 10, 0, 0}, 0, 0, 0}, false},
    };
    for (const auto& [text, expected, der] : good) {
        Numbers numbers;
        world.encRules = VYR_BER;
        EXPECT_EQ(toNumbers(text, numbers), 0) << text;
        EXPECT_EQ(numbers, expected) << text;
        // Only the code is compared under these rules; the numbers were already checked under BER.
        for (const std::uint32_t rules : {VYR_DER, VYR_CER}) {
            world.encRules = rules;
            EXPECT_EQ(toNumbers(text, numbers), der ? 0 : 12) << text;
        }
    }
    // The loop above ends with CER, which would refuse many of the next texts merely for lacking a
    // zone. Under BER the refusal has to come from the defect that the text is meant to show, such
    // as month 00, second 60, a zone of three digits or zone minutes of 60.
    world.encRules = VYR_BER;
    for (const char* text : {"",
                             "2024",
                             "20240229",
                             "2024022",
                             "202402291",
                             "20240229103",
                             "20240229103015.",
                             "20240229103015.Z",
                             "20240229103015Z1",
                             "20240229103015+",
                             "20240229103015+1",
                             "20240229103015+010",
                             "20240229103015+24",
                             "20240229103015+0160",
                             "20240229103015+01000",
                             "20240229103015x",
                             "202402291030150",
                             "20240029103015",
                             "20241329103015",
                             "20240200103015",
                             "20240232103015",
                             "20240229243015",
                             "20240229106015",
                             "20240229103060",
                             "2024-02-29"}) {
        Numbers numbers;
        EXPECT_EQ(toNumbers(text, numbers), 12) << text;
    }
    Numbers numbers;
    // The fraction has 70001 digits, more than the 65535 that a 16-bit count can hold. Cut to 16
    // bits the count would read 4465, so the text has to be refused instead.
    const std::string zeros = "20240229103015." + std::string(70000, '0') + "1";
    EXPECT_EQ(toNumbers(zeros.c_str(), numbers), 12);
}

TEST_F(ClockConversions, NumbersToGeneralizedTime)
{
    const struct
    {
        Numbers numbers;
        // BER drops seconds that are zero, unless a fraction follows them: 10:30:00 becomes 1030,
        // but with a fraction of .1 it becomes 103000.1. Zeros at the end of the fraction are
        // dropped under all three rules, so 500 of 3 digits is written .5.
        const char* ber;
        const char* xer;
        // DER writes a time only with zone 1, as Z; a time without a zone or with a difference
        // gives 12.
        const char* der;
    } cases[] = {
        {{{2024, 2, 29, 10, 30, 15}, 500, 3, 1}, "20240229103015.5Z", "20240229103015.5Z", "20240229103015.5Z"},
        {{{2024, 2, 29, 10, 30, 15}, 5, 3, 1}, "20240229103015.005Z", "20240229103015.005Z", "20240229103015.005Z"},
        {{{2024, 2, 29, 10, 30, 0}, 0, 3, 1}, "202402291030Z", "20240229103000Z", "20240229103000Z"},
        {{{2024, 2, 29, 10, 30, 0}, 1, 1, 1}, "20240229103000.1Z", "20240229103000.1Z", "20240229103000.1Z"},
        {{{0, 1, 1, 0, 0, 0}, 0, 0, 0}, "000001010000", "00000101000000", "code 12"},
        {{{9999, 12, 31, 23, 59, 59}, 0, 0, -90}, "99991231235959-0130", "99991231235959-0130", "code 12"},
        {{{2024, 2, 29, 10, 30, 15}, 0, 0, 2}, "20240229103015+0002", "20240229103015+0002", "code 12"},
        {{{2024, 2, 29, 10, 30, 15}, 0, 0, 1440}, "20240229103015+2400", "20240229103015+2400", "code 12"},
    };
    for (const auto& [numbers, ber, xer, der] : cases) {
        world.encRules = VYR_BER;
        EXPECT_EQ(toText(numbers), ber);
        world.encRules = VYR_XER;
        EXPECT_EQ(toText(numbers), xer);
        world.encRules = VYR_DER;
        EXPECT_EQ(toText(numbers), der);
    }
    // DER is still set from the loop and would refuse the rows without a zone whatever else they
    // hold, so their 12 would prove nothing.
    world.encRules = VYR_BER;
    // One value is out of range in each row. Month 65537 would pass as 1 if it were cut to 16
    // bits, 123 does not fit into 2 digits, and INT32_MIN has no positive counterpart in 32 bits,
    // so a plain negation would overflow. The type of the list is spelled out because nested
    // braces give nothing to deduce it from.
    for (const Numbers& wrong : std::initializer_list<Numbers>{{{-1, 1, 1, 0, 0, 0}},
                                                               {{10000, 1, 1, 0, 0, 0}},
                                                               {{2024, 0, 1, 0, 0, 0}},
                                                               {{2024, 13, 1, 0, 0, 0}},
                                                               {{2024, 65537, 1, 0, 0, 0}},
                                                               {{2024, 1, 0, 0, 0, 0}},
                                                               {{2024, 1, 32, 0, 0, 0}},
                                                               {{2024, 1, 1, -1, 0, 0}},
                                                               {{2024, 1, 1, 24, 0, 0}},
                                                               {{2024, 1, 1, 0, 60, 0}},
                                                               {{2024, 1, 1, 0, 0, 60}},
                                                               {{2024, 1, 1, 0, 0, 0}, -1, 3},
                                                               {{2024, 1, 1, 0, 0, 0}, 1, 0},
                                                               {{2024, 1, 1, 0, 0, 0}, 123, 2},
                                                               {{2024, 1, 1, 0, 0, 0}, 0, 0, 1441},
                                                               {{2024, 1, 1, 0, 0, 0}, 0, 0, -1441},
                                                               {{2024, 1, 1, 0, 0, 0}, 0, 0, INT32_MIN}}) {
        EXPECT_EQ(toText(wrong), "code 12") << testing::PrintToString(wrong);
    }
    EXPECT_EQ(toText({{2024, 1, 1, 0, 0, 0}, 0, 0, 1}, -1), "code 12");
    // A zero fraction loses all its digits before writing, so even this count is accepted and does
    // not run past the 64 characters of the buffer. A negative count is refused although the
    // fraction is zero.
    EXPECT_EQ(toText({{2024, 1, 1, 0, 0, 0}, 0, 0, 1}, INT32_MAX), "202401010000Z");
}

TEST_F(ClockConversions, UtcTimeBothWays)
{
    const struct
    {
        const char* text;
        // The year stays as its two digits, 24 and not 2024. Here +0000 gives zone 0, whereas a
        // GeneralizedTime gives 1 for it; toUtcText() writes both as Z.
        Numbers numbers;
        const char* written; // under BER; NULL: as it was
        // DER keeps zero seconds, which BER leaves out, and refuses to write a difference from
        // UTC.
        const char* der;
    } good[] = {
        {"240229103015Z", {{24, 2, 29, 10, 30, 15}, 0, 0, 1}, nullptr, "240229103015Z"},
        {"9912312359Z", {{99, 12, 31, 23, 59, 0}, 0, 0, 1}, nullptr, "991231235900Z"},
        {"000101000000z", {{0, 1, 1, 0, 0, 0}, 0, 0, 1}, "0001010000Z", "000101000000Z"},
        {"240229103015+0000", {{24, 2, 29, 10, 30, 15}, 0, 0, 0}, "240229103015Z", "240229103015Z"},
        {"240229103015+01", {{24, 2, 29, 10, 30, 15}, 0, 0, 60}, "240229103015+0100", "code 12"},
        {"240229103015-2359", {{24, 2, 29, 10, 30, 15}, 0, 0, -1439}, nullptr, "code 12"},
    };
    for (const auto& [text, expected, written, der] : good) {
        Numbers numbers{};
        world.encRules = VYR_BER;
        EXPECT_EQ(utcToNumbers(text, numbers), 0) << text;
        EXPECT_EQ(numbers, expected) << text;
        EXPECT_EQ(toUtcText(numbers), written ? written : text);
        world.encRules = VYR_DER;
        EXPECT_EQ(toUtcText(numbers), der);
    }
    // DER is still in force from the last pass of the loop, and the next two calls depend on it:
    // missing seconds are refused, but a difference is read even though writing one gives 12.
    Numbers numbers{};
    EXPECT_EQ(utcToNumbers("2402291030Z", numbers), 12) << "DER wants the seconds";
    EXPECT_EQ(utcToNumbers("240229103015+0100", numbers), 0);
    // Back to BER, so that a refusal does not come from the stricter rules. A UTCTime needs its
    // zone even here, unlike a GeneralizedTime.
    world.encRules = VYR_BER;
    for (const char* text : {"", "24022910Z", "2402291030", "240229103015", "240229103015.5Z", "240229103015Zx",
                             "240229103015+1", "240229103015+2400", "240229103015+0060", "241329103015Z", "20240229103015Z"}) {
        EXPECT_EQ(utcToNumbers(text, numbers), 12) << text;
    }
    // The year is reduced to its last two digits: 2024 gives 24 and -1 gives 99. The remainder of
    // -1 in C++ is itself negative, so it has to be brought back into 0 to 99. The zone left at 0
    // comes out as Z.
    EXPECT_EQ(toUtcText({{2024, 2, 29, 10, 30, 15}}), "240229103015Z");
    EXPECT_EQ(toUtcText({{-1, 2, 29, 10, 30, 15}}), "990229103015Z");
    EXPECT_EQ(toUtcText({{24, 2, 29, 10, 30, 60}}), "code 12");
    EXPECT_EQ(toUtcText({{24, 2, 29, 10, 30, 15}, 0, 0, 1441}), "code 12");
}

TEST_F(ClockConversions, ShortsAreWrittenOnSuccessOnly)
{
    // Everything starts at 1, a value that none of the six fields of the first good text has, so
    // an unwanted or a missing write shows.
    std::uint16_t year = 1, month = 1, day = 1, hour = 1, minute = 1, second = 1, digits = 1;
    std::uint32_t fraction = 1;
    std::int32_t zone = 1;
    const auto generalized = [&](const char* text) {
        return vyrGeneralizedTimeToShorts(&world, text, &year, &month, &day, &hour, &minute, &second, &fraction, &digits,
                                          &zone);
    };
    const auto fields = [&] { return std::array{year, month, day, hour, minute, second}; };
    // The year 2024 stands before the wrong month 13, so this fails if results are stored while
    // the text is still being read.
    EXPECT_EQ(generalized("20241329103015Z"), 12);
    EXPECT_EQ(fields(), (std::array<std::uint16_t, 6>{1, 1, 1, 1, 1, 1}));
    EXPECT_EQ(generalized("20240229103015.25-0100"), 0);
    EXPECT_EQ(fields(), (std::array<std::uint16_t, 6>{2024, 2, 29, 10, 30, 15}));
    EXPECT_EQ(fraction, 25u);
    EXPECT_EQ(digits, 2);
    EXPECT_EQ(zone, -60);

    const auto utc = [&](const char* text) {
        return vyrUTCTimeToShorts(&world, text, &year, &month, &day, &hour, &minute, &second, &zone);
    };
    // Refused for its missing zone; the year has to remain 2024 from the earlier success and not
    // become 25.
    EXPECT_EQ(utc("250101000000"), 12);
    EXPECT_EQ(year, 2024);
    EXPECT_EQ(utc("250101000102Z"), 0);
    EXPECT_EQ(fields(), (std::array<std::uint16_t, 6>{25, 1, 1, 0, 1, 2}));
    EXPECT_EQ(zone, 1);
}

TEST_F(ClockConversions, AnswersWrongUseWithTwelve)
{
    // One variable serves as nearly all outputs, since only the returned code matters. Apart from
    // a single null the arguments of each call are acceptable, so 12 can come only from that null.
    std::int32_t n = 0;
    std::uint16_t digits = 0;
    char text[32];
    EXPECT_EQ(vyrGeneralizedTimeToInts(nullptr, "20240229103015Z", &n, &n, &n, &n, &n, &n, &n, &digits, &n), 12);
    EXPECT_EQ(vyrGeneralizedTimeToInts(&world, nullptr, &n, &n, &n, &n, &n, &n, &n, &digits, &n), 12);
    EXPECT_EQ(vyrGeneralizedTimeToInts(&world, "20240229103015Z", &n, &n, &n, &n, &n, &n, nullptr, &digits, &n), 12);
    EXPECT_EQ(vyrGeneralizedTimeToInts(&world, "20240229103015Z", &n, &n, &n, &n, &n, nullptr, &n, &digits, &n), 12);
    EXPECT_EQ(vyrUTCTimeToInts(&world, nullptr, &n, &n, &n, &n, &n, &n, &n), 12);
    EXPECT_EQ(vyrIntsToGeneralizedTime(nullptr, 2024, 2, 29, 10, 30, 0, 0, 0, 1, text), 12);
    EXPECT_EQ(vyrIntsToGeneralizedTime(&world, 2024, 2, 29, 10, 30, 0, 0, 0, 1, nullptr), 12);
    EXPECT_EQ(vyrIntsToUTCTime(&world, 24, 2, 29, 10, 30, 0, 1, nullptr), 12);
}

} // namespace
} // namespace vyr::test

/*
 * Checks the calls that read and write ISO 8601 time points, durations, intervals and recurring
 * intervals. The show() functions spell out which parts a structure holds, and rewrite() asks for
 * the kind of a text, reads it with the call for that kind and writes the result again, so a table
 * can compare text with text. Later tests build structures by hand to reach values that no
 * accepted text yields. The encoding rules matter for writing, where the canonical ones leave out
 * redundant parts.
 */
#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "tests/values/time/time_world.hpp"

namespace vyr::test {
namespace {

// The parts of a point by their letters in the flags' order: "Y2024 M2 D29 h10 m30 .05 +90".
std::string show(const VyrTimePoint& point)
{
    std::string text;
    // A part appears just when its flag is set, so a row also fails on a flag too many or too few.
    // The 64-bit number holds both a negative year and a fraction up to 4294967295.
    const auto add = [&](int flag, const char* letter, std::int64_t number) {
        if (point.flags & flag) text += (text.empty() ? "" : " ") + std::string{letter} + std::to_string(number);
    };
    add(VYR_POINT_CENTURY, "C", point.century);
    add(VYR_POINT_YEAR, "Y", point.year);
    add(VYR_POINT_WEEK, "W", point.week);
    add(VYR_POINT_MONTH, "M", point.month);
    add(VYR_POINT_DAY, "D", point.day);
    add(VYR_POINT_HOUR, "h", point.hour);
    add(VYR_POINT_MINUTE, "m", point.minute);
    add(VYR_POINT_SECOND, "s", point.second);
    // The count comes before the fraction because the number alone loses its leading zeros: .0500
    // is shown as "digits 4 .500".
    add(VYR_POINT_FRACTION, "digits ", point.fractionDigits);
    add(VYR_POINT_FRACTION, ".", point.fraction);
    if (point.flags & VYR_POINT_UTC) text += " Z";
    if (point.flags & VYR_POINT_DIFFERENCE) {
        // The sign is a field of its own and not part of the hours, so an offset of less than one
        // hour can be negative too.
        text += (point.zoneNegative ? " -" : " +") + std::to_string(point.zoneHours);
        // Minutes that were given as zero still count as given: +01:00 is shown as "+1:0", but +01
        // as "+1".
        if (point.zoneFlags & VYR_ZONE_MINUTES) text += ":" + std::to_string(point.zoneMinutes);
    }
    return text;
}

// Works like the version for points, with unsigned numbers throughout. Upper-case M is months and
// lower-case m is minutes, which differ in a text only by standing before or after the T.
std::string show(const VyrDuration& duration)
{
    std::string text;
    const auto add = [&](std::uint32_t flag, const char* letter, std::uint32_t number) {
        if (duration.flags & flag) text += (text.empty() ? "" : " ") + std::string{letter} + std::to_string(number);
    };
    add(VYR_DURATION_YEARS, "Y", duration.years);
    add(VYR_DURATION_MONTHS, "M", duration.months);
    add(VYR_DURATION_WEEKS, "W", duration.weeks);
    add(VYR_DURATION_DAYS, "D", duration.days);
    add(VYR_DURATION_HOURS, "h", duration.hours);
    add(VYR_DURATION_MINUTES, "m", duration.minutes);
    add(VYR_DURATION_SECONDS, "s", duration.seconds);
    add(VYR_DURATION_FRACTION, "digits ", duration.fractionDigits);
    add(VYR_DURATION_FRACTION, ".", duration.fraction);
    return text;
}

class IsoConversions : public TimeTest
{
protected:
    // Reads a text by its kind and writes what was read.
    std::string rewrite(const char* text)
    {
        // None of these have initial values; a case hands to its writer only what its reader has
        // just filled.
        VyrTimePoint start, end;
        VyrDuration duration;
        std::int32_t count;
        // The read has already happened when this is called, since its code is an argument. The
        // writer runs only after code 0, so a refused text gives the reader's code and an unfilled
        // structure is never written.
        const auto either = [&](int code, auto write) { return code ? "code " + std::to_string(code) : textOf(write); };
        VyrGlobal* const w = &world;
        // The kind has to be known first, because each kind has its own pair of calls and its own
        // set of structures. A text without a kind gives "no kind" and reaches no reader.
        switch (vyrGetTimeKind(w, text)) {
            case VYR_TIME_POINT:
                return either(vyrStringToTimePoint(w, text, &start),
                              [&](char** to) { return vyrTimePointToString(w, &start, to); });
            case VYR_TIME_DURATION:
                return either(vyrStringToDurationInterval(w, text, &duration),
                              [&](char** to) { return vyrDurationIntervalToString(w, &duration, to); });
            case VYR_TIME_START_END:
                return either(vyrStringToStartPointEndPointInterval(w, text, &start, &end),
                              [&](char** to) { return vyrStartPointEndPointIntervalToString(w, &start, &end, to); });
            case VYR_TIME_START_DURATION:
                return either(vyrStringToStartPointDurationInterval(w, text, &start, &duration),
                              [&](char** to) { return vyrStartPointDurationIntervalToString(w, &start, &duration, to); });
            case VYR_TIME_DURATION_END:
                return either(vyrStringToDurationEndPointInterval(w, text, &duration, &end),
                              [&](char** to) { return vyrDurationEndPointIntervalToString(w, &duration, &end, to); });
            case VYR_TIME_REC_DURATION:
                return either(vyrStringToDurationRecInterval(w, text, &duration, &count),
                              [&](char** to) { return vyrDurationRecIntervalToString(w, &duration, count, to); });
            case VYR_TIME_REC_START_END:
                return either(vyrStringToStartPointEndPointRecInterval(w, text, &start, &end, &count),
                              [&](char** to) { return vyrStartPointEndPointRecIntervalToString(w, &start, &end, count, to); });
            case VYR_TIME_REC_START_DURATION:
                return either(vyrStringToStartPointDurationRecInterval(w, text, &start, &duration, &count), [&](char** to) {
                    return vyrStartPointDurationRecIntervalToString(w, &start, &duration, count, to);
                });
            case VYR_TIME_REC_DURATION_END:
                return either(vyrStringToDurationEndPointRecInterval(w, text, &duration, &end, &count),
                              [&](char** to) { return vyrDurationEndPointRecIntervalToString(w, &duration, &end, count, to); });
            default: return "no kind";
        }
    }
};

TEST_F(IsoConversions, TimePointsFromTextAndBack)
{
    const struct
    {
        const char* text;
        // Digits are told apart by their number and what follows: 12 is an hour, 20C a century and
        // 2024 a year. Without hyphens, 20240229 is a year of eight digits and no date. The
        // fraction may fill 32 bits, up to 4294967295.
        const char* parts;
        // Texts change where there are several spellings: a year beyond four digits gets a sign,
        // one of four digits loses its plus, a decimal comma becomes a point, and zone minutes of
        // zero are dropped.
        const char* written; // NULL: as it was
    } cases[] = {
        {"20C", "C20", nullptr},
        {"-01C", "C-1", nullptr},
        {"+120C", "C120", nullptr},
        {"2024", "Y2024", nullptr},
        {"0000", "Y0", nullptr},
        {"+2023", "Y2023", "2023"},
        {"+12345", "Y12345", nullptr},
        {"-0044", "Y-44", nullptr},
        {"20240229", "Y20240229", "+20240229"},
        {"2147483647", "Y2147483647", "+2147483647"},
        {"-2147483648", "Y-2147483648", nullptr},
        {"2024-12", "Y2024 M12", nullptr},
        {"2024-02-29", "Y2024 M2 D29", nullptr},
        {"2000-02-29", "Y2000 M2 D29", nullptr},
        {"-0004-02-29", "Y-4 M2 D29", nullptr},
        {"2024-W53", "Y2024 W53", nullptr},
        {"2024-W01-7", "Y2024 W1 D7", nullptr},
        {"2024-366", "Y2024 D366", nullptr},
        {"12", "h12", nullptr},
        {"12:30", "h12 m30", nullptr},
        {"23:59:60", "h23 m59 s60", nullptr},
        {"24:00:00.0", "h24 m0 s0 digits 1 .0", nullptr},
        {"12:30:15,5Z", "h12 m30 s15 digits 1 .5 Z", "12:30:15.5Z"},
        {"12.0500", "h12 digits 4 .500", nullptr},
        {"12:30.4294967295", "h12 m30 digits 10 .4294967295", nullptr},
        {"10:00+01:00", "h10 m0 +1:0", "10:00+01"},
        {"10-05:30", "h10 -5:30", nullptr},
        {"10:00+15:59", "h10 m0 +15:59", nullptr},
        {"2024-02-29T10:30Z", "Y2024 M2 D29 h10 m30 Z", nullptr},
        {"2024-W09-4T10-01", "Y2024 W9 D4 h10 -1", nullptr},
        {"2024-060T24", "Y2024 D60 h24", nullptr},
    };
    for (const auto& [text, parts, written] : cases) {
        VyrTimePoint point;
        EXPECT_EQ(vyrStringToTimePoint(&world, text, &point), 0) << text;
        EXPECT_EQ(show(point), parts) << text;
        EXPECT_EQ(rewrite(text), written ? written : text);
    }
}

// Nearly every text is one step away from one that is read. Days are checked against month and
// year, so 1900-02-29 fails where 2000-02-29 passes. A time may follow only a complete date, hour
// 24 allows nothing but zeros after it, second 60 is the last one, and a zone ends at 15:59. Years
// must fit into 32 signed bits and fractions into 32 unsigned ones.
TEST_F(IsoConversions, TextsThatAreNoTimePoints)
{
    for (const char* text : {"",
                             "C",
                             "1C",
                             "+1C",
                             "20C5",
                             "202",
                             "+202",
                             "+",
                             "99999999999",
                             "2147483648",
                             "-2147483649",
                             "2024-",
                             "2024-1",
                             "2024-00",
                             "2024-13",
                             "2024-0229",
                             "2023-02-29",
                             "1900-02-29",
                             "2024-04-31",
                             "2024-01-00",
                             "2024-01-1",
                             "2024-01-01-",
                             "2024-000",
                             "2024-367",
                             "2024-001-1",
                             "2024-W",
                             "2024-W1",
                             "2024-W00",
                             "2024-W54",
                             "2024-W01-0",
                             "2024-W01-8",
                             "2024T10",
                             "2024-01T10",
                             "2024-W01T10",
                             "2024-01-01T",
                             "2024-01-01T2024",
                             "2024-01-01 10",
                             "T12:30",
                             "1",
                             "25",
                             "12:",
                             "12:3",
                             "12:60",
                             "12:30:",
                             "12:30:61",
                             "12:30:5",
                             "12.",
                             "12:30:15.x",
                             "12.4294967296",
                             "24:01",
                             "24:00:01",
                             "24:00:00.5",
                             "24.01",
                             "10ZZ",
                             "10Z+01",
                             "10+",
                             "10+1",
                             "10+16",
                             "10+01:",
                             "10+01:6",
                             "10:00+00:90",
                             "10 "}) {
        VyrTimePoint point;
        EXPECT_EQ(vyrStringToTimePoint(&world, text, &point), 12) << text;
    }
}

TEST_F(IsoConversions, DurationsFromTextAndBack)
{
    const struct
    {
        // A part given as zero is kept as given, so P0Y0M1D has three parts and comes back whole
        // under the rules in force here.
        const char* text;
        const char* parts;
    } good[] = {
        {"P1Y2M3DT4H5M6S", "Y1 M2 D3 h4 m5 s6"},
        {"P0Y", "Y0"},
        {"P0Y0M1D", "Y0 M0 D1"},
        {"P53W", "W53"},
        {"P1M", "M1"},
        {"PT1M", "m1"},
        {"P1MT1M", "M1 m1"},
        {"P4294967295D", "D4294967295"},
        {"P1.5Y", "Y1 digits 1 .5"},
        {"P2.25W", "W2 digits 2 .25"},
        {"PT0.050S", "s0 digits 3 .50"},
        {"P1DT1.5H", "D1 h1 digits 1 .5"},
    };
    for (const auto& [text, parts] : good) {
        VyrDuration duration;
        EXPECT_EQ(vyrStringToDurationInterval(&world, text, &duration), 0) << text;
        EXPECT_EQ(show(duration), parts) << text;
        EXPECT_EQ(rewrite(text), text);
    }
    // The parts must come in falling order, each once, with hours, minutes and seconds after a T.
    // Weeks stand alone, leading zeros are refused, and only the last part may have a fraction:
    // P1DT1.5H is read, but PT1.5H30M is not.
    for (const char* text :
         {"",      "1Y",    "P",     "PT",      "P1",        "P1YT",     "P00Y", "P01D",   "P4294967296D", "P1M1Y",
          "P1Y1Y", "P1D2M", "P1W2D", "P1Y1W",   "P1WT1H",    "P1H",      "PT1D", "PT1S1M", "PT1HT1M",      "P1YX",
          "P.5Y",  "P1.Y",  "P1.5",  "P1.5Y1M", "PT1.5H30M", "P1.5DT1H", "P-1Y", "P1Y "}) {
        VyrDuration duration;
        EXPECT_EQ(vyrStringToDurationInterval(&world, text, &duration), 12) << text;
    }
}

TEST_F(IsoConversions, EveryKindComesBackAsItWas)
{
    const struct
    {
        const char* text;
        // Depends on the order of the pieces around the slashes and on a leading R: 2024-01-01/P1M
        // is a start with a duration, P1M/2024-01-01 a duration with an end.
        int kind;
    } good[] = {
        {"2024-02-29", VYR_TIME_POINT},
        {"P1Y", VYR_TIME_DURATION},
        {"2024-01-01/2024-02-01", VYR_TIME_START_END},
        {"10:00+01/11:00+02", VYR_TIME_START_END},
        {"2023-01-01T10:00+01/2023-01-02T10:00", VYR_TIME_START_END},
        {"2024-01-01/P1M", VYR_TIME_START_DURATION},
        {"P1M/2024-01-01", VYR_TIME_DURATION_END},
        {"R/P1D", VYR_TIME_REC_DURATION},
        {"R5/P1D", VYR_TIME_REC_DURATION},
        {"R2147483647/20C/21C", VYR_TIME_REC_START_END},
        {"R10/2024/P1Y", VYR_TIME_REC_START_DURATION},
        {"R/P1Y/2024", VYR_TIME_REC_DURATION_END},
    };
    for (const auto& [text, kind] : good) {
        EXPECT_EQ(vyrGetTimeKind(&world, text), kind) << text;
        EXPECT_EQ(rewrite(text), text);
    }
    // These do have a kind, so the 12 comes from a call after the kind was found. The end of an
    // interval may leave out the zone that its start has, but it may not bring one that the start
    // lacks, and Z does not mix with a difference. A number of recurrences starts at 1 and has no
    // leading zero.
    for (const char* text :
         {"2024/", "/2024", "P1Y/", "2024/2025/2026", "2024/2024-01", "10:00/11:00Z", "10:00/11:00+01", "10:00Z/11:00+01",
          "P1Y/P1Y", "2024/P", "R0/P1D", "R05/P1D", "R2147483648/P1D", "R5/", "R5/P1D/", "R5/2024", "R5/2024/2025/P1Y"}) {
        EXPECT_EQ(rewrite(text), "code 12") << text;
    }
    // Here no kind is recognised at all, so no reader is called and the answer is not a code.
    for (const char* text : {"", "R", "R5", "R5P1D", "RP1D", "T12:30", "now"}) EXPECT_EQ(rewrite(text), "no kind") << text;
    EXPECT_EQ(vyrGetTimeKind(nullptr, "2024"), VYR_TIME_NONE);
    EXPECT_EQ(vyrGetTimeKind(&world, nullptr), VYR_TIME_NONE);
}

TEST_F(IsoConversions, CanonicalRulesLeaveOutWhatSaysNothing)
{
    const struct
    {
        const char* text;
        // Zero parts before the last are dropped, but the last one stays even when it is zero:
        // P1Y0M0DT0H0M0S becomes P1YT0S, and P0Y stays since a duration needs a part. The end of
        // an interval loses its difference if it equals that of the start; a Z stays on both.
        const char* canonical;
    } cases[] = {
        {"P0Y0M1D", "P1D"},
        {"P0Y", "P0Y"},
        {"P1Y0M0DT0H0M0S", "P1YT0S"},
        {"PT0H0.5M", "PT0.5M"},
        {"R5/P0Y1M/2024", "R5/P1M/2024"},
        {"10:00+01:00/11:00+01", "10:00+01/11:00"},
        {"R/10:00-01:30/11:00-01:30", "R/10:00-01:30/11:00"},
        {"10:00+01/11:00-01", "10:00+01/11:00-01"},
        {"10:00Z/11:00Z", "10:00Z/11:00Z"},
    };
    for (const auto& [text, canonical] : cases) {
        for (const std::uint32_t rules : {VYR_DER, VYR_CER, VYR_CXER}) {
            world.encRules = rules;
            EXPECT_EQ(rewrite(text), canonical) << text;
        }
    }
    // The other rules keep redundant parts, so the shortening is tied to the canonical rules and
    // not to writing as such.
    for (const std::uint32_t rules : {VYR_BER, VYR_XER, VYR_PER_ALIGNED}) {
        world.encRules = rules;
        EXPECT_EQ(rewrite("P0Y0M1D"), "P0Y0M1D");
        EXPECT_EQ(rewrite("10:00+01/11:00+01"), "10:00+01/11:00+01");
    }
}

TEST_F(IsoConversions, WritesNoPointThatATextCannotHold)
{
    const auto write = [&](const VyrTimePoint& point) {
        return textOf([&](char** text) { return vyrTimePointToString(&world, &point, text); });
    };
    constexpr int date = VYR_POINT_YEAR | VYR_POINT_MONTH | VYR_POINT_DAY;
    constexpr int time = VYR_POINT_HOUR | VYR_POINT_MINUTE | VYR_POINT_SECOND;
    // Gives every part that has a lower bound of 1 the value 1 and leaves the others at zero.
    // Whatever flags are chosen, the numbers are then in range, and a refusal must be due to the
    // combination of flags.
    const auto point = [](int flags) {
        VyrTimePoint one{};
        one.flags = static_cast<std::uint16_t>(flags);
        one.week = one.month = one.day = 1;
        one.fractionDigits = 1;
        return one;
    };
    // Shows first that such a point can be written, with year 0 and a fraction of one digit;
    // otherwise the refusals below would mean little.
    EXPECT_EQ(write(point(date | time | VYR_POINT_FRACTION | VYR_POINT_UTC)), "0000-01-01T00:00:00.0Z");
    // Refused are an empty point, parts without the larger part they belong to, two ways to name a
    // day, a zone or fraction without a time, and Z together with a difference. The unary plus
    // makes a plain int of a single flag, since the list must have one element type.
    for (const int flags :
         {0, VYR_POINT_CENTURY | VYR_POINT_YEAR, VYR_POINT_CENTURY | VYR_POINT_HOUR, +VYR_POINT_MONTH, +VYR_POINT_DAY,
          VYR_POINT_YEAR | VYR_POINT_HOUR, VYR_POINT_YEAR | VYR_POINT_MONTH | VYR_POINT_HOUR, date | VYR_POINT_WEEK,
          +VYR_POINT_MINUTE, VYR_POINT_HOUR | VYR_POINT_SECOND, date | VYR_POINT_FRACTION, date | VYR_POINT_UTC,
          date | VYR_POINT_DIFFERENCE, time | VYR_POINT_UTC | VYR_POINT_DIFFERENCE}) {
        EXPECT_EQ(write(point(flags)), "code 12") << std::hex << flags;
    }

    const struct
    {
        // A pointer to a member lets one loop set a different field for each row. The day appears
        // three times, because the flags decide whether it counts within the month, the week or
        // the year.
        std::uint16_t VyrTimePoint::*field;
        int flags;
        int most;
        int least;
    } ranges[] = {
        {&VyrTimePoint::week, VYR_POINT_YEAR | VYR_POINT_WEEK, 53, 1},
        {&VyrTimePoint::month, VYR_POINT_YEAR | VYR_POINT_MONTH, 12, 1},
        {&VyrTimePoint::day, date, 31, 1},
        {&VyrTimePoint::day, VYR_POINT_YEAR | VYR_POINT_WEEK | VYR_POINT_DAY, 7, 1},
        {&VyrTimePoint::day, VYR_POINT_YEAR | VYR_POINT_DAY, 366, 1},
        {&VyrTimePoint::hour, VYR_POINT_HOUR, 24, 0},
        {&VyrTimePoint::minute, time, 59, 0},
        {&VyrTimePoint::second, time, 60, 0},
        {&VyrTimePoint::zoneHours, time | VYR_POINT_DIFFERENCE, 15, 0},
        {&VyrTimePoint::zoneMinutes, time | VYR_POINT_DIFFERENCE, 15 * 60 + 59, 0},
    };
    for (const auto& [field, flags, most, least] : ranges) {
        // Tests both sides of both bounds. Where the least is 0, the -1 becomes 65535 in the
        // 16-bit field, which is above the highest value and so still has to be refused.
        for (const int number : {least - 1, least, most, most + 1}) {
            VyrTimePoint one = point(flags);
            one.*field = static_cast<std::uint16_t>(number);
            // Compares two truths, so it fails both when a good number is refused and when a bad
            // one is written.
            EXPECT_EQ(write(one) == "code 12", number < least || number > most)
                << std::hex << flags << std::dec << " " << number;
        }
    }

    VyrTimePoint shifted = point(time | VYR_POINT_DIFFERENCE);
    // Minutes above 59 carry over into the hours: 90 with zero hours is written +01:30, although
    // VYR_ZONE_MINUTES is not set here. That is why the bound in the table is 15 * 60 + 59 = 959.
    shifted.zoneMinutes = 90;
    EXPECT_EQ(write(shifted), "00:00:00+01:30");
}

TEST_F(IsoConversions, WritesNoDurationThatATextCannotHold)
{
    const auto write = [&](const VyrDuration& duration) {
        return textOf([&](char** text) { return vyrDurationIntervalToString(&world, &duration, text); });
    };
    VyrDuration duration{};
    // A duration without any part has no text, and a fraction alone, tried next, has no part to
    // belong to.
    EXPECT_EQ(write(duration), "code 12");
    duration.flags = VYR_DURATION_FRACTION;
    EXPECT_EQ(write(duration), "code 12");
    duration.flags = VYR_DURATION_WEEKS | VYR_DURATION_DAYS;
    EXPECT_EQ(write(duration), "code 12");

    // The fraction belongs to the smallest part present, here the hours, so the days are written
    // without one.
    duration.flags = VYR_DURATION_DAYS | VYR_DURATION_HOURS | VYR_DURATION_FRACTION;
    duration.fraction = 25;
    // The count must be large enough for the number: 25 needs two digits, and with three it gets a
    // leading zero, .025. The largest count is refused too, as its text would need billions of
    // characters.
    for (const auto& [digits, text] :
         {std::pair{0u, "code 12"}, {1u, "code 12"}, {2u, "P0DT0.25H"}, {3u, "P0DT0.025H"}, {4294967295u, "code 12"}}) {
        duration.fractionDigits = digits;
        EXPECT_EQ(write(duration), text);
    }
    duration.fraction = 0;
    // A zero fraction needs at least one digit as well, because a decimal point with nothing after
    // it cannot be read back.
    duration.fractionDigits = 0;
    EXPECT_EQ(write(duration), "code 12");
}

TEST_F(IsoConversions, ANumberOfRecurrencesBelowOneMeansNoLimit)
{
    VyrDuration day{};
    day.flags = VYR_DURATION_DAYS;
    // The count is then left out after the R instead of being written, since R0 would be refused
    // on reading.
    for (const std::int32_t count : {-2147483647, -1, 0}) {
        EXPECT_EQ(textOf([&](char** text) { return vyrDurationRecIntervalToString(&world, &day, count, text); }), "R/P0D");
    }
}

TEST_F(IsoConversions, TextsOfAnyLengthGoToTheCallerOrIntoABlock)
{
    // With 500 zeros in each fraction the text has 1015 characters, so a small buffer of fixed
    // size on the way would not do.
    const std::string text = "12:30." + std::string(500, '0') + "7/12:31." + std::string(500, '0') + "8";
    EXPECT_EQ(rewrite(text.c_str()), text);

    VyrTimePoint point;
    ASSERT_EQ(vyrStringToTimePoint(&world, "2024-02-29", &point), 0);
    // The date takes 10 characters and its terminating zero, so it fits. The call is not told the
    // size: whoever passes a buffer has to make it large enough. The dots make any write visible.
    char room[12] = "...........";
    char* place = room;
    EXPECT_EQ(vyrTimePointToString(&world, &point, &place), 0);
    // A pointer that is not null names the caller's own buffer and must not be replaced by a new
    // block.
    EXPECT_EQ(place, room);
    EXPECT_STREQ(room, "2024-02-29");
    // The year could be written before the month is looked at, so the unchanged buffer shows that
    // nothing is stored for a point that is refused.
    point.month = 13;
    EXPECT_EQ(vyrTimePointToString(&world, &point, &place), 12);
    EXPECT_STREQ(room, "2024-02-29");
}

TEST_F(IsoConversions, AnswersWrongUseAndMissingMemoryWithTwelve)
{
    VyrTimePoint point{};
    VyrDuration duration{};
    std::int32_t count = 0;
    char* text = nullptr;
    // With one flag set and zeros elsewhere, both structures can be written. The refusals before
    // failAllocations() are thus due to the null alone.
    point.flags = VYR_POINT_YEAR;
    duration.flags = VYR_DURATION_DAYS;
    EXPECT_EQ(vyrStringToTimePoint(nullptr, "2024", &point), 12);
    EXPECT_EQ(vyrStringToTimePoint(&world, nullptr, &point), 12);
    EXPECT_EQ(vyrStringToTimePoint(&world, "2024", nullptr), 12);
    EXPECT_EQ(vyrStringToStartPointDurationRecInterval(&world, "R/2024/P1D", &point, &duration, nullptr), 12);
    EXPECT_EQ(vyrStringToStartPointDurationRecInterval(&world, "R/2024/P1D", &point, nullptr, &count), 12);
    EXPECT_EQ(vyrTimePointToString(nullptr, &point, &text), 12);
    EXPECT_EQ(vyrTimePointToString(&world, nullptr, &text), 12);
    EXPECT_EQ(vyrTimePointToString(&world, &point, nullptr), 12);
    EXPECT_EQ(vyrDurationEndPointRecIntervalToString(&world, &duration, nullptr, 1, &text), 12);
    // Must come after the other calls: from here on good arguments fail for want of memory. The
    // null in text asks for a new block, and it has to stay null so that the caller does not take
    // it for a result.
    failAllocations();
    EXPECT_EQ(vyrTimePointToString(&world, &point, &text), 12);
    EXPECT_EQ(text, nullptr);
}

TEST(TimeDigits, AreWrittenWithOrWithoutALimit)
{
    // Eleven dots leave one beyond the longest number of ten digits. Those that remain show that
    // no terminating zero is written; the caller has to add it at the returned end.
    char out[] = "...........";
    // Writes exactly as many digits as asked: 12345 in three keeps the last ones, 345, and 7 in
    // four is filled up to 0007.
    EXPECT_EQ(_vyrUintToStrLimited(out, 3, 12345), out + 3);
    EXPECT_STREQ(out, "345........");
    EXPECT_EQ(_vyrUintToStrLimited(out, 4, 7), out + 4);
    EXPECT_STREQ(out, "0007.......");
    EXPECT_EQ(_vyrUintToStrLimited(out, 0, 7), out);
    // Here the count is only a minimum, so all ten digits are written although two were asked for.
    // The buffer must have room for ten.
    EXPECT_EQ(_vyrUintToStrUnlimited(out, 2, 4294967295), out + 10);
    EXPECT_STREQ(out, "4294967295.");
    EXPECT_EQ(_vyrUintToStrUnlimited(out, 3, 5), out + 3);
    // Only the first three characters are new; the rest is left from the call before.
    EXPECT_STREQ(out, "0054967295.");
    EXPECT_EQ(_vyrUintToStrUnlimited(out, 1, 0), out + 1);
    // Zero has no digits of its own, so with a minimum of 0 nothing is written; a caller who wants
    // "0" has to ask for one digit.
    EXPECT_EQ(_vyrUintToStrUnlimited(out, 0, 0), out);
}

} // namespace
} // namespace vyr::test

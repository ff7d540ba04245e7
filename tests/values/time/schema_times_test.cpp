/*
 * Takes XML Schema dates, times and durations through the C functions in both directions, from
 * integers to text and from text to integers. The fixture's helpers turn each outcome into one
 * string, either the result or "code n", so that a single comparison covers the return code and
 * all outputs. Writers go through textOf of the base class, which also frees the text, and readers
 * go through numbersOf. The limits of writers and readers differ in places, so each direction has
 * expectations of its own.
 */
#include <gtest/gtest.h>

#include <array>
#include <string>
#include <string_view>

#include "tests/values/time/time_world.hpp"

namespace vyr::test {
namespace {

// Two special values of the zone argument, which otherwise counts minutes: z is written as Z and
// none as nothing at all, while 0 is written as +00:00.
constexpr std::int32_t z = VYR_XSD_UTC;
constexpr std::int32_t none = VYR_XSD_NO_ZONE;

// Puts blanks between the numbers but not before the first, so 2024, 2 and 29 give "2024 2 29".
template <std::size_t count>
std::string join(const std::array<std::int32_t, count>& numbers)
{
    std::string text;
    for (const std::int32_t number : numbers) text += (text.empty() ? "" : " ") + std::to_string(number);
    return text;
}

// The numbers that a reader gives, or its code.
template <std::size_t count, class Read>
std::string numbersOf(Read&& read)
{
    // The count cannot be deduced from the reader, so each caller names it. On a code other than 0
    // the numbers are dropped, whatever the reader has stored by then.
    std::array<std::int32_t, count> numbers{};
    const int code = read(numbers);
    return code ? "code " + std::to_string(code) : join(numbers);
}

// Each helper has two overloads: called with numbers it writes a text, called with a C string it
// reads one.
class SchemaTimes : public TimeTest
{
protected:
    std::string date(std::int32_t year, std::int32_t month, std::int32_t day, std::int32_t zone)
    {
        return textOf([&](char** text) { return vyrIntsToDate(&world, year, month, day, zone, text); });
    }
    std::string date(const char* text)
    {
        return numbersOf<4>([&](auto& n) { return vyrDateToInts(&world, text, &n[0], &n[1], &n[2], &n[3]); });
    }

    std::string time(std::int32_t hours, std::int32_t minutes, std::int32_t seconds, std::string_view fraction,
                     std::int32_t zone)
    {
        // The fraction goes in as pointer and length without its stop, so it may have any length
        // and needs no terminator.
        return textOf([&](char** text) {
            return vyrIntsToTime(&world, hours, minutes, seconds, fraction.data(), static_cast<std::uint32_t>(fraction.size()),
                                 zone, text);
        });
    }
    std::string time(const char* text)
    {
        // Starts as something other than null, so a reader that finds no fraction has to clear it,
        // or the result would show one.
        const char* fraction = "?";
        std::uint32_t length = 7;
        const std::string numbers =
            numbersOf<4>([&](auto& n) { return vyrTimeToInts(&world, text, &n[0], &n[1], &n[2], &fraction, &length, &n[3]); });
        // The fraction comes last, behind the zone: 10:00:00.050-01:30 gives "10 0 0 -90 .050".
        // Its zeros show that it is handed over as text and not as a number.
        return fraction && !numbers.starts_with("code") ? numbers + " ." + std::string{fraction, length} : numbers;
    }

    // Without a fraction the default view passes a null pointer with length 0, which the writer
    // has to accept.
    std::string duration(bool negative, const std::array<std::int32_t, 6>& n, std::string_view fraction = {})
    {
        return textOf([&](char** text) {
            return vyrIntsToDuration(&world, negative, n[0], n[1], n[2], n[3], n[4], n[5], fraction.data(),
                                     static_cast<std::uint32_t>(fraction.size()), text);
        });
    }
    std::string duration(const char* text)
    {
        // Starts as true, so a reader that does not store the sign would give a minus to a
        // positive duration.
        std::uint8_t negative = 7;
        const char* fraction = "?";
        std::uint32_t length = 7;
        const std::string numbers = numbersOf<6>([&](auto& n) {
            return vyrDurationToInts(&world, text, &negative, &n[0], &n[1], &n[2], &n[3], &n[4], &n[5], &fraction, &length);
        });
        if (numbers.starts_with("code")) return numbers;
        return (negative ? "-" : "") + numbers + (fraction ? " ." + std::string{fraction, length} : "");
    }
};

TEST_F(SchemaTimes, Dates)
{
    EXPECT_EQ(date(2024, 2, 29, none), "2024-02-29");
    EXPECT_EQ(date(-44, 3, 15, z), "-0044-03-15Z");
    EXPECT_EQ(date(12345, 1, 31, 840), "12345-01-31+14:00");
    EXPECT_EQ(date(INT32_MIN, 12, 31, -840), "-2147483648-12-31-14:00");
    // The first element settles the type, an array of three integers, to which the braces behind
    // it are converted. Year 0 is refused, as are months outside 1 to 12 and days outside 1 to 31.
    for (const auto& [year, month, day] : {std::array{0, 1, 1}, {2024, 0, 1}, {2024, 13, 1}, {2024, 1, 0}, {2024, 1, 32}}) {
        EXPECT_EQ(date(year, month, day, none), "code 12") << year << "-" << month << "-" << day;
    }

    // The day is held to 1 to 31 whatever the month, so the 30th of February passes.
    EXPECT_EQ(date("2024-02-30Z"), "2024 2 30 " + std::to_string(z));
    EXPECT_EQ(date("-2147483648-12-31"), "-2147483648 12 31 " + std::to_string(none));
    EXPECT_EQ(date("12345-01-31-05:30"), "12345 1 31 -330");
    // Years have at least four digits, and months and days have two. 2147483648 is one more than
    // 32 bits with a sign can hold, and 4294967297 would become 1 if its upper bits were cut off.
    for (const char* text : {"", "-", "0000-01-01", "202-01-01", "+2024-01-01", "2147483648-01-01", "4294967297-01-01", "2024",
                             "2024-01", "2024-1-01", "2024-001-01", "2024-00-01", "2024-13-01", "2024-01-00", "2024-01-32",
                             "2024-01-011", "2024/01/01", "2024-01-01T"}) {
        EXPECT_EQ(date(text), "code 12") << text;
    }
}

TEST_F(SchemaTimes, Zones)
{
    // Offsets are minutes up to 14 hours either way: -05:30 is -(5 * 60 + 30) = -330, and 14:00 is
    // 840. Each row is written and read back.
    const struct
    {
        std::int32_t zone;
        const char* text;
    } zones[] = {{none, ""}, {z, "Z"}, {0, "+00:00"}, {-330, "-05:30"}, {61, "+01:01"}, {840, "+14:00"}, {-840, "-14:00"}};
    for (const auto& [zone, text] : zones) {
        EXPECT_EQ(date(2024, 1, 1, zone), std::string{"2024-01-01"} + text);
        EXPECT_EQ(date(("2024-01-01" + std::string{text}).c_str()), "2024 1 1 " + std::to_string(zone));
    }
    for (const std::int32_t zone : {841, -841, INT32_MIN}) EXPECT_EQ(date(2024, 1, 1, zone), "code 12") << zone;
    for (const char* text :
         {"z", "+", "+1:00", "+01", "+01:", "+01:0", "+01:000", "+0100", "+14:01", "-14:01", "+15:00", " Z"}) {
        EXPECT_EQ(date(("2024-01-01" + std::string{text}).c_str()), "code 12") << text;
    }
    // Text behind a complete zone is ignored, whereas without a zone a trailing character such as
    // the T of 2024-01-01T is an error.
    EXPECT_EQ(date("2024-01-01Z and more"), date("2024-01-01Z")) << "nobody looks behind the zone";
}

TEST_F(SchemaTimes, PartsOfDates)
{
    // The writers differ in how many numbers they take, but all have the world first and the place
    // for the text last.
    const auto text = [&](auto convert, auto... numbers) {
        return textOf([&](char** to) { return convert(&world, numbers..., to); });
    };
    EXPECT_EQ(text(vyrIntsToGYearMonth, 2024, 12, z), "2024-12Z");
    EXPECT_EQ(text(vyrIntsToGYearMonth, 2024, 13, z), "code 12");
    EXPECT_EQ(text(vyrIntsToGYear, -1, 60), "-0001+01:00");
    EXPECT_EQ(text(vyrIntsToGYear, 0, z), "code 12");
    EXPECT_EQ(text(vyrIntsToGMonthDay, 2, 31, none), "--02-31");
    EXPECT_EQ(text(vyrIntsToGMonthDay, 2, 32, none), "code 12");
    EXPECT_EQ(text(vyrIntsToGMonth, 2, z), "--02Z");
    EXPECT_EQ(text(vyrIntsToGMonth, 0, z), "code 12");
    EXPECT_EQ(text(vyrIntsToGDay, 9, -60), "---09-01:00");
    EXPECT_EQ(text(vyrIntsToGDay, 0, z), "code 12");

    // Named after the number of outputs, the zone included: two for a single part of a date, three
    // for a pair.
    const auto two = [&](auto convert, const char* from) {
        return numbersOf<2>([&](auto& n) { return convert(&world, from, &n[0], &n[1]); });
    };
    const auto three = [&](auto convert, const char* from) {
        return numbersOf<3>([&](auto& n) { return convert(&world, from, &n[0], &n[1], &n[2]); });
    };
    EXPECT_EQ(three(vyrGYearMonthToInts, "2024-12+01:00"), "2024 12 60");
    EXPECT_EQ(three(vyrGYearMonthToInts, "2024-13"), "code 12");
    EXPECT_EQ(two(vyrGYearToInts, "-0001+01:00"), "-1 60");
    // The number of digits and of leading hyphens is part of the format: a year of three digits
    // fails, as does a month and day behind one hyphen or a day behind two.
    EXPECT_EQ(two(vyrGYearToInts, "202"), "code 12");
    EXPECT_EQ(three(vyrGMonthDayToInts, "--02-31+01:00"), "2 31 60");
    EXPECT_EQ(three(vyrGMonthDayToInts, "-02-31"), "code 12");
    EXPECT_EQ(two(vyrGMonthToInts, "--02-01:00"), "2 -60");
    EXPECT_EQ(two(vyrGMonthToInts, "--00"), "code 12");
    EXPECT_EQ(two(vyrGDayToInts, "---09-01:00"), "9 -60");
    EXPECT_EQ(two(vyrGDayToInts, "--09"), "code 12");
}

TEST_F(SchemaTimes, TimesOfDay)
{
    EXPECT_EQ(time(10, 30, 0, "", none), "10:30:00");
    EXPECT_EQ(time(23, 59, 60, "050", z), "23:59:60.050Z");
    // Hour 24 is accepted with zero minutes and seconds and no fraction. Even a fraction of "0" is
    // refused further down.
    EXPECT_EQ(time(24, 0, 0, "", 90), "24:00:00+01:30");
    EXPECT_EQ(time(1, 2, 3, std::string(500, '7'), z), "01:02:03." + std::string(500, '7') + "Z");
    // Second 60 is allowed, as 23:59:60 above shows, and 61 is not.
    for (const auto& [hours, minutes, seconds] :
         {std::array{24, 0, 1}, {24, 1, 0}, {25, 0, 0}, {-1, 0, 0}, {0, 60, 0}, {0, 0, 61}, {0, -1, 0}}) {
        EXPECT_EQ(time(hours, minutes, seconds, "", none), "code 12") << hours << ":" << minutes << ":" << seconds;
    }
    EXPECT_EQ(time(24, 0, 0, "0", none), "code 12");
    EXPECT_EQ(time(1, 2, 3, "5Z", none), "code 12");

    // Unlike the writer, the reader checks the digits and not the ranges of a time, so hour 25
    // comes through.
    EXPECT_EQ(time("25:61:61"), "25 61 61 " + std::to_string(none));
    EXPECT_EQ(time("10:00:00.050-01:30"), "10 0 0 -90 .050");
    // A stop without digits counts as no fraction here, while a duration such as PT1.S is refused.
    EXPECT_EQ(time("10:00:00.Z"), "10 0 0 " + std::to_string(z));
    for (const char* text : {"", "10", "10:00", "10:00:0", "10:00:000", "1:00:00", "10:00:00.5x", "10-00-00"}) {
        EXPECT_EQ(time(text), "code 12") << text;
    }
}

TEST_F(SchemaTimes, DateAndTime)
{
    const auto write = [&](std::int32_t month, std::int32_t hours) {
        return textOf(
            [&](char** text) { return vyrIntsToDateTime(&world, 2024, month, 29, hours, 30, 15, "25", 2, -330, text); });
    };
    EXPECT_EQ(write(2, 10), "2024-02-29T10:30:15.25-05:30");
    EXPECT_EQ(write(13, 10), "code 12");
    // Hour 24 fails because the minutes are fixed at 30.
    EXPECT_EQ(write(2, 24), "code 12");

    // Kept outside the lambda since the expectations below look at the pointer and length
    // themselves.
    const char* fraction = nullptr;
    std::uint32_t length = 0;
    const auto read = [&](const char* text) {
        return numbersOf<7>([&](auto& n) {
            return vyrDateTimeToInts(&world, text, &n[0], &n[1], &n[2], &n[3], &n[4], &n[5], &fraction, &length, &n[6]);
        });
    };
    const char* const text = "2024-02-29T10:30:15.25-05:30";
    EXPECT_EQ(read(text), "2024 2 29 10 30 15 -330");
    // The fraction points into the caller's text instead of a copy, so it lasts as long as that
    // text. The date, T, time and stop before it take 10 + 1 + 8 + 1 = 20 characters.
    EXPECT_EQ(fraction, text + 20);
    EXPECT_EQ(length, 2u);
    EXPECT_EQ(read("2024-02-29T10:30:15"), "2024 2 29 10 30 15 " + std::to_string(none));
    // The read before this one had left a fraction, so both outputs have to be cleared when there
    // is none.
    EXPECT_TRUE(!fraction && length == 0);
    EXPECT_EQ(read("2024-02-29Z"), "code 12");
    EXPECT_EQ(read("2024-02-29 10:30:15"), "code 12");
}

TEST_F(SchemaTimes, Durations)
{
    const struct
    {
        bool negative;
        std::array<std::int32_t, 6> numbers;
        std::string_view fraction;
        const char* text;
    } cases[] = {
        {false, {1, 2, 3, 4, 5, 6}, "", "P1Y2M3DT4H5M6S"},
        {true, {1, 0, 0, 2, 0, 0}, "", "-P1YT2H"},
        {false, {0, 0, 0, 0, 0, 0}, "5", "PT0.5S"},
        {false, {0, 0, 0, 0, 0, 1}, "25", "PT1.25S"},
        {false, {0, 0, 0, 0, 0, 0}, "", "PT0S"},
        {false, {2147483647, 0, 0, 0, 0, 0}, "", "P2147483647Y"},
        {false, {0, 7, 0, 0, 0, 0}, "", "P7M"},
        {false, {0, 0, 0, 0, 7, 0}, "", "PT7M"},
    };
    // Each row is written from its numbers and then read back. Zero parts are left out of the
    // text, except that seconds stay when there is a fraction or when nothing else is left.
    for (const auto& [negative, numbers, fraction, text] : cases) {
        EXPECT_EQ(duration(negative, numbers, fraction), text);
        const std::string digits = fraction.empty() ? "" : " ." + std::string{fraction};
        EXPECT_EQ(duration(text), (negative ? "-" : "") + join(numbers) + digits) << text;
    }
    // A duration of zero loses its minus sign.
    EXPECT_EQ(duration(true, {}), "PT0S");
    EXPECT_EQ(duration(false, {}, "x"), "code 12");

    // The reader returns what it has when nothing more fits: the 5 is dropped as no known letter
    // follows, and the years behind the days are not reached. A bare P or PX is an error all the
    // same.
    EXPECT_EQ(duration("P5X"), "0 0 0 0 0 0");
    EXPECT_EQ(duration("P1D2Y"), "0 0 1 0 0 0") << "reading stops where nothing fits";
    EXPECT_EQ(duration("PT"), "0 0 0 0 0 0");
    EXPECT_EQ(duration("PT1.5"), "0 0 0 0 0 1 .5");
    for (const char* text : {"", "-", "1Y", "P", "P-1Y", "PX", "+P1Y", "PT1.S", "P2147483648Y", "PT4294967297S"}) {
        EXPECT_EQ(duration(text), "code 12") << text;
    }
}

TEST_F(SchemaTimes, AnswerWrongUseAndMissingMemoryWithTwelve)
{
    std::int32_t n = 0;
    char* text = nullptr;
    EXPECT_EQ(vyrIntsToGYear(nullptr, 2024, z, &text), 12);
    EXPECT_EQ(vyrIntsToGYear(&world, 2024, z, nullptr), 12);
    // A null fraction goes with length 0 only.
    EXPECT_EQ(vyrIntsToTime(&world, 1, 2, 3, nullptr, 2, z, &text), 12);
    EXPECT_EQ(vyrGYearToInts(nullptr, "2024", &n, &n), 12);
    EXPECT_EQ(vyrGYearToInts(&world, nullptr, &n, &n), 12);
    EXPECT_EQ(vyrGYearToInts(&world, "2024", &n, nullptr), 12);

    // With a text that is not null the writer uses the caller's room and leaves the pointer alone.
    // Seven characters are compared to show that one terminator follows 2024Z and that the dot
    // behind it is untouched.
    char room[] = "............";
    text = room;
    EXPECT_EQ(vyrIntsToGYear(&world, 2024, z, &text), 0);
    EXPECT_EQ(text, room);
    EXPECT_EQ((std::string_view{room, 7}), (std::string_view{"2024Z\0.", 7}));
    // Comes last, because the fixture has no way to let allocations succeed again.
    failAllocations();
    EXPECT_EQ(date(2024, 1, 1, none), "code 12");
}

} // namespace
} // namespace vyr::test

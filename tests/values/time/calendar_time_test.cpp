/*
 * Converts between seconds since 1970 and the two ASN.1 time types, GeneralizedTime with full
 * years and UTCTime with two digits, each as text and as structure. The fixture's helpers take the
 * conversion as a function pointer, run it in the fixture's world and fold its return code into
 * the result, so a table can list times and failures side by side. Tests go both ways, then to the
 * edges of the range, and finally to wrong arguments and failed allocations.
 */
#include <gtest/gtest.h>

#include <string>

#include "tests/values/time/time_world.hpp"

namespace vyr::test {
namespace {

constexpr std::int64_t newYear2024 = 1704067200; // 2024-01-01T00:00:00Z
// Although times are passed in 64 bits, this greatest signed 32-bit number is the last one
// accepted, and 0 is the first.
constexpr std::int64_t last = 2147483647;        // 2038-01-19T03:14:07Z

class CalendarTime : public TimeTest
{
protected:
    // The seconds, or minus the code.
    template <class From>
    std::int64_t seconds(int (*convert)(VyrGlobal*, const From*, std::int64_t*), const From* from)
    {
        // A marker that no valid time can equal, as times are not negative. If it is still there
        // after a failure, the conversion left its output alone. For the same reason a negated
        // code cannot be mistaken for a time.
        std::int64_t time = -1000;
        const int code = convert(&world, from, &time);
        EXPECT_TRUE(code == 0 || time == -1000);
        return code ? -code : time;
    }

    std::string text(int (*convert)(VyrGlobal*, std::int64_t, std::int32_t, char**), std::int64_t time, std::int32_t offset)
    {
        char* result = nullptr;
        const int code = convert(&world, time, offset, &result);
        // The characters are copied into shown before the result is released. A failure must leave
        // the pointer null.
        const std::string shown = code ? "code " + std::to_string(code) : result;
        EXPECT_EQ(code == 0, result != nullptr);
        vyrFreeMemory(&world, result);
        return shown;
    }

    VyrTimeStruct structure(int (*convert)(VyrGlobal*, std::int64_t, std::int32_t, VyrTimeStruct**), std::int64_t time,
                            std::int32_t offset)
    {
        VyrTimeStruct result{};
        // With a pointer to an existing structure the conversion fills that one and must not
        // replace it; only a null pointer makes it allocate.
        VyrTimeStruct* place = &result;
        EXPECT_EQ(convert(&world, time, offset, &place), 0);
        EXPECT_EQ(place, &result);
        return result;
    }
};

TEST_F(CalendarTime, TextsBothWays)
{
    const struct
    {
        std::int64_t time;
        std::int32_t offset;
        const char* generalized;
        const char* utc;
    } cases[] = {
        {0, 0, "197001010000Z", "7001010000Z"},
        {0, -60, "196912312300-0100", "6912312300-0100"},
        {newYear2024, 0, "202401010000Z", "2401010000Z"},
        {newYear2024 + 1, 1, "20240101000101+0001", "240101000101+0001"},
        {newYear2024 - 1, 1439, "20240101235859+2359", "240101235859+2359"},
        {newYear2024 + 60 * 86400, 0, "202403010000Z", "2403010000Z"}, // 2024 has a 29 February
        {951782400, 0, "200002290000Z", "0002290000Z"},
        {last, 0, "20380119031407Z", "380119031407Z"},
    };
    for (const std::uint32_t rules : {VYR_BER, VYR_DER}) {
        world.encRules = rules; // make no difference here
        for (const auto& [time, offset, generalized, utc] : cases) {
            EXPECT_EQ(text(vyrCalTimeToGenTimeString, time, offset), generalized);
            EXPECT_EQ(text(vyrCalTimeToUTCTimeString, time, offset), utc);
            // Such a text can be written but not read back, because a local year before 1970 is
            // refused even if the moment itself is in range.
            if (offset < 0) continue; // 1969
            EXPECT_EQ(seconds(vyrGenTimeStringToCalTime, generalized), time) << generalized;
            EXPECT_EQ(seconds(vyrUTCTimeStringToCalTime, utc), time) << utc;
        }
    }
}

TEST_F(CalendarTime, StructuresBothWays)
{
    for (const std::int64_t time : {std::int64_t{0}, newYear2024 + 59, last}) {
        // 1439 minutes is the largest offset, one less than a day. Added to the last time it moves
        // the local date to the next day, yet the way back must give the same second.
        for (const std::int32_t offset : {0, 1, 90, 1439}) {
            const VyrTimeStruct generalized = structure(vyrCalTimeToGenTimeStruct, time, offset);
            EXPECT_EQ(seconds(vyrGenTimeStructToCalTime, &generalized), time) << offset;
            const VyrTimeStruct utc = structure(vyrCalTimeToUTCTimeStruct, time, offset);
            EXPECT_EQ(seconds(vyrUTCTimeStructToCalTime, &utc), time) << offset;
            EXPECT_EQ(utc.year, generalized.year % 100);
            EXPECT_EQ(utc.utc, offset == 0);
        }
    }
    // 7384 seconds are 02:03:04, and 90 minutes less make 00:33:04 on the same day.
    const VyrTimeStruct time = structure(vyrCalTimeToGenTimeStruct, newYear2024 + 86400 + 7384, -90);
    EXPECT_EQ(time.year, 2024);
    EXPECT_EQ(time.month, 1);
    EXPECT_EQ(time.day, 2);
    EXPECT_EQ(time.hour, 0);
    EXPECT_EQ(time.minute, 33);
    EXPECT_EQ(time.second, 4);
    EXPECT_EQ(time.mindiff, -90);
}

TEST_F(CalendarTime, TextsOutsideOfItsRange)
{
    const struct
    {
        const char* text;
        std::int64_t seconds;
    } cases[] = {
        {"19700101000000+0100", -12},
        {"19700101010000+0100", 0},
        {"19691231230000-0100", -12}, // 1970 elsewhere, but the year counts
        {"20380119031407", last},
        {"20380119031408", -12},
        {"20380119041407+01", last},
        {"20240230000000Z", -12},
        {"20230229000000Z", -12},
        {"99991231235959Z", -12},
        {"2024", -12},
    };
    for (const auto& [text, time] : cases) EXPECT_EQ(seconds(vyrGenTimeStringToCalTime, text), time) << text;
    // Two-digit years from 50 on belong to the 1900s and those below to the 2000s, so both sides
    // of the split fall outside 1970 to 2038.
    EXPECT_EQ(seconds(vyrUTCTimeStringToCalTime, "500101000000Z"), -12) << "1950";
    EXPECT_EQ(seconds(vyrUTCTimeStringToCalTime, "490101000000Z"), -12) << "2049";
    // UTCTime needs a Z or an offset, unlike GeneralizedTime above.
    EXPECT_EQ(seconds(vyrUTCTimeStringToCalTime, "240101000000"), -12);
}

TEST_F(CalendarTime, StructuresOutsideOfItsRange)
{
    const auto generalized = [&](const VyrTimeStruct& time) { return seconds(vyrGenTimeStructToCalTime, &time); };
    const auto utc = [&](const VyrTimeStruct& time) { return seconds(vyrUTCTimeStructToCalTime, &time); };
    const auto date = [](int year, int month, int day, int offset = 0) {
        VyrTimeStruct time{};
        time.year = static_cast<std::int16_t>(year);
        time.month = static_cast<std::int16_t>(month);
        time.day = static_cast<std::int16_t>(day);
        time.mindiff = static_cast<std::int16_t>(offset);
        return time;
    };
    EXPECT_EQ(generalized(date(2024, 1, 1)), newYear2024);
    // Midnight at an offset of +23:59 is 1439 minutes earlier in UTC.
    EXPECT_EQ(generalized(date(2024, 1, 1, 1439)), newYear2024 - 1439 * 60);
    // Fields are checked against the calendar, not carried over: 31 April does not become 1 May.
    // An offset of a whole day is refused in either direction.
    for (const VyrTimeStruct& wrong :
         {date(-1, 1, 1), date(1969, 12, 31), date(32767, 1, 1), date(2024, 0, 1), date(2024, 13, 1), date(2024, 4, 31),
          date(2024, 1, 0), date(2024, 1, 1, 1440), date(2024, 1, 1, -1440)}) {
        EXPECT_EQ(generalized(wrong), -12) << wrong.year << "-" << wrong.month << "-" << wrong.day;
    }
    EXPECT_EQ(utc(date(24, 1, 1)), newYear2024);
    // -1, 100 and 2024 are no two-digit years; 49 and 50 are, but mean 2049 and 1950.
    for (const int year : {-1, 49, 50, 100, 2024}) EXPECT_EQ(utc(date(year, 1, 1)), -12) << year;

    // An offset of 5000 would be refused by itself, so success shows that it is not looked at once
    // utc is set.
    VyrTimeStruct late = date(2024, 1, 1, 5000);
    late.utc = 1;
    EXPECT_EQ(generalized(late), newYear2024) << "a time in UTC has no offset";
    late.hour = 24;
    EXPECT_EQ(generalized(late), -12);
}

TEST_F(CalendarTime, AnswersWrongUseAndMissingMemoryWithACode)
{
    VyrTimeStruct time{};
    std::int64_t seconds = 0;
    // Code 6 answers a null world, input or output pointer.
    EXPECT_EQ(vyrGenTimeStructToCalTime(nullptr, &time, &seconds), 6);
    EXPECT_EQ(vyrGenTimeStructToCalTime(&world, nullptr, &seconds), 6);
    EXPECT_EQ(vyrGenTimeStringToCalTime(&world, "2024", nullptr), 6);
    EXPECT_EQ(vyrUTCTimeStringToCalTime(&world, nullptr, &seconds), 6);
    EXPECT_EQ(vyrCalTimeToGenTimeString(&world, 0, 0, nullptr), 6);
    char* text = nullptr;
    EXPECT_EQ(vyrCalTimeToGenTimeString(nullptr, 0, 0, &text), 6);
    // Code 12 answers a time or an offset out of range, here when writing; reading gives the same
    // code for texts and structures.
    for (const auto& [when, offset] : {std::pair{std::int64_t{-1}, 0}, {last + 1, 0}, {INT64_MAX, 0}, {0, 1440}, {0, -1440}}) {
        EXPECT_EQ(vyrCalTimeToGenTimeString(&world, when, offset, &text), 12);
        EXPECT_EQ(vyrCalTimeToUTCTimeString(&world, when, offset, &text), 12);
    }

    // Starting from null, the conversion allocates the structure, and the caller has to free it.
    VyrTimeStruct* place = nullptr;
    EXPECT_EQ(vyrCalTimeToUTCTimeStruct(&world, newYear2024, 0, &place), 0);
    ASSERT_NE(place, nullptr);
    EXPECT_EQ(place->year, 24);
    vyrFreeMemory(&world, place);
    // Reset so that the last check can tell that a failed allocation, code 8, leaves the pointer
    // null. text has been null throughout, since none of the calls above that received it
    // succeeded.
    place = nullptr;
    failAllocations();
    EXPECT_EQ(vyrCalTimeToUTCTimeStruct(&world, 0, 0, &place), 8);
    EXPECT_EQ(vyrCalTimeToUTCTimeString(&world, 0, 0, &text), 8);
    EXPECT_TRUE(!place && !text);
}

} // namespace
} // namespace vyr::test

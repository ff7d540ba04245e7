/*
 * Checks the two steps beneath the time conversions: judging a text and taking it apart.
 * checkTimeText() applies the encoding rules and the ranges and reports faults as messages, which
 * a listening world collects. takeTime() is given no rules, fills a structure and moves the view
 * past what it used, letting even a month of 99 through. Small helpers turn either outcome into a
 * value that a table row can hold.
 */
#include "values/time/clock_time.hpp"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "tests/support/listening_world.hpp"

namespace vyr::test {
namespace {

constexpr TimeType gen = TimeType::generalized;
constexpr TimeType utc = TimeType::utc;

using Messages = std::vector<Message>;

Messages faultsOf(std::string_view text, TimeType type, std::uint32_t rules, std::uint32_t compatibility = 0)
{
    // A new world for each call keeps the messages of one text from mixing with those of another.
    // The rules and the compatibility flags have to be set before the check reads them.
    ListeningWorld world;
    world.encRules = rules;
    world.compatFlags = compatibility;
    checkTimeText(world, text, type);
    return world.heard;
}

// For cases with one fault. The code that a call would end with depends on the first message.
Message faultOf(std::string_view text, TimeType type, std::uint32_t rules)
{
    const Messages messages = faultsOf(text, type, rules);
    // An empty Message stands for "no fault" and equals none in the table below.
    return messages.empty() ? Message{} : messages[0];
}

TEST(ClockTime, ATextIsCheckedByItsTypeAndTheRules)
{
    // notTime is for a text that does not have the shape of a time, notUtc for a shape that DER
    // and CER do not allow. Both carry 0, while a number out of range is reported with the number
    // itself, such as 13 for a month.
    constexpr Message none{}, notTime{Row::timeOutOfRange, 0}, notUtc{Row::timeNotUtc, 0};
    const struct
    {
        // The characters ':' and '/' are the neighbours of the digits in ASCII, and \xB0 is '0'
        // with the top bit set, negative where char is signed. A careless test for digits would
        // let them pass.
        const char* text;
        TimeType type;
        Message ber;
        // Where a text breaks both the strict form and a range, the form is reported first:
        // 2402291030Z read as a GeneralizedTime has month 29, yet DER answers notUtc because the
        // seconds are missing.
        Message der;
    } cases[] = {
        {"20240229103000Z", gen, none, none},
        {"20240229103000.5Z", gen, none, none},
        {"20240229103000.000000000000000000005Z", gen, none, none},
        {"20240229103000.50Z", gen, none, notUtc},
        {"20240229103000.0Z", gen, none, notUtc},
        {"20240229103000,5Z", gen, none, notUtc},
        {"20240229103000.Z", gen, notTime, notUtc},
        {"20240229103000z", gen, none, notUtc},
        {"20240229103000", gen, none, notUtc},
        {"20240229103000+01", gen, none, notUtc},
        {"20240229103000-2359", gen, none, notUtc},
        {"202402291030Z", gen, none, notUtc},
        {"2024022910Z", gen, none, notUtc},
        {"20240231103000Z", gen, none, none},
        {"20240229Z", gen, notTime, notTime},
        {"2024", gen, notTime, notTime},
        {"", gen, notTime, notTime},
        {"2402291030Z", gen, {Row::monthOutOfRange, 29}, notUtc}, // the year 2402
        {"20240229103000Zx", gen, notTime, notTime},
        {"20240229103000x", gen, notTime, notTime},
        {"2024022910300Z", gen, notTime, notUtc},
        {"2024022910300:Z", gen, notTime, notUtc},
        {"2024022910300/Z", gen, notTime, notUtc},
        {"2024/229103000Z", gen, notTime, notTime},
        {"2024022910300\xB0Z", gen, notTime, notUtc},
        {"20240229103000+", gen, notTime, notTime},
        {"20240229103000+1", gen, notTime, notTime},
        {"20240229103000+24", gen, notTime, notTime},
        {"20240229103000+0160", gen, notTime, notTime},
        {"20240229103000+010", gen, notTime, notTime},
        {"20240029103000Z", gen, {Row::monthOutOfRange, 0}, {Row::monthOutOfRange, 0}},
        {"20241329103000Z", gen, {Row::monthOutOfRange, 13}, {Row::monthOutOfRange, 13}},
        {"20240200103000Z", gen, {Row::dayOutOfRange, 0}, {Row::dayOutOfRange, 0}},
        {"20240232103000Z", gen, {Row::dayOutOfRange, 32}, {Row::dayOutOfRange, 32}},
        {"20240229243000Z", gen, {Row::hourOutOfRange, 24}, {Row::hourOutOfRange, 24}},
        {"20240229106000Z", gen, {Row::minuteOutOfRange, 60}, {Row::minuteOutOfRange, 60}},
        {"20240229103060Z", gen, {Row::secondOutOfRange, 60}, {Row::secondOutOfRange, 60}},
        {"240229103000Z", utc, none, none},
        {"2402291030Z", utc, none, notUtc},
        {"240229103000", utc, notTime, notUtc},
        {"240229103000z", utc, none, notUtc},
        {"240229103000+0100", utc, none, notUtc},
        {"240229103000.5Z", utc, notTime, notUtc},
        {"240229Z", utc, notTime, notTime},
        {"241329103000Z", utc, {Row::monthOutOfRange, 13}, {Row::monthOutOfRange, 13}},
    };
    // XER has to agree with BER and CER with DER, so two expected messages cover four sets of
    // rules.
    for (const auto& [text, type, ber, der] : cases) {
        EXPECT_EQ(faultOf(text, type, VYR_BER), ber) << text;
        EXPECT_EQ(faultOf(text, type, VYR_XER), ber) << text;
        EXPECT_EQ(faultOf(text, type, VYR_DER), der) << text;
        EXPECT_EQ(faultOf(text, type, VYR_CER), der) << text;
    }
}

TEST(ClockTime, AnOlderReleaseTookALowerCaseZone)
{
    EXPECT_EQ(faultsOf("20240229103000z", gen, VYR_DER, 0x8000), Messages{});
    EXPECT_EQ(faultsOf("240229103000z", utc, VYR_DER, 0x8000), Messages{});
    // The flag excuses only the lower-case z; a difference from UTC is still refused under DER.
    EXPECT_EQ(faultsOf("240229103000+0100", utc, VYR_DER, 0x8000), (Messages{{Row::timeNotUtc, 0}}));
}

// "2024-2-29 10:30:0 500 Z" and what is left of the text.
std::string taken(std::string_view text, TimeType type)
{
    // Has no initial values, so its members may be read only after takeTime() has returned true.
    VyrTimeStruct time;
    // text is this function's own view and takeTime() shortens it from the front, so afterwards it
    // holds just what was not used.
    if (!takeTime(text, type, time)) return "no time";
    std::string shown = std::to_string(time.year);
    // Holds one character for each of the six fields, put in front of it. The milliseconds get no
    // leading zeros: ".1" in a result is one millisecond, and ".100" is a tenth of a second.
    const char* separator = "-- ::.";
    for (const int field : {time.month, time.day, time.hour, time.minute, time.second, time.millisec}) {
        shown += *separator++ + std::to_string(field);
    }
    // Z and a difference are shown apart, so a row would reveal both being set. A difference of
    // +0000 sets utc and leaves mindiff at 0.
    if (time.utc) shown += "Z";
    if (time.mindiff) shown += " " + std::to_string(time.mindiff);
    return shown + (text.empty() ? "" : " left: ") + std::string{text};
}

TEST(ClockTime, FromTextToStructure)
{
    const struct
    {
        const char* text;
        TimeType type;
        // Fractions of an hour or minute are spread over the smaller fields: .123 h is 442.8 s, so
        // 7 minutes, 22 seconds and 800 ms. The result is rounded to milliseconds, .00001 min
        // being 0.6 ms and giving 1, but never carried into the seconds: .9999 s stays at 999.
        // Characters may be left over after a zone, as in zabc; without a zone they make the text
        // no time. A UTCTime must have a zone and no fraction.
        const char* result;
    } cases[] = {
        {"20240229103015.5Z", gen, "2024-2-29 10:30:15.500Z"},
        {"20240229103015", gen, "2024-2-29 10:30:15.0"},
        {"202402291030", gen, "2024-2-29 10:30:0.0"},
        {"2024022910", gen, "2024-2-29 10:0:0.0"},
        {"20240229", gen, "2024-2-29 0:0:0.0"},
        {"20240229Z", gen, "2024-2-29 0:0:0.0Z"},
        {"2024022910-0130", gen, "2024-2-29 10:0:0.0 -90"},
        {"2024022910+0130", gen, "2024-2-29 10:0:0.0 90"},
        {"2024022910-01", gen, "2024-2-29 10:0:0.0 -60"},
        {"2024022910+0000", gen, "2024-2-29 10:0:0.0Z"}, // without a zone it would be local time
        {"2024022910-00", gen, "2024-2-29 10:0:0.0Z"},
        {"2024022910zabc", gen, "2024-2-29 10:0:0.0Z left: abc"},
        {"2024022910+01305", gen, "2024-2-29 10:0:0.0 90 left: 5"},
        {"20249999999999", gen, "2024-99-99 99:99:99.0"},
        // Fractions: a tenth, the finest that counts, one that is rounded, digits beyond those that count.
        {"20240229103015.1", gen, "2024-2-29 10:30:15.100"},
        {"20240229103015.001", gen, "2024-2-29 10:30:15.1"},
        {"20240229103015.0005", gen, "2024-2-29 10:30:15.1"},
        {"20240229103015.0004999", gen, "2024-2-29 10:30:15.0"},
        {"20240229103015.1299", gen, "2024-2-29 10:30:15.130"},
        {"20240229103015.9999", gen, "2024-2-29 10:30:15.999"},
        {"202402291030.25", gen, "2024-2-29 10:30:15.0"},
        {"202402291030.00001", gen, "2024-2-29 10:30:0.1"},
        {"202402291030.99999999", gen, "2024-2-29 10:30:59.999"},
        {"2024022910,5", gen, "2024-2-29 10:30:0.0"},
        {"2024022910.123", gen, "2024-2-29 10:7:22.800"},
        {"2024022910.99999999", gen, "2024-2-29 10:59:59.999"},
        {"2402291030Z", utc, "24-2-29 10:30:0.0Z"},
        {"24022910+0100", utc, "24-2-29 10:0:0.0 60"},
        {"", gen, "no time"},
        {"202", gen, "no time"},
        {"202402", gen, "no time"},
        {"202402291", gen, "no time"},
        {"2024022910.", gen, "no time"},
        {"20240229.5", gen, "no time"},
        {"2024022910+", gen, "no time"},
        {"2024022910+2400", gen, "no time"},
        {"2024022910+0160", gen, "no time"},
        {"2024022910 ", gen, "no time"},
        {"2402291030", utc, "no time"},
        {"2402291030.5Z", utc, "no time"},
        {"240229Z", utc, "no time"},
    };
    for (const auto& [text, type, result] : cases) EXPECT_EQ(taken(text, type), result) << text;
}

TEST(ClockTime, StringTypesTellWhichTimeTheyHold)
{
    // 23 and 24 are the universal tag numbers of UTCTime and GeneralizedTime in ASN.1.
    EXPECT_EQ(timeType(23), utc);
    EXPECT_EQ(timeType(24), gen);
}

} // namespace
} // namespace vyr::test

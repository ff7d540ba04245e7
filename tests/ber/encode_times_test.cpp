// Times. The octets come from X.690: its examples are named by their clause.
#include <gtest/gtest.h>

#include "tests/ber/encoding_cases.hpp"

namespace vyr::test {
namespace {

// A text as the contents of a value.
std::string encoded(const std::string& header, const std::string& text)
{
    // The header gives tag and length in hexadecimal, and nothing here works out the length: it
    // has to be changed by hand when the text changes.
    std::string octets = header;
    constexpr char digits[] = "0123456789ABCDEF";
    // Each character becomes a space and two hexadecimal digits: 'Z' is 5A, so it adds " 5A". The
    // text has to be ASCII, because a negative char would index before the digits.
    for (const char character : text) ((octets += ' ') += digits[character >> 4]) += digits[character & 15];
    return octets;
}

// 11.7 and 11.8
TEST(BerEncoder, writesTimesThatAreHeldAsNumbers)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type generalized = t.generalizedTime();
    const Type utc = t.utcTime();
    // Length 0F is 15: fourteen digits and the Z. Midnight stays 000000 of the same day, and zero
    // milliseconds leave no decimal point.
    cases.add("11.7.4 midnight", generalized, VyrTimeStruct{1992, 5, 21, 0, 0, 0, 0, 0, 1},
              encoded("18 0F", "19920521000000Z"));
    // 300 milliseconds lose their trailing zeros and become ".3", which makes 14 + 2 + 1 = 17
    // octets, hexadecimal 11. Below, 5 milliseconds keep the leading zeros as ".005", 19 octets or
    // 13.
    cases.add("11.7.4 a fraction", generalized, VyrTimeStruct{1992, 7, 22, 13, 21, 0, 300, 0, 1},
              encoded("18 11", "19920722132100.3Z"));
    cases.add("milliseconds", generalized, VyrTimeStruct{1992, 7, 22, 13, 21, 0, 5, 0, 1},
              encoded("18 13", "19920722132100.005Z"));
    cases.add("11.8.3", utc, VyrTimeStruct{92, 6, 22, 12, 34, 21, 0, 0, 1}, encoded("17 0D", "920622123421Z"));
    // Only the last two digits of the year are sent, so 1992 gives the same octets as 92. The last
    // member is 0 here, yet the Z is written. In a GeneralizedTime the same 0 means local time.
    cases.add("a year of four digits", utc, VyrTimeStruct{1992, 6, 22, 12, 34, 21, 0, 0, 0}, encoded("17 0D", "920622123421Z"));

    cases.refuse("a month too many", utc, VyrTimeStruct{92, 13, 1}, VYR_RC_TIME_RANGE,
                 "E0012S: Out-of-range value in time type. Month = 13");
    // UTCTime has no fraction, so a single millisecond is refused rather than dropped.
    cases.refuse("milliseconds in UTCTime", utc, VyrTimeStruct{92, 1, 1, 0, 0, 0, 1}, VYR_RC_TIME_RANGE, "Millisecond = 1");
    for (const Type& type : {generalized, utc}) {
        // The difference is counted in minutes and has to stay below a day: 1440 is 24 hours,
        // while 1439 is encoded as +2359 in the next test. Only BER is asked, as DER and CER
        // refuse even -90 below.
        cases.refuse("a day ahead of UTC", type, VyrTimeStruct{92, 1, 1, 0, 0, 0, 0, 1440}, VYR_RC_TIME_RANGE, "E0012S",
                     VYR_BER);
        cases.refuse("a day behind UTC", type, VyrTimeStruct{92, 1, 1, 0, 0, 0, 0, -1440}, VYR_RC_TIME_RANGE, "E0012S",
                     VYR_BER);
    }
    // The year has four digits in the encoding, so 10000 has no room.
    cases.refuse("a year of five digits", generalized, VyrTimeStruct{10000, 1, 1}, VYR_RC_TIME_RANGE,
                 "E0012S: Out-of-range value in time type; check");
    for (const int rules : {VYR_DER, VYR_CER}) {
        cases.refuse("local time", generalized, VyrTimeStruct{1992, 5, 21}, VYR_RC_TIME_RANGE, "must end with 'Z'", rules);
        cases.refuse("a difference", utc, VyrTimeStruct{92, 5, 21, 0, 0, 0, 0, -90}, VYR_RC_TIME_RANGE, "must end with 'Z'",
                     rules);
    }
    cases.run();
}

TEST(BerEncoder, writesDifferencesFromUtcUnderBer)
{
    // These values can't go through EncodingCases, which expects DER and CER to succeed as well.
    // The two types get the PDU numbers 1 and 2 in the order of the calls to pdu.
    inAnyMemory([] {
        TableBuilder t;
        t.pdu(t.generalizedTime().as<VyrTimeStruct>()).pdu(t.utcTime().as<VyrTimeStruct>());
        World world(t, vyrLinkBer, vyrLinkDer);
        // With neither a difference nor the last member set, the time is local and ends after its
        // fourteen digits.
        EXPECT_EQ(world.encode(VYR_BER, VyrTimeStruct{1992, 5, 21, 1, 2, 3, 0, 0, 0}, 1),
                  hex(encoded("18 0E", "19920521010203")));
        // 330 minutes are 5 hours and 30 minutes, hence +0530. The clock time itself stays as it
        // was given and isn't converted to UTC.
        EXPECT_EQ(world.encode(VYR_BER, VyrTimeStruct{1992, 5, 21, 1, 2, 3, 0, 330, 0}, 1),
                  hex(encoded("18 13", "19920521010203+0530")));
        EXPECT_EQ(world.encode(VYR_BER, VyrTimeStruct{92, 5, 21, 1, 2, 3, 0, -90, 0}, 2),
                  hex(encoded("17 11", "920521010203-0130")));
        EXPECT_EQ(world.encode(VYR_BER, VyrTimeStruct{92, 5, 21, 1, 2, 3, 0, 1439, 0}, 2),
                  hex(encoded("17 11", "920521010203+2359")));

        // Older receivers may want these.
        vyrSetCompatibilityFlags(&world, 0x2 | 0x4 | 0x20);
        // With these flags, seconds that are zero are left out: 12 digits and the Z make 13
        // octets, or 0D.
        EXPECT_EQ(world.encode(VYR_BER, VyrTimeStruct{1992, 5, 21, 1, 2, 0, 0, 0, 1}, 1),
                  hex(encoded("18 0D", "199205210102Z")));
        EXPECT_EQ(world.encode(VYR_BER, VyrTimeStruct{92, 5, 21, 1, 2, 0, 0, 0, 1}, 2), hex(encoded("17 0B", "9205210102Z")));
        // DER refuses this difference without the flags, as the first test shows. They stay set in
        // this world, so checks of the usual behaviour belong above them.
        EXPECT_EQ(world.encode(VYR_DER, VyrTimeStruct{92, 5, 21, 1, 2, 3, 0, -90, 0}, 2),
                  hex(encoded("17 11", "920521010203-0130")));
    });
}

// 8.26
TEST(BerEncoder, writesTimesOfIso8601)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    // The cases copy the pointer and not the characters, so the text has to live until run
    // returns. String literals do.
    const auto text = [](const char* value) { return const_cast<char*>(value); };
    // The separators aren't sent: ten characters become eight. In the tag, 1F says that the number
    // follows in the next octet, here 1F again, which is 31.
    cases.add("DATE", t.date(), text("2012-12-21"), encoded("1F 1F 08", "20121221"));
    cases.add("TIME-OF-DAY", t.timeOfDay(), text("18:30:23"), encoded("1F 20 06", "183023"));
    cases.add("DATE-TIME", t.dateTime(), text("1951-10-14T15:30:00"), encoded("1F 21 0E", "19511014153000"));
    // BER keeps the zero years of the value, while DER and CER drop them: seven characters shrink
    // to five. The P is left out in each.
    const std::string asWritten = encoded("1F 22 07", "0Y29M2D");
    const std::string canonical = encoded("1F 22 05", "29M2D");
    cases.add("DURATION", t.duration(), text("P0Y29M2D"), {asWritten, asWritten, canonical, canonical});
    // TIME is sent with its separators, since the type alone doesn't tell the receiver which form
    // was used.
    cases.add("TIME", t.time(), text("2012-W01"), encoded("0E 08", "2012-W01"));

    // Zeros behind the point can go without changing the time, whereas .75 below would be lost and
    // is refused.
    cases.add("a fraction of zeros", t.timeOfDay(), text("18:30:23.00"), encoded("1F 20 06", "183023"));
    const std::tuple<const char*, Type, const char*> tooMuch[] = {
        {"a zone", t.dateTime(), "2024-02-29T10:00:00Z"}, {"a difference", t.dateTime(), "2024-02-29T10:00:00-08"},
        {"a zone", t.timeOfDay(), "10:30:00+05:30"},      {"a fraction", t.timeOfDay(), "10:30:00.75"},
        {"a time", t.date(), "2024-02-29T10:00"},         {"an interval", t.date(), "2024-02-29/2024-03-01"}};
    for (const auto& [what, type, value] : tooMuch)
        cases.refuse(std::string{what} + " that the type has no place for", type, text(value), VYR_RC_TIME_RANGE, "E0012S");
    cases.refuse("no DATE", t.date(), text("2012/12/21"), VYR_RC_TIME_RANGE, "E0012S: Out-of-range value in time type; check");
    cases.refuse("too short", t.timeOfDay(), text("18:30"), VYR_RC_TIME_RANGE,
                 "E0012S: Out-of-range value in time type; check");
    cases.refuse("no time", t.time(), text("soon"), VYR_RC_TIME_RANGE, "E0012S", VYR_DER);
    cases.run();
}

// They are sent as they are.
TEST(BerEncoder, checksTimesThatAreHeldAsTexts)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const auto text = [](const char* value) { return const_cast<char*>(value); };
    cases.add("UTCTime", t.utcTime(), text("920622123421Z"), encoded("17 0D", "920622123421Z"));
    cases.refuse("hour 24", t.utcTime(), text("920622243421Z"), VYR_RC_TIME_RANGE, "Hour = 24");
    // Only CER is asked here. The canonical rules want .3 instead of .30, and a text is refused
    // rather than corrected, with E0013S in place of E0012S.
    cases.refuse("zeros behind the point", t.generalizedTime(), text("19920722132100.30Z"), VYR_RC_TIME_RANGE, "E0013S",
                 VYR_CER);
    // Held with their length, they are checked by the canonical rules only.
    for (const int rules : {VYR_DER, VYR_CER})
        cases.refuse("a difference", t.generalizedTime(), pointingTo("20240229103000+0100"), VYR_RC_TIME_RANGE, "E0013S",
                     rules);
    cases.add("GeneralizedTime with a length", t.generalizedTime(), pointingTo("20240229103000.5Z"),
              encoded("18 11", "20240229103000.5Z"));
    cases.run();
}

} // namespace
} // namespace vyr::test

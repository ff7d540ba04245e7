// Times as the BER decoder reads them into numbers and texts.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

// An encoding with these characters as contents.
Octets tagged(std::initializer_list<std::uint8_t> tag, std::string_view text)
{
    Octets octets(tag);
    // The length is written as a single octet, which is right up to 127 characters. Longer
    // contents need the long form, as the fraction with many zeros below writes by hand.
    octets.push_back(static_cast<std::uint8_t>(text.size()));
    return octets + Octets(text.data(), text.size());
}

// One time as text and as numbers. Members left out of a time are zero, so a local time has utc 0,
// and a der of 0 means that DER and CER accept the text too.
struct Case
{
    const char* text;
    VyrTimeStruct time;
    int der = 0; // the code that DER and CER give
};

bool same(const VyrTimeStruct& a, const VyrTimeStruct& b)
{
    // Compares member by member, utc included, so a local time differs from the same time with a
    // Z.
    return std::tie(a.year, a.month, a.day, a.hour, a.minute, a.second, a.millisec, a.mindiff, a.utc) ==
           std::tie(b.year, b.month, b.day, b.hour, b.minute, b.second, b.millisec, b.mindiff, b.utc);
}

TEST(BerDecoderTimes, readsNumbers)
{
    // Code 12 is expected for any form that DER and CER rule out here, not just for a missing Z:
    // also for a comma, a fraction ending in 0 or seconds left out.
    constexpr int notUtc = 12;
    // Fractions are rounded to milliseconds: .0005 becomes 1, .10004 becomes 100, but .9999 stays
    // at 999 so as not to carry into the seconds. A fraction belongs to the last unit given: .51
    // of a minute is 30.6 seconds, and .75 of a day is 18 hours. Zones become minutes, +0130 being
    // 90, and +0000 counts as UTC.
    const Case generalized[] = {
        {"20240102030405.5Z", {2024, 1, 2, 3, 4, 5, 500, 0, 1}},
        {"20240102030405.0005Z", {2024, 1, 2, 3, 4, 5, 1, 0, 1}},
        {"20240102030405.9999Z", {2024, 1, 2, 3, 4, 5, 999, 0, 1}},
        {"20240102030405.10004Z", {2024, 1, 2, 3, 4, 5, 100, 0, 1}},
        {"20240102030405Z", {2024, 1, 2, 3, 4, 5, 0, 0, 1}},
        {"202401020304.51", {2024, 1, 2, 3, 4, 30, 600}, notUtc},
        {"2024010203.5Z", {2024, 1, 2, 3, 30, 0, 0, 0, 1}, notUtc},
        {"20240102.75", {2024, 1, 2, 18}, notUtc},
        {"20240102", {2024, 1, 2}, notUtc},
        {"20240102030405,5Z", {2024, 1, 2, 3, 4, 5, 500, 0, 1}, notUtc},
        {"20240102030405.50Z", {2024, 1, 2, 3, 4, 5, 500, 0, 1}, notUtc},
        {"20240102030405+0130", {2024, 1, 2, 3, 4, 5, 0, 90}, notUtc},
        {"20240102030405-01", {2024, 1, 2, 3, 4, 5, 0, -60}, notUtc},
        {"20240102030405z", {2024, 1, 2, 3, 4, 5, 0, 0, 1}, notUtc},
        {"20240102030405+0000", {2024, 1, 2, 3, 4, 5, 0, 0, 1}, notUtc},
    };
    // The year keeps its two digits, 24 and not 2024. Seconds may be missing in BER and are then
    // 0.
    const Case utc[] = {
        {"240102030405Z", {24, 1, 2, 3, 4, 5, 0, 0, 1}},
        {"2401020304Z", {24, 1, 2, 3, 4, 0, 0, 0, 1}, notUtc},
        {"2401020304-0100", {24, 1, 2, 3, 4, 0, 0, -60}, notUtc},
    };
    inAnyMemory([&] {
        TableBuilder t;
        World world(t.pdu(t.generalizedTime().as<VyrTimeStruct>()).pdu(t.utcTime().as<VyrTimeStruct>()), vyrLinkBer, vyrLinkDer,
                    vyrLinkCer);
        // Returns nothing, so that ASSERT can be used: a failure ends this one case and the loops
        // go on.
        const auto check = [&world](const Case& one, int pdu, std::uint8_t tag) {
            SCOPED_TRACE(one.text);
            const auto time = world.decode<VyrTimeStruct>(VYR_BER, tagged({tag}, one.text), pdu);
            ASSERT_TRUE(time) << world.message();
            EXPECT_TRUE(same(*time, one.time));
            for (const std::uint32_t rules : {VYR_DER, VYR_CER}) {
                // The value is of no interest here, only the code that world keeps of the last
                // decoding.
                world.decode<VyrTimeStruct>(rules, tagged({tag}, one.text), pdu);
                EXPECT_EQ(world.code(), one.der) << world.message();
            }
        };
        for (const Case& one : generalized) check(one, 1, 24);
        for (const Case& one : utc) check(one, 2, 23);
    });
}

TEST(BerDecoderTimes, refusesWhatIsNoTime)
{
    inAnyMemory([] {
        constexpr int misencoded = 5, outOfRange = 12;
        // Texts of the wrong form get code 5, digits in the right places with impossible values
        // code 12. An impossible zone such as +2400 or +0160 counts as wrong form. Second 60 is
        // out of range, so leap seconds are refused.
        const std::pair<const char*, int> generalized[] = {
            {"", misencoded},
            {"2024", misencoded},
            {"202401020", misencoded},
            {"20240102030405.Z", misencoded},
            {"20240102030405ZZ", misencoded},
            {"20240102030405+2400", misencoded},
            {"20240102030405+0160", misencoded},
            {"20240102030405+1", misencoded},
            {"20241302030405Z", outOfRange},
            {"20240100030405Z", outOfRange},
            {"20240102240405Z", outOfRange},
            {"20240102036005Z", outOfRange},
            {"20240102030460Z", outOfRange},
        };
        // A UTCTime must have a zone and minutes and can't have a fraction, all of which
        // GeneralizedTime leaves open.
        const std::pair<const char*, int> utc[] = {{"240102030405", misencoded},
                                                   {"24010203Z", misencoded},
                                                   {"240102030405.5Z", misencoded},
                                                   {"241302030405Z", outOfRange}};
        TableBuilder t;
        World world(t.pdu(t.generalizedTime().as<VyrTimeStruct>())
                        .pdu(t.utcTime().as<VyrTimeStruct>())
                        .pdu(t.generalizedTime().as<char*>()),
                    vyrLinkBer);
        for (const auto& [text, code] : generalized) {
            EXPECT_FALSE(world.decode<VyrTimeStruct>(VYR_BER, tagged({24}, text), 1)) << text;
            EXPECT_EQ(world.code(), code) << text << ": " << world.message();
            // As a text the time must be refused too, though its code isn't compared.
            EXPECT_FALSE(world.decode<char*>(VYR_BER, tagged({24}, text), 3)) << text;
        }
        for (const auto& [text, code] : utc) {
            EXPECT_FALSE(world.decode<VyrTimeStruct>(VYR_BER, tagged({23}, text), 2)) << text;
            EXPECT_EQ(world.code(), code) << text << ": " << world.message();
        }

        // Comes last because the flag stays set. It lifts the check of ranges, so month 13 passes.
        vyrSetDecodingFlags(&world, NOCONSTRAIN);
        EXPECT_TRUE(world.decode<VyrTimeStruct>(VYR_BER, tagged({24}, "20241302030405Z"), 1)) << world.message();
    });
}

// Compatibility flags take back the rules that DER and CER have for times: 0x8000 those for the form, 0x20 that for the zone.
TEST(BerDecoderTimes, readsOtherFormsUnderCanonicalRulesOnRequest)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.generalizedTime().as<VyrTimeStruct>()), vyrLinkBer, vyrLinkDer);
        const auto code = [&world](std::uint32_t flags, const char* text) {
            // Assigned and not added, so no flag is left over from the call before.
            world.compatFlags = flags;
            world.decode<VyrTimeStruct>(VYR_DER, tagged({24}, text));
            return world.code();
        };
        // Two departures in one text, the comma and the 0 at the end of the fraction; 0x8000
        // allows both.
        EXPECT_EQ(code(0x8000, "20240102030405,50Z"), 0);
        EXPECT_EQ(code(0x8000, "20240102030405+0100"), 12);
        EXPECT_EQ(code(0x8020, "20240102030405+0100"), 0);
        // The flag for the zone is not enough alone. +0100 passes only with both flags, which
        // together are 0x8020.
        EXPECT_EQ(code(0x20, "20240102030405+0100"), 12);
    });
}

// X.690 8.26: some types travel without their separators.
TEST(BerDecoderTimes, readsTexts)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    // The pointer serves only to deduce Text and is never read, so null will do: a char** stands
    // for a char* and a char(*)[11] for an array in place.
    const auto add = [&]<class Text>(const char* what, const Type& type, const Text*, std::initializer_list<std::uint8_t> tag,
                                     const char* contents) {
        const Octets octets = tagged(tag, contents);
        // The octets are both the input and the expected DER, so contents listed here must be
        // canonical.
        cases.add(what, t.requirePdu(type.as<Text>()), octets, octets);
    };
    char** const pointer = nullptr;
    add("TIME", t.time(), pointer, {14}, "2024-02-29T10:30Z");
    add("DATE", t.date(), pointer, {31, 31}, "20240229");
    // Eleven places are what 2024-02-29 needs with its separators and the NUL.
    add("DATE in place", t.date(), static_cast<char(*)[11]>(nullptr), {31, 31}, "20240229");
    add("TIME-OF-DAY", t.timeOfDay(), pointer, {31, 32}, "103000");
    add("DATE-TIME", t.dateTime(), pointer, {31, 33}, "20240229103000");
    add("DURATION", t.duration(), pointer, {31, 34}, "1Y2M");
    add("UTCTime", t.utcTime(), pointer, {23}, "240229103000Z");
    add("GeneralizedTime", t.generalizedTime(), pointer, {24}, "20240229103000.123456Z");
    cases.refuse<char*>("half a DATE", t.date(), "1F 1F 04 32 30 32 34", VYR_RC_TIME_RANGE,
                        "D0012S: Out-of-range value in time type; check");
    // The length 01 30 is 304: three characters "12.", 300 zeros and the final 1. That last digit
    // keeps the zeros from being superfluous.
    const Octets zeros = hex("0E 82 01 30 31 32 2E") + Octets(300, '0') + hex("31");
    cases.add("a fraction with many zeros", t.requirePdu(t.time().as<char*>()), zeros, zeros);
    // The eight characters of the encoding would fit into ten places, but the text with separators
    // and NUL needs eleven.
    cases.refuse<char[10]>("DATE without room", t.date(), "1F 1F 08 32 30 32 34 30 32 32 39", VYR_RC_CONSTRAINT_VIOLATED,
                           "D0063S: Size constraint violated");
    cases.run();

    // The round trips above would also pass if the texts had no separators in memory, so here the
    // texts themselves are compared.
    TableBuilder texts;
    World world(texts.pdu(texts.dateTime().as<char*>()).pdu(texts.duration().as<char*>()), vyrLinkBer);
    const auto time = world.decode<char*>(VYR_BER, tagged({31, 33}, "20240229103000"), 1);
    ASSERT_TRUE(time) << world.message();
    EXPECT_STREQ(*time, "2024-02-29T10:30:00");
    const auto duration = world.decode<char*>(VYR_BER, tagged({31, 34}, "1Y2M"), 2);
    ASSERT_TRUE(duration) << world.message();
    // The P is not in the encoding and has to be put in front.
    EXPECT_STREQ(*duration, "P1Y2M");
}

TEST(BerDecoderTimes, wantsOneFormOnlyUnderCanonicalRules)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.time().as<char*>()).pdu(t.generalizedTime().as<Counted<char>>()), vyrLinkBer, vyrLinkDer);
        // The comma is fine in BER, but the canonical form wants a point.
        const Octets input = tagged({14}, "2024-02-29T10:30:00,5Z");
        EXPECT_TRUE(world.decode<char*>(VYR_BER, input)) << world.message();
        EXPECT_FALSE(world.decode<char*>(VYR_DER, input));
        EXPECT_THAT(world.message(), testing::HasSubstr("0330E: Invalid canonical form of time value: "));

        // Texts are held to the canonical rules as well as numbers: a zone other than Z passes in
        // BER and fails in DER.
        const Octets ahead = tagged({24}, "20240229103000+0100");
        EXPECT_TRUE(world.decode<Counted<char>>(VYR_BER, ahead, 2)) << world.message();
        EXPECT_FALSE(world.decode<Counted<char>>(VYR_DER, ahead, 2));
    });
}

} // namespace
} // namespace vyr::test

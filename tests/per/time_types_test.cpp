// The time types (X.691 32), setting by setting.
#include <gmock/gmock.h>

#include "tests/per/fields.hpp"

namespace vyr::test {
namespace {

// How a time type is restricted. The two small numbers matter where a text is put together from
// parts: {33, 7, 18} reads 2005-01-01T10:30 with setting 7 before the T and setting 18 after it.
struct Setting
{
    // Numbers 1 to 53 pick one setting. With 0 the encoding names its setting itself, and 54 is
    // refused.
    std::uint32_t slot;
    std::uint16_t dateSlot = 0;
    std::uint16_t timeSlot = 0;
};

// A TIME of any setting. Fractions have three digits.
class TimeWorld
{
public:
    explicit TimeWorld(Setting setting) : world{types_.pdu(type_)}
    {
        // The entry is changed after the type was built and before the constraint is linked,
        // because the routines are linked for the setting they find in it.
        auto& entry = const_cast<VyrTypeEntry&>(types_.entry(type_));
        entry.count = setting.slot;
        // One octet for each part: 7 and 18 become 0x0712.
        entry.index = static_cast<std::uint16_t>(setting.dateSlot << 8 | setting.timeSlot);
        entry.bound = 1;
        vyrLinkPropertySettingsConstraint(&world, digits_);
    }

private:
    static constexpr std::uint32_t digits_[] = {0, 3};
    TableBuilder types_;
    const Type type_ = types_.time().as<const char*>();

public:
    PerWorld world;
};

// A text and its encoding, field by field: groups of binary digits, octets written as x and two
// hex digits, and a bar where the aligned variant starts a new octet.
struct Case
{
    Setting setting;
    const char* text;
    const char* fields;
    // Day 366 is sent as 365: nine bits when unaligned, the two octets x016D when aligned. Null
    // means that one string serves both variants.
    const char* alignedFields = nullptr; // where the widths differ
    // Null if the text comes back as it was. It does not when a comma becomes a point, a part with
    // the value zero is dropped, or the end of an interval takes the zone of its start.
    const char* decoded = nullptr;
};

// Many fields count from their lowest value, so month 12 is 1011 and week 53 is 110100. A year
// first picks a range: 00 with four bits from 2005 (2020 is 1111), 01 with an octet from 2021, 10
// with an octet from 1749 (2004 is xFF), and 11 with a length and the plain number, as in x02
// x08E5 for 2277. A duration begins with eight bits that tell which parts follow. PT1.5S sets the
// last two, and its fraction is sent as digits less one (00) and value less one (4).
const Case cases[] = {
    {{1}, "20C", "0010100"},
    {{2}, "20C", "| x01 x14"},
    {{2}, "-05C", "| x01 xFB"},
    {{3}, "2020", "00 1111"},
    {{3}, "2021", "01 | x00"},
    {{3}, "2004", "10 | xFF"},
    {{3}, "2277", "11 | x02 x08E5"},
    {{3}, "-0044", "11 | x01 xD4"},
    {{4}, "1500", "| x02 x05DC"},
    {{4}, "+12024", "| x02 x2EF8"},
    {{5}, "2005-12", "00 0000 1011"},
    {{7}, "2005-02-31", "00 0000 0001 11110"},
    {{7}, "-0044-03-15", "11 | x01 xD4 0010 01110"},
    {{9}, "2005-366", "00 0000 101101101", "00 0000 | x016D"},
    {{14}, "-0005-W53-7", "| x01 xFB 110100 110"},
    {{16}, "24Z", "11000"},
    {{20}, "10:30-05:30", "01010 011110 1 1 0101 011101"},
    {{23}, "10:30:60+05", "01010 011110 111100 0 0 0101"},
    {{25}, "10,005Z", "01010 0 0000000101", "01010 0 | x0005", "10.005Z"},
    {{33, 7, 18}, "2005-01-01T10:30", "00 0000 0000 00000 01010 011110"},
    {{35, 0, 17}, "10+01/11", "01010 0 0 0001 01011 0 0 0001", nullptr, "10+01/11+01"},
    {{37}, "P1Y2M", "11000000 0 00001 0 0010"},
    {{37}, "P40Y0MT0S", "10000010 1 | x01 x28 0 000000", nullptr, "P40YT0S"},
    {{37}, "PT1.5S", "00000011 0 000001 0 00 0 0000000100", "00000011 0 000001 0 00 0 | x0004"},
    {{41, 3}, "P1W/2005", "00100000 0 000001 00 0000"},
    {{47}, "R/P1D", "0 00010000 0 00001"},
    {{48, 3}, "R5/2005/P1D", "1 | x01 x05 00 0000 00010000 0 00001"},
    {{0}, "20C", "000000 0010100"},
    {{0}, "+12024", "000011 | x02 x2EF8"},
    {{0}, "120C", "000001 | x01 x78", nullptr, "+120C"},
    {{0}, "2005-W01", "001010 00 0000 000000"},
    {{0}, "12:30Z", "010010 01100 011110"},
    {{0}, "12.1234", "010111 | x01 x03 01100 1 | x02 x04D2"},
    {{0}, "2005-01-01T12:00", "100000 0110 00 0000 0000 00000 0 00011 01100 000000"},
    {{0}, "10+01/11", "100010 0 00010 01010 0 0 0001 0 00010 01011 0 0 0001", nullptr, "10+01/11+01"},
    {{0}, "R/PT1H/11", "110011 0 00001000 0 00001 0 00000 01011"},
};

TEST(PerTimes, eachSettingHasItsFields)
{
    for (const Case& one : cases) {
        SCOPED_TRACE(one.text);
        TimeWorld time{one.setting};
        for (const bool isAligned : {true, false}) {
            const std::uint32_t rules = isAligned ? VYR_PER_ALIGNED : VYR_PER_UNALIGNED;
            const Octets expected = packed(isAligned && one.alignedFields ? one.alignedFields : one.fields, isAligned);
            EXPECT_EQ(time.world.encode(rules, one.text), expected);
            // Decoding starts from the expected octets, not from what was just encoded, so a
            // mistake made alike in both directions still shows.
            const auto text = time.world.decode<const char*>(rules, expected);
            ASSERT_TRUE(text) << time.world.message();
            EXPECT_STREQ(*text, one.decoded ? one.decoded : one.text);
        }
    }
}

// Routines are linked by name, and each takes only the texts of its setting. A mixed encoding begins with the setting's number.
TEST(PerTimes, eachRoutineServesTheSettingOfItsName)
{
    const char* const texts[] = {
        "20C",           "+120C",           "2005",      "+12005",      "2005-02",      "+12005-02",
        "2005-02-03",    "+12005-02-03",    "2005-034",  "+12005-034",  "2005-W05",     "+12005-W05",
        "2005-W05-4",    "+12005-W05-4",    "10",        "10Z",         "10+01",        "10:20",
        "10:20Z",        "10:20+01",        "10:20:30",  "10:20:30Z",   "10:20:30+01",  "10.125",
        "10.125Z",       "10.125+01",       "10:20.125", "10:20.125Z",  "10:20.125+01", "10:20:30.125",
        "10:20:30.125Z", "10:20:30.125+01", "2005T10",   "2005/2006",   "10/11",        "2005T10/2006T11",
        "P1D",           "2005/P1D",        "10/PT1H",   "2005T10/P1D", "P1D/2005",     "PT1H/10",
        "P1D/2005T10"};
    TimeWorld mixed{{0}};
    // The 43 texts stand in the order of the settings. Settings 44 to 53 are the last ten texts
    // with a repeat count in front: 44 takes texts[33], which gives R2/2005/2006.
    for (std::uint32_t slot = 1; slot < 54; ++slot) {
        const std::string text = slot < 44 ? texts[slot - 1] : std::string{"R2/"} + texts[slot - 11];
        SCOPED_TRACE(text);
        const Octets tagged = mixed.world.encode(VYR_PER_UNALIGNED, text.c_str());
        ASSERT_FALSE(tagged.empty()) << mixed.world.message();
        // The number fills the first six bits and counts from zero, so setting 14 is sent as 13.
        EXPECT_EQ(tagged[0] >> 2, slot - 1);

        // Where these texts combine a date or a time with something else, the date is a bare year
        // (setting 3) and the time a bare hour (setting 15).
        TimeWorld time{{slot, 3, 15}};
        for (const std::uint32_t rules : {VYR_PER_ALIGNED, VYR_PER_UNALIGNED}) {
            const auto decoded = time.world.decode<const char*>(rules, time.world.encode(rules, text.c_str()));
            ASSERT_TRUE(decoded) << time.world.message();
            EXPECT_EQ(*decoded, text);
        }
    }
}

TEST(PerTimes, textsMustFitTheirSetting)
{
    // The last member is a part of the expected message. A number out of range is named with its
    // value, while a text of the wrong shape is only refused for the type. P2147483648D is one
    // more than 32 signed bits can hold.
    const std::tuple<Setting, const char*, const char*> refused[] = {
        {{7}, "2024-13-01", "Month = 13"},
        {{7}, "2024-01-01T10", "time type;"},
        {{3}, "202", "Year = 202"},
        {{18}, "10:61", "Minute = 61"},
        {{17}, "10-16", "Hour = -16"},
        {{35, 0, 17}, "10/11+01", "time type;"},
        {{24}, "10.5", "time type;"},
        {{47}, "R05/P1D", "time type;"},
        {{0}, "P1D/P1D", "time type;"},
        {{33, 33, 33}, "2024T10", "E0002"},
        {{54}, "2024", "E0002"},
        {{7}, "2024-01-32", "Day = 32"},
        {{11}, "2024-W54", "Week = 54"},
        {{21}, "10:20:61", "Second = 61"},
        {{37}, "P2147483648D", "time type;"},
        {{37}, "P1.000000000000000000001Y", "time type;"},
    };
    for (const auto& [setting, text, message] : refused) {
        TimeWorld time{setting};
        time.world.encode(VYR_PER_UNALIGNED, text);
        EXPECT_THAT(time.world.message(), testing::HasSubstr(message)) << text;
    }
}

TEST(PerTimes, fieldsMustFitTheirDigits)
{
    // Encodings that can be read but stand for no valid text: century 127, year x2710 with five
    // digits, the fraction 1234 where three digits are allowed, and setting number 53, one past
    // the last, which is 52 when counted from zero.
    const std::tuple<Setting, const char*, const char*> refused[] = {
        {{1}, "1111111", "time type;"}, {{3}, "11 x02 x2710", "Year = 10000"}, {{24}, "01010 1 x02 x04D2", "time type;"},
        {{0}, "110101", "time type;"},  {{0}, "010111 x01 x14", "time type;"}, {{37}, "10000000 1 x01 xFF", "too long: -1"},
    };
    for (const auto& [setting, fields, message] : refused) {
        TimeWorld time{setting};
        EXPECT_FALSE(time.world.decode<const char*>(VYR_PER_UNALIGNED, unaligned(fields)));
        EXPECT_THAT(time.world.message(), testing::HasSubstr(message)) << fields;
    }
}

} // namespace
} // namespace vyr::test

/*
 * Judges ISO 8601 texts of the TIME type against property settings, ranges, numbers of recurrences
 * and the parts of durations. The fixture builds a one-type table around a constraint, checks the
 * text, encodes it to get a message, and returns the part of the message that says what is wrong.
 * Settings are words in an array linked into the World, and a constraint refers to them by index
 * and count, so the words and the constraint of a test must agree. One test builds its table by
 * itself, to read the path to a part in the message.
 */
#include "tests/values/constraints/verdict.hpp"
#include "vyr/time.h"

namespace vyr::test {
namespace {

using Words = std::vector<std::uint32_t>;

// Holds no state between calls: each judgement has its own table and World, so neither settings
// nor messages carry over.
class TimeConstraints : public testing::Test
{
protected:
    // What is said of a value in a message; empty when the value passes.
    std::string judge(const Constraint& constraint, const char* text, const Words& settings = {})
    {
        TableBuilder t;
        t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.time().as<const char*>().constrained(constraint));
        // The World gets a bare pointer into the caller's vector, which has to outlive it. An
        // empty vector is passed as null, meaning that there are no settings.
        World world(t, vyrLinkBer, vyrLinkConstraint,
                    [&](VyrGlobal* w) { vyrLinkPropertySettingsConstraint(w, settings.empty() ? nullptr : settings.data()); });
        // The check supplies only the code that decides the result. The text comes from the
        // encoding after it, so the message is read last.
        const int code = vyrCheckConstraints(&world, 1, &text);
        world.encode(VYR_BER, text);
        if (code == 0) return "";
        const std::string message = world.message();
        // The 8 is the length of "violated". What is returned therefore begins with the
        // punctuation after that word, such as a colon or a comma, and the expected texts begin
        // with it too.
        const std::size_t start = message.find("violated") + 8;
        return message.substr(start, message.find("; check") - start);
    }

    // entries: how many the value has in the table.
    std::string judgeSettings(const char* text, const Words& settings = {}, std::uint32_t entries = 1)
    {
        // The count alone is the constraint's data, which leaves the index in the upper bits at 0:
        // the settings start at the first word.
        const Constraint constraint{ConstraintKind::timeSettings,
                                    [entries](TableBuilder&, const VyrTypeEntry&) { return entries; }};
        return judge(constraint, text, settings);
    }
};

// The settings of a value that have one word in the table.
Constraint entry(std::uintptr_t index)
{
    // The upper bits hold the index of the first word and the low 16 bits the count, so entry(2)
    // is 0x20001.
    return {ConstraintKind::timeSettings, [index](TableBuilder&, const VyrTypeEntry&) { return index << 16 | 1; }};
}

TEST_F(TimeConstraints, AcceptAnyFormWithoutSettings)
{
    // Some of these pass only if read with care: 10:00+05 is 05:00 UTC and so precedes 09:00+00,
    // 2024 is a leap year and has a day 366, and .25 is less than .5 although 25 is more than 5.
    for (const char* const text :
         {"2024-02-29T10:00Z", "R/P1D", "R5/2024-01-01/P1M", "2024-01-01/2024-02-01", "P1Y2M", "20C", "2024-W09-4", "2024-366",
          "10:00+05/09:00+00", "-0044", "10.5", "10:00.25/10:00.5", "P1DT2H", "PT0.5S", "P3W"})
        EXPECT_EQ(judgeSettings(text), "") << text;
}

TEST_F(TimeConstraints, SayWhatIsWrong)
{
    // No settings are given, so these reasons come from the text itself. February 2024 has 29
    // days, which is why the limit is 29. Of the intervals, 10:00.5 comes after 10:00.25 because
    // fractions are compared by value, and 11:00+05 is 06:00 UTC, before 10:00+00.
    const struct
    {
        const char* text;
        const char* reason;
    } cases[] = {
        {"2024-02-30", "the day of the month 2 shall be between 1 and 29"},
        {"2024-13", "the month component shall be between 1 and 12"},
        {"12:61", "the minutes component shall be between 0 and 59"},
        {"24:00:01", "the seconds in the value representing the end of day shall contain only zeros"},
        {"10:00+15:01", "ASN.1 supports time differences from UTC in the range -15 to +15 hours only"},
        {"2024-02-01/2024-01-01", "The start point in the interval value must chronologically precede the end point"},
        {"10:00.5/10:00.25", "The start point in the interval value must chronologically precede the end point"},
        {"10:00+00/11:00+05", "The start point in the interval value must chronologically precede the end point"},
        {"P1Y/P2Y", "durations incorrectly specified as the start and end points"},
        {"P01D", "the integral part of a designation shall not contain leading zeros"},
        {"2024-01-01X", "extra characters at the end of time value: \"X\""},
        {"2024-1", "the day of the year component shall have at least 3 digit(s)"},
        {"P", "at least one number and its designator shall be present in the duration"},
        {"PT", "expected one or more digits"},
        {"P1X", "expected one of \".,YMDWT\" characters but found \"X\""},
        {"2024-01T10",
         "A time of day component shall be absent because a day is not specified in the date component in the time value"},
        {"R5", "expected solidus (\"/\")  component but found end of value"},
    };
    for (const auto& item : cases) {
        const std::string said = judgeSettings(item.text);
        const std::string reason = item.reason;
        const bool isLong = reason.size() > 127; // messages show 40 characters of it
        EXPECT_EQ(said, ": '" + (isLong ? reason.substr(0, 40) + "..." : reason) + "'") << item.text;
    }
    // The reason quotes the extra characters, here 5000 of them, so the message has to be cut.
    // Only the start is compared, which ends just before the cut after 40 characters.
    std::string endless = "2024-01-01" + std::string(5000, 'X');
    EXPECT_TRUE(judgeSettings(endless.c_str()).starts_with(": 'extra characters at the end of time val"))
        << "of a text longer than any room";
}

TEST_F(TimeConstraints, GoByPropertySettings)
{
    // The low bit names the kind of value, and the higher bits added in the cases choose a form of
    // that kind.
    constexpr std::uint32_t date = 0x2, time = 0x4, dateTime = 0x8, interval = 0x10, recurring = 0x20;
    // A kind made of parts has a word for each part: date and time takes three, its own, the
    // date's and the time's. A number that follows a word, such as the 3 digits of a fraction, is
    // not counted in entries. The reason tells where reading by the chosen form stopped, so P1D,
    // read as a starting point, is said to lack digits of the hour.
    const struct
    {
        const char* what;
        Words settings;
        std::uint32_t entries;
        const char* good;
        const char* bad;
        const char* reason;
    } cases[] = {
        {"basic years",
         {date | 0x1000},
         1,
         "2024-01-01",
         "1500-01-01",
         "the year component of the time value is in proleptic Gregorian Calendar"},
        {"proleptic years",
         {date | 0x2000},
         1,
         "1500",
         "2024",
         "the year component of the time value is not in proleptic Gregorian Calendar"},
        {"negative years", {date | 0x4000}, 1, "-0044", "0044", "the year component of the time value is not negative"},
        {"large years",
         {date | 0x8000, 5},
         1,
         "+12345",
         "2024",
         "the \"+\" sign shall be specified for the \"Large\" year component"},
        {"year, month, day",
         {date | 0x300},
         1,
         "2024-02-29",
         "2024-02",
         "expected \"-\" separator for day component but found end of value"},
        {"UTC", {time | 0x800}, 1, "10:00Z", "10:00", "the value shall specify UTC time only"},
        {"midnight at the start",
         {time | 0x4000},
         1,
         "00:00",
         "24:00",
         "the value shall represent midnight at the start of a day."},
        {"fraction of three digits",
         {time | 0x3C0, 3},
         1,
         "10:00:00.500",
         "10:00:00.5",
         "the decimal fraction component shall have 3 digit(s)"},
        {"date and time of minutes",
         {dateTime, date, time | 0x180},
         3,
         "2024-01-01T10:00",
         "2024-01-01T10",
         "expected \":\" separator for minutes component but found end of value"},
        {"start and duration",
         {interval | 0x140},
         1,
         "2024-01-01/P1D",
         "P1D",
         "the hours component shall have at least 2 digit(s)"},
        {"interval of years",
         {interval | 0x2C0, date | 0x40},
         2,
         "2023/2024",
         "2023-01/2024-01",
         "expected solidus (\"/\")  component but found \"-\""},
        {"no number of recurrences",
         {recurring | 0x1000, 0},
         1,
         "R/P1D",
         "R5/P1D",
         "the recurring interval shall not contain recurrence digits because the \"Recurrence\" property setting is "
         "\"Unlimited\""},
    };
    for (const auto& item : cases) {
        SCOPED_TRACE(item.what);
        // The good value has to pass under the same settings that refuse the bad one, so settings
        // that refuse everything would be noticed.
        EXPECT_EQ(judgeSettings(item.good, item.settings, item.entries), "");
        EXPECT_EQ(judgeSettings(item.bad, item.settings, item.entries), ": '" + std::string{item.reason} + "'");
    }
}

TEST_F(TimeConstraints, Ranges)
{
    // The constraint's data are the raw bytes of this struct, so the order of the two pointers
    // matters: lower first, then upper.
    struct Bounds
    {
        const char* lower;
        const char* upper;
    };
    const auto range = [](ConstraintKind kind, Bounds bounds) { return withData(kind, &bounds, sizeof bounds); };
    const Bounds year{"2024-01-01", "2024-12-31"};
    EXPECT_EQ(judge(range(ConstraintKind::range, year), "2024-01-01"), "");
    // Excluding an end refuses a value equal to it, and a date one day inside, as 2024-12-30
    // below, still passes.
    EXPECT_EQ(judge(range(ConstraintKind::rangeLowerExcluded, year), "2024-01-01"), ", value = '2024-01-01'");
    EXPECT_EQ(judge(range(ConstraintKind::rangeUpperExcluded, year), "2024-12-31"), ", value = '2024-12-31'");
    EXPECT_EQ(judge(range(ConstraintKind::rangeBothExcluded, year), "2024-12-30"), "");
    // A month without a day cannot be ordered against full dates, so it gets a reason of its own
    // and not the plain value message.
    EXPECT_EQ(judge(range(ConstraintKind::range, year), "2024-06"), ":'TimePoints must have the same property settings'");

    // An interval or a recurrence may start within the year, but it is no point in time. It is
    // refused as out of range, whichever form its end has.
    for (const char* const text : {"2024-06-01/2030-01-01", "2024-06-01/P10Y", "R5/2024-06-01/P1D", "P1D"})
        EXPECT_TRUE(judge(range(ConstraintKind::range, year), text).starts_with(", value = '")) << text;

    // Times with different offsets are not converted to UTC for comparison, but refused as having
    // other settings. An offset of +05 equals +05:00, and below, -00 equals +00.
    const Bounds office{"09:00+05", "17:00+05"};
    EXPECT_EQ(judge(range(ConstraintKind::range, office), "10:00+05:00"), "");
    for (const char* const text : {"10:00-05", "10:00+04"})
        EXPECT_EQ(judge(range(ConstraintKind::range, office), text), ":'TimePoints must have the same property settings'");
    EXPECT_EQ(judge(range(ConstraintKind::range, {"09:00+00", "17:00+00"}), "10:00-00"), "");

    EXPECT_EQ(judge(range(ConstraintKind::range, {"PT1H0M", "PT2H0M"}), "PT1H30M"), "");
    EXPECT_EQ(judge(range(ConstraintKind::range, {"PT1H0M", "PT2H0M"}), "PT2H1M"), ", value = 'PT2H1M'");
    // Ninety minutes lie between one and two hours, yet the bounds count hours and the value
    // minutes. Parts are compared as written and not converted into one another.
    EXPECT_EQ(judge(range(ConstraintKind::range, {"PT1H", "PT2H"}), "PT90M"), ", value = 'PT90M'");
    EXPECT_EQ(judge(range(ConstraintKind::range, {"PT0.5H", "PT2.5H"}), "PT1.5H"), "");
    // The number 1.5 lies within 0.5..2.5, but it counts minutes here, so the unit that carries
    // the fraction has to agree as well.
    EXPECT_EQ(judge(range(ConstraintKind::range, {"PT0.5H", "PT2.5H"}), "PT1.5M"), ", value = 'PT1.5M'");
    EXPECT_NE(judge(range(ConstraintKind::range, {"P1Y", "P3Y"}), "R5/P9Y"), "");
    EXPECT_NE(judge(range(ConstraintKind::range, {"P1Y0.0M", "P1Y3.0M"}), "P1.9Y2M"), "") << "it is not P1Y2.9M";
}

TEST_F(TimeConstraints, NumbersOfRecurrences)
{
    // The bounds limit how many digits are written, not the number they give: R10 has two digits
    // and passes a most of 2.
    const auto digits = [](std::uint8_t least, std::uint8_t most) {
        return Constraint{ConstraintKind::timeRecurrence, [=](TableBuilder& t, const VyrTypeEntry& type) {
                              // The two bounds lie side by side, each as wide as the type's
                              // lengths and at least one octet. With a width of 4 the vector has 8
                              // octets, and least goes into octet 0 and most into octet 4.
                              std::vector<std::uint8_t> bounds(2 * std::max<std::size_t>(type.lenWidth, 1));
                              bounds[0] = least, bounds[bounds.size() / 2] = most;
                              return t.records().address(bounds.data(), bounds.size());
                          }};
    };
    EXPECT_EQ(judge(digits(1, 2), "R5/P1D"), "");
    EXPECT_EQ(judge(digits(1, 2), "R10/P1D"), "");
    EXPECT_EQ(judge(digits(1, 2), "R100/P1D"), ", number of digits used to specify the number of recurrences = 3");
    // Without digits the number of recurrences is unlimited, which exceeds any upper bound. An
    // upper bound of 0, as in the next check, sets no limit and lets it pass, even with a least of
    // 2.
    EXPECT_EQ(judge(digits(1, 2), "R/P1D"), ", number of digits used to specify the number of recurrences = Unlimited");
    EXPECT_EQ(judge(digits(2, 0), "R/P1D"), "");
}

TEST_F(TimeConstraints, PartsOfDurations)
{
    // The data of a duration constraint is the index of a SEQUENCE type in the same table. That
    // type is therefore made in the builder handed to the callback, and the inner constraint is
    // put on it.
    const auto parts = [](const Constraint& constraint) {
        return Constraint{ConstraintKind::timeDuration, [=](TableBuilder& t, const VyrTypeEntry&) {
                              const Type type =
                                  t.sequence<VyrDuration>("DURATION", {t.field("years", t.integer(), &VyrDuration::years)});
                              return std::uintptr_t{t.index(type.constrained(constraint))};
                          }};
    };
    EXPECT_EQ(judge(parts(withSomeComponents({{"years", Rule::none, range(1, 2)}})), "P2Y"), "");
    EXPECT_EQ(judge(parts(withSomeComponents({{"years", Rule::none, range(1, 2)}})), "P3Y"), ", value = 3");
}

// The names are those of the standard, whatever the table says.
TEST_F(TimeConstraints, NameThePartsOfDurations)
{
    struct Fraction
    {
        std::uint32_t digits, value;
    };
    // Laid over the memory of a VyrDuration, so that fields can be given other names. The six
    // words keep the fraction in its place, and the assertion below fails if the sizes drift
    // apart.
    struct Parts
    {
        std::uint32_t flags, years, others[6];
        Fraction fraction;
    };
    static_assert(sizeof(Parts) == sizeof(VyrDuration));
    TableBuilder t;
    const Type number = t.integer();
    const Type fraction =
        t.sequence<Fraction>("", {t.field("a", number, &Fraction::digits), t.field("b", number, &Fraction::value)});
    // The one-letter names cannot be mistaken for the standard's names in a message. The number
    // fields all point to years, since the tests here look only into the first field and into the
    // fraction, which is the eighth.
    const Type type = t.sequence<Parts>(
        "", {t.field("y", number, &Parts::years), t.field("m", number, &Parts::years), t.field("w", number, &Parts::years),
             t.field("d", number, &Parts::years), t.field("h", number, &Parts::years), t.field("n", number, &Parts::years),
             t.field("s", number, &Parts::years), t.field("f", fraction, &Parts::fraction)});
    const auto pathOf = [&](const Constraint& constraint, const char* text) {
        const Constraint parts{ConstraintKind::timeDuration, [&](TableBuilder&, const VyrTypeEntry&) {
                                   return std::uintptr_t{t.index(type.constrained(constraint))};
                               }};
        t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.time().as<const char*>().constrained(parts));
        World world(t, vyrLinkBer, vyrLinkConstraint);
        // Both calls add their type to the same table, so the count of PDUs is the number of the
        // one just added.
        world.encode(VYR_BER, text, t.pduCount());
        return world.message();
    };
    const std::string years = pathOf(withSomeComponents({{"y", Rule::none, range(1, 2)}}), "P3Y");
    EXPECT_NE(years.find("field 'years' (type: INTEGER)"), years.npos) << years;
    // The text 1.55 has two digits after the point, and just one is allowed. The refused number
    // lies two levels deep, so the message must name both the inner and the outer part.
    const Constraint oneDigit = withSomeComponents({{"a", Rule::none, range(1, 1)}});
    const std::string digits = pathOf(withSomeComponents({{"f", Rule::none, oneDigit}}), "PT1.55S");
    EXPECT_NE(digits.find("field 'number-of-digits' (type: INTEGER) of field 'fractional-part'"), digits.npos) << digits;
}

TEST_F(TimeConstraints, TakeOnlyMidnightAwayByItsSetting)
{
    const Words settings{0x1, 0x4 | 0x8000}; // any time; "Midnight=End"
    // Both 00:00 and 24:00 are midnight, but only 24:00 is the end of a day, so only that form may
    // be taken away.
    const Constraint constraint = entry(0).except(entry(1));
    EXPECT_EQ(judge(constraint, "10:00", settings), "");
    EXPECT_EQ(judge(constraint, "00:00", settings), "");
    EXPECT_NE(judge(constraint, "24:00", settings), "");
}

TEST_F(TimeConstraints, TakeAllValuesOfAKindAway)
{
    const Words settings{0x1, 0x2, 0x4, 0x8, 0x10, 0x20}; // any; "Basic=Date" and so on
    // Text i is of the kind of settings word i. The empty text fills index 0, which stands for any
    // value and has no example.
    const char* const texts[] = {"", "2024-02-29", "10:30", "2024-02-29T10:30", "2024/2025", "R5/P1D"};
    for (std::size_t basic = 1; basic < settings.size(); ++basic) {
        // Taking one kind away must refuse the text of that kind and leave the other four alone,
        // which is why the result is compared with i != basic.
        for (std::size_t i = 1; i < settings.size(); ++i)
            EXPECT_EQ(judge(entry(0).except(entry(basic)), texts[i], settings) == "", i != basic) << texts[i];
    }
    EXPECT_EQ(judge(entry(0).except(entry(0)), "2024", settings), "") << "it says nothing that could be taken away";
}

// 27C is no hour, but a century.
TEST_F(TimeConstraints, ChooseAmongForms)
{
    // The texts are tried against more than one form: 27C fails as a time, since 27 is no hour,
    // but passes as a century.
    const Words settings{0x1, 0x4, 0x2 | 0x800}; // any; "Basic=Time"; centuries
    EXPECT_EQ(judge(entry(1) | entry(2), "27C", settings), "");
    // As the text cannot be read as a time, the exclusion does not match and 27C stays allowed.
    EXPECT_EQ(judge(entry(0).except(entry(1)), "27C", settings), "");
    EXPECT_EQ(judge(entry(1), "27C", settings), ": 'the hours component shall be between 0 and 24'");
    // That a text fails the excluded form is not enough to pass: 25:00 must also be valid in the
    // form that is allowed.
    EXPECT_NE(judge(entry(0).except(entry(1)), "25:00", settings), "") << "it is no time in any form";
    EXPECT_NE(judge(entry(0).except(entry(1)), "2024-13", settings), "");
}

TEST_F(TimeConstraints, OrderYearsAtTheEndsOfTheirRange)
{
    // The year is the lowest one that 32 signed bits hold. Bringing the start to UTC gives 09:00
    // on the same day, so the year is not pushed below that limit.
    EXPECT_EQ(judgeSettings("-2147483648-01-01T10:00+01/2024-01-01T10:00+02"), "");
    // The year 4294967295 has the bits of -1 in 32 bits. If it wrapped, the start would seem to
    // precede 2024 and the interval would pass.
    EXPECT_NE(judgeSettings("+4294967295-01-01/2024-01-01"), "") << "it is not the year -1";
}

} // namespace
} // namespace vyr::test

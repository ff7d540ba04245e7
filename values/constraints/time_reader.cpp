/*
 * Parses the text of a time value from left to right and checks it against flag words that say
 * which form each part must have. readValue picks a reader by the first entry, that reader calls
 * others for dates, times, zones and durations, and atEnd then demands that no text is left. They
 * share two cursors: rest_, the text still to be read, and settings_, the entry that applies now,
 * which is saved and restored where two parts must search the same entries. The flags of a point
 * tell an absent component from a zero. After a false result rest_ may be anywhere, so callers
 * stop there.
 */
#include "values/constraints/time_reader.hpp"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <tuple>

#include "core/primitives/digits.hpp"
#include "values/time/iso_fields.hpp"
#include "values/time/iso_parts.hpp"

namespace vyr {
namespace {

// ---- Flags of an entry ----

// What it is for; also anyTimeForm.
constexpr std::uint32_t forDate = 0x2;
constexpr std::uint32_t forTime = 0x4;
constexpr std::uint32_t forDateTime = 0x8;
constexpr std::uint32_t forInterval = 0x10;
constexpr std::uint32_t forRecurring = 0x20;

namespace date {
// Covers the month, day, week and century bits and two more. When none is set, readDate goes by
// the characters it finds.
constexpr std::uint32_t formIsFixed = 0xFC0;
constexpr std::uint32_t beyondYear = 0x700; // any of the next three
constexpr std::uint32_t month = 0x100;
constexpr std::uint32_t day = 0x200;
constexpr std::uint32_t week = 0x400;
constexpr std::uint32_t century = 0x800;
// Covers the three bits below and 0x1000. With 0x1000 alone, checkYear wants exactly four digits
// and a year from 1582 on.
constexpr std::uint32_t yearIsFixed = 0xF000;
constexpr std::uint32_t proleptic = 0x2000;
constexpr std::uint32_t negative = 0x4000;
constexpr std::uint32_t large = 0x8000; // the next word: digits of the year
} // namespace date

namespace timeOfDay {
// Bits are shared between the kinds: 0x100 is the month of a date but the minutes of a time. The
// kind of an entry must be known before its other bits mean anything.
constexpr std::uint32_t formIsFixed = 0x3C0;
constexpr std::uint32_t fraction = 0x40; // the next word: its digits
constexpr std::uint32_t hours = 0x80;
constexpr std::uint32_t minutes = 0x100;
constexpr std::uint32_t seconds = 0x200;
constexpr std::uint32_t zoneIsFixed = 0x1C00;
constexpr std::uint32_t local = 0x400;
constexpr std::uint32_t utc = 0x800;
constexpr std::uint32_t difference = 0x1000;
constexpr std::uint32_t midnightStarts = 0x4000; // 00:00
constexpr std::uint32_t midnightEnds = 0x8000;   // 24:00
} // namespace timeOfDay

namespace interval {
constexpr std::uint32_t formIsFixed = 0x1C0;
constexpr std::uint32_t start = 0x40;
constexpr std::uint32_t end = 0x80;
constexpr std::uint32_t duration = 0x100;
constexpr std::uint32_t dates = 0x200;
constexpr std::uint32_t times = 0x400;
constexpr std::uint32_t dateTimes = 0x800;
constexpr std::uint32_t recurrenceDigits = 0x1000; // the next word: how many
} // namespace interval

// The second word is a number, not flags, so stepping over an entry by one word too few would read
// a digit count as an entry. The kind is tested along with the flag since 0x1000 asks for a second
// word in a recurring entry, but means a time difference in a time entry.
constexpr bool hasSecondWord(std::uint32_t entry)
{
    return (entry & forRecurring && entry & interval::recurrenceDigits) || (entry & forTime && entry & timeOfDay::fraction) ||
           (entry & forDate && entry & date::large);
}

// ---- The order of points ----

double secondsOfDay(const VyrTimePoint& point)
{
    // The fraction belongs to the smallest component that was read. For 10:30.5 the unit is 60, so
    // the result is 36000 + 1800 + 0.5 * 60 = 37830.
    const double unit = point.flags & VYR_POINT_SECOND ? 1 : point.flags & VYR_POINT_MINUTE ? 60 : 3600;
    const double fraction = point.fraction * std::pow(10.0, -static_cast<double>(point.fractionDigits));
    return point.hour * 3600.0 + point.minute * 60.0 + point.second + fraction * unit;
}

// A date as a number of days since an arbitrary epoch.
double dayNumber(const VyrTimePoint& point)
{
    // The divisions are floored, not truncated, so that years before 1 work too: year 0 gives -365
    // - 1 + 1 - 1 = -366, the length of a leap year.
    const double before = point.year - 1.0;
    const double newYear = before * 365 + std::floor(before / 4) - std::floor(before / 100) + std::floor(before / 400);
    if (point.flags & VYR_POINT_WEEK) {
        // Week 1 has the year's first Thursday. The year 1 began on a Monday.
        const double weekday = newYear - std::floor(newYear / 7) * 7;
        // weekday is 0 for a Monday. If January 1 falls on Friday or later, its week still belongs
        // to the year before. For 2021 newYear is 737790 and weekday 4, so week 1 starts at 737790
        // - 4 + 7 = 737793, which is January 4.
        const double firstMonday = newYear - weekday + (weekday > 3 ? 7 : 0);
        return firstMonday + (point.week - 1) * 7 + point.day - 1;
    }
    // A day of the year comes with month 0, so the loop adds nothing and both forms share this
    // sum: 2023-034 adds 33, and 2023-02-03 adds 2 + 31.
    double day = newYear + point.day - 1;
    for (unsigned month = 1; month < point.month; ++month) day += daysInMonth(point.year, month);
    return day;
}

bool hasZone(const VyrTimePoint& point) { return (point.flags & (VYR_POINT_UTC | VYR_POINT_DIFFERENCE)) != 0; }

// Compares real moments only if both points have a zone and the zones differ; otherwise the parts
// as written decide. Equal points are not before one another.
bool isBefore(const VyrTimePoint& start, const VyrTimePoint& end)
{
    const std::int32_t ahead = minutesAheadOfUtc(start);
    if (!hasZone(start) || !hasZone(end) || ahead == minutesAheadOfUtc(end)) return orderOfPoints(start, end) < 0;
    // 10:00+02:00 is 36000 - 7200 = 28800 and 09:00Z is 32400, so the first comes before the
    // second although its hour is greater. Points without a day both count from day 0.
    const auto moment = [](const VyrTimePoint& point) {
        const double days = point.flags & VYR_POINT_DAY ? dayNumber(point) : 0;
        return days * 86400 + secondsOfDay(point) - minutesAheadOfUtc(point) * 60.0;
    };
    return moment(start) < moment(end);
}

} // namespace

// ---- Faults ----

// The reason is formatted only when the failure is a violation, which it is not after EXCEPT.
template <class... Parts>
[[gnu::cold, gnu::noinline]] bool TimeReader::fail(const Parts&... parts)
{
    // The result is false on both ways out, so a reader can return the call itself.
    if (!check_.breaks(false)) return false;
    TextOut reason = check_.newText();
    (reason << ... << parts);
    check_.leave(Row::propertySettings, reason.text().data());
    return false;
}

// 27C is no hour, but a century: a text that is a time in another form only breaks the settings at hand.
template <class... Parts>
[[gnu::cold, gnu::noinline]] bool TimeReader::failRange(const Parts&... parts)
{
    // Without this test a trial that meets the same bad part would start another trial on the same
    // text, and so on without end.
    if (isTrial_) return false;
    // The trial reads text_, the whole value, because the form may have been mistaken from the
    // first character on. For 27:00 the trial fails at the hours again, and the error is raised
    // below instead of being left as a violation.
    TimeReader trial{check_, text_, anyTime};
    trial.isTrial_ = true;
    if (trial.readValue()) return fail(parts...);
    TextOut reason = check_.newText();
    (reason << ... << parts);
    raise(check_.world, Row::propertySettings, reason.text().data());
}

bool TimeReader::failExpected(std::string_view what, std::string_view component)
{
    // At the end of the text current() gives '\0', which must not get into the message.
    if (rest_.empty()) return fail("expected ", what, ' ', component, " component but found end of value");
    return fail("expected ", what, ' ', component, " component but found \"", current(), '"');
}

bool TimeReader::failYear(std::string_view component, std::string_view state)
{
    return fail("the ", component, " component of the time value is ", state);
}

bool TimeReader::failDigits(std::string_view component, std::size_t found, std::uint32_t wanted)
{
    return fail("the ", component, " component shall have ", found < wanted ? "at least " : "", wanted, " digit(s)");
}

// ---- Characters ----

bool TimeReader::take(char character, std::string_view what, std::string_view component)
{
    // Nothing is consumed on a mismatch, so the message can show the character that was found. An
    // empty rest fails here too, since current() is then '\0'.
    if (current() != character) return failExpected(what, component);
    rest_.remove_prefix(1);
    return true;
}

// Returns the number of digits.
std::size_t TimeReader::readNumber(std::uint32_t& number)
{
    // Takes the whole run of digits, however long. Without any digit the number is 0, so callers
    // must look at the returned count to tell this from a written zero.
    const std::string_view digits = leadingDigits(rest_);
    std::uint64_t sum = 0;
    for (std::size_t i = 0; i < digits.size(); ++i) {
        sum = sum * 10 + static_cast<std::uint64_t>(digits[i] - '0');
        // Tested after each digit, so the 64-bit sum itself can't overflow. 4294967295 still fits;
        // 4294967296 raises at its last digit, with i = 9.
        if (sum > UINT32_MAX) raise(check_.world, Row::integerTooLong, i);
    }
    number = static_cast<std::uint32_t>(sum);
    rest_.remove_prefix(digits.size());
    return digits.size();
}

bool TimeReader::readDigits(std::string_view component, std::uint32_t count, std::uint32_t& number)
{
    // A run that is too long fails as a whole: a month written as 123 is not read as 12 with a 3
    // left over.
    const std::size_t found = readNumber(number);
    return found == count || failDigits(component, found, count);
}

bool TimeReader::readField(std::string_view component, std::uint32_t count, std::uint32_t least, std::uint32_t most,
                           std::uint16_t& field)
{
    std::uint32_t number = 0;
    if (!readDigits(component, count, number)) return false;
    // A wrong number of digits only breaks the settings, but a number out of range may end the
    // call, see failRange. The limits passed in this class are at most 366, so the cast below
    // loses nothing.
    if (number < least || number > most)
        return failRange("the ", component, " component shall be between ", least, " and ", most);
    field = static_cast<std::uint16_t>(number);
    return true;
}

// ---- Settings ----

void TimeReader::skipEntry()
{
    // count is in entries, not words, so it falls by one even when the pointer moves by two.
    settings_.entry += hasSecondWord(*settings_.entry) ? 2 : 1;
    --settings_.count;
}

// The flags for a part of this kind; 0: it may have any form.
std::uint32_t TimeReader::formOfNext(std::uint32_t kind)
{
    while (settings_.count > 1 && !(*settings_.entry & kind)) skipEntry();
    // The loop stops at the last entry even if that is of another kind, so settings_.entry stays
    // readable.
    if (!(*settings_.entry & kind)) return 0;
    // An entry that names its kind and nothing else restricts no part.
    if (*settings_.entry & ~kind) isFixed_ = true;
    // The entry is not skipped after use: readTime and checkYear still take its second word from
    // settings_.entry[1].
    return *settings_.entry;
}

// ---- Dates ----

bool TimeReader::readYear(VyrTimePoint& point, std::uint32_t form)
{
    const std::string_view component = form & date::century ? "century" : "year";
    bool isNegative = false;
    if (form & date::negative && current() != '-') return failYear(component, "not negative");
    if (form & date::large && !isCurrent("+-"))
        return fail("the \"+\" sign shall be specified for the \"Large\" ", component, " component");
    // The tests above made sure that a required sign is there. If the year is fixed but neither
    // negative nor large, a sign stays in the text and leads to the failure for missing digits
    // below.
    if (form & (date::negative | date::large) || (!(form & date::yearIsFixed) && isCurrent("+-"))) {
        isNegative = current() == '-';
        rest_.remove_prefix(1);
    }

    std::uint32_t number = 0;
    const std::size_t digits = readNumber(number);
    if (digits == 0) return current() == '-' ? failYear(component, "negative") : failExpected("digits for", component);
    // A negative year may be one greater in magnitude: -2147483648 is accepted, 2147483648 without
    // the minus is not.
    if (number > std::uint32_t{INT32_MAX} + isNegative) raise(check_.world, Row::integerTooLong, digits);
    // Negated while unsigned, since 2147483648 has no positive counterpart in 32 signed bits.
    const auto value = static_cast<std::int32_t>(isNegative ? 0 - number : number);

    const bool isCentury = form & date::century || (!(form & date::formIsFixed) && current() == 'C');
    if (isCentury) {
        if (!take('C', "\"C\" designator for", component)) return false;
        point.flags |= VYR_POINT_CENTURY;
        point.century = value;
    } else {
        point.flags |= VYR_POINT_YEAR;
        point.year = value;
    }
    return checkYear(component, form, isCentury, number, digits);
}

// Whether the settings allow a year or century, and this number of digits. number: without its sign.
bool TimeReader::checkYear(std::string_view component, std::uint32_t form, bool isCentury, std::uint32_t number,
                           std::size_t digits)
{
    const std::uint32_t digitsOfYear = form & date::large ? settings_.entry[1] : 4;
    // A century is a year without its last two digits: 2 digits instead of 4, or 4 if the settings
    // want years of 6. The minimum keeps the subtraction from wrapping when the second word is
    // below 2.
    const std::uint32_t wanted = isCentury ? digitsOfYear - std::min(digitsOfYear, std::uint32_t{2}) : digitsOfYear;
    if (digits < wanted) return failDigits(component, digits, wanted);
    if (form & date::negative) {
        const std::uint32_t most = isCentury ? 99 : 9999;
        if (digits != wanted) return failDigits(component, digits, wanted);
        // number has no sign here, so this accepts -0001 to -9999, or -01C to -99C, and rejects a
        // negative zero.
        if (number >= 1 && number <= most) return true;
        return fail("the negative ", component, " component shall be between -1 and -", most);
    }
    // A year that is not fixed may have more than four digits, but the test above has already
    // refused fewer.
    if (digits > wanted) return !(form & date::yearIsFixed) || failDigits(component, digits, wanted);
    if (!(form & date::yearIsFixed)) return true;
    // The Gregorian calendar began in 1582, so 1581 is the last proleptic year. 14C is the last
    // century wholly before it; 15C contains 1582 and counts as not proleptic.
    const bool isProleptic = number <= (isCentury ? 14u : 1581u);
    if (isProleptic == ((form & date::proleptic) != 0)) return true;
    return failYear(component, isProleptic ? "in proleptic Gregorian Calendar" : "not in proleptic Gregorian Calendar");
}

bool TimeReader::readDate(VyrTimePoint& point)
{
    const std::uint32_t form = formOfNext(forDate);
    const bool isFixed = form & date::formIsFixed;
    if (!readYear(point, form)) return false;
    if (point.flags & VYR_POINT_CENTURY) return true;
    // A fixed form decides by its flags whether more must follow the year; a free one decides by
    // whether a separator is there. The same pattern returns for the day and in readTime.
    if (isFixed ? !(form & date::beyondYear) : current() != '-') return true;
    const std::string_view next = form & date::week ? "week" : isFixed && !(form & date::month) ? "day" : "month";
    if (!take('-', "\"-\" separator for", next)) return false;

    // In a free form the number of digits tells the two apart: 2024-06 is a month, 2024-060 a day
    // of the year.
    const std::size_t digits = leadingDigits(rest_).size();
    const bool hasWeek = form & date::week || (!isFixed && current() == 'W');
    if (hasWeek) {
        if (!take('W', "\"W\" week designator for", "week") || !readField("week", 2, 1, 53, point.week)) return false;
        point.flags |= VYR_POINT_WEEK;
    } else if (form & date::month || (!isFixed && digits == 2)) {
        if (!readField("month", 2, 1, 12, point.month)) return false;
        point.flags |= VYR_POINT_MONTH;
    } else {
        if (!readField("day of the year", 3, 1, 366, point.day)) return false;
        point.flags |= VYR_POINT_DAY;
        return true;
    }

    if (isFixed ? !(form & date::day) : current() != '-') return true;
    if (!take('-', "\"-\" separator for", "day")) return false;
    point.flags |= VYR_POINT_DAY;
    if (hasWeek) return readField("day of the week", 1, 1, 7, point.day);
    std::uint32_t day = 0;
    if (!readDigits("day of the month", 2, day)) return false;
    // The limit depends on the year and the month, both read by now and the month known to be
    // within 1 to 12. 2023-02-29 fails because last is 28.
    const unsigned last = daysInMonth(point.year, point.month);
    if (day < 1 || day > last) return failRange("the day of the month ", point.month, " shall be between 1 and ", last);
    point.day = static_cast<std::uint16_t>(day);
    return true;
}

// ---- Times of day ----

bool TimeReader::readTime(VyrTimePoint& point, bool isEnd)
{
    const std::uint32_t form = formOfNext(forTime);
    const std::uint32_t fractionDigits = form & timeOfDay::fraction ? settings_.entry[1] : 0;
    const bool isFixed = form & timeOfDay::formIsFixed;
    // The hours may be 24, but only for the end of the day: 24:00:00 passes, 24:01 does not. Each
    // later component is tested as soon as it is read.
    const auto onlyZeros = [&](std::uint32_t number, std::string_view part) {
        return point.hour != 24 || number == 0 ||
               failRange("the ", part, " in the value representing the end of day shall contain only zeros");
    };

    if (!isFixed || form & timeOfDay::hours) {
        if (!readField("hours", 2, 0, 24, point.hour)) return false;
        point.flags |= VYR_POINT_HOUR;
    }
    if (isFixed ? form & timeOfDay::minutes : current() == ':') {
        if (!take(':', "\":\" separator for", "minutes") || !readField("minutes", 2, 0, 59, point.minute)) return false;
        point.flags |= VYR_POINT_MINUTE;
        if (!onlyZeros(point.minute, "minutes")) return false;
    }
    if (isFixed ? form & timeOfDay::seconds : point.flags & VYR_POINT_MINUTE && current() == ':') {
        // 60 is allowed for a leap second.
        if (!take(':', "\":\" separator for", "seconds") || !readField("seconds", 2, 0, 60, point.second)) return false;
        point.flags |= VYR_POINT_SECOND;
        if (!onlyZeros(point.second, "seconds")) return false;
    }
    if (isFixed ? form & timeOfDay::fraction : isCurrent(".,")) {
        if (!isCurrent(".,")) return failExpected("", "fraction");
        rest_.remove_prefix(1);
        // The digits are kept as an integer with their count, since leading zeros would be lost
        // otherwise: .05 is 5 with 2 digits, .5 is 5 with 1.
        point.fractionDigits = static_cast<std::uint32_t>(readNumber(point.fraction));
        // A fixed form wants exactly the digits of its second word; a free one is content with one
        // or more.
        if (isFixed ? point.fractionDigits != fractionDigits : point.fractionDigits == 0)
            return fail("the decimal fraction component shall have ", isFixed ? fractionDigits : 1, " digit(s)");
        point.flags |= VYR_POINT_FRACTION;
        if (!onlyZeros(point.fraction, "decimal fraction")) return false;
    }
    return readZone(point, form, isEnd) && checkMidnight(point, form);
}

// Whether midnight is written as the settings want it: as 00:00 or as 24:00.
bool TimeReader::checkMidnight(const VyrTimePoint& point, std::uint32_t form)
{
    // The flag is needed because hour is also 0 when no hours were read. The remainder makes 0 and
    // 24 both count.
    const bool isMidnight =
        point.flags & VYR_POINT_HOUR && point.hour % 24 == 0 && !point.minute && !point.second && !point.fraction;
    if (!isMidnight) {
        // After EXCEPT, settings that say nothing else exclude no other time.
        const bool isAboutMidnight = form & (timeOfDay::midnightStarts | timeOfDay::midnightEnds);
        const bool isAboutMore = form & (timeOfDay::formIsFixed | timeOfDay::zoneIsFixed);
        // False here reports no fault. The time just isn't among those that the settings describe.
        return !(check_.negated && isAboutMidnight && !isAboutMore);
    }
    if (form & timeOfDay::midnightStarts && point.hour == 24)
        return fail("the value shall represent midnight at the start of a day.");
    if (form & timeOfDay::midnightEnds && point.hour == 0)
        return fail("the value shall represent midnight at the end of a day.");
    return true;
}

bool TimeReader::readZone(VyrTimePoint& point, std::uint32_t form, bool isEnd)
{
    const bool isFree = !(form & timeOfDay::zoneIsFixed);
    if (form & timeOfDay::local && isCurrent("Z+-")) return fail("the value shall specify local time only");
    if (form & timeOfDay::utc || (isFree && current() == 'Z')) {
        if (current() != 'Z') return fail("the value shall specify UTC time only");
        rest_.remove_prefix(1);
        point.flags |= VYR_POINT_UTC;
        return true;
    }
    // isEnd is set for the end of an interval that also has a start, and such a point may omit its
    // difference even where the settings ask for one.
    const bool mustHave = form & timeOfDay::difference && !isEnd;
    // Without a sign there is no zone to read; whatever else follows is left to the caller.
    if (!mustHave && !((isFree || isEnd) && isCurrent("+-"))) return true;

    if (!isCurrent("+-")) return failExpected("digits for", "time difference");
    point.zoneNegative = current() == '-';
    rest_.remove_prefix(1);
    std::uint32_t hours = 0;
    if (!readDigits("time difference", 2, hours)) return false;
    point.flags |= VYR_POINT_DIFFERENCE;
    point.zoneHours = static_cast<std::uint16_t>(hours);
    if (current() == ':') {
        rest_.remove_prefix(1);
        if (!readField("minutes in time difference", 2, 0, 59, point.zoneMinutes)) return false;
        point.zoneFlags = VYR_ZONE_MINUTES;
    }
    // Tested on hours and minutes together, hence after both are stored: +15:00 is 900 minutes and
    // passes, +15:30 is 930 and does not.
    if (std::abs(minutesAheadOfUtc(point)) > 900)
        return failRange("ASN.1 supports time differences from UTC in the range -15 to +15 hours only");
    return true;
}

bool TimeReader::readDateTime(VyrTimePoint& point, bool isEnd)
{
    // If there is no entry for the date, its search runs on to the last entry and may pass that of
    // the time. The time therefore starts again from the same place.
    const TimeSettings settings = settings_;
    if (!readDate(point) || !take('T', "'T' designator for", "time")) return false;
    settings_ = settings;
    if (!readTime(point, isEnd)) return false;
    // 2024-06T10 gets here: each half is well formed, but an hour needs a day to belong to.
    if (point.flags & VYR_POINT_HOUR && !(point.flags & VYR_POINT_DAY))
        return failRange(
            "A time of day component shall be absent because a day is not specified in the date component in the time "
            "value");
    return true;
}

// ---- Durations ----

// The number in front of a designator, and its fraction.
bool TimeReader::readAmount(VyrDuration& duration, std::uint32_t& number)
{
    const std::string_view digits = leadingDigits(rest_);
    readNumber(number);
    // A single 0 is a valid amount, 05 is not.
    if (digits.size() > 1 && digits[0] == '0')
        return fail("the integral part of a designation shall not contain leading zeros");
    if (!isCurrent(".,")) return true;
    rest_.remove_prefix(1);
    duration.fractionDigits = static_cast<std::uint32_t>(readNumber(duration.fraction));
    if (duration.fractionDigits == 0) return fail("expected one or more digits");
    duration.flags |= VYR_DURATION_FRACTION;
    return true;
}

bool TimeReader::readDuration(VyrDuration& duration)
{
    duration = {};
    if (!take('P', "\"P\" designator for", "duration")) return false;
    // The designators that may come next, used both for the test and in the message. Each list
    // starts with the two fraction marks, so that they can be cut off once a fraction was read.
    std::string_view allowed = ".,YMDWT";
    std::span<const DurationField> fields = dateFields;
    std::uint32_t last = 0;
    for (bool isAfterT = false;; isAfterT = false) {
        // Switches to the time fields at most once; a second T is left in the text and ends the
        // loop. The switch gives M its other meaning, and replaces the list chosen after the
        // previous field.
        if (current() == 'T' && fields.data() != timeFields.data()) {
            rest_.remove_prefix(1);
            fields = timeFields;
            allowed = ".,HMS";
            isAfterT = true;
        }
        if (leadingDigits(rest_).empty()) {
            if (isAfterT) return fail("expected one or more digits");
            break;
        }
        std::uint32_t number = 0;
        if (!readAmount(duration, number)) return false;
        const bool hasFraction = duration.flags & VYR_DURATION_FRACTION;
        if (hasFraction) allowed.remove_prefix(2); // no second one

        // The designator must be one of the current fields and also in allowed, which keeps the
        // order: after 2M in P2M1Y only D may follow, so the Y is refused.
        const auto field = std::ranges::find(fields, current(), &DurationField::designator);
        if (field == fields.end() || !isCurrent(allowed)) {
            if (rest_.empty()) return fail("expected one of \"", allowed, "\" characters but found end of value");
            return fail("expected one of \"", allowed, "\" characters but found \"", current(), '"');
        }
        rest_.remove_prefix(1);
        duration.*field->value = number;
        last = field->flag;
        // A zero amount leaves no flag unless it is the last one, which gets its flag after the
        // loop: P0Y3M has months only, while P0D still has days.
        if (number != 0 || hasFraction) duration.flags |= last;

        // Nothing may follow a fraction, weeks or seconds. Any text left over is for the caller to
        // judge.
        if (hasFraction || last == VYR_DURATION_WEEKS || last == VYR_DURATION_SECONDS) break;
        if (last == VYR_DURATION_DAYS && current() != 'T') break;
        allowed = last == VYR_DURATION_YEARS    ? ".,MD"
                  : last == VYR_DURATION_MONTHS ? ".,D"
                  : last == VYR_DURATION_HOURS  ? ".,MS"
                                                : ".,S";
    }
    if (last == 0) return fail("at least one number and its designator shall be present in the duration");
    duration.flags |= last;
    return true;
}

// ---- Intervals ----

bool TimeReader::readAnyPoint(VyrTimePoint& point, bool isEnd)
{
    // Looks no further than the solidus, so that the end of an interval doesn't influence how its
    // start is read.
    const std::string_view text = rest_.substr(0, rest_.find('/'));
    if (text.find('T') != text.npos) return readDateTime(point, isEnd);
    if (text.ends_with('C')) return readYear(point, formOfNext(forDate));
    // 10Z is too short for a year and 10:30 has a colon, so both are times. Of the rest, 2024 has
    // four leading digits and is a date, while 10+02 has two and is a time.
    if (text.size() < 4 || text.find(':') != text.npos) return readTime(point, isEnd);
    const bool startsWithYear = isCurrent("+-") || leadingDigits(text).size() >= 4;
    return startsWithYear ? readDate(point) : readTime(point, isEnd);
}

// The entries of the points follow that of the interval, and apply to both.
bool TimeReader::readIntervalPoint(VyrTimePoint& point, std::uint32_t interval, bool isEnd)
{
    const std::uint32_t kinds = interval & (interval::dates | interval::times | interval::dateTimes);
    const TimeSettings settings = settings_;
    // Moves past the entry of the interval to those of its points. If none follow, a lone kind
    // takes its place, which leaves every part free. The parameter is a reference because
    // settings_ keeps its address, so it must be one of the constants, not a temporary.
    const auto use = [&](const std::uint32_t& entry) {
        if (settings_.count > 1)
            skipEntry();
        else
            settings_ = {&entry, 1};
    };
    bool isRead;
    if (kinds & interval::dateTimes) {
        use(forDateTime);
        isRead = readDateTime(point, isEnd);
    } else if (kinds == interval::dates) {
        use(forDate);
        isRead = readDate(point);
    } else if (kinds == interval::times) {
        use(forTime);
        isRead = readTime(point, isEnd);
    } else {
        use(anyTimeForm);
        isRead = readAnyPoint(point, isEnd);
    }
    // Puts the interval's entry back, so that the end point goes through the same entries as the
    // start point.
    settings_ = settings;
    return isRead;
}

bool TimeReader::readInterval()
{
    const std::uint32_t entry = *settings_.entry;
    // An entry of another kind, such as anyTimeForm, says nothing about the interval, and its bits
    // must not be taken for interval flags.
    const std::uint32_t form = entry & (forInterval | forRecurring) ? entry : 0;
    if (form & interval::formIsFixed) isFixed_ = true;
    const auto takeSolidus = [this] { return take('/', "solidus (\"/\")", ""); };

    bool hasStart = false;
    bool hasEnd = false;
    if (form & interval::formIsFixed) {
        if (form & interval::start) {
            if (!readIntervalPoint(start, form, false) || !takeSolidus()) return false;
            hasStart = true;
        }
        if (form & interval::duration && !readDuration(duration)) return false;
        if (form & interval::end) {
            // A start has already consumed the solidus; after a duration it is still to come.
            if (!hasStart && !takeSolidus()) return false;
            if (!readIntervalPoint(end, form, hasStart)) return false;
            hasEnd = true;
        }
    } else {
        hasStart = current() != 'P';
        if (!(hasStart ? readIntervalPoint(start, form, false) : readDuration(duration))) return false;
        // A duration alone is a complete interval.
        if (!hasStart && current() != '/') return true;
        if (!takeSolidus()) return false;
        if (current() == 'P') {
            return hasStart ? readDuration(duration) : fail("durations incorrectly specified as the start and end points");
        }
        if (!readIntervalPoint(end, form, hasStart)) return false;
        hasEnd = true;
    }
    if (!hasStart || !hasEnd) return true;

    // Must come before isBefore, which compares the points part by part and needs the same parts
    // in both.
    if (!formInterval(start, end))
        return fail(
            "the start and end points of the interval value shall have the same time properties except a time difference "
            "can be omitted in the end point if it is the same as in the start point");
    return isBefore(start, end) || fail("The start point in the interval value must chronologically precede the end point");
}

bool TimeReader::readRecurring()
{
    if (!take('R', "\"R\" designator for", "recurring interval")) return false;
    // The recurrences are counted as digits and skipped, not converted, so a long number can't
    // raise integerTooLong.
    const std::size_t digits = leadingDigits(rest_).size();
    if (*settings_.entry & forRecurring && *settings_.entry & interval::recurrenceDigits) {
        isFixed_ = true;
        const std::uint32_t wanted = settings_.entry[1];
        // A second word of 0 allows no digits at all: R/ passes, R5/ does not.
        if (digits != wanted && wanted == 0)
            return fail(
                "the recurring interval shall not contain recurrence digits because the \"Recurrence\" property setting is "
                "\"Unlimited\"");
        if (digits != wanted) return fail("the number of recurrences component shall have ", wanted, " digit(s)");
    }
    rest_.remove_prefix(digits);
    return take('/', "solidus (\"/\")", "") && readInterval();
}

// ---- Values ----

bool TimeReader::readAnyForm()
{
    // R is tested first because a recurring interval contains a solidus too. P is tested by itself
    // since a lone duration has none.
    if (current() == 'R') return readRecurring();
    if (current() == 'P' || rest_.find('/') != rest_.npos) return readInterval();
    isPoint = true;
    return readAnyPoint(start, false);
}

// The readers stop at the first character they can't use, so trailing text as in 10:00x is noticed
// only here.
bool TimeReader::atEnd() { return rest_.empty() || fail("extra characters at the end of time value: \"", rest_, '"'); }

bool TimeReader::readValue()
{
    // Copied before reading, since the readers move settings_.
    const std::uint32_t entry = *settings_.entry;
    const auto read = [&] {
        // An entry for both dates and times, but not for their combination, doesn't settle the
        // kind, so the text must.
        const bool isDateOrTime = entry & forDate && entry & forTime && !(entry & forDateTime);
        if (entry & anyTimeForm || isDateOrTime) return readAnyForm();
        isFixed_ = true;
        isPoint = true;
        if (entry & forDateTime) return readDateTime(start, false);
        if (entry & forDate) return readDate(start);
        if (entry & forTime) return readTime(start, false);
        isPoint = false;
        if (entry & forInterval) return readInterval();
        if (entry & forRecurring) return readRecurring();
        raise(check_.world, Row::nullInInput);
    };
    return read() && atEnd();
}

// ---- Order ----

int orderOfPoints(const VyrTimePoint& a, const VyrTimePoint& b)
{
    // Fractions are compared at the same number of digits: .5 against .45 becomes 50 against 45.
    const std::uint32_t digits = std::max(a.fractionDigits, b.fractionDigits);
    const auto parts = [digits](const VyrTimePoint& point) {
        // As a number of so many digits. One beyond 32 bits is greater than any other.
        std::uint64_t fraction = point.fraction;
        // A zero or a fraction already beyond 32 bits needs no more scaling, which also keeps the
        // product within 64 bits however many digits there are.
        for (std::uint32_t i = point.fractionDigits; i < digits && fraction != 0 && fraction <= UINT32_MAX; ++i) fraction *= 10;
        return std::tuple{point.century, point.year,   point.week,   point.month, point.day,
                          point.hour,    point.minute, point.second, fraction};
    };
    return parts(a) < parts(b) ? -1 : parts(a) > parts(b) ? 1 : 0;
}

} // namespace vyr

// The functions of time.h for the date and time types of XML Schema (part 2, 3.2.6 to 3.2.14).
#include <cstdlib>
#include <string_view>

#include "core/primitives/digits.hpp"
#include "values/time/conversion.hpp"
#include "values/time/take.hpp"
#include "vyr/time.h"

using namespace vyr;

namespace {

constexpr std::int32_t mostZone = 14 * 60;

// ---- Writing: each function returns whether its numbers can be written ----

template <class Write>
int write(VyrGlobal* world, char** text, Write&& put)
{
    return anyNull(world, text) ? VYR_RC_TIME_RANGE : deliverText(*world, text, put);
}

// Two digits after a separator.
bool putPair(TextOut& out, std::string_view separator, std::int32_t number, std::int32_t least, std::int32_t most)
{
    if (number < least || number > most) return false;
    (out << separator).padded(static_cast<std::uint32_t>(number), 2);
    return true;
}
bool putMonth(TextOut& out, std::string_view separator, std::int32_t month) { return putPair(out, separator, month, 1, 12); }
bool putDay(TextOut& out, std::string_view separator, std::int32_t day) { return putPair(out, separator, day, 1, 31); }

bool putYear(TextOut& out, std::int32_t year)
{
    if (year < 0) out << '-';
    out.padded(year < 0 ? -static_cast<std::uint32_t>(year) : static_cast<std::uint32_t>(year), 4);
    return year != 0;
}

bool putDate(TextOut& out, std::int32_t year, std::int32_t month, std::int32_t day)
{
    return putYear(out, year) && putMonth(out, "-", month) && putDay(out, "-", day);
}

bool putFraction(TextOut& out, const char* digits, std::uint32_t length)
{
    if (length == 0) return true;
    if (!digits) return false;
    const std::string_view fraction{digits, length};
    out << '.' << fraction;
    return leadingDigits(fraction).size() == length;
}

bool putTime(TextOut& out, std::int32_t hours, std::int32_t minutes, std::int32_t seconds, const char* fraction,
             std::uint32_t fractionLength)
{
    const bool midnight = minutes == 0 && seconds == 0 && fractionLength == 0;
    return putPair(out, "", hours, 0, midnight ? 24 : 23) && putPair(out, ":", minutes, 0, 59) &&
           putPair(out, ":", seconds, 0, 60) && putFraction(out, fraction, fractionLength);
}

bool putZone(TextOut& out, std::int32_t zone)
{
    if (zone == VYR_XSD_NO_ZONE) return true;
    if (zone == VYR_XSD_UTC) {
        out << 'Z';
        return true;
    }
    if (zone < -mostZone || zone > mostZone) return false;
    return putPair(out, zone < 0 ? "-" : "+", std::abs(zone) / 60, 0, 14) && putPair(out, ":", std::abs(zone) % 60, 0, 59);
}

// ---- Reading: each function takes its part off the front of the text, and returns whether it is there ----

template <class Take, class... Results>
int read(const VyrGlobal* world, const char* text, Take&& take, const Results*... results)
{
    if (anyNull(world, text, results...)) return VYR_RC_TIME_RANGE;
    std::string_view rest{text};
    return take(rest) ? VYR_RC_SUCCESS : VYR_RC_TIME_RANGE;
}

bool takePair(std::string_view& text, std::string_view separator, std::int32_t& number, std::int32_t least = 0,
              std::int32_t most = 99)
{
    if (!takePrefix(text, separator) || leadingDigits(text).size() != 2) return false;
    number = static_cast<std::int32_t>(*takeDigits(text, 2));
    return number >= least && number <= most;
}
bool takeMonth(std::string_view& text, std::string_view separator, std::int32_t& month)
{
    return takePair(text, separator, month, 1, 12);
}
bool takeDay(std::string_view& text, std::string_view separator, std::int32_t& day)
{
    return takePair(text, separator, day, 1, 31);
}

bool takeYear(std::string_view& text, std::int32_t& year)
{
    const bool negative = takePrefix(text, "-");
    if (leadingDigits(text).size() < 4) return false;
    year = takeMagnitude(text, negative).value_or(0);
    return year != 0;
}

bool takeDate(std::string_view& text, std::int32_t& year, std::int32_t& month, std::int32_t& day)
{
    return takeYear(text, year) && takeMonth(text, "-", month) && takeDay(text, "-", day);
}

// Where digits follow a decimal point, they are the fraction.
void takeFraction(std::string_view& text, const char*& fraction, std::uint32_t& fractionLength)
{
    fraction = nullptr;
    fractionLength = 0;
    if (!takePrefix(text, ".")) return;
    const std::string_view digits = leadingDigits(text);
    if (digits.empty()) return;
    fraction = digits.data();
    fractionLength = static_cast<std::uint32_t>(digits.size());
    text.remove_prefix(digits.size());
}

bool takeTime(std::string_view& text, std::int32_t& hours, std::int32_t& minutes, std::int32_t& seconds, const char*& fraction,
              std::uint32_t& fractionLength)
{
    if (!takePair(text, "", hours) || !takePair(text, ":", minutes) || !takePair(text, ":", seconds)) return false;
    takeFraction(text, fraction, fractionLength);
    return true;
}

bool takeZone(std::string_view& text, std::int32_t& zone)
{
    zone = text.empty() ? VYR_XSD_NO_ZONE : VYR_XSD_UTC;
    if (text.empty() || takePrefix(text, "Z")) return true;
    const bool negative = text.starts_with('-');
    std::int32_t hours = 0;
    std::int32_t minutes = 0;
    if (!takePair(text, negative ? "-" : "+", hours) || !takePair(text, ":", minutes)) return false;
    zone = (hours * 60 + minutes) * (negative ? -1 : 1);
    return std::abs(zone) <= mostZone;
}

// Consumes a number and its designator; gives 0 and consumes nothing when there is none. Seconds may end with a decimal point,
// which is left for the fraction. False when the number exceeds 32 bits.
bool takePart(std::string_view& text, char designator, std::int32_t& number)
{
    number = 0;
    std::string_view rest = text;
    if (leadingDigits(rest).empty()) return true;
    const auto found = takeMagnitude(rest, false);
    if (!found) return false;
    if (!rest.starts_with(designator) && !(designator == 'S' && rest.starts_with('.'))) return true;
    number = *found;
    text = rest.substr(rest[0] == designator);
    return true;
}

} // namespace

// ---- Date and time ----

int vyrIntsToDateTime(VyrGlobal* world, std::int32_t year, std::int32_t month, std::int32_t day, std::int32_t hours,
                      std::int32_t minutes, std::int32_t seconds, const char* fraction, std::uint32_t fractionLength,
                      std::int32_t zone, char** text)
{
    return write(world, text, [&](TextOut& out) {
        return putDate(out, year, month, day) && putTime(out << 'T', hours, minutes, seconds, fraction, fractionLength) &&
               putZone(out, zone);
    });
}

int vyrDateTimeToInts(VyrGlobal* world, const char* text, std::int32_t* year, std::int32_t* month, std::int32_t* day,
                      std::int32_t* hours, std::int32_t* minutes, std::int32_t* seconds, const char** fraction,
                      std::uint32_t* fractionLength, std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) {
        return takeDate(rest, *year, *month, *day) && takePrefix(rest, "T") &&
               takeTime(rest, *hours, *minutes, *seconds, *fraction, *fractionLength) && takeZone(rest, *zone);
    };
    return read(world, text, take, year, month, day, hours, minutes, seconds, fraction, fractionLength, zone);
}

int vyrIntsToTime(VyrGlobal* world, std::int32_t hours, std::int32_t minutes, std::int32_t seconds, const char* fraction,
                  std::uint32_t fractionLength, std::int32_t zone, char** text)
{
    return write(world, text, [&](TextOut& out) {
        return putTime(out, hours, minutes, seconds, fraction, fractionLength) && putZone(out, zone);
    });
}

int vyrTimeToInts(VyrGlobal* world, const char* text, std::int32_t* hours, std::int32_t* minutes, std::int32_t* seconds,
                  const char** fraction, std::uint32_t* fractionLength, std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) {
        return takeTime(rest, *hours, *minutes, *seconds, *fraction, *fractionLength) && takeZone(rest, *zone);
    };
    return read(world, text, take, hours, minutes, seconds, fraction, fractionLength, zone);
}

// ---- Dates ----

int vyrIntsToDate(VyrGlobal* world, std::int32_t year, std::int32_t month, std::int32_t day, std::int32_t zone, char** text)
{
    return write(world, text, [&](TextOut& out) { return putDate(out, year, month, day) && putZone(out, zone); });
}

int vyrDateToInts(VyrGlobal* world, const char* text, std::int32_t* year, std::int32_t* month, std::int32_t* day,
                  std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) { return takeDate(rest, *year, *month, *day) && takeZone(rest, *zone); };
    return read(world, text, take, year, month, day, zone);
}

int vyrIntsToGYearMonth(VyrGlobal* world, std::int32_t year, std::int32_t month, std::int32_t zone, char** text)
{
    return write(world, text,
                 [&](TextOut& out) { return putYear(out, year) && putMonth(out, "-", month) && putZone(out, zone); });
}

int vyrGYearMonthToInts(VyrGlobal* world, const char* text, std::int32_t* year, std::int32_t* month, std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) {
        return takeYear(rest, *year) && takeMonth(rest, "-", *month) && takeZone(rest, *zone);
    };
    return read(world, text, take, year, month, zone);
}

int vyrIntsToGYear(VyrGlobal* world, std::int32_t year, std::int32_t zone, char** text)
{
    return write(world, text, [&](TextOut& out) { return putYear(out, year) && putZone(out, zone); });
}

int vyrGYearToInts(VyrGlobal* world, const char* text, std::int32_t* year, std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) { return takeYear(rest, *year) && takeZone(rest, *zone); };
    return read(world, text, take, year, zone);
}

int vyrIntsToGMonthDay(VyrGlobal* world, std::int32_t month, std::int32_t day, std::int32_t zone, char** text)
{
    return write(world, text,
                 [&](TextOut& out) { return putMonth(out, "--", month) && putDay(out, "-", day) && putZone(out, zone); });
}

int vyrGMonthDayToInts(VyrGlobal* world, const char* text, std::int32_t* month, std::int32_t* day, std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) {
        return takeMonth(rest, "--", *month) && takeDay(rest, "-", *day) && takeZone(rest, *zone);
    };
    return read(world, text, take, month, day, zone);
}

int vyrIntsToGMonth(VyrGlobal* world, std::int32_t month, std::int32_t zone, char** text)
{
    return write(world, text, [&](TextOut& out) { return putMonth(out, "--", month) && putZone(out, zone); });
}

int vyrGMonthToInts(VyrGlobal* world, const char* text, std::int32_t* month, std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) { return takeMonth(rest, "--", *month) && takeZone(rest, *zone); };
    return read(world, text, take, month, zone);
}

int vyrIntsToGDay(VyrGlobal* world, std::int32_t day, std::int32_t zone, char** text)
{
    return write(world, text, [&](TextOut& out) { return putDay(out, "---", day) && putZone(out, zone); });
}

int vyrGDayToInts(VyrGlobal* world, const char* text, std::int32_t* day, std::int32_t* zone)
{
    const auto take = [&](std::string_view& rest) { return takeDay(rest, "---", *day) && takeZone(rest, *zone); };
    return read(world, text, take, day, zone);
}

// ---- Durations ----

int vyrIntsToDuration(VyrGlobal* world, std::uint8_t negative, std::int32_t years, std::int32_t months, std::int32_t days,
                      std::int32_t hours, std::int32_t minutes, std::int32_t seconds, const char* fraction,
                      std::uint32_t fractionLength, char** text)
{
    return write(world, text, [&](TextOut& out) {
        const auto put = [&out](std::int32_t number, char designator) {
            if (number) out << number << designator;
        };
        const bool withSeconds = seconds || fractionLength;
        const bool withTime = hours || minutes || withSeconds;
        if (!years && !months && !days && !withTime) {
            out << "PT0S";
            return true;
        }
        out << (negative ? "-P" : "P");
        put(years, 'Y');
        put(months, 'M');
        put(days, 'D');
        if (withTime) out << 'T';
        put(hours, 'H');
        put(minutes, 'M');
        if (!withSeconds) return true;
        const bool good = putFraction(out << seconds, fraction, fractionLength);
        out << 'S';
        return good;
    });
}

int vyrDurationToInts(VyrGlobal* world, const char* text, std::uint8_t* negative, std::int32_t* years, std::int32_t* months,
                      std::int32_t* days, std::int32_t* hours, std::int32_t* minutes, std::int32_t* seconds,
                      const char** fraction, std::uint32_t* fractionLength)
{
    const auto take = [&](std::string_view& rest) {
        *negative = takePrefix(rest, "-");
        if (!takePrefix(rest, "P") || (leadingDigits(rest).empty() && !rest.starts_with('T'))) return false;
        if (!takePart(rest, 'Y', *years) || !takePart(rest, 'M', *months) || !takePart(rest, 'D', *days)) return false;
        const bool withTime = takePrefix(rest, "T");
        std::string_view time = withTime ? rest : "";
        if (!takePart(time, 'H', *hours) || !takePart(time, 'M', *minutes) || !takePart(time, 'S', *seconds)) return false;
        const bool point = time.starts_with('.');
        takeFraction(time, *fraction, *fractionLength);
        return !point || *fraction;
    };
    return read(world, text, take, negative, years, months, days, hours, minutes, seconds, fraction, fractionLength);
}

#include "values/time/clock_time.hpp"

#include <algorithm>

#include "core/primitives/digits.hpp"
#include "vyr/world.h"

namespace vyr {
namespace {

// In VyrGlobal.compatFlags: under DER and CER the zone may be written "z".
constexpr std::uint32_t lowerCaseZone = 0x8000;

constexpr std::uint64_t powerOfTen(std::uint32_t exponent)
{
    std::uint64_t power = 1;
    while (exponent-- > 0) power *= 10;
    return power;
}

// The milliseconds that a fraction of an hour, a minute or a second makes. Rounding never carries into the next digit.
std::uint32_t milliseconds(std::string_view fraction, int lastField)
{
    constexpr struct
    {
        std::uint32_t mostDigits;
        std::uint32_t scale; // the unit has factor * 10^scale milliseconds
        std::uint32_t factor;
    } units[] = {{8, 5, 36}, {8, 4, 6}, {4, 3, 1}};
    const auto& [mostDigits, scale, factor] = units[lastField - 3];

    fraction = fraction.substr(0, mostDigits);
    const auto digits = static_cast<std::uint32_t>(fraction.size());
    const std::uint64_t product = std::uint64_t{*takeNumber(fraction)} * factor;
    if (digits <= scale) return static_cast<std::uint32_t>(product * powerOfTen(scale - digits));
    const std::uint64_t divisor = powerOfTen(digits - scale);
    const std::uint64_t quotient = product / divisor;
    const bool up = 2 * (product % divisor) >= divisor && quotient % 10 != 9;
    return static_cast<std::uint32_t>(quotient + up);
}

} // namespace

std::optional<FieldFault> findFieldFault(const TimeFields& fields)
{
    constexpr struct
    {
        Row row;
        std::int32_t least;
        std::int32_t most;
    } ranges[] = {{Row::monthOutOfRange, 1, 12},
                  {Row::dayOutOfRange, 1, 31},
                  {Row::hourOutOfRange, 0, 23},
                  {Row::minuteOutOfRange, 0, 59},
                  {Row::secondOutOfRange, 0, 59}};
    for (std::size_t i = 0; i < std::size(ranges); ++i) {
        const std::int32_t value = fields[i + 1];
        if (value < ranges[i].least || value > ranges[i].most) return FieldFault{ranges[i].row, value};
    }
    return std::nullopt;
}

// ---- Taking a text apart ----

TimeText::TimeText(std::string_view text, TimeType type)
{
    std::optional<std::uint32_t> field = type == TimeType::generalized ? takeDigits(text, 4) : takeDigits(text, 2);
    for (; field; field = count < 6 ? takeDigits(text, 2) : std::nullopt) fields[count++] = static_cast<std::int32_t>(*field);
    rest = text;
    if (type == TimeType::generalized && (rest.starts_with('.') || rest.starts_with(','))) {
        decimalMark = rest[0];
        fraction = leadingDigits(rest.substr(1));
        rest.remove_prefix(1 + fraction.size());
    }
    if (rest.empty() || std::string_view{"Zz+-"}.find(rest[0]) == std::string_view::npos) return;
    zone = rest[0];
    rest.remove_prefix(1);
    if (!hasDifference()) return;
    for (std::int32_t* const part : {&zoneHours, &zoneMinutes}) {
        const auto number = takeDigits(rest, 2);
        if (!number) return;
        *part = static_cast<std::int32_t>(*number);
        zoneDigits += 2;
    }
}

std::int32_t TimeText::minutesAheadOfUtc() const
{
    const std::int32_t minutes = zoneHours * 60 + zoneMinutes;
    return zone == '-' ? -minutes : minutes;
}

bool TimeText::endsWell(TimeType type) const
{
    if (!rest.empty()) return false;
    if (zone == 0) return type == TimeType::generalized;
    return !hasDifference() || (zoneDigits > 0 && zoneHours < 24 && zoneMinutes < 60);
}

// ---- Checking ----

void checkTimeText(VyrGlobal& world, const char* text, TimeType type)
{
    const TimeText time{text ? text : "", type};
    const bool strict = strictTimes(world.encRules);
    if (time.count < 4) report(world, Row::timeOutOfRange);
    if (strict && time.count < 6) report(world, Row::timeNotUtc);
    if (const auto fault = findFieldFault(time.fields)) report(world, fault->row, fault->value);

    if (time.decimalMark) {
        const bool canonical = time.decimalMark == '.' && !time.fraction.empty() && time.fraction.back() != '0';
        if (strict ? !canonical : time.fraction.empty()) report(world, strict ? Row::timeNotUtc : Row::timeOutOfRange);
    }

    // The order of reports matters for a text without a zone: a UTCTime gets timeNotUtc first, a GeneralizedTime
    // timeOutOfRange.
    const bool utc = time.zone == 'Z' || (time.zone == 'z' && world.compatFlags & lowerCaseZone);
    if (strict && !utc && type == TimeType::utc) report(world, Row::timeNotUtc);
    if (!time.endsWell(type)) report(world, Row::timeOutOfRange);
    if (strict && !utc && type == TimeType::generalized) report(world, Row::timeNotUtc);
}

// ---- Reading ----

bool takeTime(std::string_view& text, TimeType type, VyrTimeStruct& time)
{
    const TimeText parsed{text, type};
    time = {};
    if (parsed.count < (type == TimeType::generalized ? 3 : 4)) return false;
    if (parsed.decimalMark && (parsed.count < 4 || parsed.fraction.empty())) return false;
    if (parsed.zone == 0 && (type == TimeType::utc || !parsed.rest.empty())) return false;
    if (parsed.hasDifference() && parsed.zoneDigits != 4) return false;

    std::int16_t* const fields[] = {&time.year, &time.month, &time.day, &time.hour, &time.minute, &time.second};
    for (std::size_t i = 0; i < parsed.fields.size(); ++i) *fields[i] = static_cast<std::int16_t>(parsed.fields[i]);
    if (parsed.decimalMark) {
        const std::uint32_t count = milliseconds(parsed.fraction, parsed.count - 1);
        time.millisec = static_cast<std::int16_t>(count % 1000);
        if (parsed.count < 6) time.second = static_cast<std::int16_t>(count / 1000 % 60);
        if (parsed.count < 5) time.minute = static_cast<std::int16_t>(count / 60000 % 60);
    }
    time.utc = parsed.zone == 'Z' || parsed.zone == 'z';
    time.mindiff = static_cast<std::int16_t>(parsed.minutesAheadOfUtc());
    text = parsed.rest;
    return true;
}

} // namespace vyr

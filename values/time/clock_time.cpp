#include "values/time/clock_time.hpp"

#include "core/primitives/digits.hpp"
#include "values/time/struct_reader.hpp"
#include "vyr/world.h"

namespace vyr {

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
    return !hasDifference() || isDifferenceValid();
}

// ---- Checking ----

void checkTimeText(VyrGlobal& world, std::string_view text, TimeType type)
{
    if (isPlainTime(text, type)) return;
    const TimeText time{text, type};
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
    const bool utc = time.zone == 'Z' || (time.zone == 'z' && world.compatFlags & VYR_COMPAT_ANY_TIME_FORM);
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
    if (parsed.hasDifference() && !parsed.isDifferenceValid()) return false;
    time = toStruct(parsed);
    text = parsed.rest;
    return true;
}

} // namespace vyr

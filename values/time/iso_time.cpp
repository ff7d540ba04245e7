#include "values/time/iso_time.hpp"

#include <tuple>

#include "core/base/errors.hpp"
#include "core/primitives/digits.hpp"
#include "values/time/iso_parts.hpp"

namespace vyr {
namespace {

struct TimeValue
{
    VyrTimeKind kind = VYR_TIME_NONE;
    std::int32_t recurrences = 0;
    VyrTimePoint start{}; // also the only point
    VyrDuration duration{};
    VyrTimePoint end{};
};

// Calls work with the parts that a value has, in the order of its text.
template <class Value, class Work>
bool withParts(Value& value, Work&& work)
{
    auto& [kind, recurrences, start, duration, end] = value;
    switch (kind) {
        case VYR_TIME_POINT: return work(start);
        case VYR_TIME_DURATION: return work(duration);
        case VYR_TIME_START_END: return work(start, end);
        case VYR_TIME_START_DURATION: return work(start, duration);
        case VYR_TIME_DURATION_END: return work(duration, end);
        case VYR_TIME_REC_DURATION: return work(recurrences, duration);
        case VYR_TIME_REC_START_END: return work(recurrences, start, end);
        case VYR_TIME_REC_START_DURATION: return work(recurrences, start, duration);
        case VYR_TIME_REC_DURATION_END: return work(recurrences, duration, end);
        case VYR_TIME_NONE: break;
    }
    return false;
}

// After a failure, value holds what was read before the fault.
bool read(std::string_view text, TimeValue& value)
{
    value.kind = timeKind(text);
    return withParts(value, [&](auto&... parts) { return readParts(text, parts...); });
}

// ---- Reports about texts that are not canonical ----

constexpr char decimalComma[] = "full stops should be used as decimal signs";
constexpr char zeroMinutes[] =
    "the minutes digits for all time difference components that are an integral number of hours shall be removed";
constexpr char zeroParts[] =
    "all zero time components except the least significant time component of the duration value should have been removed";
constexpr char repeatedDifference[] =
    "the time difference component of the end point should be removed if it is the same as the time difference component of "
    "start point";

// ---- Comparison ----

// Parts that are not there are 0.
auto everythingOf(const VyrTimePoint& point)
{
    return std::tuple{point.flags, point.century, point.year,   point.week,           point.month,    point.day,
                      point.hour,  point.minute,  point.second, point.fractionDigits, point.fraction, minutesAheadOfUtc(point)};
}

// A part that is 0 may as well be missing, unless it is the last: that one tells how precise the duration is.
auto everythingOf(const VyrDuration& duration)
{
    return std::tuple{lastPart(duration), duration.years,   duration.months,  duration.weeks,          duration.days,
                      duration.hours,     duration.minutes, duration.seconds, duration.fractionDigits, duration.fraction};
}

auto everythingOf(const TimeValue& value)
{
    VyrTimePoint end = value.end;
    if (value.start.flags & ~end.flags & VYR_POINT_DIFFERENCE) {
        end.flags |= VYR_POINT_DIFFERENCE;
        end.zoneHours = value.start.zoneHours;
        end.zoneMinutes = value.start.zoneMinutes;
        end.zoneNegative = value.start.zoneNegative;
    }
    return std::tuple_cat(std::tuple{value.kind, value.recurrences}, everythingOf(value.start), everythingOf(value.duration),
                          everythingOf(end));
}

} // namespace

VyrTimeKind timeKind(std::string_view text)
{
    constexpr auto has = [](std::string_view where, char what) { return where.find(what) != std::string_view::npos; };
    if (takePrefix(text, "R")) {
        text.remove_prefix(leadingDigits(text).size());
        if (!takePrefix(text, "/")) return VYR_TIME_NONE;
        if (text.starts_with('P')) return has(text, '/') ? VYR_TIME_REC_DURATION_END : VYR_TIME_REC_DURATION;
        return has(text, 'P') ? VYR_TIME_REC_START_DURATION : VYR_TIME_REC_START_END;
    }
    if (has(text, '/')) {
        if (text.starts_with('P')) return VYR_TIME_DURATION_END;
        return has(text, 'P') ? VYR_TIME_START_DURATION : VYR_TIME_START_END;
    }
    if (text.starts_with('P')) return VYR_TIME_DURATION;
    return text.starts_with('+') || text.starts_with('-') || !leadingDigits(text).empty() ? VYR_TIME_POINT : VYR_TIME_NONE;
}

std::optional<TimeNumbers> numbersOfTime(std::string_view text)
{
    TimeValue value;
    if (!read(text, value)) return std::nullopt;
    return std::apply([](auto... all) { return TimeNumbers{static_cast<std::int64_t>(all)...}; }, everythingOf(value));
}

bool sameTime(std::string_view a, std::string_view b)
{
    if (a == b) return true;
    const std::optional<TimeNumbers> first = numbersOfTime(a);
    return first && first == numbersOfTime(b);
}

bool writeCanonicalTime(const VyrGlobal& world, std::string_view text, TextOut& out)
{
    TimeValue value;
    return read(text, value) &&
           withParts(value, [&](const auto&... parts) { return writeParts(out, wantsCanonicalTimes(world), parts...); }) &&
           !out.cut();
}

void checkCanonicalTime(VyrGlobal& world, std::string_view text)
{
    const auto object = [&world](const char* finding) { report(world, Row::timeNotCanonical, finding); };
    if (text.find(',') != std::string_view::npos) object(decimalComma);
    TimeValue value;
    if (!read(text, value)) report(world, Row::timeOutOfRange);
    for (const VyrTimePoint* point : {&value.start, &value.end}) {
        if (point->zoneFlags & VYR_ZONE_MINUTES && point->zoneMinutes == 0) object(zeroMinutes);
    }
    if (withoutZeros(value.duration).flags != value.duration.flags) object(zeroParts);
    if (repeatsDifference(value.start, value.end)) object(repeatedDifference);
}

} // namespace vyr

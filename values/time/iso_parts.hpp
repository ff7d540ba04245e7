// The parts that texts of the type TIME consist of, with "/" between them: time points, durations, numbers of recurrences.
//
//     VyrTimePoint start;
//     VyrDuration duration;
//     readParts("2024-02-29T10:30Z/P1M", start, duration);       true: the text is exactly this
//     writeParts(out, canonical, start, duration);
//
// take reads one part off the front of a text: false when it is missing or invalid; the part then holds what was read before
// the fault. put writes one: false when it has no valid text.
#pragma once

#include <cstdint>
#include <string_view>
#include <type_traits>

#include "core/base/text_out.hpp"
#include "values/time/take.hpp"
#include "vyr/time.h"

namespace vyr {

bool take(std::string_view& text, VyrTimePoint& point);
bool take(std::string_view& text, VyrDuration& duration);
bool take(std::string_view& text, std::int32_t& recurrences); // -1: without end

bool put(TextOut& out, const VyrTimePoint& point);
bool put(TextOut& out, const VyrDuration& duration);
bool put(TextOut& out, std::int32_t recurrences);

// A year or century: with a sign when it is negative or has more digits than usual.
void putYears(TextOut& out, std::int32_t years, std::size_t digits);

// ---- Rules for parts ----

// The flags of the parts of a duration, and the last of them: a fraction belongs to it.
constexpr std::uint32_t partsOf(const VyrDuration& duration) { return duration.flags & 0xFE000000; }
constexpr std::uint32_t lastPart(const VyrDuration& duration) { return partsOf(duration) & -partsOf(duration); }

// A duration without the parts that are 0, but always with its last: the canonical form, and that of PER.
VyrDuration withoutZeros(VyrDuration duration);

// Whether two points can be start and end of an interval. Both have the same parts, but the end may leave out its difference
// from UTC.
constexpr bool formInterval(const VyrTimePoint& start, const VyrTimePoint& end)
{
    return start.flags == end.flags || start.flags == (end.flags | VYR_POINT_DIFFERENCE);
}

constexpr std::int32_t minutesAheadOfUtc(const VyrTimePoint& point)
{
    const std::int32_t minutes = point.zoneHours * 60 + point.zoneMinutes;
    return point.zoneNegative ? -minutes : minutes;
}

// Whether the end repeats the start's difference from UTC. Canonical texts leave it out there.
constexpr bool repeatsDifference(const VyrTimePoint& start, const VyrTimePoint& end)
{
    return start.flags & end.flags & VYR_POINT_DIFFERENCE && minutesAheadOfUtc(start) == minutesAheadOfUtc(end);
}

// ---- Sequences of parts ----

inline bool readParts(std::string_view text, VyrTimePoint& start, VyrTimePoint& end)
{
    return take(text, start) && takePrefix(text, "/") && take(text, end) && text.empty() && formInterval(start, end);
}

template <class First, class... Rest>
bool readParts(std::string_view text, First& first, Rest&... rest)
{
    if (!take(text, first)) return false;
    if constexpr (sizeof...(rest) == 0)
        return text.empty();
    else
        return takePrefix(text, "/") && readParts(text, rest...);
}

inline bool writeParts(TextOut& out, bool canonical, const VyrTimePoint& start, VyrTimePoint end)
{
    if (!formInterval(start, end)) return false;
    if (canonical && repeatsDifference(start, end)) end.flags &= ~VYR_POINT_DIFFERENCE;
    return put(out, start) && put(out << '/', end);
}

template <class First, class... Rest>
bool writeParts(TextOut& out, bool canonical, const First& first, const Rest&... rest)
{
    if constexpr (std::is_same_v<First, VyrDuration>) {
        if (!put(out, canonical ? withoutZeros(first) : first)) return false;
    } else {
        if (!put(out, first)) return false;
    }
    if constexpr (sizeof...(rest) == 0)
        return true;
    else
        return writeParts(out << '/', canonical, rest...);
}

} // namespace vyr

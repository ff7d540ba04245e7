// The parts of a time point and of a duration as ISO 8601 writes them: how many digits, which values, which letter.
//
// Everything that reads, writes or checks texts of the type TIME goes by these tables.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>

#include "vyr/time.h"

namespace vyr {

struct PointField
{
    std::uint16_t flag;
    std::uint16_t VyrTimePoint::*value;
    std::uint8_t digits;
    std::uint16_t least;
    std::uint16_t most;
};

namespace iso {
inline constexpr PointField week{VYR_POINT_WEEK, &VyrTimePoint::week, 2, 1, 53};
inline constexpr PointField month{VYR_POINT_MONTH, &VyrTimePoint::month, 2, 1, 12};
inline constexpr PointField dayOfWeek{VYR_POINT_DAY, &VyrTimePoint::day, 1, 1, 7};
inline constexpr PointField dayOfMonth{VYR_POINT_DAY, &VyrTimePoint::day, 2, 1, 31};
inline constexpr PointField dayOfYear{VYR_POINT_DAY, &VyrTimePoint::day, 3, 1, 366};
inline constexpr PointField hour{VYR_POINT_HOUR, &VyrTimePoint::hour, 2, 0, 24};
inline constexpr PointField minute{VYR_POINT_MINUTE, &VyrTimePoint::minute, 2, 0, 59};
inline constexpr PointField second{VYR_POINT_SECOND, &VyrTimePoint::second, 2, 0, 60};
} // namespace iso

// For any year: the calendar repeats every 400 years.
constexpr unsigned daysInMonth(std::int32_t year, unsigned month)
{
    using namespace std::chrono;
    return static_cast<unsigned>((std::chrono::year{year % 400} / std::chrono::month{month} / last).day());
}

struct DurationField
{
    char designator;
    std::uint32_t flag;
    std::uint32_t VyrDuration::*value;
};

// In the order of a text. Weeks stand alone.
inline constexpr DurationField durationFields[] = {
    {'W', VYR_DURATION_WEEKS, &VyrDuration::weeks},    {'Y', VYR_DURATION_YEARS, &VyrDuration::years},
    {'M', VYR_DURATION_MONTHS, &VyrDuration::months},  {'D', VYR_DURATION_DAYS, &VyrDuration::days},
    {'H', VYR_DURATION_HOURS, &VyrDuration::hours},    {'M', VYR_DURATION_MINUTES, &VyrDuration::minutes},
    {'S', VYR_DURATION_SECONDS, &VyrDuration::seconds}};
inline constexpr std::span<const DurationField> dateFields{durationFields, 4};
inline constexpr std::span<const DurationField> timeFields{durationFields + 4, 3}; // after a "T"

} // namespace vyr

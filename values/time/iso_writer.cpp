// Writes the parts of TIME texts.
#include <algorithm>

#include "core/primitives/digits.hpp"
#include "values/time/iso_fields.hpp"
#include "values/time/iso_parts.hpp"

namespace vyr {
namespace {

template <class Part>
bool putFraction(TextOut& out, const Part& part, std::uint32_t flag)
{
    constexpr std::uint32_t mostDigits = 1'000'000'000; // the length of an interval fits 32 bits
    if (!(part.flags & flag)) return true;
    if (part.fractionDigits < std::max(1u, digitsOf(part.fraction)) || part.fractionDigits > mostDigits) return false;
    (out << '.').padded(part.fraction, part.fractionDigits);
    return true;
}

// ---- Time points ----

// Whether these parts can occur together in one time point.
bool formPoint(std::uint16_t parts)
{
    constexpr struct
    {
        std::uint16_t part;
        std::uint16_t needed;
    } rules[] = {
        {VYR_POINT_WEEK, VYR_POINT_YEAR},   {VYR_POINT_MONTH, VYR_POINT_YEAR},      {VYR_POINT_DAY, VYR_POINT_YEAR},
        {VYR_POINT_MINUTE, VYR_POINT_HOUR}, {VYR_POINT_SECOND, VYR_POINT_MINUTE},   {VYR_POINT_FRACTION, VYR_POINT_HOUR},
        {VYR_POINT_UTC, VYR_POINT_HOUR},    {VYR_POINT_DIFFERENCE, VYR_POINT_HOUR},
    };
    const auto both = [parts](int one, int other) { return parts & one && parts & other; };
    if (parts & VYR_POINT_CENTURY) return parts == VYR_POINT_CENTURY;
    for (const auto& [part, needed] : rules) {
        if (parts & part && !(parts & needed)) return false;
    }
    if (both(VYR_POINT_WEEK, VYR_POINT_MONTH) || both(VYR_POINT_UTC, VYR_POINT_DIFFERENCE)) return false;
    return both(VYR_POINT_YEAR, VYR_POINT_HOUR) ? parts & VYR_POINT_DAY : parts & (VYR_POINT_YEAR | VYR_POINT_HOUR);
}

// Writes a field and what stands before it, when the point has that field. False when its value is out of range.
bool putField(TextOut& out, std::string_view before, const VyrTimePoint& point, const PointField& field)
{
    if (!(point.flags & field.flag)) return true;
    const std::uint16_t value = point.*field.value;
    (out << before).padded(value, field.digits);
    return value >= field.least && value <= field.most;
}

bool putZone(TextOut& out, const VyrTimePoint& point)
{
    if (point.flags & VYR_POINT_UTC) out << 'Z';
    if (!(point.flags & VYR_POINT_DIFFERENCE)) return true;
    const std::uint32_t hours = point.zoneHours + point.zoneMinutes / 60u;
    const std::uint32_t minutes = point.zoneMinutes % 60u;
    (out << (point.zoneNegative ? '-' : '+')).padded(hours, 2);
    if (minutes) (out << ':').padded(minutes, 2);
    return hours <= 15;
}

// ---- Durations ----

bool putFields(TextOut& out, const VyrDuration& duration, std::span<const DurationField> fields)
{
    for (const auto& [designator, flag, value] : fields) {
        if (!(duration.flags & flag)) continue;
        out << duration.*value;
        if (flag == lastPart(duration) && !putFraction(out, duration, VYR_DURATION_FRACTION)) return false;
        out << designator;
    }
    return true;
}

} // namespace

void putYears(TextOut& out, std::int32_t years, std::size_t digits)
{
    const std::uint32_t magnitude = years < 0 ? -static_cast<std::uint32_t>(years) : static_cast<std::uint32_t>(years);
    if (years < 0)
        out << '-';
    else if (digitsOf(magnitude) > digits)
        out << '+';
    out.padded(magnitude, digits);
}

bool put(TextOut& out, const VyrTimePoint& point)
{
    if (!formPoint(point.flags)) return false;
    if (point.flags & VYR_POINT_CENTURY) {
        putYears(out, point.century, 2);
        out << 'C';
        return true;
    }
    if (point.flags & VYR_POINT_YEAR) putYears(out, point.year, 4);
    const PointField& day = point.flags & VYR_POINT_MONTH  ? iso::dayOfMonth
                            : point.flags & VYR_POINT_WEEK ? iso::dayOfWeek
                                                           : iso::dayOfYear;
    return putField(out, "-W", point, iso::week) && putField(out, "-", point, iso::month) && putField(out, "-", point, day) &&
           putField(out, point.flags & VYR_POINT_YEAR ? "T" : "", point, iso::hour) && putField(out, ":", point, iso::minute) &&
           putField(out, ":", point, iso::second) && putFraction(out, point, VYR_POINT_FRACTION) && putZone(out, point);
}

bool put(TextOut& out, const VyrDuration& duration)
{
    const std::uint32_t parts = partsOf(duration);
    if (!parts || (parts & VYR_DURATION_WEEKS && parts != VYR_DURATION_WEEKS)) return false;
    out << 'P';
    if (!putFields(out, duration, dateFields)) return false;
    if (parts & (VYR_DURATION_HOURS | VYR_DURATION_MINUTES | VYR_DURATION_SECONDS)) out << 'T';
    return putFields(out, duration, timeFields);
}

bool put(TextOut& out, std::int32_t recurrences)
{
    out << 'R';
    if (recurrences > 0) out << recurrences;
    return true;
}

VyrDuration withoutZeros(VyrDuration duration)
{
    const std::uint32_t last = lastPart(duration);
    for (const auto& [designator, flag, value] : durationFields) {
        if (duration.*value == 0 && flag != last) duration.flags &= ~flag;
    }
    return duration;
}

} // namespace vyr

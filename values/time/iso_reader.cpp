// Reads the parts of TIME texts: ISO 8601's extended format, as far as X.680 38 takes it.
#include <algorithm>
#include <span>

#include "core/primitives/digits.hpp"
#include "values/time/iso_fields.hpp"
#include "values/time/iso_parts.hpp"

namespace vyr {
namespace {

bool takeField(std::string_view& text, VyrTimePoint& point, const PointField& field)
{
    const auto number = takeDigits(text, field.digits);
    if (!number || *number < field.least || *number > field.most) return false;
    point.*field.value = static_cast<std::uint16_t>(*number);
    point.flags |= field.flag;
    return true;
}

// Takes a decimal mark and the digits after it, when there is a mark.
template <class Part>
bool takeFraction(std::string_view& text, Part& part, std::uint32_t flag)
{
    if (!takePrefix(text, ".") && !takePrefix(text, ",")) return true;
    const std::size_t digits = leadingDigits(text).size();
    const auto number = takeNumber(text);
    if (!number) return false;
    part.flags |= flag;
    part.fractionDigits = static_cast<std::uint32_t>(digits);
    part.fraction = *number;
    return true;
}

// ---- Time points ----

// A sign, four digits in a row and a "C" are found in dates only.
bool beginsWithDate(std::string_view text)
{
    const std::size_t digits = leadingDigits(text).size();
    return text.starts_with('+') || text.starts_with('-') || digits >= 4 || text.substr(digits).starts_with('C');
}

bool takeYearOrCentury(std::string_view& text, VyrTimePoint& point)
{
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    const std::size_t digits = leadingDigits(text).size();
    const auto number = takeMagnitude(text, negative);
    if (!number) return false;
    const bool century = takePrefix(text, "C");
    point.flags = century ? VYR_POINT_CENTURY : VYR_POINT_YEAR;
    (century ? point.century : point.year) = *number;
    return digits >= (century ? 2 : 4);
}

bool takeDate(std::string_view& text, VyrTimePoint& point)
{
    if (!takeYearOrCentury(text, point)) return false;
    if (point.flags & VYR_POINT_CENTURY || !takePrefix(text, "-")) return true;
    if (takePrefix(text, "W")) {
        return takeField(text, point, iso::week) && (!takePrefix(text, "-") || takeField(text, point, iso::dayOfWeek));
    }
    if (leadingDigits(text).size() == iso::dayOfYear.digits) return takeField(text, point, iso::dayOfYear);
    if (!takeField(text, point, iso::month)) return false;
    if (!takePrefix(text, "-")) return true;
    return takeField(text, point, iso::dayOfMonth) && point.day <= daysInMonth(point.year, point.month);
}

bool takeZone(std::string_view& text, VyrTimePoint& point)
{
    if (takePrefix(text, "Z")) {
        point.flags |= VYR_POINT_UTC;
        return true;
    }
    point.zoneNegative = text.starts_with('-');
    if (!takePrefix(text, "+") && !takePrefix(text, "-")) return true;
    const auto hours = takeDigits(text, 2);
    if (!hours || *hours > 15) return false;
    point.flags |= VYR_POINT_DIFFERENCE;
    point.zoneHours = static_cast<std::uint16_t>(*hours);
    if (!takePrefix(text, ":")) return true;
    const auto minutes = takeDigits(text, 2);
    if (!minutes || *minutes > 59) return false;
    point.zoneFlags = VYR_ZONE_MINUTES;
    point.zoneMinutes = static_cast<std::uint16_t>(*minutes);
    return true;
}

bool takeTimeOfDay(std::string_view& text, VyrTimePoint& point)
{
    if (!takeField(text, point, iso::hour)) return false;
    if (takePrefix(text, ":")) {
        if (!takeField(text, point, iso::minute)) return false;
        if (takePrefix(text, ":") && !takeField(text, point, iso::second)) return false;
    }
    if (!takeFraction(text, point, VYR_POINT_FRACTION)) return false;
    if (point.hour == 24 && (point.minute || point.second || point.fraction)) return false;
    return takeZone(text, point);
}

// ---- Durations ----

// Consumes some of the given fields: at least one, each at most once, in their order. Stops after a fraction.
bool takeFields(std::string_view& text, VyrDuration& duration, std::span<const DurationField> fields)
{
    auto next = fields.begin();
    while (!(duration.flags & VYR_DURATION_FRACTION)) {
        const std::string_view digits = leadingDigits(text);
        if (digits.empty()) break;
        if (digits.size() > 1 && digits[0] == '0') return false;
        const auto number = takeNumber(text);
        if (!number || !takeFraction(text, duration, VYR_DURATION_FRACTION) || text.empty()) return false;
        const auto field = std::find_if(next, fields.end(), [&](const auto& one) { return one.designator == text[0]; });
        if (field == fields.end()) return false;
        text.remove_prefix(1);
        duration.*field->value = *number;
        duration.flags |= field->flag;
        if (field->flag == VYR_DURATION_WEEKS) return true;
        next = field + 1;
    }
    return next != fields.begin();
}

} // namespace

bool take(std::string_view& text, VyrTimePoint& point)
{
    point = {};
    if (!beginsWithDate(text)) return takeTimeOfDay(text, point);
    if (!takeDate(text, point)) return false;
    return !(point.flags & VYR_POINT_DAY) || !takePrefix(text, "T") || takeTimeOfDay(text, point);
}

bool take(std::string_view& text, VyrDuration& duration)
{
    duration = {};
    if (!takePrefix(text, "P")) return false;
    if (!text.starts_with('T') && !takeFields(text, duration, dateFields)) return false;
    if (duration.flags & (VYR_DURATION_WEEKS | VYR_DURATION_FRACTION)) return true;
    return !takePrefix(text, "T") || takeFields(text, duration, timeFields);
}

bool take(std::string_view& text, std::int32_t& recurrences)
{
    recurrences = -1;
    if (!takePrefix(text, "R")) return false;
    if (text.starts_with('/')) return true;
    if (text.starts_with('0')) return false;
    const auto number = takeMagnitude(text, false);
    if (number) recurrences = *number;
    return number.has_value();
}

} // namespace vyr

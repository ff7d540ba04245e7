// Constraints of the type TIME: property settings, and ranges of time points, durations and numbers of recurrences.
#include <tuple>

#include "core/primitives/digits.hpp"
#include "values/compare/leaves.hpp"
#include "values/constraints/check.hpp"
#include "values/constraints/time_reader.hpp"
#include "values/time/iso_parts.hpp"
#include "vyr/constraints.h"

namespace vyr {
namespace {

bool isTimeValue(const Value& value) { return value.type.kind == VYR_KIND_TIME; }

TimeSettings settingsIn(const VyrGlobal& world, const VyrConstraintNode& node)
{
    const std::uint32_t* const table = world.block->propertySettings;
    // Without a linked table the node's settings can't be looked up, and anyTime takes their
    // place.
    return table ? TimeSettings{table + secondIndexIn(node), indexIn(node)} : anyTime;
}

// ---- Ranges ----

// Whether a value is within the range, given how it compares with each bound.
bool isWithin(ConstraintKind kind, int toLower, int toUpper)
{
    const bool lowerExcluded = kind == ConstraintKind::rangeLowerExcluded || kind == ConstraintKind::rangeBothExcluded;
    const bool upperExcluded = kind == ConstraintKind::rangeUpperExcluded || kind == ConstraintKind::rangeBothExcluded;
    // Each order is negative, 0 or positive. With only the lower bound excluded, a value equal to
    // it has toLower 0 and is outside, while one equal to the upper bound has toUpper 0 and is
    // inside.
    return (lowerExcluded ? toLower > 0 : toLower >= 0) && (upperExcluded ? toUpper < 0 : toUpper <= 0);
}

bool readPoint(Check& check, std::string_view text, VyrTimePoint& point)
{
    TimeReader reader{check, text, anyTime};
    if (!reader.readValue()) return false;
    point = reader.start;
    // A value that reads well but is no single point is answered as outside the range.
    return reader.isPoint || check.answer(false, Row::timePointRange, text.data());
}

bool checkPointRange(Check& check, std::string_view text, const VyrTextRange& bounds, ConstraintKind kind)
{
    VyrTimePoint lower, upper, value;
    // The bounds are texts too and are read the same way, so a bound that can't be read fails the
    // check like a bad value.
    if (!readPoint(check, bounds.lower, lower) || !readPoint(check, bounds.upper, upper) || !readPoint(check, text, value))
        return false;
    // Points are ordered only under equal settings and an equal distance from UTC. 10:00Z and
    // 11:00+01:00 are the same moment, but 0 and 60 minutes differ, so they are refused.
    if (value.flags != lower.flags || minutesAheadOfUtc(value) != minutesAheadOfUtc(lower))
        return check.answer(false, Row::timePointRangeDetail, "TimePoints must have the same property settings");
    // Accuracy is the number of digits in the fraction: a value ending in .50 is not held against
    // a bound ending in .5.
    if (value.fractionDigits != lower.fractionDigits)
        return check.answer(false, Row::timePointRangeDetail, "TimePoints must have the same accuracy");
    const bool isInside = isWithin(kind, orderOfPoints(value, lower), orderOfPoints(value, upper));
    return check.answer(isInside, Row::timePointRange, text.data());
}

bool readDuration(Check& check, std::string_view text, VyrDuration& duration)
{
    TimeReader reader{check, text, anyTime};
    // The text must hold the duration and nothing more. Unlike readPoint, this leaves no answer of
    // its own when something follows.
    return reader.readDuration(duration) && reader.atEnd();
}

// Durations compare only when they end with the same part, and both or neither with a fraction of it: 90 minutes are neither
// more nor less than one hour.
bool areComparable(const VyrDuration& a, const VyrDuration& b)
{
    const auto lastPart = [](const VyrDuration& duration) {
        const std::uint32_t parts = duration.flags & ~VYR_DURATION_FRACTION;
        // Isolates the lowest bit that is set: 0110 gives 0010. The fraction's flag is taken out
        // first, because it marks no part of its own.
        return parts & -parts;
    };
    return lastPart(a) == lastPart(b) && a.fractionDigits == b.fractionDigits;
}

int orderOf(const VyrDuration& a, const VyrDuration& b)
{
    const auto parts = [](const VyrDuration& duration) {
        // Tuples compare from the left, so years weigh most and the fraction least. Nothing is
        // carried over: one hour and 0 minutes ranks above 0 hours and 90 minutes.
        return std::tuple{duration.years, duration.months,  duration.weeks,   duration.days,
                          duration.hours, duration.minutes, duration.seconds, duration.fraction};
    };
    return parts(a) < parts(b) ? -1 : parts(a) > parts(b) ? 1 : 0;
}

bool checkDurationRange(Check& check, std::string_view text, const VyrTextRange& bounds, ConstraintKind kind)
{
    VyrDuration lower, upper, value;
    if (!readDuration(check, bounds.lower, lower) || !readDuration(check, bounds.upper, upper) ||
        !readDuration(check, text, value))
        return false;
    // A duration that can't be compared with one of the bounds is answered as outside.
    const bool isInside = areComparable(value, lower) && areComparable(value, upper) &&
                          isWithin(kind, orderOf(value, lower), orderOf(value, upper));
    return check.answer(isInside, Row::durationRange, text.data());
}

} // namespace

bool checkTimeRange(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const std::string_view text = textOf(operand.value);
    const auto bounds = load<VyrTextRange>(addressIn(node));
    // Must precede the next line, which reads the first character of the lower bound.
    if (!bounds.lower || !bounds.upper) raise(check.world, Row::nullInInput);
    // A duration starts with P and a time point doesn't. The lower bound alone decides how both
    // bounds and the value are read.
    const auto checkRange = *bounds.lower == 'P' ? checkDurationRange : checkPointRange;
    return checkRange(check, text, bounds, kindOf(node));
}

bool checkTimeSettings(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    if (!isTimeValue(operand.value)) return true;
    const std::string_view text = textOf(operand.value);
    // The reader tests the settings while it reads, so a value that breaks them already fails in
    // readValue.
    TimeReader reader{check, text, settingsIn(check.world, node)};
    if (!reader.readValue()) return false;
    if (check.negated && !reader.isFixed()) return false; // settings that restrict nothing exclude nothing
    // Only values that have the settings get here. The answer is still needed, since under EXCEPT
    // having them is what breaks the constraint.
    return check.answer(true, Row::propertySettings, text.data());
}

// The range is one of the number's digits; an upper bound of 0 is none, and R/... has no number.
bool checkTimeRecurrence(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    if (!isTimeValue(operand.value)) return true;
    std::string_view text = textOf(operand.value);
    // Names the first character that doesn't fit, or the end of the value. It reads text when it
    // is called, so the parts already accepted must have been removed by then.
    const auto fail = [&](std::string_view what, std::string_view component) {
        TextOut reason = check.newText();
        reason << "expected " << what << ' ' << component << " component but found ";
        if (text.empty())
            reason << "end of value";
        else
            reason << '"' << text.front() << '"';
        return check.answer(false, Row::propertySettings, reason.text().data());
    };
    if (!text.starts_with('R')) return fail("\"R\" designator for", "recurring interval");
    text.remove_prefix(1);
    // Counts the digits and doesn't read the number: R12/ gives 2.
    const std::uint64_t digits = leadingDigits(text).size();
    text.remove_prefix(digits);
    if (!text.starts_with('/')) return fail("solidus (\"/\")", "");

    const int width = operand.constants.lenWidth;
    const std::uint64_t lower = loadUnsigned(addressIn(node), width);
    const std::uint64_t upper = loadUnsigned(addressIn(node) + width, width);
    // With bounds 1 and 3, R12/ has 2 digits and is inside, while R1234/ has 4 and is outside. R/
    // has 0 digits, so it is outside there, but it passes whenever there is no upper bound.
    const bool isInside = upper == 0 ? digits == 0 || digits >= lower : lower <= digits && digits <= upper;
    // Without digits there is no count to show, so R/ has its own row.
    return digits == 0 ? check.answer(isInside, Row::recurrenceUnlimited)
                       : check.answer(isInside, Row::recurrenceRangeDigits, digits);
}

// The parts of a duration are constrained like the components of a SEQUENCE.
bool checkTimeDuration(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    if (!isTimeValue(operand.value)) return true;
    VyrDuration duration;
    // A text that is no duration fails here, before any constraint on its parts is looked at.
    if (!readDuration(check, textOf(operand.value), duration)) return false;
    const VyrTypeEntry& type = check.table.types[indexIn(node)];
    // The node's type describes the layout of VyrDuration, so the parts are checked in place in
    // the local variable. It must live until meetsList returns.
    return meetsList(check, Operand::of(valueAt(check.world, type, &duration)), type.constraint);
}

} // namespace vyr

// Stores the pointer without copying the table, so the table must last as long as the world uses
// it. Passing nullptr takes the table out again, and settingsIn then falls back to anyTime.
// Without a world or its block the call does nothing.
void vyrLinkPropertySettingsConstraint(VyrGlobal* world, const std::uint32_t* settings)
{
    if (world && world->block) world->block->propertySettings = settings;
}

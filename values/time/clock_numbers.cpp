#include "values/time/clock_numbers.hpp"

#include <algorithm>
#include <cstdlib>

#include "core/primitives/digits.hpp"

namespace vyr {
namespace {

constexpr std::uint32_t mostFraction = 999'999'999; // nine digits fit the integers of the conversions

constexpr void dropDigit(ClockTime& time)
{
    time.fraction /= 10;
    --time.fractionDigits;
}

void dropTrailingZeros(ClockTime& time)
{
    if (time.fraction == 0) time.fractionDigits = 0;
    while (time.fractionDigits > 0 && time.fraction % 10 == 0) dropDigit(time);
}

// Takes the first nine significant digits. False when there are too many leading zeros for a conversion's result.
bool readFraction(ClockTime& time, std::string_view digits)
{
    const std::size_t zeros = std::min(digits.find_first_not_of('0'), digits.size());
    std::string_view significant = digits.substr(zeros, 9);
    const std::size_t count = zeros + significant.size();
    time.fractionDigits = static_cast<std::uint32_t>(count);
    time.fraction = takeNumber(significant).value_or(0);
    return count <= UINT16_MAX;
}

// Converts the fraction of a field into the next smaller field, which gets the whole part of 60 times the fraction.
void spreadFraction(ClockTime& time, std::int32_t& below)
{
    std::uint64_t unit = 1;
    for (std::uint32_t i = 0; i < std::min(time.fractionDigits, 18u); ++i) unit *= 10;
    std::uint64_t product = std::uint64_t{time.fraction} * 60;
    below = static_cast<std::int32_t>(product / unit);
    product %= unit;
    for (; product > mostFraction; product /= 10) --time.fractionDigits;
    time.fraction = static_cast<std::uint32_t>(product);
    dropTrailingZeros(time);
}

} // namespace

std::optional<ClockTime> readClockTime(std::string_view text, TimeType type, bool strict)
{
    const TimeText parsed{text, type};
    const int needed = strict ? 6 : type == TimeType::generalized ? 4 : 5;
    if (parsed.count < needed || findFieldFault(parsed.fields) || !parsed.endsWell(type)) return std::nullopt;

    ClockTime time{.fields = parsed.fields};
    if (parsed.decimalMark) {
        if (parsed.fraction.empty() || !readFraction(time, parsed.fraction)) return std::nullopt;
        if (strict && (parsed.decimalMark == ',' || parsed.fraction.back() == '0')) return std::nullopt;
        for (int field = parsed.count; field < 6; ++field) spreadFraction(time, time.fields[field]);
    }
    time.utc = parsed.zone && !parsed.hasDifference();
    time.minutesAheadOfUtc = parsed.minutesAheadOfUtc();
    return time;
}

bool writeClockTime(TextOut& out, ClockTime time, TimeType type, std::uint32_t rules)
{
    const auto& [year, month, day, hour, minute, second] = time.fields;
    const bool generalized = type == TimeType::generalized;
    if (findFieldFault(time.fields) || (generalized && (year < 0 || year > 9999))) return false;
    dropTrailingZeros(time);
    if (digitsOf(time.fraction) > time.fractionDigits) return false;

    if (generalized)
        out.padded(year, 4);
    else
        out.padded((year % 100 + 100) % 100, 2);
    for (const std::int32_t field : {month, day, hour, minute}) out.padded(field, 2);
    if (second || time.fractionDigits || rules != VYR_BER) out.padded(second, 2);
    if (time.fractionDigits) (out << '.').padded(time.fraction, time.fractionDigits);

    const std::int32_t ahead = time.minutesAheadOfUtc;
    if (time.utc || (ahead == 0 && !generalized)) {
        out << 'Z';
        return true;
    }
    if (strictTimes(rules) || ahead < -1440 || ahead > 1440) return false;
    if (ahead) (out << (ahead < 0 ? '-' : '+')).padded(std::abs(ahead) / 60, 2).padded(std::abs(ahead) % 60, 2);
    return true;
}

} // namespace vyr

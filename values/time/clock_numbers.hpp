// GeneralizedTime and UTCTime between text and numbers, for the conversions of time.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "core/base/text_out.hpp"
#include "values/time/clock_time.hpp"

namespace vyr {

struct ClockTime
{
    TimeFields fields{};
    std::uint32_t fraction = 0; // of the second
    std::uint32_t fractionDigits = 0;
    bool utc = false;                   // "Z"
    std::int32_t minutesAheadOfUtc = 0; // 0 without utc: a GeneralizedTime in local time
};

// strict: by the rules of DER and CER, except that the caller checks the zone.
std::optional<ClockTime> readClockTime(std::string_view text, TimeType type, bool strict);

// Writes the form that the encoding rules want. False when a number is out of range, or the rules have no form for the zone.
bool writeClockTime(TextOut& out, ClockTime time, TimeType type, std::uint32_t rules);

} // namespace vyr

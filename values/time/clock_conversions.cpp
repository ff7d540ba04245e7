// The functions of time.h between texts of GeneralizedTime and UTCTime and their numbers.
#include <cstddef>

#include "values/time/clock_numbers.hpp"
#include "values/time/conversion.hpp"
#include "vyr/time.h"
#include "vyr/world.h"

using namespace vyr;

namespace {

// In the API's zone numbers (minutes ahead of UTC), 1 means "Z" and not a difference of one minute.
constexpr std::int32_t zoneUtc = 1;

template <class... Fields>
int read(const VyrGlobal* world, const char* text, TimeType type, ClockTime& time, std::int32_t* zone, Fields*... fields)
{
    if (anyNull(world, text, zone, fields...)) return VYR_RC_TIME_RANGE;
    const bool strict = strictTimes(world->encRules);
    const auto found = readClockTime(text, type, strict);
    if (!found) return VYR_RC_TIME_RANGE;
    time = *found;
    const std::int32_t number = time.utc ? zoneUtc : time.minutesAheadOfUtc;
    if (strict && type == TimeType::generalized && number != zoneUtc) return VYR_RC_TIME_RANGE;

    // "+0000" is no local time.
    const bool isZero = number == 0 && type == TimeType::generalized && TimeText{text, type}.isUniversal();
    *zone = isZero ? zoneUtc : number;
    const std::int32_t* field = time.fields.data();
    ((*fields = static_cast<Fields>(*field++)), ...);
    return VYR_RC_SUCCESS;
}

template <class Field, class Fraction>
int readGeneralizedTime(const VyrGlobal* world, const char* text, Field* year, Field* month, Field* day, Field* hour,
                        Field* minute, Field* second, Fraction* fraction, std::uint16_t* fractionDigits, std::int32_t* zone)
{
    if (anyNull(fraction, fractionDigits)) return VYR_RC_TIME_RANGE;
    ClockTime time;
    const int code = read(world, text, TimeType::generalized, time, zone, year, month, day, hour, minute, second);
    if (code) return code;
    *fraction = static_cast<Fraction>(time.fraction);
    *fractionDigits = static_cast<std::uint16_t>(time.fractionDigits);
    return VYR_RC_SUCCESS;
}

int write(const VyrGlobal& world, char* text, std::size_t size, TimeType type, ClockTime time, std::int32_t zone)
{
    time.utc = zone == zoneUtc;
    time.minutesAheadOfUtc = zone;
    TextOut out{{text, size}};
    return writeClockTime(out, time, type, world.encRules) ? VYR_RC_SUCCESS : VYR_RC_TIME_RANGE;
}

} // namespace

int vyrGeneralizedTimeToInts(VyrGlobal* world, const char* text, std::int32_t* year, std::int32_t* month, std::int32_t* day,
                             std::int32_t* hour, std::int32_t* minute, std::int32_t* second, std::int32_t* fraction,
                             std::uint16_t* fractionDigits, std::int32_t* zone)
{
    return readGeneralizedTime(world, text, year, month, day, hour, minute, second, fraction, fractionDigits, zone);
}

int vyrGeneralizedTimeToShorts(VyrGlobal* world, const char* text, std::uint16_t* year, std::uint16_t* month,
                               std::uint16_t* day, std::uint16_t* hour, std::uint16_t* minute, std::uint16_t* second,
                               std::uint32_t* fraction, std::uint16_t* fractionDigits, std::int32_t* zone)
{
    return readGeneralizedTime(world, text, year, month, day, hour, minute, second, fraction, fractionDigits, zone);
}

int vyrUTCTimeToInts(VyrGlobal* world, const char* text, std::int32_t* year, std::int32_t* month, std::int32_t* day,
                     std::int32_t* hour, std::int32_t* minute, std::int32_t* second, std::int32_t* zone)
{
    ClockTime time;
    return read(world, text, TimeType::utc, time, zone, year, month, day, hour, minute, second);
}

int vyrUTCTimeToShorts(VyrGlobal* world, const char* text, std::uint16_t* year, std::uint16_t* month, std::uint16_t* day,
                       std::uint16_t* hour, std::uint16_t* minute, std::uint16_t* second, std::int32_t* zone)
{
    ClockTime time;
    return read(world, text, TimeType::utc, time, zone, year, month, day, hour, minute, second);
}

int vyrIntsToGeneralizedTime(VyrGlobal* world, std::int32_t year, std::int32_t month, std::int32_t day, std::int32_t hour,
                             std::int32_t minute, std::int32_t second, std::int32_t fraction, std::int32_t fractionDigits,
                             std::int32_t zone, char* text)
{
    if (anyNull(world, text) || fraction < 0 || fractionDigits < 0) return VYR_RC_TIME_RANGE;
    const auto digits = static_cast<std::uint32_t>(fraction ? fractionDigits : 0);
    const ClockTime time{.fields = {year, month, day, hour, minute, second},
                         .fraction = static_cast<std::uint32_t>(fraction),
                         .fractionDigits = digits};
    return write(*world, text, std::size_t{21} + digits, TimeType::generalized, time, zone);
}

int vyrIntsToUTCTime(VyrGlobal* world, std::int32_t year, std::int32_t month, std::int32_t day, std::int32_t hour,
                     std::int32_t minute, std::int32_t second, std::int32_t zone, char* text)
{
    if (anyNull(world, text)) return VYR_RC_TIME_RANGE;
    return write(*world, text, 18, TimeType::utc, {.fields = {year, month, day, hour, minute, second}}, zone);
}

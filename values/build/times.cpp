/*
 * Turns GeneralizedTime and UTCTime text into a VyrTimeStruct. The setv functions fill a struct of
 * the caller: a conversion function writes the fields from year to second, then the milliseconds
 * and the zone are derived from its other results. The copy functions run the same code through
 * newTime on a new struct, which is freed if the text is refused.
 */
#include "values/build/part.hpp"
#include "vyr/messages.h"
#include "vyr/time.h"

using namespace vyr;

namespace {

// How the conversion functions write "Z" as a number of minutes ahead of UTC.
constexpr std::int32_t zoneUtc = 1;

// Lets the conversion functions write into the signed fields directly; C++ allows access to an
// integer through its unsigned counterpart.
std::uint16_t* field(std::int16_t& number) { return reinterpret_cast<std::uint16_t*>(&number); }

void setZone(VyrTimeStruct& time, std::int32_t zone)
{
    time.utc = zone == zoneUtc;
    time.mindiff = static_cast<std::int16_t>(time.utc ? 0 : zone);
}

// Scales a fraction of the given number of digits to three, cutting off rather than rounding: 5
// with 1 digit becomes 500, and 123456 with 6 digits becomes 123. The first loop stops early once
// nothing is left to divide.
std::int16_t milliseconds(std::uint32_t fraction, unsigned digits)
{
    for (; digits > 3 && fraction != 0; --digits) fraction /= 10;
    for (; digits < 3; ++digits) fraction *= 10;
    return static_cast<std::int16_t>(fraction);
}

using SetTime = int (*)(VyrGlobal*, VyrTimeStruct*, const char*);

void* newTime(VyrGlobal* world, const char* text, SetTime setTime)
{
    Part<VyrTimeStruct> time = newPart<VyrTimeStruct>(world);
    return time && setTime(world, time.get(), text) == 0 ? time.release() : nullptr;
}

} // namespace

int vyr__GeneralizedTime_setv_nullterm(VyrGlobal* world, VyrTimeStruct* time, const char* text)
{
    if (!time) return VYR_RC_TIME_RANGE;
    std::uint32_t fraction;
    std::uint16_t digits;
    std::int32_t zone;
    const int code =
        vyrGeneralizedTimeToShorts(world, text, field(time->year), field(time->month), field(time->day), field(time->hour),
                                   field(time->minute), field(time->second), &fraction, &digits, &zone);
    // On failure, millisec, utc and mindiff keep their old values, and the results that weren't
    // converted are not read.
    if (code) return code;
    time->millisec = milliseconds(fraction, digits);
    setZone(*time, zone);
    return 0;
}

int vyr__UTCTime_setv_nullterm(VyrGlobal* world, VyrTimeStruct* time, const char* text)
{
    if (!time) return VYR_RC_TIME_RANGE;
    std::int32_t zone;
    const int code = vyrUTCTimeToShorts(world, text, field(time->year), field(time->month), field(time->day), field(time->hour),
                                        field(time->minute), field(time->second), &zone);
    if (code) return code;
    time->millisec = 0;
    setZone(*time, zone);
    return 0;
}

void* vyr__GeneralizedTime_copy_nullterm(VyrGlobal* world, const char* text)
{
    return newTime(world, text, vyr__GeneralizedTime_setv_nullterm);
}
void* vyr__UTCTime_copy_nullterm(VyrGlobal* world, const char* text)
{
    return newTime(world, text, vyr__UTCTime_setv_nullterm);
}

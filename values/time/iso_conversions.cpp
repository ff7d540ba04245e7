// The functions of time.h for the type TIME.
#include <algorithm>

#include "core/primitives/digits.hpp"
#include "values/time/conversion.hpp"
#include "values/time/iso_parts.hpp"
#include "values/time/iso_time.hpp"
#include "vyr/time.h"

using namespace vyr;

namespace {

template <class... Parts>
int read(const VyrGlobal* world, const char* text, Parts*... parts)
{
    if (anyNull(world, text, parts...)) return VYR_RC_TIME_RANGE;
    return readParts(text, *parts...) ? VYR_RC_SUCCESS : VYR_RC_TIME_RANGE;
}

template <class... Parts>
int write(VyrGlobal* world, char** text, const Parts*... parts)
{
    if (anyNull(world, text, parts...)) return VYR_RC_TIME_RANGE;
    return deliverText(*world, text, [&](TextOut& out) { return writeParts(out, wantsCanonicalTimes(*world), *parts...); });
}

} // namespace

int vyrGetTimeKind(VyrGlobal* world, const char* text) { return world && text ? timeKind(text) : VYR_TIME_NONE; }

// ---- From text ----

int vyrStringToTimePoint(VyrGlobal* world, const char* text, VyrTimePoint* point) { return read(world, text, point); }

int vyrStringToDurationInterval(VyrGlobal* world, const char* text, VyrDuration* duration)
{
    return read(world, text, duration);
}

int vyrStringToStartPointEndPointInterval(VyrGlobal* world, const char* text, VyrTimePoint* start, VyrTimePoint* end)
{
    return read(world, text, start, end);
}

int vyrStringToStartPointDurationInterval(VyrGlobal* world, const char* text, VyrTimePoint* start, VyrDuration* duration)
{
    return read(world, text, start, duration);
}

int vyrStringToDurationEndPointInterval(VyrGlobal* world, const char* text, VyrDuration* duration, VyrTimePoint* end)
{
    return read(world, text, duration, end);
}

int vyrStringToDurationRecInterval(VyrGlobal* world, const char* text, VyrDuration* duration, std::int32_t* recurrences)
{
    return read(world, text, recurrences, duration);
}

int vyrStringToStartPointEndPointRecInterval(VyrGlobal* world, const char* text, VyrTimePoint* start, VyrTimePoint* end,
                                             std::int32_t* recurrences)
{
    return read(world, text, recurrences, start, end);
}

int vyrStringToStartPointDurationRecInterval(VyrGlobal* world, const char* text, VyrTimePoint* start, VyrDuration* duration,
                                             std::int32_t* recurrences)
{
    return read(world, text, recurrences, start, duration);
}

int vyrStringToDurationEndPointRecInterval(VyrGlobal* world, const char* text, VyrDuration* duration, VyrTimePoint* end,
                                           std::int32_t* recurrences)
{
    return read(world, text, recurrences, duration, end);
}

// ---- To text ----

int vyrTimePointToString(VyrGlobal* world, const VyrTimePoint* point, char** text) { return write(world, text, point); }

int vyrDurationIntervalToString(VyrGlobal* world, const VyrDuration* duration, char** text)
{
    return write(world, text, duration);
}

int vyrStartPointEndPointIntervalToString(VyrGlobal* world, const VyrTimePoint* start, const VyrTimePoint* end, char** text)
{
    return write(world, text, start, end);
}

int vyrStartPointDurationIntervalToString(VyrGlobal* world, const VyrTimePoint* start, const VyrDuration* duration, char** text)
{
    return write(world, text, start, duration);
}

int vyrDurationEndPointIntervalToString(VyrGlobal* world, const VyrDuration* duration, const VyrTimePoint* end, char** text)
{
    return write(world, text, duration, end);
}

int vyrDurationRecIntervalToString(VyrGlobal* world, const VyrDuration* duration, std::int32_t recurrences, char** text)
{
    return write(world, text, &recurrences, duration);
}

int vyrStartPointEndPointRecIntervalToString(VyrGlobal* world, const VyrTimePoint* start, const VyrTimePoint* end,
                                             std::int32_t recurrences, char** text)
{
    return write(world, text, &recurrences, start, end);
}

int vyrStartPointDurationRecIntervalToString(VyrGlobal* world, const VyrTimePoint* start, const VyrDuration* duration,
                                             std::int32_t recurrences, char** text)
{
    return write(world, text, &recurrences, start, duration);
}

int vyrDurationEndPointRecIntervalToString(VyrGlobal* world, const VyrDuration* duration, const VyrTimePoint* end,
                                           std::int32_t recurrences, char** text)
{
    return write(world, text, &recurrences, duration, end);
}

// ---- Digits ----

char* _vyrUintToStrLimited(char* out, std::uint32_t count, std::uint32_t number)
{
    putDigits(out, number, static_cast<int>(count));
    return out + count;
}

char* _vyrUintToStrUnlimited(char* out, std::uint32_t width, std::uint32_t number)
{
    return _vyrUintToStrLimited(out, std::max(width, digitsOf(number)), number);
}

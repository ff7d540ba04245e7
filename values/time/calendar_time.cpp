// The functions of time.h between GeneralizedTime and UTCTime and calendar time, the seconds since 1970.
#include <chrono>

#include "values/time/clock_numbers.hpp"
#include "values/time/conversion.hpp"
#include "vyr/time.h"

using namespace vyr;
using namespace std::chrono;

namespace {

constexpr std::int32_t mostOffset = 24 * 60 - 1;
constexpr std::int64_t mostTime = INT32_MAX;

// ---- To calendar time ----

int toCalendarTime(const TimeFields& fields, std::int32_t offset, std::int64_t* result)
{
    const auto& [year, month, day, hour, minute, second] = fields;
    if (year < 1970 || findFieldFault(fields) || offset < -mostOffset || offset > mostOffset) return VYR_RC_TIME_RANGE;
    const year_month_day date{std::chrono::year{year}, std::chrono::month(month), std::chrono::day(day)};
    if (!date.ok()) return VYR_RC_TIME_RANGE;
    const sys_seconds time = sys_days{date} + hours{hour} + minutes{minute - offset} + seconds{second};
    const std::int64_t count = time.time_since_epoch().count();
    if (count < 0 || count > mostTime) return VYR_RC_TIME_RANGE;
    *result = count;
    return VYR_RC_SUCCESS;
}

// Gives a UTCTime its century: 1950 to 2049.
bool completeYear(TimeFields& fields, TimeType type)
{
    std::int32_t& year = fields[0];
    if (type == TimeType::generalized) return true;
    if (year < 0 || year > 99) return false;
    year += year < 50 ? 2000 : 1900;
    return true;
}

int fromStruct(const VyrGlobal* world, const VyrTimeStruct* time, TimeType type, std::int64_t* result)
{
    if (anyNull(world, time, result)) return VYR_RC_BAD_ARGUMENT;
    TimeFields fields = fieldsOf(*time);
    if (!completeYear(fields, type)) return VYR_RC_TIME_RANGE;
    return toCalendarTime(fields, time->utc ? 0 : time->mindiff, result);
}

int fromText(const VyrGlobal* world, const char* text, TimeType type, std::int64_t* result)
{
    if (anyNull(world, text, result)) return VYR_RC_BAD_ARGUMENT;
    auto time = readClockTime(text, type, false);
    if (!time || !completeYear(time->fields, type)) return VYR_RC_TIME_RANGE;
    return toCalendarTime(time->fields, time->minutesAheadOfUtc, result);
}

// ---- From calendar time ----

bool fromCalendarTime(std::int64_t calendarTime, std::int32_t offset, TimeFields& fields)
{
    if (calendarTime < 0 || calendarTime > mostTime || offset < -mostOffset || offset > mostOffset) return false;
    const sys_seconds local{seconds{calendarTime} + minutes{offset}};
    const auto midnight = floor<days>(local);
    const year_month_day date{midnight};
    const hh_mm_ss clock{local - midnight};
    fields = {static_cast<int>(date.year()),
              static_cast<int>(static_cast<unsigned>(date.month())),
              static_cast<int>(static_cast<unsigned>(date.day())),
              static_cast<int>(clock.hours().count()),
              static_cast<int>(clock.minutes().count()),
              static_cast<int>(clock.seconds().count())};
    return true;
}

// Makes *place point to room for a result, unless it points to the caller's.
template <class Result>
bool provide(VyrGlobal& world, Result** place, std::size_t size)
{
    if (!*place) *place = static_cast<Result*>(vyrGetMemory(&world, static_cast<std::uint32_t>(size)));
    return *place != nullptr;
}

int toStruct(VyrGlobal* world, std::int64_t calendarTime, std::int32_t offset, TimeType type, VyrTimeStruct** time)
{
    if (anyNull(world, time)) return VYR_RC_BAD_ARGUMENT;
    TimeFields fields;
    if (!fromCalendarTime(calendarTime, offset, fields)) return VYR_RC_TIME_RANGE;
    if (!provide(*world, time, sizeof(VyrTimeStruct))) return VYR_RC_OUT_OF_MEMORY;
    const auto& [year, month, day, hour, minute, second] = fields;
    const auto narrow = [](std::int32_t number) { return static_cast<std::int16_t>(number); };
    **time = {.year = narrow(type == TimeType::utc ? year % 100 : year),
              .month = narrow(month),
              .day = narrow(day),
              .hour = narrow(hour),
              .minute = narrow(minute),
              .second = narrow(second),
              .millisec = 0,
              .mindiff = narrow(offset),
              .utc = offset == 0,
              .unused = 0};
    return VYR_RC_SUCCESS;
}

int toText(VyrGlobal* world, std::int64_t calendarTime, std::int32_t offset, TimeType type, char** text)
{
    constexpr std::size_t longest = sizeof "20240229103000+0100";
    if (anyNull(world, text)) return VYR_RC_BAD_ARGUMENT;
    ClockTime time{.utc = offset == 0, .minutesAheadOfUtc = offset};
    if (!fromCalendarTime(calendarTime, offset, time.fields)) return VYR_RC_TIME_RANGE;
    if (!provide(*world, text, longest)) return VYR_RC_OUT_OF_MEMORY;
    TextOut out{{*text, longest}};
    writeClockTime(out, time, type, VYR_BER);
    return VYR_RC_SUCCESS;
}

} // namespace

int vyrUTCTimeStructToCalTime(VyrGlobal* world, const VyrTimeStruct* time, std::int64_t* calendarTime)
{
    return fromStruct(world, time, TimeType::utc, calendarTime);
}
int vyrUTCTimeStringToCalTime(VyrGlobal* world, const char* text, std::int64_t* calendarTime)
{
    return fromText(world, text, TimeType::utc, calendarTime);
}
int vyrGenTimeStructToCalTime(VyrGlobal* world, const VyrTimeStruct* time, std::int64_t* calendarTime)
{
    return fromStruct(world, time, TimeType::generalized, calendarTime);
}
int vyrGenTimeStringToCalTime(VyrGlobal* world, const char* text, std::int64_t* calendarTime)
{
    return fromText(world, text, TimeType::generalized, calendarTime);
}

int vyrCalTimeToUTCTimeStruct(VyrGlobal* world, std::int64_t calendarTime, std::int32_t offset, VyrTimeStruct** time)
{
    return toStruct(world, calendarTime, offset, TimeType::utc, time);
}
int vyrCalTimeToUTCTimeString(VyrGlobal* world, std::int64_t calendarTime, std::int32_t offset, char** text)
{
    return toText(world, calendarTime, offset, TimeType::utc, text);
}
int vyrCalTimeToGenTimeStruct(VyrGlobal* world, std::int64_t calendarTime, std::int32_t offset, VyrTimeStruct** time)
{
    return toStruct(world, calendarTime, offset, TimeType::generalized, time);
}
int vyrCalTimeToGenTimeString(VyrGlobal* world, std::int64_t calendarTime, std::int32_t offset, char** text)
{
    return toText(world, calendarTime, offset, TimeType::generalized, text);
}

// The settings of the time types (X.691 32): each has an encoding of its own, and a slot in the tables that vyrLink_EPerTime
// and vyrLink_DPerTime fill.
//
//     0          mixed: the slot of the value's setting less 1 in 6 bits, then its fields
//     1 to 14    dates; each form twice, the second time with any year
//     15 to 23   times of day: hours, with minutes, with seconds; each local, UTC or with a difference
//     24 to 32   the same, with a fraction
//     33         date and time
//     34 to 43   intervals, and the duration
//     44 to 53   the same, recurring
#pragma once

#include <array>
#include <cstdint>

#include "core/base/errors.hpp"
#include "vyr/world_block.h"

namespace vyr::per {

namespace slot {
inline constexpr unsigned mixed = 0;
inline constexpr unsigned firstDate = 1;
inline constexpr unsigned firstTime = 15;
inline constexpr unsigned dateTime = 33;
inline constexpr unsigned firstInterval = 34;
inline constexpr unsigned firstRecurring = 44;
inline constexpr unsigned end = 54;
inline constexpr unsigned tableSize = 55;
} // namespace slot

struct DateSetting
{
    enum Form
    {
        century,
        year,
        yearMonth,
        date,
        yearDay,
        yearWeek,
        yearWeekDay
    };

    static constexpr DateSetting at(unsigned index) { return {static_cast<Form>(index / 2), index % 2 != 0}; }
    constexpr unsigned index() const { return 2u * form + isAnyYear; }

    Form form;
    bool isAnyYear;
};

struct TimeSetting
{
    enum Zone
    {
        local,
        utc,
        difference
    };

    static constexpr TimeSetting at(unsigned index) { return {index % 9 / 3 + 1, static_cast<Zone>(index % 3), index >= 9}; }
    constexpr unsigned index() const { return 9 * hasFraction + 3 * (fields - 1) + zone; }

    unsigned fields; // from the hours on
    Zone zone;
    bool hasFraction;
};

// What stands on either side of the slash.
enum class IntervalPart : std::uint8_t
{
    date,
    time,
    dateTime,
    duration,
    none
};

struct IntervalSetting
{
    friend constexpr bool operator==(IntervalSetting, IntervalSetting) = default;

    IntervalPart first;
    IntervalPart second;
};

inline constexpr std::array<IntervalSetting, slot::firstRecurring - slot::firstInterval> intervalSettings = [] {
    using enum IntervalPart;
    return std::to_array<IntervalSetting>({{date, date},
                                           {time, time},
                                           {dateTime, dateTime},
                                           {duration, none},
                                           {date, duration},
                                           {time, duration},
                                           {dateTime, duration},
                                           {duration, date},
                                           {duration, time},
                                           {duration, dateTime}});
}();

// A field of fixed digits after a separator, sent as a number in its range.
struct TimeField
{
    const char* prefix;
    unsigned digits;
    unsigned least;
    unsigned most;
    Row outOfRange;
};

namespace field {
inline constexpr TimeField century{"", 2, 0, 99, Row::timeOutOfRange};
inline constexpr TimeField month{"-", 2, 1, 12, Row::monthOutOfRange};
inline constexpr TimeField day{"-", 2, 1, 31, Row::dayOutOfRange};
inline constexpr TimeField dayOfYear{"-", 3, 1, 366, Row::dayOutOfRange};
inline constexpr TimeField week{"-W", 2, 1, 53, Row::weekOutOfRange};
inline constexpr TimeField dayOfWeek{"-", 1, 1, 7, Row::dayOutOfRange};
inline constexpr TimeField clock[] = {
    {"", 2, 0, 24, Row::hourOutOfRange}, {":", 2, 0, 59, Row::minuteOutOfRange}, {":", 2, 0, 60, Row::secondOutOfRange}};

// By DateSetting::Form.
inline constexpr const TimeField* afterYear[][2] = {{},           {},      {&month},           {&month, &day},
                                                    {&dayOfYear}, {&week}, {&week, &dayOfWeek}};
} // namespace field

// X.691 32.2.3: the first three alternatives of a year. The fourth is any number.
struct YearRange
{
    std::int64_t first;
    std::int64_t last;
};
inline constexpr YearRange yearRanges[] = {{2005, 2020}, {2021, 2276}, {1749, 2004}};

// X.691 32.6: years, months, weeks, days, hours, minutes, seconds; each is INTEGER (0..most, ...).
struct DurationField
{
    char designator;
    unsigned most;
};
inline constexpr DurationField durationFields[] = {{'Y', 31}, {'M', 15}, {'W', 63}, {'D', 31}, {'H', 31}, {'M', 63}, {'S', 63}};

inline constexpr std::uint64_t largestShortFraction = 999;
inline constexpr std::uint64_t maxFractionDigits = 20; // that an encoding may announce

// What the entry of a time type says.
inline unsigned timeSlotOf(const VyrTypeEntry& type) { return type.index & 0xFF; }
inline unsigned dateSlotOf(const VyrTypeEntry& type) { return type.index >> 8; }
inline std::uint32_t fractionDigitsOf(const VyrGlobal& world, const VyrTypeEntry& type)
{
    const std::uint32_t* const settings = world.block->propertySettings;
    return settings && type.bound >= 0 ? settings[type.bound] : 1;
}

using TimeRoutine = void(VyrGlobal*);

// The routine in a slot, which must lie from first to before end. Raises Row::notImplementedYet when none is linked there.
inline TimeRoutine* linkedRoutine(VyrGlobal& world, const VyrRoutine* table, unsigned slot, unsigned first, unsigned end)
{
    if (!table || slot < first || slot >= end || !table[slot]) raise(world, Row::notImplementedYet);
    return reinterpret_cast<TimeRoutine*>(table[slot]);
}

} // namespace vyr::per

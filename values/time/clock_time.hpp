// GeneralizedTime and UTCTime (X.680 46 and 47): texts such as 20240229103000.5Z and 2402291030+0100.
//
//     checkTimeText(world, text, type)     coders: reports what is wrong with a value that is kept as text
//     takeTime(text, type, time)           XML coders: from text to VyrTimeStruct
//     findFieldFault(fieldsOf(time))       coders: is a VyrTimeStruct in range, and if not, what to report
//
// All readers use TimeText, which splits a text into its parts without validating it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "core/base/errors.hpp"
#include "core/table/string_types.hpp"
#include "vyr/control_table.h"
#include "vyr/flags.h"
#include "vyr/values.h"

namespace vyr {

enum class TimeType : std::uint8_t
{
    generalized,
    utc
};

// The time that a character string type holds.
constexpr TimeType timeType(std::uint32_t subKind)
{
    return StringTag{subKind} == StringTag::utcTime ? TimeType::utc : TimeType::generalized;
}

// The same for a VyrTimeStruct.
constexpr TimeType timeTypeOfStruct(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
}

using TimeFields = std::array<std::int32_t, 6>; // year, month, day, hour, minute, second

inline TimeFields fieldsOf(const VyrTimeStruct& time)
{
    return {time.year, time.month, time.day, time.hour, time.minute, time.second};
}

struct FieldFault
{
    Row row;
    std::int32_t value;
};

// The first of a time's fields that is out of range. The day is not checked against the month.
std::optional<FieldFault> findFieldFault(const TimeFields& fields);

// ---- Texts ----

struct TimeText
{
    TimeText(std::string_view text, TimeType type);

    bool hasDifference() const { return zone == '+' || zone == '-'; }
    bool isDifferenceValid() const { return zoneDigits > 0 && zoneHours < 24 && zoneMinutes < 60; }
    std::int32_t minutesAheadOfUtc() const;
    bool isUniversal() const { return zone != 0 && minutesAheadOfUtc() == 0; } // Z or +0000

    // Whether the text ends with a zone that its type allows.
    bool endsWell(TimeType type) const;

    TimeFields fields{0, 1, 1}; // the least values where there are none
    int count = 0;              // of fields, from the year on
    char decimalMark = 0;       // before the fraction, which only a GeneralizedTime has
    std::string_view fraction;  // its digits
    char zone = 0;              // Z, z, + or -; 0: none
    int zoneDigits = 0;         // after + or -: two of hours, or two more of minutes
    std::int32_t zoneHours = 0;
    std::int32_t zoneMinutes = 0;
    std::string_view rest; // trailing text that is not part of the time
};

void checkTimeText(VyrGlobal& world, std::string_view text, TimeType type);

// Consumes a time, its fraction rounded to milliseconds. Field ranges are not checked. False when the text does not begin with
// a time of the type.
bool takeTime(std::string_view& text, TimeType type, VyrTimeStruct& time);

// Whether the encoding rules allow one form of each time only.
constexpr bool strictTimes(std::uint32_t rules) { return rules == VYR_DER || rules == VYR_CER; }

} // namespace vyr

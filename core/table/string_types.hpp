// Which character string type a table entry stands for, whatever its form in memory. OID-IRIs, and times held as text, are
// character strings here too.
//
// Ask only about those: subKind is the universal tag number (X.680 8.6) of a character string type, but something else for
// others.
#pragma once

#include <cstdint>

#include "vyr/control_table.h"

namespace vyr {

enum class StringTag : std::uint32_t
{
    objectDescriptor = 7,
    utf8String = 12,
    numericString = 18,
    printableString = 19,
    teletexString = 20,
    videotexString = 21,
    ia5String = 22,
    utcTime = 23,
    generalizedTime = 24,
    graphicString = 25,
    visibleString = 26,
    generalString = 27,
    universalString = 28,
    bmpString = 30,
    oidIri = 35,
    relativeOidIri = 36
};

constexpr StringTag stringTag(const VyrTypeEntry& string) { return StringTag{string.subKind}; }

constexpr bool isUtf8String(const VyrTypeEntry& string) { return stringTag(string) == StringTag::utf8String; }
constexpr bool isOidIri(const VyrTypeEntry& string) { return stringTag(string) == StringTag::oidIri; }
constexpr bool isRelativeOidIri(const VyrTypeEntry& string) { return stringTag(string) == StringTag::relativeOidIri; }
constexpr bool holdsIri(const VyrTypeEntry& string) { return isOidIri(string) || isRelativeOidIri(string); }
constexpr bool holdsUtf8(const VyrTypeEntry& string) { return isUtf8String(string) || holdsIri(string); }
constexpr bool holdsClockTime(const VyrTypeEntry& string)
{
    return stringTag(string) == StringTag::utcTime || stringTag(string) == StringTag::generalizedTime;
}

} // namespace vyr

// What the XML coders need to know of a type beyond its family: which character strings have a syntax or an encoding of their
// own, and which open types are deferred.
#pragma once

#include <cstdint>

#include "values/time/clock_time.hpp"
#include "vyr/control_table.h"

namespace vyr {

// The subKind of a character string type is its universal tag number (X.680 8.6).
constexpr bool isUtf8String(const VyrTypeEntry& string) { return string.subKind == 12; }
constexpr bool isOidIri(const VyrTypeEntry& string) { return string.subKind == 35; }
constexpr bool isRelativeOidIri(const VyrTypeEntry& string) { return string.subKind == 36; }
constexpr bool holdsIri(const VyrTypeEntry& string) { return isOidIri(string) || isRelativeOidIri(string); }
constexpr bool holdsUtf8(const VyrTypeEntry& string) { return isUtf8String(string) || holdsIri(string); }

// An open type that is bound to one PDU, by the DeferDecoding directive.
constexpr bool isDeferred(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_OPEN_TYPE_REF_A || type.kind == VYR_KIND_OPEN_TYPE_REF_B;
}

} // namespace vyr

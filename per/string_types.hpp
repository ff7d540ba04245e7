// Strings that need special handling under PER.
#pragma once

#include <cstdint>

#include "core/base/octets.hpp"
#include "core/table/plan.hpp"
#include "core/table/string_types.hpp"

namespace vyr::per {

// The most contents octets of an OBJECT IDENTIFIER or RELATIVE-OID that the decoder accepts.
inline constexpr std::uint32_t longestIdentifier = 225;

inline bool isCharacterString(const TypePlan& type) { return type.family == Family::characterString; }
inline bool isWide(const TypePlan& type) { return type.unit == Unit::character2 || type.unit == Unit::character4; }
inline bool isUtf8(const TypePlan& type) { return isCharacterString(type) && isUtf8String(*type.entry); }
inline bool isTimeText(const TypePlan& type) { return isCharacterString(type) && holdsClockTime(*type.entry); }
inline bool isIri(const TypePlan& type) { return isCharacterString(type) && holdsIri(*type.entry); }

// Ends the call when the type requires UTF-8, a time or an identifier, and the text is not a valid one.
void checkText(VyrGlobal& world, const TypePlan& type, Octets text);

} // namespace vyr::per

// Strings that need special handling under PER.
#pragma once

#include <cstdint>
#include <span>

#include "core/table/plan.hpp"

namespace vyr::per {

// The most contents octets of an OBJECT IDENTIFIER or RELATIVE-OID that the decoder accepts.
inline constexpr std::uint32_t longestIdentifier = 225;

inline bool hasUniversalTag(const TypePlan& type, std::uint32_t tag)
{
    return type.family == Family::characterString && type.entry->subKind == tag;
}

inline bool isWide(const TypePlan& type) { return type.unit == Unit::character2 || type.unit == Unit::character4; }
inline bool isUtf8(const TypePlan& type) { return hasUniversalTag(type, 12); }
inline bool isTimeText(const TypePlan& type) { return hasUniversalTag(type, 23) || hasUniversalTag(type, 24); }
inline bool isIri(const TypePlan& type) { return hasUniversalTag(type, 35) || hasUniversalTag(type, 36); }

// Ends the call when the type requires UTF-8, a time or an identifier, and the text is not a valid one.
void checkText(VyrGlobal& world, const TypePlan& type, std::span<const std::uint8_t> text);

} // namespace vyr::per

// What the encoder and the decoder know of strings with contents of their own: characters that they look at, and times that
// travel without their separators.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/base/errors.hpp"
#include "core/primitives/utf8.hpp"
#include "core/table/string_types.hpp"
#include "values/compare/leaves.hpp"
#include "values/oid/iri.hpp"

namespace vyr::ber {

// Universal tags, also of segments.
inline constexpr std::uint16_t bitStringTag = 3;
inline constexpr std::uint16_t octetStringTag = 4;

// Octets of an encoded OBJECT IDENTIFIER that lies in its place.
inline constexpr std::uint32_t longestOidInPlace = 225;

// Types whose characters the coder looks at itself.
constexpr bool hasCheckedCharacters(const VyrTypeEntry& type) { return holdsUtf8(type) || holdsClockTime(type); }

// Ends the call when characters are wrong. BER takes any text for a time that is held with its length.
inline void checkCharacters(VyrGlobal& world, const VyrTypeEntry& type, Octets octets)
{
    const std::string_view text = asText(octets);
    if (isUtf8String(type)) {
        if (!isUtf8Text(octets)) raise(world, Row::badUtf8);
    } else if (holdsClockTime(type)) {
        if (isClockText(type) || strictTimes(world.encRules)) checkTimeText(world, text, timeType(type.subKind));
    } else if (holdsIri(type)) {
        checkIri(world, text, iriForm(type.subKind));
    }
}

// Fast paths: whether a text can go without checkCharacters.
inline bool anyOctets(Octets) { return true; }
template <TimeType type>
bool isPlainTime(Octets text)
{
    return vyr::isPlainTime(asText(text), type);
}

// X.690 8.26: DATE, TIME-OF-DAY and DATE-TIME go without their separators, DURATION without its P. A zero stands for what
// stays.
constexpr std::string_view timePattern(std::uint32_t subKind)
{
    constexpr std::string_view patterns[] = {"0000-00-00", "00:00:00", "0000-00-00T00:00:00", "P"};
    return subKind >= 31 && subKind <= 34 ? patterns[subKind - 31] : std::string_view{};
}

} // namespace vyr::ber

// What the encoder and the decoder know of strings with contents of their own: characters that they look at, and times that
// travel without their separators.
#pragma once

#include <cstdint>
#include <string_view>

#include "values/compare/leaves.hpp"

namespace vyr::ber {

// Universal tags.
inline constexpr std::uint16_t bitStringTag = 3; // these two are those of segments too
inline constexpr std::uint16_t octetStringTag = 4;
inline constexpr std::uint32_t utf8StringTag = 12;
inline constexpr std::uint32_t oidIriTag = 35;
inline constexpr std::uint32_t relativeOidIriTag = 36;

constexpr bool isIri(const VyrTypeEntry& type) { return type.subKind == oidIriTag || type.subKind == relativeOidIriTag; }

// Types whose characters the coder looks at itself.
constexpr bool hasCheckedCharacters(const VyrTypeEntry& type)
{
    return type.subKind == utf8StringTag || isIri(type) || isClockText(type);
}

// X.690 8.26: DATE, TIME-OF-DAY and DATE-TIME go without their separators, DURATION without its P. A zero stands for what
// stays.
constexpr std::string_view timePattern(std::uint32_t subKind)
{
    constexpr std::string_view patterns[] = {"0000-00-00", "00:00:00", "0000-00-00T00:00:00", "P"};
    return subKind >= 31 && subKind <= 34 ? patterns[subKind - 31] : std::string_view{};
}

} // namespace vyr::ber

// Tags as the control table holds them, and its lookup lists (VyrControlTable.tags).
#pragma once

#include <cstdint>

namespace vyr {

// A tag is class << 14 | number.
inline constexpr std::uint16_t highestTagNumber = 0x3FFF;
constexpr unsigned tagNumber(std::uint16_t tag) { return tag & highestTagNumber; }

// Looks a tag up: the number of its component, alternative or PDU; else the list's entry for any other tag; else 0.
unsigned findTag(const std::uint16_t* tags, std::int64_t list, std::uint16_t tag);

} // namespace vyr

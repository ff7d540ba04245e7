// The lookup lists in VyrControlTable.tags.
#pragma once

#include <cstdint>

namespace vyr {

// Looks a tag up: the number of its component, alternative or PDU; else the list's entry for any other tag; else 0.
unsigned findTag(const std::uint16_t* tags, std::int64_t list, std::uint16_t tag);

} // namespace vyr

// The lookup lists in VyrControlTable.tags.
#pragma once

#include <cstdint>

namespace vyr {

// What a lookup list pairs with a tag: the number of a component, alternative or PDU. Else what it has for any other tag, or 0.
unsigned findTag(const std::uint16_t* tags, std::int64_t list, std::uint16_t tag);

} // namespace vyr

// How components are found by their tags. control_table.h describes the lists.
#pragma once

#include <cstdint>

#include "core/table/tag_lookup.hpp"
#include "vyr/control_table.h"
#include "vyr/world.h"

namespace vyr::ber {

// 0: the type has none.
inline std::uint16_t outermostTag(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const std::uint16_t* const tags = table.tags + type.tagIndex;
    return tags[0] != 0 ? tags[1] : 0;
}

// A value whose encoding may begin with any tag: ANY and open types without a tag of their own.
bool hasAnyTag(const VyrControlTable& table, const VyrTypeEntry& type);

// ANY, open types and CHOICE: all their tags stand around a complete encoding.
bool hasNoTagOfItsKind(const VyrTypeEntry& type);

} // namespace vyr::ber

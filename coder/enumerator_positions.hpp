// With VYR_TABLE_ENUM_INDEXES a value holds the position of its enumerator in the type's table, not its number. The last
// position of an extensible type stands for all enumerators that the table does not know.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <utility>

#include "core/base/errors.hpp"
#include "core/table/types.hpp"
#include "vyr/world.h"

namespace vyr {

inline bool holdsPosition(const VyrControlTable& table, const VyrTypeEntry& type)
{
    return table.flags & VYR_TABLE_ENUM_INDEXES && type.index != 0;
}

// Raises Row::notAmongEnumerated for a position without an enumerator.
inline std::int32_t enumeratorAt(VyrGlobal& world, const VyrTypeEntry& type, std::int64_t position)
{
    const auto known = enumTable(*world.walkTable, type).root.values;
    const std::size_t count = known.size() - (type.flags & VYR_TYPE_EXTENSIBLE && !known.empty() ? 1 : 0);
    if (static_cast<std::uint64_t>(position) >= count) raise(world, Row::notAmongEnumerated, position);
    return known[static_cast<std::size_t>(position)];
}

// Reports Row::notAmongEnumerated for a number that a type without extension marker does not have.
template <std::integral Number>
std::uint32_t positionOfEnumerator(VyrGlobal& world, const VyrTypeEntry& type, Number number)
{
    const auto known = enumTable(*world.walkTable, type).root.values;
    const bool isExtensible = (type.flags & VYR_TYPE_EXTENSIBLE) != 0 && !known.empty();
    const auto end = known.end() - isExtensible;
    const auto found = std::find_if(known.begin(), end, [number](std::int32_t one) { return std::cmp_equal(one, number); });
    if (found == end && !isExtensible) report(world, Row::notAmongEnumerated, number);
    return static_cast<std::uint32_t>(found - known.begin());
}

} // namespace vyr

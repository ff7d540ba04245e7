// With VYR_TABLE_ENUM_INDEXES a value holds the position of its enumerator, not its number. Positions run through the root and
// on through the additions. The last enumerator in the table of an extensible type stands for all that the table does not know.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

#include "core/base/errors.hpp"
#include "core/table/types.hpp"
#include "vyr/world.h"

namespace vyr {

inline bool holdsPosition(const VyrControlTable& table, const VyrTypeEntry& type)
{
    return table.flags & VYR_TABLE_ENUM_INDEXES && type.index != 0;
}

struct KnownEnumerators
{
    std::size_t count() const { return root.size() + additions.size(); }

    std::span<const std::int32_t> root;
    std::span<const std::int32_t> additions;
    bool hasUnknown; // the position behind the last stands for all unknown ones
};

inline KnownEnumerators knownByPosition(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const EnumTable all = enumTable(table, type);
    KnownEnumerators known{all.root.values, all.extension.values, false};
    auto& last = known.additions.empty() ? known.root : known.additions;
    known.hasUnknown = (type.flags & VYR_TYPE_EXTENSIBLE) != 0 && !last.empty();
    if (known.hasUnknown) last = last.first(last.size() - 1);
    return known;
}

// Raises Row::notAmongEnumerated for a position without an enumerator.
inline std::int32_t enumeratorAt(VyrGlobal& world, const VyrTypeEntry& type, std::int64_t position)
{
    const KnownEnumerators known = knownByPosition(*world.walkTable, type);
    if (static_cast<std::uint64_t>(position) >= known.count()) raise(world, Row::notAmongEnumerated, position);
    const auto index = static_cast<std::size_t>(position);
    return index < known.root.size() ? known.root[index] : known.additions[index - known.root.size()];
}

// Reports Row::notAmongEnumerated for a number that a type without extension marker does not have.
template <std::integral Number>
std::uint32_t positionOfEnumerator(VyrGlobal& world, const VyrTypeEntry& type, Number number)
{
    const KnownEnumerators known = knownByPosition(*world.walkTable, type);
    std::uint32_t position = 0;
    for (const std::span<const std::int32_t> list : {known.root, known.additions})
        for (const std::int32_t one : list) {
            if (std::cmp_equal(one, number)) return position;
            ++position;
        }
    if (!known.hasUnknown) report(world, Row::notAmongEnumerated, number);
    return position;
}

} // namespace vyr

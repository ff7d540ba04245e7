// The enumerators of an ENUMERATED in the order of their indexes (X.691 14).
#pragma once

#include <cstdint>
#include <span>

#include "coder/enumerator_positions.hpp"
#include "core/table/plan.hpp"

namespace vyr::per {

// The last addition stands for those of newer versions: the index i, when no enumerator has it, is held as its value less i.
struct Enumerators
{
    std::span<const std::int32_t> root;
    std::span<const std::int32_t> additions;
};

inline Enumerators enumeratorsOf(const VyrControlTable& table, const TypePlan& type)
{
    const EnumTable known = enumTable(table, *type.entry);
    const std::span<const std::int32_t> root = known.root.values, additions = known.extension.values;
    // Where values hold positions, the entry for unknown enumerators ends the only table.
    const bool endsWithUnknown = holdsPosition(table, *type.entry) && type.isExtensible && additions.empty() && !root.empty();
    return {root.first(root.size() - endsWithUnknown), additions};
}

} // namespace vyr::per

// The enumerators of an ENUMERATED in the order of their indexes (X.691 14).
#pragma once

#include <cstdint>
#include <span>

#include "coder/enumerator_positions.hpp"
#include "core/table/plan.hpp"

namespace vyr::per {

// Unknown enumerators (of newer versions) are mapped through the last entry of the type's table:
// - Where values hold numbers, it is the last addition. The unknown index i is held as that entry's number less i.
// - Where values hold positions, these run through the root and the additions, and all unknown indexes get the next one.
struct Enumerators
{
    std::span<const std::int32_t> root;
    std::span<const std::int32_t> additions;
    bool arePositions;
};

inline Enumerators enumeratorsOf(const VyrControlTable& table, const TypePlan& type)
{
    const EnumTable known = enumTable(table, *type.entry);
    Enumerators all{known.root.values, known.extension.values, holdsPosition(table, *type.entry)};
    auto& last = all.additions.empty() ? all.root : all.additions;
    if (all.arePositions && type.isExtensible && !last.empty()) last = last.first(last.size() - 1);
    return all;
}

} // namespace vyr::per

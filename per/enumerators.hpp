// The enumerators of an ENUMERATED in the order of their indexes (X.691 14).
#pragma once

#include <cstdint>
#include <span>

#include "coder/enumerator_positions.hpp"
#include "core/table/plan.hpp"

namespace vyr::per {

// Unknown enumerators (of newer versions) are mapped through the last entry of the type's table:
// - Where values hold numbers, it is the last addition: see unknown_enumerators.hpp.
// - Where values hold positions, these run through the root and the additions, and all unknown indexes get the next one.
struct Enumerators
{
    std::span<const std::int32_t> root;
    std::span<const std::int32_t> additions;
    bool arePositions;
};

inline Enumerators enumeratorsOf(const VyrControlTable& table, const TypePlan& type)
{
    if (holdsPosition(table, *type.entry)) {
        const KnownEnumerators known = knownByPosition(table, *type.entry);
        return {known.root, known.additions, true};
    }
    const EnumTable known = enumTable(table, *type.entry);
    return {known.root.values, known.extension.values, false};
}

} // namespace vyr::per

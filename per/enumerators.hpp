// The enumerators of an ENUMERATED in the order of their indexes (X.691 14).
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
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

    // By position, through the root and on through the additions.
    std::size_t size() const { return root.size() + additions.size(); }
    std::int32_t at(std::size_t position) const
    {
        return position < root.size() ? root[position] : additions[position - root.size()];
    }
    std::optional<std::size_t> find(std::int32_t number) const
    {
        if (const auto found = std::ranges::find(root, number); found != root.end())
            return static_cast<std::size_t>(found - root.begin());
        if (const auto found = std::ranges::find(additions, number); found != additions.end())
            return root.size() + static_cast<std::size_t>(found - additions.begin());
        return std::nullopt;
    }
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

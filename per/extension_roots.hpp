// Whether a number or a length lies in the extension root of a type's constraints, which decides on the extension bit.
//
// The PER-visible bounds enclose the root, but the root may have gaps: INTEGER (1..5 | 10, ...).
#pragma once

#include <cstdint>

#include "core/model/huge_integer.hpp"
#include "vyr/world.h"

namespace vyr::per {

// number: a value of an INTEGER, as its two's complement; for any other type a length. True when no constraint applies to it.
bool isInRoot(const VyrGlobal& world, const VyrTypeEntry& type, std::uint64_t number);
bool isInRoot(const VyrGlobal& world, const VyrTypeEntry& type, const HugeInteger& number);

// True only when that holds for all numbers from first to last, whatever the world's flags.
bool rootHoldsAll(const VyrControlTable& table, const VyrTypeEntry& type, std::uint64_t first, std::uint64_t last);

// The table for the functions of vyr/per.h, which also work outside a call.
inline const VyrControlTable* tableOf(const VyrGlobal* world)
{
    return !world ? nullptr : world->walkTable ? world->walkTable : world->controlTable;
}

} // namespace vyr::per

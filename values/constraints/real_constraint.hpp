// Comparing REAL values with the constants of constraints. It is not in every program: vyrLinkConstraintReal brings it.
#pragma once

#include <optional>

#include "values/constraints/check.hpp"
#include "values/real/decimal.hpp"

namespace vyr {

// How a REAL compares with a number or text of the constants' type. -0 < 0, and NOT-A-NUMBER lies above PLUS-INFINITY. unknown:
// one of the texts is no REAL.
RealOrder compareWithConstant(const Value& real, const VyrTypeEntry& constants, const void* constant);

// The same in the world's slot; nullptr when it was not linked.
using RealComparison = decltype(&compareWithConstant);
inline RealComparison linkedRealComparison(const VyrGlobal& world)
{
    return reinterpret_cast<RealComparison>(world.block->realConstraint);
}

// Two texts need nothing linked. Nothing: there is no way to compare the two.
std::optional<RealOrder> orderOf(const Value& real, const VyrTypeEntry& constants, const void* constant);

// The value for a message: as a text or a number, whichever it is held as.
Detail shownReal(const Value& real);

} // namespace vyr

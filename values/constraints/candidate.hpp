// The constraint checker for a decoder that tries candidates: a type fits if the value read by it meets its constraints.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

// An exception for each candidate that doesn't fit would take far longer than the check.
enum class OnViolation : bool
{
    answerFalse,
    raise
};

// value: where the value or the pointer to it lies. True if the table has linked no checker.
bool candidateMeetsConstraints(VyrGlobal& world, const VyrTypeEntry& type, const std::uint8_t* value, OnViolation onViolation);

} // namespace vyr

// Visits every part of a value and has it checked by the constraints of its type.
#pragma once

#include "values/constraints/check.hpp"

namespace vyr {

// Raises what is wrong. place: where the value, or the pointer to it, lies.
void checkValue(Check& check, const VyrTypeEntry& type, const std::uint8_t* place);

} // namespace vyr

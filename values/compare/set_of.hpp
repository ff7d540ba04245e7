// Compares SET OF values, whose elements may come in any order.
#pragma once

#include "core/model/value.hpp"

namespace vyr {

// Whether the elements of the two can be paired off into equal ones.
bool sameInAnyOrder(const Value& a, const Value& b);

} // namespace vyr

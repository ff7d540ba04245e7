// Compares SET OF values, whose elements may come in any order.
#pragma once

#include "core/model/value.hpp"

namespace vyr {

// Whether each element of one has its own equal in the other.
bool sameInAnyOrder(const Value& a, const Value& b);

} // namespace vyr

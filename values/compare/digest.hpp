// A number that is the same for all values that are the same (sameValue), and mostly different for others.
//
// Which values share a number depends on the seed. So nobody who doesn't know it can make up many such values, to have a
// comparison of sets take for ever.
#pragma once

#include <cstdint>

#include "core/model/value.hpp"

namespace vyr {

std::uint64_t digestOf(const Value& value, std::uint64_t seed);

} // namespace vyr

// Reads the value of an INTEGER or ENUMERATED type for an encoder.
#pragma once

#include <cstdint>

#include "core/base/access.hpp"
#include "core/table/plan.hpp"

namespace vyr {

// Sign-extended when the type is signed.
inline std::uint64_t numberIn(const TypePlan& type, const std::uint8_t* value)
{
    return type.isSigned ? static_cast<std::uint64_t>(loadSigned(value, type.lengthWidth))
                         : loadUnsigned(value, type.lengthWidth);
}

} // namespace vyr

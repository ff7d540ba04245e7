// Short, readable texts of REAL values, for printed values and traces.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/base/text_out.hpp"

namespace vyr {

enum class ExponentSign : std::uint8_t
{
    e,         // 125E-1
    timesTenTo // 125*10^-1. A text that is no number stays as it is
};

// Characters that shortenDecimal writes at most.
inline constexpr std::size_t shortDecimal = 79;

// Writes a decimal text with an integer as mantissa, the middle of a long one cut out.
void shortenDecimal(TextOut& out, std::string_view text, ExponentSign sign);

} // namespace vyr

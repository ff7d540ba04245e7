// Parsing helpers for the readers of times; those for digits are in core/primitives/digits.hpp.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

#include "core/primitives/digits.hpp"

namespace vyr {

constexpr bool takePrefix(std::string_view& text, std::string_view prefix)
{
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

// The digits of a number whose sign was taken before. Nothing when there are none or the number needs more than 32 bits.
inline std::optional<std::int32_t> takeMagnitude(std::string_view& text, bool negative)
{
    const auto magnitude = takeNumber(text);
    if (!magnitude) return std::nullopt;
    const std::int64_t number = negative ? -std::int64_t{*magnitude} : std::int64_t{*magnitude};
    if (!std::in_range<std::int32_t>(number)) return std::nullopt;
    return static_cast<std::int32_t>(number);
}

} // namespace vyr

// From the digits in a document to the octets and numbers of a value. The decoders find the digits and judge their form.
//
//     packHex("0A1b", octets);                       0A 1B
//     packBits("101", octets);                       A0
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "xml/text/digit_values.hpp"

namespace vyr {

// hexValue by octet, for long runs of digits.
inline constexpr std::array<std::uint8_t, 256> hexValues = [] {
    std::array<std::uint8_t, 256> values{};
    for (std::uint32_t octet = 0; octet < values.size(); ++octet) values[octet] = hexValue(octet);
    return values;
}();

// The first digit goes into the top of the first octet. Zeros fill up the last one.
void packHex(std::span<const std::uint8_t> digits, std::uint8_t* octets);
void packBits(std::span<const std::uint8_t> digits, std::uint8_t* octets);

// The float (width 4) or double that is nearest to a well-formed decimal text; nothing when it lies beyond the largest one.
std::optional<double> nearestReal(std::string_view text, std::size_t width);

} // namespace vyr

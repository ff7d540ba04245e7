// From the digits in a document to the octets and numbers of a value. The decoders find the digits and judge their form.
//
//     packHex("0A1b", octets);                       0A 1B
//     packBits("101", octets);                       A0
//     const HugeOctets number{"300", false};         01 2C
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/model/huge_integer.hpp"

namespace vyr {

inline constexpr std::uint8_t noHexDigit = 0xFF;

// By character, in either case.
inline constexpr std::array<std::uint8_t, 256> hexValues = [] {
    std::array<std::uint8_t, 256> values;
    values.fill(noHexDigit);
    for (std::uint8_t digit = 0; digit < 10; ++digit) values['0' + digit] = digit;
    for (std::uint8_t letter = 0; letter < 6; ++letter) values['A' + letter] = values['a' + letter] = 10 + letter;
    return values;
}();

// The first digit goes into the top of the first octet. Zeros fill up the last one.
void packHex(std::span<const std::uint8_t> digits, std::uint8_t* octets);
void packBits(std::span<const std::uint8_t> digits, std::uint8_t* octets);

// A number in two's complement: its magnitude with a clear sign bit, negated if need be. So -128 is FF 80.
class HugeOctets
{
public:
    // digits: decimal, any number of them.
    HugeOctets(std::span<const std::uint8_t> digits, bool isNegative);

    // Empty when the number needs more than longestHugeInteger.
    std::span<const std::uint8_t> octets() const { return std::span{room_}.subspan(begin_); }

private:
    std::array<std::uint8_t, longestHugeInteger + 4> room_;
    std::size_t begin_ = room_.size();
};

// The float (width 4) or double that is nearest to a well-formed decimal text; nothing when it lies beyond the largest one.
std::optional<double> nearestReal(std::string_view text, std::size_t width);

} // namespace vyr

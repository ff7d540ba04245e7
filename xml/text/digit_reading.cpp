#include "xml/text/digit_reading.hpp"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "core/primitives/integers.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"

namespace vyr {

void packHex(std::span<const std::uint8_t> digits, std::uint8_t* octets)
{
    const std::size_t pairs = digits.size() / 2;
    for (std::size_t i = 0; i < pairs; ++i)
        octets[i] = static_cast<std::uint8_t>(hexValues[digits[2 * i]] << 4 | hexValues[digits[2 * i + 1]]);
    if (digits.size() % 2 != 0) octets[pairs] = static_cast<std::uint8_t>(hexValues[digits.back()] << 4);
}

void packBits(std::span<const std::uint8_t> digits, std::uint8_t* octets)
{
    while (!digits.empty()) {
        const std::size_t count = std::min<std::size_t>(digits.size(), 8);
        unsigned bits = 0;
        for (const std::uint8_t digit : digits.first(count)) bits = bits << 1 | (digit & 1u);
        *octets++ = static_cast<std::uint8_t>(bits << (8 - count));
        digits = digits.subspan(count);
    }
}

// The magnitude grows at the end of the room in limbs of 32 bits, by nine digits a step.
HugeOctets::HugeOctets(std::span<const std::uint8_t> digits, bool isNegative)
{
    std::uint8_t* const end = room_.data() + room_.size();
    std::uint8_t* first = end;
    while (!digits.empty()) {
        const std::size_t count = std::min<std::size_t>(digits.size(), 9);
        std::uint64_t carry = 0;
        std::uint32_t factor = 1;
        for (const std::uint8_t digit : digits.first(count)) {
            carry = carry * 10 + (digit - '0');
            factor *= 10;
        }
        digits = digits.subspan(count);
        for (std::uint8_t* limb = end; limb != first; carry >>= 32) {
            limb -= 4;
            carry += std::uint64_t{fromBigEndian(load<std::uint32_t>(limb))} * factor;
            store<std::uint32_t>(limb, fromBigEndian(static_cast<std::uint32_t>(carry)));
        }
        if (carry == 0) continue;
        if (static_cast<std::size_t>(end - first) == longestHugeInteger) return;
        putBigEndian(first -= 4, carry, 4);
    }

    while (first != end && *first == 0) ++first;
    if (first == end || *first >= 0x80) *--first = 0;
    if (static_cast<std::size_t>(end - first) > longestHugeInteger) return;
    begin_ = static_cast<std::size_t>(first - room_.data());
    if (!isNegative) return;
    unsigned carry = 1;
    for (std::uint8_t* octet = end; octet-- != first; carry >>= 8) *octet = static_cast<std::uint8_t>(carry += 0xFFu - *octet);
}

std::optional<double> nearestReal(std::string_view text, std::size_t width)
{
    const double number = toDouble(DecimalText{text}.number);
    if (std::fabs(number) > plusInfinity(static_cast<int>(width))) return std::nullopt;

    // Rounding to a double first could give the neighbour of the nearest float.
    float narrow = 0;
    const bool isFloat =
        width == sizeof narrow && std::from_chars(text.data(), text.data() + text.size(), narrow).ec == std::errc{};
    return isFloat ? double{narrow} : number;
}

} // namespace vyr

#include "xml/text/digit_reading.hpp"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>

#include "values/real/decimal.hpp"
#include "values/real/special.hpp"

namespace vyr {

void packHex(std::span<const std::uint8_t> digits, std::uint8_t* octets)
{
    const std::size_t pairs = digits.size() / 2;
    for (std::size_t i = 0; i < pairs; ++i)
        octets[i] = static_cast<std::uint8_t>(hexValue(digits[2 * i]) << 4 | hexValue(digits[2 * i + 1]));
    if (digits.size() % 2 != 0) octets[pairs] = static_cast<std::uint8_t>(hexValue(digits.back()) << 4);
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

void HugeFromDigits::takePending(VyrGlobal& world)
{
    std::uint64_t carry = pending_;
    for (std::uint32_t& limb : std::span{limbs_}.first(count_)) {
        carry += std::uint64_t{limb} * scale_;
        limb = static_cast<std::uint32_t>(carry);
        carry >>= 32;
    }
    pending_ = 0;
    scale_ = 1;
    if (carry == 0) return;
    if (count_ == limbs_.size()) raise(world, tooLong_, longestHugeInteger + 1);
    limbs_[count_++] = static_cast<std::uint32_t>(carry);
}

std::span<const std::uint8_t> HugeFromDigits::octets(VyrGlobal& world, bool isNegative)
{
    takePending(world);
    const std::size_t bits = count_ == 0 ? 0 : 32 * (count_ - 1) + std::bit_width(limbs_[count_ - 1]);
    const std::size_t length = bits / 8 + 1;
    if (length > octets_.size()) raise(world, tooLong_, length);

    unsigned carry = isNegative;
    for (std::size_t index = 0; index < length; ++index) {
        const auto octet = static_cast<std::uint8_t>(index / 4 < count_ ? limbs_[index / 4] >> index % 4 * 8 : 0);
        carry += isNegative ? 0xFFu - octet : octet;
        octets_[length - 1 - index] = static_cast<std::uint8_t>(carry);
        carry >>= 8;
    }
    return {octets_.data(), length};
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

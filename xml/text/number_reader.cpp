/*
 * Gathers decimal digits into 32-bit limbs, nine at a time through takePending, and octets then
 * turns the magnitude into big-endian two's complement.
 */
#include "xml/text/number_reader.hpp"

#include <bit>

namespace vyr {

void HugeFromDigits::takePending(VyrGlobal& world)
{
    std::uint64_t carry = pending_;
    for (std::uint32_t& limb : std::span{limbs_}.first(count_)) {
        // Cannot overflow: a limb below 2^32 times at most 10^9, plus a carry below 2^32, stays
        // under 2^64.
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
    // Leaves room for the sign bit: 127 has 7 bits and takes one octet, 128 has 8 and takes two.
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

} // namespace vyr

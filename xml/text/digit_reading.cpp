#include "xml/text/digit_reading.hpp"

#include <bit>
#include <charconv>
#include <cmath>

#include "values/real/decimal.hpp"
#include "values/real/special.hpp"

namespace vyr {
namespace {

using EightOctets = std::array<std::uint8_t, 8>;

// A digit's value is its low four bits, plus nine for a letter. Each lane of 16 bits holds the two digits of one octet.
EightOctets packSixteen(SixteenOctets digits)
{
    using Pairs = std::uint16_t __attribute__((vector_size(16)));
    using Packed = std::uint8_t __attribute__((vector_size(8)));
    const auto pairs = std::bit_cast<Pairs>((digits & 15) + (std::bit_cast<SixteenOctets>(digits > '9') & 9));
    const Pairs octets = std::endian::native == std::endian::little ? pairs << 4 | pairs >> 8 : pairs >> 4 | pairs;
    return std::bit_cast<EightOctets>(__builtin_convertvector(octets, Packed));
}

// The multiplication moves the low bit of each of the eight digits into the top octet.
std::uint8_t packEight(const std::uint8_t* digits)
{
    return static_cast<std::uint8_t>((fromBigEndian(load<std::uint64_t>(digits)) & 0x0101010101010101) * 0x0102040810204080 >>
                                     56);
}

} // namespace

// In both functions the last step overlaps the one before it, so that no loop over single digits is left.
void packHex(Octets digits, std::uint8_t* octets)
{
    const std::uint8_t* const from = digits.data();
    const std::size_t pairs = digits.size() / 2;
    if (pairs >= 8) {
        for (std::size_t i = 0; i < pairs - 8; i += 8)
            store<EightOctets>(octets + i, packSixteen(load<SixteenOctets>(from + 2 * i)));
        store<EightOctets>(octets + pairs - 8, packSixteen(load<SixteenOctets>(from + 2 * pairs - 16)));
    } else if (pairs >= 4) {
        using Halves = std::uint64_t __attribute__((vector_size(16)));
        const Halves ends{load<std::uint64_t>(from), load<std::uint64_t>(from + 2 * pairs - 8)};
        const EightOctets packed = packSixteen(std::bit_cast<SixteenOctets>(ends));
        std::memcpy(octets, packed.data(), 4);
        std::memcpy(octets + pairs - 4, packed.data() + 4, 4);
    } else {
        for (std::size_t i = 0; i < pairs; ++i)
            octets[i] = static_cast<std::uint8_t>(hexValue(from[2 * i]) << 4 | hexValue(from[2 * i + 1]));
    }
    if (digits.size() % 2 != 0) octets[pairs] = static_cast<std::uint8_t>(hexValue(digits.back()) << 4);
}

void packBits(Octets digits, std::uint8_t* octets)
{
    const std::size_t whole = digits.size() / 8, rest = digits.size() % 8;
    for (std::size_t i = 0; i < whole; ++i) octets[i] = packEight(digits.data() + 8 * i);
    if (rest == 0) return;
    unsigned last = 0;
    if (whole != 0)
        last = packEight(digits.last(8).data());
    else
        for (const std::uint8_t digit : digits) last = last << 1 | (digit & 1u);
    octets[whole] = static_cast<std::uint8_t>(last << (8 - rest));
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

Octets HugeFromDigits::octets(VyrGlobal& world, bool isNegative)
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

std::optional<VyrRealSpecial> specialElement(std::string_view name)
{
    for (const VyrRealSpecial special : {VYR_REAL_PLUS_INFINITY, VYR_REAL_MINUS_INFINITY, VYR_REAL_NOT_A_NUMBER})
        if (name == specialNotation(special)) return special;
    return std::nullopt;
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

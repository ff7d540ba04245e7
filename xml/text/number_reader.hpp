// From decimal digits to a number, and to the octets of a huge INTEGER.
//
//     HugeFromDigits number;
//     for (const char digit : digits) number.add(world, digit);
//     placeString(builder, type, place, number.octets(world, isNegative));
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "core/base/errors.hpp"
#include "core/model/huge_integer.hpp"

namespace vyr {

// number * 10 + digit. Raises row 11 beyond 64 bits.
inline std::uint64_t appendDigit(VyrGlobal& world, std::uint64_t number, std::uint32_t digit)
{
    constexpr std::uint64_t most = UINT64_MAX / 10;
    if (number >= most && (number > most || digit > '5')) [[unlikely]]
        raise(world, Row::unsignedTooLong, most);
    return number * 10 + (digit - '0');
}

// Raises the row tooLong as soon as it is certain that the number takes more than longestHugeInteger octets.
class HugeFromDigits
{
public:
    explicit HugeFromDigits(Row tooLong = Row::hugeIntegerTooLong) : tooLong_{tooLong} {}

    void add(VyrGlobal& world, char digit)
    {
        pending_ = pending_ * 10 + static_cast<std::uint32_t>(digit - '0');
        scale_ *= 10;
        if (scale_ == 1'000'000'000) takePending(world);
    }

    // Two's complement, as long as the magnitude with a sign bit in front: -128 is FF 80. Call it once.
    std::span<const std::uint8_t> octets(VyrGlobal& world, bool isNegative);

private:
    void takePending(VyrGlobal& world);

    const Row tooLong_;
    std::uint32_t pending_ = 0; // up to nine digits that are not in the limbs yet
    std::uint32_t scale_ = 1;
    std::size_t count_ = 0;
    std::array<std::uint32_t, longestHugeInteger / 4> limbs_; // least significant first
    std::array<std::uint8_t, longestHugeInteger> octets_;
};

} // namespace vyr

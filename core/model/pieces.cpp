/*
 * Turns a bit string held in an integer into octets, and adds up the units of a string over its
 * pieces.
 */
#include "core/model/pieces.hpp"

namespace vyr {

std::array<std::uint8_t, 8> bitsOfInteger(const Value& bitString)
{
    const std::uint32_t size = bitString.type.size;
    const int octets = size < 2 ? 1 : size < 4 ? 2 : size < 8 ? 4 : 8;
    // Moves the integer's top bit to bit 63: 0x8001 in two octets gives 80 01 and six zeros.
    std::uint64_t bits = bitString.unsignedAt(0, octets) << (64 - 8 * octets);
    std::array<std::uint8_t, 8> result;
    for (std::uint8_t& octet : result) {
        octet = static_cast<std::uint8_t>(bits >> 56);
        bits <<= 8;
    }
    return result;
}

std::uint64_t totalUnits(const Value& string)
{
    std::uint64_t total = 0;
    for (const Piece piece : Pieces{string}) total += piece.units;
    return total;
}

} // namespace vyr

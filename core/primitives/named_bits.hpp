// Trailing zeros of a BIT STRING with named bits carry no meaning (X.680 22.7), so encoders may leave them out.
#pragma once

#include <cstdint>

namespace vyr {

// Bits up to the last one that is set. octetAt: gives an octet by its index.
template <class OctetAt>
std::uint64_t withoutTrailingZeros(std::uint64_t count, OctetAt&& octetAt)
{
    while (count != 0) {
        const unsigned octet = octetAt((count - 1) / 8);
        if (octet & 0x80U >> (count - 1) % 8) break;
        count -= octet == 0 && count % 8 == 0 ? 8 : 1;
    }
    return count;
}

inline std::uint64_t significantBits(const std::uint8_t* bits, std::uint64_t count)
{
    return withoutTrailingZeros(count, [bits](std::uint64_t index) { return bits[index]; });
}

} // namespace vyr

// Writes contents octets of short values in their place. What they touch beyond it is free and will be written over: see
// Writer::margin.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <type_traits>

#include "ber/encode/writer.hpp"
#include "core/base/access.hpp"

namespace vyr::ber {

// The low count octets of a number, most significant first. 9 for an unsigned number is one more than it has.
template <Order order, std::integral Number>
void fillNumber(std::uint8_t* place, Number number, unsigned count)
{
    const auto storeBigEndian = [](std::uint8_t* at, std::uint64_t octets) {
        store<std::uint64_t>(at, std::endian::native == std::endian::little ? __builtin_bswap64(octets) : octets);
    };
    const auto octets = static_cast<std::uint64_t>(number);
    if (std::is_unsigned_v<Number> && count == 9) {
        *place = 0;
        storeBigEndian(place + 1, octets);
    } else if (order == Order::forward) {
        storeBigEndian(place, octets << (64 - 8 * count));
    } else {
        storeBigEndian(place + count - 8, octets);
    }
}

// The same octets. Up to 32 cost no call: the first ones and the last ones are copied, which may be the same.
inline void fillOctets(std::uint8_t* place, Octets from)
{
    struct Sixteen
    {
        std::uint64_t octets[2];
    };
    const std::size_t size = from.size();
    const auto copyEnds = [&]<class Part>(Part) {
        const auto first = load<Part>(from.data());
        const auto last = load<Part>(from.data() + size - sizeof(Part));
        store<Part>(place, first);
        store<Part>(place + size - sizeof(Part), last);
    };
    if (size >= 8) {
        if (size > 32) {
            std::memcpy(place, from.data(), size);
        } else if (size >= 16) {
            copyEnds(Sixteen{});
        } else {
            copyEnds(std::uint64_t{});
        }
    } else if (size >= 4) {
        copyEnds(std::uint32_t{});
    } else if (size != 0) {
        place[0] = from[0];
        place[size / 2] = from[size / 2];
        place[size - 1] = from[size - 1];
    }
}

// A BIT STRING: the number of unused bits in the last octet, then the octets, these bits cleared (X.690 8.6.2, 11.2.1).
inline void fillBits(std::uint8_t* place, const std::uint8_t* octets, std::uint64_t count)
{
    const auto size = static_cast<std::size_t>((count + 7) / 8);
    const auto unused = static_cast<unsigned>(-count & 7);
    *place++ = static_cast<std::uint8_t>(unused);
    if (size == 0) return;
    place[size - 1] = static_cast<std::uint8_t>(octets[size - 1] & 0xFF << unused);
    fillOctets(place, {octets, size - 1});
}

} // namespace vyr::ber

// Compressed encodings: the calls of the world's hooks, and the format.
//
//     plain length | compressed length | compressed octets
//
// Both lengths are base-128 numbers: seven bits an octet, the most significant first, all octets but the last with 0x80 set.
#pragma once

#include <cstdint>
#include <span>

#include "vyr/world.h"

namespace vyr::dmem {

using Octets = std::span<const unsigned char>;

// A hook's output, in a call block. After a failure outside calls it has no block.
struct Converted
{
    unsigned char* block = nullptr;
    std::span<unsigned char> octets; // inside of the block
};

struct CompressedHeader
{
    static constexpr std::size_t mostOctets = 10;

    std::uint32_t plainLength = 0;
    std::uint32_t length = 0; // of the compressed octets
    std::size_t size = 0;     // of the header; 0: there is none, or it is cut off
};
CompressedHeader readHeader(Octets input);

Converted compress(VyrGlobal& world, Octets plain);

// limit bounds the memory of the result: a few octets may claim to stand for gigabytes.
Converted expand(VyrGlobal& world, Octets compressed, std::uint32_t plainLength, std::uint64_t limit);

} // namespace vyr::dmem

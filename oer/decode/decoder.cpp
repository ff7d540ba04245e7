/*
 * Holds the decoder's rare paths: lengths in the long form, the memory check before contents are
 * collected, and numbers near the end of a window, which are read octet by octet.
 */
#include "oer/decode/decoder.hpp"

#include "coder/decode/budgets.hpp"

using namespace vyr;
using namespace vyr::oer;

std::uint32_t Decoder::longLength(std::uint8_t first)
{
    const unsigned count = first & 0x7Fu;
    if (count > 4) raise(world, Row::misencodedValue);
    // A count of 0 must not reach unsignedNumber, where the shift would be by 64 bits.
    return count == 0 ? 0 : static_cast<std::uint32_t>(unsignedNumber(count));
}

void Decoder::checkMemoryLimit(std::uint32_t octets) const
{
    if (octets > mostCollected(world)) raiseMemoryLimit(world);
}

std::uint64_t Decoder::topOctetsAtEdge(unsigned count)
{
    std::uint64_t word = 0;
    for (unsigned index = 0; index < count; ++index) word |= std::uint64_t{input.octet()} << (56 - 8 * index);
    return word;
}

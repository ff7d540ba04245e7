#include "oer/decode/decoder.hpp"

using namespace vyr;
using namespace vyr::oer;

std::uint32_t Decoder::longLength(std::uint8_t first)
{
    const unsigned count = first & 0x7Fu;
    if (count > 4) raise(world, Row::misencodedValue);
    return count == 0 ? 0 : static_cast<std::uint32_t>(unsignedNumber(count));
}

std::uint64_t Decoder::topOctetsAtEdge(unsigned count)
{
    std::uint64_t word = 0;
    for (unsigned index = 0; index < count; ++index) word |= std::uint64_t{input.octet()} << (56 - 8 * index);
    return word;
}

#include "oer/decode/decoder.hpp"

#include "coder/decode/budgets.hpp"

using namespace vyr;
using namespace vyr::oer;

std::uint32_t Decoder::longLength(std::uint8_t first)
{
    const unsigned count = first & 0x7Fu;
    if (count > 4) raise(world, Row::misencodedValue);
    return count == 0 ? 0 : static_cast<std::uint32_t>(unsignedNumber(count));
}

void Decoder::checkMemoryLimit(std::uint32_t octets) const
{
    // Contents can be longer than what is stored of them: UTF-8 held as wide characters, the text of a binary REAL.
    constexpr std::uint64_t allowance = 64 * 1024;
    const std::uint32_t limit = world.block->budgets.memoryLimit;
    if (limit != noMemoryLimit && octets > 2 * std::uint64_t{limit} + allowance) raise(world, Row::outputBufferTooSmall, limit);
}

std::uint64_t Decoder::topOctetsAtEdge(unsigned count)
{
    std::uint64_t word = 0;
    for (unsigned index = 0; index < count; ++index) word |= std::uint64_t{input.octet()} << (56 - 8 * index);
    return word;
}

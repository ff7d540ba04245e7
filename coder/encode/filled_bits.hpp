// Named bits are sent without trailing zeros, yet with as many as the least size asks for (X.680 22.7).
#pragma once

#include <algorithm>
#include <cstdint>

#include "coder/scratch.hpp"
#include "core/table/kind.hpp"

namespace vyr {

// The first count bits, with zeros after them up to least. room holds them.
inline const std::uint8_t* fillBits(Scratch& room, const std::uint8_t* bits, std::uint64_t count, std::uint64_t least)
{
    std::uint8_t* const filled = room.extend(static_cast<std::size_t>(octetsOf(Unit::bit, least)));
    std::copy_n(bits, octetsOf(Unit::bit, count), filled);
    if (count % 8 != 0) filled[count / 8] &= static_cast<std::uint8_t>(0xFF00 >> count % 8);
    return filled;
}

} // namespace vyr

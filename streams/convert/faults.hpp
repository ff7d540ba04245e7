// The errors of vyrConvertData. Its messages name a position in the input, which is neither a value nor an encoding, so they
// have their own format.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

enum class ConversionFault : std::uint8_t
{
    outOfMemory,
    bufferTooSmall,
    invalidInput,
    blockSizeTooSmall,
    unknownForm
};

// Writes the message and returns the code. position counts the characters read, the one in question included.
int reportConversion(VyrGlobal& world, ConversionFault fault, std::uint64_t position);

// The error routine for what the memory manager reports during a conversion. VyrGlobal.octetCount is the position.
int failConversion(VyrGlobal* world, int row, const void* detail);

} // namespace vyr

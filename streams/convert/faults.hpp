// What vyrConvertData answers with when it fails. Its messages name a place in the input, which is neither a value nor an
// encoding, so they have a form of their own.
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

// The error routine for what the memory manager reports meanwhile. VyrGlobal.octetCount is the position.
int failConversion(VyrGlobal* world, int row, const void* detail);

} // namespace vyr

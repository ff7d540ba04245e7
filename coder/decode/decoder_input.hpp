// A decoder's input as the memory manager sees it. All decoders open and close it here, as vyrOpenDecoderInput and
// vyrCloseDecoderInput do, so that a contained value can be decoded in between: see vyrDecodeContainedType.
#pragma once

#include <cstdint>

#include "core/memory/manager.hpp"
#include "vyr/flags.h"
#include "vyr/open_types.h"

namespace vyr {

inline std::uint8_t* openDecoderInput(VyrGlobal& world, void** handle, std::uint32_t* length)
{
    VyrWorldBlock& block = *world.block;
    if (world.decFlags & COMPRESS && !block.nestedCall) block.compressedInput = {static_cast<unsigned char*>(*handle), *length};
    block.state |= VYR_STATE_INPUT_OPEN;
    return memory::openDecoderInput(world, handle, length);
}

inline std::int32_t closeDecoderInput(VyrGlobal& world, void** handle, std::uint32_t position)
{
    if (!(world.block->state & VYR_STATE_INPUT_OPEN)) return 0;
    world.block->state &= ~std::uint32_t{VYR_STATE_INPUT_OPEN};
    return memory::closeDecoderInput(world, handle, position);
}

// Advances to the next block, and updates *handle and *size; nullptr when there is none. Octets that a marked object is
// capturing (VYR_IF_CAPTURE) are handed over first.
const std::uint8_t* nextDecoderInput(VyrGlobal& world, void** handle, std::uint32_t* size);

} // namespace vyr

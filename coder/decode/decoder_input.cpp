/*
 * Moves a decoder on to its next input block, handing the current block's octets to a capturing
 * object first, and gives outside callers null-checked entries to the inline open and close.
 */
#include "coder/decode/decoder_input.hpp"

#include <utility>

#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/memory/manager.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

// Adds the block's remaining octets to the marked object that captures the input, unless its state says that it is complete.
void captureRest(VyrGlobal& world, void** handle, std::uint32_t size)
{
    const bool isSecond = (world.internalFlags & VYR_IF_SECOND_CAPTURE) != 0;
    if (isSecond && world.captureState) return;
    // The start applies to this block only: resetting it to 0 lets the next block be captured from
    // its first octet, even when nothing is taken here.
    const std::uint32_t start = std::exchange(world.captureStart, 0);
    if (start >= size) return;

    const Restore flags{world.decFlags, world.decFlags | SMART_POINTER};
    std::uint32_t position = start;
    std::uint32_t count = size - start;
    if (isSecond)
        memory::addSegment(world, handle, &world.captureObject, &position, &count, &world.captureState);
    else
        memory::takeSegment(world, handle, &world.captureObject, &position, &count);
}

} // namespace

const std::uint8_t* nextDecoderInput(VyrGlobal& world, void** handle, std::uint32_t* size)
{
    if (world.internalFlags & VYR_IF_CAPTURE) captureRest(world, handle, *size);
    // Counts the octets before the current block, so the old size must be added before it is
    // zeroed; Input::endLending derives its position from this total.
    world.octetCount += *size;
    *size = 0;
    const std::uint8_t* const block = memory::nextInputBlock(world, handle, size);
    return *size != 0 ? block : nullptr;
}

} // namespace vyr

using namespace vyr;

unsigned char* vyrOpenDecoderInput(VyrGlobal* world, void** handle, std::uint32_t* length)
{
    return world && world->block && handle && length ? openDecoderInput(*world, handle, length) : nullptr;
}

std::int32_t vyrCloseDecoderInput(VyrGlobal* world, void** handle, std::uint32_t position)
{
    return world && world->block && handle ? closeDecoderInput(*world, handle, position) : 0;
}

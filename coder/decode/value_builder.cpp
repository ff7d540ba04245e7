/*
 * Holds the cold paths of ValueBuilder: handles that are not addresses, memory of the call, and
 * the release of spare blocks.
 */
#include "coder/decode/value_builder.hpp"

namespace vyr {

Block ValueBuilder::linkSlowPath(std::uint8_t* cell, std::size_t size)
{
    // Without a cell the block is the root, and its handle goes into root instead.
    void* const handle = allocateUnset(size, !cell);
    store<void*>(cell ? static_cast<void*>(cell) : &root, handle);
    return {handle, static_cast<std::uint8_t*>(memory::lockHandle(world, handle))};
}

void* ValueBuilder::allocateInCall(std::size_t size)
{
    void* const handle = memory::allocHandle(world, size);
    if (callBlocks) store<void*>(callBlocks->extend(sizeof handle), handle);
    return handle;
}

void ValueBuilder::freeSpares() noexcept
{
    while (spares_) {
        // The link lies inside the block, so it is read before the block is freed.
        void* const block = std::exchange(spares_, load<Spare>(spares_).next);
        quietly(world, [&] { memory::freeHandle(world, block); });
    }
}

void ValueBuilder::endMappedAccess(void* handle) noexcept
{
    if (handle) quietly(world, [&] { memory::endAccess(world, handle); });
}

} // namespace vyr

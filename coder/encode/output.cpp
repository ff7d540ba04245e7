/*
 * Carries an encoder's output from block to block when the current one is full, an object is
 * copied in or parts are sorted. These changes go through changeBlock, which books the octets
 * used, gets the next block from the memory manager and sets the cursor on it. Counted output
 * reuses its one block instead, and only the total grows.
 */
#include "coder/encode/output.hpp"

#include <algorithm>
#include <cstring>

#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "vyr/flags.h"

namespace vyr {

void OutputBlocks::discard(VyrGlobal& world)
{
    memory::discardOutput(world);
    if (isOpen) memory::finishOutput(world, &handle, 0, 0);
    isOpen = false;
}

template <Order order>
void BasicOutput<order>::pass(std::uint64_t count)
{
    passed_ += count;
    start_ = isForward ? start_ - count : start_ + count;
    // Lengths are handed on in 32 bits, so a longer total raises here, before a cast could cut it.
    if (passed_ > UINT32_MAX) raise(world_, Row::lengthTooLong, passed_);
}

template <Order order>
template <class Change>
void BasicOutput<order>::changeBlock(Change change)
{
    const std::size_t count = used();
    pass(count);
    useBlock(change(static_cast<std::uint32_t>(count), &blocks_.size));
}

template <Order order>
void BasicOutput<order>::makeRoom()
{
    // Rewinding empties the block of a counted output, so the loop finds room without a flush.
    if (blocks_.isCounted) skip(0);
    while (room() == 0) {
        changeBlock([this](std::uint32_t used, std::uint32_t* size) {
            return memory::flushOutputBlock(world_, &blocks_.handle, used, size);
        });
    }
}

// Counts octets without writing them. Short values are still written into the block, so this also resets the block.
template <Order order>
void BasicOutput<order>::skip(std::uint64_t octets)
{
    pass(used() + octets);
    useBlock(begin_);
}

template <Order order>
void BasicOutput<order>::putAcrossBlocks(Octets octets)
{
    if (blocks_.isCounted) return skip(octets.size());
    while (!octets.empty()) {
        if (room() == 0) makeRoom();
        // Backward, the tail goes first: with 10 octets and room for 4, octets 6 to 9 are copied
        // now, and 0 to 5 land in front of them later.
        const std::size_t count = std::min(room(), octets.size());
        const std::size_t rest = octets.size() - count;
        std::memcpy(take(count), octets.data() + (isForward ? 0 : rest), count);
        octets = octets.subspan(isForward ? count : 0, rest);
    }
}

template <Order order>
void BasicOutput<order>::putObject(const void* object, std::uint32_t start, std::uint64_t count)
{
    if (blocks_.isCounted) return skip(count);
    // Booked before the cast below, so that a count beyond 32 bits raises instead of being cut.
    // changeBlock adds the octets already in the block.
    pass(count);
    const Restore byteOffset{world_.byteOffset, start};
    changeBlock([&](std::uint32_t used, std::uint32_t* size) {
        std::uint8_t* const block = memory::copyObjectContents(world_, const_cast<void*>(object), &blocks_.handle, &used,
                                                               static_cast<std::uint32_t>(count));
        *size = used;
        return block;
    });
}

template <Order order>
void BasicOutput<order>::beginParts()
{
    // The order of the parts does not alter their total length, so counting needs no sorting.
    if (blocks_.isCounted) return;
    changeBlock(
        [this](std::uint32_t used, std::uint32_t* size) { return memory::sortBegin(world_, &blocks_.handle, used, size); });
}

template <Order order>
void BasicOutput<order>::endPart()
{
    if (blocks_.isCounted) return;
    changeBlock(
        [this](std::uint32_t used, std::uint32_t* size) { return memory::sortNext(world_, &blocks_.handle, used, size); });
}

template <Order order>
void BasicOutput<order>::endParts(bool byTag)
{
    if (blocks_.isCounted) return;
    constexpr int constructedBit = 0x20; // not part of the tag
    changeBlock([&](std::uint32_t used, std::uint32_t* size) {
        void* const parts = memory::sortFinish(world_, blocks_.handle, used);
        // Stored before the next calls, so that discard works on the parts if one of them raises.
        blocks_.handle = parts;
        memory::sortOrder(world_, parts, byTag ? constructedBit : 0);
        return memory::sortResume(world_, &blocks_.handle, parts, size);
    });
}

template class BasicOutput<Order::forward>;
template class BasicOutput<Order::backward>;

} // namespace vyr

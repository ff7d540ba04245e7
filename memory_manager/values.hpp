// The memory of the value that a call builds.
//
// A value block is exactly what the application's routine returned, so the application may free or resize it like its own. The
// manager tracks the blocks in a separate list, which is dropped when the value is complete.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "memory_manager/block_list.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

struct ValueMemory
{
    static constexpr std::uint64_t unlimited = INT64_MAX;
    static constexpr std::size_t alignment = BlockList::unit;

    bool open = false; // a value is being built: from beginDecodeMemory to memoryUsed
    BlockList blocks;  // of that value, when they come from the application's routine; of size 0: marked objects in it

    // The value's memory limit. Every block counts as a multiple of 8 octets, which is what it takes in the caller's area.
    std::uint64_t limit = unlimited;

    // What is left of the limit for blocks from the application's routine. 0 while blocks come from elsewhere or are not
    // counted, so that the fast path is one test. A multiple of 8: a size that fits still fits when it is rounded up.
    std::uint64_t room = 0;

    // The caller's area while the value is built, and what of it is free. Frees inside it do nothing.
    unsigned char* area = nullptr;
    std::uint32_t areaSize = 0;
    unsigned char* free = nullptr;
    std::uint64_t areaRoom = 0;
    std::uint64_t areaUsed = 0; // up to the end of the last block: an area of this size is enough

    // The last value, if it lies in an area. Programs that free every value they get may go on doing so.
    const void* lastInArea = nullptr;

    void startOver()
    {
        const std::size_t skipped = std::min<std::size_t>(-reinterpret_cast<std::uintptr_t>(area) % alignment, areaSize);
        free = area + skipped;
        areaRoom = std::min<std::uint64_t>(areaSize - skipped, limit);
        areaUsed = 0;
        room = area ? 0 : wholeRoom();
    }
    std::uint64_t wholeRoom() const { return limit - limit % alignment; }
    std::uint64_t used() const
    {
        if (!open) return 0;
        return area ? areaUsed : wholeRoom() - room;
    }

    bool isInArea(const void* block) const
    {
        return reinterpret_cast<std::uintptr_t>(block) - reinterpret_cast<std::uintptr_t>(area) < areaSize;
    }
};

// An uninitialised value block. After a failure outside calls: nullptr.
void* newValueBlock(VyrGlobal& world, std::size_t size);

// Frees a block of any sort: of a value, of the running call, an encoding, a marked object. NULL is allowed.
void release(VyrGlobal& world, void* block);

void beginDecodeMemory(VyrGlobal* world, void* area, std::uint32_t size, const std::uint32_t* limit);
void* allocDecoded(VyrGlobal* world, std::size_t size, int root);
std::uint32_t memoryUsed(VyrGlobal* world, void** value);
void freePartial(VyrGlobal* world, int pdu, void* value, const VyrControlTable* table);
int freePDU(VyrGlobal* world, int pdu, void* value, const VyrControlTable* table);
void releaseBlock(VyrGlobal* world, void* block); // freeDeferred, freeBuf and vyrFreeMemory

void* beginValueWalk(VyrGlobal* world, const void* value, std::uint32_t size);
void* readHandlePart(VyrGlobal* world, const void* base, const void* part, std::uint32_t size);
void endValueWalk(VyrGlobal* world, const void* value);

} // namespace vyr::dmem

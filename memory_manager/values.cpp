#include "memory_manager/values.hpp"

#include <algorithm>
#include <new>
#include <utility>

#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"
#include "memory_manager/objects.hpp"
#include "vyr/memory_handle_layout.h"
#include "vyr/messages.h"
#include "vyr/world_block.h"

namespace vyr::dmem {
namespace {

constexpr std::uint64_t aligned(std::uint64_t size)
{
    constexpr std::uint64_t alignment = ValueMemory::alignment;
    return (size + alignment - 1) & ~(alignment - 1);
}

[[gnu::noinline]] void* outOfMemory(VyrGlobal& world, std::size_t size)
{
    fail(world, Failure::outOfMemory, static_cast<std::int64_t>(size));
    return nullptr;
}

// The rest of allocateAndList when the list must grow, or when the allocation has failed (block is nullptr).
[[gnu::noinline]] void* list(VyrGlobal& world, std::size_t size, void* block)
{
    ValueMemory& value = managerOf(world).value;
    if (block && value.blocks.add({block, BlockList::unitsFor(size)})) return block;
    value.room += aligned(size);
    if (block) managerOf(world).release(&world, block);
    return outOfMemory(world, size);
}

void* full(VyrGlobal& world, std::uint64_t space)
{
    fail(world, Failure::spaceFull, static_cast<std::int64_t>(space));
    return nullptr;
}

// Handles the size 0, the caller's area, allocations outside of a decode, and an exceeded memory limit.
[[gnu::noinline]] void* newUnusualBlock(VyrGlobal& world, std::size_t size)
{
    ValueMemory& value = managerOf(world).value;
    if (size == 0) return newValueBlock(world, 1);
    const std::uint64_t taken = aligned(size);
    if (taken < size) return outOfMemory(world, size);
    if (!value.open) {
        void* const block = managerOf(world).allocate(&world, size);
        return block ? block : outOfMemory(world, size);
    }
    if (!value.area) return value.limit == ValueMemory::unlimited ? outOfMemory(world, size) : full(world, value.limit);
    if (size > value.areaRoom) return full(world, std::min<std::uint64_t>(value.limit, value.areaSize));
    const std::uint64_t padded = std::min(taken, value.areaRoom); // the last block needs no padding
    value.areaRoom -= padded;
    value.areaUsed = aligned(value.areaUsed) + size;
    return std::exchange(value.free, value.free + padded);
}

// The rest of newBlock: a block from the application's routine.
[[gnu::noinline]] void* allocateAndList(VyrGlobal& world, std::size_t size)
{
    void* const block = managerOf(world).allocate(&world, size);
    const bool isListed = block && managerOf(world).value.blocks.addQuickly({block, BlockList::unitsFor(size)});
    return isListed ? block : list(world, size, block);
}

inline void* newBlock(VyrGlobal& world, std::size_t size)
{
    Manager& manager = managerOf(world);
    ValueMemory& value = manager.value;
    const std::uint64_t last = std::uint64_t{size} - 1; // wraps for the size 0
    if (last >= value.room) [[unlikely]]
        return newUnusualBlock(world, size);
    const std::uint64_t length = (last | (ValueMemory::alignment - 1)) + 1;
    value.room -= length;

    // Fast path for an active memory handle: what its routine would do, without the call.
    auto* const handle = static_cast<VyrMemoryHandleHead*>(world.block->activeMemoryHandle);
    if (!handle || handle->routine != manager.allocate || !vyrRoverHasRoom(handle, length) || value.blocks.isFull())
        return allocateAndList(world, size);
    void* const block = vyrCutFromRover(handle, length);
    value.blocks.addQuickly({block, static_cast<std::uint32_t>(length / BlockList::unit)});
    return block;
}

// False for most frees: those of complete values, while no call is running.
bool tracksBlocks(const Manager& manager)
{
    return !manager.calls.empty() || !manager.value.blocks.empty() || manager.value.area || anyMarkedObject();
}

// Frees a block that may be a call block, a part of the value being built, or a marked object.
[[gnu::noinline]] void releaseKnown(VyrGlobal& world, void* block)
{
    Manager& manager = managerOf(world);
    if (!block || manager.calls.release(block) || manager.value.isInArea(block)) return;
    if (const auto size = manager.value.blocks.remove(block)) manager.value.room += *size;
    if (!unmark(world, block)) manager.release(&world, block);
}

inline void open(ValueMemory& value, const std::uint32_t* limit)
{
    value.open = true;
    value.limit = limit ? *limit : ValueMemory::unlimited;
    value.room = value.wholeRoom();
}

// Out of line, so that beginDecodeMemory needs no stack frame.
[[gnu::noinline]] void openInArea(ValueMemory& value, void* area, std::uint32_t size, const std::uint32_t* limit)
{
    open(value, limit);
    value.area = static_cast<unsigned char*>(area);
    value.areaSize = size;
    unmarkInArea(area); // the value that was there is gone
    value.startOver();
}

// The freeing walk stores its callback and table in the world. This restores them, for a walk that called freePDU.
class WalkState
{
public:
    explicit WalkState(VyrGlobal& world) : world_{world}, callback_{world.walkCallback}, table_{world.walkTable} {}
    WalkState(const WalkState&) = delete;
    WalkState& operator=(const WalkState&) = delete;
    ~WalkState()
    {
        world_.walkCallback = callback_;
        world_.walkTable = table_;
    }

private:
    VyrGlobal& world_;
    decltype(VyrGlobal::walkCallback) callback_;
    const VyrControlTable* table_;
};

} // namespace

void* newValueBlock(VyrGlobal& world, std::size_t size) { return newBlock(world, size); }
void* allocDecoded(VyrGlobal* world, std::size_t size, int) { return newBlock(*world, size); }

void release(VyrGlobal& world, void* block)
{
    Manager& manager = managerOf(world);
    if (tracksBlocks(manager) || !block) [[unlikely]]
        return releaseKnown(world, block);
    manager.release(&world, block);
}

void beginDecodeMemory(VyrGlobal* world, void* area, std::uint32_t size, const std::uint32_t* limit)
{
    ValueMemory& value = managerOf(*world).value;
    if (area) [[unlikely]]
        return openInArea(value, area, size, limit);
    open(value, limit);
}

std::uint32_t memoryUsed(VyrGlobal* world, void** root)
{
    ValueMemory& value = managerOf(*world).value;
    const std::uint64_t used = value.used();
    value.lastInArea = nullptr;
    if (value.area) [[unlikely]] {
        if (root && value.isInArea(*root)) value.lastInArea = *root;
        value.area = nullptr; // the caller may free it now, and other blocks may come to lie there
        value.areaSize = 0;
    }
    value.open = false;
    value.limit = ValueMemory::unlimited;
    value.room = 0;
    value.blocks.clear();
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(used, UINT32_MAX));
}

void freePartial(VyrGlobal* world, int, void*, const VyrControlTable*)
{
    Manager& manager = managerOf(*world);
    manager.value.blocks.releaseAll([&](const BlockList::Block& block) {
        if (!unmark(*world, block.address)) manager.release(world, block.address);
    });
    if (manager.value.open) manager.value.startOver();
}

int freePDU(VyrGlobal* world, int pdu, void* value, const VyrControlTable* table)
{
    const Manager& manager = managerOf(*world);
    if (value && value == manager.value.lastInArea) [[unlikely]]
        return 0;
    if (!world->walkRoutine) return VYR_RC_SERIOUS_ERROR;
    const WalkState state{*world};
    return world->walkRoutine(world, pdu, value, table, tracksBlocks(manager) ? releaseBlock : manager.release);
}

void releaseBlock(VyrGlobal* world, void* block) { release(*world, block); }

void* beginValueWalk(VyrGlobal*, const void* value, std::uint32_t) { return const_cast<void*>(value); }
void* readHandlePart(VyrGlobal*, const void*, const void* part, std::uint32_t) { return const_cast<void*>(part); }
void endValueWalk(VyrGlobal*, const void*) {}

} // namespace vyr::dmem

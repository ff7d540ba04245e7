/*
 * Hands out and frees the memory of decoded values, and keeps account of it while a decode is
 * under way. beginDecodeMemory opens the account with an optional area and limit, allocDecoded and
 * newValueBlock draw on it through newBlock, and memoryUsed closes it and tells what was taken. To
 * undo a decode, freePartial must come before memoryUsed, which drops the list of blocks without
 * freeing them. release takes back single blocks, call blocks included, and serves the walk that
 * freePDU starts.
 */
#include "memory/values.hpp"

#include <algorithm>
#include <cstring>

#include "memory/failures.hpp"
#include "memory/manager.hpp"
#include "memory/objects.hpp"
#include "vyr/messages.h"

namespace vyr::dmem {
namespace {

constexpr std::size_t alignment = 8;

// Rounds up to a multiple of 8: 13 gives 20 & ~7 = 16. The seven largest sizes wrap to 0, which
// callers must check for.
constexpr std::uint64_t aligned(std::uint64_t size) { return (size + alignment - 1) & ~std::uint64_t{alignment - 1}; }

[[gnu::noinline]] void* outOfMemory(VyrGlobal& world, std::size_t size, void* unlisted = nullptr)
{
    // This block was allocated but found no place in the list. It must go before fail, which may
    // leave by an exception, as nothing else knows its address.
    if (unlisted) managerOf(world).release(&world, unlisted);
    fail(world, Failure::outOfMemory, static_cast<std::int64_t>(size));
    return nullptr;
}

void* full(VyrGlobal& world, std::uint64_t space)
{
    fail(world, Failure::spaceFull, static_cast<std::int64_t>(space));
    return nullptr;
}

// Blocks of no octets, blocks in the caller's area and outside of values, and those that there is no room for.
[[gnu::noinline]] void* newUnusualBlock(VyrGlobal& world, std::size_t size)
{
    ValueMemory& value = managerOf(world).value;
    // Takes 8 octets of the room, like any block of 1 to 8.
    if (size == 0) return newValueBlock(world, 1);
    const std::uint64_t taken = aligned(size);
    if (taken < size) return outOfMemory(world, size);
    if (taken > value.room) return full(world, value.limit);
    // With no account open, the block is neither listed nor charged.
    if (!value.open) {
        void* const block = managerOf(world).allocate(&world, size);
        return block ? block : outOfMemory(world, size);
    }
    if (taken > static_cast<std::uint64_t>(value.area + value.areaSize - value.free)) return full(world, value.areaSize);
    // The block is cut from the front of what is left and enters no list: the area is the caller's
    // and is not freed in pieces.
    value.room -= taken;
    value.free += taken;
    return value.free - taken;
}

inline void* newBlock(VyrGlobal& world, std::size_t size)
{
    Manager& manager = managerOf(world);
    ValueMemory& value = manager.value;
    const std::uint64_t taken = aligned(size);
    // No octets, or too many to count, come to 0 here.
    if (!value.open || value.area || taken - 1 >= value.room) [[unlikely]]
        return newUnusualBlock(world, size);
    void* const block = manager.allocate(&world, size);
    // The room is charged only once the block is listed, so a failure leaves it unchanged.
    if (!block || !value.blocks.add({block, size})) [[unlikely]]
        return outOfMemory(world, size, block);
    value.room -= taken;
    return block;
}

// Frees a block that somebody may keep account of.
[[gnu::noinline]] void releaseKnown(VyrGlobal& world, void* block)
{
    Manager& manager = managerOf(world);
    // Call blocks go back to their own memory, and blocks in the area stay where they are: neither
    // may reach manager.release.
    if (!block || manager.calls.release(block) || manager.value.isInArea(block)) return;
    // Gives back what newBlock charged, so that the running decode can use the room again.
    if (const auto size = manager.value.blocks.remove(block)) manager.value.room += aligned(*size);
    if (!unmark(world, block)) manager.release(&world, block);
}

// The walk notes what it visits with, and in which table. One that is under way finds both again.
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

void* allocDecoded(VyrGlobal* world, std::size_t size, int)
{
    void* const block = newBlock(*world, size);
    return block ? std::memset(block, 0, size) : nullptr;
}

// Most blocks are those of complete values, freed while nothing else is going on.
void release(VyrGlobal& world, void* block)
{
    Manager& manager = managerOf(world);
    // While any of these holds, the block may need more than a plain release, and releaseKnown has
    // to ask each in turn.
    const bool known = !manager.calls.empty() || !manager.value.blocks.empty() || manager.value.area || anyMarkedObject();
    if (known || !block) [[unlikely]]
        return releaseKnown(world, block);
    manager.release(&world, block);
}

void beginDecodeMemory(VyrGlobal* world, void* area, std::uint32_t size, const std::uint32_t* limit)
{
    ValueMemory& value = managerOf(*world).value;
    value.blocks.clear();
    value.open = true;
    value.limit = value.room = limit ? *limit : ValueMemory::unlimited;
    value.area = static_cast<unsigned char*>(area);
    value.areaSize = area ? size : 0;
    // Blocks start at the next multiple of 8: an area at 0x1003 loses -3 % 8 = 5 octets and begins
    // at 0x1008. The minimum below keeps free inside an area that is shorter than that.
    const std::size_t skipped = -reinterpret_cast<std::uintptr_t>(area) % alignment;
    value.free = value.area + std::min<std::size_t>(skipped, value.areaSize);
}

std::uint32_t memoryUsed(VyrGlobal* world, void**)
{
    ValueMemory& value = managerOf(*world).value;
    // Counts rounded sizes: blocks of 13, 8 and 1 octets make 16 + 8 + 8 = 32. A larger total than
    // the result type holds is reported as UINT32_MAX.
    const std::uint64_t used = value.limit - value.room;
    // The blocks stay allocated, but freePartial no longer finds them. value.area also stays set,
    // so release can still recognise what lies inside it.
    value.blocks.clear();
    value.open = false;
    value.limit = value.room = ValueMemory::unlimited;
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(used, UINT32_MAX));
}

void freePartial(VyrGlobal* world, int, void*, const VyrControlTable*)
{
    Manager& manager = managerOf(*world);
    manager.value.blocks.releaseAll([&](const BlockList::Block& block) {
        // An entry of size 0 stands for a mark, not for memory to free.
        if (block.size != 0) {
            manager.release(world, block.address);
        } else {
            unmark(*world, block.address);
        }
    });
    manager.value.room = manager.value.limit;
    if (manager.value.open) manager.value.free = manager.value.area;
}

int freePDU(VyrGlobal* world, int pdu, void* value, const VyrControlTable* table)
{
    // Restores the walk's callback and table on return and on an exception alike.
    const WalkState state{*world};
    return world->walkRoutine ? world->walkRoutine(world, pdu, value, table, releaseBlock) : VYR_RC_SERIOUS_ERROR;
}

void releaseBlock(VyrGlobal* world, void* block) { release(*world, block); }

// Values are reached by their plain addresses, so these three have nothing to load or give back.
void* beginValueWalk(VyrGlobal*, const void* value, std::uint32_t) { return const_cast<void*>(value); }
void* readHandlePart(VyrGlobal*, const void*, const void* part, std::uint32_t) { return const_cast<void*>(part); }
void endValueWalk(VyrGlobal*, const void*) {}

} // namespace vyr::dmem

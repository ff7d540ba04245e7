// Memory handles: an arena each. The active one takes the place of the application's allocation routines.
#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <new>

#include "core/memory/arena.hpp"
#include "core/memory/manager_loading.hpp"
#include "vyr/memory.h"
#include "vyr/memory_handles.h"
#include "vyr/messages.h"
#include "vyr/print.h"
#include "vyr/world_block.h"

using namespace vyr;

struct VyrMemoryHandle : Arena
{
    using Arena::Arena;
};

namespace {

VyrMemoryHandle* activeHandle(const VyrGlobal* world)
{
    if (!world || !world->block) return nullptr;
    // vyrSetActiveMemoryHandle stores the pointer as a VyrMemoryHandleHead, so it is cast to that
    // type first and then down to the handle. Null stays null.
    return static_cast<VyrMemoryHandle*>(static_cast<VyrMemoryHandleHead*>(world->block->activeMemoryHandle));
}

// An allocation routine is given only the world, so this and the next two functions find their
// arena through activeHandle at each call. Switching handles thus needs no new routines.
void* allocateInHandle(VyrGlobal* world, std::size_t size)
{
    VyrMemoryHandle* const handle = activeHandle(world);
    return handle ? handle->allocate(*world, size) : nullptr;
}

void releaseInHandle(VyrGlobal* world, void* data)
{
    VyrMemoryHandle* const handle = activeHandle(world);
    if (handle && data) handle->release(data);
}

void* resizeInHandle(VyrGlobal* world, void* data, std::size_t size)
{
    VyrMemoryHandle* const handle = activeHandle(world);
    return handle ? handle->resize(*world, data, size) : nullptr;
}

// ---- Statistics ----

// Saturates rather than wraps, because programs add these numbers up.
std::uint32_t clipped(std::uint64_t size) { return static_cast<std::uint32_t>(std::min<std::uint64_t>(size, UINT32_MAX)); }

// Sums are kept in 64 bits and clipped only when reported: two blocks with 3000000000 free octets
// each add up to 6000000000 and are shown as 4294967295.
struct Sizes
{
    std::uint64_t allocated = 0;
    std::uint64_t free = 0;
    std::uint64_t internal = 0;
};

// Adds up the fragments of a handle, and prints them as far as the caller wants to see them.
class Statistics
{
public:
    Statistics(VyrGlobal& world, std::uint32_t options)
        : world_{world}, level_{options & 0xF}, showsAddresses_{(options & VYR_STAT_NO_ADDRESSES) == 0}
    {
    }

    // False when the arena is damaged; sizes then covers the blocks before that place.
    bool add(const Arena& arena, Sizes& sizes)
    {
        if (level_ >= 2) vyrPrint(&world_, "Handle:%s\n", Address{*this, &arena}.text);
        // With this start, the three sums of an intact arena add up to its totalSize. For a
        // blockSize of 1024, one cleaned block has size 1056: 1040 free, 16 for the fragment's
        // header, 16 for the block's header and 20 here make 1092.
        sizes.internal = Arena::ownSize;
        int number = 0;
        for (Arena::Block* block = arena.newestBlock(); block; block = block->older) {
            Sizes ofBlock;
            // The partial sums of a damaged block stay in ofBlock and are dropped.
            if (!add(*block, ++number, ofBlock)) return false;
            sizes.allocated += ofBlock.allocated;
            sizes.free += ofBlock.free;
            sizes.internal += ofBlock.internal + Arena::Block::headerSize;
        }
        if (level_ >= 2) printSummary("Handle", sizes);
        return true;
    }

private:
    struct Address
    {
        Address(const Statistics& statistics, const void* address)
        {
            if (!statistics.showsAddresses_) return;
            // Sixteen digits, the most for a 64-bit address, make 21 characters and the
            // terminator, which fit into text. When addresses are hidden, text stays empty and the
            // same formats still work.
            std::snprintf(text, sizeof text, " [0x%.8" PRIxPTR "]", reinterpret_cast<std::uintptr_t>(address));
        }
        char text[24] = "";
    };

    bool add(Arena::Block& block, int number, Sizes& sizes)
    {
        if (level_ >= 3) {
            vyrPrint(&world_, "  Block #%d%s: length = %" PRIu32 " bytes\n", number, Address{*this, &block}.text, block.size);
        }
        number = 0;
        Arena::Fragment* fragment = &block.first();
        // Each header is checked before its length is used or followed, so a damaged one ends the
        // walk and leads to the false below. An intact block is left through its last fragment,
        // which counts as free.
        for (; block.isSound(*fragment); fragment = &fragment->next()) {
            sizes.internal += Arena::fragmentHeaderSize;
            (fragment->status == Arena::Fragment::allocated ? sizes.allocated : sizes.free) += fragment->length;
            if (level_ >= 4) printFragment(*fragment, ++number);
            if (fragment->status != Arena::Fragment::last) continue;
            // The block's own header is not in these sums, since the caller adds it later. The
            // three figures therefore add up to the printed block length.
            if (level_ >= 3) printSummary("  Block", sizes);
            return true;
        }
        return false;
    }

    void printFragment(Arena::Fragment& fragment, int number)
    {
        const char* const status = fragment.status == Arena::Fragment::allocated ? "used"
                                   : fragment.status == Arena::Fragment::last    ? "last/free"
                                                                                 : "free";
        // Shows the address of the data, which is the pointer that the program was given, and not
        // that of the header.
        vyrPrint(&world_, "    Fragment #%d%s: status = '%s', length = %" PRIu32 "\n", number,
                 Address{*this, fragment.data()}.text, status, fragment.length);
    }

    void printSummary(const char* what, const Sizes& sizes)
    {
        vyrPrint(&world_, "%s summary (bytes): %" PRIu32 " allocated, %" PRIu32 " free, %" PRIu32 " used internally\n", what,
                 clipped(sizes.allocated), clipped(sizes.free), clipped(sizes.internal));
    }

    VyrGlobal& world_;
    std::uint32_t level_;
    bool showsAddresses_;
};

} // namespace

VyrMemoryHandle* vyrCreateMemoryHandle(VyrGlobal* world, std::uint32_t blockSize)
{
    if (!world || !world->memMgr) return nullptr;
    void* const memory = world->allocHook(sizeof(VyrMemoryHandle));
    if (!memory) return nullptr;
    const auto handle = new (memory) VyrMemoryHandle{blockSize, allocateInHandle};
    // A new handle becomes active at once; one that was active before is only replaced, not
    // deleted. On failure the arena has no blocks yet, so freeing the handle itself is enough.
    if (vyrSetActiveMemoryHandle(world, handle) == 0) return handle;
    world->freeHook(handle);
    return nullptr;
}

int vyrSetActiveMemoryHandle(VyrGlobal* world, VyrMemoryHandle* handle)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    if (!world->memMgr) return VYR_RC_NO_MEMORY_MANAGER;
    VyrWorldBlock& block = *world->block;
    // The application's routines are saved only on the step from no handle to a handle. For handle
    // A, then B, then null, they are saved at A, left alone at B and put back at null. Saving at B
    // would overwrite them with the handle routines.
    if (handle && !block.activeMemoryHandle) {
        const UserRoutines own = userRoutines(*world);
        block.pendingMalloc = own.allocate;
        block.pendingFree = own.release;
        block.pendingRealloc = own.resize;
        setUserRoutines(*world, {allocateInHandle, releaseInHandle, resizeInHandle});
    } else if (!handle && block.activeMemoryHandle) {
        setUserRoutines(*world, {block.pendingMalloc, block.pendingFree, block.pendingRealloc});
    }
    block.activeMemoryHandle = static_cast<VyrMemoryHandleHead*>(handle);
    return 0;
}

VyrMemoryHandle* vyrGetActiveMemoryHandle(VyrGlobal* world) { return activeHandle(world); }

int vyrCleanMemoryHandle(VyrGlobal* world, VyrMemoryHandle* handle)
{
    if (!world || !handle) return VYR_RC_BAD_ARGUMENT;
    handle->clean();
    return 0;
}

int vyrDeleteMemoryHandle(VyrGlobal* world, VyrMemoryHandle* handle)
{
    if (!world || !handle) return VYR_RC_BAD_ARGUMENT;
    // Must come before the memory goes: it puts the application's routines back and removes the
    // pointer to this handle from the world.
    if (handle == activeHandle(world)) vyrSetActiveMemoryHandle(world, nullptr);
    handle->freeBlocks(*world);
    world->freeHook(handle);
    return 0;
}

int vyrGetMemoryHandleStat(VyrGlobal* world, VyrMemoryHandle* handle, VyrMemoryHandleStat* statistics, std::uint32_t options)
{
    if (!world || !handle || !statistics) return VYR_RC_BAD_ARGUMENT;
    *statistics = {};
    statistics->blockCount = handle->blockCount();
    statistics->totalSize = clipped(handle->totalSize());
    // Level 0 skips the walk over the fragments, so the other three sizes stay zero.
    if ((options & 0xF) == 0) return 0;
    Sizes sizes;
    const bool sound = Statistics{*world, options}.add(*handle, sizes);
    statistics->internalSize = clipped(sizes.internal);
    statistics->allocatedSize = clipped(sizes.allocated);
    statistics->freeSize = clipped(sizes.free);
    // The sizes are filled in even when damage is found, and then cover only the newer blocks
    // before it.
    return sound ? 0 : VYR_RC_SERIOUS_ERROR;
}

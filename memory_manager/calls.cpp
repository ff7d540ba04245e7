/*
 * Serves working memory that is dropped as a whole when the outermost call ends. beginCall and
 * endCall count the nesting, and must be paired for the clearing to come at the right time. In
 * between, allocate cuts small blocks from slabs or takes large ones from malloc, and release puts
 * the small ones on a spare list for their size class. The list nodes are a separate stack that is
 * cleared along with the blocks.
 */
#include "memory_manager/calls.hpp"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"

namespace vyr::dmem {
namespace {

// Under the address sanitizer every block is allocated by itself, so that it sees all uses of freed blocks and all overruns.
#ifdef __SANITIZE_ADDRESS__
constexpr bool cutsSlabs = false;
#else
constexpr bool cutsSlabs = true;
#endif

[[gnu::noinline]] void clearAfterCall(Manager& manager)
{
    manager.calls.clear();
    manager.inputs.clear();
}

} // namespace

CallMemory::~CallMemory()
{
    clear();
    // Slabs are filled in order, so the first one without memory ends the search. clear has
    // already freed those beyond the kept ones.
    for (std::size_t index = 0; index < keptSlabs && slabs_[index].start; ++index) std::free(slabs_[index].start);
}

void CallMemory::clear()
{
    isUsed_ = false;
    // Comes before the early return, since nodes may have been pushed in a call that took no
    // blocks.
    listNodes_.clear();
    if (empty()) return;
    for (std::size_t index = keptSlabs; index < slabsUsed_; ++index) {
        std::free(slabs_[index].start);
        slabs_[index] = {};
    }
    slabsUsed_ = 0;
    left_ = 0;
    // The spare blocks lie in slabs that will be cut afresh, so their addresses must not outlive
    // this.
    spare_ = {};
    large_.releaseAll([](const BlockList::Block& block) { std::free(block.address); });
}

void* CallMemory::popNode()
{
    if (listNodes_.empty()) return nullptr;
    void* const node = listNodes_.back();
    listNodes_.pop();
    return node;
}

void* CallMemory::allocate(std::uint64_t size)
{
    if (!cutsSlabs || size > largest - sizeof(Header)) return allocateLarge(size);
    // Class n has 64 << n octets, header included: 56 octets fit class 0, as 63 / 64 = 0, while 57
    // give 64 / 64 = 1 and take 128.
    const Header sizeClass = std::bit_width((static_cast<std::size_t>(size) + sizeof(Header) - 1) / smallest);
    void*& spare = spare_[sizeClass];
    if (spare) {
        void* const block = spare;
        // The next spare block's address is in the first octets of this one. The header in front
        // still holds the class.
        std::memcpy(&spare, block, sizeof spare);
        return block;
    }
    const std::size_t whole = smallest << sizeClass;
    // A new slab may still be too small: the first has 8184 octets left, too few for a block of
    // 8192. What remained of the old one is unused until clear.
    while (whole > left_)
        if (!startSlab()) return nullptr;
    std::memcpy(next_, &sizeClass, sizeof sizeClass);
    void* const block = next_ + sizeof(Header);
    next_ += whole;
    left_ -= whole;
    return block;
}

void* CallMemory::allocateLarge(std::uint64_t size)
{
    if (size > PTRDIFF_MAX) return nullptr;
    isUsed_ = true;
    // malloc may return null for 0 octets, which would look like a failure.
    const auto octets = std::max<std::size_t>(static_cast<std::size_t>(size), 1);
    void* const block = std::malloc(octets);
    if (!block || large_.add({block, BlockList::unitsFor(octets)})) return block;
    // A block that is not listed would be missed by both release and clear.
    std::free(block);
    return nullptr;
}

bool CallMemory::startSlab()
{
    if (slabsUsed_ == slabs_.size()) return false;
    Slab& slab = slabs_[slabsUsed_];
    // A slab kept from an earlier call is used again without a new malloc.
    if (!slab.start) {
        const std::size_t size = slabsUsed_ == 0 ? firstSlab : secondSlab << (slabsUsed_ - 1);
        slab = {static_cast<unsigned char*>(std::malloc(size)), size};
        if (!slab.start) return false;
    }
    ++slabsUsed_;
    isUsed_ = true;
    // Blocks lie at multiples of 16, as malloc's do, each right after its header.
    next_ = slab.start + sizeof(Header);
    left_ = slab.size - sizeof(Header);
    return true;
}

bool CallMemory::releaseOwn(void* block)
{
    for (std::size_t index = slabsUsed_; index-- > 0;) {
        const Slab& slab = slabs_[index];
        // Below the slab the difference wraps to a huge number, so one comparison checks both
        // ends.
        if (reinterpret_cast<std::uintptr_t>(block) - reinterpret_cast<std::uintptr_t>(slab.start) >= slab.size) continue;
        Header sizeClass;
        std::memcpy(&sizeClass, static_cast<unsigned char*>(block) - sizeof sizeClass, sizeof sizeClass);
        std::memcpy(block, &spare_[sizeClass], sizeof(void*));
        spare_[sizeClass] = block;
        return true;
    }
    if (!large_.remove(block)) return false;
    std::free(block);
    return true;
}

void* newCallBlock(VyrGlobal& world, std::uint64_t size)
{
    void* const block = managerOf(world).calls.allocate(size);
    if (!block) fail(world, Failure::outOfMemory, static_cast<std::int64_t>(size));
    return block;
}

void beginCall(VyrGlobal* world) { managerOf(*world).calls.begin(); }

void endCall(VyrGlobal* world)
{
    Manager& manager = managerOf(*world);
    // end must be evaluated first, as it counts the depth down even when there is nothing to
    // clear.
    if (manager.calls.end() && (manager.calls.isUsed() || !manager.inputs.empty())) clearAfterCall(manager);
}

void* allocHandle(VyrGlobal* world, std::size_t size)
{
    void* const block = newCallBlock(*world, size);
    if (block) std::memset(block, 0, size);
    return block;
}

void* lockHandle(VyrGlobal*, void* handle) { return handle; }

void releaseHandle(VyrGlobal* world, void* handle, int freeIt)
{
    // Otherwise a call block simply stays until the outermost call ends.
    if (freeIt) release(*world, handle);
}

void pushListNode(VyrGlobal* world, void* node)
{
    if (!managerOf(*world).calls.pushNode(node)) fail(*world, Failure::outOfMemory, sizeof node);
}

// An empty stack gives null, in the handle as well as in the result.
void* popListNode(VyrGlobal* world, void** handle, std::uint32_t) { return *handle = managerOf(*world).calls.popNode(); }

} // namespace vyr::dmem

#include "memory/calls.hpp"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "memory/failures.hpp"
#include "memory/manager.hpp"

namespace vyr::dmem {
namespace {

// Under the address sanitizer every block is fresh and exact, so that it sees all uses of freed blocks and all overruns.
#ifdef __SANITIZE_ADDRESS__
constexpr bool reuse = false;
#else
constexpr bool reuse = true;
#endif

} // namespace

SpareBlocks::~SpareBlocks()
{
    for (void* block : first_) {
        while (block) {
            void* next;
            std::memcpy(&next, block, sizeof next);
            std::free(block);
            block = next;
        }
    }
}

SpareBlocks::Taken SpareBlocks::take(std::size_t size)
{
    size = std::max<std::size_t>(size, 1);
    if (!reuse || size > largest) return {std::malloc(size), size};
    const std::size_t sizeClass = classOf(size);
    const std::size_t whole = smallest << sizeClass;
    void*& spare = first_[sizeClass];
    if (!spare) return {std::malloc(whole), whole};
    void* const block = spare;
    std::memcpy(&spare, block, sizeof spare);
    octets_ -= whole;
    return {block, whole};
}

void SpareBlocks::giveBack(void* block, std::size_t size)
{
    if (!reuse || size > largest || octets_ + size > mostOctets) return std::free(block);
    void*& spare = first_[classOf(size)];
    std::memcpy(block, &spare, sizeof spare);
    spare = block;
    octets_ += size;
}

bool CallMemory::end()
{
    if (depth_ != 0 && --depth_ != 0) return false;
    blocks_.releaseAll([&](const BlockList::Block& block) { spare_.giveBack(block.address, block.size); });
    listNodes.clear();
    return true;
}

void* CallMemory::allocate(std::size_t size)
{
    const SpareBlocks::Taken block = spare_.take(size);
    if (!block.address || blocks_.add({block.address, block.size})) return block.address;
    spare_.giveBack(block.address, block.size);
    return nullptr;
}

bool CallMemory::release(const void* block)
{
    const auto size = blocks_.remove(block);
    if (size) spare_.giveBack(const_cast<void*>(block), *size);
    return size.has_value();
}

void* newCallBlock(VyrGlobal& world, std::size_t size)
{
    void* const block = managerOf(world).calls.allocate(size);
    if (!block) fail(world, Failure::outOfMemory, static_cast<std::int64_t>(size));
    return block;
}

void beginCall(VyrGlobal* world) { managerOf(*world).calls.begin(); }

void endCall(VyrGlobal* world)
{
    Manager& manager = managerOf(*world);
    if (manager.calls.end()) manager.inputs.clear();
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
    if (freeIt) release(*world, handle);
}

void pushListNode(VyrGlobal* world, void* node)
{
    if (!managerOf(*world).calls.listNodes.push(node)) fail(*world, Failure::outOfMemory, sizeof node);
}

void* popListNode(VyrGlobal* world, void** handle, std::uint32_t)
{
    Growing<void*>& nodes = managerOf(*world).calls.listNodes;
    if (nodes.empty()) return *handle = nullptr;
    void* const node = nodes.back();
    nodes.pop();
    return *handle = node;
}

} // namespace vyr::dmem

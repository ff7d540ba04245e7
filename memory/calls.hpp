// What lives no longer than a call: its working memory, and the stack for walking linked lists backwards.
//
// Call blocks are the manager's own memory, not the application's: a call in steady state gets the blocks that the last one
// gave back, and an active memory handle is not filled with them.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

#include "memory/block_list.hpp"
#include "memory/growing.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

// Blocks of powers of two, kept for reuse as long as they are few and small.
class SpareBlocks
{
public:
    SpareBlocks() = default;
    SpareBlocks(const SpareBlocks&) = delete;
    SpareBlocks& operator=(const SpareBlocks&) = delete;
    ~SpareBlocks();

    struct Taken
    {
        void* address; // nullptr: out of memory
        std::size_t size;
    };
    Taken take(std::size_t size);
    void giveBack(void* address, std::size_t size);

private:
    static constexpr std::size_t smallest = 64;
    static constexpr std::size_t largest = std::size_t{1} << 16;
    static constexpr std::size_t mostOctets = 4 * largest;
    static constexpr std::size_t classOf(std::size_t size) { return std::bit_width((size - 1) / smallest); }

    std::array<void*, std::bit_width(largest / smallest)>
        first_{}; // of each size; a spare block begins with the address of the next
    std::size_t octets_ = 0;
};

class CallMemory
{
public:
    void begin() { ++depth_; }
    bool end(); // whether it was the outermost call that ended
    bool running() const { return depth_ != 0; }

    // Contents not set; nullptr when there is no memory.
    void* allocate(std::size_t size);
    // False when the block is not one of these.
    bool release(const void* block);

    Growing<void*> listNodes;

private:
    unsigned depth_ = 0;
    BlockList blocks_;
    SpareBlocks spare_;
};

// A call block whose octets are not set. After a failure outside calls: nullptr.
void* newCallBlock(VyrGlobal& world, std::size_t size);

void beginCall(VyrGlobal* world);
void endCall(VyrGlobal* world);
void* allocHandle(VyrGlobal* world, std::size_t size);
void* lockHandle(VyrGlobal* world, void* handle);
void releaseHandle(VyrGlobal* world, void* handle, int freeIt);
void pushListNode(VyrGlobal* world, void* node);
void* popListNode(VyrGlobal* world, void** handle, std::uint32_t size);

} // namespace vyr::dmem

// Memory that lives no longer than a call: its working memory (call blocks), and the stack for walking linked lists backwards.
//
// Call blocks are the manager's own memory, not the application's: a call in steady state allocates nothing, and an active
// memory handle is not filled with them.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

#include "memory_manager/block_list.hpp"
#include "memory_manager/growing.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

// Small blocks are cut from slabs, which grow, and recognised by their address. A freed one serves the next request of its size
// class. Large blocks are allocated one by one.
class CallMemory
{
public:
    CallMemory() = default;
    CallMemory(const CallMemory&) = delete;
    CallMemory& operator=(const CallMemory&) = delete;
    ~CallMemory();

    void begin() { ++depth_; }
    bool end() { return depth_ == 0 || --depth_ == 0; } // whether it was the outermost call that ended
    bool running() const { return depth_ != 0; }

    // Uninitialised; nullptr when there is no memory.
    void* allocate(std::uint64_t size);

    // False when the block is not one of these.
    bool release(void* block) { return !empty() && releaseOwn(block); }
    bool empty() const { return slabsUsed_ == 0 && large_.empty(); }

    // Whether there is anything for clear to do: most calls need no working memory.
    bool isUsed() const { return isUsed_; }
    void clear();

    bool pushNode(void* node)
    {
        isUsed_ = true;
        return listNodes_.push(node);
    }
    void* popNode(); // nullptr when there is none

private:
    struct Slab
    {
        unsigned char* start;
        std::size_t size;
    };
    using Header = std::uint64_t; // in front of a small block: its size class

    static constexpr std::size_t smallest = 64; // with the header
    static constexpr std::size_t largest = 16384;
    static constexpr std::size_t firstSlab = 8192; // enough for an encoder of contained values, and each level of these has one
    static constexpr std::size_t secondSlab = 32768;
    static constexpr std::size_t keptSlabs = 3; // 104 KiB

    void* allocateLarge(std::uint64_t size);
    bool startSlab();
    bool releaseOwn(void* block);

    bool isUsed_ = false;
    unsigned depth_ = 0;
    unsigned slabsUsed_ = 0;
    unsigned char* next_ = nullptr; // what is free of the last slab used
    std::size_t left_ = 0;
    std::array<void*, std::bit_width(largest / smallest)> spare_{}; // a freed block begins with the address of the next
    std::array<Slab, 2 * sizeof(void*) + 8> slabs_{};
    BlockList large_;
    Growing<void*> listNodes_;
};

// An uninitialised call block. After a failure outside calls: nullptr.
void* newCallBlock(VyrGlobal& world, std::uint64_t size);

void beginCall(VyrGlobal* world);
void endCall(VyrGlobal* world);
void* allocHandle(VyrGlobal* world, std::size_t size);
void* lockHandle(VyrGlobal* world, void* handle);
void releaseHandle(VyrGlobal* world, void* handle, int freeIt);
void pushListNode(VyrGlobal* world, void* node);
void* popListNode(VyrGlobal* world, void** handle, std::uint32_t size);

} // namespace vyr::dmem

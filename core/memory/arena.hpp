// The allocator behind memory handles. It allocates large blocks, cuts fragments off them, and can free all fragments at once.
// memory_handle_layout.h shows the fragments of a block.
//
// Most requests are served from the front of the rover, a long free fragment. The other free fragments are kept in lists by
// size. So neither many blocks nor many holes in them make a request slow, in whatever order an input asks for memory.
#pragma once

#include <cstddef>
#include <cstdint>

#include "vyr/memory_handle_layout.h"
#include "vyr/world.h"

namespace vyr {

class Arena : public VyrMemoryHandleHead
{
public:
    struct Fragment : VyrFragment
    {
        static constexpr std::uint32_t allocated = VYR_FRAGMENT_ALLOCATED;
        static constexpr std::uint32_t free = VYR_FRAGMENT_FREE;
        static constexpr std::uint32_t last = VYR_FRAGMENT_LAST;

        std::uint32_t size() const { return length + static_cast<std::uint32_t>(sizeof(Fragment)); }
        unsigned char* data() { return reinterpret_cast<unsigned char*>(this + 1); }
        Fragment& next() { return *reinterpret_cast<Fragment*>(data() + length); }
        Fragment& previous() { return *reinterpret_cast<Fragment*>(reinterpret_cast<unsigned char*>(this) - previousSize); }
    };

    struct Block
    {
        static constexpr std::uint32_t headerSize = 16;

        Block* older;
        std::uint32_t size; // without the header

        Fragment& first() { return *reinterpret_cast<Fragment*>(reinterpret_cast<unsigned char*>(this) + headerSize); }

        Fragment& clear(); // makes it a single fragment, which is free

        // Whether a fragment's header is intact, so that it can be followed to the next one.
        bool isSound(Fragment& fragment) const;
    };

    // The sizes that statistics report for the records, whatever their real size: programs compare these numbers.
    static constexpr std::uint32_t ownSize = 20;
    static constexpr std::uint32_t fragmentHeaderSize = sizeof(Fragment);

    // Blocks have room for at least blockSize octets. routine: the allocation function that leads to this arena.
    Arena(std::uint32_t blockSize, VyrUserMalloc routine)
        : VyrMemoryHandleHead{routine, &nothing_, nullptr}, blockSize_{blockSize}
    {
    }
    Arena(const Arena&) = delete;
    Arena& operator=(const Arena&) = delete;

    // Aligned to 8. NULL when the world's allocHook has no memory for a block.
    void* allocate(const VyrGlobal& world, std::size_t size)
    {
        const std::size_t length = rounded(size);
        if (size > PTRDIFF_MAX || !vyrRoverHasRoom(this, length)) [[unlikely]]
            return allocateElsewhere(world, size);
        return vyrCutFromRover(this, length);
    }

    // Ignores a pointer that is not a live allocation of this arena.
    void release(void* data);

    // Like realloc: NULL on failure, and the data then stays; NULL data is allocated.
    void* resize(const VyrGlobal& world, void* data, std::size_t size);

    // Frees all allocations, and keeps the blocks.
    void clean();
    void freeBlocks(const VyrGlobal& world);

    std::uint32_t blockCount() const { return blockCount_; }
    std::uint64_t totalSize() const { return totalSize_; }
    Block* newestBlock() const { return newest_; }

private:
    void tellManager();

    // Stored in the data of a free fragment that is in a list.
    struct Links
    {
        Fragment* next;
        Fragment* previous;
    };

    static std::size_t rounded(std::size_t size) { return (size + 7) & ~std::size_t{7}; }
    static void join(Fragment& fragment, Fragment& next);

    void* allocateElsewhere(const VyrGlobal& world, std::size_t size);
    Fragment* addBlock(const VyrGlobal& world, std::uint64_t room);
    bool makeRoomForBlock(const VyrGlobal& world);
    Fragment* allocatedFragment(void* data);
    Block* blockOf(const void* data);

    Fragment* findListed(std::uint32_t length);
    void offer(Fragment& fragment);
    void withdraw(Fragment& fragment);

    std::uint32_t blockSize_;
    std::uint32_t blockCount_ = 0;
    std::uint32_t blockRoom_ = 0;
    std::uint64_t totalSize_ = ownSize;
    Block* newest_ = nullptr;
    Block** blocks_ = nullptr;          // by address, in several runs
    Block* lastReleasedFrom_ = nullptr; // the next release is often from there, too

    Fragment nothing_{{.status = Fragment::last}}; // the rover while there is none

    // The list of a size holds fragments from 2^(size - 1) to 2^size - 1 octets long.
    Fragment* lists_[33]{};
    std::uint64_t filledLists_ = 0;
};

} // namespace vyr

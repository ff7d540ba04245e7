// The allocator behind memory handles. It allocates large blocks, cuts fragments off them, and can free all fragments at once.
//
//     block | fragment: header, data | fragment: header, data | ... | last fragment: header, what is still free |
//
// Most requests are served from the front of the rover, a long free fragment. The other free fragments are kept in lists by
// size. So neither many blocks nor many holes in them make a request slow, in whatever order an input asks for memory.
#pragma once

#include <cstddef>
#include <cstdint>

#include "vyr/world.h"

namespace vyr {

class Arena
{
public:
    struct Fragment
    {
        enum Status : std::uint32_t
        {
            allocated = 'a',
            free = 'f',
            last = 'l' // free, and reaches to the end of the block
        };

        Status status;
        std::uint32_t length;       // of the data
        std::uint32_t previousSize; // of the fragment before it, with its header; 0: there is none
        std::uint32_t unused;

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

    // Blocks have room for at least blockSize octets.
    explicit Arena(std::uint32_t blockSize) : blockSize_{blockSize} {}
    Arena(const Arena&) = delete;
    Arena& operator=(const Arena&) = delete;

    // Aligned to 8. NULL when the world's allocHook has no memory for a block.
    void* allocate(const VyrGlobal& world, std::size_t size)
    {
        const std::size_t taken = sizeWithHeader(size);
        if (taken > rover_->length || taken < size) [[unlikely]] // the second: too large to be rounded
            return allocateElsewhere(world, size);
        Fragment& fragment = *rover_;
        rover_ = &cut(fragment, static_cast<std::uint32_t>(taken));
        return fragment.data();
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
    // Stored in the data of a free fragment that is in a list.
    struct Links
    {
        Fragment* next;
        Fragment* previous;
    };

    static std::size_t sizeWithHeader(std::size_t size) { return ((size + 7) & ~std::size_t{7}) + fragmentHeaderSize; }
    static Fragment& cut(Fragment& fragment, std::uint32_t taken);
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

    Fragment nothing_{.status = Fragment::last};
    Fragment* rover_ = &nothing_;

    // The list of a size holds fragments from 2^(size - 1) to 2^size - 1 octets long.
    Fragment* lists_[33]{};
    std::uint64_t filledLists_ = 0;
};

// Splits a fragment after `taken` octets, and returns the rest.
inline Arena::Fragment& Arena::cut(Fragment& fragment, std::uint32_t taken)
{
    Fragment& rest = *reinterpret_cast<Fragment*>(reinterpret_cast<unsigned char*>(&fragment) + taken);
    rest.length = fragment.length - taken;
    rest.previousSize = taken;
    rest.status = Fragment::last;
    if (fragment.status != Fragment::last) {
        rest.status = Fragment::free;
        rest.next().previousSize = rest.size();
    }
    fragment.status = Fragment::allocated;
    fragment.length = taken - fragmentHeaderSize;
    return rest;
}

} // namespace vyr

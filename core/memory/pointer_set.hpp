// A set of addresses: blocks that the freeing walk leaves alone, because something else uses them as well.
//
// Nothing in the library fills one. Code that shares the world's layout links it into VyrGlobal.runTimeTables; the walk looks
// addresses up, vyrterm releases the set. Set, buckets and nodes are blocks of vyrMalloc.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

struct VyrPointerSetNode
{
    VyrPointerSetNode* next;
    std::uintptr_t key;
};

struct VyrPointerSet
{
    VyrPointerSetNode** buckets;
    std::uint32_t bucketCount;
    std::uint32_t unused[2];
    std::uint32_t mask; // an address lies in bucket hashKey(address) & mask
};

// A node of VyrGlobal.runTimeTables.
struct RunTimeTable
{
    static constexpr std::uint32_t pointerSet = 2; // the kind whose data is a VyrPointerSet

    RunTimeTable* next;
    std::uint32_t kind;
    void* data;
};

// CRC-32 of the key's octets, the lowest first: polynomial 0x04C11DB7, most significant bit first, starting from 0.
std::uint32_t hashKey(std::uint32_t key);

// NULL is an empty set.
bool contains(const VyrPointerSet* set, const void* address);
void freePointerSet(VyrGlobal& world, void* set);

// The first pointer set among the world's run-time tables; nullptr when there is none.
const VyrPointerSet* pointerSetOf(const VyrGlobal& world);

} // namespace vyr

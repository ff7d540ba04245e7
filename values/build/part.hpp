// Blocks of a value that is being built.
//
//     Part<VyrLengthValue> string = newPart<VyrLengthValue>(world);
//     if (!string || !copyData(world, *string, count, characters, std::uint64_t{2} * count)) return nullptr;
//     return string.release();
//
// A part that isn't released is freed at the end of its scope.
#pragma once

#include <cstdint>
#include <memory>

#include "vyr/build.h"
#include "vyr/memory.h"

namespace vyr {

struct FreePart
{
    VyrGlobal* world;
    void operator()(void* block) const { vyrFreeMemory(world, block); }
};

template <class T>
using Part = std::unique_ptr<T, FreePart>;

// A zeroed block. NULL when memory is out or size exceeds 32 bits.
template <class T>
Part<T> newPart(VyrGlobal* world, std::uint64_t size = sizeof(T))
{
    void* const block = size <= UINT32_MAX ? vyrGetInitializedMemory(world, static_cast<std::uint32_t>(size)) : nullptr;
    return {static_cast<T*>(block), FreePart{world}};
}

// Points a string or list at a copy of `size` octets of source, followed by zerosBehind zeros. False when source is NULL or
// memory is out.
bool copyData(VyrGlobal* world, VyrLengthValue& target, std::uint32_t length, const void* source, std::uint64_t size,
              std::uint32_t zerosBehind = 0);

} // namespace vyr

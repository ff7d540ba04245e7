// Blocks of a value that is being built.
//
//     Part<VyrLengthValue> string = newPart<VyrLengthValue>(world);
//     if (!string || !copyData(world, *string, count, characters, std::uint64_t{2} * count)) return nullptr;
//     return string.release();
//
// A part that isn't released goes with its scope.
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

// Of zeros. NULL when there is no memory, or none of that size.
template <class T>
Part<T> newPart(VyrGlobal* world, std::uint64_t size = sizeof(T))
{
    void* const block = size <= UINT32_MAX ? vyrGetInitializedMemory(world, static_cast<std::uint32_t>(size)) : nullptr;
    return {static_cast<T*>(block), FreePart{world}};
}

// Lets a string or list point to a copy of its data, size octets, with as many zeros behind it as asked for. False when there
// is no source or no memory.
bool copyData(VyrGlobal* world, VyrLengthValue& target, std::uint32_t length, const void* source, std::uint64_t size,
              std::uint32_t zerosBehind = 0);

} // namespace vyr

/*
 * Builds strings and lists in memory of the world: a VyrLengthValue record that points to a second
 * block with the data, or for the CharStr functions one block of text ending in a zero. Most
 * copying functions only work out the size in octets and hand over to newString, which gets the
 * record and lets copyData fill it. Sizes are computed in 64 bits and refused above 32 bits, so a
 * large count fails instead of wrapping. On failure the result is NULL and nothing stays
 * allocated.
 */
#include <cstring>

#include "values/build/part.hpp"

namespace vyr {

bool copyData(VyrGlobal* world, VyrLengthValue& target, std::uint32_t length, const void* source, std::uint64_t size,
              std::uint32_t zerosBehind)
{
    target = {};
    // An empty value succeeds without a block, even if source is NULL or zeros were asked for: its
    // data pointer stays NULL.
    if (length == 0) return true;
    const std::uint64_t room = size + zerosBehind;
    if (!source || room > UINT32_MAX) return false;
    void* const data = vyrGetMemory(world, static_cast<std::uint32_t>(room));
    if (!data) return false;
    std::memcpy(data, source, static_cast<std::size_t>(size));
    std::memset(static_cast<char*>(data) + size, 0, zerosBehind);
    // Set only now, so that after a failure target is empty and holds no pointer.
    target = {length, data};
    return true;
}

} // namespace vyr

using namespace vyr;

namespace {

void* newString(VyrGlobal* world, std::uint32_t length, const void* source, std::uint64_t size, std::uint32_t zerosBehind = 0)
{
    Part<VyrLengthValue> string = newPart<VyrLengthValue>(world);
    return string && copyData(world, *string, length, source, size, zerosBehind) ? string.release() : nullptr;
}

} // namespace

void* vyr__CharStr_new(VyrGlobal* world, std::uint32_t length)
{
    // The extra octet is the terminating zero. A length of 0xFFFFFFFF needs 2^32 octets, which
    // newPart refuses.
    return newPart<char>(world, std::uint64_t{length} + 1).release();
}

void* vyr__CharStr_copy(VyrGlobal* world, const char* text)
{
    if (!text) return nullptr;
    const std::size_t length = std::strlen(text);
    void* const copy = length < UINT32_MAX ? vyr__CharStr_new(world, static_cast<std::uint32_t>(length)) : nullptr;
    // The terminator isn't copied: the block from vyr__CharStr_new is zeroed already.
    return copy ? std::memcpy(copy, text, length) : nullptr;
}

void* vyr__UnbCharString_copy(VyrGlobal* world, const char* characters, std::uint32_t length)
{
    return newString(world, length, characters, length, 1);
}

void* vyr__UnbCharString_copy_nullterm(VyrGlobal* world, const char* text)
{
    if (!text) return nullptr;
    const std::size_t length = std::strlen(text);
    return length < UINT32_MAX ? vyr__UnbCharString_copy(world, text, static_cast<std::uint32_t>(length)) : nullptr;
}

void* vyr__BmpString_copy(VyrGlobal* world, const std::uint16_t* characters, std::uint32_t count)
{
    return newString(world, count, characters, std::uint64_t{count} * sizeof *characters);
}

void* vyr__UnivString_copy(VyrGlobal* world, const std::uint32_t* characters, std::uint32_t count)
{
    return newString(world, count, characters, std::uint64_t{count} * sizeof *characters);
}

void* vyr__UnbBitStr_copy(VyrGlobal* world, const void* octets, std::uint32_t bits)
{
    return newString(world, bits, octets, (std::uint64_t{bits} + 7) / 8);
}

void* vyr__UnbSeqOf_copy(VyrGlobal* world, const void* elements, std::uint32_t count, std::uint32_t elementSize)
{
    // Copies the elements octet by octet; whatever they point to is shared with the source.
    return newString(world, count, elements, std::uint64_t{count} * elementSize);
}

void* vyr__UnbSeqOf_new(VyrGlobal* world, std::uint32_t count, std::uint32_t elementSize, std::uint8_t zeroed)
{
    Part<VyrLengthValue> list = newPart<VyrLengthValue>(world);
    const std::uint64_t size = std::uint64_t{count} * elementSize;
    if (!list || size > UINT32_MAX) return nullptr;
    if (count != 0) {
        const auto allocate = zeroed ? vyrGetInitializedMemory : vyrGetMemory;
        *list = {count, allocate(world, static_cast<std::uint32_t>(size))};
        // Returning here frees the record through its part. A list of no elements doesn't get this
        // far and keeps a NULL pointer.
        if (!list->value) return nullptr;
    }
    return list.release();
}

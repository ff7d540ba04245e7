// Strings of types that may be marked objects: the decoder passes their octets piece by piece, straight from the input. This
// manager turns them into plain memory of the value.
#include <algorithm>
#include <cstring>

#include "memory_manager/failures.hpp"
#include "memory_manager/input.hpp"
#include "memory_manager/manager.hpp"
#include "vyr/messages.h"

namespace vyr::dmem {
namespace {

// A string that grows, in a call block; its octets follow.
struct Segment
{
    std::size_t size;
    std::size_t capacity;

    unsigned char* octets() { return reinterpret_cast<unsigned char*>(this + 1); }
};

// Returns where count octets are to be added. nullptr after a failure outside calls.
unsigned char* extend(VyrGlobal& world, void** object, std::size_t count)
{
    const auto old = static_cast<Segment*>(*object);
    const std::size_t size = old ? old->size : 0;
    if (!old || count > old->capacity - size) {
        const std::uint64_t capacity = std::max(std::uint64_t{size} + count, old ? std::uint64_t{2} * old->capacity : 0);
        const auto wider = static_cast<Segment*>(newCallBlock(world, sizeof(Segment) + capacity));
        if (!wider) return nullptr;
        *wider = {size, static_cast<std::size_t>(capacity)};
        if (old) {
            std::memcpy(wider->octets(), old->octets(), size);
            managerOf(world).calls.release(old);
        }
        *object = wider;
    }
    const auto segment = static_cast<Segment*>(*object);
    segment->size += count;
    return segment->octets() + size;
}

} // namespace

unsigned char* takeSegment(VyrGlobal* world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count)
{
    // Octets that are not part of an open input, such as a header that the decoder has saved, are contiguous.
    Input set{.handle = *handle, .block = static_cast<const unsigned char*>(*handle), .size = UINT32_MAX};
    Input* const open = managerOf(*world).inputs.find(*handle);
    Input& input = open ? *open : set;

    for (std::uint32_t wanted = *count; wanted != 0;) {
        if (*position >= input.size) {
            world->octetCount += input.size;
            *position = 0;
            advance(*world, input);
            if (input.size == 0) {
                fail(*world, Failure::endOfInput);
                break;
            }
        }
        const std::uint32_t piece = std::min(wanted, input.size - *position);
        unsigned char* const place = extend(*world, object, piece);
        if (!place) break;
        std::memcpy(place, input.block + *position, piece);
        *position += piece;
        wanted -= piece;
    }
    *count = open ? input.size : *position;
    return const_cast<unsigned char*>(input.block);
}

unsigned char* addSegment(VyrGlobal* world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count, void**)
{
    return takeSegment(world, handle, object, position, count);
}

int completeSegment(VyrGlobal* world, void** object)
{
    const auto segment = static_cast<Segment*>(*object);
    if (!segment) return 0;
    void* const octets = newValueBlock(*world, segment->size);
    if (!octets) return VYR_RC_OUT_OF_MEMORY;
    std::memcpy(octets, segment->octets(), segment->size);
    managerOf(*world).calls.release(segment);
    *object = octets;
    return 0;
}

} // namespace vyr::dmem

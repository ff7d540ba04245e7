#include "per/spill_buffer.hpp"

#include <cstring>

namespace vyr::per {

std::span<std::uint8_t> SpillBuffer::startWith(Octets kept, std::size_t size)
{
    const std::uint8_t* from = kept.data();
    std::span<std::uint8_t> room = small_;
    if (size > small_.size()) {
        const std::size_t offset = reinterpret_cast<std::uintptr_t>(from) - reinterpret_cast<std::uintptr_t>(large_.data());
        const bool isInside = offset < large_.size();
        if (size > large_.size()) {
            large_.reserve(size - large_.size());
            large_.extend(large_.capacity() - large_.size());
        }
        if (isInside) from = large_.data() + offset;
        room = {large_.data(), large_.size()};
    }
    if (!kept.empty() && from != room.data()) std::memmove(room.data(), from, kept.size());
    return room;
}

} // namespace vyr::per

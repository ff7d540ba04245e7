/*
 * Feeds decoders from a file through a buffer: fill reads ahead, unread shows what is there, and
 * use moves past it. close must come before another open, which leaves old octets in place.
 */
#include "memory_manager/file_source.hpp"

#include <algorithm>
#include <cstring>

#include "memory_manager/failures.hpp"

namespace vyr::dmem {

namespace {
constexpr std::size_t usualBlock = 32768;
}

bool FileSource::open(const char* name, std::uint64_t position)
{
    name_ = name;
    file_ = platform::File::toRead(name);
    position_ = position;
    // After a failed skip the file is still open, so callers must go by this result, not by
    // isOpen.
    return isOpen() && (position == 0 || file_.skip(position));
}

bool FileSource::close()
{
    octets_.clear();
    // Must follow the clearing, or the size of unread would wrap below 0.
    used_ = 0;
    return file_.close();
}

void FileSource::fill(VyrGlobal& world, std::uint64_t count)
{
    while (unread().size() < count) {
        const std::size_t left = unread().size();
        if (used_ != 0) std::memmove(octets_.data(), unread().data(), left);
        used_ = 0;
        const std::size_t block = std::min<std::size_t>(world.blockSize ? world.blockSize : usualBlock, keptOctets);
        const bool hasRoom = octets_.resize(left + block);
        octets_.resize(left); // a thread that waits in read may be cancelled there, and has read nothing
        if (!hasRoom) return fail(world, Failure::outOfMemory, static_cast<std::int64_t>(left + block));
        const std::int64_t read = file_.read({octets_.data() + left, block});
        octets_.resize(left + static_cast<std::size_t>(std::max<std::int64_t>(read, 0)));
        if (read < 0) return fail(world, Failure::fileReadFailed);
        // At the end of the file fewer than count octets may be unread, and no failure is
        // reported: callers must check.
        if (read == 0) return;
    }
}

bool FileSource::start(std::span<const unsigned char> octets)
{
    used_ = 0;
    if (!octets_.resize(octets.size())) return false;
    std::ranges::copy(octets, octets_.data());
    return true;
}

} // namespace vyr::dmem

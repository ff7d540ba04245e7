#define _FILE_OFFSET_BITS 64 // large files, also in 32-bit programs

#include "platform/file.hpp"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "platform/process.hpp"

namespace vyr::platform {

File::File(const char* name, int mode)
{
    // A named pipe opens once the other side does, too; signals may come meanwhile.
    do {
        descriptor_ = ::open(name, mode | O_CLOEXEC, 0666);
    } while (descriptor_ < 0 && errno == EINTR);
}

File File::toRead(const char* name) { return File{name, O_RDONLY}; }
File File::toWrite(const char* name) { return File{name, O_WRONLY | O_CREAT | O_TRUNC}; }

std::int64_t File::read(std::span<unsigned char> room)
{
    for (;;) {
        const ssize_t count = ::read(descriptor_, room.data(), room.size());
        if (count >= 0 || errno != EINTR) return count;
    }
}

bool File::write(std::span<const unsigned char> octets)
{
    while (!octets.empty()) {
        const ssize_t count = ::write(descriptor_, octets.data(), octets.size());
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        octets = octets.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

bool File::skip(std::uint64_t count) { return ::lseek(descriptor_, static_cast<off_t>(count), SEEK_CUR) >= 0; }

std::int64_t File::place() { return ::lseek(descriptor_, 0, SEEK_CUR); }

void File::cutOff(std::int64_t place)
{
    if (place >= 0 && ::ftruncate(descriptor_, place) == 0) ::lseek(descriptor_, place, SEEK_SET);
}

bool File::close()
{
    const int descriptor = std::exchange(descriptor_, -1);
    if (descriptor < 0) return true;
    const bool mayBeCancelled = allowCancelling(false); // not in a destructor
    const bool isClosed = ::close(descriptor) == 0 || errno == EINTR;
    allowCancelling(mayBeCancelled);
    return isClosed;
}

} // namespace vyr::platform

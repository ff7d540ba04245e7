#define _FILE_OFFSET_BITS 64 // large files, also in 32-bit programs

#include "platform/temporary_file.hpp"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

namespace vyr::platform {

TemporaryFile createTemporaryFile()
{
    const char* const folder = ::secure_getenv("TMPDIR");
    char* name = nullptr;
    if (::asprintf(&name, "%s/vyr-XXXXXX", folder && *folder ? folder : "/tmp") < 0) return {};
    if (const int descriptor = ::mkostemp(name, O_APPEND | O_CLOEXEC); descriptor >= 0) {
        if (std::FILE* const stream = ::fdopen(descriptor, "a+b")) return {stream, name};
        ::close(descriptor);
        ::unlink(name);
    }
    std::free(name);
    return {};
}

bool readAt(std::FILE* stream, std::uint64_t offset, std::span<char> room)
{
    while (!room.empty()) {
        const ssize_t count = ::pread(::fileno(stream), room.data(), room.size(), static_cast<off_t>(offset));
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        room = room.subspan(static_cast<std::size_t>(count));
        offset += static_cast<std::uint64_t>(count);
    }
    return true;
}

bool cutOff(std::FILE* stream, std::uint64_t size) { return ::ftruncate(::fileno(stream), static_cast<off_t>(size)) == 0; }

} // namespace vyr::platform

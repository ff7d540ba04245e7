// A file as a stream of octets.
//
//     File file = File::toRead("message.ber");
//     if (!file) ...                          // no such file, or no permission
//     const auto count = file.read(buffer);   // 0 at the end, -1 after an error
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <span>
#include <utility>

namespace vyr::platform {

class File
{
public:
    File() = default;
    File(File&& other) noexcept : descriptor_{std::exchange(other.descriptor_, -1)} {}
    File& operator=(File&& other) noexcept
    {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~File() { close(); }

    static File toRead(const char* name) { return File{name, O_RDONLY}; }
    // An existing file is emptied.
    static File toWrite(const char* name) { return File{name, O_WRONLY | O_CREAT | O_TRUNC}; }

    explicit operator bool() const { return descriptor_ >= 0; }

    // As many octets as are there, which may be fewer than fit; waits for the first.
    std::int64_t read(std::span<unsigned char> octets)
    {
        for (;;) {
            const ssize_t count = ::read(descriptor_, octets.data(), octets.size());
            if (count >= 0 || errno != EINTR) return count;
        }
    }

    bool write(std::span<const unsigned char> octets)
    {
        while (!octets.empty()) {
            const ssize_t count = ::write(descriptor_, octets.data(), octets.size());
            if (count < 0 && errno == EINTR) continue;
            if (count <= 0) return false;
            octets = octets.subspan(static_cast<std::size_t>(count));
        }
        return true;
    }

    // Passes over octets; false when the file can't do that, as a pipe.
    bool skip(std::int64_t count) { return ::lseek(descriptor_, static_cast<off_t>(count), SEEK_CUR) >= 0; }

    // Takes back the octets written last, where the file lets it.
    void takeBack(std::int64_t count)
    {
        const off_t end = ::lseek(descriptor_, -static_cast<off_t>(count), SEEK_CUR);
        if (end < 0 || ::ftruncate(descriptor_, end) != 0) return;
    }

    // False when the system could not keep what was written.
    bool close()
    {
        const int descriptor = std::exchange(descriptor_, -1);
        return descriptor < 0 || ::close(descriptor) == 0 || errno == EINTR;
    }

private:
    File(const char* name, int mode) : descriptor_{::open(name, mode | O_CLOEXEC | O_LARGEFILE, 0666)} {}

    int descriptor_ = -1;
};

} // namespace vyr::platform

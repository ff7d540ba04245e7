// A file as a stream of octets.
//
//     File file = File::toRead("message.ber");
//     if (!file) ...                               // no such file, or no permission
//     const std::int64_t count = file.read(room);  // 0 at the end, -1 after an error
#pragma once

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

    static File toRead(const char* name);
    static File toWrite(const char* name); // an existing file is emptied

    explicit operator bool() const { return descriptor_ >= 0; }

    // As many octets as are there, which may be fewer than there is room for; waits for the first.
    std::int64_t read(std::span<unsigned char> room);
    bool write(std::span<const unsigned char> octets);

    // Passes over octets. False when the file can't do that, as a pipe.
    bool skip(std::uint64_t count);

    // Where the next octet is written; -1 for files without places, as pipes. Cutting off what follows a place goes on there.
    std::int64_t place();
    void cutOff(std::int64_t place);

    // False when the system could not keep what was written.
    bool close();

private:
    File(const char* name, int mode);

    int descriptor_ = -1;
};

} // namespace vyr::platform

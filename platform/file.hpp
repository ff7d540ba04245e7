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

    // Waits for the first octet, then reads what is available, which may be less than the buffer holds.
    std::int64_t read(std::span<unsigned char> room);
    bool write(std::span<const unsigned char> octets);

    // Seeks forward. False when the file can't seek, like a pipe.
    bool skip(std::uint64_t count);

    // The file position; -1 when the file can't seek, like a pipe. cutOff truncates the file at a position and continues there.
    std::int64_t place();
    void cutOff(std::int64_t place);

    // False when the system reports that written data was lost.
    bool close();

private:
    File(const char* name, int mode);

    int descriptor_ = -1;
};

} // namespace vyr::platform

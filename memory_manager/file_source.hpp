// A file that decoders read. Octets that were read ahead are kept for the next decode.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "memory_manager/growing.hpp"
#include "platform/file.hpp"
#include "vyr/world.h"

namespace vyr::dmem {

class FileSource
{
public:
    // Whether the file could be opened at that position. May throw std::bad_alloc.
    bool open(const char* name, std::uint64_t position = 0);
    bool close();
    bool isOpen() const { return static_cast<bool>(file_); }
    const char* name() const { return name_.c_str(); }

    // Octets that were read and not yet used.
    std::span<const unsigned char> unread() { return {octets_.data() + used_, octets_.size() - used_}; }
    void use(std::size_t count)
    {
        used_ += count;
        position_ += count;
    }
    std::uint64_t position() const { return position_; } // of the first unread octet

    // Reads until count unread octets are contiguous, or the file ends. Reads a whole block at a time.
    void fill(VyrGlobal& world, std::uint64_t count);

    // Puts octets in front of the file's own; allowed only while none are unread. False when there is no memory.
    bool start(std::span<const unsigned char> octets);

private:
    platform::File file_;
    std::string name_;
    Growing<unsigned char> octets_;
    std::size_t used_ = 0;
    std::uint64_t position_ = 0;
};

} // namespace vyr::dmem

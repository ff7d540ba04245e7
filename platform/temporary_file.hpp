// A file for the length of a run, that only its owner can read. Whatever is written to it goes to its end.
#pragma once

#include <cstdint>
#include <cstdio>
#include <span>

namespace vyr::platform {

struct TemporaryFile
{
    std::FILE* stream; // NULL: none could be made
    char* name;        // from malloc
};

// In the folder TMPDIR, else in /tmp. The caller closes and removes it.
TemporaryFile createTemporaryFile();

// Both bypass the stream's buffer and leave its position alone. False when the file is too short.
bool readAt(std::FILE* stream, std::uint64_t offset, std::span<char> room);
bool cutOff(std::FILE* stream, std::uint64_t size);

} // namespace vyr::platform

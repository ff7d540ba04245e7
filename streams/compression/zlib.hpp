// Compression by zlib, which is loaded when it is first needed. The two routines are VyrCompressHooks.
#pragma once

#include <cstdint>

#include "vyr/compression.h"

namespace vyr {

// Finds the library; NULL when there is none. It stays loaded. Tests put another routine here.
extern void* (*loadZlib)();

int zlibCompress(VyrGlobal* world, unsigned char* output, std::uint32_t* outputLength, const unsigned char* input,
                 std::uint32_t inputLength, std::uintptr_t* level);
int zlibExpand(VyrGlobal* world, unsigned char* output, std::uint32_t* outputLength, const unsigned char* input,
               std::uint32_t inputLength, std::uintptr_t*);

} // namespace vyr

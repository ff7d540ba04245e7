// The input of a decoder, closed for as long as something else is decoded on the same world.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

class PausedInput
{
public:
    // The decoder's input state: the handle, the size of the current block and the position in it.
    PausedInput(VyrGlobal& world, void** handle, std::uint32_t* size, std::uint32_t* position);

    // Reopens the input where the decoder stopped, and returns the block. Updates that input state and VyrGlobal.octetCount.
    unsigned char* resume();

private:
    unsigned char* reopen(void* handle, std::uint32_t length);
    unsigned char* resumeCompressed();

    VyrGlobal& world_;
    void** const handle_;
    std::uint32_t* const size_;
    std::uint32_t* const position_;
    std::uint32_t left_;
};

} // namespace vyr

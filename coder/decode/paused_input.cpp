/*
 * Closes a decoder's input on construction and reopens it in resume. Plain input goes on from the
 * octet where it stopped, as a new block with position 0, while compressed input is read again up
 * to the old place.
 */
#include "coder/decode/paused_input.hpp"

#include <utility>

#include "coder/decode/decoder_input.hpp"
#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/memory/manager.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr {

PausedInput::PausedInput(VyrGlobal& world, void** handle, std::uint32_t* size, std::uint32_t* position)
    : world_{world}, handle_{handle}, size_{size}, position_{position}
{
    left_ = static_cast<std::uint32_t>(vyrCloseDecoderInput(&world, handle, *position));
}

unsigned char* PausedInput::reopen(void* handle, std::uint32_t length)
{
    *handle_ = handle;
    *size_ = length;
    return vyrOpenDecoderInput(&world_, handle_, size_);
}

unsigned char* PausedInput::resume()
{
    if (world_.decFlags & COMPRESS) return resumeCompressed();
    // The reopened block begins at the old position, so the octets before it move into the total.
    world_.octetCount += std::exchange(*position_, 0);
    return reopen(*handle_, left_);
}

// Compressed input is reopened from its start, and the decoder's position counts from there.
unsigned char* PausedInput::resumeCompressed()
{
    const Restore flags{world_.decFlags, world_.decFlags | SMART_POINTER};
    const auto start = world_.block->compressedInput;
    std::uint32_t further = world_.octetCount + *position_;
    world_.octetCount = 0;
    const unsigned char* block = reopen(start.data, start.length);
    // To skip 250 octets in blocks of 100, this passes two and leaves position 50. Exactly 200
    // stops at the end of the second, without asking for a third.
    while (further > *size_) {
        further -= *size_;
        block = nextDecoderInput(world_, handle_, size_);
        if (!block) raise(world_, Row::endOfInput);
    }
    *position_ = further;
    return const_cast<unsigned char*>(block);
}

} // namespace vyr

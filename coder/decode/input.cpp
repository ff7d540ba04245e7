/*
 * Handles what the inline reads cannot: changing blocks, lengths that run past the window, and
 * lending the input to the memory manager. The block, its start within the whole input and the
 * octets left under the innermost length are kept in step, so that a block change alters neither
 * position() nor left(). Reads by length check it against left() before they consume anything.
 */
#include "coder/decode/input.hpp"

#include <algorithm>

#include "coder/decode/decoder_input.hpp"
#include "core/base/undo.hpp"
#include "core/memory/manager.hpp"
#include "vyr/flags.h"

namespace vyr {

void Input::closeAfterFailure() noexcept
{
    quietly(world_, [&] {
        void* behind = nullptr;
        close(&behind);
    });
}

// ---- The next block ----

bool Input::tryRefill()
{
    const std::uint64_t left = beyond_;
    if (left == 0 || hasEnded_) return false;
    std::uint32_t size = blockSize_;
    // The window is empty, so the whole block has been read. Its size is added before the next
    // block is requested: after a first block of 100 octets, position() stays 100 even if that
    // request fails.
    blockStartsAt_ += blockSize_;
    blockSize_ = 0;
    useBlock(0, left);
    const std::uint8_t* const block = nextDecoderInput(world_, &handle_, &size);
    hasEnded_ = !block;
    if (hasEnded_) return false;
    staysInPlace_ = false; // a memory manager may hand out the caller's buffer first, and more after it
    block_ = block;
    blockSize_ = size;
    useBlock(0, left);
    return true;
}

void Input::refill()
{
    if (beyond_ == 0) raise(world_, position() == pduEndsAt_ ? Row::pduIncomplete : overrun_, 0);
    if (!tryRefill()) raise(world_, Row::endOfInput);
}

std::uint64_t Input::narrowFar(std::uint64_t length)
{
    // Must come first, as the unsigned subtraction would wrap. With 10 octets in the window, 90
    // beyond and a length of 40, 60 is returned and beyond_ becomes 30.
    requireLeft(length);
    const std::uint64_t behind = left() - length;
    setLeft(length);
    return behind;
}

void Input::requireLeft(std::uint64_t length)
{
    if (length > left()) raise(world_, overrun_);
}

void Input::collect(Scratch& scratch, std::uint32_t length)
{
    requireLeft(length);
    while (length != 0) {
        if (at_ == end_) refill();
        const auto count = static_cast<std::uint32_t>(std::min<std::size_t>(length, ahead()));
        scratch.append({at_, count});
        at_ += count;
        length -= count;
    }
}

// Truncated input mostly fails here, and each frame that is inlined away saves the unwinder 2,000 instructions.
[[gnu::flatten]] Octets Input::gather(std::uint32_t length)
{
    gathered_.clear();
    collect(gathered_, length);
    return gathered_.octets();
}

void Input::skipFar(std::uint32_t length)
{
    requireLeft(length);
    while (length != 0) {
        if (at_ == end_) refill();
        const auto count = static_cast<std::uint32_t>(std::min<std::size_t>(length, ahead()));
        at_ += count;
        length -= count;
    }
}

// ---- For the memory manager ----

void Input::addTo(void** object, Octets octets)
{
    if (octets.empty()) return;
    const Restore flags{world_.decFlags, world_.decFlags | SMART_POINTER};
    void* handle = const_cast<std::uint8_t*>(octets.data());
    std::uint32_t position = 0;
    auto count = static_cast<std::uint32_t>(octets.size());
    memory::takeSegment(world_, &handle, object, &position, &count);
}

void Input::moveTo(void** object, std::uint32_t length)
{
    requireLeft(length);
    if (length == 0) return;
    const Restore flags{world_.decFlags, world_.decFlags | SMART_POINTER};
    // size points to blockSize_ itself: it takes the wanted count in and must come back as the
    // current block's size, from which endLending rebuilds the window.
    lend([&](void** handle, std::uint32_t* size, std::uint32_t* position) {
        *size = length;
        return memory::takeSegment(world_, handle, object, position, size);
    });
}

void Input::beginLending()
{
    world_.octetCount = static_cast<std::uint32_t>(blockStartsAt_);
    lentPosition_ = static_cast<std::uint32_t>(at_ - block_);
    isLent_ = true;
}

void Input::endLending(const std::uint8_t* block)
{
    isLent_ = false;
    // Both are taken before the block changes, since they depend on the old one. If position() was
    // 130 and the new block starts at 200 with lentPosition_ 20, 90 octets were read and left()
    // drops by 90.
    const std::uint64_t leftBefore = left();
    const std::uint64_t positionBefore = position();
    // The world counts the octets before the block, in 32 bits.
    blockStartsAt_ += static_cast<std::uint32_t>(world_.octetCount - static_cast<std::uint32_t>(blockStartsAt_));
    if (block) block_ = block;
    const std::uint64_t read = blockStartsAt_ + lentPosition_ - positionBefore;
    useBlock(lentPosition_, leftBefore - read);
}

} // namespace vyr

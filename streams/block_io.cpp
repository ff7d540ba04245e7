/*
 * Passes octets to and from the memory manager one block at a time. BlockInput keeps the block it
 * was handed last, while BlockOutput fills the room between next_ and end_ and trades the block
 * for a new one in flush. Call open or begin first, and end with close, or with finish or discard.
 * Each class keeps an isOpen_ flag, so that a failure handler may end both without knowing how far
 * the work got.
 */
#include "streams/block_io.hpp"

#include <algorithm>
#include <utility>

#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"

namespace vyr {

void BlockInput::open()
{
    isOpen_ = true; // also when it fails: it has to be closed then
    std::uint32_t size = length_;
    const std::uint8_t* const first = memory::openDecoderInput(world_, &handle_, &size);
    block_ = {first, size};
}

BlockInput::Block BlockInput::next()
{
    auto size = static_cast<std::uint32_t>(block_.size());
    const std::uint8_t* const block = memory::nextInputBlock(world_, &handle_, &size);
    return block_ = {block, size};
}

std::int32_t BlockInput::close(std::uint32_t used, void** rest)
{
    if (!std::exchange(isOpen_, false)) return -1;
    const std::int32_t left = memory::closeDecoderInput(world_, &handle_, used);
    if (rest) *rest = handle_;
    return left;
}

void BlockOutput::begin()
{
    // Set before the manager is called, so that discard also ends an output whose begin failed.
    isOpen_ = true;
    handle_ = isGiven_ ? target_.value : nullptr;
    std::uint32_t size = isGiven_ ? target_.length : 0;
    std::uint8_t* const block = memory::beginOutput(world_, &handle_, &size, true);
    setBlock(block, size);
}

void BlockOutput::put(Octets octets)
{
    // With 3 octets of room and 8 to write, 3 are copied, flush brings a new block and the other 5
    // follow. A new block of size 0 only leads to another flush.
    while (!octets.empty()) {
        if (next_ == end_) flush();
        const std::size_t count = std::min<std::size_t>(octets.size(), static_cast<std::size_t>(end_ - next_));
        next_ = std::copy_n(octets.data(), count, next_);
        octets = octets.subspan(count);
    }
}

void BlockOutput::flush()
{
    // Must come before setBlock, which resets the pointers that the count is taken from.
    pass();
    std::uint32_t size = 0;
    std::uint8_t* const block = memory::flushOutputBlock(world_, &handle_, static_cast<std::uint32_t>(next_ - block_), &size);
    setBlock(block, size);
}

void BlockOutput::setBlock(std::uint8_t* block, std::uint32_t size)
{
    block_ = next_ = block;
    end_ = block + size;
}

// The result has a length of 32 bits.
void BlockOutput::pass()
{
    passed_ += static_cast<std::size_t>(next_ - block_);
    if (passed_ > UINT32_MAX) raise(world_, Row::lengthTooLong, passed_);
}

void BlockOutput::finish()
{
    // Counts the last, partly filled block too, so a result that is too long fails before the
    // manager completes it.
    pass();
    target_.length = memory::finishOutput(world_, &handle_, static_cast<std::uint32_t>(next_ - block_), 1);
    isOpen_ = false;
    if (!isGiven_) target_.value = static_cast<std::uint8_t*>(handle_);
}

void BlockOutput::discard()
{
    if (!isGiven_) target_ = {};
    if (!std::exchange(isOpen_, false)) return;
    memory::discardOutput(world_);
    memory::finishOutput(world_, &handle_, 0, 0);
}

} // namespace vyr

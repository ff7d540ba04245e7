#include "ber/decode/input.hpp"

#include <algorithm>
#include <cstring>

#include "core/contained/decoder_input.hpp"
#include "core/errors.hpp"
#include "core/memory.hpp"
#include "core/undo.hpp"
#include "vyr/flags.h"

namespace vyr::ber {

void Input::open(void* handle, std::uint32_t length)
{
    handle_ = handle;
    isOpen_ = true;
    const auto* const block = vyrOpenDecoderInput(&world_, &handle_, &length);
    setBlock(block, length);
}

std::int32_t Input::close(void** handle)
{
    isOpen_ = false;
    // A call that failed while it had the window left it as it then was.
    if (!isLent_) lent_ = {handle_, 0, static_cast<std::uint32_t>(at_ - block_)};
    const std::int32_t left = vyrCloseDecoderInput(&world_, &lent_.handle, lent_.position);
    *handle = lent_.handle;
    return left;
}

void Input::setBlock(const std::uint8_t* block, std::uint32_t size)
{
    block_ = at_ = block;
    blockEnd_ = block + size;
    blockEndsAt_ += size;
    setLimit(limit_);
}

// ---- Identifiers and lengths that are not read in place ----

std::uint8_t Input::headerOctet()
{
    if (longHeaderSize_ == longestHeader) raise(world_, Row::tagLeadingOctets, longestHeader);
    return longHeader_[longHeaderSize_++] = octet();
}

Header Input::longHeader()
{
    longHeaderSize_ = 0;
    const std::uint8_t identifier = headerOctet();
    const std::uint16_t tag = (identifier & 0x1F) == 0x1F ? longTag(identifier) : tagOf(identifier);
    const std::int32_t length = longLength(headerOctet());
    longHeaderEnd_ = position();

    const bool constructed = (identifier & 0x20) != 0;
    if (identifier == 0) report(world_, length == 0 ? Row::tagExpectedFoundEoc : Row::nonStandardEoc);
    if (!constructed && length < 0) raise(world_, Row::primitiveIndefinite);
    return {tag, constructed, length};
}

// X.690 8.1.2.4: base 128, the top bit set in all octets but the last.
std::uint16_t Input::longTag(std::uint8_t identifier)
{
    constexpr std::uint32_t highest = 0x3FFF;
    std::uint8_t next = headerOctet();
    bool isNeedlesslyLong = next == 0x80;
    while (next == 0x80) next = headerOctet();

    std::uint32_t number = next & 0x7F;
    for (; next & 0x80;) {
        next = headerOctet();
        if (number <= highest) number = number << 7 | (next & 0x7F);
    }
    if (number > highest) {
        report(world_, Row::tagTooLong, number);
        number = highest;
    }
    isNeedlesslyLong = isNeedlesslyLong || number < 31;
    if (isNeedlesslyLong && !(world_.internalFlags & VYR_IF_RELAXED)) report(world_, Row::tagNeedlesslyLong);
    return static_cast<std::uint16_t>((identifier & 0xC0) << 8 | number);
}

// X.690 8.1.3: below 0x80 the length itself; 0x80 alone, indefinite; else 0x80 | n and n octets, with as many zeros in front as
// the sender likes.
std::int32_t Input::longLength(std::uint8_t first)
{
    if (first < 0x80) return first;
    if (first == 0x80) return -1;
    std::uint32_t length = 0;
    for (int count = first & 0x7F; count > 0; --count) {
        if (length > 0xFFFFFF) raise(world_, Row::lengthTooLong, length);
        length = length << 8 | headerOctet();
    }
    if (length > INT32_MAX) raise(world_, Row::lengthTooLong, length);
    return static_cast<std::int32_t>(length);
}

// ---- The next block ----

void Input::refill()
{
    if (position() == limit_) {
        if (limit_ == pduLimit_) raise(world_, Row::pduIncomplete, 0);
        raise(world_, Row::inconsistentLengths);
    }
    std::uint32_t size = 0;
    const auto* const block = memory::nextInputBlock(world_, &handle_, &size);
    setBlock(block, size);
    if (size == 0) raise(world_, Row::endOfInput);
}

void Input::requireLeft(std::uint32_t length)
{
    if (length > left()) raise(world_, Row::inconsistentLengths);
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

std::span<const std::uint8_t> Input::gather(std::uint32_t length)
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

void Input::moveTo(void** object, std::uint32_t length)
{
    requireLeft(length);
    lend([&](void** handle, std::uint32_t* size, std::uint32_t* position) {
        const Restore flags{world_.decFlags, world_.decFlags | SMART_POINTER};
        *size = length;
        return memory::takeSegment(world_, handle, object, position, size);
    });
}

void Input::lendWindow()
{
    const auto size = static_cast<std::uint32_t>(blockEnd_ - block_);
    world_.octetCount = static_cast<std::uint32_t>(blockEndsAt_ - size);
    lent_ = {handle_, size, static_cast<std::uint32_t>(at_ - block_)};
    isLent_ = true;
}

void Input::takeBack(const std::uint8_t* block)
{
    isLent_ = false;
    const auto size = static_cast<std::uint64_t>(blockEnd_ - block_);
    const std::uint64_t before = blockEndsAt_ - size;
    // The world counts the octets before the block, in 32 bits.
    blockEndsAt_ = before + (world_.octetCount - static_cast<std::uint32_t>(before));
    handle_ = lent_.handle;
    setBlock(block ? block : block_, lent_.size);
    at_ = block_ + lent_.position;
}

// ---- The contents of constructed encodings ----

// X.690 8.1.5: two zero octets.
bool Contents::moreBeforeEnd()
{
    if (ended_) return false;
    if (input_.at_ == input_.end_) {
        if (input_.position() == input_.limit_) raise(input_.world_, Row::eocExpected);
        input_.refill();
    }
    if (*input_.at_ != 0) return true;
    ++input_.at_;
    if (input_.position() == input_.limit_) raise(input_.world_, Row::inconsistentLengths);
    if (input_.octet() != 0) {
        report(input_.world_, Row::nonStandardEoc);
        raise(input_.world_, Row::eocExpected);
    }
    ended_ = true;
    return false;
}

void Contents::raiseTooLong() { raise(input_.world_, Row::inconsistentLengths); }
void Contents::raiseUnread() { raise(input_.world_, indefinite_ ? Row::eocExpected : Row::inconsistentLengths); }

} // namespace vyr::ber

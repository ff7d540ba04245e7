#include "ber/decode/input.hpp"

#include <algorithm>
#include <cstring>

#include "ber/decode/counting.hpp"
#include "coder/decode/decoder_input.hpp"
#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/memory/manager.hpp"
#include "core/primitives/integers.hpp"
#include "vyr/flags.h"

namespace vyr::ber {

void Input::open(void* handle, std::uint32_t length)
{
    handle_ = handle;
    blockSize_ = length;
    isOpen_ = true;
    block_ = vyrOpenDecoderInput(&world_, &handle_, &blockSize_);
    staysInPlace_ = block_ == handle && blockSize_ == length;
    useBlock(0, unlimited);
}

std::int32_t Input::close(void** handle)
{
    isOpen_ = false;
    // A call that failed while it had the block left it as it then was.
    const std::int32_t left = vyrCloseDecoderInput(&world_, &handle_, blockPosition());
    *handle = handle_;
    return left;
}

void Input::closeAfterFailure() noexcept
{
    quietly(world_, [&] {
        void* behind = nullptr;
        close(&behind);
    });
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
    const std::uint16_t tag =
        (identifier & 0x1F) == 0x1F ? longTag(identifier) : static_cast<std::uint16_t>(identifiers[identifier]);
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
    const std::uint64_t left = beyond_;
    if (left == 0) raise(world_, position() == pduEndsAt_ ? Row::pduIncomplete : Row::inconsistentLengths, 0);
    blockStartsAt_ += blockSize_;
    blockSize_ = 0;
    useBlock(0, left);
    block_ = nextDecoderInput(world_, &handle_, &blockSize_);
    useBlock(0, left);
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

// ---- Ends ----

std::optional<std::uint32_t> Input::countElements() const
{
    if (beyond_ != 0) return std::nullopt;
    return ber::countElements(window(), [](std::uint8_t identifier) { return (identifier & 0x1F) != 0x1F; });
}

bool Input::endOfContents()
{
    if (at_ == end_) {
        if (beyond_ == 0) raise(world_, Row::eocExpected);
        refill();
    }
    if (*at_ != 0) return false;
    ++at_;
    if (left() == 0) raise(world_, Row::inconsistentLengths);
    if (octet() == 0) return true;
    report(world_, Row::nonStandardEoc);
    raise(world_, Row::eocExpected);
}

// ---- For the memory manager ----

void Input::addTo(void** object, std::span<const std::uint8_t> octets)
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
    const std::uint64_t leftBefore = left();
    const std::uint64_t positionBefore = position();
    // The world counts the octets before the block, in 32 bits.
    blockStartsAt_ += static_cast<std::uint32_t>(world_.octetCount - static_cast<std::uint32_t>(blockStartsAt_));
    if (block) block_ = block;
    const std::uint64_t read = blockStartsAt_ + lentPosition_ - positionBefore;
    useBlock(lentPosition_, leftBefore - read);
}

// ---- The contents of constructed encodings ----

void Contents::beginFar(std::int32_t length)
{
    if (length < 0) {
        behind_ = indefinite;
        return;
    }
    const std::uint64_t left = input_.left();
    const auto own = static_cast<std::uint32_t>(length);
    if (own > left) raise(input_.world_, Row::inconsistentLengths);
    behind_ = left - own;
    input_.setLeft(own);
}

bool Contents::more()
{
    if (!isIndefinite()) return input_.left() != 0;
    if (!ended_) ended_ = input_.endOfContents();
    return !ended_;
}

void Contents::raiseUnread() { raise(input_.world_, isIndefinite() ? Row::eocExpected : Row::inconsistentLengths); }

} // namespace vyr::ber

// The octets that the decoder reads, and the identifiers and lengths among them (X.690 8.1).
//
//     const Header header = input.header();
//     const auto octets = input.contents(header.length);      // a primitive value in one piece, or
//
//     Contents contents{input, header.length};                // what a constructed encoding holds
//     while (contents.more()) element(input.header());
//     contents.end();
//
// All reading goes through a window: what is left of the memory manager's block, and no more of it than the innermost definite
// length around allows. So no element reads beyond the one that holds it, and a length beyond it is refused before anything is
// read or allocated for it. What lies inside the window is read in place, with one comparison. Everything else (the next block,
// long forms, the end) is a matter for functions that are not inlined.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "ber/decode/scratch.hpp"
#include "vyr/world.h"

namespace vyr::ber {

// Identifier and length octets. A primitive encoding always has a definite length.
struct Header
{
    std::uint16_t tag; // class << 14 | number, as in the control table
    bool constructed;
    std::int32_t length; // of the contents; -1: they end with end-of-contents octets

    bool indefinite() const { return length < 0; }
};

class Input
{
public:
    explicit Input(VyrGlobal& world) : world_{world}, gathered_{world} {}
    ~Input()
    {
        if (isOpen_) closeAfterFailure();
    }
    Input(const Input&) = delete;
    Input& operator=(const Input&) = delete;

    // handle, length: the application's octets or object, as the memory manager wants them. close tells what follows there, and
    // gives the number of octets left, or -1 when that is unknown.
    void open(void* handle, std::uint32_t length);
    std::int32_t close(void** handle);
    bool isOpen() const { return isOpen_; }

    // ---- Reading ----

    Header header()
    {
        if (end_ - at_ >= 2) [[likely]] {
            const std::uint8_t identifier = at_[0];
            const std::uint8_t length = at_[1];
            if (identifier != 0 && (identifier & 0x1F) != 0x1F && length < 0x80) [[likely]] {
                at_ += 2;
                return {tagOf(identifier), (identifier & 0x20) != 0, length};
            }
        }
        return longHeader();
    }

    // The octets of the header read last. Good until something else is read.
    std::span<const std::uint8_t> headerOctets() const
    {
        if (longHeaderEnd_ == position()) return {longHeader_.data(), longHeaderSize_};
        return {at_ - 2, 2};
    }

    std::uint8_t octet()
    {
        if (at_ == end_) [[unlikely]]
            refill();
        return *at_++;
    }

    // The next octets in one piece. Good until something else is read.
    std::span<const std::uint8_t> contents(std::uint32_t length)
    {
        if (length > ahead()) [[unlikely]]
            return gather(length);
        at_ += length;
        return {at_ - length, length};
    }

    void skip(std::uint32_t length)
    {
        if (length > ahead()) [[unlikely]]
            return skipFar(length);
        at_ += length;
    }

    // Adds the next octets to those collected. They may be more than will ever come.
    void collect(Scratch& scratch, std::uint32_t length);

    // ---- Where reading stands ----

    std::span<const std::uint8_t> window() const { return {at_, end_}; }
    std::size_t ahead() const { return static_cast<std::size_t>(end_ - at_); }
    std::uint64_t position() const { return blockStartsAt_ + static_cast<std::uint64_t>(at_ - block_); }

    // Octets up to the end of the innermost definite length, whether they will come or not.
    std::uint64_t left() const { return limit_ - position(); }

    // Everything from here on belongs to a PDU of this length. Its end is reported in another way than that of its parts.
    void beginPdu(std::int32_t length) { pduLimit_ = length < 0 ? unlimited : position() + static_cast<std::uint32_t>(length); }

    // How many elements there are up to the end of the innermost definite length, told from their headers alone. Nothing when
    // that end is not in the window, or an element is out of the ordinary.
    std::optional<std::uint32_t> countElements() const;

    // An end-of-contents pair, read if it is what follows (X.690 8.1.5).
    bool endOfContents();

    // ---- For the memory manager ----

    // Moves the next octets, or octets noted before, into one of its objects. *object: nullptr at first.
    void moveTo(void** object, std::uint32_t length);
    void addTo(void** object, std::span<const std::uint8_t> octets);

    // Calls use(handle, size, position) for the current block. Whoever reads from the input there, or closes it and opens it
    // again, leaves the three as they are then, and returns the address of the block, or nullptr when it is still the same.
    template <class Use>
    void lend(Use&& use)
    {
        beginLending();
        endLending(static_cast<const std::uint8_t*>(use(&handle_, &blockSize_, &lentPosition_)));
    }

private:
    friend class Contents;

    static constexpr std::uint64_t unlimited = UINT64_MAX;
    static constexpr std::size_t longestHeader = 130;

    static constexpr std::uint16_t tagOf(std::uint8_t identifier)
    {
        return static_cast<std::uint16_t>((identifier & 0xC0) << 8 | (identifier & 0x1F));
    }

    [[gnu::cold]] void closeAfterFailure() noexcept;
    [[gnu::cold]] Header longHeader();
    std::uint8_t headerOctet();
    std::uint16_t longTag(std::uint8_t identifier);
    std::int32_t longLength(std::uint8_t first);

    // More octets, or the end of the call.
    [[gnu::cold]] void refill();
    [[gnu::cold]] std::span<const std::uint8_t> gather(std::uint32_t length);
    [[gnu::cold]] void skipFar(std::uint32_t length);
    void requireLeft(std::uint32_t length);

    std::uint32_t blockPosition() const { return isLent_ ? lentPosition_ : static_cast<std::uint32_t>(at_ - block_); }
    void beginLending();
    void endLending(const std::uint8_t* block);

    // Goes on in the current block.
    void useBlock(std::uint32_t position)
    {
        at_ = block_ + position;
        setLimit(limit_);
    }
    void setLimit(std::uint64_t limit)
    {
        limit_ = limit;
        const std::uint64_t blockEndsAt = blockStartsAt_ + blockSize_;
        end_ = block_ + (limit < blockEndsAt ? limit - blockStartsAt_ : blockSize_);
    }

    // The window. Positions count from the start of the input.
    const std::uint8_t* at_ = nullptr;
    const std::uint8_t* end_ = nullptr;
    std::uint64_t limit_ = unlimited; // where the innermost definite length ends
    std::uint64_t pduLimit_ = unlimited;

    // The block that it lies in.
    const std::uint8_t* block_ = nullptr;
    std::uint32_t blockSize_ = 0;
    std::uint64_t blockStartsAt_ = 0;

    VyrGlobal& world_;
    void* handle_ = nullptr;
    std::uint32_t lentPosition_ = 0;
    bool isLent_ = false;
    bool isOpen_ = false;

    std::uint8_t longHeaderSize_ = 0;
    std::uint64_t longHeaderEnd_ = 0; // where the last header ended that was not read in place
    std::array<std::uint8_t, longestHeader> longHeader_;
    Scratch gathered_;
};

// The contents of a constructed encoding. Nothing reads beyond their end while this object lives.
class Contents
{
public:
    // length: of the header. Raises row 102 when it is more than the encoding around has left.
    Contents(Input& input, std::int32_t length) : input_{input}, outerLimit_{input.limit_}, indefinite_{length < 0}
    {
        if (!indefinite_) narrow(static_cast<std::uint32_t>(length));
    }
    ~Contents()
    {
        if (!indefinite_) input_.setLimit(outerLimit_);
    }
    Contents(const Contents&) = delete;
    Contents& operator=(const Contents&) = delete;

    // Whether another element follows. Once it says no, the end-of-contents octets have been read.
    bool more()
    {
        if (input_.at_ != input_.end_ && (!indefinite_ || *input_.at_ != 0)) [[likely]]
            return true;
        return indefinite_ ? moreBeforeEnd() : input_.position() != input_.limit_;
    }

    // What was read has to be all: row 102 or 118.
    void end()
    {
        if (!ended_ && more()) [[unlikely]]
            raiseUnread();
    }

private:
    void narrow(std::uint32_t length)
    {
        if (length > input_.ahead() && length > input_.left()) [[unlikely]]
            raiseTooLong();
        input_.setLimit(input_.position() + length);
    }
    [[gnu::cold]] bool moreBeforeEnd() { return !ended_ && !(ended_ = input_.endOfContents()); }
    [[noreturn, gnu::cold]] void raiseTooLong();
    [[noreturn, gnu::cold]] void raiseUnread();

    Input& input_;
    std::uint64_t outerLimit_;
    bool indefinite_;
    bool ended_ = false;
};

} // namespace vyr::ber

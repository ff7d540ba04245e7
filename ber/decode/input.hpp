// The octets that the decoder reads, and the identifiers and lengths among them (X.690 8.1).
//
//     const Header header = input.header();
//     const auto octets = input.contents(header.length);      // a primitive value in one piece, or
//
//     Contents contents{input, header.length};                // what a constructed encoding holds
//     while (contents.next(header)) element(header);
//
// All reading goes through a window: what is left of the memory manager's block, and no more of it than the innermost definite
// length around allows. So no element reads beyond the one that holds it, and a length beyond it is refused before anything is
// read or allocated for it. What lies inside the window is read in place, with one comparison. Everything else (the next block,
// long forms, the end) is a matter for functions that are not inlined.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "coder/scratch.hpp"
#include "core/base/access.hpp"
#include "vyr/world.h"

namespace vyr::ber {

// Identifier and length octets. A primitive encoding always has a definite length.
class Header
{
public:
    Header() = default;
    constexpr Header(std::uint16_t tag, bool constructed, std::int32_t length)
        : bits_{std::uint64_t{static_cast<std::uint32_t>(length)} << 32 | std::uint32_t{constructed} << 16 | tag}
    {
    }

    constexpr std::uint16_t tag() const
    {
        return static_cast<std::uint16_t>(bits_);
    } // class << 14 | number, as in the control table
    constexpr bool constructed() const { return (bits_ >> 16 & 1) != 0; }
    constexpr std::int32_t length() const { return static_cast<std::int32_t>(bits_ >> 32); } // -1: up to end-of-contents octets
    constexpr bool indefinite() const { return length() < 0; }

private:
    friend class Input;
    std::uint64_t bits_; // a register, which the compiler would not make of members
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
        Header header;
        return readPlain(header) ? header : longHeader();
    }

    // The usual header: one octet for the tag, one for the length.
    bool readPlain(Header& header)
    {
        const std::uint8_t* const at = at_;
        if (end_ - at < 2) [[unlikely]]
            return false;
        const std::uint32_t identifier = identifiers[at[0]];
        const std::uint32_t length = at[1];
        if ((identifier >> 16 | length) & 0x80) [[unlikely]]
            return false;
        at_ = at + 2;
        header.bits_ = std::uint64_t{length} << 32 | identifier;
        return true;
    }

    // What the first octet of an element says: the tag, and these bits. Zeros and tags above 30 need a closer look.
    static constexpr std::uint32_t constructed = 0x10000;
    static constexpr std::uint32_t unusual = 0x800000;
    static constexpr std::array<std::uint32_t, 256> identifiers = [] {
        std::array<std::uint32_t, 256> all{};
        for (std::uint32_t octet = 0; octet < all.size(); ++octet) {
            const std::uint32_t number = octet & 0x1F;
            all[octet] = (octet & 0xC0) << 8 | number | (octet & 0x20 ? constructed : 0);
            if (octet == 0 || number == 0x1F) all[octet] |= unusual;
        }
        return all;
    }();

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
    void continueAt(const std::uint8_t* at) { at_ = at; } // in the window

    // The octets are the application's own, all of them in one piece.
    bool staysInPlace() const { return staysInPlace_; }
    bool isInBlock(const std::uint8_t* octets, std::size_t size) const
    {
        return static_cast<std::size_t>(blockEnd_ - octets) >= size;
    }
    std::uint64_t position() const { return blockStartsAt_ + static_cast<std::uint64_t>(at_ - block_); }

    // Octets up to the end of the innermost definite length, whether they will come or not.
    std::uint64_t left() const { return ahead() + beyond_; }

    // Everything from here on belongs to a PDU of this length. Its end is reported in another way than that of its parts.
    void beginPdu(std::int32_t length)
    {
        pduEndsAt_ = length < 0 ? unlimited : position() + static_cast<std::uint32_t>(length);
    }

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

    static constexpr std::uint64_t unlimited = INT64_MAX;
    static constexpr std::size_t longestHeader = 130;

    [[gnu::cold]] void closeAfterFailure() noexcept;
    std::optional<std::uint32_t> countElements() const;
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
    void useBlock(std::uint32_t position, std::uint64_t left)
    {
        at_ = block_ + position;
        blockEnd_ = block_ + blockSize_;
        setLeft(left);
    }
    void setLeft(std::uint64_t left)
    {
        const auto inBlock = static_cast<std::uint64_t>(blockEnd_ - at_);
        const std::uint64_t readable = left < inBlock ? left : inBlock;
        end_ = at_ + readable;
        beyond_ = left - readable;
    }

    // The window, and what follows it up to the end of the innermost definite length.
    const std::uint8_t* at_ = nullptr;
    const std::uint8_t* end_ = nullptr;
    const std::uint8_t* blockEnd_ = nullptr;
    std::uint64_t beyond_ = unlimited;

    // The block that it lies in. Positions count from the start of the input.
    const std::uint8_t* block_ = nullptr;
    std::uint32_t blockSize_ = 0;
    std::uint64_t blockStartsAt_ = 0;
    std::uint64_t pduEndsAt_ = unlimited;

    VyrGlobal& world_;
    void* handle_ = nullptr;
    std::uint32_t lentPosition_ = 0;
    bool isLent_ = false;
    bool isOpen_ = false;
    bool staysInPlace_ = false;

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
    Contents(Input& input, std::int32_t length) : input_{input}
    {
        const std::size_t ahead = input.ahead();
        if (static_cast<std::size_t>(length) <= ahead) [[likely]] { // no indefinite length
            behind_ = ahead - static_cast<std::size_t>(length) + input.beyond_;
            input.end_ = input.at_ + length;
            input.beyond_ = 0;
        } else {
            beginFar(length);
        }
    }
    ~Contents()
    {
        const bool isNear = input_.beyond_ == 0 && behind_ <= static_cast<std::size_t>(input_.blockEnd_ - input_.end_);
        if (isNear) [[likely]]
            input_.end_ += behind_;
        else if (!isIndefinite())
            input_.setLeft(input_.left() + behind_);
    }
    Contents(const Contents&) = delete;
    Contents& operator=(const Contents&) = delete;

    // Reads the header of the next element. Once there is none, the end-of-contents octets have been read.
    bool next(Header& header) { return input_.readPlain(header) || (!isRead() && readUnusual(header)); }

    // A definite length has been read to its end.
    bool isRead() const { return input_.at_ == input_.end_ && input_.beyond_ == 0 && !isIndefinite(); }

    // Whether another element follows.
    bool more();

    // How many elements follow, told from their headers alone. Nothing for an indefinite length, when the end is not in the
    // window, or when an element is out of the ordinary.
    std::optional<std::uint32_t> count() const { return isIndefinite() ? std::nullopt : input_.countElements(); }

    // What was read has to be all: row 102 or 118.
    void end()
    {
        if (more()) [[unlikely]]
            raiseUnread();
    }

private:
    bool isIndefinite() const { return behind_ == indefinite; }

    // Contents that don't end in the window.
    [[gnu::cold]] void beginFar(std::int32_t length);

    [[gnu::cold]] bool readUnusual(Header& header)
    {
        if (!more()) return false;
        header = input_.longHeader();
        return true;
    }
    [[noreturn, gnu::cold]] void raiseUnread();

    static constexpr std::uint64_t indefinite = UINT64_MAX;

    Input& input_;
    std::uint64_t behind_; // what the encoding around has left behind this one
    bool ended_ = false;   // with end-of-contents octets
};

} // namespace vyr::ber

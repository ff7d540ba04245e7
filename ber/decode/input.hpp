// The octets that the decoder reads, and the identifiers and lengths among them (X.690 8.1).
//
//     const Header header = input.header();
//     const auto octets = input.contents(header.length);      // a primitive value in one piece, or
//
//     Contents contents{input, header.length};                // what a constructed encoding holds
//     while (contents.next(header)) element(header);
//
// The window (coder/decode/input.hpp) ends with the innermost definite length. So no element reads beyond the one that holds
// it, and a length beyond it is refused before anything is read or allocated for it.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "coder/decode/input.hpp"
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

class Input : public vyr::Input
{
public:
    using vyr::Input::Input;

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

    // Everything from here on belongs to a PDU of this length. Its end is reported in another way than that of its parts.
    void beginPdu(std::int32_t length)
    {
        pduEndsAt_ = length < 0 ? unlimited : position() + static_cast<std::uint32_t>(length);
    }

    // An end-of-contents pair, read if it is what follows (X.690 8.1.5).
    bool endOfContents();

private:
    friend class Contents;

    static constexpr std::size_t longestHeader = 130;

    std::optional<std::uint32_t> countElements() const;
    [[gnu::cold]] Header longHeader();
    std::uint8_t headerOctet();
    std::uint16_t longTag(std::uint8_t identifier);
    std::int32_t longLength(std::uint8_t first);

    std::uint8_t longHeaderSize_ = 0;
    std::uint64_t longHeaderEnd_ = 0; // where the last header ended that was not read in place
    std::array<std::uint8_t, longestHeader> longHeader_;
};

// The contents of a constructed encoding. Nothing reads beyond their end while this object lives.
class Contents
{
public:
    // length: of the header. Raises row 102 when it is more than the encoding around has left.
    Contents(Input& input, std::int32_t length)
        : input_{input}, behind_{length < 0 ? indefinite : input.narrow(static_cast<std::size_t>(length))}
    {
    }
    ~Contents()
    {
        if (!input_.widenInBlock(behind_) && !isIndefinite()) input_.widen(behind_);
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

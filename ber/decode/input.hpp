// The octets that the decoder reads, and the identifiers and lengths among them (X.690 8.1).
//
//     const Header header = input.header();
//     const auto octets = input.contents(header.length());      a primitive value in one piece, or
//
//     const Contents contents{input, header};                   the elements of a constructed encoding
//     while (const Header inner = contents.next()) element(inner);
//
// The window (coder/decode/input.hpp) ends with the innermost definite length. So no element reads beyond the one that holds
// it, and a length beyond it is refused before anything is read or allocated for it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "coder/decode/input.hpp"
#include "core/base/access.hpp"

namespace vyr::ber::decoding {

using Octets = std::span<const std::uint8_t>;

// Decoded identifier and length octets, packed so that they travel in one register:
//
//     bit 56: constructed  |  55 to 24: length  |  23 to 16: octets that the header took  |  15 to 0: tag
class Header
{
public:
    Header() = default; // no element: tests false
    explicit operator bool() const { return bits_ != 0; }

    std::uint16_t tag() const { return static_cast<std::uint16_t>(bits_); } // class << 14 | number, as in the control table
    bool constructed() const { return (bits_ & constructedBit) != 0; }
    std::uint32_t length() const { return static_cast<std::uint32_t>(bits_ >> 24); }
    bool indefinite() const { return length() == indefiniteLength; } // never when primitive

    // At least 2^32 for a constructed encoding, so one comparison checks the form and the length.
    std::uint64_t primitiveLength() const { return bits_ >> 24; }

    // The tag of end-of-contents octets (X.690 8.1.5), where an element should stand. Input has reported it, so callers only
    // skip the element.
    bool isStrayEnd() const { return tag() == 0 && !constructed(); }

    Header withForm(bool isConstructed) const
    {
        return Header{(bits_ & ~constructedBit) | (isConstructed ? constructedBit : 0)};
    }
    Header withLength(std::uint32_t octets) const { return Header{(bits_ & ~lengthBits) | std::uint64_t{octets} << 24}; }

private:
    friend class Input;

    static constexpr std::uint32_t indefiniteLength = UINT32_MAX;
    static constexpr std::uint64_t lengthBits = std::uint64_t{UINT32_MAX} << 24;
    static constexpr std::uint64_t constructedBit = std::uint64_t{1} << 56;
    static constexpr std::uint8_t copied = 0xFF; // in place of the size: the octets are in Input's buffer

    explicit Header(std::uint64_t bits) : bits_{bits} {}
    static Header fromParts(std::uint64_t identifier, std::uint32_t length)
    {
        const Header header{identifier | std::uint64_t{length} << 24};
        if (!header) __builtin_unreachable(); // it has a size: spares the callers' test
        return header;
    }
    std::uint8_t size() const { return static_cast<std::uint8_t>(bits_ >> 16); }
    Header withSize(std::uint8_t size) const { return Header{(bits_ & ~std::uint64_t{0xFF0000}) | std::uint64_t{size} << 16}; }

    std::uint64_t bits_ = 0;
};

// The identifier octet with which a type is usually encoded, and the Header that it makes with a short length of 0.
struct Identifier
{
    Header header;
    std::uint16_t octet = 0x100; // none
};

class Input : public vyr::Input
{
public:
    using vyr::Input::Input;

    Header header()
    {
        const Header header = shortHeader();
        return header ? header : longHeader();
    }

    // Fast path: reads the next header if it has this identifier octet and a short length. Otherwise nothing is read.
    [[gnu::always_inline]] Header expect(const Identifier& identifier)
    {
        const std::uint8_t* const at = at_;
        if (end_ - at < 2 || at[0] != identifier.octet || at[1] >= 0x80) return {};
        const Header header = Header::fromParts(identifier.header.bits_, at[1]);
        at_ = at + 2;
        return header;
    }

    // Matches no octet for a type without a tag, or with a high tag number.
    static Identifier identifierOf(std::uint16_t tag, bool isConstructed)
    {
        if (tag == 0 || (tag & 0x3FFF) >= 0x1F) return {};
        const auto octet = static_cast<std::uint16_t>(tag >> 8 | (isConstructed ? 0x20 : 0) | (tag & 0x1F));
        return {Header{static_cast<std::uint64_t>(identifiers[octet])}, octet};
    }

    // The octets of the header read last. Valid until something else is read.
    Octets octetsOf(Header header) const
    {
        if (header.size() == Header::copied) return {copy_.data(), copySize_};
        return {at_ - header.size(), at_};
    }

    // These three refuse with Row::outputBufferTooSmall what can't fit the call's memory limit (RESTRAIN, the caller's area),
    // before it is copied into working memory.
    Octets contents(std::uint32_t length)
    {
        if (length > ahead()) [[unlikely]]
            checkMemoryLimit(0, length);
        return vyr::Input::contents(length);
    }
    void collect(Scratch& scratch, std::uint32_t length);
    void append(Scratch& scratch, Octets octets) const;

    // Reading beyond the end of the PDU has another row than reading beyond one of its elements.
    void beginPdu(Header header) { pduEndsAt_ = header.indefinite() ? unlimited : position() + header.length(); }

    // Reads end-of-contents octets if they are next (X.690 8.1.5).
    bool endOfContents();

    // How many elements the contents after a header have, told from their headers alone. unknownCount when their end is not in
    // the window, or is too far to look for.
    static constexpr std::uint64_t unknownCount = UINT64_MAX;
    std::uint64_t countElements(Header header) const;

private:
    friend class Contents;

    static constexpr std::size_t longestHeader = 130;

    // A Header of two octets and length 0 for each first octet. Negative for end-of-contents and for high tag numbers
    // (X.690 8.1.2.4).
    static constexpr std::array<std::int64_t, 256> identifiers = [] {
        std::array<std::int64_t, 256> all{};
        for (std::uint32_t octet = 0; octet < all.size(); ++octet) {
            const std::uint32_t number = octet & 0x1F;
            const std::int64_t form = octet & 0x20 ? Header::constructedBit : 0;
            all[octet] = octet == 0 || number == 0x1F ? -1 : form | 2 << 16 | (octet & 0xC0) << 8 | number;
        }
        return all;
    }();

    // Fast path: one identifier octet and one length octet, both in the window. Otherwise nothing is read.
    [[gnu::always_inline]] Header shortHeader()
    {
        const std::uint8_t* const at = at_;
        if (end_ - at < 2) return {};
        const std::int64_t identifier = identifiers[at[0]];
        if (identifier < 0) return {};
        std::uint32_t length = at[1];
        if (length >= 0x80) [[unlikely]] {
            if (length != 0x80 || !(at[0] & 0x20)) return {};
            length = Header::indefiniteLength;
        }
        at_ = at + 2;
        return Header::fromParts(static_cast<std::uint64_t>(identifier), length);
    }

    std::uint64_t countToEndOfContents() const;
    Header longHeader();
    [[gnu::cold]] Header headerByOctets();
    std::uint8_t headerOctet();
    std::uint16_t highTag();
    std::uint32_t anyLength();
    [[gnu::cold]] void checkMemoryLimit(std::uint64_t collected, std::uint32_t length);

    std::uint8_t copySize_;
    std::array<std::uint8_t, longestHeader> copy_;
};

// The contents of a constructed encoding. A definite length narrows the window until next or end has seen their end. A failure
// leaves it narrowed, for nothing is read after one.
class Contents
{
public:
    // Raises Row::inconsistentLengths for a length beyond that of the enclosing encoding.
    Contents(Input& input, Header header)
        : input_{input}, behind_{header.indefinite() ? indefinite : input.narrow(header.length())}
    {
    }

    // The header of the next element. Once there is none, the contents are closed and must not be asked again.
    Header next() const
    {
        return next([this] { return nextSlowPath(); });
    }

    // The same for callers that must prepare for messages: only slowPath can give one. It calls nextSlowPath.
    template <class SlowPath>
    [[gnu::always_inline]] Header next(SlowPath slowPath) const
    {
        if (const Header header = input_.shortHeader()) return header;
        return tryClose() ? Header{} : slowPath();
    }
    Header nextSlowPath() const { return isIndefinite() && input_.endOfContents() ? Header{} : input_.longHeader(); }

    // Closes contents that must have no further element: Row::inconsistentLengths or Row::eocExpected.
    void end() const
    {
        if (!tryClose()) [[unlikely]]
            endSlowPath(input_, isIndefinite());
    }

private:
    static constexpr std::uint64_t indefinite = UINT64_MAX;

    bool isIndefinite() const { return behind_ == indefinite; }

    [[gnu::always_inline]] bool tryClose() const
    {
        if (isIndefinite()) {
            if (input_.ahead() < 2 || load<std::uint16_t>(input_.at_) != 0) return false;
            input_.at_ += 2;
            return true;
        }
        if (input_.at_ != input_.end_ || input_.beyond_ != 0) return false;
        input_.widen(behind_);
        return true;
    }

    [[gnu::cold]] static void endSlowPath(Input& input, bool isIndefinite);

    Input& input_;
    const std::uint64_t behind_; // octets that the enclosing encoding has left behind this one
};

} // namespace vyr::ber::decoding

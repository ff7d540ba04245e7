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

#include "coder/decode/input.hpp"
#include "core/base/access.hpp"
#include "core/base/octets.hpp"
#include "core/primitives/integers.hpp"
#include "core/table/tag_lookup.hpp"

namespace vyr::ber::decode {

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

    std::uint64_t bits_ = 0;
};

// The identifier octet with which a type is usually encoded, and the Header that it makes with a short length of 0.
struct Identifier
{
    Header header;
    std::uint32_t octet = 0x100; // none
};

// Walks over elements without looking into them. Offsets count from the end, so a length that is too great overflows no
// pointer.
class Skimmer
{
public:
    explicit Skimmer(Octets octets) : end_{octets.data() + octets.size()}, at_{-static_cast<std::int64_t>(octets.size())} {}

    bool hasHeader() const { return at_ <= -2; }
    bool isAtEnd() const { return at_ == 0; }
    std::uint8_t identifier() const { return end_[at_]; }
    std::uint8_t firstLengthOctet() const { return end_[at_ + 1]; }
    void skipHeader() { at_ += 2; }

    // False for a high tag number, and for a length that is indefinite or takes more than four octets.
    bool skipElement()
    {
        if ((identifier() & 0x1F) == 0x1F) return false;
        std::int64_t length = firstLengthOctet();
        if (length >= 0x80) [[unlikely]] {
            const int octets = length & 0x7F;
            if (octets == 0 || octets > 4 || octets + 2 > -at_) return false;
            length = octets + static_cast<std::int64_t>(bigEndian({end_ + at_ + 2, static_cast<std::size_t>(octets)}));
        }
        at_ += 2 + length;
        return true;
    }

private:
    const std::uint8_t* end_;
    std::int64_t at_;
};

class Input : public vyr::Input
{
public:
    using vyr::Input::Input;

    static constexpr std::size_t longestHeader = 130;

    Header header()
    {
        const Header header = usualHeader();
        return header ? header : headerSlowPath();
    }

    // Fast path: reads the next header if it has this identifier octet and a short length. Otherwise nothing is read.
    [[gnu::always_inline]] Header expect(const Identifier& identifier)
    {
        const std::uint8_t* const at = at_;
        if (!hasTwoOctets()) return {};
        const std::uint32_t both = at[0] | at[1] << 8;
        if ((both & 0x80FF) != identifier.octet) return {};
        at_ = at + 2;
        return Header::fromParts(identifier.header.bits_, at[1]);
    }

    // Matches no octet for a type without a tag, or with a high tag number.
    static Identifier identifierOf(std::uint16_t tag, bool isConstructed)
    {
        if (tag == 0 || tagNumber(tag) >= 0x1F) return {};
        const auto octet = static_cast<std::uint8_t>(tag >> 8 | (isConstructed ? 0x20 : 0) | (tag & 0x1F));
        return {Header{static_cast<std::uint64_t>(identifiers[octet])}, octet};
    }

    // The octets of the header read last. Valid until something else is read.
    Octets octetsOf(Header header) const
    {
        if (header.size() == Header::copied) return {copy_.data(), copySize_};
        return {at_ - header.size(), at_};
    }

    // Reads the contents after a header and returns the whole element, if that lies in the window. Otherwise nothing is read.
    Octets wholeElement(Header header)
    {
        if (header.size() == Header::copied || !isInWindow(header)) return {};
        const std::uint8_t* const first = at_ - header.size();
        at_ += header.length();
        return {first, at_};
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
    [[gnu::always_inline]] std::uint64_t countElements(Header header) const
    {
        if (!isInWindow(header)) return header.indefinite() ? countToEndOfContents() : unknownCount;
        Skimmer elements{{at_, header.length()}};
        std::uint64_t count = 0;
        while (elements.hasHeader() && elements.skipElement()) ++count;
        return elements.isAtEnd() ? count : unknownCount;
    }

private:
    friend class Contents;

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

    bool hasTwoOctets() const { return reinterpret_cast<std::uintptr_t>(at_) + 2 <= reinterpret_cast<std::uintptr_t>(end_); }

    // False for an indefinite length too: no window after a header is that long.
    bool isInWindow(Header header) const { return header.length() <= ahead(); }

    // Fast path: a header in the window with a low tag number and a length of up to three octets, which can't be wrong.
    // Otherwise nothing is read.
    [[gnu::always_inline]] Header usualHeader()
    {
        const std::uint8_t* const at = at_;
        if (!hasTwoOctets()) return {};
        const std::int64_t identifier = identifiers[at[0]];
        if (identifier < 0) return {};
        std::uint32_t length = at[1], more = 0;
        if (length >= 0x80) [[unlikely]] {
            more = length - 0x80;
            if (more == 0 ? !(at[0] & 0x20) : more > 3 || 2 + more > ahead()) return {};
            length = more == 0 ? Header::indefiniteLength : at[2];
            if (more > 1) length = length << 8 | at[3];
            if (more > 2) length = length << 8 | at[4];
        }
        at_ = at + 2 + more;
        return Header::fromParts(static_cast<std::uint64_t>(identifier) + (more << 16), length);
    }

    std::uint64_t countToEndOfContents() const;
    Header headerSlowPath();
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
        : input_{input}, behind_{input.isInWindow(header) || !header.indefinite() ? input.narrow(header.length()) : indefinite}
    {
    }

    // The header of the next element. Once there is none, the contents are closed and must not be asked again.
    Header next() const
    {
        return next([this] { return nextSlowPath(input_, isIndefinite()); });
    }

    // The same for callers that must prepare for messages: only slowPath can give one. It calls nextSlowPath.
    template <class SlowPath>
    [[gnu::always_inline]] Header next(SlowPath slowPath) const
    {
        if (const Header header = input_.usualHeader()) return header;
        return tryClose() ? Header{} : slowPath();
    }
    static Header nextSlowPath(Input& input, bool isIndefinite)
    {
        return isIndefinite && input.endOfContents() ? Header{} : input.headerSlowPath();
    }
    bool isIndefinite() const { return behind_ == indefinite; }

    // Closes contents that must have no further element: Row::inconsistentLengths or Row::eocExpected.
    void end() const
    {
        if (!tryClose()) [[unlikely]]
            endSlowPath(input_, isIndefinite());
    }

private:
    static constexpr std::uint64_t indefinite = UINT64_MAX;

    [[gnu::always_inline]] bool tryClose() const
    {
        if (input_.at_ == input_.end_ && input_.widenInBlock(behind_)) return true; // never when indefinite
        if (isIndefinite()) {
            if (!input_.hasTwoOctets() || load<std::uint16_t>(input_.at_) != 0) return false;
            input_.at_ += 2;
            return true;
        }
        if (input_.at_ != input_.end_ || input_.beyond_ != 0) return false;
        input_.setLeft(behind_);
        return true;
    }

    [[gnu::cold]] static void endSlowPath(Input& input, bool isIndefinite);

    Input& input_;
    std::uint64_t behind_; // octets that the enclosing encoding has left behind this one
};

} // namespace vyr::ber::decode

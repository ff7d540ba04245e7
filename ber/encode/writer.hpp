// The encoder's output, with identifiers and lengths.
//
// A length stands in front of what it measures. Encodings with definite lengths are therefore written backward: contents first,
// then their length, then the identifier, into blocks that fill from the end. Indefinite lengths are written forward. Either
// way octets that are put at once keep their order:
//
//     Writer<Order::backward> out{world, call.blocks};
//     out.put(contents);
//     out.putHeader(tag, isConstructed, contents.size());
//     out.finish();
//
// Most values are short. One look at the room is enough for such a value; then it is written where it belongs:
//
//     if (!out.takesShort(tag, length)) ...
//     std::uint8_t* const place = out.take(2 + length);
#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "coder/encode/output.hpp"

namespace vyr::ber {

using Octets = std::span<const std::uint8_t>;

// A tag as the control table holds it: class << 14 | number.
inline constexpr std::uint16_t tagNumber = 0x3FFF;

template <Order order>
class Writer : public BasicOutput<order>
{
public:
    using BasicOutput<order>::BasicOutput;
    using BasicOutput<order>::take;

    // Whoever fills a place may touch as many octets on its free side.
    static constexpr std::size_t margin = 8;

    // Whether identifier and length take an octet each, and there is room for them, the contents and a margin.
    bool takesShort(std::uint16_t tag, std::uint64_t length) const
    {
        return length < 128 && numberFirst(tag) < 31 << 2 && this->hasReserve();
    }

    // For what is not short: never inlined.
    void put(std::uint8_t octet) { put({&octet, 1}); }
    void put(Octets octets) { this->putAcrossBlocks(octets); }

    // Identifier and length (X.690 8.1.2, 8.1.3).
    [[gnu::always_inline]] void putHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length)
    {
        if (!takesShort(tag, length)) return putLongHeader(tag, isConstructed, length);
        putShortHeader(take(2), tag, isConstructed, length);
    }
    static void putShortHeader(std::uint8_t* place, std::uint16_t tag, bool isConstructed, std::uint64_t length)
    {
        // With a number below 31 this is one octet, which only has to be turned.
        const std::uint8_t identifier = std::rotr(static_cast<std::uint8_t>(numberFirst(tag)), 2);
        place[0] = identifier | (isConstructed ? 0x20 : 0);
        place[1] = static_cast<std::uint8_t>(length);
    }
    void putIdentifier(std::uint16_t tag, bool isConstructed);

    // X.690 8.1.3.6: a constructed value of indefinite length, and its end-of-contents octets.
    void putOpenHeader(std::uint16_t tag)
    {
        constexpr std::uint8_t indefinite = 0x80;
        if (!takesShort(tag, 0)) return putLongOpenHeader(tag);
        putShortHeader(take(2), tag, true, indefinite);
    }
    void putEnd()
    {
        if (!takesShort(0, 0)) return putHeader(0, false, 0);
        putShortHeader(take(2), 0, false, 0);
    }

private:
    // number << 2 | class
    static std::uint16_t numberFirst(std::uint16_t tag) { return std::rotl(tag, 2); }

    [[gnu::noinline]] void putLongOpenHeader(std::uint16_t tag);
    [[gnu::noinline]] void putLongHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length);
};

extern template class Writer<Order::forward>;
extern template class Writer<Order::backward>;

} // namespace vyr::ber

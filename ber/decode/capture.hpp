// Elements of which the encoding is kept, or nothing at all.
#pragma once

#include <array>
#include <cstdint>

#include "ber/decode/decoder.hpp"

namespace vyr::ber {

inline constexpr std::array<std::uint8_t, 2> endOfContents{};

// Reads what follows a header up to the end of the element, and gives it to
//     sink.octets(span)        headers and end-of-contents octets
//     sink.contents(length)    contents that lie ahead in the input, to be read there
// What lies in definite lengths is not looked at. Nesting costs no stack.
template <class Sink>
void passContents(Input& input, Header header, Sink&& sink)
{
    if (!header.indefinite()) return sink.contents(static_cast<std::uint32_t>(header.length()));
    for (std::uint64_t open = 1; open != 0;) {
        if (input.endOfContents()) {
            sink.octets(endOfContents);
            --open;
            continue;
        }
        const Header inner = input.header();
        sink.octets(input.headerOctets());
        if (inner.indefinite()) {
            ++open;
        } else {
            sink.contents(static_cast<std::uint32_t>(inner.length()));
        }
    }
}

// An encoding in a block of the value.
struct Encoding
{
    void* handle = nullptr; // none when there are no octets
    std::uint32_t length = 0;
};

// Keeps an element whose header has just been read. head: octets to begin with in place of that header.
Encoding keepElement(Decoder& decoder, Header header, std::span<const std::uint8_t> head);

inline Encoding keepElement(Decoder& decoder, Header header)
{
    return keepElement(decoder, header, decoder.input.headerOctets());
}

// The same in an object of the memory manager, which may leave the octets where they are.
Encoding keepInObject(Decoder& decoder, Header header, std::span<const std::uint8_t> head);

} // namespace vyr::ber

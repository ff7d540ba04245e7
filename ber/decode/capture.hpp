// Elements that are not decoded: they are skipped, or their encoding is kept in the value.
#pragma once

#include <array>
#include <cstdint>

#include "ber/decode/decoder.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber::decode {

inline constexpr std::array<std::uint8_t, 2> endOfContents{};

// Reads what follows a header up to the end of the element, and gives it to
//     sink.octets(span)        headers and end-of-contents octets
//     sink.contents(length)    contents that lie ahead in the input, to be read there
// Contents of definite length are not parsed, and nesting costs no stack.
template <class Sink>
void passContents(Input& input, Header header, Sink&& sink)
{
    if (!header.indefinite()) return sink.contents(header.length());
    for (std::uint64_t open = 1; open != 0;) {
        if (input.endOfContents()) {
            sink.octets(endOfContents);
            --open;
            continue;
        }
        const Header inner = input.header();
        sink.octets(input.octetsOf(inner));
        if (inner.indefinite()) {
            ++open;
        } else {
            sink.contents(inner.length());
        }
    }
}

// An encoding in a block of the value.
struct Encoding
{
    void* handle = nullptr; // none when there are no octets
    std::uint32_t length = 0;
};

// value: a length and a pointer.
inline void storeEncoding(Decoder& decoder, const TypePlan& type, std::uint8_t* value, const Encoding& encoding)
{
    storeUnsigned(decoder.world, value, type.lengthWidth, encoding.length, Row::sizeTooLong);
    store<void*>(value + type.dataOffset, encoding.handle);
}

// Keeps an element whose header has just been read. head: octets to begin with in place of that header.
Encoding keepElement(Decoder& decoder, Header header, Octets head);

inline Encoding keepElement(Decoder& decoder, Header header)
{
    const Octets octets = decoder.input.wholeElement(header);
    if (octets.empty()) return keepElement(decoder, header, decoder.input.octetsOf(header));
    return {decoder.copyOf(octets), static_cast<std::uint32_t>(octets.size())};
}

// The same in an object of the memory manager, which may leave the octets where they are.
Encoding keepInObject(Decoder& decoder, Header header, Octets head);

} // namespace vyr::ber::decode

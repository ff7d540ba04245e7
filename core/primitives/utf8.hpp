// Characters in UTF-8: measuring, reading, writing.
//
//     while (!text.empty()) {
//         const auto character = takeUtf8(text);      // moves text on
//         if (!character) raise(world, Row::badUtf8);
//         ...
//     }
//
// Sequences have up to six octets, for characters of up to 31 bits. Overlong forms and surrogates pass: older encoders write
// them, and a text that is only handed on should come out as it went in.
#pragma once

#include <bit>
#include <cstdint>
#include <optional>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/base/octets.hpp"

namespace vyr {

inline constexpr int longestUtf8 = 6;

// Octets of the sequence that starts with this octet; 0: none does.
constexpr int utf8Length(std::uint8_t first)
{
    const int ones = std::countl_one(first);
    return ones == 0 ? 1 : ones == 1 || ones > longestUtf8 ? 0 : ones;
}

// Octets that a character takes; 0 when it has more than 31 bits.
constexpr int utf8Size(std::uint32_t character)
{
    // Two octets carry 11 bits, every further one five more.
    const int bits = std::bit_width(character);
    return bits <= 7 ? 1 : bits <= 11 ? 2 : bits <= 31 ? (bits + 3) / 5 : 0;
}

// Consumes the first character. Returns nullopt and consumes nothing when the text is empty, malformed there, or ends within
// the character; utf8Length tells the last case from the others.
std::optional<std::uint32_t> takeLongUtf8(Octets& text);
inline std::optional<std::uint32_t> takeUtf8(Octets& text)
{
    if (text.empty() || text[0] >= 0x80) return takeLongUtf8(text);
    const std::uint32_t character = text[0];
    text = text.subspan(1);
    return character;
}

// Writes a character and returns utf8Size, which is the room it needs.
int putUtf8(std::uint32_t character, std::uint8_t* out);

// The number of characters of a well-formed text.
std::optional<std::size_t> countUtf8(Octets text);

// Whether a text has no character above 127: the fast path before any UTF-8 decoding.
inline bool isAscii(Octets text)
{
    constexpr std::uint64_t highBits = 0x8080808080808080;
    if (text.size() < 8) {
        std::uint8_t seen = 0;
        for (const std::uint8_t octet : text) seen |= octet;
        return seen < 0x80;
    }
    for (std::size_t i = 0; i + 8 < text.size(); i += 8)
        if (load<std::uint64_t>(&text[i]) & highBits) return false;
    return (load<std::uint64_t>(text.data() + text.size() - 8) & highBits) == 0;
}

inline bool isUtf8Text(Octets text)
{
    if (isAscii(text)) [[likely]]
        return true;
    return countUtf8(text).has_value();
}

// Stores a character in a place of 1, 2 or 4 octets. One that does not fit ends the call.
inline void storeCharacter(VyrGlobal& world, void* place, int width, std::uint32_t character)
{
    if (width == 4) return store<std::uint32_t>(place, character);
    if (width != 1 && width != 2) raise(world, Row::unknownSize, width);
    if (character >> (8 * width) != 0) raise(world, Row::characterTooLong, character);
    if (width == 2) return store<std::uint16_t>(place, static_cast<std::uint16_t>(character));
    store<std::uint8_t>(place, static_cast<std::uint8_t>(character));
}

} // namespace vyr

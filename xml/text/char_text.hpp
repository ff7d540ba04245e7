// Character strings as XML text.
//
//     writeCharacters(out, text, holdsUtf8(type), style);      a&lt;b<bel/>&#xE9;
//
// A character that XML cannot carry, and malformed UTF-8, end the call.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "core/table/string_types.hpp"
#include "xml/text/writer.hpp"

namespace vyr {

// "<", ">" and "&" are always escaped.
struct CharacterStyle
{
    bool referencesOctets = false;    // octets from 0x80 on that are not UTF-8: &#xE9; in place of the character's UTF-8
    bool referencesWide = false;      // the same for 2- and 4-octet characters from 0x7F on
    bool referencesCr = true;         // &#xD;: XML parsers turn a CR itself into LF
    bool escapesQuote = false;        // &quot;
    bool isAttribute = false;         // TAB and LF as references too, and no control characters
    bool refusesControls = false;     // Row::xmlBadStringCharacter in place of <bel/>
    bool leavesNamespace = false;     // <bel xmlns=""/>, unless there is a prefix
    std::string_view controlPrefix{}; // <prefix:bel/>
};

// True when no style changes any of the octets. Looks at sixteen at a time; a shorter text is read twice, overlapping.
inline bool isPlainText(Octets text)
{
    using Octets = signed char __attribute__((vector_size(16))); // signed, so that those above 0x7F are below a blank too
    using Words = std::uint64_t __attribute__((vector_size(16)));
    using HalfWords = std::uint32_t __attribute__((vector_size(16)));
    const auto special = [](auto sixteen) {
        const auto octets = std::bit_cast<Octets>(sixteen);
        return std::bit_cast<Words>((octets < ' ') | ((octets | 2) == '>') | ((octets | 4) == '&')); // also "<" and the quote
    };
    const std::uint8_t* const at = text.data();
    const std::size_t size = text.size();
    Words seen{};
    if (size >= 16) {
        seen = special(load<Octets>(at + size - 16));
        for (std::size_t i = 0; i + 16 < size; i += 16) seen |= special(load<Octets>(at + i));
    } else if (size >= 8) {
        seen = special(Words{load<std::uint64_t>(at), load<std::uint64_t>(at + size - 8)});
    } else if (size != 0) {
        const std::uint32_t few = at[0] * 0x01010000U | at[size / 2] << 8 | at[size - 1];
        const std::uint32_t first = size >= 4 ? load<std::uint32_t>(at) : few;
        const std::uint32_t last = size >= 4 ? load<std::uint32_t>(at + size - 4) : few;
        seen = special(HalfWords{first, last, first, last});
    }
    return (seen[0] | seen[1]) == 0;
}

// For any text; writeCharacters is the same, but quicker for plain text.
void writeEscaped(XmlWriter& out, Octets text, bool isUtf8, const CharacterStyle& style);

// One octet a character, or UTF-8.
inline void writeCharacters(XmlWriter& out, Octets text, bool isUtf8, const CharacterStyle& style)
{
    if (isPlainText(text)) [[likely]]
        return out.put(text);
    writeEscaped(out, text, isUtf8, style);
}

// Characters of 2 or 4 octets in the machine's order.
void writeWideCharacters(XmlWriter& out, const std::uint8_t* characters, std::size_t count, int width,
                         const CharacterStyle& style);

// BASE64 of the UTF-8 of a string, on one line. Any character of up to 31 bits is allowed, except surrogates, FFFE and FFFF.
void writeCharactersAsBase64(XmlWriter& out, Octets text, bool isUtf8);
void writeWideCharactersAsBase64(XmlWriter& out, const std::uint8_t* characters, std::size_t count, int width);

// The value of a fixed array of characters: what stands before the NULs and blanks at its end.
inline Octets withoutPadding(Octets array)
{
    while (!array.empty() && (array.back() == 0 || array.back() == ' ')) array = array.first(array.size() - 1);
    return array;
}

} // namespace vyr

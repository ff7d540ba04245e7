// Character strings as XML text.
//
//     writeCharacters(out, text, holdsUtf8(type), style);      a&lt;b<bel/>&#xE9;
//
// A character that XML cannot carry, and malformed UTF-8, end the call.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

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
    bool refusesControls = false;     // row 173 in place of <bel/>
    bool leavesNamespace = false;     // <bel xmlns=""/>, unless there is a prefix
    std::string_view controlPrefix{}; // <prefix:bel/>
};

// Whether the octets of a character string type are UTF-8: UTF8String, OID-IRI and RELATIVE-OID-IRI.
constexpr bool holdsUtf8(const VyrTypeEntry& type) { return type.subKind == 12 || type.subKind == 35 || type.subKind == 36; }

// True when no style changes any of the octets. Looks at eight at a time.
inline bool isPlainText(std::span<const std::uint8_t> text)
{
    constexpr std::uint64_t each = 0x0101010101010101;
    // Sets the top bit of an octet that is above 0x7F, below 0x20, one of "<>", or one of "&" and the quote.
    const auto marks = [](std::uint64_t word) {
        return word | (word - 0x20 * each) | (((word | 2 * each) ^ '>' * each) - each) |
               (((word | 4 * each) ^ '&' * each) - each);
    };
    const std::uint8_t* const at = text.data();
    const std::size_t size = text.size();
    std::uint64_t seen = 0;
    if (size >= 8) {
        seen = marks(load<std::uint64_t>(at + size - 8));
        for (std::size_t i = 0; i + 8 < size; i += 8) seen |= marks(load<std::uint64_t>(at + i));
    } else if (size >= 4) {
        seen = marks(std::uint64_t{load<std::uint32_t>(at)} << 32 | load<std::uint32_t>(at + size - 4));
    } else if (size != 0) {
        seen = marks('a' * each << 24 | at[0] << 16 | at[size / 2] << 8 | at[size - 1]);
    }
    return (seen & 0x80 * each) == 0;
}

// For any text; writeCharacters is the same, but quicker for plain text.
void writeEscaped(XmlWriter& out, std::span<const std::uint8_t> text, bool isUtf8, const CharacterStyle& style);

// One octet a character, or UTF-8.
inline void writeCharacters(XmlWriter& out, std::span<const std::uint8_t> text, bool isUtf8, const CharacterStyle& style)
{
    if (isPlainText(text)) [[likely]]
        return out.put(text);
    writeEscaped(out, text, isUtf8, style);
}

// Characters of 2 or 4 octets in the machine's order.
void writeWideCharacters(XmlWriter& out, const std::uint8_t* characters, std::size_t count, int width,
                         const CharacterStyle& style);

// BASE64 of the UTF-8 of a string, on one line. Any character of up to 31 bits will do, but for surrogates, FFFE and FFFF.
void writeCharactersAsBase64(XmlWriter& out, std::span<const std::uint8_t> text, bool isUtf8);
void writeWideCharactersAsBase64(XmlWriter& out, const std::uint8_t* characters, std::size_t count, int width);

// The value of a fixed array of characters: what stands before the NULs and blanks at its end.
inline std::span<const std::uint8_t> withoutPadding(std::span<const std::uint8_t> array)
{
    while (!array.empty() && (array.back() == 0 || array.back() == ' ')) array = array.first(array.size() - 1);
    return array;
}

} // namespace vyr

#include "xml/text/char_text.hpp"

#include <array>

#include "core/primitives/utf8.hpp"
#include "xml/text/control_names.hpp"
#include "xml/text/octet_text.hpp"

namespace vyr {
namespace {

constexpr std::uint32_t lastXmlCharacter = 0x10FFFF;
constexpr std::uint32_t lastUtf8Character = 0x7FFFFFFF;

constexpr std::array<bool, 256> plainOctets = [] {
    std::array<bool, 256> table{};
    for (int octet = ' '; octet < 0x80; ++octet) table[octet] = octet != '<' && octet != '>' && octet != '&' && octet != '"';
    return table;
}();

void checkCharacter(VyrGlobal& world, std::uint32_t character, std::uint32_t last)
{
    const bool isSurrogate = character >= 0xD800 && character <= 0xDFFF;
    if (isSurrogate || character == 0xFFFE || character == 0xFFFF || character > last)
        raise(world, Row::xmlBadStringCharacter, character);
}

// Returns the length of the UTF-8 sequence at the front of a text, whose first octet is above 0x7F.
std::size_t checkSequence(VyrGlobal& world, Octets text, std::uint32_t last)
{
    const int length = utf8Length(text[0]);
    if (length == 0 || static_cast<std::size_t>(length) > text.size()) raise(world, Row::xmlBadStringCharacter, text[0]);
    const auto character = takeLongUtf8(text);
    if (!character || utf8Size(*character) != length) raise(world, Row::badUtf8);
    checkCharacter(world, *character, last);
    return static_cast<std::size_t>(length);
}

template <class Sink>
void putAsUtf8(Sink& sink, std::uint32_t character)
{
    std::uint8_t octets[longestUtf8];
    sink.putFew({octets, static_cast<std::size_t>(putUtf8(character, octets))});
}

// Two digits for each significant octet.
void writeReference(XmlWriter& out, std::uint32_t character)
{
    const std::uint8_t octets[] = {static_cast<std::uint8_t>(character >> 16), static_cast<std::uint8_t>(character >> 8),
                                   static_cast<std::uint8_t>(character)};
    out.put("&#x");
    writeHex(out, std::span{octets}.last(character > 0xFFFF ? 3 : character > 0xFF ? 2 : 1));
    out.put(';');
}

void writeControl(XmlWriter& out, std::uint8_t character, const CharacterStyle& style)
{
    if (style.isAttribute || style.refusesControls) raise(out.world(), Row::xmlBadStringCharacter, character);
    const bool hasPrefix = !style.controlPrefix.empty();
    out.putBetween("<", style.controlPrefix, hasPrefix ? ":" : "");
    out.put(controlName(character));
    out.put(style.leavesNamespace && !hasPrefix ? R"( xmlns=""/>)" : "/>");
}

void writeAscii(XmlWriter& out, std::uint8_t character, const CharacterStyle& style)
{
    switch (character) {
        case '<': return out.put("&lt;");
        case '>': return out.put("&gt;");
        case '&': return out.put("&amp;");
        case '"': return out.put(style.escapesQuote ? "&quot;" : "\"");
        case '\t': return out.put(style.isAttribute ? "&#x9;" : "\t");
        case '\n': return out.put(style.isAttribute ? "&#xA;" : "\n");
        case '\r': return out.put(style.isAttribute || style.referencesCr ? "&#xD;" : "\r");
        default: return character < ' ' ? writeControl(out, character, style) : out.put(character);
    }
}

std::uint32_t wideAt(const std::uint8_t* characters, std::size_t index, int width)
{
    return static_cast<std::uint32_t>(loadUnsigned(characters + index * static_cast<std::size_t>(width), width));
}

} // namespace

void writeEscaped(XmlWriter& out, Octets text, bool isUtf8, const CharacterStyle& style)
{
    std::size_t runStart = 0;
    for (std::size_t i = 0; i < text.size();) {
        const std::uint8_t octet = text[i];
        if (plainOctets[octet]) {
            ++i;
            continue;
        }
        if (octet >= 0x80 && isUtf8) {
            i += checkSequence(out.world(), text.subspan(i), lastXmlCharacter);
            continue;
        }
        out.put(text.subspan(runStart, i - runStart));
        runStart = ++i;
        if (octet < 0x80)
            writeAscii(out, octet, style);
        else if (style.referencesOctets)
            writeReference(out, octet);
        else
            putAsUtf8(out, octet);
    }
    out.put(text.subspan(runStart));
}

void writeWideCharacters(XmlWriter& out, const std::uint8_t* characters, std::size_t count, int width,
                         const CharacterStyle& style)
{
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint32_t character = wideAt(characters, i, width);
        if (character < 0x7F) {
            writeAscii(out, static_cast<std::uint8_t>(character), style);
            continue;
        }
        checkCharacter(out.world(), character, lastXmlCharacter);
        if (style.referencesWide)
            writeReference(out, character);
        else
            putAsUtf8(out, character);
    }
}

void writeCharactersAsBase64(XmlWriter& out, Octets text, bool isUtf8)
{
    if (isUtf8) {
        for (std::size_t i = 0; i < text.size();)
            i += text[i] < 0x80 ? 1 : checkSequence(out.world(), text.subspan(i), lastUtf8Character);
        return writeBase64(out, text);
    }
    Base64Stream stream{out};
    for (const std::uint8_t octet : text) putAsUtf8(stream, octet);
    stream.finish();
}

void writeWideCharactersAsBase64(XmlWriter& out, const std::uint8_t* characters, std::size_t count, int width)
{
    Base64Stream stream{out};
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint32_t character = wideAt(characters, i, width);
        checkCharacter(out.world(), character, lastUtf8Character);
        putAsUtf8(stream, character);
    }
    stream.finish();
}

} // namespace vyr

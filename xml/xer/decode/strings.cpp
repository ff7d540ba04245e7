// Character strings, and the times and identifiers that are held as such. White space belongs to the value as it stands.
#include <algorithm>

#include "coder/decode/placed_string.hpp"
#include "core/primitives/utf8.hpp"
#include "values/oid/iri.hpp"
#include "values/time/clock_time.hpp"
#include "values/time/iso_time.hpp"
#include "xml/text/control_names.hpp"
#include "xml/text/writer.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

// Octets that are a character by themselves.
constexpr auto plainOctets = [](auto octets) {
    // The octets must be compared as signed numbers: 0xC3 is then -61, less than a space, so a
    // UTF-8 sequence ends the run. The bitwise operators evaluate every comparison and need no
    // branches.
    return ((octets >= ' ') & (octets != '<') & (octets != '&')) | (octets == '\n') | (octets == '\t') | (octets == '\r');
};

[[gnu::always_inline]] inline Octets takePlainRun(Reader& input) { return input.takeLongRun(plainOctets); }

std::size_t widthOf(const Type& type) { return static_cast<std::size_t>(octetsOf(type.unit, 1)); }

// The character whose first octet is the current token. Overlong forms are refused: they could hide markup from a filter.
std::uint32_t readUtf8(Reader& input)
{
    const int length = utf8Length(input.character);
    if (length == 0) input.fail(Row::badUtf8);
    // The shift binds tighter than the mask. For a length of 2 the mask is 0x1F, so 0xC3 gives 3,
    // and a following 0xA9 makes it 3 * 64 + 0x29 = 0xE9.
    std::uint32_t character = input.character & 0x7Fu >> length;
    for (int left = length - 1; left != 0; --left) {
        const std::uint8_t next = input.octet();
        if ((next & 0xC0) != 0x80) input.fail(Row::badUtf8);
        character = character << 6 | (next & 0x3Fu);
    }
    // The octets E0 80 AF would give 0x2F, which needs 1 octet and not 3, so they fail here.
    if (utf8Size(character) != length) input.fail(Row::badUtf8);
    return character;
}

// Nothing at a tag that stands for no character.
std::optional<std::uint32_t> readCharacter(Reader& input, const Type& type)
{
    if (input.next(Gap::inString) != Token::text)
        return input.token == Token::empty ? controlCharacter(input.name) : std::nullopt;
    if (plainOctets(static_cast<signed char>(input.character))) return input.character;
    // Tab, line feed and carriage return have already been returned as plain, so this refuses the
    // other control characters.
    if (input.character < ' ') input.fail(Row::xmlBadStringCharacter, input.character);

    const bool isReference = input.character == '&';
    const std::uint32_t character = isReference ? input.readReference() : readUtf8(input);
    const std::size_t width = widthOf(type);
    // Width 4 is tested before the shift, because shifting a 32-bit number by 32 is undefined.
    // With width 2, 0x20AC fits, but 0x1F600 leaves 1 after the shift and is refused.
    if (type.holdsUtf8 || width == 4 || character >> 8 * width == 0) return character;
    if (width == 1 && !isReference) input.fail(Row::badUtf8);
    input.fail(Row::xmlBadStringCharacter, character);
}

// The content from a run of plain characters on, in the form in which the type holds it.
[[gnu::noinline]] Octets gather(Decoder& decoder, const Type& type, Octets run)
{
    Scratch& text = decoder.text;
    const std::size_t width = widthOf(type);
    const auto add = [&](std::uint32_t character) {
        if (type.holdsUtf8)
            putUtf8(character, text.extend(static_cast<std::size_t>(utf8Size(character))));
        else
            storeInteger(text.extend(width), static_cast<int>(width), character);
    };
    text.clear();
    for (;; run = takePlainRun(decoder.input)) {
        // Plain octets are ASCII and so the same in UTF-8, which lets a whole run be appended.
        // Wider units need each octet stored as a character of its own.
        if (width == 1)
            text.append(run);
        else
            std::ranges::for_each(run, add);
        const std::optional<std::uint32_t> character = readCharacter(decoder.input, type);
        if (!character) return text.octets();
        add(*character);
    }
}

// An extensible type keeps the characters that fit.
[[gnu::cold]] Octets cut(Decoder& decoder, const Type& type, Octets text, std::size_t limit)
{
    const std::size_t width = widthOf(type);
    // The count in the message is in characters, even where the limit itself counts octets of
    // UTF-8.
    if (!type.isExtensible) decoder.input.fail(Row::sizeOfString, type.holdsUtf8 ? *countUtf8(text) : text.size() / width);
    while (type.holdsUtf8 && (text[limit] & 0xC0) == 0x80) --limit;
    // A UTF-8 character is not split. With a limit of 4 and a character in octets 3 to 5, the
    // limit has moved back to 3 and the whole character is dropped. The caller must make sure that
    // the text is longer than the limit, since the octet at that index is read.
    return text.first(limit * width);
}

[[gnu::cold]] void trace(Decoder& decoder, const Type& type, Octets text)
{
    TraceText& shown = decoder.trace->text;
    const std::size_t width = widthOf(type);
    decoder.trace->leaf(type, text.size() / width,
                        width != 1                  ? shown.characters(text.data(), text.size() / width, width)
                        : isUtf8String(*type.entry) ? shown.hex(text)
                                                    : shown.quoted(asText(text)));
}

// The types whose text has a syntax of its own.
[[gnu::noinline]] void checkSyntax(Decoder& decoder, const Type& type, Octets text)
{
    VyrGlobal& world = decoder.world;
    const std::uint32_t tagNumber = type.entry->subKind;
    // With NOCONSTRAIN even the CXER form of a time is left unchecked here, unlike in
    // readClockTime.
    if (decoder.has(NOCONSTRAIN) || type.unit != Unit::octet) return;
    if (holdsClockTime(*type.entry)) {
        const TimeType which = timeType(tagNumber);
        if (type.form == Form::text || type.form == Form::varying) checkTimeText(world, asText(text), which);
        // This applies to a fixed array too, although the syntax check above leaves that form out.
        if (decoder.input.isCanonical) checkCanonicalForm(decoder, {asText(text), which});
    } else if (type.form == Form::fixed) {
        return;
    } else if (type.family == Family::timeText) {
        if (decoder.input.isCanonical) checkCanonicalTime(world, asText(text));
    } else if (holdsIri(*type.entry)) {
        checkIri(world, asText(text), iriForm(tagNumber));
    }
}

} // namespace

void readCharacters(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    Reader& input = decoder.input;
    Octets text;
    std::uint64_t units = 0;
    bool isPlain = true;
    // For an empty element nothing is read: the text stays empty, with 0 units, and still goes
    // through the steps below.
    if (input.token == Token::start) {
        text = takePlainRun(input);
        units = text.size();
        // The quick path: one plain run up to the end tag is used where it lies in the input.
        // Wider units, references, control characters and UTF-8 go through gather, which builds
        // the text in decoder.text.
        isPlain = type.unit == Unit::octet && input.takeEnd();
        if (!isPlain) {
            text = gather(decoder, type, text);
            units = text.size() / widthOf(type);
        }
        // White space around a time is dropped under XER only. CXER keeps it, so that the later
        // checks see the text as it was sent.
        if (type.family == Family::timeText && !input.isCanonical) {
            text = asOctets(trimmed(asText(text)));
            units = text.size();
        }
        // A text of blanks in a fixed array is written without them.
        if (units == 0 && (type.form != Form::fixed || type.capacity == 0)) input.refuseIfCanonical(Canonical::emptyElement);
    }
    if (const std::uint64_t limit = decoder.limitOf(type, place); units > limit) [[unlikely]] {
        text = cut(decoder, type, text, static_cast<std::size_t>(limit));
        units = text.size() / widthOf(type);
    }
    // A plain run cannot contain a zero octet, so only gathered text has to be searched.
    if (!isPlain && type.form == Form::text && std::ranges::find(text, 0) != text.end()) input.fail(Row::embeddedNul);

    if (decoder.trace) [[unlikely]]
        trace(decoder, type, text);
    placeString(decoder, type, place, units, [text](std::uint8_t* data) { copyShort(data, text.data(), text.size()); });
    // The check comes after the value is placed, and sees the text as cut to the limit. A syntax
    // error is therefore raised with the value already written.
    if (type.hasSyntax) checkSyntax(decoder, type, text);
}

} // namespace vyr::xer::decode

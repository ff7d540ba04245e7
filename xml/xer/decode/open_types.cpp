// Values that hold another value or its encoding: ANY, open types, deferred values and CONTAINING.
//
//     <data><INTEGER>5</INTEGER></data>      the contents as an element, which is decoded or kept as text
//     <data>020105</data>                    or the octets of any encoding (X.681 14.6); not under CXER
//
// A deferred value stands there as if it were not deferred, and is kept as a document of its own PDU.
#include "coder/contents_type.hpp"
#include "coder/decode/containing.hpp"
#include "coder/decode/open_type_target.hpp"
#include "core/call/frame.hpp"
#include "xml/stored_binary.hpp"
#include "xml/text/contents_frame.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/xer/decode/whole_elements.hpp"

namespace vyr::xer::decode {
namespace {

// Reads the current element as a value of this PDU. Its alternative name is accepted while
// VYR_STATE_STORED_ENCODING is set, which readContainedElement does for its contents.
void* readContents(Decoder& decoder, int pdu, const Type& type)
{
    const ContentsFrame contents{decoder.world, pdu, *type.entry};
    return decoder.readPdu(type, (decoder.world.block->state & VYR_STATE_STORED_ENCODING) != 0);
}

const Type& typeOfPdu(Decoder& decoder, int pdu)
{
    // The number comes from type information or constraints, not from the element's name, so a
    // number without a type ends the decode here.
    const VyrTypeEntry* const entry = findContentsPdu(decoder.world, *decoder.world.walkTable, pdu);
    if (!entry) decoder.input.fail(Row::badPduNumber, pdu);
    return decoder.typeOf(*entry);
}

// ---- ANY and open types ----

struct Encoding
{
    void* handle = nullptr;
    std::uint32_t length = 0;
};

// A last digit by itself is the upper half of an octet.
Encoding readHexEncoding(Decoder& decoder, const Type& type)
{
    // Expects the first character of the text to be current already.
    Reader& input = decoder.input;
    if (hexValue(input.character) == noDigit) decoder.refuseValue(type);
    input.refuseIfCanonical(Canonical::openTypeHex);
    const Octets digits = readHexDigits(decoder);
    // readHexDigits stops at the first tag or foreign character. Text at this point therefore
    // means something that is not a digit.
    if (input.token == Token::text) input.fail(Row::xmlValueExpected, "OCTET STRING");
    // 020105 has 6 digits and gives (6 + 1) / 2 = 3 octets; 5 digits also give 3.
    const std::size_t length = (digits.size() + 1) / 2;
    // Also makes the conversion of length to 32 bits below exact.
    if (length > INT32_MAX) input.fail(Row::lengthTooLong, length);

    void* handle = nullptr;
    const Target octets{decoder, reinterpret_cast<std::uint8_t*>(&handle), length};
    // The digits are valid until the next read, so they are packed before the input moves on.
    packHex(digits, octets.at());
    if (decoder.trace) decoder.trace->leaf(type, length, decoder.trace->text.hex({octets.at(), length}));
    noteDigits(decoder.world, handle);
    return {handle, static_cast<std::uint32_t>(length)};
}

// An object is made neither for a stored encoding nor when compression is asked for, even if the
// type has the flag.
bool makesObject(const VyrGlobal& world, const Type& type)
{
    return type.entry->flags & VYR_TYPE_OBJECT_HANDLE && !(world.block->state & VYR_STATE_STORED_ENCODING) &&
           !(world.decFlags & COMPRESS);
}

// From the first token of the content on; Token::empty when there is none.
[[gnu::noinline]] Encoding readEncoding(Decoder& decoder, const Type& type)
{
    // The first token decides: text is taken as hexadecimal octets, a tag as an element to be kept
    // as text, and anything else as empty contents. Unless the value was empty, the reader then
    // stands at the end tag.
    Reader& input = decoder.input;
    if (input.token == Token::text) return readHexEncoding(decoder, type);
    if (input.token == Token::opening) {
        Capture capture{decoder, makesObject(decoder.world, type)};
        capture.element();
        const Encoding encoding{capture.finish(type), capture.length()};
        // Capture stops at the contents' own last tag; this goes on to the end tag around it.
        input.look();
        return encoding;
    }
    // CXER refuses a start tag followed directly by an end tag. An empty-element tag passes on to
    // the check below.
    if (input.token == Token::end && input.isCanonical) decoder.refuseValue(type);
    const bool isAny = type.family == Family::any;
    // Strict decoding refuses empty contents of either family, AUTOMATIC_ENCDEC those of open
    // types only. Without these flags the result is a null handle with length 0.
    if (decoder.world.decFlags & (STRICT_ENCODING_DECODING_RULES | (isAny ? 0 : AUTOMATIC_ENCDEC)))
        input.fail(isAny ? Row::emptyAny : Row::emptyOpenType);
    return {};
}

void readAny(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    const Encoding encoding = readEncoding(decoder, type);
    storeUnsigned(decoder.world, target.at(), type.lengthWidth, encoding.length, Row::sizeTooLong);
    store<void*>(target.at() + type.dataOffset, encoding.handle);
}

// Octets in hexadecimal stay as they are: nothing tells their rules. Strict decoding wants contents of a known type as XML, or
// a sender could pass them unchecked. A conversion takes digits, because it writes them itself.
void readUnboundOpenType(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const OpenTypeTarget target{decoder, *type.entry, place};
    // The contents are looked up only if an element follows. The result 0 means that no type was
    // found, and the element is then kept as text by readEncoding.
    if (const int pdu = decoder.input.token == Token::opening ? target.findContents(decoder.input.textPosition()) : 0) {
        target.setDecoded(readContents(decoder, pdu, decoder.typeOf(contentsType(decoder.world, pdu))));
        target.setPdu(pdu);
        // Needed on this path alone, because readEncoding moves to the end tag by itself.
        decoder.input.look();
        return;
    }
    const bool refusesDigits = decoder.has(STRICT_ENCODING_DECODING_RULES) && !isConverting(decoder.world);
    if (refusesDigits && decoder.input.token == Token::text && target.isKnownButUncheckable())
        decoder.input.fail(Row::xmlTagExpected);
    const Encoding encoding = readEncoding(decoder, type);
    target.setEncoding(encoding.handle, encoding.length);
}

// ---- Deferred values ----

[[gnu::noinline]] void keepDeferred(Decoder& decoder, const Type& type, const Type& bound, const OpenTypeTarget& target)
{
    // Takes the flag and clears it, so that it does not carry over to a later value.
    const bool isBareItem = std::exchange(decoder.isBareItem, false);
    const bool isEmpty = !isBareItem && decoder.input.token == Token::empty;
    Capture capture{decoder};
    // The field's tag is replaced by that of the bound type, which makes the text a document of
    // its own. With a bound type named T, <data>5</data> is kept as <T>5</T>.
    capture.tag("<", bound.tag.text, isEmpty ? "/>" : ">");
    if (!isEmpty) {
        // For a bare item the current token opens an element that belongs to the value, so it is
        // copied whole. Otherwise the tags around the content belong to the field and are left
        // out.
        isBareItem ? capture.element() : capture.content();
        capture.tag("</", bound.tag.text, ">");
    }
    target.setEncoding(capture.finish(type), capture.length());
}

void readDeferred(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const int pdu = type.entry->index;
    const Type& bound = typeOfPdu(decoder, pdu);
    const OpenTypeTarget target{decoder, *type.entry, place};
    // The value is kept as text unless the caller set IGNORE_DEFER_DECODING.
    if (!decoder.has(IGNORE_DEFER_DECODING)) return keepDeferred(decoder, type, bound, target);
    const ContentsFrame contents{decoder.world, pdu, *bound.entry};
    // Uses read and not readElement, because the field's tag was read by the caller, who also
    // compares the end tag. A set isBareItem stays in force for the bound type.
    target.setDecoded(decoder.wholeValue(bound, [&](std::uint8_t* whole) { decoder.read(bound, whole); }));
    target.setPdu(pdu);
}

// ---- CONTAINING ----

std::uint64_t unitsOf(const Type& string, std::uint64_t octets) { return string.unit == Unit::bit ? 8 * octets : octets; }

[[gnu::noinline]] void keepContainedElement(Decoder& decoder, const Type& string, std::uint8_t* encoded)
{
    decoder.input.readTag();
    Capture capture{decoder};
    capture.element();
    // The length is in units of the string type: 20 octets of text are stored as 160 for a BIT
    // STRING.
    storeUnsigned(decoder.world, encoded, string.lengthWidth, unitsOf(string, capture.length()), Row::sizeTooLong);
    store<void*>(encoded + string.dataOffset, capture.finish(string));
}

void readContainedElement(Decoder& decoder, const Type& type, const ContainedParts& parts, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    Reader& input = decoder.input;
    const Type& string = decoder.types[parts.encoded->type];
    const Target target{decoder, type, place};
    // Fills one of the two parts: the encoding if the application keeps contained values encoded,
    // otherwise the decoded value.
    if (world.apiFlags & VYR_API_KEEP_CONTAINED) {
        keepContainedElement(decoder, string, target.at() + parts.encoded->offset);
    } else {
        // Lets readContents accept the alternative name. The former state returns at the end of
        // this branch.
        const Restore state{world.block->state, world.block->state | VYR_STATE_STORED_ENCODING};
        // The "<" has been read already, so the element begins one position earlier.
        const std::uint64_t start = input.position() - 1;
        store<void*>(target.at() + parts.decoded->offset, readContents(decoder, parts.pdu, typeOfPdu(decoder, parts.pdu)));
        const std::uint64_t length = unitsOf(string, input.position() - start);
        // The size constraint applies to the encoding even though only the decoded value is
        // stored. <INTEGER>5</INTEGER> counts as 20 octets, or 160 bits.
        if (length > string.checkedBound && !decoder.has(NOCONSTRAIN)) input.fail(Row::sizeExceeded, length);
    }
    input.look();
}

[[gnu::noinline]] void readContainedString(Decoder& decoder, const Type& type, std::uint8_t* place, bool hasContent)
{
    Reader& input = decoder.input;
    TextPosition after;
    const auto readString = [&](const VyrTypeEntry& string, std::uint8_t* encoded) {
        Frame part{decoder.world, VYR_FRAME_FIELD};
        part.enter(nullptr, 0, string);
        readDigitString(decoder, decoder.typeOf(string), encoded, hasContent);
        // Remembers where the string ended. Decoding the contents may count lines and columns of
        // its own, and the count goes on from here afterwards.
        after = input.pauseCounting();
    };
    vyr::readContaining(decoder, input, *type.entry, place, readString, input.textPosition());
    input.countFrom(after);
}

} // namespace

void readOpenType(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    // Comes before look(), because keepDeferred must still see whether the tag was a start tag or
    // an empty-element tag.
    if (isDeferred(*type.entry)) return readDeferred(decoder, type, place);
    // After an empty-element tag the token stays as it is, and readEncoding treats it as empty
    // contents.
    if (decoder.input.token == Token::start) decoder.input.look();
    type.family == Family::any ? readAny(decoder, type, place) : readUnboundOpenType(decoder, type, place);
}

// X.680 22.9, 23.3: contents under the same rules may stand there as an element.
void readContaining(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    Reader& input = decoder.input;
    const ContainedParts parts = containedParts(*decoder.world.walkTable, *type.entry);
    if (decoder.trace) decoder.trace->open(type, ValueTrace::About::fieldCount, 0);
    const bool hasContent = input.token == Token::start;
    if (hasContent) input.look();

    // An element is possible only if the contents have a decoded part to go to and parts.rules
    // permits it. Otherwise even a tag is left to readContainedString.
    const bool mayBeElement = hasContent && parts.rules == -1 && parts.decoded;
    if (mayBeElement && input.token == Token::opening) {
        readContainedElement(decoder, type, parts, place);
    } else {
        // Where the element form is possible, CXER demands it and refuses the digits.
        if (mayBeElement) input.refuseIfCanonical(Canonical::containedXml);
        readContainedString(decoder, type, place, hasContent);
    }
    if (decoder.trace) decoder.trace->close();
}

} // namespace vyr::xer::decode

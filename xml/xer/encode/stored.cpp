// Values that hold another value or its encoding: ANY, open types, deferred values, CONTAINING, and unknown extensions.
//
// A stored encoding may have come from a stranger, or from a decoder of other rules. It goes into the document as it is only
// when it cannot break out of its element.
#include <algorithm>
#include <charconv>

#include "coder/contents_type.hpp"
#include "coder/encode/contained.hpp"
#include "coder/encode/stored_encoding.hpp"
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "xml/stored_binary.hpp"
#include "xml/text/ascii.hpp"
#include "xml/text/char_text.hpp"
#include "xml/text/fragment_check.hpp"
#include "xml/text/markup.hpp"
#include "xml/text/octet_text.hpp"
#include "xml/xer/canonical.hpp"
#include "xml/xer/element_content.hpp"
#include "xml/xer/encode/encoder.hpp"

namespace vyr::xer::encode {
namespace {

using About = TraceRecord::About;

bool isElement(std::string_view text) { return isWellFormedXml(text, Fragment::oneElement); }
bool isHexDigits(std::string_view text) { return text.find_first_not_of("0123456789ABCDEFabcdef") == text.npos; }

// An application may store what vyrEncode gave it, but an XML declaration is allowed only at the start of a document.
std::string_view withoutDeclaration(std::string_view text)
{
    if (!text.starts_with("<?xml ")) return text;
    takeMarkup(text);
    return text.substr(std::min(text.find_first_not_of(xmlSpaces), text.size()));
}

// Between "<" and ">" or "/>".
std::string_view insideOf(const Markup& tag)
{
    const std::size_t ending = tag.kind == Markup::Kind::emptyTag ? 2 : 1;
    return tag.text.substr(1, tag.text.size() - 1 - ending);
}

// Puts the character that a reference at the front of the text stands for: "&#xE9;".
void putReferenced(Encoder& out, std::string_view& text)
{
    text.remove_prefix(2);
    const bool isHex = text.starts_with('x');
    const char* const end = text.data() + text.size();
    std::uint32_t character = 0;
    const char* const last = std::from_chars(text.data() + isHex, end, character, isHex ? 16 : 10).ptr;
    if (last == end || *last != ';' || character == 0 || character > 0x10FFFF)
        raise(out.world(), Row::xmlNotCanonical, reasonText(Canonical::escape));
    writeWideCharacters(out, reinterpret_cast<const std::uint8_t*>(&character), 1, sizeof character, out.style);
    text.remove_prefix(static_cast<std::size_t>(last + 1 - text.data()));
}

// Decoders of XER know no names for quotes, which E-XER writes in texts. Those of canonical XER know no numbers either.
void putText(Encoder& out, std::string_view text)
{
    for (std::size_t start; (start = text.find('&')) != text.npos;) {
        out.put(text.substr(0, start));
        text.remove_prefix(start);
        if (const bool isDouble = text.starts_with("&quot;"); isDouble || text.starts_with("&apos;")) {
            out.put(isDouble ? '"' : '\'');
            text.remove_prefix(6);
        } else if (out.isCanonical && text.starts_with("&#")) {
            putReferenced(out, text);
        } else {
            out.put('&');
            text.remove_prefix(1);
        }
    }
    out.put(text);
}

// Whether the content of an element is a string, where empty elements stand for control characters. White space around empty
// elements alone is layout.
bool isString(std::string_view content)
{
    for (bool hasText = false, hasElement = false;; hasElement = true) {
        if (!isAllXmlSpace(takeCharacterData(content))) hasText = true;
        const Markup::Kind next = content.empty() ? Markup::Kind::endTag : takeMarkup(content).kind;
        if (next == Markup::Kind::endTag) return hasText || !hasElement;
        if (next != Markup::Kind::emptyTag) return false;
    }
}

// X.693 9: no comments, no layout, and <a/> for an empty element. rest: an element, or the content of one.
void putCanonical(Encoder& out, std::string_view rest)
{
    for (bool keepsSpace = isString(rest); !rest.empty();) {
        const std::string_view text = takeCharacterData(rest);
        if (keepsSpace || !isAllXmlSpace(text)) putText(out, text);
        if (rest.empty()) return;

        const Markup tag = takeMarkup(rest);
        if (tag.kind != Markup::Kind::endTag && !tag.opensElement())
            raise(out.world(), Row::xmlNotCanonical, reasonText(Canonical::prolog));
        const bool isHollow = tag.kind == Markup::Kind::startTag && rest.starts_with("</");
        if (isHollow) takeMarkup(rest);
        const std::string_view inside = insideOf(tag);
        out.putBetween("<", inside.substr(0, inside.find_last_not_of(xmlSpaces) + 1),
                       isHollow || tag.kind == Markup::Kind::emptyTag ? "/>" : ">");
        if (tag.kind != Markup::Kind::emptyTag) keepsSpace = tag.kind == Markup::Kind::startTag && !isHollow && isString(rest);
    }
}

void putXml(Encoder& out, std::string_view text)
{
    if (out.isCanonical) return putCanonical(out, text);
    if (text.find('&') == text.npos) return out.put(text);
    while (!text.empty()) {
        putText(out, takeCharacterData(text));
        if (!text.empty()) out.put(takeMarkup(text).text);
    }
}

// ---- ANY and open types ----

// X.681 14.6: the XML encoding of the value, or else the octets of any encoding in hexadecimal, which CXER does not allow.
void writeStoredText(const Element& element, std::string_view stored)
{
    Encoder& out = element.out;
    if (const std::string_view text = withoutDeclaration(stored); !isConverting(out.world()) && isElement(text))
        return putXml(out, text);
    if (out.isCanonical) raise(out.world(), Row::xmlNotCanonical, reasonText(Canonical::openTypeHex));
    if (!out.has(VYR_CHECK_STORED_XML) && isHexDigits(stored)) return out.put(stored);
    writeGroupedHex(out, asOctets(stored), element.name->endTagLength());
}

// data: nullptr for an encoding in a file, which copyObject() then copies unseen.
template <class CopyObject>
void writeStored(const Element& element, const std::uint8_t* data, std::size_t length, CopyObject copyObject)
{
    const std::string_view text = data ? asText({data, length}) : "";
    element.writeElement([&] { data ? writeStoredText(element, text) : copyObject(); });
    if (element.out.isTracing) traceText(element, About::length, text);
}

// The value of a PDU that another value points to.
struct Contents
{
    Contents(const Element& outer, int pdu, const VyrTypeEntry& entry, const std::uint8_t* decoded)
        : type{outer.out.typeOf(entry)}, path{outer.out.world(), VYR_FRAME_PDU}
    {
        path.enter(nullptr, pdu, entry);
        at = valueInPlace(outer.out, type, outer.value().mapped(decoded, placeSize(entry)));
    }

    void write(Encoder& out, const Name& name, Start start) const
    {
        Element element{out, &type, &name, at};
        writePart(element, start);
    }

    const Type& type;
    Frame path;
    const std::uint8_t* at;
};

// ---- Deferred values ----

// Namespaces mean nothing to XER.
bool hasAttributes(std::string_view startTag)
{
    while (const auto attribute = takeAttribute(startTag))
        if (attribute->name != "xmlns" && !attribute->name.starts_with("xmlns:")) return true;
    return false;
}

// The content of an element, from behind its start tag on. No other element follows it, but comments may.
std::string_view upToLastEndTag(std::string_view rest)
{
    const char* const begin = rest.data();
    const char* end = begin;
    for (takeCharacterData(rest); !rest.empty(); takeCharacterData(rest)) {
        const Markup markup = takeMarkup(rest);
        if (markup.kind == Markup::Kind::endTag) end = markup.text.data();
    }
    return {begin, end};
}

// What stands between the tags of a document's root element. One that a decoder of E-XER has kept may have attributes, which
// would be lost.
std::string_view rootContent(VyrGlobal& world, std::string_view document)
{
    for (std::string_view rest = document; isAllXmlSpace(takeCharacterData(rest)) && !rest.empty(); document = rest) {
        const Markup root = takeMarkup(rest);
        if (!root.opensElement()) continue;
        if (hasAttributes(root.text) || !isElement(document)) break;
        return upToLastEndTag(rest);
    }
    raise(world, Row::misencodedValue);
}

// ---- CONTAINING ----

void writeDecodedContents(const Element& element, const Type& string, int pdu, const std::uint8_t* decoded)
{
    Encoder& out = element.out;
    element.writeElement([&] {
        const std::size_t lineBreak = out.isCompact() ? 0 : 1 + out.blanks(2);
        const std::size_t start = out.written() + lineBreak;
        {
            const Contents contents{element, pdu, contentsType(out.world(), pdu), decoded};
            std::optional<Name> room;
            contents.write(out, itemName(out.world(), contents.type, room), Start::newLine);
        }
        const std::uint64_t octets = out.written() - std::min(start, out.written());
        checkLength(out, string, string.plan->unit == Unit::bit ? 8 * octets : octets);
        out.newLine();
    });
}

void writeAsString(const Element& string, const std::uint8_t* data, std::uint64_t length)
{
    checkLength(string.out, *string.type, length);
    const Unit unit = string.type->plan->unit;
    unit == Unit::bit ? writeBitString(string, data, length)
                      : writeOctetString(string, {data, static_cast<std::size_t>(length)});
    if (string.out.isTracing) traceString(string, data, length);
}

// ---- Unknown extensions ----

// The second component of its holder: a list of encodings, or one.
Value keptIn(const Element& holder)
{
    const Component& kept = holder.type->components()[1];
    return {holder.out.world(), kept.type->entry(), valueInPlace(holder.out, *kept.type, holder.at + kept.plan->offset)};
}

// Whether a start tag is one of XER, which has neither attributes nor prefixes.
bool isXerTag(const Markup& startTag)
{
    const std::string_view name = trimmed(insideOf(startTag));
    const auto belongs = [](std::uint8_t octet) {
        return isAsciiLetter(octet) || isDecimalDigit(octet) || octet == '-' || octet == '_';
    };
    return !name.empty() && isAsciiLetter(static_cast<std::uint8_t>(name[0])) && std::ranges::all_of(asOctets(name), belongs);
}

// What the decoder can pass over: it wants a tag of XER, and reads those inside the element up to the first "/" or ">".
bool isReadable(const Markup& markup, ElementContent& addition)
{
    const bool isInside = addition.isOpen();
    if (markup.opensElement() && !(isInside ? insideOf(markup).find_first_of("/<>") == markup.text.npos : isXerTag(markup)))
        return false;
    switch (markup.kind) {
        case Markup::Kind::startTag: return addition.addStartTag();
        case Markup::Kind::emptyTag: return addition.addEmptyTag();
        case Markup::Kind::endTag: return addition.addEndTag();
        case Markup::Kind::instruction: return !isInside;
        case Markup::Kind::comment: return true;
        default: return false;
    }
}

// Whether a decoder of XER that does not know the addition can read it. E-XER may have kept others.
bool isXerAddition(std::string_view text)
{
    if (!isElement(text)) return false;
    for (ElementContent addition;;) {
        if (!isAllXmlSpace(takeCharacterData(text))) addition.addText();
        if (text.empty()) return true;
        if (!isReadable(takeMarkup(text), addition)) return false;
    }
}

// A decoder would take such an addition for the component. None comes by XER, but a sender of other rules chooses its octets.
bool isNamedLikeAComponent(const Type& type, std::string_view addition)
{
    Markup tag;
    do {
        takeCharacterData(addition);
        tag = takeMarkup(addition);
    } while (!tag.opensElement());
    const std::string_view name = trimmed(insideOf(tag));
    return std::ranges::any_of(type.components(), [name](const Component& component) {
        return !component.plan->isRemoved && !component.plan->holdsUnknown && component.name.text == name;
    });
}

void writeKept(const Type& type, const Element& holder, const Value& encoding, Start start)
{
    Encoder& out = holder.out;
    refuseUnknownBinary(out.world());
    const std::string_view text = encoding ? asText(onlyPiece(encoding, Form::pointer).octets()) : "";
    if (!isXerAddition(text) || isNamedLikeAComponent(type, text)) raise(out.world(), Row::misencodedValue);
    if (out.isTracing) traceText(holder, About::length, text);
    if (start == Start::newLine) {
        out.beginOwnLines();
        out.indent -= 2;
    }
    putXml(out, text);
}

} // namespace

void writeUnknownAdditions(const Type& type, const Element& holder)
{
    for (const Value addition : Elements{keptIn(holder)}) writeKept(type, holder, addition, Start::newLine);
}

void writeUnknownAlternative(const Type& type, const Element& holder, Start start)
{
    writeKept(type, holder, keptIn(holder), start);
}

} // namespace vyr::xer::encode

using namespace vyr;
using namespace vyr::xer::encode;

void _vyr_ex_unbnd_any(VyrXerEncFrame* frame)
{
    const Value value = frame->value();
    const std::uint8_t* const held = loadPointer(value.at + value.type.dataOffset);
    const auto length = static_cast<std::size_t>(value.length());
    if (!held || length == 0) raise(value.world, Row::emptyAny);
    writeStored(*frame, heldData(value, held, length).data, length, [&] { frame->out.putObject(held, 0, length); });
}

void _vyr_ex_opentype(VyrXerEncFrame* frame)
{
    Encoder& out = frame->out;
    const OpenTypeParts parts = openTypeParts(frame->value());
    if (parts.encoding && parts.length != 0) {
        const StoredEncoding stored{frame->value(), parts};
        return writeStored(*frame, stored.data, stored.length, [&] { stored.putTo(out); });
    }

    const VyrTypeEntry& type = typeToEncode(out.world(), parts, out.has(AUTOMATIC_ENCDEC));
    const Contents contents{*frame, parts.pdu, type, parts.decoded};
    frame->writeElement([&] {
        contents.write(out, contents.type.name, Start::newLine);
        out.newLine();
    });
}

// The value of the bound PDU stands under this value's name, as if it were not deferred.
void _vyr_ex_defer(VyrXerEncFrame* frame)
{
    Encoder& out = frame->out;
    const Value value = frame->value();
    const VyrTypeEntry& bound = contentsType(value.world, value.type.index);
    const bool isItem = value.world.frames->parent->kind == VYR_FRAME_ELEMENT;
    const bool isBare = isItem && listItemForm(bound.kind) != ListItemForm::delimited && bound.kind != VYR_KIND_NULL;
    const Name none;
    const Element element{out, frame->type, isBare ? &none : frame->name, frame->at};

    const OpenTypeParts parts = openTypeParts(value);
    if (!parts.encoding || parts.length == 0) {
        if (!out.has(DEFER)) raise(value.world, Row::deferredWithoutLength);
        if (!parts.decoded) raise(value.world, Row::nullInInput);
        return Contents{element, value.type.index, bound, parts.decoded}.write(out, *element.name, Start::sameLine);
    }

    const std::uint8_t* const stored = StoredEncoding{value, parts}.data;
    if (!stored) raise(value.world, Row::notImplementedYet); // it lies in a file
    const std::string_view document = asText({stored, parts.length});
    const std::string_view content = rootContent(value.world, document);
    content.empty() ? element.writeEmpty() : element.writeElement([&] { putXml(out, content); });
    if (out.isTracing) traceText(element, About::length, document);
}

void _vyr_ex_containing(VyrXerEncFrame* frame)
{
    Encoder& out = frame->out;
    const Value value = frame->value();
    const ContainedParts parts = containedParts(value.table(), value.type);
    const Element string{out, frame->type->components()[0].type, frame->name, value.at + parts.encoded->offset};
    const Piece encoded = dataOf(string, Form::pointer);
    const std::uint8_t* const decoded = parts.decoded ? loadPointer(value.at + parts.decoded->offset) : nullptr;
    if (out.isTracing) traceParts(*frame, About::fieldCount, 0);

    const bool hasOwnRules = parts.rules != -1;
    if (encoded.units == 0 && decoded && hasOwnRules) {
        const ContainedEncoding contents{value};
        return writeAsString(string, contents.data(), contents.length());
    }
    if (encoded.units == 0 && decoded) return writeDecodedContents(*frame, *string.type, parts.pdu, decoded);
    if (encoded.units == 0 || hasOwnRules || !out.isCanonical || !parts.decoded)
        return writeAsString(string, encoded.data, encoded.units);

    // Under CXER contents with the same rules stand there as XML.
    const auto size = static_cast<std::size_t>(octetsOf(string.type->plan->unit, encoded.units));
    const std::string_view text = withoutDeclaration(asText({encoded.data, size}));
    if (isElement(text)) {
        frame->writeElement([&] { putXml(out, text); });
        if (out.isTracing) traceText(*frame, About::encodedLength, text);
    } else if (decoded) {
        writeDecodedContents(*frame, *string.type, parts.pdu, decoded);
    } else {
        raise(value.world, Row::xmlNotCanonical, reasonText(xer::Canonical::containedXml));
    }
}

// Values that hold another value or its encoding: ANY, open types, deferred values, CONTAINING, and unknown extensions.
//
// stored_xml.hpp tells which of the encodings that a value holds go into the document as they are.
#include <algorithm>

#include "coder/contents_type.hpp"
#include "coder/encode/contained.hpp"
#include "coder/encode/stored_encoding.hpp"
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "xml/stored_binary.hpp"
#include "xml/text/octet_text.hpp"
#include "xml/xer/canonical.hpp"
#include "xml/xer/encode/encoder.hpp"
#include "xml/xer/encode/stored_xml.hpp"

namespace vyr::xer::encode {
namespace {

using About = TraceRecord::About;

bool isHexDigits(std::string_view text) { return text.find_first_not_of("0123456789ABCDEFabcdef") == text.npos; }

// ---- ANY and open types ----

// X.681 14.6: the XML encoding of the value, or else the octets of any encoding in hexadecimal, which CXER does not allow.
void writeStoredText(const Element& element, std::string_view stored)
{
    Encoder& out = element.out;
    VyrGlobal& world = out.world();
    if (!isConverting(world)) {
        Scratch room{world};
        const std::string_view text = withoutUnusedPrefixes(world, stored, room);
        if (isElement(world, text, Receiver::keepsIt)) return putElement(out, text);
    }
    if (out.isCanonical) raise(world, Row::xmlNotCanonical, reasonText(Canonical::openTypeHex));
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

// A decoder would take such an addition for the component. None comes by XER, but a sender of other rules chooses its octets.
bool isNamedLikeAComponent(const Type& type, std::string_view name)
{
    return std::ranges::any_of(type.components(), [name](const Component& component) {
        return !component.plan->isRemoved && !component.plan->holdsUnknown && component.name.text == name;
    });
}

void writeKept(const Type& type, const Element& holder, const Value& encoding, Start start)
{
    Encoder& out = holder.out;
    VyrGlobal& world = out.world();
    refuseUnknownBinary(world);
    Scratch room{world};
    const std::string_view kept = encoding ? asText(onlyPiece(encoding, Form::pointer).octets()) : "";
    const std::string_view text = withoutNamespaces(kept, room);
    if (isNamedLikeAComponent(type, requireElement(world, text))) raise(world, Row::misencodedValue);
    if (out.isTracing) traceText(holder, About::length, text);
    if (start == Start::newLine) {
        out.beginOwnLines();
        out.indent -= 2;
    }
    putElement(out, text);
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
    Scratch room{value.world};
    const std::string_view content = rootContent(value.world, document, room);
    if (isBare) {
        requireElement(value.world, content);
        putElement(out, content);
    } else {
        content.empty() ? element.writeEmpty() : element.writeElement([&] { putContent(out, content); });
    }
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
    Scratch room{value.world};
    const std::string_view text = withoutNamespaces(asText({encoded.data, size}), room);
    if (isElement(value.world, text, Receiver::any)) {
        frame->writeElement([&] { putElement(out, text); });
        if (out.isTracing) traceText(*frame, About::encodedLength, text);
    } else if (decoded) {
        writeDecodedContents(*frame, *string.type, parts.pdu, decoded);
    } else {
        raise(value.world, Row::xmlNotCanonical, reasonText(xer::Canonical::containedXml));
    }
}

// Values that hold an encoding or another PDU: open types, ANY, CONTAINING.
#include <algorithm>

#include "coder/contents_type.hpp"
#include "coder/encode/contained.hpp"
#include "xml/exer/encode/element.hpp"
#include "xml/stored_binary.hpp"
#include "xml/text/fragment_check.hpp"
#include "xml/text/markup.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::encode {
namespace {

// Without VYR_CHECK_STORED_XML an application may have put a layout of its own around an element.
bool isElement(const Encoder& encoder, std::string_view text, std::string_view expected)
{
    // Fails before any tag is looked for. The loop below has no other end than a start tag, so it
    // relies on this check having found an element in the text.
    if (!isWellFormedXml(text, encoder.has(VYR_CHECK_STORED_XML) ? Fragment::onlyElement : Fragment::oneElement)) return false;
    std::string_view tag;
    do {
        takeCharacterData(text);
        const Markup markup = takeMarkup(text);
        if (markup.opensElement()) tag = markup.text;
    } while (tag.empty());
    // The markup begins with "<", so the name starts at index 1 and ends before the first blank,
    // slash or bracket. In <a:b c="1"> that delimiter is at index 4, and 4 - 1 = 3 characters give
    // a:b.
    const std::string_view name = tag.substr(1, tag.find_first_of(" \t\r\n/>") - 1);
    // The prefix is dropped without being resolved, so namespaces play no part in the comparison.
    // Without a colon, find returns npos, npos + 1 wraps to 0, and the whole name is compared.
    return name.substr(name.find(':') + 1) == expected;
}

// Such a value writes no tags of its own, so its markup stands directly among that of its sibling
// components. Stored text then has to show by itself where it begins and ends.
bool isBesideOthers(const ValueFrame& frame) { return frame.name.empty() && frame.info().is(VYR_EXER_UNTAGGED); }

// Whether a deferred value without an element of its own holds what would stand in that. A decoder of XER has kept a whole
// element instead, named by the type.
bool isContent(const ValueFrame& frame, std::string_view text)
{
    const Encoder& encoder = frame.encoder;
    const bool isChecked = encoder.has(VYR_CHECK_STORED_XML);
    if (!isWellFormedXml(text, isChecked ? Fragment::onlyElement : Fragment::anyContent)) return false;
    // Without tags around it, an element that is named like a component of the parent would be
    // taken for that component when the content is read back.
    if (isChecked && isBesideOthers(frame) && frame.parent && isNamedLikeAComponent(*frame.parent, text)) return false;
    return !isElement(encoder, text, ownOrXmlTypeName(encoder.world, contentsType(encoder.world, frame.type.entry->index)));
}

// Whether a decoder can find the stored XML of an open type in its place.
bool isReadable(const ValueFrame& frame, std::string_view text)
{
    // This is the cheaper test: it looks at the octets but not at the structure, so tags that
    // don't match get through unless VYR_CHECK_STORED_XML is set.
    if (!frame.encoder.has(VYR_CHECK_STORED_XML)) return hasOnlyXmlOctets(text);
    return isWellFormedXml(text, isBesideOthers(frame) ? Fragment::oneElement : Fragment::anyMarkup);
}

void writeStored(ValueFrame& frame)
{
    // The caller must have put the stored octets into frame.item. Text of a deferred type that
    // doesn't fit is an error, since its type promises XML. For other types, text that can't stand
    // as markup is handed to a variant that writes it in another form.
    const std::string_view text = frame.item.text();
    if (frame.type.isDeferred) {
        const bool isWholeChoice = frame.parent && frame.parent->info().is(VYR_EXER_USE_TYPE); // see isStoredWhole
        const bool fits =
            isWholeChoice || (frame.name.empty() ? isContent(frame, text) : isElement(frame.encoder, text, frame.name));
        if (!fits) frame.encoder.fail(Row::misencodedValue);
    } else if (isConverting(frame.encoder.world) || !isReadable(frame, text)) {
        // Converting takes this path even for text that would be readable, because isConverting is
        // asked first.
        if (frame.info().is(VYR_EXER_BASE64)) return callVariant(frame, VYR_EXER_VARIANT_BASE64_OPEN_TYPE);
        if (isBesideOthers(frame)) frame.encoder.fail(Row::misencodedValue); // digits need an element of their own
        return callVariant(frame, VYR_EXER_VARIANT_OPEN_TYPE);
    }
    checkMarkupFits(frame);
    frame.encoder.out.put(text);
    // Embedded texts alternate with elements, so stored markup uses up the text that follows it.
    // An empty string has added no element, and taking a text for it would put the list one ahead
    // of the content.
    if (frame.embedded && !text.empty()) writeNextText(*frame.embedded);
}

// Returns how many of the octets written are line breaks and indentation around the element.
std::size_t writePdu(ValueFrame& holder, int pdu, const std::uint8_t* decoded)
{
    Encoder& encoder = holder.encoder;
    // The number comes from the value or from the type table and may name no PDU of this world, so
    // the lookup has to succeed before the entry is used for the type, the frame and the size.
    const VyrTypeEntry* const entry = findContentsPdu(encoder.world, *encoder.world.walkTable, pdu);
    if (!entry) encoder.fail(Row::badPduNumber, pdu);
    const Type& type = encoder.types.ofPdu(*entry, pdu);
    Frame part{encoder.world, VYR_FRAME_PDU};
    part.enter(nullptr, pdu, *entry);
    ValueFrame frame{holder, type, holder.value().mapped(decoded, placeSize(*entry)),
                     holder.context & (inAttribute | inList | inMixedContent)};
    // Elements of the contents may share the content of the holder's element, and then they draw
    // on the same embedded texts.
    frame.embedded = holder.embedded;

    if (holder.type.isDeferred) {
        // Without an element of its own there is no start tag for its attributes.
        if (holder.name.empty() && type.startTagEnd != 0) encoder.fail(Row::notImplementedYet);
        // The contents of a deferred type stand in the holder's own element, so they take its name
        // and namespace instead of their root name. No line is started around them, hence the 0
        // that is returned.
        frame.name = holder.name;
        frame.nsIndex = holder.nsIndex;
        holder.hasChildElements = writeAnyElement(frame, false);
        return 0;
    }
    // An untagged PDU keeps an empty name, and so gets no tags, unless the holder is an open type:
    // there the root name is needed to tell which type it is.
    if (!type.info.is(VYR_EXER_UNTAGGED) || holder.type.plan->family == Family::openType) frame.name = type.rootName;
    const bool startsLine = mayBreakLines(holder) && (holder.type.plan->family == Family::containing || !isBareItem(holder));
    const bool endsLine = startsLine && !holder.info().is(VYR_EXER_UNTAGGED);
    holder.hasChildElements = writeAnyElement(frame, startsLine);
    if (endsLine) encoder.out.newLine();
    const XmlWriter& out = encoder.out;
    // Each side counts one line break plus its blanks, and the leading side counts only if child
    // elements were written. If blanks(2) gives 4 and blanks() gives 2, the sum is (1 + 4) + (1 +
    // 2) = 8.
    return (startsLine && holder.hasChildElements ? 1 + out.blanks(2) : 0) + (endsLine ? 1 + out.blanks() : 0);
}

bool hasDecodedOnly(VyrGlobal& world, const Type& containing, const std::uint8_t* at)
{
    // Component 0 is the string and component 1 the pointer to the decoded contents. Octets
    // present in the string win over decoded contents: the result is true only if the string has
    // no length or no data.
    if (containing.components.size() < 2 || !loadPointer(at + containing.components[1].plan->offset)) return false;
    const Component& encoded = containing.components.front();
    const Value string{world, *encoded.type->entry, at + encoded.plan->offset};
    return string.length() == 0 || !loadPointer(string.at + string.type.dataOffset);
}

void checkSize(const ValueFrame& string, std::uint64_t length)
{
    if (checksSize(string) && length > static_cast<std::uint64_t>(string.type.entry->bound))
        string.encoder.fail(Row::sizeExceeded, length);
}

// The size constraint of the string still applies to the contents, although they are written inline.
void writeInline(ValueFrame& frame, const ValueFrame& string)
{
    XmlWriter& out = frame.encoder.out;
    const std::size_t before = out.written();
    // The table entry keeps the PDU number of the contents in lenWidth. The size can't be known
    // beforehand, so it is measured as the growth of the output, and a violation is raised after
    // the contents have been written.
    const std::size_t layout =
        writePdu(frame, frame.type.entry->lenWidth, loadPointer(frame.at + frame.type.components[1].plan->offset));
    const std::size_t written = out.written() - before;
    // The minimum keeps the unsigned subtraction from wrapping. With 50 octets written and a
    // layout of 8, 42 count against the bound, or 8 * 42 = 336 for a BIT STRING.
    const std::uint64_t octets = written - std::min(layout, written);
    checkSize(string, string.type.plan->unit == Unit::bit ? 8 * octets : octets);
}

// The string holds the contents in their own rules. Its default is an encoding only when it has no decoded form.
bool isDefaultEncoding(const ValueFrame& frame, const ValueFrame& string)
{
    // The default has the same layout as the value itself, so the offsets of the two components
    // apply to it too. Units are compared before octets, which also ensures that both ranges have
    // the same length.
    const auto* const given = static_cast<const std::uint8_t*>(frame.info().extra().defaultForEmpty);
    if (!given || loadPointer(given + frame.type.components[1].plan->offset)) return false;
    const Piece piece =
        onlyPiece({frame.encoder.world, *string.type.entry, given + frame.type.components[0].plan->offset}, Form::pointer);
    return piece.units == string.item.count &&
           std::equal(piece.data, piece.data + octetsOf(string.type.plan->unit, piece.units), string.item.data);
}

} // namespace

bool isWrittenInline(VyrGlobal& world, const Type& containing, const std::uint8_t* at)
{
    // These are the conditions under which _vyr_eex_containing chooses writeInline, so the two
    // places must stay in step.
    return containing.entry->bound < 0 && hasDecodedOnly(world, containing, at);
}

bool isStoredWhole(const ValueFrame& choice, const Component& alternative)
{
    if (!alternative.type->isDeferred) return false;
    const ValueFrame held{choice, *alternative.type, choice.at + alternative.plan->offset, 0};
    const OpenTypeParts parts = openTypeParts(held.value());
    if (!hasEncoding(parts)) return false;
    const std::uint8_t* const data = heldData(held.value(), parts.encoding, parts.length).data;
    if (!data) return false;
    const std::string_view text = asText({data, parts.length});
    // An element with the name of the choice brings its own tags along. Otherwise the text may
    // still be the bare content, which is accepted only without VYR_CHECK_STORED_XML. Text that is
    // neither raises an error here, which is why writeStored needn't test it again.
    if (isElement(choice.encoder, text, choice.name)) return true;
    if (choice.encoder.has(VYR_CHECK_STORED_XML) || !isContent(held, text)) choice.encoder.fail(Row::misencodedValue);
    return false;
}

} // namespace vyr::exer::encode

using namespace vyr;
using namespace vyr::exer::encode;

void _vyr_eex_opentype(VyrExerEncFrame* frame)
{
    const Encoder& encoder = frame->encoder;
    // An encoding takes precedence over a decoded value, so if both are present the decoded one is
    // ignored. A decoded value is encoded here only if automatic encoding is on or the deferred
    // type calls for it.
    const OpenTypeParts parts = openTypeParts(frame->value());
    if (hasEncoding(parts)) {
        const HeldData encoding = heldData(frame->value(), parts.encoding, parts.length);
        if (!encoding.data) raiseNoOctets(encoder.world, encoding.object);
        frame->item = {encoding.data, parts.length};
        // The BASE64 of a deferred type is about its value, which stands in the element that is stored.
        const bool isBase64 = frame->info().is(VYR_EXER_BASE64) && !frame->type.isDeferred;
        return isBase64 ? callVariant(*frame, VYR_EXER_VARIANT_BASE64_OPEN_TYPE) : writeStored(*frame);
    }
    if (!parts.decoded) {
        // Without a name there is no element that would be left empty, so nothing is written and
        // that is no error.
        if (!frame->name.empty()) encoder.fail(Row::emptyOpenType);
        return;
    }
    const bool isAutomatic = encoder.has(AUTOMATIC_ENCDEC) ||
                             (frame->type.isDeferred && (encoder.has(IGNORE_DEFER_DECODING) || frame->name.empty()));
    if (parts.pdu == 0) encoder.fail(isAutomatic ? Row::automaticWithoutPduNumber : Row::emptyOpenType);
    if (!isAutomatic) encoder.fail(Row::decodedWithoutAutomatic);
    if (frame->info().is(VYR_EXER_BASE64) && !frame->type.isDeferred) {
        // frame->item merely points into contents, so the variant has to be called while this
        // object is still in scope.
        const ContainedEncoding contents{encoder.world, parts.pdu, parts.decoded};
        frame->item = {contents.data(), static_cast<std::size_t>(contents.length())};
        return callVariant(*frame, VYR_EXER_VARIANT_BASE64_OPEN_TYPE);
    }
    writePdu(*frame, parts.pdu, parts.decoded);
}

void _vyr_eex_unbnd_any(VyrExerEncFrame* frame)
{
    frame->item = dataOf(*frame);
    writeStored(*frame);
}

void _vyr_eex_containing(VyrExerEncFrame* frame)
{
    VyrGlobal& world = frame->encoder.world;
    const exer::encode::Component& encoded = frame->type.components.front();
    ValueFrame string{*frame, *encoded.type, frame->at + encoded.plan->offset, frame->context & (inAttribute | inList)};
    // Octets that are already there are written as an ordinary string. The steps below apply to
    // contents that exist in decoded form alone.
    if (!hasDecodedOnly(world, frame->type, frame->at)) return static_cast<void>(writeAnyElement(string, false));
    if (frame->type.entry->bound < 0) return writeInline(*frame, string);

    const ContainedEncoding contents{frame->value()};
    // Here the length is known before anything is written, in the units of the string, unlike in
    // writeInline. The item set next borrows the octets of contents, which lives until the
    // function returns.
    checkSize(string, contents.length());
    string.item = {contents.data(), static_cast<std::size_t>(contents.length())};
    // Contents equal to the default add nothing to the output, so the element stays empty and
    // stands for that default.
    if (!isDefaultEncoding(*frame, string)) writeBitsOrOctets(string);
}

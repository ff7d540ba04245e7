// Character strings, and the values whose text is simple: times and object identifiers.
#include "core/table/string_types.hpp"
#include "values/oid/iri.hpp"
#include "xml/exer/encode/encoder.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/char_text.hpp"
#include "xml/text/oid_text.hpp"
#include "xml/text/time_text.hpp"

namespace vyr::exer::encode {
namespace {

// Reached only once text has turned out not to be plain, or for wide characters, so the common
// case never pays for building this. A list, mixed content or a shared element makes the writer
// refuse control characters.
[[gnu::noinline]] CharacterStyle styleOf(const ValueFrame& frame)
{
    const Encoder& encoder = frame.encoder;
    CharacterStyle style{.referencesOctets = !encoder.out.isCompact(),
                         .referencesWide = !encoder.out.isCompact(),
                         .escapesQuote = true,
                         .isAttribute = frame.stands(inAttribute),
                         .refusesControls = frame.stands(inList | inMixedContent | inSharedElement)};
    // Either the root namespace has a prefix to put on control characters, or the style records
    // that a default namespace is in force. The index is tested first because prefixOnRoot is
    // asked about that very entry.
    if (frame.info().has(VYR_EXER_QUALIFIED_CONTROLS) && encoder.table.rootNs < encoder.table.nsCount)
        style.controlPrefix = viewOf(encoder.namespaces.prefixOnRoot(encoder.table.rootNs));
    else
        style.leavesNamespace = encoder.namespaces.hasDefault();
    return style;
}

// A decoder would change the white space that LIST and WHITESPACE (X.693 27, 39) rule out.
bool restrictsSpace(const ValueFrame& frame)
{
    return frame.stands(inList) ||
           (frame.info().is(VYR_EXER_WHITESPACE_REPLACE, VYR_EXER_WHITESPACE_COLLAPSE) && !frame.stands(isEmbeddedText));
}

// Walks units of 1, 2 or 4 octets, so narrow and wide strings share the rules. Under WHITESPACE
// replace only line breaks and tabs are refused, under collapse also spaces that lead, trail or
// follow another, and in a list any space at all.
[[gnu::noinline]] void checkSpace(const ValueFrame& frame, int width)
{
    const Encoder& encoder = frame.encoder;
    const bool collapses = frame.info().is(VYR_EXER_WHITESPACE_COLLAPSE);
    // Starting as true makes a leading space look like a repeated one. Under collapse "a b"
    // passes, " a" fails at i = 0, "a  b" at i = 2, and "a " because i + 1 equals the count.
    bool followsSpace = true;
    for (std::size_t i = 0; i < frame.item.count; ++i) {
        const std::uint64_t character = loadUnsigned(frame.item.data + i * static_cast<std::size_t>(width), width);
        const bool breaksLine = character == '\t' || character == '\n' || character == '\r';
        if (character < ' ' && frame.info().has(VYR_EXER_TEXT)) encoder.fail(Row::xmlBadStringCharacter, character);
        // Tested before the plain line break rule, so a tab in a list meets the row about lists
        // first.
        if ((breaksLine || character == ' ') && frame.stands(inList)) encoder.fail(Row::exerListSpace);
        if (breaksLine) encoder.fail(Row::xmlBadStringCharacter, character);
        if (collapses && character == ' ' && (followsSpace || i + 1 == frame.item.count))
            encoder.fail(Row::exerWhitespaceCollapse);
        followsSpace = character == ' ';
    }
}

// Times and IRIs that are held as character strings.
[[gnu::noinline]] void checkSyntax(const ValueFrame& frame)
{
    const VyrTypeEntry& entry = *frame.type.entry;
    VyrGlobal& world = frame.encoder.world;
    if (holdsIri(entry)) checkIri(world, frame.item.text(), iriForm(entry.subKind));
    if (holdsClockTime(entry) && frame.type.plan->form == Form::text)
        checkTimeText(world, frame.item.text(), timeType(entry.subKind));
}

// Expects frame.item to be set, since the variants read their text from there. Attributes and
// elements that the value itself holds, and base64, branch off before the white space check, which
// therefore covers ordinary text alone.
inline void writeNarrow(ValueFrame& frame, int base64Variant, int textVariant)
{
    if (frame.stands(isAnyAttribute)) return callVariant(frame, VYR_EXER_VARIANT_ANY_ATTRIBUTE);
    if (frame.info().is(VYR_EXER_ANY_ELEMENT)) return callVariant(frame, VYR_EXER_VARIANT_ANY_ELEMENT);
    if (frame.info().is(VYR_EXER_BASE64)) return callVariant(frame, base64Variant);
    if (restrictsSpace(frame)) checkSpace(frame, 1);
    callVariant(frame, textVariant);
}

int widthOf(const ValueFrame& frame) { return frame.type.plan->unit == Unit::character2 ? 2 : 4; }

} // namespace

// Returns a view of the value's own storage, not a copy, after comparing its length with the bound
// and with the units really there.
Item checkedData(const ValueFrame& frame)
{
    const VyrTypeEntry& entry = *frame.type.entry;
    const Form form = frame.type.plan->form;
    const Piece piece = onlyPiece(frame.value(), form);
    // A negative bound means none. Text form needs room for its terminator: with a bound of 10, 9
    // characters pass and 10 give 11 > 10, while the other forms may hold 10.
    if (entry.bound >= 0 && piece.length + (form == Form::text) > static_cast<std::uint64_t>(entry.bound)) {
        // A value stored in place that exceeds its bound is refused whatever the settings; behind
        // a pointer it is refused only when checksSize asks for it.
        const bool isInPlace = form != Form::pointer && !frame.type.plan->isPointer;
        if (isInPlace || checksSize(frame)) frame.encoder.fail(Row::sizeExceeded, piece.length);
    }
    if (piece.units < piece.length) raiseNoOctets(frame.encoder.world, piece.object);
    // Must precede the conversion to size_t below, which could cut off a larger count where size_t
    // is narrower.
    if (piece.units > PTRDIFF_MAX) frame.encoder.fail(Row::sizeExceeded, piece.length);
    return {piece.data, static_cast<std::size_t>(piece.units)};
}

void writeText(const ValueFrame& frame, std::string_view utf8)
{
    if (isPlainText(asOctets(utf8))) return frame.encoder.out.put(utf8);
    writeEscaped(frame.encoder.out, asOctets(utf8), true, styleOf(frame));
}

} // namespace vyr::exer::encode

using namespace vyr;
using namespace vyr::exer::encode;

void _vyr_eex_unbnd_char(VyrExerEncFrame* frame)
{
    // The item has to be set first: both checkSyntax and the variants work on it and not on the
    // frame's address.
    frame->item = dataOf(*frame);
    const VyrTypeEntry& entry = *frame->type.entry;
    if ((holdsClockTime(entry) || holdsIri(entry)) && frame->encoder.isChecking()) checkSyntax(*frame);
    if (frame->type.plan->form == Form::pointer)
        writeNarrow(*frame, VYR_EXER_VARIANT_BASE64_UNBND_CHAR, VYR_EXER_VARIANT_UNBND_CHAR);
    else
        writeNarrow(*frame, VYR_EXER_VARIANT_BASE64_NLLTRM_CHAR, VYR_EXER_VARIANT_NLLTRM_CHAR);
}

void _vyr_eex_pad_char(VyrExerEncFrame* frame)
{
    const Item array = dataOf(*frame);
    // Padding is cut off before anything is checked or written, so it can't break the white space
    // rules. A value of nothing but padding leaves a count of 0 and writes no content.
    frame->item = {array.data, withoutPadding(array.octets()).size()};
    if (frame->item.count != 0) writeNarrow(*frame, VYR_EXER_VARIANT_BASE64_PAD_CHAR, VYR_EXER_VARIANT_PAD_CHAR);
}

void _vyr_eex_normal_unbnd_char(VyrExerEncFrame* frame)
{
    // The same shortcut as in writeText, except that the octets may not be UTF-8 here, so the type
    // entry decides how they are read.
    const Octets text = frame->item.octets();
    if (isPlainText(text)) return frame->encoder.out.put(text);
    writeEscaped(frame->encoder.out, text, holdsUtf8(*frame->type.entry), styleOf(*frame));
}

void _vyr_eex_base64_unbnd_char(VyrExerEncFrame* frame)
{
    writeCharactersAsBase64(frame->encoder.out, frame->item.octets(), isUtf8String(*frame->type.entry));
}

void _vyr_eex_4byte_char(VyrExerEncFrame* frame)
{
    // As text it would stand in the start tag outside any quotes, unchecked.
    if (frame->stands(isAnyAttribute)) frame->encoder.fail(Row::notImplementedYet);
    // From here on item.count is in characters, not octets; checkSpace and the wide writers
    // multiply by widthOf to find the next one.
    frame->item = dataOf(*frame);
    if (frame->info().is(VYR_EXER_BASE64)) return callVariant(*frame, VYR_EXER_VARIANT_BASE64_WIDE_CHAR);
    if (restrictsSpace(*frame)) checkSpace(*frame, widthOf(*frame));
    callVariant(*frame, VYR_EXER_VARIANT_WIDE_CHAR);
}

void _vyr_eex_normal_4byte_char(VyrExerEncFrame* frame)
{
    writeWideCharacters(frame->encoder.out, frame->item.data, frame->item.count, widthOf(*frame), styleOf(*frame));
}

void _vyr_eex_base64_4byte_char(VyrExerEncFrame* frame)
{
    writeWideCharactersAsBase64(frame->encoder.out, frame->item.data, frame->item.count, widthOf(*frame));
}

void _vyr_eex_utc_time(VyrExerEncFrame* frame)
{
    writeTime(frame->encoder.out, load<VyrTimeStruct>(frame->at), timeTypeOfStruct(*frame->type.entry));
}

void _vyr_eex_unbnd_objid(VyrExerEncFrame* frame)
{
    const TypePlan& plan = *frame->type.plan;
    const bool isPointedTo = formOf(*frame->type.entry) == Form::pointer;
    // A null data pointer is accepted only if the value counts as empty. isEmpty stands last, so
    // it runs just for null pointers, and the failure comes before writeObjectIdentifier walks the
    // value.
    if (isPointedTo && !loadPointer(frame->at + plan.dataOffset) && !isEmpty(frame->encoder.world, frame->type, frame->at))
        frame->encoder.fail(Row::nullInInput);
    writeObjectIdentifier(frame->encoder.out, frame->value());
}
// The linked and the encoded form need no code of their own: the form is taken from the type
// entry, and frame->value() serves them all.
void _vyr_eex_link_objid(VyrExerEncFrame* frame) { _vyr_eex_unbnd_objid(frame); }
void _vyr_eex_encoded_objid(VyrExerEncFrame* frame) { _vyr_eex_unbnd_objid(frame); }

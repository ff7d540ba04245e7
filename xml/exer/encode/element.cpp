/*
 * Writes a value whose element needs more than a plain start and end tag. Control enters at
 * writeAnyElement, which settles whether there is an element, sets the line and indent, and then
 * writes either the bare content or a tagged element. A tagged element comes back here when it
 * needs a namespace or its value must be inspected for attributes and emptiness. Namespace depth,
 * indent and the frame's embedded texts are shared state, so depth and indent are put back before
 * returning, and embedded texts are taken out of the frame while an element's content is written.
 */
#include "xml/exer/encode/element.hpp"

namespace vyr::exer::encode {
namespace {

// An element that the value holds as text, tags and all.
bool isStoredElement(const ValueFrame& frame)
{
    if (!frame.info().is(VYR_EXER_ANY_ELEMENT, VYR_EXER_USE_TYPE)) return false;
    if (frame.info().is(VYR_EXER_ANY_ELEMENT)) return true;
    // Under USE-TYPE the alternative decides: one that was kept as unknown, or is stored whole,
    // brings its own tags. A bad selector counts as not stored here and is left for the writing to
    // report.
    const Component* const alternative = findAlternative(frame.type, frame.at);
    return alternative && (alternative->plan->holdsUnknown || isStoredWhole(frame, *alternative));
}

// The element of a CHOICE's alternative is the item of the list, and stands where the item would.
bool isChoiceItem(const ValueFrame& frame)
{
    const Info info = frame.info();
    return frame.type.plan->family == Family::choice && frame.parent && frame.parent->info().has(VYR_EXER_TAGGED_ITEMS) &&
           !(info.is(VYR_EXER_MODIFIED_ENCODINGS) && info.is(VYR_EXER_UNTAGGED));
}

void putComment(const ValueFrame& frame, const char* text)
{
    if (text && !frame.stands(inAttribute)) frame.encoder.out.put(std::string_view{text});
}

// A long run of <NULL/> items would otherwise stay on one line.
[[gnu::noinline]] void writeOmitted(ValueFrame& frame)
{
    XmlWriter& out = frame.encoder.out;
    const bool isNullItem = frame.stands(isListElement) && frame.type.plan->family == Family::null;
    // The name plus 3 is the length of an empty element, 7 for <NULL/>. The break comes after this
    // item if another of the same length would no longer fit.
    if (isNullItem && mayBreakLines(frame) && out.isTooLong(frame.type.name.size() + 3)) out.newLine();
    if (frame.isBlank) out.put(' ');
}

inline void writeInside(ValueFrame& frame, bool isOmitted)
{
    const VyrExerTypeExtra* const extra = frame.info()->extra;
    if (extra) putComment(frame, extra->beforeValue);
    if (isOmitted)
        writeOmitted(frame);
    else
        frame.type.write(&frame);
    if (extra) putComment(frame, extra->afterValue);
}

} // namespace

void putNameSlowly(XmlWriter& out, std::string_view before, Prefix prefix, std::string_view name, std::string_view after)
{
    out.put(before);
    put(out, prefix, name);
    out.put(after);
}

void writeWithAttributes(ValueFrame& frame, bool inspectsValue)
{
    XmlWriter& out = frame.encoder.out;
    Namespaces& namespaces = frame.encoder.namespaces;
    const std::uint32_t depth = namespaces.depth();
    const Binding binding = namespaces.ofElement(frame.nsIndex);
    putName(out, "<", binding.prefix, frame.name, "");
    if (namespaces.rootIsDue()) namespaces.declareOnRoot();
    namespaces.declare(binding);

    // Attributes and namespace declarations must be out before the start tag is closed.
    // writeAttributes also tells whether the content is left out.
    const bool isOmitted = inspectsValue && writeAttributes(frame);
    // The short form has no inside, so a blank or a comment next to the value needs both tags.
    if (isOmitted && !frame.isBlank && !frame.info().extra().beforeValue && !frame.info().extra().afterValue) {
        out.put("/>");
        writeOmitted(frame);
    } else {
        out.put('>');
        writeInside(frame, isOmitted);
        putName(out, "</", binding.prefix, frame.name, ">");
    }
    // Ends the scope of the prefixes declared for this element, so that siblings do not rely on
    // them.
    namespaces.leave(depth);
}

bool writeAnyElement(ValueFrame& frame, bool startsLine)
{
    XmlWriter& out = frame.encoder.out;
    const bool isStored = isStoredElement(frame);
    // The stored text has its own tags, and a name here would wrap it in a second element.
    if (isStored) frame.name = {};
    const bool hasElement = isStored || !frame.name.empty();
    if (hasElement) checkMarkupFits(frame);

    const std::uint32_t indent = out.indent;
    if (startsLine && (hasElement || isChoiceItem(frame))) {
        // A deferred encoding is a document with a layout of its own.
        out.indent = frame.type.isDeferred && hasEncoding(openTypeParts(frame.value())) ? 0 : indent + 2;
        out.newLine();
    }
    const VyrExerTypeExtra* const extra = frame.info()->extra;
    if (extra) putComment(frame, extra->beforeTag);

    // An element takes the texts away from its content and writes the next one after its end tag.
    // Without an element the frame keeps them, for the elements inside to use.
    EmbeddedValues* const embedded = hasElement ? std::exchange(frame.embedded, nullptr) : nullptr;
    // An item of a LIST can't be empty.
    const bool mayBeEmpty = !isStored && !frame.stands(inList) && !(frame.embedded && lacksElements(*frame.embedded));
    if (frame.name.empty())
        writeInside(frame, mayBeEmpty && omitsContent(frame));
    else if (frame.type.isDeferred)
        writeInside(frame, false);
    else
        writeTagged(frame);

    if (embedded) writeNextText(*embedded);
    if (extra) putComment(frame, extra->afterTag);
    out.indent = indent;
    // A value without tags still reports elements that its content wrote, which callers use for
    // line ends.
    return hasElement || frame.hasChildElements;
}

void writeBlankOrFail(ValueFrame& frame)
{
    if (frame.info().is(VYR_EXER_EMBED_VALUES) || !mayBeBlank(frame)) frame.encoder.fail(Row::exerDefaultForEmpty);
    frame.encoder.out.put(' ');
}

} // namespace vyr::exer::encode

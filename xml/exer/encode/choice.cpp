// The content of a CHOICE. Under USE-TYPE (X.693 37) and USE-UNION (38) the alternative has no element of its own.
#include "xml/exer/encode/element.hpp"

namespace vyr::exer::encode {

// Never yields null: a selector that matches no alternative is reported as an error, and the
// dereference below relies on fail not returning.
const Component& alternativeOf(const ValueFrame& choice)
{
    const Component* const alternative = findAlternative(choice.type, choice.at);
    if (!alternative) choice.encoder.fail(Row::badChoiceSelector, choice.value().length());
    return *alternative;
}

// Plan numbers begin at 1 and mayCarryTypeAttribute counts from 0, so the alternative numbered 1
// is asked for as 0. The compatibility flag lifts the UNTAGGED and ATTRIBUTE exclusion, but not
// this second condition.
bool mayIdentify(const VyrGlobal& world, const Type& choice, const Component& alternative)
{
    return (!choice.info.is(VYR_EXER_UNTAGGED, VYR_EXER_ATTRIBUTE) || world.compatFlags & VYR_COMPAT_IDENTIFY_ALL_UNIONS) &&
           choice.info.mayCarryTypeAttribute(alternative.plan->number - 1);
}

namespace {

// holder stands at the alternative's place, but the CHOICE's own frame takes the embedded text
// that follows and is marked as having a child element.
[[gnu::noinline]] void writeUnknownAlternative(ValueFrame& whole, const ValueFrame& holder)
{
    XmlWriter& out = whole.encoder.out;
    const bool hasOwnLine = mayBreakLines(whole) && !whole.info().is(VYR_EXER_USE_TYPE);
    if (hasOwnLine) out.beginOwnLines();
    writeKeptAlternative(holder);
    if (hasOwnLine) out.endOwnLines();
    if (whole.embedded) writeNextText(*whole.embedded);
    whole.hasChildElements = true;
}

void writeAlternative(ValueFrame& whole, const Component& alternative)
{
    const Info info = whole.info();
    Frame part{whole.encoder.world, VYR_FRAME_FIELD};
    part.enter(*alternative.plan);
    // The alternative is written where the CHOICE stands, so the limits of an attribute, a list or
    // mixed content still hold for it. Other context flags are not passed on.
    const unsigned inherited = whole.context & (inAttribute | inList | inMixedContent);
    ValueFrame frame{whole, *alternative.type, whole.at + alternative.plan->offset,
                     inherited | (info.is(VYR_EXER_USE_UNION) ? inSharedElement : 0u)};
    if (alternative.plan->holdsUnknown) return writeUnknownAlternative(whole, frame);
    frame.embedded = whole.embedded;
    // When the type names its alternatives otherwise, the name stays empty and writeElement puts
    // no tags around the content.
    if (!namesByType(whole.type)) frame.name = alternative.elementName;

    const Info outer = whole.parent ? whole.parent->info() : Info{};
    const bool startsLine = mayBreakLines(whole) && !isBareItem(whole) && !whole.stands(inAttribute | inList);
    whole.hasChildElements = writeElement(frame, startsLine);

    // The line end after the alternative puts the end tag that follows on its own line.
    const bool endsOwnElement = !info.is(VYR_EXER_UNTAGGED) && !namesByType(whole.type) && !outer.is(VYR_EXER_USE_NIL);
    // A line end would become part of the last embedded text.
    const bool endsChildren =
        info.is(VYR_EXER_USE_TYPE) && whole.hasChildElements && !alternative.type->info.is(VYR_EXER_EMBED_VALUES);
    if (startsLine && (endsOwnElement || endsChildren)) whole.encoder.out.newLine();
}

} // namespace
} // namespace vyr::exer::encode

using namespace vyr::exer::encode;

void _vyr_eex_choice(VyrExerEncFrame* frame)
{
    // Output is measured because emptiness may arise at any depth. Writing nothing would be read
    // as the default, so a space or an error must take its place.
    const std::size_t before = frame->encoder.out.written();
    writeAlternative(*frame, alternativeOf(*frame));
    if (frame->info().extra().defaultForEmpty && frame->encoder.out.written() == before) writeBlankOrFail(*frame);
}

// SET OF and SEQUENCE OF, in every form.
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "xml/xer/encode/encoder.hpp"

using namespace vyr;
using namespace vyr::xer::encode;

namespace {

// BOOLEAN, ENUMERATED and NULL items share lines.
bool fillsLines(const Type& item)
{
    const Family family = item.plan->family;
    return family == Family::boolean || family == Family::enumerated || family == Family::null;
}

// Runs before the item is written, so the last item of a line may run past the limit. A NULL item
// is a single empty tag, which has as many characters as an end tag, so that length tells
// beforehand whether it fits.
[[gnu::noinline]] void wrapFullLine(const Element& item)
{
    Encoder& out = item.out;
    const bool isNull = item.type->plan->family == Family::null;
    if (out.column() >= out.lineLimit() || (isNull && out.isTooLong(item.type->name.endTagLength()))) out.newLine();
}

[[gnu::always_inline]] inline void writeItems(const Element& list, const Elements& elements, const Name& name, bool isSorted)
{
    Encoder& out = list.out;
    const Type& type = *list.type->element;
    const bool sharesLines = !out.isCompact() && fillsLines(type);
    Frame path{out.world(), VYR_FRAME_ELEMENT};
    path.enter(list.type->elementField, 0, type.entry());
    Element item{out, &type, &name};

    if (sharesLines) out.beginOwnLines();
    if (isSorted) out.beginParts();
    for (auto element = elements.begin(); element != elements.end(); ++element) {
        // Must come before valueInPlace, which raises on a NULL pointer, so that the error is
        // reported for this item and not for the one before.
        path.enterNextElement();
        item.at = valueInPlace(out, type, element.place());
        if (sharesLines) wrapFullLine(item);
        writePart(item, sharesLines ? Start::sameLine : Start::newLine);
        if (isSorted) out.endPart();
    }
    if (isSorted) out.endParts(false);
    sharesLines ? out.endOwnLines() : out.newLine();
}

// A linked list is only counted when its length matters.
void checkCount(const Element& list, const Elements& elements)
{
    const Type& type = *list.type;
    if (type.plan->links == Links::none) return checkLength(list.out, type, list.value().length());
    // Clipped to one above the limit, which is enough to exceed it: with a limit of 4, nine items
    // are checked and reported as 5. The sum can't wrap, since UINT64_MAX is excluded here.
    if (type.limit != UINT64_MAX) checkLength(list.out, type, std::min(elements.count(), type.limit + 1));
}

void writeList(const Element& list)
{
    Encoder& out = list.out;
    const Type& type = *list.type;
    const Elements elements{list.value()};
    if (!elements.missing()) checkCount(list, elements);
    if (elements.begin() == elements.end()) return list.writeEmpty();
    // Precedes the items because their records follow one level deeper. A linked list is traced
    // with 0, which spares a walk through it.
    if (out.isTracing) traceParts(list, TraceRecord::About::count, type.plan->links == Links::none ? elements.count() : 0);

    // X.693 9.7: the items of a SET OF in the order of their texts.
    const bool isSorted = out.isCanonical && type.plan->family == Family::setOf && ++elements.begin() != elements.end();
    // itemName may build the name in here and return a reference to it, so this must live until
    // writeElement has returned.
    std::optional<Name> room;
    const Name& name = type.mayRenameElements ? itemName(out.world(), *type.element, room) : type.elementName;
    list.writeElement([&] { writeItems(list, elements, name, isSorted); });
}

} // namespace

// The plan's links tell the forms apart, so one body serves all three.
void _vyr_ex_unbnd_seqof(VyrXerEncFrame* frame) { writeList(*frame); }
void _vyr_ex_link_seqof(VyrXerEncFrame* frame) { writeList(*frame); }
void _vyr_ex_dlink_seqof(VyrXerEncFrame* frame) { writeList(*frame); }

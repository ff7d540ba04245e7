// SEQUENCE (X.690 8.9).
//
// An element is matched against the next component, then against those after it for as long as they are optional. When that
// finds none, the control table's lookup lists tell whether it belongs to one after all, is an unknown addition, or is an
// error.
#include <algorithm>

#include "ber/decode/structure.hpp"
#include "core/table/fields.hpp"
#include "core/table/tag_lookup.hpp"
#include "vyr/world_block.h"

namespace vyr::ber::decode {
namespace {

bool beginsWith(const Component& component, std::uint16_t tag)
{
    return component.tag == tag || (component.isUntaggedChoice && component.ber->numberOf(tag) != 0);
}

struct Match
{
    const Component* next; // those before it can't come any more
    bool isFound;          // the element is that of next; otherwise it has been skipped, kept or refused
};

// A position is the number of the component that may come next.
class SequenceMismatches : Mismatches
{
public:
    using Mismatches::Mismatches;

    // hasUnknown: whether an element has been kept or skipped as an addition.
    [[gnu::noinline]] Match lookUp(const Component* next, Header header, bool& hasUnknown);
    [[gnu::cold]] void reportMissing(const Component* next);

private:
    unsigned positionOf(const Component* next) const { return static_cast<unsigned>(next - type_.berComponents) + 1; }
    unsigned holder() const { return type_.holder ? type_.holder->number : 0; }

    // The table has a lookup list for each position, or else the application gives a tag for each component.
    bool hasLists() const { return (type_.dataOffset & 0xF800) == 0; }
    const std::uint16_t* lists() const { return decoder_.table.tags + type_.entry->subKind; }
    const std::uint16_t* componentTags() const { return decoder_.world.block->extParms->componentTags + type_.entry->subKind; }

    unsigned search(unsigned position, std::uint16_t tag) const;
    unsigned passUnknown(unsigned position, Header header, bool& hasUnknown);
    unsigned insertionPoint() const;
    bool passesForComponent(std::uint16_t tag) const;
    bool belongsToComponent(std::uint16_t tag) const;

    struct Expected
    {
        unsigned number = 0;   // of the component, if only one can come
        std::uint16_t tag = 0; // if it has only one
    };
    Expected expectedAt(unsigned position) const;
    [[gnu::cold]] void refuseAt(unsigned position, Header header);
};

// ---- Elements that the plan doesn't match ----

Match SequenceMismatches::lookUp(const Component* next, Header header, bool& hasUnknown)
{
    unsigned position = positionOf(next);
    if (header.isStrayEnd()) {
        skip(header);
        return {&component(position), false};
    }
    if (position == holder()) ++position;
    if (position <= count()) {
        const Component& expected = component(position);
        if (!expected.isRemoved && expected.ber->hasAnyTag) return {&expected, true};
        if (const unsigned number = search(position, header.tag())) return {&component(number), true};
    }
    if (type_.isExtensible)
        position = passUnknown(position, header, hasUnknown);
    else
        refuseAt(position, header);
    return {&component(position), false};
}

// Without lists: a mandatory addition that has not come ends the additions, for the sender's version is older.
unsigned SequenceMismatches::search(unsigned position, std::uint16_t tag) const
{
    if (hasLists()) return findTag(decoder_.table.tags, lists()[position - 1], tag);
    bool additionsEnd = false;
    for (unsigned number = position; number <= count(); ++number) {
        const Component& candidate = component(number);
        if (candidate.isAddition && additionsEnd) continue;
        if (componentTags()[number - 1] == tag) return number;
        if (candidate.mayBeLeftOut) continue;
        if (!candidate.isAddition) return 0;
        additionsEnd = true;
    }
    return 0;
}

// Keeps, skips or refuses what may be an addition of a newer version. Returns the position after it.
unsigned SequenceMismatches::passUnknown(unsigned position, Header header, bool& hasUnknown)
{
    const unsigned insertionPoint = this->insertionPoint();
    const bool isStrict = decoder_.has(STRICT_ENCODING_DECODING_RULES);
    const bool keeps = type_.holder != nullptr;
    if (position > insertionPoint) { // no addition can come here
        const bool isAfterLast = position > count();
        const bool keepsAnyway = isAfterLast && keeps && !isStrict && decoder_.world.compatFlags & VYR_COMPAT_KEEP_AFTER_LAST;
        if (!keepsAnyway) {
            isAfterLast || isStrict || belongsToComponent(header.tag()) ? refuse(header) : skip(header);
            return position;
        }
    }
    for (; position < insertionPoint && position <= count(); ++position) {
        if (component(position).mayBeLeftOut || position == holder()) continue;
        refuseAt(position, header);
        return position;
    }
    if (!hasUnknown && passesForComponent(header.tag())) {
        refuse(header);
        return position;
    }
    keeps ? keep(header) : skip(header);
    hasUnknown = true;
    return position;
}

// The component before which newer versions add theirs.
unsigned SequenceMismatches::insertionPoint() const
{
    if (type_.holder) return holder() + 1;
    if (!hasLists()) return componentTags()[count()];
    return lists()[0] != type_.entry->subKind + count() ? lists()[count()] : count() + 1;
}

// X.680 25.6 and 52.7: the first unknown addition never has the tag of an optional component directly before it. So this is
// that component, which comes too late. One that is kept would also be taken for it when the value is encoded without it, as
// DER does with a DEFAULT value. Behind the first, any tag may come again.
bool SequenceMismatches::passesForComponent(std::uint16_t tag) const
{
    unsigned first = type_.holder ? holder() : insertionPoint();
    while (first > 1 && component(first - 1).mayBeLeftOut) --first;
    if (first == holder()) ++first;
    const unsigned number = first <= count() ? search(first, tag) : 0;
    return number != 0 && number != holder() && !component(number).hasAnyTag;
}

// Behind the insertion point, where no addition can be, the tag alone tells a component that is out of its place.
bool SequenceMismatches::belongsToComponent(std::uint16_t tag) const
{
    return std::any_of(type_.berComponents, type_.berComponents + count(),
                       [tag](const Component& candidate) { return beginsWith(candidate, tag); });
}

// ---- Messages ----

SequenceMismatches::Expected SequenceMismatches::expectedAt(unsigned position) const
{
    if (position > count()) return {};
    if (!hasLists()) {
        const std::uint16_t tag = component(position).mayBeLeftOut ? 0 : componentTags()[position - 1];
        return tag ? Expected{position, tag} : Expected{};
    }
    const std::uint16_t* const list = decoder_.table.tags + lists()[position - 1];
    if (lists()[position - 1] == 0 || list[0] == 0) return {};
    for (unsigned pair = 1; pair < list[0]; ++pair)
        if (list[2 * pair + 2] != list[2]) return {};
    return {list[2], list[0] == 1 ? list[1] : std::uint16_t{0}};
}

void SequenceMismatches::refuseAt(unsigned position, Header header)
{
    const Expected expected = expectedAt(position);
    if (expected.number == 0) return refuse(header);
    part_.enter(component(expected.number));
    vyr::report(decoder_.world, expected.tag ? Row::tagMismatch : Row::tagNotRecognized,
                Detail::tag(header.tag(), expected.tag));
    skip(header);
}

// An extension addition group that has begun must be complete.
void SequenceMismatches::reportMissing(const Component* next)
{
    const unsigned position = positionOf(next);
    unsigned number = position;
    if (type_.isExtensible && position > 1 && component(position).field->flags & VYR_FIELD_GROUP) {
        for (; number <= count() && continuesGroup(*component(position - 1).field, *component(number).field); ++number)
            if (!component(number).mayBeLeftOut) report(Row::groupFieldMissing, component(number));
    }
    for (; number <= count(); ++number)
        if (!component(number).mayBeLeftOut && !component(number).isAddition) report(Row::fieldOmitted, component(number));
}

// ---- The routines ----

// Searches from next up to the first mandatory component. nullptr: only the lookup list can tell.
[[gnu::always_inline]] inline const Component* findComponent(const Component* next, std::uint16_t tag)
{
    for (; !beginsWith(*next, tag); ++next)
        if (!next->mayBeLeftOut) return nullptr;
    return next;
}

// An untagged ANY or open type takes every element when it is the next component. Further ahead it only gets what the lookup
// list gives to no other.
bool takesAsNext(const Component& next, std::uint16_t tag) { return (next.hasAnyTag && tag != 0) || next.tag == tag; }

// For components that have not come. The value can't tell that: a linked list that came empty is NULL too.
[[gnu::noinline]] void fillDefaults(Decoder& decoder, const Component* first, const Component* end, std::uint8_t* value)
{
    for (; first < end; ++first)
        if (first->setsDefault) setDefault(decoder.world, *first, value);
}

[[gnu::always_inline]] inline void readComponents(Decoder& decoder, const Type& type, Header header, std::uint8_t* value,
                                                  Kept* kept)
{
    Level level{decoder, header};
    NoUnwind<Frame> part{decoder.world, VYR_FRAME_FIELD};
    const Component* next = type.berComponents;
    bool hasUnknown = false;
    for (;;) {
        for (; const Header element = decoder.input.expect(next->identifier); ++next) {
            next->markPresent(value);
            readPart(decoder, *next, element, value, *part);
        }
        const Header element = level.next(*part);
        if (!element) break;
        if (!takesAsNext(*next, element.tag())) {
            Match match{findComponent(next, element.tag()), true};
            if (!match.next) match = SequenceMismatches{decoder, type, value, *part, kept}.lookUp(next, element, hasUnknown);
            if (type.setsDefaults) fillDefaults(decoder, next, match.next, value);
            next = match.next;
            if (!match.isFound) continue;
        }
        readComponent(decoder, *next++, element, value, *part);
    }
    if (next->field) {
        if (type.setsDefaults) fillDefaults(decoder, next, type.berComponents + type.componentCount, value);
        if (!next->mayEndBefore) SequenceMismatches{decoder, type, value, *part, kept}.reportMissing(next);
    }
    if (kept && *kept) (*kept)->finish();
    part.end();
    level.leave();
}

void readSequence(Decoder& decoder, const Type& type, Header header, std::uint8_t* value)
{
    readComponents(decoder, type, header, value, nullptr);
}

void readSequenceWithHolder(Decoder& decoder, const Type& type, Header header, std::uint8_t* value)
{
    Kept kept;
    readComponents(decoder, type, header, value, &kept);
}

} // namespace

Reader* sequenceReader(const Type& type)
{
    return type.holder ? scoped<readSequenceWithHolder>(type) : scoped<readSequence>(type);
}

} // namespace vyr::ber::decode

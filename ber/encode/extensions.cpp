// Additions and alternatives that a decoder did not know, and has kept as encodings.
#include <algorithm>

#include "ber/encode/stored.hpp"
#include "ber/encode/strings.hpp"
#include "coder/encode/stored_ber.hpp"
#include "core/model/elements.hpp"
#include "core/table/fields.hpp"
#include "core/table/tag_lookup.hpp"

namespace vyr::ber::encode {
namespace {

// The holder's second component: a list of encodings, or one.
Value keptIn(const Type& type, const Value& holder)
{
    const Component& kept = type.berComponents[1];
    return valueIn(holder.world, *kept.entry, holder.at + kept.offset);
}

// ---- What came by other rules ----

bool beginsWith(const Type& type, std::uint16_t tag)
{
    if (!type.tags.empty()) return type.tags[0] == tag;
    return type.family == Family::choice &&
           std::ranges::any_of(std::span{type.berComponents, type.componentCount}, [tag](const Component& alternative) {
               return !alternative.isRemoved && !alternative.holdsUnknown && beginsWith(*alternative.ber, tag);
           });
}

// Whether a decoder takes an element in the place of this component for another one. In a SEQUENCE that may be any neighbour up
// to one that must be there.
bool isTakenForAnother(const Context& context, const Type& type, const Component& component, std::uint16_t tag)
{
    const Component* const begin = type.berComponents;
    if (type.entry->kind == VYR_KIND_SET || type.family == Family::choice) {
        const unsigned found = findTag(context.world.walkTable->tags, type.entry->subKind, tag);
        return found != 0 && begin + found - 1 != &component && !begin[found - 1].isRemoved;
    }
    const Component* const end = begin + type.componentCount;
    const auto mayBeAbsent = [](const Component& one) { return one.holdsUnknown || mayBeLeftOut(*one.field); };
    const Component* first = &component;
    while (first != begin && mayBeAbsent(first[-1])) --first;
    const Component* const last = std::find_if_not(&component, end, mayBeAbsent);
    return std::any_of(first, last == end ? end : last + 1, [&](const Component& other) {
        return &other != &component && !other.isRemoved && beginsWith(*other.ber, tag);
    });
}

// An untagged CHOICE shares its place with the components around it.
bool isTakenForKnown(const Context& context, std::uint16_t tag)
{
    for (const VyrFrame* whole = context.world.frames->parent; whole->kind == VYR_FRAME_FIELD; whole = whole->parent) {
        const Type& type = context.typeOf(*whole->type);
        if ((type.family != Family::choice && type.family != Family::structure) || whole->number < 1) return false;
        if (isTakenForAnother(context, type, type.berComponents[whole->number - 1], tag)) return true;
        if (type.family != Family::choice || !type.tags.empty()) return false;
    }
    return false;
}

template <Order order>
void putKept(Encoder<order>& encoder, const Value& kept)
{
    const Octets encoding = dataOf(kept, Form::pointer).octets();
    if (!encoding.empty()) refuseForeign(encoder, encoding);
    encoder.out.put(encoding);
    if (encoder.trace) traceUnknown(*encoder.trace, kept.type, encoding);
}

// When a SET is sorted, each addition is a component of its own (X.690 10.3).
template <bool isSorted, Order order>
void putAdditions(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    const std::size_t before = encoder.out.written();
    if (const Value holder = valueIn(encoder.world, *type.entry, place)) {
        for (const Value addition : Elements{keptIn(type, holder), order}) {
            if (isSorted && encoder.out.written() != before) encoder.out.endPart();
            putKept(encoder, addition);
        }
    }
    if (encoder.out.written() == before) reportEmpty(encoder.world);
}

template <Order order>
void putAlternative(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    const Value holder = valueIn(encoder.world, *type.entry, place);
    if (!holder) raise(encoder.world, Row::nullInInput);
    const std::size_t before = encoder.out.written();
    putKept(encoder, keptIn(type, holder));
    if (encoder.out.written() == before) reportEmpty(encoder.world);
}

} // namespace

constinit const Routine writeUnknownAdditions{putAdditions<false>, putAdditions<false>};
constinit const Routine writeUnknownAdditionsSorted{putAdditions<true>, putAdditions<true>};
constinit const Routine writeUnknownAlternative{putAlternative, putAlternative};

void refuseForeign(const Context& context, Octets encoding)
{
    if (!isOneBerValue(encoding) || isTakenForKnown(context, tagOf(encoding))) raise(context.world, Row::misencodedValue);
}

} // namespace vyr::ber::encode

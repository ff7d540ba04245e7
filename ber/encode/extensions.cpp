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

Octets encodingOf(const Value& kept) { return dataOf(kept, Form::pointer).octets(); }

// ---- Elements that a peer may have chosen ----
//
// What is kept encoded goes out unread. It may be any element but one that a BER decoder would read, in its place, as a
// component that it knows: nobody has checked it as that.

bool beginsWith(const Type& type, std::uint16_t tag)
{
    if (!type.tags.empty()) return type.tags[0] == tag;
    return type.family == Family::choice &&
           std::ranges::any_of(std::span{type.berComponents, type.componentCount}, [tag](const Component& alternative) {
               return !alternative.holdsUnknown && beginsWith(*alternative.ber, tag);
           });
}

// For an element in the place of this component. In a SEQUENCE it may be taken for one of those before it as far back as they
// may be absent, unless an unknown element stands between, and for those behind it up to one that must come.
bool isTakenForAnother(const Context& context, const Type& type, const Component& component, std::uint16_t tag,
                       bool isBehindUnknown)
{
    const Component* const begin = type.berComponents;
    if (type.entry->kind == VYR_KIND_SET || type.family == Family::choice) {
        const unsigned found = findTag(context.world.walkTable->tags, type.entry->subKind, tag);
        return found != 0 && begin + found - 1 != &component;
    }
    const auto mayBeAbsent = [](const Component& one) { return one.holdsUnknown || mayBeLeftOut(*one.field); };
    const Component* next = &component;
    while (!isBehindUnknown && next != begin && mayBeAbsent(next[-1])) --next;
    for (; next != begin + type.componentCount; ++next) {
        if (next != &component && !next->holdsUnknown && beginsWith(*next->ber, tag)) return true;
        if (next >= &component && !mayBeAbsent(*next)) break;
    }
    return false;
}

// An untagged CHOICE shares its place with the components around it.
bool isTakenForKnown(const Context& context, std::uint16_t tag, bool isBehindUnknown)
{
    for (const VyrFrame* whole = context.world.frames->parent; whole->kind == VYR_FRAME_FIELD; whole = whole->parent) {
        const Type& type = context.typeOf(*whole->type);
        if ((type.family != Family::choice && type.family != Family::structure) || whole->number < 1) return false;
        if (isTakenForAnother(context, type, type.berComponents[whole->number - 1], tag, isBehindUnknown)) return true;
        if (type.family != Family::choice || !type.tags.empty()) return false;
    }
    return false;
}

// ---- The routines ----

template <Order order>
void putKept(Encoder<order>& encoder, const Value& kept)
{
    const Octets encoding = encodingOf(kept);
    encoder.out.put(encoding);
    if (encoder.trace) traceUnknown(*encoder.trace, kept.type, encoding);
}

// An untagged ANY or open type before the holder takes the first addition in its place, whatever its tag, unless it is there.
bool isTakenForAny(const Context& context, const std::uint8_t* holderPlace)
{
    const VyrFrame& whole = *context.world.frames->parent;
    const Type& type = context.typeOf(*whole.type);
    const Component* next = &type.berComponents[whole.number - 1];
    const std::uint8_t* const value = holderPlace - next->offset;
    while (next != type.berComponents && !next[-1].isPresent(value)) {
        const Type& absent = *(--next)->ber;
        if (absent.tags.empty() && (absent.family == Family::any || absent.family == Family::openType)) return true;
    }
    return false;
}

void refuseForeignIn(const Context& context, const Value& additions, const std::uint8_t* holderPlace)
{
    bool isBehindUnknown = false;
    for (const Value addition : Elements{additions}) {
        const Octets encoding = encodingOf(addition);
        if (encoding.empty()) continue;
        refuseForeign(context, encoding, isBehindUnknown);
        if (!isBehindUnknown && isTakenForAny(context, holderPlace)) raise(context.world, Row::misencodedValue);
        isBehindUnknown = true;
    }
}

// When a SET is sorted, each addition is a component of its own (X.690 10.3).
template <bool isSorted, Order order>
void putAdditions(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    const std::size_t before = encoder.out.written();
    if (const Value holder = valueIn(encoder.world, *type.entry, place)) {
        const Value additions = keptIn(type, holder);
        refuseForeignIn(encoder, additions, place);
        for (const Value addition : Elements{additions, order}) {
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
    const Value alternative = keptIn(type, holder);
    refuseForeign(encoder, encodingOf(alternative));
    putKept(encoder, alternative);
    if (encoder.out.written() == before) reportEmpty(encoder.world);
}

} // namespace

constinit const Routine writeUnknownAdditions{putAdditions<false>, putAdditions<false>};
constinit const Routine writeUnknownAdditionsSorted{putAdditions<true>, putAdditions<true>};
constinit const Routine writeUnknownAlternative{putAlternative, putAlternative};

void refuseForeign(const Context& context, Octets encoding, bool isBehindUnknown)
{
    if (encoding.empty()) return;
    if (!isOneBerValue(encoding) || isTakenForKnown(context, tagOf(encoding), isBehindUnknown))
        raise(context.world, Row::misencodedValue);
}

} // namespace vyr::ber::encode

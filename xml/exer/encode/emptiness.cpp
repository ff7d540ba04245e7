// Whether a value has content, and what DEFAULT-FOR-EMPTY (X.693 23) makes of that. Nothing here writes.
#include <algorithm>

#include "core/primitives/named_bits.hpp"
#include "core/table/string_types.hpp"
#include "values/compare/compare.hpp"
#include "values/oid/iri.hpp"
#include "xml/exer/encode/encoder.hpp"

namespace vyr::exer::encode {
namespace {

// Named bits of which none is set make an empty list of names, unless that would mean the default.
bool isEmptyBitString(const Type& type, const Value& value)
{
    const Pieces pieces{value};
    const Piece bits = *pieces.begin();
    // A fixed form without named bits is the exception: with no bits at all it still doesn't count
    // as empty.
    if (bits.length == 0) return type.plan->form != Form::fixed || type.entry->index != 0;
    // Three named bits that are all 0 have no significant bit and count as empty. With a
    // DEFAULT-FOR-EMPTY they don't, and writeBitString puts the digit 0 for them. The units test
    // demands that the first piece holds the whole value, since no other piece is looked at.
    return type.entry->index != 0 && !type.info.extra().defaultForEmpty && bits.units == bits.length &&
           significantBits(bits.data, bits.units) == 0;
}

bool isEmptyContaining(VyrGlobal& world, const Type& type, const std::uint8_t* at)
{
    const Component& encoded = type.components.front();
    // The second component points to the value in decoded form. If it is set, there is something
    // to encode even when the encoded form is empty.
    if (type.components.size() > 1 && loadPointer(at + type.components[1].plan->offset)) return false;
    if (!isEmpty(world, *encoded.type, at + encoded.plan->offset)) return false;
    // An empty content would be read as the contained type's default, so it can't stand for the
    // empty value.
    if (encoded.type->info.extra().defaultForEmpty) raise(world, Row::exerDefaultForEmpty);
    return true;
}

// Some types have no empty value.
void checkEmpty(const ValueFrame& frame)
{
    const Encoder& encoder = frame.encoder;
    switch (frame.type.plan->family) {
        // The cases that fail have no break and rely on fail not returning.
        case Family::hugeInteger: encoder.fail(Row::misencodedValue);
        case Family::openType: encoder.fail(Row::emptyOpenType);
        case Family::any: encoder.fail(Row::emptyAny);
        case Family::objectIdentifier:
        case Family::encodedOid: encoder.fail(Row::oidTooLarge, 0);
        case Family::characterString:
            if (holdsIri(*frame.type.entry) && encoder.isChecking()) checkIri(encoder.world, "", Iri::relative);
            return;
        default: return;
    }
}

// Whether a decoder passes over white space in a value of the type.
bool ignoresSpace(const Type& type)
{
    switch (type.plan->family) {
        case Family::bitString: return type.plan->form != Form::fixed;
        case Family::octetString:
        case Family::setOf:
        case Family::sequenceOf: return true;
        case Family::characterString: return type.info.is(VYR_EXER_WHITESPACE_COLLAPSE, VYR_EXER_BASE64);
        default: return false;
    }
}

// The place of a list's element, when there is just one.
const std::uint8_t* onlyElement(const ValueFrame& list)
{
    const Elements elements{list.value()};
    auto element = elements.begin();
    if (element == elements.end()) return nullptr;
    const std::uint8_t* const place = element.place();
    return ++element == elements.end() ? place : nullptr;
}

// The default comes from owner, which may be a structure around the value in frame. Without a
// default, the question is simply whether the value is empty.
bool equalsDefaultOf(const ValueFrame& owner, const ValueFrame& frame)
{
    VyrGlobal& world = frame.encoder.world;
    const void* const& given = owner.info().extra().defaultForEmpty;
    if (!given) return isEmpty(world, frame.type, frame.at);
    // For a value whose head fits in a pointer's slot, the slot itself is the head and its address
    // is passed; otherwise the slot points to the value. given is a reference so that this address
    // is that of the slot in the type's data, not of a local copy.
    const bool isHead = !frame.type.plan->isPointer && standsInSlot(*frame.type.entry);
    return sameObject(frame.value(), valueAt(world, *frame.type.entry, isHead ? &given : given));
}

} // namespace

// The order of the tests matters: families with their own notion of emptiness are settled in the
// switch, and what is left is judged by its representation, first links, then text, then length,
// then fixed octets. A structure is empty when no component is sent, even if it has none.
bool isEmpty(VyrGlobal& world, const Type& type, const std::uint8_t* at)
{
    if (type.isNeverEmpty) return false;
    const TypePlan& plan = *type.plan;
    const Value value{world, *type.entry, at};
    switch (plan.family) {
        case Family::null: return true;
        case Family::structure:
            return std::ranges::none_of(type.components, [at](const Component& component) { return component.isSent(at); });
        case Family::bitString: return isEmptyBitString(type, value);
        case Family::any: return !loadPointer(at + plan.dataOffset) && value.length() == 0;
        case Family::objectIdentifier: return plan.links != Links::none ? !loadPointer(at) : load<std::uint16_t>(at) == 0;
        case Family::containing: return isEmptyContaining(world, type, at);
        case Family::openType: {
            const OpenTypeParts parts = openTypeParts(value);
            return !type.isDeferred && !parts.decoded && !hasEncoding(parts);
        }
        default: break;
    }
    // A linked value is empty when its first pointer is null, and this must come before the tests
    // that read octets at the same place.
    if (plan.links != Links::none) return !loadPointer(at);
    if (plan.form == Form::text) return *at == '\0';
    if (plan.form != Form::fixed) return value.length() == 0;
    // A fixed string is empty if it is all padding: four spaces are, a space followed by a letter
    // is not. A negative bound is taken as 0 octets, which also counts as empty.
    return std::all_of(at, at + std::max(type.entry->bound, 0),
                       [](std::uint8_t octet) { return octet == '\0' || octet == ' '; });
}

// Content here is what goes between the tags, so attributes are left out, as are the leading
// components and the one for any attributes.
bool isContent(const ValueFrame& whole, std::size_t index)
{
    const Component& component = whole.type.components[index];
    return index >= leadingComponents(whole.type) && index != whole.info().anyAttributesIndex() && !component.isAttribute &&
           component.isSent(whole.at);
}

// Answers true only if the value would leave no trace between the tags around it. A tagged CHOICE
// and a list without VYR_EXER_MAY_BE_EMPTY read frame.parent, so these need a frame with a parent.
bool addsNoContent(const ValueFrame& frame)
{
    const Info info = frame.info();
    const bool isUntagged = info.is(VYR_EXER_UNTAGGED);

    // A default or comments of its own may add content; writeElement decides that.
    const VyrExerTypeExtra& extra = info.extra();
    if (extra.defaultForEmpty || extra.beforeTag || extra.beforeValue || extra.afterValue || extra.afterTag) return false;

    switch (frame.type.plan->family) {
        case Family::structure:
            // With tags of its own the structure skips the loop and answers false. Untagged, it
            // adds nothing if each component that is content adds nothing.
            for (std::size_t i = 0; isUntagged && i < frame.type.components.size(); ++i)
                if (isContent(frame, i) && !addsNoContent(partOf(frame, frame.type.components[i]))) return false;
            return isUntagged;
        case Family::choice: {
            if (!isUntagged && !frame.parent->info().is(VYR_EXER_USE_NIL)) return false;
            const Component& alternative = alternativeOf(frame);
            // emptyAlternative counts from 0 and plan numbers from 1, so 0 matches the alternative
            // numbered 1. Another alternative is not accepted even if it is empty, since a decoder
            // could not tell which was meant.
            return info.choiceInfo() && info.choiceInfo()->emptyAlternative + 1u == alternative.plan->number &&
                   addsNoContent(partOf(frame, alternative));
        }
        case Family::setOf:
        case Family::sequenceOf:
            if (!info.has(VYR_EXER_MAY_BE_EMPTY) && frame.parent->type.plan->family != Family::choice) return false;
            return isEmpty(frame.encoder.world, frame.type, frame.at);
        default:
            if (!isUntagged || !isEmpty(frame.encoder.world, frame.type, frame.at)) return false;
            // An open type is spared because checkEmpty would refuse it outright.
            if (frame.type.plan->family != Family::openType) checkEmpty(frame);
            return true;
    }
}

bool isDefaultForEmpty(const ValueFrame& frame)
{
    const std::span<const Component> components = frame.type.components;
    if (frame.type.plan->family != Family::structure) return equalsDefaultOf(frame, frame);
    if (frame.info().is(VYR_EXER_EMBED_VALUES) && !components.empty()) {
        const ValueFrame texts = partOf(frame, components.front());
        const std::uint8_t* const text = onlyElement(texts);
        // The default belongs to the structure, so frame is the owner while the text is what gets
        // compared. With no text or several, the value is not the default.
        return text && equalsDefaultOf(frame, {texts, *texts.type.element, text, 0});
    }
    const std::size_t content = frame.info().contentIndex();
    // No single component makes up the content, so the structure is compared as a whole.
    if (content >= components.size()) return equalsDefaultOf(frame, frame);
    if (!components[content].isSent(frame.at)) return true;

    Frame part{frame.encoder.world, VYR_FRAME_FIELD};
    part.enter(*components[content].plan);
    ValueFrame value = partOf(frame, components[content]);
    // omitsContent must run before isBlank is read, as it gets the frame to work on. A value that
    // needs a space is not left out entirely and doesn't count.
    return frame.info().extra().defaultForEmpty ? equalsDefaultOf(frame, value) : omitsContent(value) && !value.isBlank;
}

// Returns whether the content is left out, and sets isBlank if a space must stand for it. For a
// list with default {1}, {1} is left out, {2} is written, and {} becomes one space, as nothing at
// all would mean {1}. A type in which white space counts has no such way out and fails.
bool settleEmptiness(ValueFrame& frame)
{
    const bool hasNoContent = isEmpty(frame.encoder.world, frame.type, frame.at);
    // Comes before the default is looked at, so a type without an empty value is refused in either
    // case.
    if (hasNoContent) checkEmpty(frame);
    if (!frame.info().extra().defaultForEmpty) return hasNoContent;
    if (isDefaultForEmpty(frame)) return true;
    if (!hasNoContent) return false;
    if (!ignoresSpace(frame.type)) frame.encoder.fail(Row::exerDefaultForEmpty);
    frame.isBlank = true;
    return true;
}

bool mayBeBlank(const ValueFrame& frame)
{
    if (isEmpty(frame.encoder.world, frame.type, frame.at)) return ignoresSpace(frame.type);
    if (frame.type.element) {
        const std::uint8_t* const element = onlyElement(frame);
        // The list can pass for a space only if its one element can; with several, there is no
        // single place for it.
        return element && mayBeBlank({frame, *frame.type.element, element, 0});
    }
    if (frame.type.plan->family == Family::choice) return mayBeBlank(partOf(frame, alternativeOf(frame)));
    for (std::size_t i = 0; frame.type.plan->family == Family::structure && i < frame.type.components.size(); ++i)
        if (isContent(frame, i)) return mayBeBlank(partOf(frame, frame.type.components[i]));
    return false;
}

} // namespace vyr::exer::encode

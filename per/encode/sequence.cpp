// SET and SEQUENCE (X.691 19 and 21). The components of a SET stand in the table in the order of their tags.
#include <algorithm>
#include <bit>

#include "coder/encode/additions.hpp"
#include "coder/encode/defaults.hpp"
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "core/model/pieces.hpp"
#include "per/encode/numbers.hpp"
#include "vyr/per.h"

namespace vyr::per {
namespace {

// ---- Which components are sent ----

// For a component that is removed or has a DEFAULT.
[[gnu::noinline]] bool isOmitted(const Encoder& encoder, const Component& component, const std::uint8_t* value)
{
    if (component.isRemoved || !component.isPresent(value)) return true;
    if (component.presenceMask == 0 && component.pointsAtDefault(value)) return true;
    return encoder.has(STRICT_PER_ENCODING_OF_DEFAULT_VALUES) && !component.isAddition &&
           !vyr_is_constructed(component.type->entry) && equalsDefault(encoder.world, component, value);
}

bool isSent(const Encoder& encoder, const Component& component, const std::uint8_t* value)
{
    return component.isOrdinary ? component.isPresent(value) : !isOmitted(encoder, component, value);
}

bool isAnySent(const Encoder& encoder, std::span<const Component> components, const std::uint8_t* value)
{
    for (const Component& component : components)
        if (isSent(encoder, component, value)) return true;
    return false;
}

// The presence bits from first on, after the count bits that are in word already.
[[gnu::always_inline]] inline Bit writePreamble(Encoder& encoder, Bit bit, const Component* first, const std::uint8_t* value,
                                                std::uint64_t word, unsigned count)
{
    for (const Component* component = first; component; component = component->nextWithBit) {
        word = word << 1 | isSent(encoder, *component, value);
        if (++count < wordBits) [[likely]]
            continue;
        bit = encoder.out.putWide(bit, std::exchange(word, 0), std::exchange(count, 0));
    }
    return encoder.out.put(bit, word, count);
}

Bit writeComponent(Encoder& encoder, Frame& part, const Component& component, Bit bit, const std::uint8_t* value)
{
    part.enter(component);
    return encoder.write(*component.per, bit, value + component.offset);
}

// ---- Additions ----

// The unknown additions that a decoder kept: a presence bit for each, and the encodings of those that are present.
class UnknownAdditions
{
public:
    UnknownAdditions(Encoder& encoder, const Type& type, const std::uint8_t* value) : encoder_{encoder}, holder_{type.holder}
    {
        if (!type.holder) return;
        bitCount_ = 1; // an absent holder counts as an absent addition
        if (!type.holder->isPresent(value)) return;
        const Type& holder = *type.holder->per;
        const std::uint8_t* const at = encoder.valueIn(holder, value + type.holder->offset);
        const Type& bitsType = *holder.root[0].per;
        const Piece bits = onlyPiece(encoder.valueOf(bitsType, at + holder.root[0].offset), bitsType.form);
        if (bits.length > maxPresenceBits) raise(encoder.world, Row::tooManyAdditions, type.additionCount + bits.length);
        if (bits.units < bits.length) raise(encoder.world, Row::nullInInput);
        bits_ = bits.data;
        bitCount_ = static_cast<std::uint32_t>(bits.length);
        presentCount_ = bitCount_ - vyr_count_preamble_0(bits_, bitCount_);
        listType_ = holder.root[1].per;
        list_ = at + holder.root[1].offset;
    }

    std::uint32_t bitCount() const { return bitCount_; }
    bool isAnyPresent() const { return presentCount_ != 0; }

    Bit writeBits(Bit bit) const
    {
        return list_ ? encoder_.out.putBits(bit, bits_, bitCount_) : encoder_.out.put(bit, 0, bitCount_);
    }

    Bit writeEncodings(Bit bit) const
    {
        if (!list_) return bit;
        const Elements encodings{encoder_.valueOf(*listType_, list_)};
        if (encodings.count() != presentCount_) raise(encoder_.world, Row::misencodedValue);
        for (auto encoding = encodings.begin(); encoding != encodings.end(); ++encoding)
            bit = writeKeptEncoding(encoder_, *holder_, *listType_->elementType, bit, encoding.place());
        return bit;
    }

private:
    Encoder& encoder_;
    const Component* const holder_;
    const std::uint8_t* bits_ = nullptr;
    std::uint32_t bitCount_ = 0;
    std::uint32_t presentCount_ = 0;
    const Type* listType_ = nullptr;
    const std::uint8_t* list_ = nullptr;
};

// The value to take the additions from; nullptr: none is sent.
[[gnu::noinline]] const std::uint8_t* findAdditions(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    if (isAnySent(encoder, type.additions, value)) {
        const std::uint8_t* const supplied = withoutFilledIn(encoder.world, type, value);
        if (supplied == value || isAnySent(encoder, type.additions, supplied)) return supplied;
    }
    return type.holder && UnknownAdditions{encoder, type, value}.isAnyPresent() ? value : nullptr;
}

// One bit for each addition or group. An addition may be present only if every mandatory addition before it is.
Bit writeAdditionBits(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value, bool hasUnknown)
{
    const Component* missing = nullptr;
    for (auto left = type.additions; !left.empty(); left = left.subspan(left[0].groupSize)) {
        const Component* const missingBefore = missing;
        bool isPresent = false;
        for (const Component& member : left.first(left[0].groupSize)) {
            if (isSent(encoder, member, value))
                isPresent = true;
            else if (!missing && !member.hasBit)
                missing = &member;
        }
        if (isPresent && missing)
            raiseAbout(encoder.world, missingBefore ? Row::mandatoryExtensionMissing : Row::groupFieldMissingSevere, *missing);
        bit = encoder.out.put(bit, isPresent, 1);
    }
    if (hasUnknown && missing) raiseAbout(encoder.world, Row::mandatoryExtensionMissing, *missing);
    return bit;
}

// X.691 19.9: a group is encoded like a SEQUENCE of its members.
Bit writeAddition(Encoder& encoder, std::span<const Component> members, Bit bit, const std::uint8_t* value)
{
    const OpenTypeWriter field{encoder, bit};
    bit = field.start();
    if (const Component& first = members[0]; first.isInGroup) {
        if (members.size() > maxPresenceBits &&
            std::ranges::count_if(members, &Component::hasBit) > std::ptrdiff_t{maxPresenceBits})
            raise(encoder.world, Row::tooManyGroupFields, maxPresenceBits + 1);
        bit = writePreamble(encoder, bit, first.hasBit ? &first : first.nextWithBit, value, 0, 0);
    }
    Frame part{encoder.world, VYR_FRAME_FIELD};
    for (const Component& member : members)
        if (isSent(encoder, member, value)) bit = writeComponent(encoder, part, member, bit, value);
    return field.finish(bit);
}

[[gnu::noinline]] Bit writeAdditions(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const UnknownAdditions unknown{encoder, type, value};
    const std::uint32_t count = type.additionCount + unknown.bitCount();
    if (count > maxPresenceBits) raise(encoder.world, Row::tooManyAdditions, count);

    // X.691 11.9.3.4: a normally small length.
    bit = count <= 64 ? encoder.out.put(bit, count - 1, 7) : writeLength(encoder, encoder.out.put(bit, 1, 1), count);
    bit = unknown.writeBits(writeAdditionBits(encoder, type, bit, value, unknown.isAnyPresent()));
    for (auto left = type.additions; !left.empty(); left = left.subspan(left[0].groupSize)) {
        const std::span<const Component> members = left.first(left[0].groupSize);
        if (isAnySent(encoder, members, value)) bit = writeAddition(encoder, members, bit, value);
    }
    return unknown.writeEncodings(bit);
}

[[gnu::cold, gnu::noinline]] void traceSequence(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const auto count = std::ranges::count_if(type.root, [&](const Component& one) { return isSent(encoder, one, value); });
    encoder.trace->structure(type, TraceRecord::About::fieldCount, static_cast<std::uint64_t>(count) + type.hasFixedSyntax);
}

Bit writeSequence(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    if (encoder.trace) [[unlikely]]
        traceSequence(encoder, type, value);
    const std::uint8_t* extended = nullptr;
    if (type.preambleBits != 0) {
        if (type.preambleBits - type.isExtensible > maxPresenceBits) [[unlikely]]
            raise(encoder.world, Row::tooManyOptionalFields, maxPresenceBits);
        if (type.isExtensible && (!type.additions.empty() || type.holder)) extended = findAdditions(encoder, type, value);
        bit = writePreamble(encoder, bit, type.firstWithBit, value, extended != nullptr, type.isExtensible);
    }
    {
        Frame part{encoder.world, VYR_FRAME_FIELD};
        for (const Component& component : type.root)
            if (!component.hasBit || isSent(encoder, component, value))
                bit = writeComponent(encoder, part, component, bit, value);
    }
    return extended ? writeAdditions(encoder, type, bit, extended) : bit;
}

// The preamble fits a register, which then tells which components to write.
Bit writeShortSequence(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    if (!encoder.out.hasRoom(bit + type.preambleBits)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    const bool mayBeExtended = type.isExtensible && (!type.additions.empty() || type.holder);
    const std::uint8_t* const extended = mayBeExtended ? findAdditions(encoder, type, value) : nullptr;
    std::uint64_t map = extended != nullptr;
    for (const Component* component = type.firstWithBit; component; component = component->nextWithBit)
        map = map << 1 | isSent(encoder, *component, value);
    bit = encoder.out.store(bit, map, type.preambleBits);
    map = std::rotr(map, static_cast<int>(type.preambleBits - type.isExtensible));
    {
        Frame part{encoder.world, VYR_FRAME_FIELD};
        for (const Component& component : type.root)
            if (!component.hasBit || ((map = std::rotl(map, 1)) & 1) != 0)
                bit = writeComponent(encoder, part, component, bit, value);
    }
    return extended ? writeAdditions(encoder, type, bit, extended) : bit;
}

// No preamble: all components are mandatory.
Bit writeFixedSequence(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    if (encoder.trace) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    Frame part{encoder.world, VYR_FRAME_FIELD};
    for (const Component& component : type.root) bit = writeComponent(encoder, part, component, bit, value);
    return bit;
}

} // namespace

Writers sequenceWriters(const Type& type)
{
    if (type.preambleBits > wordBits) return {writeSequence};
    return {writeSequence, type.preambleBits == 0 ? writeFixedSequence : writeShortSequence};
}

} // namespace vyr::per

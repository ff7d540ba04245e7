// SET and SEQUENCE (X.691 19 and 21).
#include <algorithm>
#include <array>
#include <bit>

#include "coder/decode/kept_additions.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/model/defaults.hpp"
#include "per/decode/components.hpp"
#include "per/decode/numbers.hpp"
#include "per/decode/open_type_fields.hpp"
#include "vyr/per.h"

namespace vyr::per {
namespace {

// Presence bits, up to maxPresenceBits, to be taken one after the other.
class PresenceMap
{
public:
    // Takes all the bits at once and moves the position behind them, so components can be read
    // while the map is still in use. The count is checked in its full width before the bits are
    // copied into the fixed array.
    PresenceMap(Decoder& decoder, Bit& bit, std::uint64_t count, Row tooMany) : count_{static_cast<std::uint32_t>(count)}
    {
        if (count > maxPresenceBits) decoder.fail(bit, tooMany, count);
        decoder.bits.require(bit, count);
        decoder.bits.copyBits(std::exchange(bit, bit + count), octets_.data(), count_);
    }

    std::uint32_t left() const { return count_ - taken_; }
    // Counts in the whole map, whatever has been taken from it already.
    std::uint32_t zeros() const { return vyr_count_preamble_0(octets_.data(), count_); }
    // Bits are numbered from the top of each octet: number 10 is the bit 0x20 of octets_[1]. There
    // is no check against count_, so a caller that may run out must ask left() first.
    bool take()
    {
        const std::uint32_t number = taken_++;
        return (octets_[number / 8] & 0x80 >> number % 8) != 0;
    }

private:
    // Not initialized; the first count_ bits are the valid ones.
    std::array<std::uint8_t, maxPresenceBits / 8> octets_;
    std::uint32_t count_;
    std::uint32_t taken_ = 0;
};

// Reads the components that are mandatory or whose bit is set, and gives the others their DEFAULT values.
Bit readComponents(Decoder& decoder, std::span<const Component> components, PresenceMap& map, Bit bit, std::uint8_t* value)
{
    Frame part{decoder.world, VYR_FRAME_FIELD};
    for (const Component& component : components) {
        // The order of the operands matters: a bit is taken for a component that has one, and a
        // mandatory component leaves the map untouched. Otherwise every later bit would belong to
        // the wrong component.
        if (!component.hasBit || map.take()) {
            bit = readComponent(decoder, part, component, bit, value);
            component.markPresent(value);
        } else if (component.hasDefault) {
            // An absent component without a DEFAULT is left as it was.
            setDefault(decoder.world, component, value);
        }
    }
    return bit;
}

// ---- Additions ----

class AdditionReader
{
public:
    AdditionReader(Decoder& decoder, const Type& type, std::uint8_t* value) : decoder_{decoder}, type_{type}, value_{value} {}

    // Reads the map of additions and then, in the same order, the known ones that are present.
    // Bits left over after the known additions belong to ones that the type doesn't have.
    Bit read(Bit bit)
    {
        // X.691 11.9.3.4: a normally small length.
        const std::uint64_t count =
            decoder_.bits.take(bit, 1) == 0 ? 1 + decoder_.bits.take(bit, 6) : readLength(decoder_, bit).count;
        PresenceMap map{decoder_, bit, count, Row::tooManyAdditions};
        // In strict decoding, an extension without a single addition should not have been
        // announced. A count of 0 is refused by the same test.
        if (decoder_.isStrict() && map.zeros() == count) decoder_.fail(bit, Row::misencodedValue);

        // A group has one bit in this map for all its members, so the loop advances by whole
        // groups. An addition on its own is a group of one, and groupSize must never be 0, or the
        // loop wouldn't end.
        for (auto left = type_.additions; !left.empty(); left = left.subspan(left[0].groupSize)) {
            const std::span<const Component> members = left.first(left[0].groupSize);
            // A sender with an older version of the type may send a shorter map. The additions
            // beyond it are treated as absent.
            if (map.left() != 0 && map.take())
                bit = readKnown(members, bit);
            else
                leaveOut(members);
        }
        return map.left() != 0 ? readUnknown(map, bit) : bit;
    }

private:
    // Sets the DEFAULT values and remembers the first mandatory addition that is absent. That
    // alone is no error; it becomes one when a later addition is present.
    void leaveOut(std::span<const Component> members)
    {
        for (const Component& member : members) {
            if (member.hasDefault) setDefault(decoder_.world, member, value_);
            if (!member.hasBit && !missing_) missing_ = &member;
        }
    }

    // An addition may be present only if every mandatory addition before it is.
    void requireEarlier(Bit bit) const
    {
        if (!missing_) return;
        decoder_.world.frames->field = missing_->field; // for its name
        decoder_.fail(bit, Row::mandatoryExtensionMissing, missing_->number);
    }

    // X.691 19.9: a group is encoded like a SEQUENCE of its members.
    Bit readKnown(std::span<const Component> members, Bit bit)
    {
        requireEarlier(bit);
        // Limits the input to this addition. Both ways out go through finish(), which returns the
        // position after the field, including its padding.
        OpenTypeReader field{decoder_, bit};
        bit = field.start();
        // A single addition has no presence bits of its own, since its bit in the outer map has
        // said everything.
        if (!members[0].isInGroup) {
            Frame part{decoder_.world, VYR_FRAME_FIELD};
            bit = readComponent(decoder_, part, members[0], bit, value_);
            members[0].markPresent(value_);
            return field.finish(bit);
        }
        // Members without a bit are mandatory in the group, so the group's own map has a bit for
        // just the others.
        const auto bits = static_cast<std::uint64_t>(std::ranges::count_if(members, &Component::hasBit));
        PresenceMap map{decoder_, bit, bits, Row::tooManyGroupFields};
        return field.finish(readComponents(decoder_, members, map, bit, value_));
    }

    [[gnu::noinline]] Bit readUnknown(PresenceMap& map, Bit bit)
    {
        // Taken before the loop, because left() shrinks with each take().
        const std::uint32_t count = map.left();
        // Must start as zeros, since bits are only ever set in it. It is numbered from the first
        // unknown addition, not from the start of the outer map.
        std::array<std::uint8_t, maxPresenceBits / 8> bits{};
        std::optional<KeptAdditions> kept;
        const Component* const holder = type_.holder;
        for (std::uint32_t number = 0; number < count; ++number) {
            if (!map.take()) continue;
            requireEarlier(bit);
            // Without a component to hold them, unknown additions are passed over by their
            // lengths.
            if (!holder) {
                bit = skipOpenType(decoder_, bit);
                continue;
            }
            // Created at the first unknown addition that is present, so nothing is built for a map
            // whose remaining bits are all zero.
            if (!kept) kept.emplace(decoder_.builder, *holder->type->entry, value_ + holder->offset);
            const Type& entry = decoder_.typeOf(kept->entryType());
            Frame part{decoder_.world, VYR_FRAME_FIELD};
            part.enter(holder->field, holder->number, *entry.entry);
            const KeptOctets encoding = keepOpenType(decoder_, entry, bit, Row::misencodedValue);
            kept->add(encoding.block, encoding.length);
            // Addition 9 sets 0x40 in bits[1]. Absent ones keep their zero, so the kept encodings
            // can be matched to their numbers.
            bits[number / 8] |= static_cast<std::uint8_t>(0x80 >> number % 8);
        }
        if (!kept) return bit;
        kept->finish(bits, count);
        holder->markPresent(value_);
        return bit;
    }

    Decoder& decoder_;
    const Type& type_;
    std::uint8_t* const value_;
    const Component* missing_ = nullptr; // the first mandatory addition that is absent
};

[[gnu::noinline]] Bit readAdditions(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    return AdditionReader{decoder, type, value}.read(bit);
}

[[gnu::noinline]] void setDefaultsOfAdditions(VyrGlobal& world, const Type& type, std::uint8_t* value)
{
    for (const Component& addition : type.additions)
        if (addition.hasDefault) setDefault(world, addition, value);
}

// The last step of the readers that allow for additions. If the sender used no extension, the
// additions are absent and still need their DEFAULT values.
Bit finishRoot(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value, bool isExtended)
{
    if (isExtended) return readAdditions(decoder, type, bit, value);
    if (type.hasDefaults && !type.additions.empty()) setDefaultsOfAdditions(decoder.world, type, value);
    return bit;
}

// ---- EMBEDDED PDV and CHARACTER STRING whose identification is fixed (X.691 28 and 31) ----

// The identification is a CHOICE, of which only two alternatives can be fixed: syntaxes, two identifiers, and fixed, a NULL.
// source lies in the control table, so its pointers are addresses whatever the memory manager.
void copyFixed(ValueBuilder& builder, const TypePlan& type, const std::uint8_t* source, std::uint8_t* place)
{
    // Copies a value from the control table into the value being built, component by component and
    // by calling itself. Octets are taken from behind a pointer or from the structure itself,
    // depending on the form.
    if (type.family == Family::encodedOid) {
        const std::uint8_t* const data = source + type.dataOffset;
        const auto length = static_cast<std::size_t>(loadUnsigned(source, type.lengthWidth));
        return placeString(builder, type, place, {type.form == Form::pointer ? loadPointer(data) : data, length});
    }
    // Other families have nothing to copy here and are left alone.
    if (type.family != Family::choice && type.family != Family::structure && type.family != Family::null) return;
    const Target target{builder, type, place};
    std::span<const ComponentPlan> parts = type.components();
    if (type.family == Family::choice) {
        const std::uint64_t selector = loadUnsigned(source, type.lengthWidth);
        // Any other selector, or one beyond the alternatives, leaves the choice without a
        // selector.
        if ((selector != 1 && selector != 6) || selector > parts.size()) return;
        storeUnsigned(builder.world, target.at(), type.lengthWidth, selector, Row::sizeTooLong);
        // Narrows the loop to the chosen alternative: selector 6 leaves the one part at index 5.
        // For a structure, all parts remain.
        parts = parts.subspan(static_cast<std::size_t>(selector - 1), 1);
    }
    for (const ComponentPlan& part : parts) {
        const std::uint8_t* const from = part.type->isPointer ? loadPointer(source + part.offset) : source + part.offset;
        // A null pointer in the source means that the part is absent, and it stays so in the copy.
        if (from) copyFixed(builder, *part.type, from, target.at() + part.offset);
    }
}

[[gnu::noinline]] void setFixedSyntax(Decoder& decoder, const Type& type, std::uint8_t* value)
{
    const ComponentPlan& identification = *type.firstComponent;
    const VyrFieldEntry& field = *identification.field;
    // A named field has its value one slot further on, behind the slot for the name.
    const std::uintptr_t slot = decoder.world.walkTable->values[field.valueSlot + (field.flags & VYR_FIELD_NAMED ? 1 : 0)];
    // Without a value in the control table, the identification is neither copied nor marked as
    // present.
    if (slot == 0) return;
    copyFixed(decoder.builder, *identification.type, reinterpret_cast<const std::uint8_t*>(slot),
              value + identification.offset);
    identification.markPresent(value);
}

// ---- The root ----

Bit readSequence(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    // Follows the order of the encoding: extension bit, presence bits, root components, additions.
    // The extension bit is kept until the root has been read, because the additions come last.
    const NestedStructure nested{decoder.world};
    const RelationScope scope{decoder.world, *type.entry};
    const bool isExtended = type.isExtensible && decoder.bits.take(bit, 1) != 0;
    // preambleBits includes the extension bit, which has already been taken. An extensible type
    // with three optional components has 4, and 4 - 1 = 3 bits go into the map.
    PresenceMap map{decoder, bit, type.preambleBits - type.isExtensible, Row::tooManyOptionalFields};
    // With 5 components in the root and 2 zeros in the map, the trace reports 3 fields. A fixed
    // identification counts as one more, although it isn't encoded.
    if (decoder.trace)
        decoder.trace->structure(type, TraceRecord::About::fieldCount, type.root.size() + type.hasFixedSyntax - map.zeros());
    if (type.hasFixedSyntax) setFixedSyntax(decoder, type, value);
    return finishRoot(decoder, type, readComponents(decoder, type.root, map, bit, value), value, isExtended);
}

// The preamble fits a register, and no component of the root needs more than to be read.
Bit readPlainSequence(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    // Checked up front, since the whole preamble is loaded as one word below. Nothing has been
    // changed yet, so the slow path can start over.
    if (!decoder.bits.hasBits(bit + type.preambleBits)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    const NestedStructure nested{decoder.world};
    // The preamble begins at the top of the word, and each rotation by one brings its next bit
    // down to bit 0. With 10 at the top, the first rotation finds a component present and the
    // second finds one absent.
    std::uint64_t map = type.preambleBits != 0 ? decoder.bits.word(bit) : 0;
    bit += type.preambleBits;
    // The word is rotated for the extension bit only if the type has one; otherwise the first bit
    // would be lost to the components.
    const bool isExtended = type.isExtensible && ((map = std::rotl(map, 1)) & 1) != 0;
    {
        Frame part{decoder.world, VYR_FRAME_FIELD};
        for (const Component& component : type.root) {
            if (component.hasBit) {
                map = std::rotl(map, 1);
                if ((map & 1) == 0) {
                    if (component.hasDefault) setDefault(decoder.world, component, value);
                    continue;
                }
                // Marked before the value is read, and for components with a bit alone.
                component.markPresent(value);
            }
            part.enter(component);
            bit = decoder.read(*component.per, bit, value + component.offset);
        }
    }
    return finishRoot(decoder, type, bit, value, isExtended);
}

// The same without a preamble: all components are mandatory.
Bit readFixedSequence(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    // This reader reports nothing to the trace, so a traced call takes the slow path, which does.
    if (decoder.trace) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    const NestedStructure nested{decoder.world};
    Frame part{decoder.world, VYR_FRAME_FIELD};
    for (const Component& component : type.root) {
        part.enter(component);
        bit = decoder.read(*component.per, bit, value + component.offset);
    }
    // No additions can follow, because sequenceReaders picks this reader for types without a
    // preamble or additions. That is why finishRoot isn't needed.
    return bit;
}

} // namespace

Readers sequenceReaders(const Type& type)
{
    // The fast readers keep the preamble in a single word and never call setFixedSyntax, so a
    // longer preamble or a fixed identification requires readSequence.
    const bool isPlain = type.preambleBits <= wordBits && !type.hasFixedSyntax && hasPlainRoot(type);
    if (!isPlain) return {readSequence};
    return {readSequence, type.preambleBits == 0 && type.additions.empty() ? readFixedSequence : readPlainSequence};
}

} // namespace vyr::per

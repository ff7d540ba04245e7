// SEQUENCE and SET (X.696 16, 18). A component that equals its DEFAULT is never sent.
#include <algorithm>
#include <bit>
#include <utility>

#include "coder/encode/defaults.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

// Gathers bits, the first one highest, and puts an octet out whenever eight are there. The caller
// has to end with finish, or the last bits are lost. A copy takes the unfinished bits along, so
// after handing one on the original must not be used again.
class BitWriter
{
public:
    explicit BitWriter(Output& out) : out_{out} {}

    void put(bool bit)
    {
        pending_ = pending_ << 1 | unsigned{bit};
        // With eight bits in, the leading 1 stands at bit 8. The cast drops it, and the exchange
        // starts the next octet.
        if (pending_ > 0xFF) out_.put(static_cast<std::uint8_t>(std::exchange(pending_, 1)));
    }
    void finish()
    {
        // The bits 1, 0, 1 make pending_ 1101, four bits wide; shifted left by 5 and cut to an
        // octet that gives 0xA0, padded with zeros. A lone leading 1 means that no bits wait, so
        // no octet is added.
        if (pending_ != 1) out_.put(static_cast<std::uint8_t>(pending_ << (9 - std::bit_width(pending_))));
    }

private:
    Output& out_;
    unsigned pending_ = 1; // the bits of an unfinished octet, after a leading 1
};

// The unknown additions that a decoder kept: a bit for each, and the encodings of those that are present.
class UnknownAdditions
{
public:
    UnknownAdditions(VyrGlobal& world, const Component* holder, const std::uint8_t* value) : world_{world}
    {
        // A holder without a presence bit is in use when its pointer is set or, if it is inline, its bit count is not 0.
        if (!holder || (holder->presenceMask && !holder->isPresent(value))) return;
        const Value held = valueIn(world, *holder->type->entry, value + holder->offset);
        if (!held) return;
        // The holder is a structure whose first component is the bit string and whose second is
        // the list of encodings.
        const ComponentPlan& bits = holder->type->components()[0];
        bits_ = onlyPiece(valueAt(world, *bits.type->entry, held.at + bits.offset), Form::pointer);
        if (bits_.units < bits_.length) raise(world, Row::nullInInput);
        list_ = &holder->type->components()[1];
        held_ = held.at;
    }

    std::uint64_t count() const { return bits_.units; }
    // Bit 0 is the highest bit of the first octet, so index 10 tests 0x20 in the second one.
    bool isPresent(std::uint64_t index) const { return (bits_.data[index / 8] & 0x80 >> index % 8) != 0; }

    void putEncodings(Encoder& encoder) const
    {
        // Without a holder in use list_ is null, and the count of 0 keeps the code below from
        // reaching it.
        if (count() == 0) return;
        std::uint64_t announced = 0;
        for (std::uint64_t index = 0; index < count(); ++index) announced += isPresent(index);
        const Elements encodings{valueAt(world_, *list_->type->entry, held_ + list_->offset)};
        // The set bits and the encodings are matched by order alone, so their numbers must agree.
        if (encodings.count() != announced) raise(world_, Row::misencodedValue);
        const Type& type = encoder.types[list_->type->element->index];
        for (const Value encoding : encodings) putData(encoder, dataOf(encoder, type, encoding.at), true);
    }

private:
    VyrGlobal& world_;
    Piece bits_{};
    const ComponentPlan* list_ = nullptr;
    const std::uint8_t* held_ = nullptr;
};

// Decides the bit of a whole addition: a group is present as soon as one of its components is
// sent.
bool isAnySent(VyrGlobal& world, const Members& members, const std::uint8_t* value)
{
    return std::ranges::any_of(members.components, [&](const Component& member) { return isSent(world, member, value); });
}

// Takes the writer by value, with the bits already in it, so that an extension bit shares the
// first octet with the component bits. It also finishes the last octet.
[[gnu::always_inline]] inline void putPreamble(BitWriter bits, VyrGlobal& world, const Members& members,
                                               const std::uint8_t* value)
{
    for (const Component* const member : members.inPreamble) bits.put(isSent(world, *member, value));
    bits.finish();
}

void putComponent(Encoder& encoder, const Component& member, const std::uint8_t* value, Frame& part)
{
    part.enter(member.field, member.number, *member.entry);
    encoder.write(*member.oer, value + member.offset);
}

[[gnu::always_inline]] inline void putComponents(Encoder& encoder, const Members& members, const std::uint8_t* value,
                                                 Frame& part)
{
    // A component without a preamble bit is written unasked, since the reader has no sign by which
    // to notice its absence.
    for (const Component& member : members.components)
        if (!member.hasPreambleBit || isSent(encoder.world, member, value)) putComponent(encoder, member, value, part);
}

// Once a group is sent, its components without a preamble bit must be there; a missing one raises
// an error before the group's length and contents are begun.
void checkGroup(VyrGlobal& world, const Addition& group, const std::uint8_t* value, Frame& part)
{
    for (const Component& member : group.components) {
        if (member.hasPreambleBit || member.isPresent(value)) continue;
        const OutsideParts outside{part};
        raiseAbout(world, Row::mandatoryExtensionMissing, member);
    }
}

void putAddition(Encoder& encoder, const Addition& addition, const std::uint8_t* value, Frame& part)
{
    if (addition.isGroup) checkGroup(encoder.world, addition, value, part);
    // The preamble of a group belongs to its contents, so it goes inside the length along with the
    // components.
    encoder.withLength([&](Encoder& inner) {
        if (addition.isGroup) putPreamble(BitWriter{inner.out}, inner.world, addition, value);
        putComponents(inner, addition, value, part);
    });
}

// X.696 16.4
[[gnu::noinline]] void putAdditions(Encoder& encoder, const Layout& layout, const std::uint8_t* value, Frame& part)
{
    VyrGlobal& world = encoder.world;
    const UnknownAdditions unknown{world, layout.holder, value};
    const std::uint64_t count = layout.additions.size() + unknown.count();
    // The bit string starts with an octet for its unused bits. Ten additions give a length of 3,
    // then 6 from -10 & 7, then two octets of bits.
    encoder.putLength(1 + octetsOf(Unit::bit, count));
    encoder.out.put(static_cast<std::uint8_t>(-count & 7));
    BitWriter bits{encoder.out};
    // Bits for known additions come first and those for unknown ones follow; the encodings below
    // must keep this order, for the reader pairs them by position.
    for (const Addition& addition : layout.additions) bits.put(isAnySent(world, addition, value));
    for (std::uint64_t index = 0; index < unknown.count(); ++index) bits.put(unknown.isPresent(index));
    bits.finish();

    for (const Addition& addition : layout.additions)
        if (isAnySent(world, addition, value)) putAddition(encoder, addition, value, part);
    if (layout.holder) part.enter(*layout.holder);
    unknown.putEncodings(encoder);
}

[[gnu::noinline]] bool hasAdditions(VyrGlobal& world, const Layout& layout, const std::uint8_t* value)
{
    for (const Addition& addition : layout.additions)
        if (isAnySent(world, addition, value)) return true;
    return layout.holder && UnknownAdditions{world, layout.holder, value}.count() != 0;
}

// Writes the preamble bit by bit, so its size has no limit, and reports to the trace when there is
// one. Apart from the trace it must give the same octets as the faster routines below.
[[gnu::noinline]] void putSequenceSlowPath(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Layout& layout = *type.layout;
    bool isExtended = false;
    if (type.isExtensible || layout.root.preambleBits != 0) {
        BitWriter bits{encoder.out};
        // The cheap tests come first, so that hasAdditions isn't called for a type that can't have
        // any.
        isExtended = type.isExtensible && (!layout.additions.empty() || layout.holder) && hasAdditions(world, layout, value);
        if (type.isExtensible) bits.put(isExtended);
        putPreamble(bits, world, layout.root, value);
    }

    if (encoder.trace) [[unlikely]]
        encoder.trace->open(type, Trace::About::fieldCount, type.componentCount);
    Frame part{world, VYR_FRAME_FIELD};
    putComponents(encoder, layout.root, value, part);
    if (isExtended) putAdditions(encoder, layout, value, part);
    if (encoder.trace) [[unlikely]]
        encoder.trace->close();
}

// The preamble fits a register, which then tells which components to write.
[[gnu::noinline]] void putWithPreamble(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Layout& layout = *type.layout;
    const bool isExtended =
        type.isExtensible && (!layout.additions.empty() || layout.holder) && hasAdditions(world, layout, value);
    // The extension bit goes in first and the component bits follow. With an extension bit of 0
    // and the components 1, 0, 1 the map is 0101; four bits are shifted left by 4 and sent as
    // 0x50. For a type that isn't extensible the leading 0 isn't counted in bits.
    std::uint64_t map = isExtended;
    for (const Component* const member : layout.root.inPreamble) map = map << 1 | isSent(world, *member, value);
    const unsigned bits = layout.root.preambleBits + type.isExtensible;
    encoder.putNumber(map << (-bits & 7), (bits + 7) / 8);
    // Brings the first component bit to the top of the register. Each rotation by one to the left
    // then yields the next bit, but only for components that have one, so inPreamble and
    // components must list them in the same order.
    map = std::rotr(map, static_cast<int>(layout.root.preambleBits));

    Frame part{world, VYR_FRAME_FIELD};
    for (const Component& member : layout.root.components)
        if (!member.hasPreambleBit || ((map = std::rotl(map, 1)) & 1) != 0) putComponent(encoder, member, value, part);
    if (isExtended) putAdditions(encoder, layout, value, part);
}

// Without preamble bits there is nothing to leave out, so the components are written one after
// another untested.
[[gnu::noinline]] void putWithoutPreamble(Encoder& encoder, const Members& root, const std::uint8_t* value)
{
    Frame part{encoder.world, VYR_FRAME_FIELD};
    for (const Component& member : root.components) putComponent(encoder, member, value, part);
}

} // namespace

void writeSequence(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Members& root = type.layout->root;
    // At most 63 component bits are left for putWithPreamble, which leaves room in its 64-bit map
    // for the extension bit.
    if (encoder.trace || root.preambleBits >= 64) [[unlikely]]
        return putSequenceSlowPath(encoder, type, value);
    type.isExtensible || root.preambleBits != 0 ? putWithPreamble(encoder, type, value)
                                                : putWithoutPreamble(encoder, root, value);
}

} // namespace vyr::oer

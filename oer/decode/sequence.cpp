// SEQUENCE and SET (X.696 16, 18).
#include <algorithm>
#include <array>
#include <bit>
#include <optional>

#include "coder/decode/kept_additions.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"
#include "core/model/defaults.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// A preamble or a bitmap of additions is read at once, and its bits are taken while the components after it are read.
class ShortBitmap
{
public:
    // The bits of one 64-bit word, extension bit included.
    static constexpr std::uint32_t mostBits = 64;

    // Bits are rounded up to whole octets, so 9 bits take two. Without bits nothing is taken from
    // the input.
    ShortBitmap(Decoder& decoder, std::uint32_t bits) : word_{bits == 0 ? 0 : decoder.topOctets((bits + 7) / 8)} {}

    bool next()
    {
        // The first bit sent is the top one. Rotation brings it to the bottom, where it is tested,
        // and puts the next one on top. Nothing stops a caller from taking more bits than were
        // read.
        word_ = std::rotl(word_, 1);
        return (word_ & 1) != 0;
    }

private:
    std::uint64_t word_;
};

class Bitmap
{
public:
    Bitmap(Decoder& decoder, std::uint64_t bits) : many_{decoder.world}
    {
        const auto octets = static_cast<std::uint32_t>(octetsOf(Unit::bit, bits));
        if (octets > few_.size()) {
            // The size comes from the input, so the limit is checked before the octets are
            // collected.
            decoder.checkMemoryLimit(octets);
            decoder.input.collect(many_, octets);
        } else if (octets != 0) {
            // The word is stored so that the octets lie in memory in the order they were sent, as
            // next() expects.
            store<std::uint64_t>(few_.data(), fromBigEndian(decoder.topOctets(octets)));
        }
    }

    bool next()
    {
        // few_ is used as long as many_ was never filled.
        const std::uint8_t* const octets = many_.data() ? many_.data() : few_.data();
        const std::uint8_t octet = octets[taken_ / 8];
        // Bit 10 is in octet 1 under the mask 80 hex >> 2 = 20 hex. The octet is fetched above,
        // before taken_ moves on.
        return (octet & 0x80 >> taken_++ % 8) != 0;
    }

private:
    std::array<std::uint8_t, 8> few_{};
    Scratch many_;
    std::uint64_t taken_ = 0;
};

// Reads components into one SEQUENCE or SET value. Small enough to be passed in registers.
struct Components
{
    // Components must be visited in the order of the layout, because each optional one takes the
    // next bit. A component without a bit takes none and is read as present.
    template <class Preamble>
    [[gnu::always_inline]] void readMembers(const Members& members, Preamble& preamble, Frame& part) const
    {
        for (const Component& member : members.components) {
            if (member.isAlwaysRead)
                readValue(member, part);
            else if (!member.hasPreambleBit || preamble.next())
                readPresent(member, part);
            else
                leaveOut(member);
        }
    }

    [[gnu::always_inline]] void leaveOut(const Component& member) const
    {
        // A relation may refer to this component, so its absence is recorded as well as its
        // presence.
        if (member.isReferenced) [[unlikely]]
            noteAbsence(decoder.world, member);
        if (member.hasDefault) setDefault(decoder.world, member, value);
    }

    void leaveOut(const Addition& addition) const
    {
        for (const Component& member : addition.components) leaveOut(member);
    }

    [[gnu::always_inline]] void readValue(const Component& component, Frame& part) const
    {
        // The frame is told of the component before the read, so that it is current while the
        // value is read.
        part.enter(component.field, component.number, *component.entry);
        decoder.read(*component.oer, value + component.offset);
    }

    [[gnu::always_inline]] void readPresent(const Component& component, Frame& part) const
    {
        // A removed component has no place to be stored in, so its presence in the input is an
        // error.
        if (component.isRemoved) [[unlikely]] {
            part.enter(component);
            raise(decoder.world, Row::removedFieldValue);
        }
        component.markPresent(value);
        readValue(component, part);
        // The relation is given the stored value, so this has to follow the read.
        if (component.isReferenced) noteComponent(decoder, *component.field, *component.entry, value + component.offset);
    }

    Decoder& decoder;
    // The start of the structure; component offsets count from here.
    std::uint8_t* const value;
};

void readAddition(Components components, const Addition& addition, Frame& part)
{
    const Component& first = addition.components.front();
    part.enter(first);
    // For a single addition the error comes before its length is read. Removed members of a group
    // are caught by readPresent.
    if (!addition.isGroup && first.isRemoved) raise(components.decoder.world, Row::removedFieldValue);
    components.decoder.readWithLength([&] {
        if (!addition.isGroup) return components.readPresent(first, part);
        // A group is encoded like a SEQUENCE of its own: its preamble lies inside the length and
        // covers only its members.
        Bitmap preamble{components.decoder, addition.preambleBits};
        components.readMembers(addition, preamble, part);
    });
}

// Expects a bitmap from which the bits of the known additions have been taken; count is the number
// of bits left.
[[gnu::noinline]] void keepUnknown(Components components, const Component& holder, Bitmap& present, std::uint64_t count)
{
    Decoder& decoder = components.decoder;
    holder.markPresent(components.value);
    KeptAdditions kept{decoder, *holder.entry, components.value + holder.offset};
    Scratch bits{decoder.world};
    bits.extend(decoder.checkedSize(octetsOf(Unit::bit, count)));
    for (std::uint64_t index = 0; index < count; ++index) {
        if (!present.next()) continue;
        // The new bitmap starts at the first unknown addition: index 10 sets 20 hex in octet 1.
        bits.data()[index / 8] |= static_cast<std::uint8_t>(0x80 >> index % 8);
        const std::uint32_t length = decoder.length();
        kept.add(decoder.copyOf(decoder.contents(length)), length);
    }
    // The count covers absent additions too, so the positions of the present ones are not lost.
    kept.finish(bits.octets(), count);
}

// X.696 16.4. An older sender's bitmap ends before our additions do.
[[gnu::noinline]] void readAdditions(Components components, const Layout& layout, Frame& part)
{
    Decoder& decoder = components.decoder;
    std::optional<OutsideParts> outside{part};
    const std::uint32_t length = decoder.length();
    // The length counts the octet that tells the unused bits: 02 05 A0 is one octet of bits with 5
    // unused, so three additions, of which the first and third are present.
    std::uint64_t left = length == 0 ? 0 : readUnusedBits(decoder, length).bits;
    Bitmap present{decoder, left};
    outside.reset();

    for (const Addition& addition : layout.additions) {
        // With two bits and three known additions, left is 0 at the third, which is then absent
        // and gets its default. No bit is taken beyond the bitmap.
        const bool isPresent = left != 0 && present.next();
        left -= left != 0;
        isPresent ? readAddition(components, addition, part) : components.leaveOut(addition);
    }
    // Bits still left belong to additions this layout does not know. They are kept if the type has
    // a holder, and otherwise skipped below by their lengths.
    if (left != 0 && layout.holder) {
        part.enter(*layout.holder);
        return keepUnknown(components, *layout.holder, present, left);
    }
    outside.emplace(part);
    for (; left != 0; --left)
        if (present.next()) decoder.input.skip(decoder.length());
}

template <class Preamble>
[[gnu::noinline]] void readWith(Decoder& decoder, const Type& type, std::uint8_t* value)
{
    const NestedStructure nested{decoder.world};
    const Layout& layout = *type.layout;
    // The extension bit comes before the others: an extensible type with three optional components
    // has a preamble of 4 bits. It must be taken before readMembers starts.
    Preamble preamble{decoder, layout.root.preambleBits + type.isExtensible};
    const bool isExtended = type.isExtensible && preamble.next();

    const Components components{decoder, value};
    Frame part{decoder.world, VYR_FRAME_FIELD};
    components.readMembers(layout.root, preamble, part);
    if (isExtended)
        readAdditions(components, layout, part);
    else if (type.hasDefaults)
        for (const Addition& addition : layout.additions) components.leaveOut(addition);
}

// No preamble, and no component that a relation refers to.
[[gnu::always_inline]] inline void readMandatory(Decoder& decoder, const Type& type, std::uint8_t* value)
{
    const NestedStructure nested{decoder.world};
    const Components components{decoder, value};
    Frame part{decoder.world, VYR_FRAME_FIELD};
    for (const Component& member : type.layout->root.components) components.readValue(member, part);
}

template <Reader& readValue, bool isPointer>
[[gnu::always_inline]] inline void readUntraced(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    // Tracing is known only at run time, so the test cannot be made when the reader is chosen.
    if (decoder.trace) [[unlikely]]
        return readSequence(decoder, type, place);
    if constexpr (isPointer)
        readValue(decoder, type, Target{decoder, place, type.size}.at());
    else
        readValue(decoder, type, place);
}

template <Reader& readValue>
ReadRoutine* untracedReader(const Type& type)
{
    // Decides here whether the place holds a pointer, so the reader need not test it for each
    // value.
    return type.isPointer ? asRoutine<readUntraced<readValue, true>> : asRoutine<readUntraced<readValue, false>>;
}

// Less than, not equal: 63 bits and the extension bit just fill the 64 of ShortBitmap.
bool hasShortPreamble(const Type& type) { return type.layout->root.preambleBits < ShortBitmap::mostBits; }

} // namespace

[[gnu::noinline]] void readSequence(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    // The scope must outlast the components, which report to the relations as they are read.
    const RelationScope scope{decoder.world, *type.entry};
    if (decoder.trace) decoder.trace->open(type, Trace::About::fieldCount, type.componentCount);
    hasShortPreamble(type) ? readWith<ShortBitmap>(decoder, type, target.at()) : readWith<Bitmap>(decoder, type, target.at());
    if (decoder.trace) decoder.trace->close();
}

ReadRoutine* fastSequenceReader(const Type& type)
{
    // The fast readers open no RelationScope, so types that need one stay with readSequence.
    if (!type.layout || RelationScope::isNeeded(*type.entry) || !hasShortPreamble(type)) return nullptr;
    const Layout& layout = *type.layout;
    // readMandatory takes no bits and sets no defaults, so a single optional component or addition
    // rules it out.
    const bool isAllMandatory = !type.isExtensible && layout.additions.empty() && layout.root.preambleBits == 0 &&
                                std::ranges::all_of(layout.root.components, &Component::isAlwaysRead);
    return isAllMandatory ? untracedReader<readMandatory>(type) : untracedReader<readWith<ShortBitmap>>(type);
}

} // namespace vyr::oer

// SEQUENCE and SET (X.696 16, 18).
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

// A preamble or a bitmap of additions. It is read at once, and its bits are taken while the components behind it are read.
class Bitmap
{
public:
    Bitmap(Decoder& decoder, std::uint64_t bits)
    {
        const auto octets = static_cast<std::uint32_t>(octetsOf(Unit::bit, bits));
        if (octets > 8) [[unlikely]]
            readLong(decoder, octets);
        else if (octets != 0)
            word_ = decoder.topOctets(octets);
    }

    bool next()
    {
        if (inWord_-- == 0) [[unlikely]]
            nextWord();
        word_ = std::rotl(word_, 1);
        return (word_ & 1) != 0;
    }

private:
    [[gnu::noinline]] void readLong(Decoder& decoder, std::uint32_t octets)
    {
        word_ = decoder.topOctets(8);
        rest_.emplace(decoder.world);
        decoder.input.collect(*rest_, octets - 8);
        rest_->extend(7); // to whole words
    }
    [[gnu::noinline]] void nextWord()
    {
        word_ = fromBigEndian(load<std::uint64_t>(rest_->data() + 8 * std::size_t{wordsTaken_++}));
        inWord_ = 63;
    }

    std::uint64_t word_ = 0;
    unsigned inWord_ = 64;
    std::uint32_t wordsTaken_ = 0;
    std::optional<Scratch> rest_;
};

class SequenceReader
{
public:
    SequenceReader(Decoder& decoder, std::uint8_t* value)
        : decoder_{decoder}, value_{value}, part_{decoder.world, VYR_FRAME_FIELD}
    {
    }

    [[gnu::always_inline]] void readMembers(const Members& members, Bitmap& preamble)
    {
        for (const Component& member : members.components) {
            if (member.isPlain)
                readValue(member);
            else if (!member.hasPreambleBit || preamble.next())
                readPresent(member);
            else if (member.hasDefault)
                setDefault(decoder_.world, member, value_);
        }
    }

    // X.696 16.4. An older sender's bitmap ends before our additions do.
    [[gnu::noinline]] void readAdditions(const Layout& layout)
    {
        std::uint64_t left;
        std::optional<Bitmap> present;
        {
            const OutsideParts outside{part_};
            const std::uint32_t length = decoder_.length();
            left = length == 0 ? 0 : readUnusedBits(decoder_, length).bits;
            present.emplace(decoder_, left);
        }
        for (const Addition& addition : layout.additions) {
            const bool isPresent = left != 0 && present->next();
            left -= left != 0;
            isPresent ? readAddition(addition) : setDefaults(addition);
        }
        if (left != 0) layout.holder ? keepUnknown(*layout.holder, *present, left) : skipUnknown(*present, left);
    }

    void setDefaults(const Addition& addition)
    {
        for (const Component& member : addition.components)
            if (member.hasDefault) setDefault(decoder_.world, member, value_);
    }

private:
    void readValue(const Component& component)
    {
        part_.enter(component.field, component.number, *component.oer->entry);
        decoder_.read(*component.oer, value_ + component.offset);
    }

    void readPresent(const Component& component)
    {
        if (component.isRemoved) [[unlikely]]
            raiseRemoved(component);
        component.markPresent(value_);
        readValue(component);
        if (!component.isReferenced) return;
        const Place place = decoder_.placeOf(value_ + component.offset);
        noteComponent(decoder_.world, *component.field, *component.oer->entry, place.block, place.offset);
    }

    [[noreturn, gnu::cold]] void raiseRemoved(const Component& component)
    {
        part_.enter(component);
        raise(decoder_.world, Row::removedFieldValue);
    }

    void readAddition(const Addition& addition)
    {
        const Component& first = addition.components.front();
        if (!addition.isGroup && first.isRemoved) raiseRemoved(first);
        part_.enter(first);
        decoder_.behindLength([&] {
            if (!addition.isGroup) return readPresent(first);
            Bitmap preamble{decoder_, addition.preambleBits};
            readMembers(addition, preamble);
        });
    }

    void skipUnknown(Bitmap& present, std::uint64_t count)
    {
        const OutsideParts outside{part_};
        for (; count != 0; --count)
            if (present.next()) decoder_.input.skip(decoder_.length());
    }

    [[gnu::noinline]] void keepUnknown(const Component& holder, Bitmap& present, std::uint64_t count)
    {
        part_.enter(holder);
        holder.markPresent(value_);
        KeptAdditions kept{decoder_, *holder.oer->entry, value_ + holder.offset};
        Scratch bits{decoder_.world};
        bits.extend(decoder_.checkedSize(octetsOf(Unit::bit, count)));
        for (std::uint64_t index = 0; index < count; ++index) {
            if (!present.next()) continue;
            bits.data()[index / 8] |= static_cast<std::uint8_t>(0x80 >> index % 8);
            const std::uint32_t length = decoder_.length();
            kept.add(decoder_.copyOf(decoder_.input.contents(length)), length);
        }
        kept.finish(bits.octets(), count);
    }

    Decoder& decoder_;
    std::uint8_t* const value_;
    Frame part_;
};

[[gnu::noinline]] void readInPlace(Decoder& decoder, const Type& type, std::uint8_t* value)
{
    const NestedStructure nested{decoder.world};
    if (decoder.trace) [[unlikely]]
        decoder.trace->open(type, Trace::About::fieldCount, type.componentCount);
    const Layout& layout = *type.layout;
    Bitmap preamble{decoder, layout.root.preambleBits + type.isExtensible};
    const bool isExtended = type.isExtensible && preamble.next();

    SequenceReader reader{decoder, value};
    reader.readMembers(layout.root, preamble);
    if (isExtended)
        reader.readAdditions(layout);
    else if (type.hasDefaults)
        for (const Addition& addition : layout.additions) reader.setDefaults(addition);
    if (decoder.trace) [[unlikely]]
        decoder.trace->close();
}

[[gnu::noinline]] void readInScope(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    const RelationScope scope{decoder.world, *type.entry};
    readInPlace(decoder, type, target.at());
}

} // namespace

void readSequence(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    type.isPointer || RelationScope::isNeeded(*type.entry) ? readInScope(decoder, type, place)
                                                           : readInPlace(decoder, type, place);
}

} // namespace vyr::oer

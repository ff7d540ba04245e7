// CHOICE (X.691 23).
#include "coder/decode/nesting.hpp"
#include "core/primitives/integers.hpp"
#include "per/decode/components.hpp"
#include "per/decode/numbers.hpp"
#include "per/decode/open_type_fields.hpp"

namespace vyr::per {
namespace {

// Takes the index in one peek and stores nothing until it is known to be good, so the slow path
// can start again from the same bit.
Bit readRootChoice(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const Bit end = type.fastForm.endFrom(bit);
    // UINT64_MAX stands for an index that can't be read yet, so that one comparison covers this
    // case and an index beyond the span.
    const std::uint64_t index =
        decoder.bits.hasBits(end) ? decoder.bits.peek(bit, static_cast<unsigned>(end - bit)) : UINT64_MAX;
    if (index > type.fastForm.span) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);

    // Comes after the way out to the slow path, which sets up its own nesting for the same value.
    const NestedStructure nested{decoder.world};
    const Component& alternative = type.root[static_cast<std::size_t>(index)];
    storeUnsigned(decoder.world, value, type.lengthWidth, alternative.number, Row::sizeTooLong);
    Frame part{decoder.world, VYR_FRAME_FIELD};
    part.enter(alternative);
    return decoder.read(*alternative.per, end, value + alternative.offset);
}

// An alternative of a newer version: its index among the additions, and its encoding.
[[gnu::noinline]] Bit keepUnknown(Decoder& decoder, const Component& holder, Bit bit, std::uint8_t* value, std::uint64_t index)
{
    VyrGlobal& world = decoder.world;
    const Target target{decoder.builder, *holder.type, value + holder.offset};
    // The holder's type is a structure of two parts in this order: the index among the additions,
    // then the octets of the open type.
    const Component &indexPart = holder.per->root[0], &encodingPart = holder.per->root[1];
    storeUnsigned(world, target.at() + indexPart.offset, indexPart.type->lengthWidth, index, Row::sizeTooLong);

    const Type& string = *encodingPart.per;
    Frame part{world, VYR_FRAME_FIELD};
    part.enter(holder.field, holder.number, *string.entry);
    const KeptOctets encoding = keepOpenType(decoder, string, bit, Row::misencodedValue);
    const Target kept{decoder.builder, string, target.at() + encodingPart.offset};
    storeUnsigned(world, kept.at(), string.lengthWidth, encoding.length, Row::sizeTooLong);
    store<void*>(kept.at() + string.dataOffset, encoding.block);
    return bit;
}

Bit readChoice(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const NestedStructure nested{decoder.world};
    const RelationScope scope{decoder.world, *type.entry};
    const bool isAddition = type.isExtensible && decoder.bits.take(bit, 1) != 0;
    // An empty root gives index 0 without reading, and the next check then rejects it. It also
    // keeps root.size() - 1 from wrapping.
    const std::uint64_t index = isAddition          ? readNormallySmall(decoder, bit)
                                : type.root.empty() ? 0
                                                    : readConstrained(decoder, bit, type.root.size() - 1);
    if (!isAddition && index >= type.root.size()) decoder.fail(bit, Row::badChoiceSelector, index + 1);
    // The trace counts additions on from the root: with three root alternatives, addition 1 is
    // shown as 4.
    if (decoder.trace) decoder.trace->structure(type, TraceRecord::About::index, index + (isAddition ? type.root.size() : 0));

    // An index beyond the known additions falls to the holder, which may be null. Then the open
    // type is skipped and nothing is stored.
    const Component* const alternative = !isAddition                     ? &type.root[static_cast<std::size_t>(index)]
                                         : index < type.additions.size() ? &type.additions[static_cast<std::size_t>(index)]
                                                                         : type.holder;
    if (!alternative) return skipOpenType(decoder, bit); // the selector stays 0
    storeUnsigned(decoder.world, value, type.lengthWidth, alternative->number, Row::sizeTooLong);
    if (alternative->holdsUnknown) return keepUnknown(decoder, *alternative, bit, value, index);

    Frame part{decoder.world, VYR_FRAME_FIELD};
    // A root alternative follows its index directly, while an addition is wrapped in an open type.
    // The frame is entered before the wrapper is opened, so that errors in its length are raised
    // within the alternative too.
    if (!isAddition) return readComponent(decoder, part, *alternative, bit, value);
    part.enter(*alternative);
    OpenTypeReader field{decoder, bit};
    return field.finish(readComponent(decoder, part, *alternative, field.start(), value));
}

} // namespace

// The fast path sets up no relation scope and doesn't look for removed components, so it is
// offered only if the root needs neither.
Readers choiceReaders(const Type& type)
{
    return {readChoice, type.fastForm.exists && hasPlainRoot(type) ? readRootChoice : nullptr};
}

} // namespace vyr::per

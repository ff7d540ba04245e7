// CHOICE (X.691 23). The alternatives of the root stand in the table in the order of their tags.
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "per/encode/numbers.hpp"

namespace vyr::per {
namespace {

// value is the start of the whole choice, since the table gives each alternative's offset from
// there.
Bit writeAlternative(Encoder& encoder, const Component& alternative, Bit bit, const std::uint8_t* value)
{
    Frame part{encoder.world, VYR_FRAME_FIELD};
    part.enter(alternative);
    return encoder.write(*alternative.per, bit, value + alternative.offset);
}

Bit writeRootChoice(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    // A selector of 0 wraps to the largest number, so the one comparison with span catches it as
    // well as a selector that is too high.
    const std::uint64_t index = loadUnsigned(value, type.lengthWidth) - 1;
    const Bit end = type.fastForm.endFrom(bit);
    if (index > type.fastForm.span || !encoder.out.hasRoom(end)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    // The room was checked for the index only; the alternative's own writer sees to the rest.
    encoder.out.store(bit, index, static_cast<unsigned>(end - bit));
    return writeAlternative(encoder, type.root[static_cast<std::size_t>(index)], end, value);
}

// Writes an unknown alternative that a decoder kept: its index among the additions, and its encoding. The decoders of other
// rules keep no index, but numbers that may be those of known alternatives.
Bit writeUnknown(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Component& holder = *type.holder;
    const std::uint8_t* const kept = encoder.valueIn(*holder.per, value + holder.offset);
    const Component &indexPart = holder.per->root[0], &encoding = holder.per->root[1];
    const std::uint64_t index = loadUnsigned(kept + indexPart.offset, indexPart.type->lengthWidth);
    // With three known additions, 0 to 2 are refused, as a peer would read the octets as one of
    // those types; 3 and up are written.
    if (index < type.additions.size()) raise(encoder.world, Row::misencodedValue);
    bit = writeNormallySmall(encoder, bit, index);
    return writeKeptEncoding(encoder, holder, *encoding.per, bit, kept + encoding.offset);
}

// Selectors count from 1 through the root, then the additions, then the holder of unknown ones.
// With a root of three and two additions, selector 5 gives index 4 and additionIndex 1, the second
// addition. Selector 6 gives additionIndex 2, which is the holder.
Bit writeChoice(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const vyr::Component chosen = chosenAlternative(encoder.valueOf(type, value));
    const auto index = static_cast<std::size_t>(chosen.number - 1);
    const bool isAddition = index >= type.root.size();
    if (!chosen.hasValue() || (isAddition && !type.isExtensible)) raise(encoder.world, Row::badChoiceSelector, chosen.number);
    if (encoder.trace) encoder.trace->structure(type, TraceRecord::About::index, index);

    if (type.isExtensible) bit = encoder.out.put(bit, isAddition, 1);
    if (!isAddition)
        return writeAlternative(encoder, type.root[index], writeConstrained(encoder, bit, index, type.root.size() - 1), value);

    const std::size_t additionIndex = index - type.root.size();
    if (additionIndex == type.additions.size()) return writeUnknown(encoder, type, bit, value);
    const Component& addition = type.additions[additionIndex];
    // The index has to go out before the field starts, because the contents begin at start() and
    // finish completes the field around them.
    const OpenTypeWriter field{encoder, writeNormallySmall(encoder, bit, additionIndex)};
    return field.finish(writeAlternative(encoder, addition, field.start(), value), addition.type->family == Family::null);
}

} // namespace

Writers choiceWriters(const Type& type) { return {writeChoice, type.fastForm.exists ? writeRootChoice : nullptr}; }

} // namespace vyr::per

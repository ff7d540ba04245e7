// CHOICE (X.696 20). An alternative that is an untagged CHOICE itself has one tag: that of its own alternative.
#include <utility>

#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/table/tag_lookup.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

[[noreturn, gnu::cold]] void raiseSelector(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    raise(encoder.world, Row::badChoiceSelector, chosenAlternative(encoder.valueOf(type, value)).number);
}

const Component& chosen(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const std::uint64_t index = loadUnsigned(value, type.lengthWidth) - 1;
    if (index >= type.componentCount || type.alternatives[index].isRemoved) [[unlikely]]
        raiseSelector(encoder, type, value);
    return type.alternatives[index];
}

const std::uint8_t* valueOf(Encoder& encoder, const Component& alternative, const std::uint8_t* choice)
{
    const Value value = valueIn(encoder.world, *alternative.oer->entry, choice + alternative.offset);
    if (!value) raise(encoder.world, Row::nullInInput);
    return value.at;
}

// X.696 8.7: the class, and a number below 63 or else all ones and the number in base 128.
void putTag(Encoder& encoder, std::uint16_t tag)
{
    const unsigned tagClass = tag >> 8 & 0xC0;
    const unsigned number = tagNumber(tag);
    if (number < 63) return encoder.out.put(static_cast<std::uint8_t>(tagClass | number));
    const auto head = static_cast<std::uint8_t>(tagClass | 0x3F);
    number < 128 ? encoder.putNumber(head, number, 1)
                 : encoder.putNumber(head, 0x8000 | (number >> 7) << 8 | (number & 0x7F), 2);
}

// X.696 8.7, for octets in one number: the first one has room for a number below 63; behind it, all but the last have bit 8.
constexpr bool isTag(std::uint32_t octets)
{
    if (octets <= 0xFF) return (octets & 0x3F) != 0x3F;
    for (std::uint32_t last = 0; octets > 0xFF; octets >>= 8, last = 0x80)
        if ((octets & 0x80) != last) return false;
    return (octets & 0x3F) == 0x3F;
}

// The tag as the control table has it; 0 when its number is too high for that.
constexpr std::uint16_t tagOf(std::uint32_t octets)
{
    if (octets <= 0xFF) return static_cast<std::uint16_t>((octets & 0xC0) << 8 | (octets & 0x3F));
    std::uint32_t number = 0;
    for (int shift = 0; octets > 0xFF; octets >>= 8, shift += 7) number |= (octets & 0x7F) << shift;
    return number > highestTagNumber ? std::uint16_t{0} : static_cast<std::uint16_t>((octets & 0xC0) << 8 | number);
}

// Whether a decoder has an alternative for the tag.
bool isKnown(const Encoder& encoder, const Type& choice, std::uint16_t tag)
{
    if (choice.family != Family::choice) return false;
    const unsigned number = findTag(encoder.world.walkTable->tags, choice.entry->subKind, tag);
    if (number == 0 || number > choice.componentCount) return false;
    const Component& found = choice.alternatives[number - 1];
    return !found.holdsUnknown && (found.hasTag || isKnown(encoder, *found.oer, tag));
}

// Follows untagged CHOICE alternatives down to the first that has a tag. That may be an unknown alternative, which
// is kept as its tag octets, in one number, and its encoding. BER keeps tags in another form, and PER an index, which can look
// like the tag of a known one. outermost: the CHOICE whose decoder reads the tag.
[[gnu::noinline]] void putInnermostTag(Encoder& encoder, const Type& outermost, const Component& alternative,
                                       const std::uint8_t* choice)
{
    const Type& type = *alternative.oer;
    if (alternative.holdsUnknown) {
        const auto octets = load<std::uint32_t>(valueOf(encoder, alternative, choice) + type.components()[0].offset);
        if (!isTag(octets) || isKnown(encoder, outermost, tagOf(octets))) raise(encoder.world, Row::misencodedValue);
        return encoder.putNumber(octets, static_cast<unsigned>(unsignedLength(octets)));
    }
    if (alternative.hasTag) return putTag(encoder, alternative.tag);
    if (type.family != Family::choice) raise(encoder.world, Row::oerNotSupported, "an alternative without a tag");

    const std::uint8_t* const value = valueOf(encoder, alternative, choice);
    const Component& inner = chosen(encoder, type, value);
    Frame part{encoder.world, VYR_FRAME_FIELD};
    part.enter(inner);
    putInnermostTag(encoder, outermost, inner, value);
}

[[gnu::noinline]] void putUnknown(Encoder& encoder, const Component& holder, const std::uint8_t* choice)
{
    const ComponentPlan& encoding = holder.type->components()[1];
    const Piece data = dataOf(encoder, encoder.types[encoding.type->index], valueOf(encoder, holder, choice) + encoding.offset);
    const Octets octets = putData(encoder, data, true);
    if (encoder.trace) encoder.trace->octets(*holder.oer, octets);
}

void putAlternative(Encoder& encoder, const Component& alternative, const std::uint8_t* choice)
{
    encoder.isTagWritten = !alternative.hasTag && alternative.oer->family == Family::choice;
    encoder.write(*alternative.oer, choice + alternative.offset);
}

} // namespace

void writeChoice(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const bool isTagWritten = std::exchange(encoder.isTagWritten, false);
    const Component& alternative = chosen(encoder, type, value);
    if (encoder.trace) [[unlikely]]
        encoder.trace->open(type, Trace::About::index, alternative.number - 1);
    Frame part{encoder.world, VYR_FRAME_FIELD};
    part.enter(alternative);

    if (!isTagWritten)
        alternative.hasTag && !alternative.holdsUnknown ? putTag(encoder, alternative.tag)
                                                        : putInnermostTag(encoder, type, alternative, value);
    if (alternative.holdsUnknown)
        putUnknown(encoder, alternative, value);
    else if (alternative.isAddition)
        encoder.withLength([&](Encoder& inner) { putAlternative(inner, alternative, value); });
    else
        putAlternative(encoder, alternative, value);
    if (encoder.trace) [[unlikely]]
        encoder.trace->close();
}

} // namespace vyr::oer

// CHOICE (X.696 20). An alternative that is an untagged CHOICE itself has one tag: that of its own alternative.
#include <algorithm>
#include <bit>
#include <utility>

#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_string.hpp"
#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"
#include "core/table/tag_lookup.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// Puts the class in the top two bits and the number below, as the tables have it: class 2 with
// number 5 gives 0x8005. Numbers above highestTagNumber all become that number, so equal results
// do not prove equal tags there.
std::uint16_t asInTable(const Tag& tag)
{
    return static_cast<std::uint16_t>(tag.tagClass << 14 | std::min<std::uint32_t>(tag.number, highestTagNumber));
}

[[noreturn, gnu::cold]] void refuse(Decoder& decoder, const Tag& tag)
{
    // The members fill 8 octets without padding, which the bit_cast to a 64-bit detail needs.
    const struct
    {
        std::uint16_t found, expected;
        std::uint32_t number;
    } detail{asInTable(tag), 0, tag.number};
    raise(decoder.world, Row::tagNotRecognized, std::bit_cast<std::uint64_t>(detail));
}

// X.696 8.7. An unknown alternative keeps the octets of its tag in 32 bits, so there are no more than four.
Tag readTag(Decoder& decoder)
{
    // The top two bits are the class and the low six the number: 0x85 is class 2, number 5. Six
    // ones mean that the number follows, 7 bits to an octet, with the top bit set on all but the
    // last. So BF 81 05 is class 2, number 1 << 7 | 5 = 133, and octets becomes 0xBF8105.
    const std::uint8_t first = decoder.input.octet();
    Tag tag{first, first & 0x3Fu, static_cast<std::uint8_t>(first >> 6)};
    if (tag.number != 0x3F) return tag;
    tag.number = 0;
    for (std::uint8_t next = 0x80; next & 0x80;) {
        // The first octet is at least 0x3F here, so a value above 0xFFFFFF means that four octets
        // are held. A fifth would push the first one out.
        if (tag.octets > 0xFFFFFF) refuse(decoder, tag);
        next = decoder.input.octet();
        tag.octets = tag.octets << 8 | next;
        tag.number = tag.number << 7 | (next & 0x7Fu);
    }
    return tag;
}

const Component* findAlternative(const Decoder& decoder, const Type& type, const Tag& tag)
{
    // With automatic tags, the tag number is the alternative's index.
    if (tag.number < type.componentCount) {
        // Only a guess, hence the full comparison of class and number. Where it misses, the table
        // lookup below decides.
        const Component& candidate = type.alternatives[tag.number];
        if (candidate.hasTag && candidate.tag == asInTable(tag) && !candidate.holdsUnknown) return &candidate;
    }
    const std::uint16_t listed = tag.number > highestTagNumber ? std::uint16_t{0} : asInTable(tag); // 0: any other tag
    // The result counts from 1, and 0 means not found. The alternative that holds unknown ones is
    // never returned as a match, since its value has to be built by keepUnknown.
    const unsigned number = findTag(decoder.world.walkTable->tags, static_cast<std::int32_t>(type.entry->subKind), listed);
    const bool isKnown = number != 0 && number <= type.componentCount && !type.alternatives[number - 1].holdsUnknown;
    return isKnown ? &type.alternatives[number - 1] : nullptr;
}

// Selects the holder alternative and fills its two parts: the tag octets as a number, then the
// contents as a string without their length. The tag has been consumed already, so the input must
// stand at the length.
void keepUnknown(Decoder& decoder, const Type& type, const Component& holder, const Tag& tag, std::uint8_t* value)
{
    storeUnsigned(decoder.world, value, type.lengthWidth, holder.number, Row::sizeTooLong);
    Frame part{decoder.world, VYR_FRAME_FIELD};
    part.enter(holder);
    const Octets encoding = decoder.contents(decoder.length());
    if (decoder.trace) decoder.trace->octets(*holder.oer, encoding);

    const std::span<const ComponentPlan> parts = holder.type->components();
    const Target kept{decoder, *holder.type, value + holder.offset};
    store<std::uint32_t>(kept.at() + parts[0].offset, tag.octets);
    placeString(decoder, *parts[1].type, kept.at() + parts[1].offset, encoding);
}

// Newer versions can only add alternatives with higher tags (X.680 29.7). An unknown alternative that is skipped leaves the
// selector 0.
[[gnu::noinline]] void readUnknown(Decoder& decoder, const Type& type, const Tag& tag, std::uint8_t* value)
{
    if (!type.isExtensible) refuse(decoder, tag);
    if (type.componentCount != 0) {
        const Component& last = type.alternatives[type.componentCount - 1];
        if (last.holdsUnknown) return keepUnknown(decoder, type, last, tag, value);
        // A tag below that of the last addition can't come from a newer version. Without the
        // strict flag it is skipped like other unknown ones.
        const bool isTooLow = last.isAddition && last.hasTag && asInTable(tag) < last.tag;
        if (isTooLow && decoder.has(STRICT_ENCODING_DECODING_RULES)) refuse(decoder, tag);
    }
    // Additions are sent with a length in front, so one can be skipped without knowing its type.
    decoder.input.skip(decoder.length());
}

} // namespace

void readChoice(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const NestedStructure nested{world};
    const Target target{decoder, type, place};
    const RelationScope scope{world, *type.entry};
    // Takes a tag left by an enclosing CHOICE and clears it at once. If it stayed, a CHOICE
    // further inside would use it instead of reading its own tag.
    const Tag tag = decoder.tagRead ? *std::exchange(decoder.tagRead, std::nullopt) : readTag(decoder);
    const Component* const alternative = findAlternative(decoder, type, tag);
    if (!alternative) [[unlikely]]
        return readUnknown(decoder, type, tag, target.at());

    // Selectors count from 1, which keeps 0 free for a skipped alternative. The trace wants an
    // index from 0, hence the subtraction below.
    storeUnsigned(world, target.at(), type.lengthWidth, alternative->number, Row::sizeTooLong);
    if (decoder.trace) [[unlikely]]
        decoder.trace->open(type, Trace::About::index, alternative->number - 1);
    Frame part{world, VYR_FRAME_FIELD};
    part.enter(*alternative);
    if (alternative->isRemoved) raise(world, Row::removedFieldValue);

    const Type& chosen = *alternative->oer;
    std::uint8_t* const chosenPlace = target.at() + alternative->offset;
    // The tag just read belongs to an alternative of the inner CHOICE, so it is handed on through
    // tagRead. Another type would not pick it up, and the next CHOICE to be read would take it by
    // mistake.
    if (!alternative->hasTag) {
        if (chosen.family != Family::choice) raise(world, Row::oerNotSupported, "an alternative without a tag");
        decoder.tagRead = tag;
    }
    // An addition has a length around its value, and readWithLength raises an error if the value
    // does not fill it.
    if (alternative->isAddition)
        decoder.readWithLength([&] { decoder.read(chosen, chosenPlace); });
    else
        decoder.read(chosen, chosenPlace);

    if (alternative->isReferenced) noteComponent(decoder, *alternative->field, *chosen.entry, chosenPlace);
    if (decoder.trace) [[unlikely]]
        decoder.trace->close();
}

} // namespace vyr::oer

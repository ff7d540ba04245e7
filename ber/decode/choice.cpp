// CHOICE (X.690 8.13).
#include "ber/decode/capture.hpp"
#include "ber/decode/structure.hpp"
#include "core/primitives/integers.hpp"
#include "core/table/tag_lookup.hpp"

namespace vyr::ber::decode {
namespace {

void select(Decoder& decoder, const Type& type, std::uint8_t* value, const Component& alternative)
{
    // Stores the number that the component carries, not the position at which the lookup found it.
    storeUnsigned(decoder.world, value, type.lengthWidth, alternative.number, Row::sizeTooLong);
}

// ---- Alternatives of a newer version ----

// The holder is a SEQUENCE of the tag and the whole encoding.
void keepUnknown(Decoder& decoder, const Type& type, Header header, std::uint8_t* value, Frame& part)
{
    const Component& holder = *type.holder;
    const Component& tag = holder.ber->berComponents[0];
    const Component& octets = holder.ber->berComponents[1];
    // The holder counts as the chosen alternative, so the application sees its number and finds
    // the tag and the encoding there.
    select(decoder, type, value, holder);
    part.enter(holder);
    const Encoding encoding = keepElement(decoder, header);
    if (decoder.trace) decoder.traceKept(*octets.entry, header, encoding.handle, encoding.length);

    // The element is read and copied before the target is opened, and both members are then
    // written relative to held.at().
    const Target held{decoder, *holder.type, value + holder.offset};
    storeUnsigned(decoder.world, held.at() + tag.offset, tag.type->lengthWidth, header.tag());
    storeEncoding(decoder, *octets.type, held.at() + octets.offset, encoding);
}

// Under strict rules newer versions add alternatives with greater tag numbers only.
bool isBeforeAdditions(const Decoder& decoder, const Type& type, Header header)
{
    if (!decoder.has(STRICT_ENCODING_DECODING_RULES) || type.componentCount == 0) return false;
    const Component& last = type.berComponents[type.componentCount - 1];
    // If the last alternative is an addition with tag number 5, an unknown 3 should have been
    // known already and counts as an error, while 7 may come from a newer version. If the last one
    // belongs to the root, nothing can be concluded.
    return last.field->flags & VYR_FIELD_ADDITION && tagNumber(header.tag()) < tagNumber(last.ber->outermostTag);
}

[[gnu::cold]] void readUnknown(Decoder& decoder, const Type& type, Header header, std::uint8_t* value, Frame& part)
{
    // With a holder the element is kept, even if the type is not extensible, and no error is
    // reported here.
    if (type.holder) return keepUnknown(decoder, type, header, value, part);
    const OutsideParts outside{part};
    if (!type.isExtensible || isBeforeAdditions(decoder, type, header))
        report(decoder.world, Row::tagNotRecognized, Detail::tag(header.tag()));
    // Also reached after a report that returns, so that the input stands behind the element. No
    // alternative number is stored on this path.
    decoder.skip(header);
}

// ---- The routines. header: of the alternative ----

[[gnu::always_inline]] inline void readAlternative(Decoder& decoder, const Type& type, Header header, std::uint8_t* value)
{
    NoUnwind<Frame> part{decoder.world, VYR_FRAME_FIELD};
    // Numbers count from 1 and 0 means not found, hence berComponents[number - 1]. The type's own
    // lookup comes first, and the tag list of the table is searched only when that fails.
    unsigned number = type.numberOf(header.tag());
    if (number == 0) number = findTag(decoder.table.tags, type.entry->subKind, header.tag());
    if (number == 0) {
        readUnknown(decoder, type, header, value, *part);
    } else if (const Component& alternative = type.berComponents[number - 1]; alternative.isRemovedOrReferenced) [[unlikely]] {
        // A removed alternative has no number to store in the value, but its element still has to
        // be read past.
        if (!alternative.isRemoved) select(decoder, type, value, alternative);
        readRemovedOrReferenced(decoder, alternative, header, value, *part);
    } else {
        select(decoder, type, value, alternative);
        readPart(decoder, alternative, header, value, *part);
    }
    part.end();
}

template <Reader* read>
void readUntagged(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    // Counts the nesting around the read, one level for each CHOICE.
    decoder.descend();
    read(decoder, type, header, place);
    decoder.ascend();
}

template <Reader* read>
void readTagged(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    // The header given is that of the tag around the CHOICE. The one that selects the alternative
    // is the next header inside it.
    decoder.insideTag(header, [&](Header alternative) { readUntagged<read>(decoder, type, alternative, place); });
}

} // namespace

// Settles scope and tags once for the type, so that the routine returned need not ask again for
// each value.
Reader* choiceReader(const Type& type)
{
    if (needsScope(type))
        return type.tags.empty() ? readUntagged<readInScope<readAlternative>> : readTagged<readInScope<readAlternative>>;
    return type.tags.empty() ? readUntagged<readAlternative> : readTagged<readAlternative>;
}

} // namespace vyr::ber::decode

// SET OF and SEQUENCE OF (X.690 8.10 and 8.12). The order of a SET OF is that of the input, also under DER and CER.
#include <algorithm>

#include "ber/decode/level.hpp"
#include "coder/decode/placed_list.hpp"

namespace vyr::ber::decoding {
namespace {

// The most elements that are kept: as many as there is room for, and as the application or else the type's bound allows.
[[gnu::noinline]] std::uint64_t limitOf(Decoder& decoder, const Type& type, const std::uint8_t* place)
{
    const VyrTypeEntry& entry = *type.entry;
    const std::uint64_t room = roomFor(type, place);
    if (const auto wanted = keepCount(decoder.world, entry)) return std::min(room, *wanted);
    const bool isInPlace = type.form == Form::varying && !type.isPointer;
    const bool isBounded = entry.flags & VYR_TYPE_SIZE_BOUNDED && entry.bound >= 0 &&
                           (isInPlace || (entry.flags & VYR_TYPE_TRUNCATE && !decoder.has(NOCONSTRAIN)));
    return isBounded ? std::min<std::uint64_t>(room, entry.bound) : room;
}

// Elements that are not kept.
struct Dropped
{
    std::uint32_t count = 0;
    bool isTooMany = false; // one was beyond a limit that the sender had to keep
};

[[gnu::cold]] void drop(Decoder& decoder, const Type& type, Header header, Frame& part, Dropped& dropped)
{
    const std::uint16_t tag = type.berElement->outermostTag;
    const OutsideParts outside{part};
    if (tag == 0 || header.tag() == tag)
        dropped.isTooMany |= !type.isExtensible && !keepCount(decoder.world, *type.entry);
    else if (!header.isStrayEnd())
        report(decoder.world, Row::tagMismatch, Detail::tag(header.tag(), tag));
    decoder.skip(header);
    ++dropped.count;
}

[[noreturn, gnu::cold]] void raiseTooMany(Decoder& decoder, Frame& part, std::uint64_t count)
{
    const OutsideParts outside{part};
    raise(decoder.world, Row::sizeOfString, count);
}

} // namespace

void readList(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    Level level{decoder, header, VYR_FRAME_ELEMENT};
    const std::optional<std::uint32_t> count = needsCount(type, place) ? level.contents().count() : std::nullopt;
    std::uint64_t limit = count ? *count : UINT64_MAX;
    if (limit > type.unlimitedUpTo) limit = std::min(limit, limitOf(decoder, type, place));
    PlacedList list{decoder, type, place, count ? limit : PlacedList::unknownCount};

    const Type& element = *type.berElement;
    Dropped dropped;
    level.part().enter(nullptr, 0, *element.entry);
    while (const Header next = level.next()) {
        level.part().enterNextElement();
        if ((next.tag() != element.outermostTag && element.outermostTag != 0) || list.count() == limit) [[unlikely]]
            drop(decoder, type, next, level.part(), dropped);
        else
            decoder.read(element, next, list.next());
    }
    if (dropped.isTooMany) raiseTooMany(decoder, level.part(), limit + dropped.count);
    list.finish();
    level.leave();
}

} // namespace vyr::ber::decoding

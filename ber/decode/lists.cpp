// SET OF and SEQUENCE OF (X.690 8.10 and 8.12). The order of a SET OF is that of the input, also under DER and CER.
#include <algorithm>
#include <type_traits>

#include "ber/decode/level.hpp"
#include "coder/decode/placed_list.hpp"

namespace vyr::ber::decode {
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
    part.enterNextElement();
    const OutsideParts outside{part};
    if (tag == 0 || header.tag() == tag)
        dropped.isTooMany |= !type.isExtensible && !keepCount(decoder.world, *type.entry);
    else if (!header.isStrayEnd())
        report(decoder.world, Row::tagMismatch, Detail::tag(header.tag(), tag));
    decoder.skip(header);
    ++dropped.count;
}

// limit: no more elements than this get a place.
template <class List>
[[gnu::always_inline]] inline void readElements(Decoder& decoder, const Type& type, const Level& level, Frame& part, List& list,
                                                std::uint64_t limit)
{
    const Type& element = *type.berElement;
    Dropped dropped;
    part.enter(nullptr, 0, *element.entry);
    for (std::uint64_t left = limit;;) {
        Header header = left != 0 ? decoder.input.expect(element.identifier) : Header{};
        if (!header) {
            header = level.next(part);
            if (!header) break;
            if (left == 0 || (header.tag() != element.outermostTag && element.outermostTag != 0)) [[unlikely]] {
                drop(decoder, type, header, part, dropped);
                continue;
            }
        }
        --left;
        part.enterNextElement();
        decoder.read(element, header, list.next());
    }
    if (dropped.isTooMany) [[unlikely]] {
        const NoUnwind<OutsideParts> outside{part};
        raise(decoder.world, Row::sizeOfString, limit + dropped.count);
    }
    list.finish();
}

[[gnu::noinline]] void readInAnyForm(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    // An array with a block of its own is allocated once if its elements can be counted first.
    const bool isInOwnArray = type.links == Links::none && (type.form == Form::pointer || type.isPointer || !place);
    const std::uint64_t count = isInOwnArray ? decoder.input.countElements(header) : Input::unknownCount;
    Level level{decoder, header};
    NoUnwind<Frame> part{decoder.world, VYR_FRAME_ELEMENT};
    const bool isLimitKnown =
        count <= type.unlimitedUpTo || (type.form == Form::varying && !isInOwnArray && type.unlimitedUpTo != 0);
    const std::uint64_t limit = std::min(count, isLimitKnown ? type.unlimitedUpTo : limitOf(decoder, type, place));
    {
        PlacedList list{decoder, type, place, count == Input::unknownCount ? PlacedList::unknownCount : limit};
        readElements(decoder, type, level, *part, list, limit);
    }
    part.end();
    level.leave();
}

// Fast path for arrays behind a pointer (PlainArray) and linked lists (PlainNodes): their state stays in registers and needs no
// unwinding. A PlainArray stores the count that it was given, which is right unless an element was refused.
template <class List>
void readInForm(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    constexpr bool isArray = std::is_same_v<List, PlainArray>;
    std::uint64_t limit = isArray ? decoder.input.countElements(header) : Input::unknownCount;
    if (!isArray && limit > type.unlimitedUpTo) limit = limitOf(decoder, type, place);
    if ((isArray && limit > type.unlimitedUpTo) || !List::admits(decoder, type, place, limit)) [[unlikely]]
        return readInAnyForm(decoder, type, header, place);

    Level level{decoder, header};
    NoUnwind<Frame> part{decoder.world, VYR_FRAME_ELEMENT};
    NoUnwind<List> list{decoder, type, place, limit};
    readElements(decoder, type, level, *part, *list, limit);
    list.end();
    part.end();
    level.leave();
}

} // namespace

Reader* listReader(const Type& type)
{
    if (PlainNodes::isFormOf(type)) return readInForm<PlainNodes>;
    return PlainArray::isFormOf(type) && type.form == Form::pointer ? readInForm<PlainArray> : readInAnyForm;
}

} // namespace vyr::ber::decode

// SEQUENCE OF and SET OF as arrays. The elements are counted first, so that each is decoded where it stays.
#include <utility>

#include "ber/decode/counting.hpp"
#include "ber/decode/quick_parts.hpp"
#include "coder/decode/budgets.hpp"
#include "core/call/frame.hpp"
#include "core/memory/manager.hpp"

namespace vyr::ber {
namespace {

// The number of elements, if all are of the type and the list takes all that come. Otherwise 0.
[[gnu::always_inline]] inline std::uint32_t countTaken(const Decoder& decoder, const VyrTypeEntry& list, Octets at, Octets end)
{
    constexpr char lastWithAttributes = 31; // one of them may limit the number
    if (at == end || list.lenWidth != 4 || (list.name && *list.name <= lastWithAttributes)) return 0;
    if (!isOnlyTag(tagListOf(decoder, decoder.types[list.index]), *at)) return 0;
    const auto isLikeFirst = [first = *at](std::uint8_t identifier) { return identifier == first; };
    const std::uint32_t count = countElements({at, end}, isLikeFirst).value_or(0);
    return count <= static_cast<std::uint32_t>(list.bound) ? count : 0; // always, when there is no bound
}

// place: of the first element, not set.
[[gnu::always_inline]] inline void readElements(Decoder& decoder, const VyrTypeEntry& list, std::uint32_t count, Octets at,
                                                Octets end, std::uint8_t* place)
{
    constexpr std::uint32_t manyRecords = 4; // for fewer, it does not pay to prepare for them
    const VyrTypeEntry& type = decoder.types[list.index];
    if (count >= manyRecords && isConstructed(*at) && isQuickSequence(type)) return readRecords(decoder, list, at, end, place);

    QuickReader* const read = quickReader(type, isConstructed(*at));
    Frame part{decoder.world, VYR_FRAME_ELEMENT};
    part.enter(nullptr, 0, type);
    clearShort(place, std::size_t{count} * list.count);
    do {
        part.enterNextElement();
        const Octets behind = at[1] < 0x80 ? read(decoder, type, at + 2, at[1], place) : nullptr;
        at = behind ? behind : readSlowly(decoder, type, at, end, place);
        place += list.count;
    } while (at != end);
}

} // namespace

Octets quickArray(Decoder& decoder, const VyrTypeEntry& type, Octets at, std::uint32_t length, std::uint8_t* value)
{
    const std::uint32_t count = countTaken(decoder, type, at, at + length);
    if (count == 0 || type.bound < 0) return nullptr;
    const NestedStructure nested = descend(decoder, at);
    readElements(decoder, type, count, at, at + length, value + type.dataOffset);
    store<std::uint32_t>(value, count);
    return at + length;
}

Octets quickPointerArray(Decoder& decoder, const VyrTypeEntry& type, Octets at, std::uint32_t length, std::uint8_t* value)
{
    const std::uint32_t count = countTaken(decoder, type, at, at + length);
    const std::uint64_t size = std::uint64_t{count} * type.count;
    if (size == 0 || !mayAllocateAhead(decoder.world, size)) return nullptr;

    const NestedStructure nested = descend(decoder, at);
    const auto elements = static_cast<std::uint8_t*>(memory::allocUnset(decoder.world, static_cast<std::size_t>(size)));
    store<void*>(value + type.dataOffset, elements);
    const Block outer = std::exchange(decoder.block, {elements, elements});
    readElements(decoder, type, count, at, at + length, elements);
    decoder.block = outer;
    store<std::uint32_t>(value, count);
    return at + length;
}

} // namespace vyr::ber

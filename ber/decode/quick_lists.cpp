// SEQUENCE OF and SET OF as arrays. The elements are counted first, so that each is decoded where it stays.
#include <utility>

#include "ber/decode/part_frame.hpp"
#include "ber/decode/quick_parts.hpp"
#include "core/integers.hpp"
#include "core/memory.hpp"

namespace vyr::ber {
namespace {

// How many elements there are, if all begin with the same octet and their lengths add up. Otherwise 0.
std::uint32_t countElements(Octets at, Octets end)
{
    const std::uint8_t first = *at;
    std::uint32_t count = 0;
    for (; end - at >= 2 && *at == first; ++count) {
        std::size_t length = at[1];
        at += 2;
        if (length >= 0x80) [[unlikely]] {
            const std::size_t octets = length & 0x7F;
            if (octets == 0 || octets > 4 || octets > static_cast<std::size_t>(end - at)) return 0;
            length = static_cast<std::size_t>(bigEndian({at, octets}));
            at += octets;
        }
        if (length > static_cast<std::size_t>(end - at)) return 0;
        at += length;
    }
    return at == end ? count : 0;
}

// The number of elements, if all are of the type and the list takes all that come. Otherwise 0.
inline std::uint32_t countTaken(const Decoder& decoder, const VyrTypeEntry& list, Octets at, Octets end)
{
    constexpr char lastWithAttributes = 31; // one of them may limit the number
    if (at == end || list.lenWidth != 4 || (list.name && *list.name <= lastWithAttributes)) return 0;
    if (!isOnlyTag(tagListOf(decoder, decoder.types[list.index]), *at)) return 0;
    const std::uint32_t count = countElements(at, end);
    return count <= static_cast<std::uint32_t>(list.bound) ? count : 0; // always, when there is no bound
}

// place: of the first element, not set. There is room for count and no more: each reader takes just what its header says.
[[gnu::always_inline]] inline void readElements(Decoder& decoder, const VyrTypeEntry& list, std::uint32_t count, Octets at,
                                                Octets end, std::uint8_t* place)
{
    constexpr std::uint32_t manyRecords = 4; // for fewer, it does not pay to prepare for them
    const VyrTypeEntry& type = decoder.types[list.index];
    if (count >= manyRecords && isConstructed(*at) && isQuickSequence(type)) return readRecords(decoder, list, at, end, place);

    QuickReader* const read = quickReader(type, isConstructed(*at));
    PartFrame part{decoder.world, VYR_FRAME_ELEMENT};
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
    if (size == 0 || size > PTRDIFF_MAX) return nullptr;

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

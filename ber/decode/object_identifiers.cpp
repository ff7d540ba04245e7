// OBJECT IDENTIFIERs that are held as arcs (X.690 8.19): in place, behind a pointer, or in a linked list.
#include <algorithm>
#include <bit>

#include "ber/decode/readers.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber::decoding {
namespace {

// X.690 8.19.2: subidentifiers are in base 128, the top bit set in every octet but the last.
bool isLast(std::uint8_t octet) { return octet < 0x80; }

// The first subidentifier stands for two arcs, and one that is cut off counts too.
std::uint64_t countArcs(Octets octets)
{
    std::uint64_t count = octets.empty() ? 0 : 1 + !isLast(octets.back());
    for (const std::uint8_t octet : octets) count += isLast(octet);
    return count;
}

struct Subidentifier
{
    std::uint64_t number;
    const std::uint8_t* end;
};

[[gnu::cold]] Subidentifier anySubidentifier(Decoder& decoder, const std::uint8_t* at, const std::uint8_t* end)
{
    if (*at == 0x80 && !decoder.isRelaxed()) report(decoder.world, Row::arcNeedlesslyLong);
    while (end - at > 1 && *at == 0x80) ++at;
    const std::uint8_t* const last = std::find_if(at, end, isLast);
    const Octets octets{at, last + (last != end)};

    std::uint64_t number = 0;
    for (const std::uint8_t octet : octets) number = number << 7 | (octet & 0x7F);
    const std::uint64_t bits = std::bit_width((octets[0] & 0x7Fu) | 1) + 7 * std::uint64_t{octets.size() - 1};
    if (bits > 32) {
        report(decoder.world, Row::arcTooLong, bits);
        number = INT32_MAX;
    }
    if (last == end) report(decoder.world, Row::misencodedValue);
    return {number, at + octets.size()};
}

// Fast path: complete, without leading zeros, and of 28 bits at most.
[[gnu::always_inline]] inline Subidentifier subidentifier(Decoder& decoder, const std::uint8_t* at, const std::uint8_t* end)
{
    if (isLast(*at)) return {*at, at + 1};
    std::uint64_t number = *at & 0x7F;
    for (const std::uint8_t* next = at + 1; next != end && number - 1 < (1 << 21) - 1; ++next) {
        number = number << 7 | (*next & 0x7F);
        if (isLast(*next)) return {number, next + 1};
    }
    return anySubidentifier(decoder, at, end);
}

// width: of an arc in the value; 0: as the type says.
template <int width>
void readArcs(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const VyrTypeEntry& entry = *type.entry;
    const Octets octets = decoder.primitive(header);
    if (octets.empty()) report(decoder.world, Row::misencodedValue);

    std::uint64_t limit = roomFor(type, place);
    if (entry.flags & VYR_TYPE_SIZE_BOUNDED && entry.bound >= 0) limit = std::min<std::uint64_t>(limit, entry.bound);
    PlacedList list{decoder, type, place,
                    needsCount(type, place) ? std::min(limit, countArcs(octets)) : PlacedList::unknownCount};
    const auto add = [&](std::uint64_t arc) {
        if (list.count() == limit) return false;
        storeUnsigned(decoder.world, list.next(), width != 0 ? width : entry.lenWidth, arc, Row::arcTooLong);
        return true;
    };

    bool fits = true;
    if (!octets.empty()) {
        const std::uint8_t* const end = octets.data() + octets.size();
        Subidentifier next = subidentifier(decoder, octets.data(), end);
        const std::uint64_t first = next.number < 40 ? 0 : next.number < 80 ? 1 : 2; // X.690 8.19.4
        add(first);
        fits = add(next.number - 40 * first);
        while (next.end != end) {
            next = subidentifier(decoder, next.end, end);
            fits = add(next.number);
        }
    }
    if (!fits) raise(decoder.world, Row::sizeOfString, countArcs(octets));
    list.finish();
}

} // namespace

Reader* arcsReader(const Type& type)
{
    return type.entry->lenWidth == 4 ? readArcs<4> : type.entry->lenWidth == 2 ? readArcs<2> : readArcs<0>;
}

} // namespace vyr::ber::decoding

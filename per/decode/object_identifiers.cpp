// OBJECT IDENTIFIERs that are held as arcs (X.691 24): the contents octets of BER after their length.
#include <algorithm>
#include <array>
#include <bit>

#include "coder/decode/placed_arcs.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/primitives/integers.hpp"
#include "per/decode/numbers.hpp"
#include "per/string_types.hpp"

namespace vyr::per {
namespace {

constexpr std::size_t maxArcsInArray = 40;
// An identifier of n octets has at most n + 1 arcs. The short form therefore stays within the
// limit, and readShortArcs needs no check of its own against it.
static_assert(shortArcsOctets < maxArcsInArray);

using ArcArray = std::array<std::uint32_t, longestIdentifier + 1>;

// X.690 8.19: base 128, the top bit set in every octet but the last. The first two arcs share a number.
std::span<const std::uint32_t> arcsOf(Decoder& decoder, Bit bit, Octets contents, ArcArray& arcs)
{
    // Without this, arcs[1] would be read below although nothing had been written to it.
    if (contents.empty()) return {};
    // Slot 0 stays free for the arc that is split off at the end. This is why ArcArray has one
    // slot more than the longest identifier has octets.
    std::uint32_t* next = &arcs[1];
    for (const std::uint8_t *at = contents.data(), *const end = at + contents.size(); at != end;) {
        const std::uint8_t* const first = at;
        std::uint32_t number = *at & 0x7F;
        if (*at++ >= 0x80) {
            while (at != end && at[-1] >= 0x80) number = number << 7 | (*at++ & 0x7F);
            // Counts the significant bits of the first octet and 7 for each later one. For 88 37
            // that is 4 + 7 = 11, and the number is 8 * 128 + 55 = 1079. If number has overflowed,
            // the count exceeds 32 and the value is refused.
            const auto bits = std::bit_width((*first & 0x7Fu) | 1) + 7 * (at - first - 1);
            if (bits > 32) decoder.fail(bit, Row::arcTooLong, bits);
            // The contents ended in the middle of an arc.
            if (at[-1] >= 0x80) decoder.fail(bit, Row::misencodedValue);
        }
        *next++ = number;
    }
    // 42 splits into 1 and 2. For 1079 the quotient 26 is capped at 2, which leaves 1079 - 80 =
    // 999 as the second arc.
    arcs[0] = std::min(arcs[1] / 40, 2u);
    arcs[1] -= 40 * arcs[0];
    return {arcs.data(), next};
}

// The row depends on which limit is the tighter one. With room for 10, 12 arcs raise sizeOfString
// with 11; with room for 100, 41 arcs raise tooManyArcs with 41. Either way the reported number is
// the limit plus one, not the count.
void checkCount(Decoder& decoder, const Type& type, Bit bit, const std::uint8_t* place, std::size_t count)
{
    const std::uint64_t most = std::min(roomFor(type, place), type.maxSize);
    if (count > most && most <= maxArcsInArray) decoder.fail(bit, Row::sizeOfString, most + 1);
    if (count > maxArcsInArray) decoder.fail(bit, Row::tooManyArcs, maxArcsInArray + 1);
}

Bit readArcs(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const std::uint32_t length = readLength(decoder, bit).count;
    if (length == 0 && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
    // Must precede the copy, because the array below holds no more than longestIdentifier octets.
    if (length > longestIdentifier) decoder.fail(bit, Row::tooManyArcs, length);
    decoder.bits.require(bit, 8 * length);
    std::array<std::uint8_t, longestIdentifier> octets;
    decoder.bits.copyOctets(std::exchange(bit, bit + 8 * length), octets.data(), length);
    const Octets contents{octets.data(), length};
    ArcArray room;
    const std::span<const std::uint32_t> arcs = arcsOf(decoder, bit, contents, room);
    if (decoder.trace) decoder.trace->value(type, {8 * length, true}, decoder.trace->text.arcs(Arcs{contents, false}));
    if (type.links == Links::none) checkCount(decoder, type, bit, place, arcs.size());

    // The number of arcs is known by now, so the list is created with its final count.
    PlacedList list{decoder.builder, type, place, arcs.size()};
    for (const std::uint32_t arc : arcs) storeUnsigned(decoder.world, list.next(), type.entry->lenWidth, arc, Row::arcTooLong);
    list.finish();
    return bit;
}

Bit readShortArcs(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const BitReader& bits = decoder.bits;
    const Bit start = type.fastForm.endFrom(bit);
    // If the length field itself isn't complete, UINT32_MAX stands for it, which exceeds
    // shortArcsOctets and so leads to the slow path.
    const std::uint64_t length = bits.hasBits(start) ? bits.peek(bit, static_cast<unsigned>(start - bit)) : UINT32_MAX;
    const Bit end = start + 8 * length;
    if (length > shortArcsOctets || !bits.hasBits(end)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, place);

    std::array<std::uint8_t, shortArcsOctets> shifted;
    const Octets contents = bits.octetsAt(start, static_cast<std::size_t>(length), shifted.data());
    // When the arcs can't be placed this way, the slow path starts again from the unchanged bit
    // and either stores them or raises the error.
    if (placeShortArcs(decoder.builder, type, place, contents, type.maxSize)) return end;
    return type.readSlowPath(decoder, type, bit, place);
}

} // namespace

Readers arcReaders() { return {readArcs, readShortArcs}; }

} // namespace vyr::per

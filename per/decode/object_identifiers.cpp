// OBJECT IDENTIFIERs that are held as arcs (X.691 24): the contents octets of BER behind their length.
#include <algorithm>
#include <bit>

#include "coder/decode/placed_list.hpp"
#include "core/primitives/integers.hpp"
#include "per/decode/numbers.hpp"
#include "per/string_types.hpp"

namespace vyr::per {
namespace {

constexpr std::size_t maxArcsInArray = 40;

bool endsArc(std::uint8_t octet) { return octet < 0x80; }

// X.690 8.19.2: base 128, the top bit set in every octet but the last.
std::uint32_t takeNumber(Decoder& decoder, Bit bit, Octets& octets)
{
    const std::uint8_t first = octets[0];
    std::uint32_t number = first & 0x7F;
    std::size_t count = 1;
    if (!endsArc(first)) {
        while (count < octets.size() && !endsArc(octets[count - 1])) number = number << 7 | (octets[count++] & 0x7F);
        const std::size_t bits = std::bit_width((first & 0x7Fu) | 1) + 7 * (count - 1);
        if (bits > 32) decoder.fail(bit, Row::arcTooLong, bits);
        if (!endsArc(octets[count - 1])) decoder.fail(bit, Row::misencodedValue);
    }
    octets = octets.subspan(count);
    return number;
}

} // namespace

Bit readArcs(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const std::uint32_t length = readLength(decoder, bit).count;
    if (length == 0 && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
    if (length > longestIdentifier) decoder.fail(bit, Row::tooManyArcs, length);
    SpillBuffer buffer{decoder.world};
    Octets left = readOctets(decoder, bit, length, buffer);
    if (decoder.trace) decoder.trace->value(type, {8 * length, true}, decoder.trace->text.arcs(Arcs{left, false}));

    // The first two arcs share a number.
    const std::size_t count =
        left.empty() ? 0 : 2 + static_cast<std::size_t>(std::count_if(left.begin(), left.end() - 1, endsArc));
    if (type.links == Links::none) {
        const std::uint64_t most = std::min(roomFor(type, place), type.maxSize);
        if (count > most && most <= maxArcsInArray) decoder.fail(bit, Row::sizeOfString, most + 1);
        if (count > maxArcsInArray) decoder.fail(bit, Row::tooManyArcs, maxArcsInArray + 1);
    }

    PlacedList list{decoder.builder, type, place, count};
    const auto add = [&](std::uint32_t arc) {
        storeUnsigned(decoder.world, list.next(), type.entry->lenWidth, arc, Row::arcTooLong);
    };
    if (!left.empty()) {
        const std::uint32_t both = takeNumber(decoder, bit, left);
        const std::uint32_t first = std::min(both / 40, 2u);
        add(first);
        add(both - 40 * first);
    }
    while (!left.empty()) add(takeNumber(decoder, bit, left));
    list.finish();
    return bit;
}

} // namespace vyr::per

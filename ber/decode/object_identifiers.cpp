// OBJECT IDENTIFIERs that are held as arcs (X.690 8.19): in place, behind a pointer, or in a linked list.
#include <algorithm>
#include <bit>

#include "ber/decode/readers.hpp"
#include "coder/decode/placed_arcs.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber::decode {
namespace {

// X.690 8.19.2: subidentifiers are in base 128, the top bit set in every octet but the last.
bool isLast(std::uint8_t octet) { return octet < 0x80; }

// Takes one off the front.
std::uint64_t takeSubidentifier(Decoder& decoder, Octets& left)
{
    if (left[0] == 0x80 && !decoder.isRelaxed()) report(decoder.world, Row::arcNeedlesslyLong);
    while (left.size() > 1 && left[0] == 0x80) left = left.subspan(1);
    const auto last = std::ranges::find_if(left, isLast);
    const bool isComplete = last != left.end();
    const Octets octets = left.first(static_cast<std::size_t>(last - left.begin()) + isComplete);
    left = left.subspan(octets.size());

    std::uint64_t number = 0;
    for (const std::uint8_t octet : octets) number = number << 7 | (octet & 0x7F);
    const std::uint64_t bits = std::bit_width((octets[0] & 0x7Fu) | 1) + 7 * std::uint64_t{octets.size() - 1};
    if (bits > 32) {
        report(decoder.world, Row::arcTooLong, bits);
        number = INT32_MAX;
    }
    if (!isComplete) report(decoder.world, Row::misencodedValue);
    return number;
}

[[gnu::noinline]] void placeAnyArcs(Decoder& decoder, const Type& type, std::uint8_t* place, Octets octets)
{
    if (octets.empty()) report(decoder.world, Row::misencodedValue);
    // The first subidentifier stands for two arcs (X.690 8.19.4), and one that is cut off counts too.
    const std::uint64_t count = octets.empty() ? 0 : 1 + std::ranges::count_if(octets, isLast) + !isLast(octets.back());
    const std::uint64_t kept = std::min<std::uint64_t>({count, type.mostArcs, roomFor(type, place)});

    PlacedList list{decoder, type, place, kept};
    const auto add = [&](std::uint64_t arc) {
        if (list.count() < kept) storeUnsigned(decoder.world, list.next(), type.entry->lenWidth, arc, Row::arcTooLong);
    };
    if (!octets.empty()) {
        const std::uint64_t both = takeSubidentifier(decoder, octets);
        const std::uint64_t first = std::min<std::uint64_t>(both / 40, 2);
        add(first);
        add(both - 40 * first);
    }
    while (!octets.empty()) add(takeSubidentifier(decoder, octets));
    if (count > kept) raise(decoder.world, Row::sizeOfString, count);
    list.finish();
}

[[gnu::noinline]] void readArcs(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Octets octets = decoder.primitive(header);
    if (!placeShortArcs(decoder, type, place, octets, type.mostArcs)) placeAnyArcs(decoder, type, place, octets);
}

// Fast path for the form of isArrayOfArcs.
void readArrayOfArcs(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const std::uint64_t length = header.primitiveLength();
    const std::uint8_t* const at = decoder.input.window().data();
    if (length > decoder.input.ahead() || !place || !fillArrayOfArcs(type, place, {at, static_cast<std::size_t>(length)}))
        [[unlikely]]
        return readArcs(decoder, type, header, place);
    decoder.input.continueAt(at + length);
}

} // namespace

Reader* arcsReader(const Type& type)
{
    return isArrayOfArcs(type) && type.capacity <= type.mostArcs ? readArrayOfArcs : readArcs;
}

} // namespace vyr::ber::decode

// BIT STRING (X.696 13).
#include <algorithm>

#include "coder/decode/placed_string.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// Says whether each bit from position bits to the end of octets is 0. With bits = 10, rest starts
// at octet 1 and the mask 0xFF >> 2 = 0x3F picks the six bits behind the string. At a multiple of
// 8 the mask is 0xFF, so the whole octet counts. bits must not exceed the bits in octets, or
// subspan starts past the end.
bool hasOnlyZerosBehind(Octets octets, std::uint64_t bits)
{
    const Octets rest = octets.subspan(static_cast<std::size_t>(bits / 8));
    if (rest.empty()) return true;
    return (rest[0] & 0xFF >> bits % 8) == 0 &&
           std::ranges::all_of(rest.subspan(1), [](std::uint8_t octet) { return octet == 0; });
}

// A string that lies in the window, whose length takes one octet if it has one, and whose unused bits are zeros.
template <Storage storage>
[[gnu::always_inline]] inline void readShortBits(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const Octets window = decoder.input.window();
    if (window.size() < 2 || decoder.trace) [[unlikely]]
        return readBitString(decoder, type, place);
    const std::size_t head = type.isFixed ? 0 : 2;
    // A length octet of 0 wraps round here, and one of 1 gives no data octets. Both fail the test
    // of octets - 1 below, as does a first octet of 0x80 or more, which makes octets at least 127.
    const std::size_t octets = type.isFixed ? (type.fixedSize + 7) / 8 : window[0] - std::size_t{1};
    const std::size_t unused = type.isFixed ? 8 * octets - type.fixedSize : window[1];
    const std::size_t bits = 8 * octets - unused;
    const std::uint8_t* const data = window.data() + head;
    // The order matters: octets and unused must be in range, and the string inside the window,
    // before data[octets - 1] is read. The subtraction from bits wraps for too short strings, so
    // one comparison checks both ends. For 02 03 A8: one octet, 3 unused bits, 5 bits, and A8 & 7
    // is 0.
    if (octets - 1 >= 126 || unused > 7 || bits - type.shortest >= type.shortLengths || head + octets > window.size() ||
        (data[octets - 1] & ((1u << unused) - 1)) != 0 || !isPlainString(decoder, type, place, bits)) [[unlikely]]
        return readBitString(decoder, type, place);

    // Up to here nothing has been consumed, so readBitString starts at the same octet whenever a
    // test above fails.
    decoder.input.continueAt(data + octets);
    copyShort(reservePlainString<storage>(decoder, type, place, bits, octets), data, octets);
}

} // namespace

ReadRoutine* fastBitStringReader(const Type& type)
{
    // With 0, the range test in readShortBits could not succeed, and each value would take the
    // slow path after a wasted attempt.
    if (type.shortLengths == 0) return nullptr;
    return withStorage(type, []<Storage storage>(std::integral_constant<Storage, storage>) -> ReadRoutine* {
        return asRoutine<readShortBits<storage>>;
    });
}

// length counts the unused-bits octet and must be at least 1, or length - 1 wraps. A length of 3
// with 4 unused bits gives 2 octets and 12 bits. The product is computed in 64 bits because a
// 32-bit length times 8 can overflow.
BitsHead readUnusedBits(Decoder& decoder, std::uint32_t length)
{
    const std::uint8_t unused = decoder.input.octet();
    if (unused > 7 || (length == 1 && unused != 0)) raise(decoder.world, Row::firstOctetNotUpTo7);
    return {length - 1, 8 * std::uint64_t{length - 1} - unused};
}

BitsHead readBitsHead(Decoder& decoder, const Type& type)
{
    if (type.isFixed) return {static_cast<std::uint32_t>(octetsOf(Unit::bit, type.fixedSize)), type.fixedSize};
    const std::uint32_t length = decoder.length();
    // Even an empty string has its unused-bits octet, so a length of 0 is malformed.
    if (length == 0) raise(decoder.world, Row::misencodedValue);
    return readUnusedBits(decoder, length);
}

// Zeros beyond the limit are dropped where the type has named bits, or where newer versions may send more.
[[gnu::noinline]] void readBitString(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const BitsHead head = readBitsHead(decoder, type);
    const bool isShort = head.bits < type.shortLengths && head.bits < type.safeLengths;
    const std::uint64_t kept = isShort ? head.bits : std::min({head.bits, type.enforcedBound, roomFor(type, place)});
    // Refuses before the contents are fetched, so an oversized string of a strict type is not
    // collected first.
    if (kept != head.bits && !type.hasNamedBits && !type.isExtensible) raise(decoder.world, Row::sizeOfString, head.bits);
    const Octets octets = decoder.contents(head.octets);
    // This also covers the unused bits when nothing is dropped: with 12 bits in 2 octets, the low
    // 4 bits of the second must be 0. The last octet copied below therefore has zeros behind the
    // string.
    if (!hasOnlyZerosBehind(octets, kept)) raise(decoder.world, Row::sizeOfString, head.bits);
    if (decoder.trace) [[unlikely]]
        decoder.trace->octets(type, octets);
    placeString(decoder, type, place, kept, [octets, kept](std::uint8_t* data) {
        copyShort(data, octets.data(), static_cast<std::size_t>(octetsOf(Unit::bit, kept)));
    });
}

} // namespace vyr::oer

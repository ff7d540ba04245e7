// BIT STRING (X.696 13).
#include <algorithm>

#include "coder/encode/filled_bits.hpp"
#include "core/primitives/named_bits.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

// The first held bits come from the value, the rest up to sent are zeros.
void putBits(Encoder& encoder, const Type& type, const std::uint8_t* data, std::uint64_t held, std::uint64_t sent)
{
    // A fixed size is known to the decoder, so only other types get a length, which also counts
    // the octet for the unused bits. With 11 bits sent the head is 03 05: two octets of bits plus
    // that one, and -11 & 7 = 5 bits unused.
    if (!type.isFixed) {
        encoder.putLength(1 + octetsOf(Unit::bit, sent));
        encoder.out.put(static_cast<std::uint8_t>(-sent & 7));
    }
    const auto whole = static_cast<std::size_t>(held / 8);
    encoder.out.put(Octets{data, whole});
    // The shift binds tighter than the mask. With 3 bits left, 0xFF00 >> 3 is 0x1FE0, whose low
    // octet E0 keeps the top 3 bits, so stray bits of the value do not get out.
    if (held % 8 != 0) encoder.out.put(static_cast<std::uint8_t>(data[whole] & 0xFF00 >> held % 8));
    if (sent != held) encoder.putRepeated(0, octetsOf(Unit::bit, sent) - octetsOf(Unit::bit, held));
    if (encoder.trace) [[unlikely]] {
        Scratch shown{encoder.world};
        encoder.trace->octets(type, {fillBits(shown, data, held, held), static_cast<std::size_t>(octetsOf(Unit::bit, held))});
    }
}

// Takes what the fast path refuses: empty strings, named bits, traced calls, long or out-of-bounds
// lengths, and handles that are not addresses.
[[gnu::noinline]] void putBitsSlowPath(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder, type, value);
    checkBound(encoder, type, data.length);
    const std::uint64_t held = type.hasNamedBits ? significantBits(data.data, data.length) : data.length;
    // Named bits are padded with zeros up to the lowest size, so sent can exceed held but is never
    // below it.
    const std::uint64_t sent = type.hasNamedBits ? std::max(held, type.lowest) : held;
    if (type.isFixed && sent != type.fixedSize) raise(encoder.world, Row::sizeOfString, data.length);
    putBits(encoder, type, data.data, held, sent);
}

} // namespace

void writeBitString(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const auto [data, bits] = shortStringIn(encoder, type, value);
    if (!data || bits == 0 || type.hasNamedBits) return putBitsSlowPath(encoder, type, value);

    const std::size_t octets = (bits + 7) / 8;
    const auto unused = static_cast<std::uint8_t>(-bits & 7);
    const std::size_t head = type.isFixed ? 0 : 2;
    std::uint8_t* const place = encoder.out.take(head + octets);
    // With a fixed size head is 0 and these two octets are not wanted. They must therefore be
    // written first, so that the data goes over them.
    place[0] = static_cast<std::uint8_t>(1 + octets);
    place[1] = unused;
    // Clears the unused low bits: 10 bits leave 6 unused in the second octet. The copy below
    // leaves out this octet, which would bring the uncleared bits back.
    place[head + octets - 1] = static_cast<std::uint8_t>(data[octets - 1] >> unused << unused);
    copyShort(place + head, data, octets - 1);
}

void writeFixedBits(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    if (type.entry->kind != VYR_KIND_BIT_STRING_INT) return putBits(encoder, type, value, type.capacity, type.capacity);
    const std::array<std::uint8_t, 8> octets = bitsOfInteger(encoder.valueOf(type, value));
    // An integer yields 8 octets, so a larger capacity must not make putBits read past them.
    const std::uint32_t bits = std::min(type.capacity, 64u);
    putBits(encoder, type, octets.data(), bits, bits);
}

} // namespace vyr::oer

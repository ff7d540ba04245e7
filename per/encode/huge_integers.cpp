// INTEGERs that are held as octets (X.691 13).
#include "core/model/huge_integer.hpp"
#include "core/model/pieces.hpp"
#include "per/encode/numbers.hpp"
#include "per/extension_roots.hpp"

namespace vyr::per {
namespace {

// The low bits of an unsigned number, with zeros in front where it has fewer.
Bit writeField(Encoder& encoder, Bit bit, Octets number, std::uint64_t bits)
{
    // The number must have an octet, and its first one must fit in the bits left for it. Two
    // octets in 40 bits: afterFirst is 8, two zero octets bring bits down to 24, and the first
    // octet goes into 16 bits, which supplies the remaining zeros.
    const std::uint64_t afterFirst = 8 * std::uint64_t{number.size() - 1};
    if (bits == 0) return bit;
    for (; bits > afterFirst + 16; bits -= 8) bit = encoder.out.put(bit, 0, 8);
    bit = encoder.out.put(bit, number[0], static_cast<unsigned>(bits - afterFirst));
    return encoder.out.putBits(bit, number.data() + 1, afterFirst);
}

// With an upper bound, the aligned variant goes by the width of the range. Over 16 bits it writes
// a length and whole octets: 20 bits need up to three, so the length less one lies in 0 to 2. A
// range of 12 bits becomes an aligned field of 16. Small ranges, and the unaligned variant, take
// exactly rangeBits.
Bit writeOffset(Encoder& encoder, const Type& type, Bit bit, Octets offset, bool hasUpper)
{
    std::uint64_t bits = type.rangeBits;
    encoder.lastNumber = {8 * std::uint64_t{offset.size()}, true};
    if (!hasUpper) return writeOctets(encoder, bit, offset);
    if (encoder.isAligned && bits > 16) {
        bit = writeConstrained(encoder, bit, offset.size() - 1, (bits + 7) / 8 - 1);
        // Set again because writeConstrained has left the length's field there, and the trace is
        // to show the number's.
        encoder.lastNumber = {8 * std::uint64_t{offset.size()}, true};
        return encoder.out.putBits(encoder.align(bit), offset.data(), encoder.lastNumber.bits);
    }
    if (encoder.isAligned && (bits > 8 || type.isRangeOfOctet)) {
        bit = encoder.align(bit);
        bits = roundUp(bits, 7);
    }
    encoder.lastNumber = {bits, false};
    return writeField(encoder, bit, offset, bits);
}

// Peers read two's complement, so an unsigned number with its top bit set gets a 0 in front.
Bit writeWhole(Encoder& encoder, Bit bit, const HugeInteger& number)
{
    // An unsigned 0x80 gets length 2, and writeField makes the 00 out of the eight extra bits.
    const bool needsZero = !number.isSigned && number.octets[0] >= 0x80;
    encoder.lastNumber = {8 * (std::uint64_t{number.octets.size()} + needsZero), true};
    bit = writeLength(encoder, bit, number.octets.size() + needsZero);
    return writeField(encoder, bit, number.octets, encoder.lastNumber.bits);
}

} // namespace

Bit writeHugeInteger(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Piece piece = onlyPiece(encoder.valueOf(type, value), Form::pointer);
    if (piece.length == 0) raise(world, Row::misencodedValue);
    if (!piece.data) raiseNoOctets(world, piece.object);
    const HugeInteger number = HugeInteger{piece.octets(), isSigned(*type.entry)}.minimal();
    if (number.octets.size() > longestHugeInteger) raise(world, Row::hugeIntegerTooLong, number.octets.size());

    // Without the flag there are no bounds to fail, and the number is written whole.
    const auto [lower, upper] =
        type.entry->flags & VYR_TYPE_PER_BOUNDS ? hugeBounds(*world.walkTable, *type.entry) : HugeBounds{};
    bool isInside = (!lower || number >= *lower) && (!upper || number <= *upper);
    if (type.isExtensible) {
        isInside = isInside && isInRoot(world, *type.entry, number);
        bit = encoder.out.put(bit, !isInside, 1);
    } else if (!isInside) {
        raise(world, Row::rangeText, hexText(world, number));
    }

    // An upper bound alone gives nothing to count from, so such a number is written whole too. The
    // buffer must outlive writeOffset, which reads the distance.
    if (isInside && lower) {
        SpillBuffer buffer{world};
        const std::size_t size = roomFor(number, *lower);
        bit =
            writeOffset(encoder, type, bit, distance(number, *lower, buffer.room(size).first(size)).octets, upper.has_value());
    } else {
        bit = writeWhole(encoder, bit, number);
    }
    if (encoder.trace) encoder.trace->value(type, encoder.lastNumber, encoder.trace->text.hex(number.octets));
    return bit;
}

} // namespace vyr::per

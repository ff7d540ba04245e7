// INTEGERs that are held as octets (X.691 13).
#include "coder/decode/placed_string.hpp"
#include "core/model/huge_integer.hpp"
#include "per/decode/numbers.hpp"
#include "per/extension_roots.hpp"

namespace vyr::per {
namespace {

// Reads count octets after the padding that may follow their length. Both limits on count are
// checked before any of them is fetched.
Octets readCounted(Decoder& decoder, Bit& bit, std::uint64_t count, SpillBuffer& buffer)
{
    if (count == 0) decoder.fail(bit, Row::misencodedValue);
    // One more may be the 0 in front of an unsigned number.
    if (count > longestHugeInteger + 1) decoder.fail(bit, Row::hugeIntegerTooLong, count);
    decoder.lastNumber = {8 * count, true};
    bit = decoder.align(bit, Row::lengthPaddingNotZero);
    return readOctets(decoder, bit, static_cast<std::uint32_t>(count), buffer);
}

// An unsigned number of any width, in one octet at least.
Octets readField(Decoder& decoder, Bit& bit, std::uint32_t bits, SpillBuffer& buffer)
{
    // The odd bits go into an octet of their own: 20 bits become one octet with 4 bits and two
    // full ones. For 16 bits the first octet is 0.
    decoder.lastNumber = {bits, false};
    const std::span<std::uint8_t> octets = buffer.room(1 + bits / 8).first(1 + bits / 8);
    octets[0] = static_cast<std::uint8_t>(decoder.bits.take(bit, bits % 8));
    decoder.bits.require(bit, bits / 8 * 8);
    decoder.bits.copyOctets(std::exchange(bit, bit + bits / 8 * 8), octets.data() + 1, bits / 8);
    return octets;
}

Octets readOffset(Decoder& decoder, const Type& type, Bit& bit, bool hasUpper, SpillBuffer& buffer)
{
    const std::uint32_t bits = type.rangeBits, octets = (bits + 7) / 8;
    if (!hasUpper) return readCounted(decoder, bit, readLength(decoder, bit).count, buffer);
    // The unaligned variant uses a plain bit field for any bounded range, and the aligned one for
    // up to 8 bits unless isRangeOfOctet is set.
    if (!decoder.isAligned || (bits <= 8 && !type.isRangeOfOctet)) return readField(decoder, bit, bits, buffer);
    // The count is itself a constrained number: a range of 20 bits needs up to 3 octets, so count
    // - 1 lies in 0 to 2. Ranges of 9 to 16 bits have no count and fill two aligned octets.
    if (bits > 16) return readCounted(decoder, bit, 1 + readConstrained(decoder, bit, octets - 1), buffer);
    bit = decoder.align(bit);
    return readField(decoder, bit, 8 * octets, buffer);
}

} // namespace

Bit readHugeInteger(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const bool hasBounds = (type.entry->flags & VYR_TYPE_PER_BOUNDS) != 0;
    const auto [lower, upper] = hasBounds ? hugeBounds(*world.walkTable, *type.entry) : HugeBounds{};
    const bool isOutside = type.isExtensible && decoder.bits.take(bit, 1) != 0;

    // Two buffers, because the sum is written while the offset is still being read. The number
    // points into one of them, so both must live until it is placed and traced.
    SpillBuffer buffer{world}, sum{world};
    HugeInteger number{{}, isSigned(*type.entry)};
    if (lower && !isOutside) {
        const HugeInteger offset{readOffset(decoder, type, bit, upper.has_value(), buffer), false};
        const std::size_t size = roomFor(offset, *lower);
        number = add(offset, *lower, sum.room(size).first(size));
    } else {
        number.octets = readCounted(decoder, bit, readLength(decoder, bit).count, buffer);
        // Compares with the shortest signed form. An unsigned FF FF looks padded that way, though
        // its first octet counts, hence the test for a leading 0 below. 00 80 isn't padded, but
        // the 0 is dropped from an unsigned number afterwards.
        const bool isPadded = HugeInteger{number.octets, true}.minimal().octets.size() < number.octets.size();
        const bool isChecked = !hasBounds && !type.isExtensible && !decoder.isRelaxed();
        if (isPadded && isChecked && (number.isSigned || number.octets[0] == 0)) decoder.fail(bit, Row::integerNeedlesslyLong);
        number = number.minimal();
    }
    // Needed again after the count check: an extra octet may have been let in that wasn't a
    // leading 0, and adding the lower bound can lengthen the number.
    if (number.octets.size() > longestHugeInteger) decoder.fail(bit, Row::hugeIntegerTooLong, number.octets.size());

    const bool isBounded = (!lower || number >= *lower) && (!upper || number <= *upper);
    // The two flags are equal when the extension bit contradicts the value: set for a number in
    // the root, or clear for one outside it. Only strict decoding minds.
    const bool isMisplaced =
        type.isExtensible && decoder.isStrict() && isOutside == (isBounded && isInRoot(world, *type.entry, number));
    if (isMisplaced || (!isBounded && !isOutside)) decoder.fail(bit, Row::rangeText, hexText(world, number));

    placeString(decoder.builder, type, place, number.octets);
    if (decoder.trace) decoder.trace->value(type, decoder.lastNumber, decoder.trace->text.hex(number.octets));
    return bit;
}

} // namespace vyr::per

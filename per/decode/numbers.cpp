/*
 * Reads whole numbers, lengths and fragmented lengths from the bit stream and moves the caller's
 * position past them. The variable-length number readers end in one helper that refuses more than
 * eight octets and notes the width in lastNumber. readLength supplies their octet counts and also
 * the unit counts that Fragments adds up. A Fragments object with a size rule must be built before
 * the value's length is read, because its constructor takes the extension bit. Each call of next()
 * then expects the position to be behind the units of the fragment before.
 */
#include "per/decode/numbers.hpp"

#include <algorithm>

#include "per/extension_roots.hpp"

namespace vyr::per {
namespace {

// The limit of 8 keeps the result within 64 bits and also keeps the callers' shifts by 8 * count
// in range.
std::uint64_t readNumberOctets(Decoder& decoder, Bit& bit, std::uint32_t count)
{
    if (count > 8) decoder.fail(bit, Row::hugeIntegerTooLong, count);
    decoder.lastNumber = {8 * count, true};
    return decoder.bits.takeWide(bit, 8 * count);
}

std::uint64_t readUnsigned(Decoder& decoder, Bit& bit, std::uint32_t count)
{
    const std::uint64_t number = readNumberOctets(decoder, bit, count);
    // The first octet must not be zero if there are more: 00 7F gives 127, and 127 >> 8 is 0, so
    // it is refused unless decoding is relaxed. A single 00 is the proper form of 0.
    if (count > 1 && number >> (8 * count - 8) == 0 && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
    return number;
}

} // namespace

std::uint64_t readConstrained(Decoder& decoder, Bit& bit, std::uint64_t span)
{
    const NumberField field{span, decoder.isAligned};
    if (field.hasLength) {
        // The field holds the number of octets less one. For a number of up to 32 bits it ranges
        // from 0 to 3, and a 1 in it announces two octets.
        const auto count = static_cast<std::uint32_t>(1 + decoder.bits.take(bit, NumberField{field.bits / 8 - 1, true}.bits));
        bit = decoder.align(bit, Row::lengthPaddingNotZero);
        return readUnsigned(decoder, bit, count);
    }
    decoder.lastNumber = {field.bits, false};
    if (field.isAligned) bit = decoder.align(bit);
    return decoder.bits.takeWide(bit, field.bits);
}

std::uint64_t readSemiConstrained(Decoder& decoder, Bit& bit)
{
    return readUnsigned(decoder, bit, readLength(decoder, bit).count);
}

std::uint64_t readNormallySmall(Decoder& decoder, Bit& bit)
{
    if (decoder.bits.take(bit, 1) != 0) return readSemiConstrained(decoder, bit);
    // Seven bits, because the leading 0 that chose this form is counted along with the six of the
    // number.
    decoder.lastNumber = {7, false};
    return decoder.bits.take(bit, 6);
}

std::uint64_t readUnconstrained(Decoder& decoder, Bit& bit, bool isSigned)
{
    const std::uint32_t count = readLength(decoder, bit).count;
    // An unsigned number from 2^63 on needs a ninth octet of zeros in front, or its top bit would
    // read as a sign.
    if (count == 9 && !isSigned) {
        if (decoder.bits.take(bit, 8) != 0) decoder.fail(bit, Row::hugeIntegerTooLong, count);
        const std::uint64_t number = readNumberOctets(decoder, bit, 8);
        // Adds the leading octet again, which readNumberOctets didn't see: 64 + 8 = 72 bits.
        decoder.lastNumber.bits += 8;
        // Without the top bit set, eight octets would have been enough.
        if (number >> 63 == 0 && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
        return number;
    }
    const std::uint64_t octets = readNumberOctets(decoder, bit, count);
    // Must come before the shifts below, which would be by 64 for an empty number.
    if (count == 0) return 0;
    // Refuses nine leading zero bits. 00 7F shifted right by 7 gives 0 and is too long; 00 80
    // gives 1 and needs its first octet.
    if (count > 1 && octets >> (8 * count - 9) == 0 && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
    // Moves the number's sign bit to the top and back again to extend it: the single octet FF
    // becomes -1.
    const std::int64_t number = static_cast<std::int64_t>(octets << (64 - 8 * count)) >> (64 - 8 * count);
    if (number < 0 && !isSigned) decoder.fail(bit, Row::unsignedTooLong, number);
    return static_cast<std::uint64_t>(number);
}

Length readLength(Decoder& decoder, Bit& bit)
{
    bit = decoder.align(bit);
    const auto first = static_cast<std::uint32_t>(decoder.bits.take(bit, 8));
    if (first < 0x80) return {first, true};
    if (first < 0xC0) {
        // Six bits of the first octet and all of the second: 81 00 is 256.
        const auto length = static_cast<std::uint32_t>((first & 0x3F) << 8 | decoder.bits.take(bit, 8));
        if (length < 0x80 && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
        return {length, true};
    }
    const std::uint32_t factor = first & 0x1F;
    if ((factor == 0 || factor > 4) && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
    // C2 announces two units of fragmentUnit with more to follow. A factor of 0 gets this far in
    // relaxed decoding alone and counts as an empty last fragment.
    return {factor * std::uint32_t{fragmentUnit}, factor == 0};
}

Fragments::Fragments(Decoder& decoder, const Type& type, Bit& bit, const SizeRule& rule, std::uint64_t room)
    : decoder_{decoder}, type_{&type}, rule_{rule}, maxSize_{room}
{
    // From here on the root's bounds no longer apply, so the length is read by the rule for sizes
    // outside it.
    if (rule.hasExtensionBit && decoder.bits.take(bit, 1) != 0) rule_ = outsideRoot;
    if (rule_.isOutsideRoot && type.mayGrow) return;

    // With NOCONSTRAIN, a value that is allocated on its own may be longer than its type says.
    const bool isLenient = decoder.has(NOCONSTRAIN) && !decoder.isCompatible(VYR_COMPAT_EXACT_SIZES) &&
                           (type.element || type.form == Form::varying);
    // For these types the room alone limits the units here, since maxSize_ keeps its first value.
    const bool isCheckedLater = type.contents == Contents::wideAsUtf8 || (type.family == Family::encodedOid && !type.isPointer);
    if (!isLenient && !isCheckedLater) maxSize_ = std::min({room, type.maxSize, rule_.upper});
}

Fragment Fragments::next(Bit& bit)
{
    Length length{};
    if (rule_.isConstrained())
        length = {static_cast<std::uint32_t>(rule_.lower + readConstrained(decoder_, bit, rule_.upper - rule_.lower)), true};
    else
        length = readLength(decoder_, bit);

    // X.691 11.9.3.8: only the last fragment is less than 64K.
    const bool isFirst = current_.number == 0;
    // current_ still describes the previous fragment. It may be short if the length just read is
    // the last, as with one fragmentUnit and then 5 units.
    if (!length.isLast && !isFirst && current_.count < largestFragment && decoder_.isStrict())
        decoder_.fail(bit, Row::perFragmentGrouping);
    // total() is taken before the assignment, so it becomes the index of the new fragment's first
    // unit. The number is -1 for a value in one piece, otherwise 1, 2 and so on.
    current_ = {total(), length.count, length.isLast, isFirst && length.isLast ? -1 : current_.number + 1};
    if (type_) checkTotal(bit);
    return current_;
}

void Fragments::checkTotal(Bit bit) const
{
    const std::uint64_t length = total();
    // The upper bound is checked after every fragment, before its units are read. The lower one
    // has to wait for the last, because the total may still grow.
    bool isWrong = length > maxSize_ || (current_.isLast && length < rule_.lower);
    if (current_.isLast && rule_.hasExtensionBit && decoder_.isStrict() && type_->entry->flags & VYR_TYPE_PER_BOUNDS) {
        const bool isInside =
            sizesOf(decoder_.world, *type_).contains(length) && isInRoot(decoder_.world, *type_->entry, length);
        // Wrong in both directions: a size within the root that was sent as an extension, and one
        // outside it that wasn't.
        isWrong |= isInside == rule_.isOutsideRoot;
    }
    if (isWrong) decoder_.fail(bit, Row::sizeOfString, length);
}

Octets readOctets(Decoder& decoder, Bit& bit, std::uint32_t count, SpillBuffer& buffer)
{
    // Checked before the buffer makes room, so that a length without input behind it doesn't claim
    // memory.
    decoder.bits.require(bit, 8 * Bit{count});
    std::uint8_t* const octets = buffer.room(count).data();
    decoder.bits.copyOctets(std::exchange(bit, bit + 8 * Bit{count}), octets, count);
    return {octets, count};
}

} // namespace vyr::per

#include "per/encode/numbers.hpp"

#include "core/primitives/integers.hpp"
#include "per/extension_roots.hpp"
#include "per/string_types.hpp"

namespace vyr::per {
namespace {

// A number's octets, after their count and on an octet boundary. A ninth octet is the 0 in front of an unsigned number.
Bit writeNumberOctets(Encoder& encoder, Bit bit, std::uint64_t number, unsigned count)
{
    encoder.lastNumber = {8 * count, true};
    if (count > 8) bit = encoder.out.put(bit, 0, 8);
    return count >= 8 ? encoder.out.putWide(bit, number, 64)
                      : encoder.out.put(bit, number & ((std::uint64_t{1} << 8 * count) - 1), 8 * count);
}

} // namespace

Bit writeConstrained(Encoder& encoder, Bit bit, std::uint64_t offset, std::uint64_t span)
{
    const NumberField field{span, encoder.isAligned};
    if (field.hasLength) {
        const auto count = static_cast<unsigned>(unsignedLength(offset));
        bit = encoder.out.put(bit, count - 1, NumberField{field.bits / 8 - 1, true}.bits);
        return writeNumberOctets(encoder, encoder.align(bit), offset, count);
    }
    encoder.lastNumber = {field.bits, false};
    return encoder.out.putWide(field.isAligned ? encoder.align(bit) : bit, offset, field.bits);
}

Bit writeSemiConstrained(Encoder& encoder, Bit bit, std::uint64_t offset)
{
    const auto count = static_cast<unsigned>(unsignedLength(offset));
    return writeNumberOctets(encoder, writeLength(encoder, bit, count), offset, count);
}

Bit writeUnconstrained(Encoder& encoder, Bit bit, std::uint64_t number, bool isSigned)
{
    const auto count = static_cast<unsigned>(isSigned ? twosComplementLength(static_cast<std::int64_t>(number))
                                                      : twosComplementLength(number));
    return writeNumberOctets(encoder, writeLength(encoder, bit, count), number, count);
}

Bit writeNormallySmall(Encoder& encoder, Bit bit, std::uint64_t number)
{
    if (number >= 64) return writeSemiConstrained(encoder, encoder.out.put(bit, 1, 1), number);
    encoder.lastNumber = {7, false};
    return encoder.out.put(bit, number, 7);
}

Bit writeLength(Encoder& encoder, Bit bit, std::uint64_t length)
{
    bit = encoder.align(bit);
    if (length < 128) return encoder.out.put(bit, length, 8);
    if (length < fragmentUnit) return encoder.out.put(bit, 0x8000 | length, 16);
    return encoder.out.put(bit, 0xC0 | unitsAfter(length) / fragmentUnit, 8);
}

Bit beginSize(Encoder& encoder, const Type& type, Bit bit, SizeRule& rule, std::uint64_t length)
{
    if (rule.hasExtensionBit) {
        const bool hasRoot = (type.entry->flags & VYR_TYPE_PER_BOUNDS) != 0;
        if (hasRoot && !(rule.contains(length) && isInRoot(encoder.world, *type.entry, length))) rule = outsideRoot;
        bit = encoder.out.put(bit, rule.isOutsideRoot, 1);
    }
    const bool mayBeLonger = (rule.isOutsideRoot && type.mayGrow) || (isTimeText(type) && type.form == Form::text);
    if (!rule.contains(length) || (length > type.maxSize && !mayBeLonger)) raise(encoder.world, Row::sizeOfString, length);
    return bit;
}

Bit writeOctets(Encoder& encoder, Bit bit, Octets octets)
{
    if (const Bit start = encoder.align(bit); octets.size() < 128 && encoder.out.hasRoom(start + 8 + 8 * octets.size()))
        return encoder.out.storeOctets(encoder.out.store(start, octets.size(), 8), octets.data(), octets.size());
    return writeFragments(encoder, bit, anySize, octets.size(), [&](Bit at, const Fragment& fragment) {
        return encoder.out.putBits(at, octets.data() + fragment.first, 8 * fragment.count);
    });
}

Bit OpenTypeWriter::finish(Bit end, bool isNull) const
{
    BitWriter& out = encoder_.out;
    std::uint64_t length = (end - start() + 7) / 8;
    if (length == 0 && (isNull || !encoder_.isCompatible(VYR_COMPAT_EMPTY_OPEN_TYPES))) length = 1; // X.691 11.1.3
    end = out.put(end, 0, static_cast<unsigned>(start() + 8 * length - end));

    if (length < 128) {
        out.replaceOctet(length_, static_cast<std::uint8_t>(length));
    } else if (length < fragmentUnit) {
        end = out.insertOctet(length_, end);
        out.replaceOctet(length_, static_cast<std::uint8_t>(0x80 | length >> 8));
        out.replaceOctet(length_ + 8, static_cast<std::uint8_t>(length));
    } else {
        end = fragment(length);
    }
    out.release(outer_);
    return end;
}

Bit OpenTypeWriter::fragment(std::uint64_t length) const
{
    Scratch copy{encoder_.world};
    const auto size = static_cast<std::size_t>(length);
    encoder_.out.copyOut(start(), {copy.extend(size), size});
    encoder_.out.release(outer_);
    return writeOctets(encoder_, length_, copy.octets());
}

} // namespace vyr::per

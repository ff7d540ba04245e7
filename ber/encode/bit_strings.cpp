// BIT STRING: the number of unused bits in the last octet, then the bits (X.690 8.6). DER and CER drop the zeros after the
// last named bit (11.2.2).
#include <algorithm>

#include "ber/encode/strings.hpp"
#include "core/primitives/named_bits.hpp"

namespace vyr::ber::encode {
namespace {

// An index of 0 marks a type without named bits.
bool hasNamedBits(const Type& type) { return type.entry->index != 0; }

template <Order order>
[[gnu::always_inline]] inline void putBitString(Encoder<order>& encoder, const Type& type, const std::uint8_t* data,
                                                std::uint64_t bits)
{
    // One octet for the number of unused bits, then the bits rounded up to octets: 12 bits give 1
    // + 2 = 3.
    const std::uint64_t length = 1 + (bits + 7) / 8;
    if (!encoder.isShort(type, length)) return putLongBitString(encoder, type, data, bits);
    const auto octets = static_cast<std::size_t>(length - 1);
    encoder.putShort(type, 1 + octets, [=](std::uint8_t* place) {
        // The negated count modulo 8 is what is missing to a full octet: 4 for 12 bits, 0 for 16.
        const auto unused = static_cast<std::uint8_t>(-bits & 7);
        *place = unused;
        // An empty string is the single octet 0. Without this return data[octets - 1] would be
        // read in front of the data.
        if (octets == 0) return;
        // The shift binds tighter than the &, so the mask for 4 unused bits is 0xFF0 and clears
        // the low 4 bits. Unused bits go out as zeros, whatever the value holds there.
        place[octets] = static_cast<std::uint8_t>(data[octets - 1] & 0xFF << unused);
        copyShort(place + 1, data, octets - 1);
    });
}

template <Order order>
[[gnu::noinline]] void writeBitStringSlowPath(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder.valueOf(type, value), type.form);
    // Stands before the branch, so strings in segments have their length checked too.
    checkLength(encoder, type, data.length);
    if (data.object != VYR_OBJECT_NONE) return writeSegmentedString(encoder, type, value);
    // Goes by isCanonical alone, so DETERMINE_ENC_LENGTH doesn't stop the trimming here. With the
    // bits 10100000, 3 are left and 5 are unused.
    const bool isTrimmed = encoder.isCanonical && hasNamedBits(type);
    putBitString(encoder, type, data.data, isTrimmed ? significantBits(data.data, data.units) : data.units);
}

template <Form form, Order order>
void writeBits(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const auto [data, bits] = plainData<form>(encoder, type, value);
    // Null data means that plainData has no direct access to the bits, and the slow path then
    // finds them anew.
    data ? putBitString(encoder, type, data, bits) : writeBitStringSlowPath(encoder, type, value);
}

template <Order order>
void writeBitsInInteger(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const auto octets = bitsOfInteger(encoder.valueOf(type, value));
    // The bound is kept within what the integer holds: 40 with 4 octets gives 32 bits, and a
    // negative bound gives 0.
    const std::uint64_t bits = std::min<std::uint64_t>(std::max(type.entry->bound, 0), 8 * octets.size());
    const bool isTrimmed = encoder.isSorting() && hasNamedBits(type); // DETERMINE_ENC_LENGTH counts all bits of this kind
    putBitString(encoder, type, octets.data(), isTrimmed ? significantBits(octets.data(), bits) : bits);
}

} // namespace

// Picks the routine once for a type, so that the fast ones needn't ask for its form or named bits.
Routine bitStringRoutine(const Type& type)
{
    if (type.entry->kind == VYR_KIND_BIT_STRING_INT) return {writeBitsInInteger, writeBitsInInteger};
    // Named bits are trimmed in the slow path and not in writeBits, so these types must not get
    // the fast routine.
    if (type.form == Form::fixed || hasNamedBits(type)) return {writeBitStringSlowPath, writeBitStringSlowPath};
    return type.form == Form::varying ? Routine{writeBits<Form::varying>, writeBits<Form::varying>}
                                      : Routine{writeBits<Form::pointer>, writeBits<Form::pointer>};
}

} // namespace vyr::ber::encode

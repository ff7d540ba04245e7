// INTEGER and ENUMERATED (X.691 13 and 14).
#include "core/primitives/integers.hpp"

#include <algorithm>
#include <utility>

#include "per/decode/numbers.hpp"
#include "per/enumerators.hpp"
#include "per/extension_roots.hpp"
#include "per/unknown_enumerators.hpp"

namespace vyr::per {
namespace {

// ---- Fast paths ----

template <class Number>
Bit readInRange(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const FastForm& form = type.fastForm;
    // Example: with least 10 and span 4, the field has 3 bits. A 2 gives the number 12, while a 6
    // exceeds the span and goes to the slow path, which reads again from bit.
    const Bit end = form.endFrom(bit);
    if (decoder.bits.hasBits(end)) [[likely]] {
        const std::uint64_t offset = decoder.bits.peek(bit, static_cast<unsigned>(end - bit));
        if (offset <= form.span) [[likely]] {
            store<Number>(value, static_cast<Number>(form.least + offset));
            return end;
        }
    }
    return type.readSlowPath(decoder, type, bit, value);
}

// For ranges whose offset comes as a count of octets, padding up to an octet boundary, and then
// the octets. Anything unusual goes to the slow path, which knows the errors and which of them the
// flags forgive.
template <class Number>
Bit readInWideRange(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const FastForm& form = type.fastForm;
    const BitReader& bits = decoder.bits;
    // With bit 5 and a count of 2 bits, the count ends at 7 and the octets start at 8. The padding
    // is 1 bit wide. If it is 0 bits wide, peek gives 0 and the test for padding holds.
    const Bit start = roundUp(bit + form.bits, 7);
    if (!bits.hasBits(start)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    const std::uint64_t count = 1 + bits.peek(bit, form.bits);
    const Bit end = start + 8 * count;
    const bool isPadded = bits.peek(bit + form.bits, static_cast<unsigned>(start - bit - form.bits)) == 0;
    // The count must be checked before the shift below, which needs it to be 1 to 8. The octets
    // start on a boundary, so one word holds them all.
    if (count > static_cast<unsigned>(unsignedLength(form.span)) || !isPadded || !bits.hasBits(end)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);

    const std::uint64_t word = bits.word(start);
    const std::uint64_t offset = word >> (64 - 8 * count);
    const auto number = static_cast<Number>(form.least + offset);
    // The sum wraps modulo 2^64, which also serves a negative least. Casting back finds numbers
    // that don't fit the C type: a lost high bit makes the two sides differ.
    const bool fits = offset <= form.span && static_cast<std::uint64_t>(number) == form.least + offset;
    // A first octet of 0 is needless unless it is the only one, so such an offset isn't in its
    // shortest form.
    if (!fits || (word >> 56 == 0 && count != 1)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    store<Number>(value, number);
    return end;
}

template <class Number>
Bit readRootEnumerator(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const Bit end = type.fastForm.endFrom(bit);
    // An index that isn't readable yet becomes UINT64_MAX and takes the same way out as one beyond
    // the span. The span must therefore stay below the size of rootEnumerators.
    const std::uint64_t index =
        decoder.bits.hasBits(end) ? decoder.bits.peek(bit, static_cast<unsigned>(end - bit)) : UINT64_MAX;
    if (index > type.fastForm.span) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    store<Number>(value, static_cast<Number>(type.rootEnumerators[static_cast<std::size_t>(index)]));
    return end;
}

// Up to six octets in their shortest form.
template <class Number>
Bit readWithoutBounds(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const Bit start = type.fastForm.endFrom(bit);
    if (!decoder.bits.hasBits(start)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    const std::uint64_t count = decoder.bits.peek(bit, static_cast<unsigned>(start - bit));
    const Bit end = start + 8 * count;
    // A count of 0 wraps to the largest value, so one test turns away both 0 and more than six.
    // Six octets are 48 bits, and word loses at most 7 of its 64 when the start is inside an
    // octet.
    if (count - 1 >= 6 || !decoder.bits.hasBits(end)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    const auto word = static_cast<std::int64_t>(decoder.bits.word(start));
    // The shift is on a signed word, so it extends the sign: the single octet FF gives -1, and 7F
    // gives 127.
    const std::int64_t number = word >> (64 - 8 * count);
    if ((word >> 55 == 0 && count != 1) || !std::in_range<Number>(number)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    store<Number>(value, static_cast<Number>(number));
    return end;
}

// ---- All encodings ----

void storeNumber(Decoder& decoder, const Type& type, std::uint8_t* value, std::uint64_t number, Row tooLongIfUnsigned)
{
    // The number is passed as 64 bits in either case. For a signed type they are the two's
    // complement form, which the cast turns back.
    if (type.isSigned)
        storeSigned(decoder.world, value, type.lengthWidth, static_cast<std::int64_t>(number));
    else
        storeUnsigned(decoder.world, value, type.lengthWidth, number, tooLongIfUnsigned);
}

Bit readInteger(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const Range& range = type.range;
    const Row outOfRange = type.isSigned ? Row::rangeSigned : Row::rangeUnsigned;
    const bool isOutside = type.isExtensible && decoder.bits.take(bit, 1) != 0;
    std::uint64_t number = 0;
    if (isOutside || !range.hasLower) {
        number = readUnconstrained(decoder, bit, type.isSigned);
    } else {
        // What is read is the distance from the lower bound. A bit field can hold more than the
        // span, so the sum is checked before it is stored.
        number = range.lower + (range.hasUpper ? readConstrained(decoder, bit, range.span) : readSemiConstrained(decoder, bit));
        if (!range.contains(number)) decoder.fail(bit, outOfRange, number);
    }
    storeNumber(decoder, type, value, number, Row::unsignedTooLong);
    if (decoder.trace) decoder.trace->number(type, decoder.lastNumber, number);
    // Equal flags mean that the extension bit is wrong. For a root of 1 to 10, a 5 sent with the
    // bit set gives true on both sides and fails. So does a number outside the root with the bit
    // clear. The value has been traced by then, so the trace shows what was rejected.
    if (type.isExtensible && decoder.isStrict() &&
        isOutside == (range.contains(number) && isInRoot(decoder.world, *type.entry, number)))
        decoder.fail(bit, outOfRange, number);
    return bit;
}

// Used when the value holds the enumerators' own numbers. An index beyond the known additions gets
// a number from numberOfUnknown, and the call fails if there is none.
std::int32_t additionAt(Decoder& decoder, const Type& type, Bit bit, const Enumerators& known, std::uint64_t index)
{
    const std::span<const std::int32_t> additions = known.additions;
    if (index < additions.size()) return additions[static_cast<std::size_t>(index)];
    if (additions.empty()) decoder.fail(bit, Row::notAmongEnumerated, index);
    const std::optional<std::int32_t> number = numberOfUnknown(type, known, index);
    if (!number) decoder.fail(bit, Row::unsignedTooLong, index);
    return *number;
}

Bit readEnumerated(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const Enumerators known = enumeratorsOf(*decoder.world.walkTable, type);
    const auto [root, additions, arePositions] = known;
    const bool isAddition = type.isExtensible && decoder.bits.take(bit, 1) != 0;
    // As for a CHOICE, an empty root yields 0 without reading, which the next line rejects.
    const std::uint64_t index = isAddition     ? readNormallySmall(decoder, bit)
                                : root.empty() ? 0
                                               : readConstrained(decoder, bit, root.size() - 1);
    if (!isAddition && index >= root.size()) decoder.fail(bit, Row::notAmongEnumerated, index);

    std::uint64_t held = 0;
    if (arePositions) {
        // Positions run through the root and then the additions. With 3 and 2 of them, the known
        // ones are 0 to 4, and every unknown addition is held as 5.
        held = isAddition ? root.size() + std::min<std::uint64_t>(index, additions.size()) : index;
    } else {
        const std::int32_t enumerator =
            isAddition ? additionAt(decoder, type, bit, known, index) : root[static_cast<std::size_t>(index)];
        // An unsigned type gets the 32 bits without sign extension: -1 becomes 4294967295 and not
        // a number of 64 bits.
        held = type.isSigned ? static_cast<std::uint64_t>(enumerator) : static_cast<std::uint32_t>(enumerator);
    }
    storeNumber(decoder, type, value, held, Row::integerTooLong);
    if (decoder.trace) decoder.trace->number(type, decoder.lastNumber, held);
    return bit;
}

// The order of the tests matters: an octet count decides first, then a table of enumerators.
// Without a table, an enumerated type goes through readInRange and stores least plus the index.
// The lambda's argument carries only the C type.
Reader* fastReader(const Type& type, bool hasRange)
{
    if (!type.fastForm.exists) return nullptr;
    return withNumberType(type.lengthWidth, type.isSigned, [&]<class Number>(Number) -> Reader* {
        if (type.fastForm.isOctetCount) return readInWideRange<Number>;
        if (!type.rootEnumerators.empty()) return readRootEnumerator<Number>;
        return hasRange ? readInRange<Number> : readWithoutBounds<Number>;
    });
}

} // namespace

// An integer with a lower bound alone has no upper one, so if it has a fast form without an octet
// count, it gets readWithoutBounds.
Readers integerReaders(const Type& type) { return {readInteger, fastReader(type, type.range.hasUpper)}; }
// Passing true keeps enumerated types away from readWithoutBounds, which expects a length and a
// signed number.
Readers enumeratedReaders(const Type& type) { return {readEnumerated, fastReader(type, true)}; }

} // namespace vyr::per

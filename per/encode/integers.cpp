// INTEGER and ENUMERATED (X.691 13 and 14).
#include "core/primitives/integers.hpp"

#include <algorithm>
#include <utility>

#include "coder/encode/numbers.hpp"
#include "per/encode/numbers.hpp"
#include "per/enumerators.hpp"
#include "per/extension_roots.hpp"
#include "per/unknown_enumerators.hpp"

namespace vyr::per {
namespace {

// ---- Fast paths ----

template <class Number>
Bit writeInRange(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const FastForm& form = type.fastForm;
    // The subtraction is unsigned, so one comparison checks both ends: with a least of -5, the
    // value -6 gives the largest 64-bit number, far above span, while -3 gives 2.
    const std::uint64_t offset = static_cast<std::uint64_t>(load<Number>(value)) - form.least;
    const Bit end = form.endFrom(bit);
    if (offset > form.span || !encoder.out.hasRoom(end)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    // The width is all of end - bit, so bits that the offset does not need come out as zeros in
    // front of it.
    encoder.out.store(bit, offset, static_cast<unsigned>(end - bit));
    return end;
}

// Writes the count of octets less one, then the offset in that many octets from the next octet
// boundary. With bit 3, form.bits 2 and offset 300, start is 8 and count is 2: a 1 goes into bits
// 3 and 4, 300 into bits 8 to 23, and 24 is returned. The first store has already cleared the gap,
// so it must come first.
template <class Number>
Bit writeInWideRange(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const FastForm& form = type.fastForm;
    const std::uint64_t offset = static_cast<std::uint64_t>(load<Number>(value)) - form.least;
    const Bit start = roundUp(bit + form.bits, 7);
    if (offset > form.span || !encoder.out.hasRoom(start + wordBits)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    const auto count = static_cast<unsigned>(unsignedLength(offset));
    encoder.out.store(bit, count - 1, form.bits);
    return encoder.out.store(start, offset, 8 * count);
}

// The index in the root is written, not the number: in a root of 0, 5 and 9, the number 9 goes out
// as 2. The comparison heeds signs, so an unsigned 4294967295 does not match -1 here; the slow
// path, which compares the low 32 bits, decides about it.
template <class Number>
Bit writeRootEnumerator(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const std::span<const std::int32_t> root = type.rootEnumerators;
    const auto number = load<Number>(value);
    std::size_t index = 0;
    while (index != root.size() && !std::cmp_equal(root[index], number)) ++index;
    const Bit end = type.fastForm.endFrom(bit);
    if (index == root.size() || !encoder.out.hasRoom(end)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    return encoder.out.store(bit, index, static_cast<unsigned>(end - bit));
}

// The length and up to six octets are one field.
template <class Number>
Bit writeWithoutBounds(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const auto number = load<Number>(value);
    const auto count = static_cast<unsigned>(twosComplementLength(number));
    const Bit start = roundUp(bit, type.fastForm.alignment);
    if (count > 6 || !encoder.out.hasRoom(start + wordBits)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    // Puts the count in the top octet and the number right behind it; the left shift drops the
    // copies of the sign. For 300, count is 2, top begins 02 01 2C, and the shift by 40 leaves
    // these 24 bits to store. For -1 they are 01 FF.
    const std::uint64_t top = std::uint64_t{count} << 56 | static_cast<std::uint64_t>(number) << (64 - 8 * count) >> 8;
    return encoder.out.store(start, top >> (56 - 8 * count), 8 + 8 * count);
}

// ---- All values ----

Bit writeInteger(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    // A number outside an extensible range gets a 1 and is written as if there were no bounds; one
    // inside gets a 0 and its distance from lower. With 1 to 10 extensible, 4 is written as 3 in
    // the range's width, and 12 as a length and its octet. The distance is right for negative
    // bounds too, as both sides wrap alike.
    const Range& range = type.range;
    const std::uint64_t number = numberIn(type, value);
    bool isInside = range.contains(number);
    if (type.isExtensible) {
        isInside = isInside && (type.fastForm.exists || isInRoot(encoder.world, *type.entry, number));
        bit = encoder.out.put(bit, !isInside, 1);
    } else if (!isInside) {
        raise(encoder.world, type.isSigned ? Row::rangeSigned : Row::rangeUnsigned, number);
    }
    bit = !isInside || !range.hasLower ? writeUnconstrained(encoder, bit, number, type.isSigned)
          : range.hasUpper             ? writeConstrained(encoder, bit, number - range.lower, range.span)
                                       : writeSemiConstrained(encoder, bit, number - range.lower);
    if (encoder.trace) encoder.trace->number(type, encoder.lastNumber, number);
    return bit;
}

// The index of a value's enumerator, counted through the root and on through the additions.
std::uint64_t enumerationIndex(VyrGlobal& world, const Type& type, const Enumerators& known, std::int64_t number)
{
    // Here the number is its own index; the cast turns a negative one into a huge one, so one
    // check is enough.
    if (known.arePositions) {
        if (static_cast<std::uint64_t>(number) >= known.size()) raise(world, Row::notAmongEnumerated, number);
        return static_cast<std::uint64_t>(number);
    }
    // The tables hold 32 bits, and unsigned values their low 32 bits.
    if (!(type.isSigned ? std::in_range<std::int32_t>(number) : std::in_range<std::uint32_t>(number)))
        raise(world, Row::notAmongEnumerated, number);
    // The range check above has to come first, or a number such as 2^32 + 1 would be cut down to 1
    // and found.
    const auto enumerator = static_cast<std::int32_t>(number);
    if (const auto position = known.find(enumerator)) return *position;
    const auto unknown = known.additions.empty() ? std::nullopt : indexOfUnknown(type, known, enumerator);
    if (!unknown) raise(world, Row::notAmongEnumerated, number);
    return known.root.size() + *unknown;
}

Bit writeEnumerated(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Enumerators known = enumeratorsOf(*world.walkTable, type);
    const std::uint64_t number = numberIn(type, value);
    // An addition is sent by its index after the root: with a root of three, index 4 becomes a 1
    // bit and then 1, while index 2 is written in the width of 0 to 2.
    const std::uint64_t index = enumerationIndex(world, type, known, static_cast<std::int64_t>(number));
    const bool isAddition = index >= known.root.size();
    if (type.isExtensible)
        bit = encoder.out.put(bit, isAddition, 1);
    else if (isAddition)
        raise(world, Row::notAmongEnumerated, number);
    bit = isAddition ? writeNormallySmall(encoder, bit, index - known.root.size())
                     : writeConstrained(encoder, bit, index, known.root.size() - 1);
    if (encoder.trace) encoder.trace->number(type, encoder.lastNumber, number);
    return bit;
}

// The order of the tests matters: a form with an octet count must not reach the writers of a
// single field. An enumeration without rootEnumerators uses writeInRange, its number less the
// least being the index.
Writer* fastWriter(const Type& type, bool hasRange)
{
    if (!type.fastForm.exists) return nullptr;
    return withNumberType(type.lengthWidth, type.isSigned, [&]<class Number>(Number) -> Writer* {
        if (type.fastForm.isOctetCount) return writeInWideRange<Number>;
        if (!type.rootEnumerators.empty()) return writeRootEnumerator<Number>;
        return hasRange ? writeInRange<Number> : writeWithoutBounds<Number>;
    });
}

} // namespace

Writers integerWriters(const Type& type) { return {writeInteger, fastWriter(type, type.range.hasUpper)}; }
Writers enumeratedWriters(const Type& type) { return {writeEnumerated, fastWriter(type, true)}; }

} // namespace vyr::per

// INTEGER and ENUMERATED (X.691 13 and 14).
#include "core/primitives/integers.hpp"

#include <algorithm>
#include <utility>

#include "per/encode/numbers.hpp"
#include "per/enumerators.hpp"
#include "per/extension_roots.hpp"

namespace vyr::per {
namespace {

std::uint64_t numberIn(const Type& type, const std::uint8_t* value)
{
    return type.isSigned ? static_cast<std::uint64_t>(loadSigned(value, type.lengthWidth))
                         : loadUnsigned(value, type.lengthWidth);
}

// ---- Fast paths ----

template <class Number>
Bit writeInRange(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const ShortForm& form = type.shortForm;
    const std::uint64_t offset = static_cast<std::uint64_t>(load<Number>(value)) - form.least;
    const Bit end = form.endFrom(bit);
    if (offset > form.span || !encoder.out.hasRoom(end)) [[unlikely]]
        return type.writeInFull(encoder, type, bit, value);
    encoder.out.store(bit, offset, static_cast<unsigned>(end - bit));
    return end;
}

// The length and up to six octets are one field.
template <class Number>
Bit writeWithoutBounds(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const auto number = load<Number>(value);
    const auto count = static_cast<unsigned>(twosComplementLength(number));
    const Bit start = roundUp(bit, type.shortForm.alignment);
    if (count > 6 || !encoder.out.hasRoom(start + wordBits)) [[unlikely]]
        return type.writeInFull(encoder, type, bit, value);
    const std::uint64_t top = std::uint64_t{count} << 56 | static_cast<std::uint64_t>(number) << (64 - 8 * count) >> 8;
    return encoder.out.store(start, top >> (56 - 8 * count), 8 + 8 * count);
}

// ---- All values ----

Bit writeInteger(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Range& range = type.range;
    const std::uint64_t number = numberIn(type, value);
    bool isInside = range.contains(number);
    if (type.isExtensible) {
        isInside = isInside && (type.shortForm.exists || isInRoot(encoder.world, *type.entry, number));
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

// The tables hold 32 bits, and unsigned values their low 32 bits.
std::int32_t enumeratorIn(VyrGlobal& world, const Type& type, const std::uint8_t* value)
{
    const auto number = static_cast<std::int64_t>(numberIn(type, value));
    if (holdsPosition(*world.walkTable, *type.entry)) return enumeratorAt(world, *type.entry, number);
    if (!(type.isSigned ? std::in_range<std::int32_t>(number) : std::in_range<std::uint32_t>(number)))
        raise(world, Row::notAmongEnumerated, number);
    return static_cast<std::int32_t>(number);
}

std::uint64_t additionIndex(VyrGlobal& world, std::span<const std::int32_t> additions, std::int32_t enumerator)
{
    const auto found = std::ranges::find(additions, enumerator);
    if (found != additions.end()) return static_cast<std::uint64_t>(found - additions.begin());
    const std::int64_t unknown = additions.empty() ? -1 : std::int64_t{additions.back()} - enumerator;
    if (unknown < std::ssize(additions)) raise(world, Row::notAmongEnumerated, enumerator);
    return static_cast<std::uint64_t>(unknown);
}

Bit writeEnumerated(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const auto [root, additions] = enumeratorsOf(*world.walkTable, type);
    const std::int32_t enumerator = enumeratorIn(world, type, value);
    const auto index = static_cast<std::size_t>(std::ranges::find(root, enumerator) - root.begin());
    const bool isAddition = index == root.size();
    if (type.isExtensible)
        bit = encoder.out.put(bit, isAddition, 1);
    else if (isAddition)
        raise(world, Row::notAmongEnumerated, numberIn(type, value));
    bit = isAddition ? writeNormallySmall(encoder, bit, additionIndex(world, additions, enumerator))
                     : writeConstrained(encoder, bit, index, root.size() - 1);
    if (encoder.trace) encoder.trace->number(type, encoder.lastNumber, static_cast<std::uint64_t>(enumerator));
    return bit;
}

Write* fastWriter(const Type& type, bool hasRange)
{
    if (!type.shortForm.exists) return nullptr;
    return withNumberType(type.lengthWidth, type.isSigned, [hasRange]<class Number>(Number) -> Write* {
        return hasRange ? writeInRange<Number> : writeWithoutBounds<Number>;
    });
}

} // namespace

Writers integerWriters(const Type& type) { return {writeInteger, fastWriter(type, type.range.hasUpper)}; }
Writers enumeratedWriters(const Type& type) { return {writeEnumerated, fastWriter(type, true)}; }

} // namespace vyr::per

// OBJECT IDENTIFIERs that are held as arcs (X.691 24): the contents octets of BER behind their length.
#include <algorithm>
#include <array>

#include "coder/encode/short_arcs.hpp"
#include "core/model/arcs.hpp"
#include "core/primitives/arc_octets.hpp"
#include "per/encode/numbers.hpp"

namespace vyr::per {
namespace {

constexpr std::size_t maxOctetsOfArc = 5;

// X.690 8.19.2: base 128, the top bit set in every octet but the last. Decoders take 32 bits.
std::uint8_t* putNumber(VyrGlobal& world, std::uint8_t* at, std::uint64_t number)
{
    constexpr int tooLarge = 3; // a reason, like those of ArcRules
    if (number >= 0x80) {
        if (number > UINT32_MAX) raise(world, Row::badObjectIdentifier, tooLarge);
        for (int shift = 7 * (arcLength(number) - 1); shift != 0; shift -= 7)
            *at++ = static_cast<std::uint8_t>(number >> shift | 0x80);
    }
    *at = number & 0x7F;
    return at + 1;
}

// next() gives each arc in turn.
template <class Next>
Bit writeContents(Encoder& encoder, const Type& type, Bit bit, std::uint64_t count, Next next)
{
    VyrGlobal& world = encoder.world;
    if (count < 2) raise(world, Row::badObjectIdentifier, count);
    ArcRules rules;
    const auto nextByRules = [&] {
        const std::uint64_t arc = next();
        if (const auto rule = rules.broken(arc)) raise(world, Row::badObjectIdentifier, *rule);
        return arc;
    };
    SpillBuffer buffer{world};
    std::uint8_t* const contents = buffer.room(static_cast<std::size_t>(count) * maxOctetsOfArc).data();
    const std::uint64_t first = nextByRules(), second = nextByRules();
    std::uint8_t* end = putNumber(world, contents, std::max(40 * first + second, second)); // the sum may wrap
    if (count > 2) end = putNumber(world, end, nextByRules());
    for (; count > 3; --count) end = putNumber(world, end, next());

    const Octets octets{contents, end};
    if (encoder.trace) encoder.trace->value(type, {8 * octets.size(), true}, encoder.trace->text.arcs(Arcs{octets, false}));
    return writeOctets(encoder, bit, octets);
}

Bit writeArcs(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const VyrTypeEntry& entry = *type.entry;
    const Value identifier = encoder.valueOf(type, value);
    if (type.links != Links::none) {
        Arcs arcs{identifier};
        return writeContents(encoder, type, bit, countArcs(arcs), [&arcs] { return *arcs.next(); });
    }
    const std::uint32_t count = load<std::uint16_t>(value);
    if (count > type.maxSize || (type.form == Form::varying && count > roomInPlace(entry)))
        raise(encoder.world, Row::sizeOfString, count);
    const std::uint8_t* at =
        type.form == Form::varying ? value + type.dataOffset : identifier.follow(type.dataOffset, count * type.stride);
    if (!at && count != 0) raise(encoder.world, Row::nullInInput);
    return writeContents(encoder, type, bit, count, [at, stride = type.stride, width = entry.lenWidth]() mutable {
        return loadUnsigned(std::exchange(at, at + stride), width);
    });
}

template <class Short>
Bit writeShortArcs(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    std::array<std::uint8_t, longestShortArcs> contents;
    const std::size_t size = Short{encoder.world, type, value}.writeAt(contents.data());
    if (size == 0 || encoder.trace) return type.writeSlow(encoder, type, bit, value);
    return writeOctets(encoder, bit, {contents.data(), size});
}

} // namespace

Writers arcsWriters(const Type& type)
{
    const auto fast = []<class Short>() { return Writers{writeArcs, writeShortArcs<Short>}; };
    return withShortArcs(type, fast, [] { return Writers{writeArcs}; });
}

} // namespace vyr::per

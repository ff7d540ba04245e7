// OBJECT IDENTIFIERs that are held as arcs (X.691 24): the contents octets of BER after their length.
#include <array>

#include "coder/encode/arc_contents.hpp"
#include "coder/encode/short_arcs.hpp"
#include "per/encode/numbers.hpp"

namespace vyr::per {
namespace {

// Subidentifiers beyond 32 bits are refused, as the decoder does.
Bit writeArcs(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const bool isLinked = type.links != Links::none;
    const std::uint64_t count = isLinked ? countArcs(Arcs{encoder.valueOf(type, value)}) : load<std::uint16_t>(value);
    if (!isLinked && (count > type.maxSize || (type.form == Form::varying && count > roomInPlace(*type.entry))))
        raise(world, Row::sizeOfString, count);
    const Arcs arcs{encoder.valueOf(type, value)};
    if (arcs.malformed()) raise(world, Row::nullInInput);
    if (count < 2) raise(world, Row::badObjectIdentifier, count);

    SpillBuffer buffer{world};
    std::uint8_t* const contents = buffer.room(static_cast<std::size_t>(count) * arcLength(UINT32_MAX)).data();
    const Octets octets{contents, putArcs(world, arcs, contents, UINT32_MAX, Row::badObjectIdentifier)};
    if (encoder.trace) encoder.trace->value(type, {8 * octets.size(), true}, encoder.trace->text.arcs(Arcs{octets, false}));
    return writeOctets(encoder, bit, octets);
}

template <class Short>
Bit writeShortArcs(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    std::array<std::uint8_t, longestShortArcs> contents;
    const std::size_t size = Short{encoder.world, type, value}.writeAt(contents.data());
    if (size == 0 || encoder.trace) return type.writeSlowPath(encoder, type, bit, value);
    return writeOctets(encoder, bit, {contents.data(), size});
}

} // namespace

Writers arcsWriters(const Type& type)
{
    const auto fast = []<class Short>() { return Writers{writeArcs, writeShortArcs<Short>}; };
    return withShortArcs(type, fast, [] { return Writers{writeArcs}; });
}

} // namespace vyr::per

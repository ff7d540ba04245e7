// OBJECT IDENTIFIERs that are held as arcs (X.691 24): the contents octets of BER behind their length.
#include <algorithm>

#include "core/model/arcs.hpp"
#include "core/primitives/arc_octets.hpp"
#include "per/encode/numbers.hpp"

namespace vyr::per {

Bit writeArcs(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    Arcs arcs{encoder.valueOf(type, value)};
    if (arcs.malformed()) raise(world, Row::nullInInput);
    const bool isLinked = type.links != Links::none;
    const std::uint64_t count = isLinked ? countArcs(arcs) : load<std::uint16_t>(value);
    if ((!isLinked && count > type.maxSize) || (type.form == Form::varying && count > roomInPlace(*type.entry)))
        raise(world, Row::sizeOfString, count);
    if (count < 2) raise(world, Row::badObjectIdentifier, count);

    constexpr std::size_t octetsOfArc = 5;
    constexpr int tooLarge = 3; // a reason, like those of ArcRules
    SpillBuffer buffer{world};
    std::uint8_t* const contents = buffer.room(static_cast<std::size_t>(count) * octetsOfArc).data();
    std::uint8_t* end = contents;
    ArcRules rules;
    std::uint64_t first = 0;
    for (std::uint64_t position = 0; position < count; ++position) {
        const std::uint64_t arc = *arcs.next();
        if (const auto rule = rules.broken(arc)) raise(world, Row::badObjectIdentifier, *rule);
        const std::uint64_t number = position == 1 ? 40 * first + arc : arc;
        if (std::max(arc, number) > UINT32_MAX) raise(world, Row::badObjectIdentifier, tooLarge);
        if (position == 0)
            first = arc;
        else if (number < 0x80)
            *end++ = static_cast<std::uint8_t>(number);
        else
            end = std::ranges::copy(ArcOctets{number}.octets(), end).out;
    }
    const Octets octets{contents, end};
    if (encoder.trace)
        encoder.trace->value(type, {8 * octets.size(), true}, encoder.trace->text.arcs(Arcs{encoder.valueOf(type, value)}));
    return writeOctets(encoder, bit, octets);
}

} // namespace vyr::per

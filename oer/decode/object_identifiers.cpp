// OBJECT IDENTIFIER and RELATIVE-OID: a length and the contents octets of BER (X.696 21, 22).
#include <algorithm>

#include "coder/decode/placed_arcs.hpp"
#include "coder/decode/placed_list.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/model/arcs.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// Takes the contents octets of an identifier and stores them either as they came or as separate
// arcs. Both readers start with readContents, which refuses an empty identifier. readArcs tries
// placeShortArcs first and gives the same contents to placeArcsSlowPath if that declines.
[[gnu::always_inline]] inline Octets readContents(Decoder& decoder, const Type& type, std::uint64_t mostOctets)
{
    const std::uint32_t length = decoder.length();
    if (length == 0) raise(decoder.world, Row::misencodedValue);
    if (length > mostOctets) raise(decoder.world, Row::sizeOfString, length);
    const Octets contents = decoder.contents(length);
    if (decoder.trace) decoder.trace->identifier(type, contents);
    return contents;
}

[[gnu::noinline]] void placeArcsSlowPath(Decoder& decoder, const Type& type, std::uint8_t* place, Octets contents)
{
    VyrGlobal& world = decoder.world;
    const auto endsArc = [](std::uint8_t octet) { return octet < 0x80; };
    // An octet below 80 hex ends a number, and the first number holds two arcs. In 2A 86 48 only
    // 2A counts before the last octet, which gives 2 + 1 = 3 arcs: 1, 2 and 840. Leaving out the
    // last octet needs contents that are not empty.
    const auto count = 2 + static_cast<std::uint64_t>(std::count_if(contents.begin(), contents.end() - 1, endsArc));
    if (count > type.enforcedBound || count > roomFor(type, place)) raise(world, Row::sizeOfString, count);
    if (!endsArc(contents.back())) raise(world, Row::misencodedValue);

    PlacedList list{decoder, type, place, count};
    Arcs arcs{contents, false};
    while (const auto arc = arcs.next()) storeUnsigned(world, list.next(), type.entry->lenWidth, *arc, Row::arcTooLong);
    // The loop also stops at a malformed arc, so the reason is asked for afterwards.
    if (arcs.malformed()) raise(world, Row::arcTooLong, UINT64_MAX); // more than 64 bits
    list.finish();
}

} // namespace

void readEncodedOid(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    placeString(decoder, type, place, readContents(decoder, type, statedBound(type)));
}

void readArcs(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    // The octets have no limit here because the bound applies to the number of arcs, which is
    // known only from the contents.
    const Octets contents = readContents(decoder, type, noBound);
    if (!placeShortArcs(decoder, type, place, contents, type.enforcedBound)) placeArcsSlowPath(decoder, type, place, contents);
}

} // namespace vyr::oer

// Strings of any family that are held in linked segments or in a marked object.
#include <algorithm>

#include "ber/encode/strings.hpp"
#include "core/primitives/named_bits.hpp"

namespace vyr::ber::encode {
namespace {

struct Extent
{
    std::uint64_t units = 0;
    std::uint64_t pieces = 0;
    bool hasObjects = false;
};

// The text in one piece, for checkCharacters. Segments may share their data, so 32 bits may not be enough for the length.
Octets joined(const Value& string, std::uint64_t length)
{
    std::uint8_t* const text = callBlock(string.world, static_cast<std::size_t>(checkedUnits(string.world, length)));
    std::uint8_t* end = text;
    for (const Piece piece : Pieces{string}) end = std::copy_n(piece.data, piece.units, end);
    return {text, end};
}

Extent checkPieces(const Context& context, const Type& type, const Value& string)
{
    Extent extent;
    for (const Piece piece : Pieces{string}) {
        if (piece.missing()) raise(context.world, Row::nullInInput);
        if (type.unit == Unit::bit && extent.units % 8 != 0) raise(context.world, Row::segmentBitsNotOctets, extent.pieces);
        extent.units += std::min(piece.length, UINT64_MAX - extent.units); // a sum that wraps would pass the check
        checkLength(context, type, extent.units);
        extent.hasObjects |= piece.object != VYR_OBJECT_NONE;
        ++extent.pieces;
    }
    if (context.isChecking() && !extent.hasObjects && hasCheckedCharacters(string.type))
        checkCharacters(context.world, string.type, joined(string, extent.units));
    return extent;
}

// The bits up to the last one that is set. Walks forward: a backward walk that stops early leaves nodes on the memory manager's
// stack, which an enclosing list would take for its own.
std::uint64_t significantBitsOf(const Value& string)
{
    std::uint64_t before = 0;
    std::uint64_t significant = 0;
    for (const Piece piece : Pieces{string}) {
        const auto octet = [&](std::uint64_t index) { return octetAt(string.world, piece, index); };
        if (const std::uint64_t count = withoutTrailingZeros(piece.length, octet)) significant = before + count;
        before += piece.length;
    }
    return significant;
}

// Each segment of the value becomes a segment of the encoding (X.690 8.6.4, 8.7.3).
template <Order order>
void putAsSegments(Encoder<order>& encoder, const Type& type, const Value& string)
{
    const bool isBits = type.unit == Unit::bit;
    encoder.putConstructed(type.tags, [&] {
        for (const Piece piece : Pieces{string}) {
            encoder.putHeader(isBits ? bitStringTag : octetStringTag, false, octetsOf(type.unit, piece.length) + isBits);
            if (isBits) encoder.out.put(static_cast<std::uint8_t>(-piece.length & 7));
            isBits ? putBits(encoder, encoder.out, piece, piece.length) : putOctets(encoder, encoder.out, piece, piece.length);
        }
    });
}

template <Order order>
void putPieces(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    constexpr bool isForward = order == Order::forward;
    const Value string = encoder.valueOf(type, value);
    const Extent extent = checkPieces(encoder, type, string);
    if (type.links != Links::none && !encoder.hasCanonicalForms() && (isForward || extent.pieces == 0))
        return putAsSegments(encoder, type, string);

    const bool isBits = type.unit == Unit::bit;
    const std::uint64_t sent =
        isBits && encoder.isCanonical && string.type.index != 0 ? significantBitsOf(string) : extent.units;
    const std::uint64_t length = octetsOf(type.unit, sent);
    if (extent.hasObjects && encoder.isCer() && length + isBits > CerSegments::most)
        raise(encoder.world, Row::objectHandleFragmented);
    putString(encoder, type, isBits, isBits ? sent : length, [&](auto& out) {
        std::uint64_t start = isForward ? 0 : extent.units;
        for (const Piece piece : Pieces{string, order}) {
            if (!isForward) start -= piece.length;
            const std::uint64_t count = sent > start ? std::min(sent - start, piece.length) : 0;
            isBits ? putBits(encoder, out, piece, count) : putOctets(encoder, out, piece, octetsOf(type.unit, count));
            if (isForward) start += piece.length;
        }
    });
}

} // namespace

constinit const Routine writeSegmentedString{putPieces, putPieces};

} // namespace vyr::ber::encode

// The encoder's other strings: in several pieces, of wide characters, in marked objects, in the segments of CER. See
// encoder.hpp.
//
// Strings are poured into what takes them: into the writer, or into Segments, which cut them anew.
#pragma once

#include <algorithm>

#include "ber/encode/encoder.hpp"
#include "ber/encode/segments.hpp"
#include "ber/encode/strings.hpp"
#include "core/base/errors.hpp"
#include "core/primitives/integers.hpp"
#include "core/primitives/utf8.hpp"

namespace vyr::ber {

template <Order order>
template <class Pour>
void Encoder<order>::pourString(const VyrTypeEntry& type, bool isBits, std::uint64_t units, Pour pour)
{
    const std::uint64_t length = isBits ? (units + 7) / 8 + 1 : units;
    if constexpr (isForward) {
        if (rules_.isCer && length > Segments::most) {
            return constructed(type, [&] {
                Segments segments{out_, isBits, units};
                pour(segments);
            });
        }
    }
    longPrimitive(type, length, [&](auto&, std::uint64_t) {
        const auto unused = static_cast<std::uint8_t>(-units & 7);
        if (isBits && isForward) out_.put(unused);
        pour(out_);
        if (isBits && !isForward) out_.put(unused);
    });
}

// ---- Wide characters ----

// BMPString and UniversalString, in the machine's order, or a UTF8String that is held like them.
template <Order order>
void Encoder<order>::wideString(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Piece piece = dataOf(type, at, Form::pointer);
    checkLength(type, piece.length);
    if (piece.object != VYR_OBJECT_NONE) return longString(type, at);

    const int width = kindInfo(type).unit == Unit::character2 ? 2 : 4;
    const auto characterAt = [&](std::uint64_t index) {
        return static_cast<std::uint32_t>(loadUnsigned(piece.data + index * width, width));
    };
    const bool isUtf8 = type.subKind == utf8StringTag;
    std::uint64_t length = piece.units * width;
    if (isUtf8) {
        length = 0;
        for (std::uint64_t index = 0; index < piece.units; ++index) {
            const std::uint32_t character = characterAt(index);
            const bool isCharacter = (character < 0xD800 || character > 0xDFFF) && character != 0xFFFE && character != 0xFFFF;
            const int size = isCharacter ? utf8Size(character) : 0;
            if (size == 0) raise(world_, Row::utf8ConversionFailed, index);
            length += size;
        }
    }

    pourString(type, false, length, [&](auto& out) {
        std::array<std::uint8_t, longestUtf8> octets;
        for (std::uint64_t done = 0; done < piece.units; ++done) {
            const std::uint32_t character = characterAt(isForward ? done : piece.units - 1 - done);
            const int size = isUtf8 ? putUtf8(character, octets.data()) : width;
            if (!isUtf8) putBigEndian(octets.data(), character, width);
            out.put(Octets{octets}.first(static_cast<std::size_t>(size)));
        }
    });
}

// ---- Strings in pieces, and in marked objects ----

template <Order order>
std::uint8_t Encoder<order>::octetAt(const Piece& piece, std::uint64_t index)
{
    if (piece.data) return piece.data[index];
    return memory::readObjectOctet(world_, const_cast<std::uint8_t*>(piece.held), static_cast<std::uint32_t>(index));
}

// Contents octets as they are.
template <Order order>
void Encoder<order>::markedObject(const VyrTypeEntry& type, const Piece& object)
{
    longPrimitive(type, object.length, [&](auto&, std::uint64_t) { pourOctets(out_, object, object.length); });
}

// The first octets of a piece. What is not in memory goes from its file into the output.
template <Order order>
template <class Out>
void Encoder<order>::pourOctets(Out& out, const Piece& piece, std::uint64_t count)
{
    if (piece.data) return out.put({piece.data, static_cast<std::size_t>(count)});
    if (count != 0) out_.putObject(piece.held, 0, count);
}

template <Order order>
template <class Out>
void Encoder<order>::pourBits(Out& out, const Piece& piece, std::uint64_t count)
{
    const std::uint64_t whole = count / 8;
    const auto pourRest = [&] {
        if (count % 8 != 0) out.put(static_cast<std::uint8_t>(octetAt(piece, whole) & 0xFF00 >> count % 8));
    };
    if (!isForward) pourRest();
    pourOctets(out, piece, whole);
    if (isForward) pourRest();
}

// The bits up to the last one that is set. A walk from the end must not stop early: the nodes that it left on the memory
// manager's stack would be taken for those of a list around the string.
template <Order order>
std::uint64_t Encoder<order>::usedBits(const Value& string)
{
    std::uint64_t before = 0;
    std::uint64_t used = 0;
    for (const Piece piece : Pieces{string}) {
        const auto octet = [&](std::uint64_t index) { return octetAt(piece, index); };
        if (const std::uint64_t count = withoutTrailingZeros(piece.length, octet)) used = before + count;
        before += piece.length;
    }
    return used;
}

// The text in one piece, for those who check it.
template <Order order>
Octets Encoder<order>::joined(const Value& string, std::uint64_t length)
{
    std::uint8_t* const text = callBlock(world_, length);
    std::uint8_t* end = text;
    for (const Piece piece : Pieces{string}) end = std::copy_n(piece.data, piece.units, end);
    return {text, end};
}

template <Order order>
void Encoder<order>::longString(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Value string = valueOf(type, at);
    const Unit unit = string.kind().unit;
    const bool isBits = unit == Unit::bit;

    std::uint64_t units = 0;
    std::uint64_t pieces = 0;
    bool hasObjects = false;
    for (const Piece piece : Pieces{string}) {
        if (piece.missing()) raise(world_, Row::nullInInput);
        if (units % 8 != 0 && isBits) raise(world_, Row::segmentBitsNotOctets, pieces);
        units += piece.length;
        checkLength(type, units, countsNul(type));
        hasObjects = hasObjects || piece.object != VYR_OBJECT_NONE;
        ++pieces;
    }
    if (rules_.isChecking && !hasObjects && hasCheckedCharacters(type)) checkCharacters(type, joined(string, units));

    // Segments of the value become segments of the encoding, unless the rules want it in one piece or cut it themselves.
    const bool isSegmented = string.kind().isSegmented();
    if (isSegmented && !rules_.isCanonical && (isForward || pieces == 0)) {
        return constructed(type, [&] {
            for (const Piece piece : Pieces{string}) {
                out_.putHeader(isBits ? bitStringTag : octetStringTag, false, octetsOf(unit, piece.length) + isBits);
                if (isBits) out_.put(static_cast<std::uint8_t>(-piece.length & 7));
                isBits ? pourBits(out_, piece, piece.length) : pourOctets(out_, piece, piece.length);
            }
        });
    }

    const std::uint64_t kept = isBits && rules_.isCanonical && type.index != 0 ? usedBits(string) : units;
    const std::uint64_t length = octetsOf(unit, kept);
    if (hasObjects && rules_.isCer && length + isBits > Segments::most) raise(world_, Row::objectHandleFragmented);
    pourString(type, isBits, isBits ? kept : length, [&](auto& out) {
        std::uint64_t start = isForward ? 0 : units;
        for (const Piece piece : Pieces{string, order}) {
            if (!isForward) start -= piece.length;
            const std::uint64_t count = kept > start ? std::min(kept - start, piece.length) : 0;
            isBits ? pourBits(out, piece, count) : pourOctets(out, piece, octetsOf(unit, count));
            if (isForward) start += piece.length;
        }
    });
}

} // namespace vyr::ber

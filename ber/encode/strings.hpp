// The encoder's strings in one piece, and what is written like them. See encoder.hpp.
#pragma once

#include <algorithm>
#include <string_view>

#include "ber/encode/encoder.hpp"
#include "ber/encode/ordinary.hpp"
#include "ber/encode/segments.hpp"
#include "ber/string_types.hpp"
#include "core/base/errors.hpp"
#include "core/model/huge_integer.hpp"
#include "core/primitives/named_bits.hpp"
#include "values/compare/leaves.hpp"
#include "values/time/clock_time.hpp"
#include "values/time/iso_time.hpp"

namespace vyr::ber {

inline Octets asOctets(std::string_view text) { return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}; }
inline std::string_view asText(Octets octets) { return {reinterpret_cast<const char*>(octets.data()), octets.size()}; }

// The bound of a text has room for its NUL. One of 0 says nothing.
constexpr bool countsNul(const VyrTypeEntry& type) { return kindInfo(type).form == Form::text && type.bound != 0; }

// What a type in place has no room for is always wrong, the rest only for those who check.
template <Order order>
void Encoder<order>::reportLength(const VyrTypeEntry& type, std::uint64_t length)
{
    constexpr unsigned isStrict = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    const bool isForbidden =
        rules_.isChecking && (type.flags & (isStrict | VYR_TYPE_EXTENSIBLE)) == isStrict && !isClockText(type);
    const bool hasRoom = formOf(type) == Form::varying || (countsNul(type) && !kindInfo(type).isSegmented());
    const bool isInPlace = hasRoom && !(type.flags & VYR_TYPE_POINTER);
    if (isForbidden || isInPlace) raise(world_, Row::sizeExceeded, length);
}

template <Order order>
Piece Encoder<order>::dataOf(const VyrTypeEntry& type, const std::uint8_t* at, Form form)
{
    const Piece piece = onlyPiece(valueOf(type, at), form);
    if (piece.missing()) raise(world_, Row::nullInInput);
    return piece;
}

// ---- Ordinary strings ----

template <Order order>
template <Form form>
void Encoder<order>::octetString(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const auto [data, units, isOrdinary] = readOrdinary<form>(type, at);
    if (!isOrdinary) return string(type, at);
    octets(type, {data, static_cast<std::size_t>(units)});
}

template <Order order>
template <Form form>
void Encoder<order>::characterString(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const auto [data, units, isOrdinary] = readOrdinary<form>(type, at);
    const Octets text{data, static_cast<std::size_t>(units)};
    if (!isOrdinary) return string(type, at);
    if (type.subKind != utf8StringTag ? hasCheckedCharacters(type) : !isAscii(text)) return string(type, at);
    octets(type, text);
}

template <Order order>
template <Form form>
void Encoder<order>::bitString(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const auto [data, units, isOrdinary] = readOrdinary<form>(type, at);
    if (!isOrdinary || type.index != 0) return string(type, at);
    bits(type, data, units);
}

template <Order order>
void Encoder<order>::octets(const VyrTypeEntry& type, Octets contents)
{
    if (isForward && rules_.isCer && contents.size() > Segments::most) {
        return pourString(type, false, contents.size(), [contents](auto& out) { out.put(contents); });
    }
    const auto fill = [contents](std::uint8_t* place) { fillOctets(place, contents); };
    primitive(type, contents.size(), fill, [contents](auto& out, std::uint64_t) { out.put(contents); });
}

template <Order order>
void Encoder<order>::bits(const VyrTypeEntry& type, const std::uint8_t* contents, std::uint64_t count)
{
    const std::uint64_t length = (count + 7) / 8 + 1;
    if (length >= 128) return longBits(type, contents, count);
    primitive(type, static_cast<std::size_t>(length),
              [contents, count](std::uint8_t* place) { fillBits(place, contents, count); });
}

template <Order order>
void Encoder<order>::longBits(const VyrTypeEntry& type, const std::uint8_t* contents, std::uint64_t count)
{
    pourString(type, true, count, [&](auto& out) { pourBits(out, Piece{contents, count, count}, count); });
}

// ---- All strings in one piece ----

template <Order order>
void Encoder<order>::string(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Piece piece = dataOf(type, at, formOf(type));
    checkLength(type, piece.length, countsNul(type));
    if (piece.object != VYR_OBJECT_NONE) return longString(type, at);

    if (kindInfo(type).family == Family::bitString) {
        const bool isTrimmed = rules_.isCanonical && type.index != 0;
        const auto octetAt = [&](std::uint64_t index) { return piece.data[index]; };
        return bits(type, piece.data, isTrimmed ? withoutTrailingZeros(piece.units, octetAt) : piece.units);
    }
    Octets text{piece.data, static_cast<std::size_t>(piece.units)};
    if (type.kind == VYR_KIND_CHAR_STRING_PAD) {
        // What fills up the array is no part of the string, except for a first character.
        const auto isFiller = [](std::uint8_t octet) { return octet == ' ' || octet == 0; };
        while (text.size() > 1 && isFiller(text.back())) text = text.first(text.size() - 1);
    }
    if (kindInfo(type).family == Family::characterString) checkCharacters(type, text);
    octets(type, text);
}

template <Order order>
void Encoder<order>::bitsInInteger(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const auto octets = bitsOfInteger(valueOf(type, at));
    const std::uint64_t count = std::min<std::uint64_t>(std::max(type.bound, 0), 8 * octets.size());
    const bool isTrimmed = rules_.isSorting && type.index != 0; // when octets are only counted, all bits are
    const auto octetAt = [&](std::uint64_t index) { return octets[index]; };
    bits(type, octets.data(), isTrimmed ? withoutTrailingZeros(count, octetAt) : count);
}

template <Order order>
void Encoder<order>::encodedIdentifier(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Piece piece = dataOf(type, at, formOf(type));
    checkLength(type, piece.length);
    if (piece.object != VYR_OBJECT_NONE) return markedObject(type, piece);
    const Octets contents{piece.data, static_cast<std::size_t>(piece.units)};
    const auto fill = [contents](std::uint8_t* place) { fillOctets(place, contents); };
    primitive(type, contents.size(), fill, [contents](auto& out, std::uint64_t) { out.put(contents); });
}

template <Order order>
void Encoder<order>::checkCharacters(const VyrTypeEntry& type, Octets text)
{
    if (rules_.isChecking) ber::checkCharacters(world_, type, text);
}

// ---- Numbers and times ----

template <Order order>
void Encoder<order>::hugeInteger(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Piece piece = dataOf(type, at, Form::pointer);
    if (piece.length == 0) raise(world_, Row::misencodedValue);
    if (piece.object != VYR_OBJECT_NONE) return markedObject(type, piece);

    const HugeInteger shortest = HugeInteger{{piece.data, static_cast<std::size_t>(piece.units)}, isSigned(type)}.minimal();
    const bool needsSign = !shortest.isSigned && shortest.octets[0] >= 0x80; // else it would read as a negative number
    const std::size_t length = shortest.octets.size() + needsSign;
    if (length > longestHugeInteger) raise(world_, Row::hugeIntegerTooLong, length);
    primitive(type, length, [&](std::uint8_t* place) {
        place[0] = 0;
        std::copy(shortest.octets.begin(), shortest.octets.end(), place + needsSign);
    });
}

template <Order order>
void Encoder<order>::timeText(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Piece piece = dataOf(type, at, Form::text);
    checkLength(type, piece.length, countsNul(type));
    std::string_view text = asText({piece.data, static_cast<std::size_t>(piece.units)});

    std::array<char, 256> room;
    std::span<char> area = room;
    if (wantsCanonicalTimes(world_)) {
        const std::size_t size = text.size() + 32; // a shorter form may be written out
        if (size > room.size()) area = {reinterpret_cast<char*>(callBlock(world_, size)), size};
        TextOut canonical{area};
        if (!writeCanonicalTime(world_, text, canonical)) raise(world_, Row::timeOutOfRange);
        text = canonical.text();
    }

    const std::string_view pattern = timePattern(type.subKind);
    if (text.size() < pattern.size()) raise(world_, Row::timeOutOfRange);
    std::array<char, 14> digits;
    std::size_t count = 0;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '0')
            digits[count++] = text[i];
        else if (pattern[i] != text[i])
            raise(world_, Row::timeOutOfRange);
    }
    // A TIME is written as it is, a DURATION without its first character.
    const std::string_view contents = count == 0 ? text.substr(pattern.size()) : std::string_view{digits.data(), count};
    primitive(type, contents.size(), [&](std::uint8_t* place) { std::copy(contents.begin(), contents.end(), place); });
}

} // namespace vyr::ber

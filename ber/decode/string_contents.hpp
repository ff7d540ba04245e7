// The contents of strings, primitive or in segments (X.690 8.6, 8.7, 8.23), and how much of them a value takes.
//
//     const StringContents contents = limitedForPlace(decoder, type, readBits(decoder, header), place);
//     contents.copyTo(data);                                          before anything else is read
//
// Lengths count bits in BIT STRINGs, octets elsewhere.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>

#include "ber/decode/decoder.hpp"
#include "ber/string_types.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/kind.hpp"

namespace vyr::ber::decode {

struct StringContents
{
    // Clears the unused bits of the copy.
    void copyTo(std::uint8_t* place) const
    {
        if (octets.empty()) return;
        copyShort(place, octets.data(), octets.size());
        place[octets.size() - 1] &= static_cast<std::uint8_t>(0xFF << unusedBits);
    }

    Octets octets; // valid until something else is read
    std::uint64_t length;
    std::uint8_t unusedBits = 0; // at the end
};

// ---- Reading ----

[[gnu::noinline]] StringContents joinSegments(Decoder& decoder, Header header, bool isBits);

// A primitive BIT STRING that is empty, or whose initial octet is wrong.
[[gnu::cold]] StringContents unusualBits(Decoder& decoder, Octets octets);

inline StringContents readOctets(Decoder& decoder, Header header)
{
    if (header.constructed()) [[unlikely]]
        return joinSegments(decoder, header, false);
    const Octets octets = decoder.input.contents(header.length());
    return {octets, octets.size()};
}

// X.690 8.6.2: the first octet tells how many bits of the last one are unused.
inline StringContents readBits(Decoder& decoder, Header header)
{
    if (header.constructed()) [[unlikely]]
        return joinSegments(decoder, header, true);
    const Octets octets = decoder.input.contents(header.length());
    if (octets.size() < 2 || octets[0] > 7) [[unlikely]]
        return unusualBits(decoder, octets);
    return {octets.subspan(1), 8 * std::uint64_t{octets.size() - 1} - octets[0], octets[0]};
}

// OID-IRI and RELATIVE-OID-IRI are always primitive (X.690 8.21, 8.22).
inline StringContents readCharacters(Decoder& decoder, const Type& type, Header header)
{
    if (header.constructed() && holdsIri(*type.entry)) raise(decoder.world, Row::primitiveExpected);
    return readOctets(decoder, header);
}

// Calls read with the header of each segment of a constructed encoding. Segments may be constructed too.
template <class Read>
void readSegments(Decoder& decoder, Header header, bool isBits, Read&& read)
{
    const NestedString nested{decoder.world};
    const std::uint16_t tag = isBits ? bitStringTag : octetStringTag;
    const Contents contents{decoder.input, header};
    bool isEmpty = false; // there were segments, but nothing in them
    for (bool isFirst = true; const Header segment = contents.next(); isFirst = false) {
        if (segment.tag() != tag) report(decoder.world, Row::tagMismatch, Detail::tag(segment.tag(), tag));
        isEmpty = (isFirst || isEmpty) && segment.length() == 0;
        read(segment);
    }
    // X.690 8.6.2.3: even an empty BIT STRING has its initial octet.
    if (isBits && isEmpty && !decoder.isRelaxed()) raise(decoder.world, Row::inconsistentLengths);
}

// ---- Limits ----

// The greatest length of data in a block of their own: any, unless the call enforces the type's bound.
std::uint64_t limitInBlock(const Decoder& decoder, const Type& type);

// The same for data wherever they lie.
inline std::uint64_t limitFor(const Decoder& decoder, const Type& type, const std::uint8_t* place)
{
    const std::uint64_t room = roomFor(type, place);
    return room != UINT64_MAX ? room : limitInBlock(decoder, type);
}

// Cuts contents to a length, or to the UTF-8 character boundary before it.
void shorten(const Type& type, StringContents& contents, std::uint64_t length);

// Contents beyond the limit are cut off when the type is extensible, or when they are trailing zeros of named bits. Otherwise
// they raise Row::sizeOfString.
StringContents limited(Decoder& decoder, const Type& type, StringContents contents, std::uint64_t limit);

inline StringContents limitedForPlace(Decoder& decoder, const Type& type, const StringContents& contents,
                                      const std::uint8_t* place)
{
    if (contents.length <= type.unlimitedUpTo) [[likely]]
        return contents;
    return limited(decoder, type, {contents.octets, contents.length, contents.unusedBits}, limitFor(decoder, type, place));
}

// The length of a value with these contents: named bits are padded with zeros up to the type's lower bound.
inline std::uint64_t paddedLength(const Decoder& decoder, const Type& type, const StringContents& contents)
{
    return type.hasNamedBits ? std::max(contents.length, sizeBounds(decoder.table, *type.entry).lower) : contents.length;
}

// A NUL-terminated text must have no NUL inside.
[[gnu::cold]] void reportNul(Decoder& decoder, const Type& type, std::span<std::uint8_t> text);
inline void checkNuls(Decoder& decoder, const Type& type, std::span<std::uint8_t> text)
{
    if (!text.empty() && std::memchr(text.data(), 0, text.size())) reportNul(decoder, type, text);
}

// ---- Data that become an object of the memory manager ----

struct StringObject
{
    void* object; // nullptr: no data
    std::uint64_t length;
};

// header: of a primitive encoding; any other raises a row.
StringObject moveToObject(Decoder& decoder, const Type& type, Header header);

// The same for a value of length and pointer.
[[gnu::cold]] void readObject(Decoder& decoder, const Type& type, Header header, std::uint8_t* place);

} // namespace vyr::ber::decode

// What strings hold, whether it comes in one piece or in segments (X.690 8.6, 8.7, 8.23), and how much of it a value takes.
//
//     StringContents contents = readBits(decoder, header);
//     limitLength(decoder, type, contents, limitInBlock(decoder, type));
//     contents.copyTo(place);                                         // before anything else is read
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

namespace vyr::ber {

struct StringContents
{
    // To where all is 0. Bits that don't count become 0.
    void copyTo(std::uint8_t* place) const
    {
        if (octets.empty()) return;
        std::memcpy(place, octets.data(), octets.size());
        place[octets.size() - 1] &= static_cast<std::uint8_t>(0xFF << unusedBits);
    }

    std::span<const std::uint8_t> octets; // good until something else is read
    std::uint64_t length;
    std::uint8_t unusedBits = 0; // at the end
};

// ---- Reading ----

StringContents joinSegments(Decoder& decoder, Header header, bool isBits);

// A BIT STRING in one piece that is empty or wrong.
[[gnu::cold]] StringContents unusualBits(Decoder& decoder, std::span<const std::uint8_t> octets);

inline StringContents readOctets(Decoder& decoder, Header header)
{
    if (header.constructed()) [[unlikely]]
        return joinSegments(decoder, header, false);
    const auto octets = decoder.input.contents(static_cast<std::uint32_t>(header.length()));
    return {octets, octets.size()};
}

// X.690 8.6.2: the first octet tells how many bits of the last one don't count.
inline StringContents readBits(Decoder& decoder, Header header)
{
    if (header.constructed()) [[unlikely]]
        return joinSegments(decoder, header, true);
    const auto octets = decoder.input.contents(static_cast<std::uint32_t>(header.length()));
    if (octets.size() < 2 || octets[0] > 7) [[unlikely]]
        return unusualBits(decoder, octets);
    return {octets.subspan(1), 8 * std::uint64_t{octets.size() - 1} - octets[0], octets[0]};
}

inline bool isBitString(const VyrTypeEntry& type) { return kindInfo(type).unit == Unit::bit; }

// Identifiers for people are always in one piece (X.690 8.21, 8.22).
inline StringContents readCharacters(Decoder& decoder, const VyrTypeEntry& type, Header header)
{
    if (header.constructed() && isIri(type)) raise(decoder.world, Row::primitiveExpected);
    return readOctets(decoder, header);
}

// Calls read with the header of each segment of a constructed encoding. Segments may be constructed too.
template <class Read>
void readSegments(Decoder& decoder, Header header, bool isBits, Read&& read)
{
    const NestedString nested{decoder.world};
    const std::uint16_t tag = isBits ? bitStringTag : octetStringTag;
    Contents contents{decoder.input, header.length()};
    Header segment;
    bool isEmpty = false; // there were segments, but nothing in them
    for (bool isFirst = true; contents.next(segment); isFirst = false) {
        if (segment.tag() != tag) report(decoder.world, Row::tagMismatch, Detail::tag(segment.tag(), tag));
        isEmpty = (isFirst || isEmpty) && segment.length() == 0;
        read(segment);
    }
    // Not even the first octet that a BIT STRING has.
    if (isBits && isEmpty && !decoder.relaxed) raise(decoder.world, Row::inconsistentLengths);
}

// ---- How much of it counts ----

// The greatest length in a block that takes what it needs: any, unless the type is to be held to its bound.
std::uint64_t limitInBlock(const Decoder& decoder, const VyrTypeEntry& type);

// For data that don't lie behind a pointer of their own.
inline std::uint64_t limitFor(const Decoder& decoder, const VyrTypeEntry& type, const std::uint8_t* place)
{
    const std::uint64_t room = roomFor(decoder.plan.of(type), place);
    return room != UINT64_MAX ? room : limitInBlock(decoder, type);
}

// Leaves out what is behind length, and no half character before it.
void shorten(const VyrTypeEntry& type, StringContents& contents, std::uint64_t length);

// What is beyond the limit is left out when newer versions of the type may send it, and when it is nothing but zeros behind
// named bits. Otherwise the call ends.
[[gnu::cold]] void cut(Decoder& decoder, const VyrTypeEntry& type, StringContents& contents, std::uint64_t limit);
inline void limitLength(Decoder& decoder, const VyrTypeEntry& type, StringContents& contents, std::uint64_t limit)
{
    if (contents.length > limit) [[unlikely]]
        cut(decoder, type, contents, limit);
}

// The length of a value with these contents: to named bits come zeros until there are as many as the type wants.
inline std::uint64_t paddedLength(const Decoder& decoder, const VyrTypeEntry& type, const StringContents& contents)
{
    const bool isPadded = type.index != 0 && isBitString(type);
    return isPadded ? std::max(contents.length, sizeBounds(decoder.table, type).lower) : contents.length;
}

// A text that ends with a NUL must have none before.
void checkNuls(Decoder& decoder, const VyrTypeEntry& type, std::span<std::uint8_t> text);

// A block of the value with these contents and zeros up to its size; nullptr for none.
inline void* copyOf(Decoder& decoder, const StringContents& contents, std::uint64_t size)
{
    if (size == 0) return nullptr;
    void* const handle = decoder.allocate(static_cast<std::size_t>(size));
    contents.copyTo(static_cast<std::uint8_t*>(memory::lockHandle(decoder.world, handle)));
    memory::endAccess(decoder.world, handle);
    return handle;
}

// Stores contents as a value of this length, which named bits may make greater than theirs.
inline void storeString(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place, const StringContents& contents,
                        std::uint64_t length)
{
    const TypePlan& plan = decoder.plan.of(type);
    placeString(decoder, plan, place, length, [&](std::uint8_t* data) {
        if (length != contents.length) std::memset(data, 0, static_cast<std::size_t>(octetsOf(plan.unit, length)));
        contents.copyTo(data);
    });
}

// ---- Data that become an object of the memory manager ----

struct StringObject
{
    void* object; // nullptr: no data
    std::uint64_t length;
};

// header: of an encoding in one piece. No other will do.
StringObject moveToObject(Decoder& decoder, const VyrTypeEntry& type, Header header);

// Reads a value of length and pointer so.
[[gnu::cold]] void readObject(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place);

} // namespace vyr::ber

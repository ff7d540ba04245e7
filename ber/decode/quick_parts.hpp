// The quick way to a component or an element: what SEQUENCEs and lists have in common there.
//
// Throughout, at is the first octet of the next part's header, and end is where the contents of the whole end.
#pragma once

#include <cstddef>
#include <cstdint>

#include "ber/decode/readers.hpp"
#include "coder/decode/nesting.hpp"

namespace vyr::ber {

// ---- Headers of two octets (X.690 8.1.2.2, 8.1.3.4) ----

constexpr std::uint8_t constructedBit = 0x20;
constexpr bool isConstructed(std::uint8_t identifier) { return (identifier & constructedBit) != 0; }

// A type's number of tags, then the tags.
inline const std::uint16_t* tagListOf(const Decoder& decoder, const VyrTypeEntry& type) { return decoder.tags + type.tagIndex; }

// Never for zeros and for tags above 30, which take a closer look.
inline bool isTag(std::uint16_t tag, std::uint8_t identifier)
{
    return tag == (Input::identifiers[identifier] & ~Input::constructed);
}
inline bool isOnlyTag(const std::uint16_t* tagList, std::uint8_t identifier)
{
    return tagList[0] == 1 && isTag(tagList[1], identifier);
}

// Other forms of a length come out so great that they are beyond everything.
constexpr std::uint32_t shortLength(std::uint8_t octet) { return static_cast<std::uint32_t>(static_cast<std::int8_t>(octet)); }

// ---- Wholes ----

// One level deeper, or the call ends before these contents.
[[nodiscard]] inline NestedStructure descend(Decoder& decoder, Octets contents)
{
    decoder.input.continueAt(contents);
    return NestedStructure{decoder.world};
}

// ---- Parts, whose frames are made already. These return where the part ends. ----

Octets readSlowly(Decoder& decoder, const VyrTypeEntry& type, Octets at, Octets end, std::uint8_t* place);

// Two octets are there, and the first is the type's only tag. nullptr: it takes readSlowly.
inline Octets readQuickly(QuickReader* read, Decoder& decoder, const VyrTypeEntry& type, Octets at, Octets end,
                          std::uint8_t* place)
{
    const std::uint32_t length = shortLength(at[1]);
    return length <= static_cast<std::size_t>(end - at - 2) ? read(decoder, type, at + 2, length, place) : nullptr;
}

// Goes on the long way: read() reads from the decoder's input. Returns how far it came.
template <class Read>
Octets readFromInput(Decoder& decoder, Octets at, Octets end, Read&& read)
{
    decoder.input.continueAt(at);
    const Contents contents{decoder.input, static_cast<std::int32_t>(end - at)};
    read();
    return decoder.input.window().data();
}

// ---- Lists of SEQUENCEs ----

bool isQuickSequence(const VyrTypeEntry& type);

// The elements of a list, which are such SEQUENCEs and have been counted. place: of the first, not set. The caller has
// descended.
void readRecords(Decoder& decoder, const VyrTypeEntry& list, Octets at, Octets end, std::uint8_t* place);

} // namespace vyr::ber

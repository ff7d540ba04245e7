// Decodes OER into values. A routine reads one value, and has the decoder read the values in it:
//
//     placeString(decoder, type, place, decoder.contents(decoder.length()));
//
//     decoder.read(*component.oer, value + component.offset);
//     decoder.readWithLength([&] { decoder.read(type, place); });      for additions and open types
//
// Forms that are longer than need be are accepted, as the basic rules want it.
#pragma once

#include <cstdint>
#include <optional>

#include "coder/decode/input.hpp"
#include "coder/decode/value_builder.hpp"
#include "core/primitives/integers.hpp"
#include "oer/formats.hpp"
#include "oer/plan.hpp"
#include "oer/trace.hpp"
#include "vyr/flags.h"

namespace vyr::oer {

struct Tag
{
    std::uint32_t octets; // as they came, in one number
    std::uint32_t number;
    std::uint8_t tagClass;
};

} // namespace vyr::oer

struct VyrOerDecoder : vyr::ValueBuilder
{
    using Type = vyr::oer::Type;

    VyrOerDecoder(VyrGlobal& world, std::uint32_t flags)
        : ValueBuilder{world}, input{world}, types{vyr::oer::typesOf(world)}, flags{flags}
    {
    }

    void read(const Type& type, std::uint8_t* place) { type.read(this, &type, place); }

    // Reads a top-level value; returns its handle.
    void* readWhole(const Type& type)
    {
        return wholeValue(type, [&](std::uint8_t* place) { read(type, place); });
    }

    // X.696 8.6
    std::uint32_t length()
    {
        const std::uint8_t first = input.octet();
        return first < 0x80 ? first : longLength(first);
    }

    // The next octets in one piece, valid until something else is read.
    vyr::Octets contents(std::uint32_t length)
    {
        if (length > input.ahead()) [[unlikely]]
            checkMemoryLimit(length);
        return input.contents(length);
    }

    // For octets that are about to be collected in working memory. Raises Row::outputBufferTooSmall when they can't fit the
    // call's memory limit (RESTRAIN, the caller's area), so that a stream can't fill the heap before the value is refused.
    [[gnu::cold]] void checkMemoryLimit(std::uint32_t octets) const;

    // Reads count octets, 1 to 8, into the high end of a word. The bits below them are undefined.
    std::uint64_t topOctets(unsigned count)
    {
        if (input.ahead() < 8) [[unlikely]]
            return topOctetsAtEdge(count);
        const std::uint8_t* const at = input.window().data();
        input.continueAt(at + count);
        return vyr::fromBigEndian(vyr::load<std::uint64_t>(at));
    }
    std::uint64_t unsignedNumber(unsigned count) { return topOctets(count) >> (64 - 8 * count); }
    std::int64_t signedNumber(unsigned count) { return static_cast<std::int64_t>(topOctets(count)) >> (64 - 8 * count); }

    // Reads a length determinant, after which readContents() must consume exactly that many octets, else
    // Row::inconsistentLengths. Empty contents may also be sent as the single octet 00.
    template <class ReadContents>
    void readWithLength(ReadContents&& readContents)
    {
        readWithin(length(), readContents);
    }
    template <class ReadContents>
    void readWithin(std::uint32_t octets, ReadContents&& readContents) // after the length
    {
        const vyr::Narrowed contents{input, octets, vyr::Row::inconsistentLengths};
        readContents();
        if (input.left() == 0) return;
        if (octets != 1 || input.octet() != 0) vyr::raise(world, vyr::Row::inconsistentLengths);
    }

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    vyr::Input input;
    const Type* const types;
    const std::uint32_t flags;
    vyr::oer::Trace* trace = nullptr;
    std::optional<vyr::oer::Tag> tagRead; // set by a CHOICE for its untagged CHOICE alternative, which shares the tag

private:
    [[gnu::noinline]] std::uint32_t longLength(std::uint8_t first);
    [[gnu::noinline]] std::uint64_t topOctetsAtEdge(unsigned count);
};

namespace vyr::oer {

using Reader = void(Decoder& decoder, const Type& type, std::uint8_t* place);

Reader readInteger, readHugeInteger, readEnumerated;                     // integers.cpp
Reader readBoolean, readNull, readClockTime, readNotSupported;           // simple_values.cpp
Reader readBinaryReal, readDecimalReal, readMixedReal;                   // reals.cpp
Reader readBitString;                                                    // bit_strings.cpp
Reader readOctetString, readCharacters, readWideCharacters;              // strings.cpp
Reader readArcs, readEncodedOid;                                         // object_identifiers.cpp
Reader readSequence, readChoice, readList, readOpenType, readContaining; // files of these names

// The fast path for a type's form in memory, or nullptr. It checks before it reads, and leaves all else to the Reader above.
ReadRoutine* fastIntegerReader(const Type& type);
ReadRoutine* fastBitStringReader(const Type& type);
ReadRoutine* fastOctetsReader(const Type& type);
ReadRoutine* fastCharactersReader(const Type& type);
ReadRoutine* fastSequenceReader(const Type& type);
ReadRoutine* fastListReader(const Type& type);

template <Reader& read>
void asRoutine(Decoder* decoder, const Type* type, void* place)
{
    read(*decoder, *type, static_cast<std::uint8_t*>(place));
}

// The sizes of a BIT STRING: read from its length and its unused-bits octet, or known from its fixed size.
struct BitsHead
{
    std::uint32_t octets;
    std::uint64_t bits;
};
BitsHead readBitsHead(Decoder& decoder, const Type& type);

// The same when there is a length, which has been read and is not 0. Raises Row::firstOctetNotUpTo7.
BitsHead readUnusedBits(Decoder& decoder, std::uint32_t length);

} // namespace vyr::oer

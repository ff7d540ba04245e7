// Encodes values by OER. A routine writes one value, and has the encoder write the values in it:
//
//     encoder.putLength(octets.size());
//     encoder.out.put(octets);
//
//     encoder.write(*component.oer, value + component.offset);
//     encoder.withLength([&](Encoder& inner) { inner.write(type, place); });       for additions and open types
#pragma once

#include <cstdint>

#include "coder/encode/output.hpp"
#include "coder/scratch.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"
#include "oer/formats.hpp"
#include "oer/plan.hpp"
#include "oer/trace.hpp"

namespace vyr::oer {

// A length precedes its contents, so the contents are walked twice: counted, then written. Counting at every level would take
// 2^depth walks, so the outermost count records all inner lengths, in the order in which they will be needed.
struct InnerLengths
{
    explicit InnerLengths(VyrGlobal& world) : noted{world} {}

    Scratch noted;
    std::size_t next = 0; // offset of the first that has not been used
};

} // namespace vyr::oer

struct VyrOerEncoder
{
    using Type = vyr::oer::Type;

    VyrOerEncoder(VyrGlobal& world, vyr::OutputBlocks& blocks, const Type* types, vyr::oer::InnerLengths& lengths)
        : out{world, blocks}, world{world}, types{types}, hasFastPaths{vyr::memory::plainHandles(world)}, lengths_{lengths}
    {
    }

    // place: holds the value, or the pointer to it.
    void write(const Type& type, const std::uint8_t* place) { type.write(this, &type, place); }

    // X.696 8.6
    void putLength(std::uint64_t length)
    {
        if (length > 127) [[unlikely]]
            return putLongLength(length);
        out.put(static_cast<std::uint8_t>(length));
    }
    void putWithLength(vyr::Octets octets)
    {
        if (octets.size() > 127 || !out.hasReserve()) [[unlikely]]
            return putLongWithLength(octets);
        std::uint8_t* const place = out.take(1 + octets.size());
        *place = static_cast<std::uint8_t>(octets.size());
        vyr::copyShort(place + 1, octets.data(), octets.size());
    }

    // The low count octets of a number, 1 to 8, with or without an octet in front.
    void putNumber(std::uint64_t number, unsigned count)
    {
        if (!out.hasReserve()) [[unlikely]]
            return putNumberAtEdge(number, count);
        vyr::store<std::uint64_t>(out.take(count), vyr::fromBigEndian(number << (64 - 8 * count)));
    }
    void putNumber(std::uint8_t head, std::uint64_t number, unsigned count)
    {
        if (!out.hasReserve()) [[unlikely]]
            return putNumberAtEdge(head, number, count);
        std::uint8_t* const place = out.take(1 + count);
        *place = head;
        vyr::store<std::uint64_t>(place + 1, vyr::fromBigEndian(number << (64 - 8 * count)));
    }
    void putRepeated(std::uint8_t octet, std::uint64_t count);

    // Calls putHead(encoder, octets that the contents take), and putContents(encoder). Both may be called twice, with different
    // encoders.
    template <class PutHead, class PutContents>
    void withHead(PutHead&& putHead, PutContents&& putContents);
    template <class PutContents>
    void withLength(PutContents&& putContents)
    {
        withHead([](VyrOerEncoder& encoder, std::uint32_t length) { encoder.putLength(length); }, putContents);
    }

    // Whether a short value can be written at once: there is room, no trace, and handles are addresses.
    bool isReady() const { return hasFastPaths && out.hasReserve(); }

    bool has(std::uint32_t flag) const { return (world.encFlags & flag) != 0; }
    vyr::Value valueOf(const Type& type, const std::uint8_t* value) const { return {world, *type.entry, value}; }

    vyr::Output out;
    VyrGlobal& world;
    const Type* const types;
    vyr::oer::Trace* trace = nullptr;
    bool hasFastPaths;         // the fast paths may be taken: handles are addresses, and the call is not traced
    bool isTagWritten = false; // set by a CHOICE for its untagged CHOICE alternative, which shares the tag

private:
    [[gnu::noinline]] void putLongLength(std::uint64_t length);
    [[gnu::noinline]] void putLongWithLength(vyr::Octets octets);
    [[gnu::noinline]] void putNumberAtEdge(std::uint64_t number, unsigned count);
    [[gnu::noinline]] void putNumberAtEdge(std::uint8_t head, std::uint64_t number, unsigned count);

    template <class PutContents>
    [[gnu::noinline]] std::uint32_t count(PutContents& putContents);

    vyr::oer::InnerLengths& lengths_;
    bool isCounting_ = false;
};

template <class PutContents>
std::uint32_t VyrOerEncoder::count(PutContents& putContents)
{
    lengths_.noted.clear();
    lengths_.next = 0;
    std::uint8_t sink[4 * vyr::Output::reserve];
    vyr::OutputBlocks blocks{.size = sizeof sink, .block = sink, .isCounted = true};
    VyrOerEncoder counter{world, blocks, types, lengths_};
    counter.isCounting_ = true;
    putContents(counter);
    return static_cast<std::uint32_t>(counter.out.written());
}

template <class PutHead, class PutContents>
void VyrOerEncoder::withHead(PutHead&& putHead, PutContents&& putContents)
{
    vyr::Scratch& noted = lengths_.noted;
    std::uint32_t length;
    if (isCounting_) {
        const std::size_t slot = noted.size();
        const std::size_t before = out.written();
        noted.extend(sizeof length);
        putContents(*this);
        length = static_cast<std::uint32_t>(out.written() - before);
        vyr::store<std::uint32_t>(noted.data() + slot, length);
        return putHead(*this, length);
    }
    if (lengths_.next == noted.size()) {
        length = count(putContents);
    } else {
        length = vyr::load<std::uint32_t>(noted.data() + lengths_.next);
        lengths_.next += sizeof length;
    }
    putHead(*this, length);
    putContents(*this);
}

namespace vyr::oer {

// For types that are held through a pointer: follows it, and calls their routine.
WriteRoutine writePointed;

using Writer = void(Encoder& encoder, const Type& type, const std::uint8_t* value);

Writer writeInteger, writeHugeInteger, writeEnumerated;                       // integers.cpp
Writer writeBoolean, writeNull, writeClockTime, writeNotSupported;            // simple_values.cpp
Writer writeReal;                                                             // reals.cpp
Writer writeFixedBits, writeBitString;                                        // bit_strings.cpp
Writer writeOctetString, writeCharacters, writeWideCharacters;                // strings.cpp
Writer writeArcs, writeEncodedOid;                                            // object_identifiers.cpp
Writer writeSequence, writeChoice, writeList, writeOpenType, writeContaining; // files of these names

// ---- For the routines of strings ----

[[noreturn, gnu::cold]] void raiseUnreadable(Encoder& encoder, const Piece& data);

// The data of a string. Raises Row::nullInInput for a NULL pointer, Row::sizeExceeded for more than there is room for.
inline Piece dataOf(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = onlyPiece(encoder.valueOf(type, value), type.form);
    if (data.units != data.length) [[unlikely]]
        raiseUnreadable(encoder, data);
    return data;
}

// Fast path: the data of a string with a length field, if its length determinant is one octet and no bound is broken.
// Otherwise data is nullptr.
struct ShortString
{
    const std::uint8_t* data;
    std::size_t length;
};
inline ShortString shortStringIn(const Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const std::uint64_t length = loadUnsigned(value, type.lengthWidth);
    if (length - type.shortest >= type.shortLengths || !encoder.isReady()) return {};
    const std::uint8_t* const data = value + type.dataOffset;
    return {type.form == Form::pointer ? loadPointer(data) : data, static_cast<std::size_t>(length)};
}

// Raises Row::sizeExceeded.
inline void checkBound(Encoder& encoder, const Type& type, std::uint64_t length)
{
    if (length > type.enforcedBound && !encoder.has(NOCONSTRAIN)) [[unlikely]]
        raise(encoder.world, Row::sizeExceeded, length);
}

// Data whose unit is the octet, with their length unless the size is fixed.
inline Octets putData(Encoder& encoder, const Piece& data, bool hasLength)
{
    const Octets octets = data.octets();
    if (hasLength)
        encoder.putWithLength(octets);
    else
        encoder.out.put(octets);
    return octets;
}

} // namespace vyr::oer

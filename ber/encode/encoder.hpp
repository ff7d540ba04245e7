// Encodes values by BER, DER and CER (X.690). A routine writes one value with its tags, and has the encoder write those in it:
//
//     encoder.putPrimitive(type, contents);
//
//     const std::size_t start = encoder.beginContents(type);
//     encoder.write(*component.ber, value + component.offset);
//     encoder.endContents(type, start);
//
// The format (X.690 8.1). An explicit tag is a constructed encoding around another one.
//
//     identifier   cc f nnnnn                        c: class, f: constructed, n: number up to 30
//                  cc f 11111  [1nnnnnnn] 0nnnnnnn   greater numbers, in base 128
//     length       0lllllll                          up to 127 contents octets
//                  1kkkkkkk  k octets                more
//                  10000000                          indefinite: constructed contents that end with 00 00
//     contents
//
// A definite length stands in front of what it measures. Such encodings (DER, BER on request) are therefore written backward,
// into blocks that fill from the end: last component first, then length and identifier. Nothing is measured twice or moved.
// Encodings with indefinite lengths (CER, BER) are written forward. The direction is the template parameter of all routines.
#pragma once

#include <cstdint>

#include "ber/encode/plan.hpp"
#include "coder/encode/output.hpp"
#include "core/primitives/integers.hpp"
#include "core/table/tag_lookup.hpp"
#include "vyr/flags.h"

namespace vyr {
class BerTrace;
}

namespace vyr::ber::encode {

inline constexpr std::uint8_t indefiniteLength = 0x80;

// An identifier and perhaps a length: the low size octets of a number.
struct Header
{
    constexpr Header(std::uint16_t tag, bool isConstructed) : octets{(tag >> 8 & 0xC0u) | (isConstructed ? 0x20u : 0)}
    {
        const unsigned number = tagNumber(tag);
        octets |= number < 31 ? number : 31;
        if (number < 31) [[likely]]
            return;
        if (number >= 128) append(0x80 | number >> 7);
        append(number & 0x7F);
    }
    constexpr void append(std::uint32_t number, unsigned count = 1)
    {
        octets = octets << 8 * count | number;
        size += count;
    }

    std::uint64_t octets;
    unsigned size = 1;
};

// The part of an encoder that doesn't depend on the direction.
struct Context
{
    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }
    bool isChecking() const { return !has(NOCONSTRAIN); }
    bool isSorting() const { return isCanonical && !has(DETERMINE_ENC_LENGTH); }

    // Times, decimal REALs and strings without segments keep DER's form when DER is counted, which otherwise goes by BER.
    bool hasCanonicalForms() const { return isCanonical || world.internalFlags & VYR_IF_DER_COUNT; }

    Value valueOf(const Type& type, const std::uint8_t* value) const { return {world, *type.entry, value}; }
    const Type& typeOf(const VyrTypeEntry& entry) const { return types[&entry - world.walkTable->types]; }

    // The value of a type that is held through a pointer. Raises Row::nullInInput for NULL.
    const std::uint8_t* pointedAt(const Type& type, const std::uint8_t* place) const;

    VyrGlobal& world;
    const std::uint32_t flags;
    BerTrace* const trace;
    const Type* const types = typesOf(world);
    const bool isCanonical = world.encRules == VYR_DER || world.encRules == VYR_CER;
    const bool hasPlainHandles = memory::plainHandles(world); // pointers in values are addresses
};

template <Order order>
class Encoder : public Context
{
public:
    static constexpr bool isForward = order == Order::forward;

    Encoder(VyrGlobal& world, std::uint32_t flags, OutputBlocks& blocks, BerTrace* trace)
        : Context{world, flags, trace}, out{world, blocks}
    {
    }

    bool isCer() const { return isForward && isCanonical; }

    // place: holds the value, or the pointer to it. The innermost frame of the world is the value's.
    void write(const Type& type, const std::uint8_t* place)
    {
        if (trace) [[unlikely]]
            return writeTraced(*this, type, place);
        type.write(*this, type, place);
    }

    // ---- Fast path: all lengths take one octet, and the value fits into the current block ----

    bool isShort(const Type& type, std::uint64_t length) const
    {
        return length < type.shortLengths && hasRoomFor(static_cast<std::size_t>(length));
    }

    // fill(place) writes the contents. It may overrun them by up to 7 octets, on the side that is still free.
    template <class Fill>
    [[gnu::always_inline]] void putShort(const Type& type, std::size_t length, Fill fill)
    {
        const std::size_t headerSize = type.headerSize;
        if constexpr (isForward) {
            const std::uint64_t header = type.indefinite.with(length);
            std::uint8_t* const place = out.take(headerSize + length + type.endSize);
            store<std::uint64_t>(place, header);
            fill(place + headerSize);
            store<std::uint64_t>(place + headerSize + length, 0);
        } else {
            const std::uint64_t header = type.definite.with(length);
            std::uint8_t* const contents = out.take(headerSize + length) + headerSize;
            fill(contents);
            store<std::uint64_t>(contents - sizeof header, header);
        }
    }
    [[gnu::always_inline]] void putShort(const Type& type, Octets contents)
    {
        putShort(type, contents.size(), [=](std::uint8_t* place) { copyShort(place, contents.data(), contents.size()); });
    }

    // ---- Primitive values ----

    void putPrimitive(const Type& type, Octets contents)
    {
        isShort(type, contents.size()) ? putShort(type, contents) : putLongPrimitive(type, contents);
    }
    void putLongPrimitive(const Type& type, Octets contents);

    // putContents() puts length octets.
    template <class PutContents>
    void putPrimitive(const Type& type, std::uint64_t length, PutContents putContents)
    {
        if constexpr (isForward) beginPrimitive(type.tags, length);
        const std::size_t start = out.written();
        putContents();
        endTags(type.tags, start, false);
    }

    // ---- Constructed values ----

    // The result is for endContents.
    std::size_t beginContents(const Type& type)
    {
        if constexpr (!isForward) return out.written();
        if (!isShort(type, 0)) [[unlikely]]
            return beginTags(type.tags);
        const std::uint64_t header = type.indefinite.octets;
        store<std::uint64_t>(out.take(type.headerSize), header);
        return 0;
    }
    [[gnu::always_inline]] void endContents(const Type& type, std::size_t start)
    {
        if (!tryEndContents(type, start)) endLongContents(type, start);
    }

    // The fast path of endContents, which can't fail, and its slow path.
    [[gnu::always_inline]] bool tryEndContents(const Type& type, std::size_t start)
    {
        const std::size_t length = isForward ? 0 : out.written() - start;
        if (length >= type.shortLengths || !hasRoomFor(0)) return false;
        std::uint8_t* const cursor = out.cursor();
        out.take(isForward ? type.endSize : type.headerSize);
        store<std::uint64_t>(isForward ? cursor : cursor - sizeof(std::uint64_t), isForward ? 0 : type.definite.with(length));
        return true;
    }
    void endLongContents(const Type& type, std::size_t start);

    // The same for any tags, such as those of a string in segments.
    template <class PutContents>
    void putConstructed(Tags tags, PutContents putContents)
    {
        const std::size_t start = beginTags(tags);
        putContents();
        endTags(tags, start, true);
    }

    // ---- Single headers ----

    void put(Header header);
    void putHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length);

    BasicOutput<order> out;

private:
    // With a word to spare on either side.
    bool hasRoomFor(std::size_t shortLength) const
    {
        if (out.hasReserve()) [[likely]]
            return true;
        return out.room() >= shortLength + 2 * sizeof(std::uint64_t);
    }

    std::size_t beginTags(Tags tags);
    void beginPrimitive(Tags tags, std::uint64_t length);
    void endTags(Tags tags, std::size_t start, bool isConstructed);
};

} // namespace vyr::ber::encode

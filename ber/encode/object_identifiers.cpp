// OBJECT IDENTIFIER and RELATIVE-OID (X.690 8.19, 8.20).
#include <array>

#include "ber/encode/strings.hpp"
#include "coder/encode/arc_contents.hpp"
#include "coder/encode/short_arcs.hpp"

namespace vyr::ber::encode {
namespace {

// Numbers beyond 32 bits are refused, as decoders do. The result lies in room or in a block of the call.
Octets contentsOf(const Value& value, std::span<std::uint8_t> room)
{
    VyrGlobal& world = value.world;
    const VyrTypeEntry& type = value.type;
    Arcs arcs{value};
    if (arcs.malformed()) raise(world, Row::nullInInput);
    // A linked value is counted by walking its arcs, while the other kinds keep a 16-bit count at
    // their start. Fewer than two arcs are refused, because the first two share one subidentifier.
    const std::uint64_t count = type.kind == VYR_KIND_OBJID_LINK ? countArcs(arcs) : value.load<std::uint16_t>();
    if (count < 2) raise(world, Row::badObjectIdentifier, count);
    // A negative bound means there is none. An array held in place is also limited by its own
    // room, and this is checked before putArcs goes through the arcs, so that a count too large
    // for the array is refused first.
    const bool isBounded = type.flags & VYR_TYPE_SIZE_BOUNDED && type.bound >= 0;
    const bool hasNoRoom = type.kind == VYR_KIND_OBJID_ARRAY && count > roomInPlace(type);
    if (hasNoRoom || (isBounded && count > static_cast<std::uint64_t>(type.bound))) raise(world, Row::sizeExceeded, count);

    // Sized for the worst case: an arc of 32 bits takes 5 octets of 7 bits each. With the 128
    // octets of putArcsSlowPath, 25 arcs need at most 125 and stay in room, while 26 could need
    // 130 and get a block.
    const std::size_t most = static_cast<std::size_t>(count) * arcLength(UINT32_MAX);
    std::uint8_t* const contents = most <= room.size() ? room.data() : callBlock(world, most);
    return {contents, putArcs(world, arcs, contents, UINT32_MAX, Row::badObjectIdentifier)};
}

template <Order order>
[[gnu::noinline]] void putArcsSlowPath(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    std::array<std::uint8_t, 128> room;
    encoder.putLongPrimitive(type, contentsOf(encoder.valueOf(type, value), room));
}

template <class Short, Order order>
[[gnu::noinline]] void putArcsThroughCopy(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    std::array<std::uint8_t, longestShortArcs> contents;
    const std::size_t size = Short{encoder.world, type, value}.writeAt(contents.data());
    // A size of 0 means that the short form did not suit this value. The slow path then starts
    // again from the value itself, with its full checks.
    size != 0 ? encoder.putPrimitive(type, {contents.data(), size}) : putArcsSlowPath(encoder, type, value);
}

// An array can be read from its end, so written backward it goes straight into the output.
template <class Short, Order order>
void writeArcs(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    if constexpr (order == Order::backward && !Short::isLinked) {
        // The contents are written just before the cursor, so room for the longest short form must
        // be certain first. As they are then already in place, putShort gets a function that
        // writes nothing. A size of 0 falls through to the copy.
        if (encoder.isShort(type, longestShortArcs))
            if (const std::size_t size = Short{encoder.world, type, value}.writeBefore(encoder.out.cursor()))
                return encoder.putShort(type, size, [](std::uint8_t*) {});
    }
    putArcsThroughCopy<Short>(encoder, type, value);
}

template <Order order>
void writeEncodedOid(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder.valueOf(type, value), type.form);
    if (data.length == 0) refuseEmptyIdentifier(encoder.world);
    checkLength(encoder, type, data.length);
    data.object == VYR_OBJECT_NONE ? encoder.putPrimitive(type, data.octets()) : putMarkedObject(encoder, type, data);
}

} // namespace

Routine objectIdentifierRoutine(const Type& type)
{
    if (type.family == Family::encodedOid) return {writeEncodedOid, writeEncodedOid};
    const auto fast = []<class Short>() { return Routine{writeArcs<Short>, writeArcs<Short>}; };
    return withShortArcs(type, fast, [] { return Routine{putArcsSlowPath, putArcsSlowPath}; });
}

} // namespace vyr::ber::encode

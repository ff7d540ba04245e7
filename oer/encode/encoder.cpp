/*
 * Holds the less frequent routes of the encoder, which its inline methods take for long lengths or
 * when the output has no reserve. Numbers then go out octet by octet instead of by one wide store.
 * Values behind pointers also pass through here on the way to the routine of their type.
 */
#include "oer/encode/encoder.hpp"

using namespace vyr;
using namespace vyr::oer;

void Encoder::putLongLength(std::uint64_t length)
{
    if (length > UINT32_MAX) raise(world, Row::lengthTooLong, length);
    // A length of 300 needs 2 octets and becomes 82 01 2C.
    const auto count = static_cast<unsigned>(unsignedLength(length));
    putNumber(static_cast<std::uint8_t>(0x80 | count), length, count);
}

void Encoder::putLongWithLength(Octets octets)
{
    putLength(octets.size());
    out.put(octets);
}

void Encoder::putNumberAtEdge(std::uint64_t number, unsigned count)
{
    while (count-- != 0) out.put(static_cast<std::uint8_t>(number >> 8 * count));
}

void Encoder::putNumberAtEdge(std::uint8_t head, std::uint64_t number, unsigned count)
{
    out.put(head);
    putNumberAtEdge(number, count);
}

void Encoder::putRepeated(std::uint8_t octet, std::uint64_t count)
{
    for (; count != 0; --count) out.put(octet);
}

[[gnu::noinline]] static void writeMapped(Encoder* encoder, const Type* type, const void* place)
{
    const std::uint8_t* const value = valueAt(encoder->world, *type->entry, place).follow(0, type->size);
    if (!value) raise(encoder->world, Row::nullInInput);
    type->writeValue(encoder, type, value);
}

void oer::writePointed(Encoder* encoder, const Type* type, const void* place)
{
    const std::uint8_t* const value = loadPointer(place);
    // The pointer can be used directly only if handles are addresses. NULL also goes to
    // writeMapped, which raises the error.
    value && encoder->hasFastPaths ? type->writeValue(encoder, type, value) : writeMapped(encoder, type, place);
}

void oer::raiseUnreadable(Encoder& encoder, const Piece& data)
{
    if (!data.data) raiseNoOctets(encoder.world, data.object);
    raise(encoder.world, Row::sizeExceeded, data.length);
}

// Open types and contents constraints (X.691 11.2): each holds an encoding, or a value to encode.
#include "coder/encode/contained.hpp"
#include "coder/encode/stored_encoding.hpp"
#include "core/call/frame.hpp"
#include "core/model/facts.hpp"
#include "core/model/held_data.hpp"
#include "per/encode/numbers.hpp"

namespace vyr::per {

Bit writeOpenType(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Value openType = encoder.valueOf(type, value);
    const OpenTypeParts parts = openTypeParts(openType);
    if (parts.length != 0) {
        const HeldData encoding = heldData(openType, parts.encoding, parts.length);
        if (!encoding.data) raiseNoOctets(world, encoding.object);
        return writeEncoding(encoder, type, bit, {encoding.data, parts.length});
    }
    const Type& held = encoder.typeOf(typeToEncode(world, parts, encoder.has(AUTOMATIC_ENCDEC)));
    Frame part{world, VYR_FRAME_PDU};
    part.enter(nullptr, parts.pdu, *held.entry);
    const OpenTypeWriter field{encoder, bit};
    const Bit end = encoder.write(held, field.start(), openType.mapped(parts.decoded, placeSize(*held.entry)));
    return field.finish(end, held.family == Family::null);
}

Bit writeContaining(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Component& encoded = type.root[0];
    const Type& string = *encoded.per;
    const bool hasDecoded = type.root.size() > 1 && loadPointer(value + type.root[1].offset);
    if (!hasDecoded || loadPointer(value + encoded.offset + string.dataOffset))
        return encoder.write(string, bit, value + encoded.offset);

    VyrGlobal& world = encoder.world;
    std::optional<ContainedEncoding> contents;
    {
        const Restore level{world.traceLevel, encoder.trace ? Trace::level(world) : world.traceLevel};
        contents.emplace(encoder.valueOf(type, value));
    }
    return writeString(encoder, string, bit, contents->data(), contents->length());
}

} // namespace vyr::per

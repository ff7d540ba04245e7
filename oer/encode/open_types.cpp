// Open types and CONTAINING: a whole encoding after a length (X.696 30). Contents without octets become the octet 00.
#include "coder/check_constraints.hpp"
#include "coder/encode/stored_encoding.hpp"
#include "core/call/frame.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

// putHead: as for Encoder::withHead. Its errors name the value that holds the contents.
template <class PutHead>
void putContents(Encoder& encoder, const Value& holder, int pdu, const Type& type, const void* decoded, PutHead putHead)
{
    // Mapped once, outside the lambda, which may run twice: to count and to write. The frame is
    // inside it, so errors in either walk have their context.
    const std::uint8_t* const place = holder.mapped(decoded, placeSize(*type.entry));
    encoder.withHead(putHead, [&](Encoder& inner) {
        Frame part{inner.world, VYR_FRAME_PDU};
        part.enter(nullptr, pdu, *type.entry);
        inner.write(type, place);
    });
}

// Writes what precedes the contents in the string that holds them. Three octets in a BIT STRING
// are 24 bits and get the head 04 00, with no bits unused. No octets in an OCTET STRING get 01 00,
// where the 00 is the padding and counts towards the size. A fixed size of 0 has no room for
// padding and stays empty.
void putStringHead(Encoder& encoder, const Type& string, std::uint32_t contents)
{
    const bool isBits = string.unit == Unit::bit;
    const bool isPadded = contents == 0 && !isBits && !(string.isFixed && string.fixedSize == 0);
    const std::uint64_t length = isBits ? 8 * std::uint64_t{contents} : contents + isPadded;
    // The limits apply to the length in units of the string, so bits are compared with bits.
    if ((string.isFixed && length != string.fixedSize) ||
        isTooShort(encoder.world, *string.entry, length, encoder.world.encFlags))
        raise(encoder.world, Row::sizeOfString, length);
    checkBound(encoder, string, length);
    if (!string.isFixed) encoder.putLength(std::uint64_t{contents} + (isBits || isPadded));
    if (isPadded || (isBits && !string.isFixed)) encoder.out.put(std::uint8_t{0}); // or the number of unused bits
}

} // namespace

void writeOpenType(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Value openType = encoder.valueOf(type, value);
    const OpenTypeParts parts = openTypeParts(openType);
    // An encoding that is already there wins over a decoded value and is copied as it is.
    if (parts.length != 0 && parts.encoding) {
        const StoredEncoding stored{openType, parts};
        encoder.putLength(stored.length);
        stored.putTo(encoder.out);
        if (encoder.trace) encoder.trace->octets(type, {stored.data, stored.data ? stored.length : 0});
        return;
    }

    // With DEFER, a decoded value in a type of another kind than the plain open type is encoded by
    // the type that its own entry refers to, not by the one found in the value.
    const bool isDeferred = type.entry->kind != VYR_KIND_OPEN_TYPE && parts.decoded && encoder.has(DEFER);
    const int pdu = isDeferred ? type.entry->index : parts.pdu;
    const Type& contents = typeOf(world, encoder.types,
                                  isDeferred ? contentsType(world, pdu)
                                             : typeToEncode(world, parts, encoder.has(AUTOMATIC_ENCDEC)));
    // If the contents take no octets, the head alone supplies 01 00, since nothing is written
    // after it.
    putContents(encoder, openType, pdu, contents, parts.decoded,
                [](Encoder& head, std::uint32_t length) { length == 0 ? head.putNumber(1, 0, 1) : head.putLength(length); });
}

void writeContaining(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const ContainedParts parts = ownContainedParts(world, type);
    const Type& string = encoder.types[parts.encoded->type];
    const std::uint8_t* const encoded = value + parts.encoded->offset;
    // Both a length and a pointer are needed for the encoded form to count as present.
    const bool isEncoded = loadUnsigned(encoded, string.lengthWidth) != 0 && loadPointer(encoded + string.dataOffset);
    const void* const decoded = parts.decoded ? loadPointer(value + parts.decoded->offset) : nullptr;

    if (encoder.trace) encoder.trace->open(type, Trace::About::fieldCount, type.componentCount);
    // The encoded form is preferred. With neither form the string routine runs too, and its own
    // checks decide whether an empty string may be sent.
    if (isEncoded || !decoded) {
        Frame part{world, VYR_FRAME_FIELD};
        part.enter(nullptr, 0, *string.entry);
        (string.unit == Unit::bit ? writeBitString : writeOctetString)(encoder, string, encoded);
    } else {
        // The decoded value is encoded in place of the string, so the head must follow the rules
        // of the string and not those of an open type.
        putContents(encoder, encoder.valueOf(type, value), parts.pdu, containedType(world, encoder.types, parts), decoded,
                    [&](Encoder& head, std::uint32_t length) { putStringHead(head, string, length); });
    }
    if (encoder.trace) encoder.trace->close();
}

} // namespace vyr::oer

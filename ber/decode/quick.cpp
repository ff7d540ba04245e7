// Which kinds have a quick reader, and the way back from it to the long way.
#include "ber/decode/quick_parts.hpp"
#include "core/base/undo.hpp"

namespace vyr::ber {

Octets decline(Decoder&, const VyrTypeEntry&, Octets, std::uint32_t, std::uint8_t*) { return nullptr; }

constinit const QuickReaders quickReaders = [] {
    QuickReaders readers{};
    auto& [primitive, constructed] = readers;
    primitive.fill(decline);
    primitive[VYR_KIND_BOOLEAN] = quickBoolean;
    primitive[VYR_KIND_INTEGER] = quickInteger;
    primitive[VYR_KIND_INTEGER_UNSIGNED] = quickUnsigned;
    primitive[VYR_KIND_ENUMERATED] = quickEnumerated;
    primitive[VYR_KIND_ENUMERATED_UNSIGNED] = quickEnumeratedUnsigned;
    primitive[VYR_KIND_OCTET_STRING_UNBND] = quickOctets;
    primitive[VYR_KIND_CHAR_STRING_UNBND] = quickCharacters;
    primitive[VYR_KIND_BIT_STRING_UNBND] = quickBits;
    primitive[VYR_KIND_OCTET_STRING_VARYING] = quickVaryingOctets;
    primitive[VYR_KIND_CHAR_STRING_VARYING] = quickVaryingCharacters;
    primitive[VYR_KIND_BIT_STRING_VARYING] = quickVaryingBits;
    primitive[VYR_KIND_OBJID_ENCODED] = quickEncodedOid;
    primitive[VYR_KIND_RELATIVE_OID_ENCODED] = quickEncodedOid;

    constructed.fill(decline);
    constructed[VYR_KIND_SEQUENCE] = quickSequence;
    constructed[VYR_KIND_SET_OF_ARRAY] = quickArray;
    constructed[VYR_KIND_SEQUENCE_OF_ARRAY] = quickArray;
    constructed[VYR_KIND_SET_OF_UNBND] = quickPointerArray;
    constructed[VYR_KIND_SEQUENCE_OF_UNBND] = quickPointerArray;
    return readers;
}();

Octets readSlowly(Decoder& decoder, const VyrTypeEntry& type, Octets at, Octets end, std::uint8_t* place)
{
    return readFromInput(decoder, at, end, [&] {
        Header header;
        if (!decoder.input.readPlain(header)) {
            const Restore outside{decoder.world.frames, decoder.world.frames->parent}; // a bad header is a matter of the whole
            header = decoder.input.header();
        }
        const std::uint64_t start = decoder.input.position();
        decoder.value(type, header, place);
        // A list has room for the elements that were counted by their headers, and for no more.
        const bool isAsCounted =
            header.indefinite() || decoder.input.position() - start == static_cast<std::uint32_t>(header.length());
        if (!isAsCounted) raise(decoder.world, Row::inconsistentLengths);
    });
}

} // namespace vyr::ber

// Open types and contents constraints (X.691 11.2).
#include "coder/contents_type.hpp"
#include "coder/decode/containing.hpp"
#include "coder/decode/open_type_target.hpp"
#include "core/call/frame.hpp"
#include "per/decode/open_type_fields.hpp"

namespace vyr::per {

Bit readOpenType(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    // The target decides between two results: the number 0 means that the contents stay encoded,
    // and any other number names the type to decode them with.
    const OpenTypeTarget target{decoder.builder, *type.entry, place};
    const int pdu = target.findContents();
    if (pdu == 0) {
        // Without either flag an empty field is accepted and kept with the length 0.
        const bool mayBeEmpty = !decoder.has(STRICT_ENCODING_DECODING_RULES | AUTOMATIC_ENCDEC);
        const KeptOctets encoding = keepOpenType(decoder, type, bit, mayBeEmpty ? Row::noMessage : Row::emptyOpenType);
        target.setEncoding(encoding.block, encoding.length);
        return bit;
    }
    const Type& held = decoder.typeOf(contentsType(decoder.world, pdu));
    Frame part{decoder.world, VYR_FRAME_PDU};
    part.enter(nullptr, pdu, *held.entry);
    // The field must be open before the contents are read, so that they can't run past its end.
    OpenTypeReader field{decoder, bit, Row::emptyOpenType};
    bit = field.start();
    target.setDecoded(decoder.wholeValue(held, bit));
    // Stored after the value has been decoded, so a failure in the contents leaves the number
    // unset.
    target.setPdu(pdu);
    return field.finish(bit);
}

Bit readContaining(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    // Puts the trace level back on return, since the callback below may raise it for the contents.
    const Restore level{world.traceLevel};
    vyr::readContaining(decoder.builder, decoder.input, *type.entry, place,
                        [&](const VyrTypeEntry& string, std::uint8_t* encoded) {
                            // The string is read first and moves the captured bit, so the position
                            // returned is the one after the string, whatever is then decoded from
                            // its octets.
                            bit = decoder.read(decoder.typeOf(string), bit, encoded);
                            decoder.bits.stopAt(bit);
                            if (decoder.trace) world.traceLevel = Trace::level(world) + 1;
                        });
    return bit;
}

} // namespace vyr::per

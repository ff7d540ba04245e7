// Open types and CONTAINING: a whole encoding after a length (X.696 30).
#include "coder/check_constraints.hpp"
#include "coder/contents_type.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/open_type_target.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/base/undo.hpp"
#include "core/call/frame.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// Reads values that wrap another encoding and either decodes the inner value or keeps its octets.
// readOpenType picks the inner type at run time, while readContaining takes it from the components
// of its own type. Where the inner value is decoded, both come here through a limit on the input,
// so that the inner decoder works within the stated length. Otherwise the octets are stored as a
// string or as an encoding.
void* readContents(Decoder& decoder, int pdu, const Type& type)
{
    // A type may contain itself with no SEQUENCE or CHOICE in between that would count the depth.
    std::optional<NestedStructure> nested;
    if (type.family == Family::containing || type.family == Family::openType) nested.emplace(decoder.world);
    Frame part{decoder.world, VYR_FRAME_PDU};
    part.enter(nullptr, pdu, *type.entry);
    return decoder.readWhole(type);
}

// For an OCTET STRING, bits counts its octets too.
BitsHead readStringHead(Decoder& decoder, const Type& string)
{
    // A string of fixed size has no length in the encoding, so none may be read for it.
    const auto octets = [&] { return string.isFixed ? string.fixedSize : decoder.length(); };
    const auto both = [](std::uint32_t length) { return BitsHead{length, length}; };
    const BitsHead head = string.unit == Unit::bit ? readBitsHead(decoder, string) : both(octets());
    if (head.bits > string.enforcedBound) raise(decoder.world, Row::sizeExceeded, head.bits);
    return head;
}

void keepString(Decoder& decoder, const Type& string, std::uint8_t* place)
{
    // Checks the upper bound and stores the octets without looking at the encoding inside them.
    const BitsHead head = readStringHead(decoder, string);
    const Octets octets = decoder.contents(head.octets);
    if (decoder.trace) decoder.trace->octets(string, octets);
    placeString(decoder, string, place, head.bits, [&](std::uint8_t* data) { copyShort(data, octets.data(), octets.size()); });
}

void* decodeString(Decoder& decoder, const Type& string, const ContainedParts& parts)
{
    VyrGlobal& world = decoder.world;
    Input& input = decoder.input;
    const BitsHead head = readStringHead(decoder, string);
    const bool isBits = string.unit == Unit::bit;
    // The contained encoding is made of whole octets, so 12 bits cannot hold one.
    if (isBits && head.bits % 8 != 0) raise(world, Row::containerLengthMismatch);
    // readStringHead has checked the upper bound only; this is the lower one.
    if (isTooShort(world, *string.entry, head.bits, decoder.flags)) raise(world, Row::sizeOfString, head.bits);

    const Restore state{world.block->state, world.block->state | VYR_STATE_STORED_ENCODING};
    // The limit must be in place before the contents are read, since input.left() below then
    // counts only what remains of this string.
    const Narrowed contents{input, head.octets, Row::containerLengthMismatch};
    void* const value = readContents(decoder, parts.pdu, containedType(world, decoder.types, parts));
    if (input.left() == 0) return value;

    // Empty contents are encoded as the octet 00.
    if (isBits || head.octets != 1) raise(world, Row::containerLengthMismatch);
    if (input.octet() != 0) raise(world, Row::misencodedValue);
    return value;
}

} // namespace

void readOpenType(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const OpenTypeTarget target{decoder, *type.entry, place};
    // Zero stands for no type to decode, and sends the value to the branch below that keeps the
    // encoding.
    const int deferred = decoder.has(IGNORE_DEFER_DECODING) ? type.entry->index : 0;
    const std::uint32_t length = decoder.length();
    if (const int pdu = type.entry->kind == VYR_KIND_OPEN_TYPE ? target.findContents({}, length == 0) : deferred) {
        const Type& contents = typeOf(world, decoder.types, contentsType(world, pdu));
        // The value is stored inside the limited read, and the number of its type only after that
        // read has returned.
        decoder.readWithin(length, [&] { target.setDecoded(readContents(decoder, pdu, contents)); });
        return target.setPdu(pdu);
    }

    // Contents without octets may come as the octet 00, and are kept so: an open type without a length holds nothing.
    static constexpr std::uint8_t noContents[] = {0};
    // A length of 0 is therefore stored as one octet with a size of 1.
    const Octets encoding = length == 0 ? Octets{noContents} : decoder.contents(length);
    if (decoder.trace) decoder.trace->octets(type, encoding);
    target.setEncoding(decoder.copyOf(encoding), static_cast<std::uint32_t>(encoding.size()));
}

void readContaining(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const ContainedParts parts = ownContainedParts(world, type);
    const Type& string = decoder.types[parts.encoded->type];
    if (decoder.trace) decoder.trace->open(type, Trace::About::fieldCount, type.componentCount);

    const Target target{decoder, type, place};
    // With a decoded component and no VYR_API_KEEP_CONTAINED, only the pointer to the decoded
    // value is stored; otherwise the string goes to the encoded component.
    if (parts.decoded && !(world.apiFlags & VYR_API_KEEP_CONTAINED)) {
        store<void*>(target.at() + parts.decoded->offset, decodeString(decoder, string, parts));
    } else {
        Frame part{world, VYR_FRAME_FIELD};
        part.enter(nullptr, 0, *string.entry);
        // keepString serves a type that could have been decoded; a type with no decoded component
        // uses the ordinary string readers.
        const auto read = parts.decoded ? keepString : string.unit == Unit::bit ? readBitString : readOctetString;
        read(decoder, string, target.at() + parts.encoded->offset);
    }
    if (decoder.trace) decoder.trace->close();
}

} // namespace vyr::oer

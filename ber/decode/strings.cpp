// BIT STRING, OCTET STRING and character strings in one piece, behind a pointer or in place.
#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {
namespace {

// Strings behind a pointer seldom have a bound, and hardly any reaches it.
void holdToBound(Decoder& decoder, const VyrTypeEntry& type, StringContents& contents)
{
    if (contents.length > static_cast<std::uint32_t>(type.bound)) [[unlikely]]
        limitLength(decoder, type, contents, limitInBlock(decoder, type));
}

} // namespace

void readOctetString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readOctets(decoder, header);
    holdToBound(decoder, type, contents);
    placeString(decoder, decoder.plan.of(type), place, contents.octets);
}

void readCharacterString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readCharacters(decoder, type, header);
    holdToBound(decoder, type, contents);
    if (!decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, type, contents.octets);
    placeString(decoder, decoder.plan.of(type), place, contents.octets);
}

void readBitString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readBits(decoder, header);
    holdToBound(decoder, type, contents);
    storeString(decoder, type, place, contents, paddedLength(decoder, type, contents));
}

void readVaryingString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const bool isText = kindInfo(type).family == Family::characterString;
    StringContents contents = isText              ? readCharacters(decoder, type, header)
                              : isBitString(type) ? readBits(decoder, header)
                                                  : readOctets(decoder, header);
    const std::uint64_t limit = limitFor(decoder, type, place);
    limitLength(decoder, type, contents, limit);
    if (isText && !decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, type, contents.octets);
    storeString(decoder, type, place, contents, std::min(paddedLength(decoder, type, contents), limit));
}

// OBJECT IDENTIFIER and RELATIVE-OID as contents octets (X.690 8.19 and 8.20).
void readEncodedOid(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (header.constructed()) raise(decoder.world, Row::oidNotPrimitive);
    if (header.length() == 0 && !decoder.relaxed) report(decoder.world, Row::misencodedValue);
    if (formOf(type) == Form::pointer) return readOctetString(decoder, type, header, place);

    if (static_cast<std::uint32_t>(header.length()) > longestOidInPlace)
        raise(decoder.world, Row::tooManyArcs, header.length());
    StringContents contents = readOctets(decoder, header);
    limitLength(decoder, type, contents, decoder.plan.of(type).capacity);
    storeString(decoder, type, place, contents, contents.length);
}

} // namespace vyr::ber

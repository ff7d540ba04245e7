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

void storeOctets(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place, std::span<const std::uint8_t> octets)
{
    const Target target{decoder, type, place};
    storeUnsigned(decoder.world, target.at(), type.lenWidth, octets.size(), Row::sizeTooLong);
    store<void*>(target.at() + type.dataOffset, decoder.copyOf(octets));
}

// Length and data in place. In a block of its own the value may have more room than it needs.
void storeVarying(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place, const StringContents& contents,
                  std::uint64_t length)
{
    std::uint64_t octets = octetsOf(kindInfo(type).unit, length);
    if (decoder.givesAllRoom(type)) octets = std::max(octets, capacityOctets(type));
    const Target target{decoder, type, place, static_cast<std::size_t>(type.dataOffset + octets)};
    storeUnsigned(decoder.world, target.at(), type.lenWidth, length, Row::sizeTooLong);
    contents.copyTo(target.at() + type.dataOffset);
}

} // namespace

void readOctetString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readOctets(decoder, header);
    holdToBound(decoder, type, contents);
    storeOctets(decoder, type, place, contents.octets);
}

void readCharacterString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readCharacters(decoder, type, header);
    holdToBound(decoder, type, contents);
    if (!decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, type, contents.octets);
    storeOctets(decoder, type, place, contents.octets);
}

void readBitString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readBits(decoder, header);
    holdToBound(decoder, type, contents);
    const std::uint64_t length = paddedLength(decoder, type, contents);
    const Target target{decoder, type, place};
    storeUnsigned(decoder.world, target.at(), type.lenWidth, length, Row::sizeTooLong);
    store<void*>(target.at() + type.dataOffset, copyOf(decoder, contents, octetsOf(Unit::bit, length)));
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
    storeVarying(decoder, type, place, contents, std::min(paddedLength(decoder, type, contents), limit));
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
    limitLength(decoder, type, contents, limitInPlace(type));
    storeVarying(decoder, type, place, contents, contents.length);
}

} // namespace vyr::ber

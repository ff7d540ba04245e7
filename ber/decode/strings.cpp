// BIT STRING, OCTET STRING and character strings of one octet a character, in all forms but linked segments; and the types that
// are held like them.
#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "coder/decode/containing.hpp"

namespace vyr::ber::decoding {
namespace {

void checkText(Decoder& decoder, const Type& type, Octets text)
{
    if (type.hasCheckedCharacters && !decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, *type.entry, text);
}

void readOctetString(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    placeString(decoder, type, place, limitedForPlace(decoder, type, readOctets(decoder, header), place).octets);
}

void readCheckedCharacters(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Octets octets = limitedForPlace(decoder, type, readCharacters(decoder, type, header), place).octets;
    checkText(decoder, type, octets);
    placeString(decoder, type, place, octets);
}

// The copy is checked, not the input: the check of a time needs the NUL.
void readNulTerminated(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Octets octets = limitedForPlace(decoder, type, readCharacters(decoder, type, header), place).octets;
    placeString(decoder, type, place, octets.size(), [&decoder, &type, octets](std::uint8_t* text) {
        copyShort(text, octets.data(), octets.size());
        checkNuls(decoder, type, {text, octets.size()});
        checkText(decoder, type, {text, octets.size()});
    });
    if (octets.empty()) checkText(decoder, type, {});
}

void readBitString(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const StringContents bits = limitedForPlace(decoder, type, readBits(decoder, header), place);
    placeString(decoder, type, place, bits.length, [bits](std::uint8_t* data) { bits.copyTo(data); });
}

void readNamedBits(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const StringContents bits = limitedForPlace(decoder, type, readBits(decoder, header), place);
    std::uint64_t length = paddedLength(decoder, type, bits);
    if (type.form == Form::varying) length = std::min(length, limitFor(decoder, type, place));
    placeString(decoder, type, place, length, [&](std::uint8_t* data) {
        if (length != bits.length) std::memset(data, 0, static_cast<std::size_t>(octetsOf(Unit::bit, length)));
        bits.copyTo(data);
    });
}

void readUnboundedFixed(Decoder& decoder, const Type&, Header, std::uint8_t*) { raise(decoder.world, Row::impossible, 0); }

Reader* copyingReader(const Type& type)
{
    if (type.unit == Unit::bit) return type.hasNamedBits && type.form != Form::fixed ? readNamedBits : readBitString;
    if (type.form == Form::text) return readNulTerminated;
    return type.hasCheckedCharacters ? readCheckedCharacters : readOctetString;
}

void readObjectOrCopy(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    (decoder.makesObject(type) ? readObject : copyingReader(type))(decoder, type, header, place);
}

} // namespace

Reader* stringReader(const Type& type)
{
    if (type.links != Links::none) return readSegmentedString;
    if (type.unit == Unit::character2 || type.unit == Unit::character4) return readWideString;
    if (type.form == Form::fixed && !(type.entry->flags & VYR_TYPE_SIZE_BOUNDED)) return readUnboundedFixed;
    return type.form == Form::pointer && type.mayBeObject ? readObjectOrCopy : copyingReader(type);
}

// OBJECT IDENTIFIER and RELATIVE-OID that are held as their contents octets (X.690 8.19 and 8.20).
void readEncodedOid(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    if (header.constructed()) raise(decoder.world, Row::oidNotPrimitive);
    if (header.length() == 0 && !decoder.isRelaxed()) report(decoder.world, Row::misencodedValue);
    if (type.form == Form::pointer)
        return (decoder.makesObject(type) ? readObject : readOctetString)(decoder, type, header, place);

    if (header.length() > longestOidInPlace) raise(decoder.world, Row::tooManyArcs, header.length());
    StringContents contents = readOctets(decoder, header);
    if (contents.length > type.capacity) contents = limited(decoder, type, contents, type.capacity);
    placeString(decoder, type, place, contents.octets);
}

// An OCTET STRING or BIT STRING with a contents constraint, whose contents are decoded too.
void readContaining(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    vyr::readContaining(decoder, decoder.input, *type.entry, place, [&](const VyrTypeEntry& entry, std::uint8_t* encoded) {
        const Type& string = decoder.typeOf(entry);
        string.readContents(decoder, string, header, encoded);
    });
}

} // namespace vyr::ber::decoding

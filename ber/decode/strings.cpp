// BIT STRING, OCTET STRING and character strings of one octet a character, in all forms but linked segments; and the types that
// are held like them.
#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "coder/decode/containing.hpp"

namespace vyr::ber::decode {
namespace {

void checkText(Decoder& decoder, const Type& type, Octets text)
{
    if (type.hasCheckedCharacters && !decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, *type.entry, text);
}

[[gnu::noinline]] void readOctetString(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    placeString(decoder, type, place, limitedForPlace(decoder, type, readOctets(decoder, header), place).octets);
}

[[gnu::noinline]] void readCheckedCharacters(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Octets octets = limitedForPlace(decoder, type, readCharacters(decoder, type, header), place).octets;
    checkText(decoder, type, octets);
    placeString(decoder, type, place, octets);
}

// The copy is checked, not the input: the check of a time needs the NUL.
[[gnu::noinline]] void readNulTerminated(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Octets octets = limitedForPlace(decoder, type, readCharacters(decoder, type, header), place).octets;
    placeString(decoder, type, place, octets.size(), [&decoder, &type, octets](std::uint8_t* text) {
        copyShort(text, octets.data(), octets.size());
        checkNuls(decoder, type, {text, octets.size()});
        checkText(decoder, type, {text, octets.size()});
    });
    if (octets.empty()) checkText(decoder, type, {});
}

[[gnu::noinline]] void readBitString(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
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

// ---- Fast paths. They read nothing unless they succeed, and leave all else to the routines above ----

// A primitive encoding that lies in the window, breaks no bound and fits its length field.
bool mayCopyAtOnce(const Decoder& decoder, const Type& type, Header header, const std::uint8_t* place, std::uint64_t units)
{
    return header.primitiveLength() <= decoder.input.ahead() && units < type.plainLengths && place && decoder.linksDirectly();
}

bool hasNoNul(Octets text) { return !hasNul(text.data(), text.size()); }
bool isUtf8WithoutNul(Octets text) { return isUtf8Text(text) && hasNoNul(text); }

template <Storage storage, bool (*accepts)(Octets), Reader* readAnyString>
void readPlainOctets(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const auto length = static_cast<std::size_t>(header.primitiveLength());
    const std::uint8_t* const at = decoder.input.window().data();
    if (!mayCopyAtOnce(decoder, type, header, place, length) || !accepts({at, length})) [[unlikely]]
        return readAnyString(decoder, type, header, place);
    decoder.input.continueAt(at + length);
    copyShort(reservePlainString<storage>(decoder, type, place, length, length), at, length);
}

template <Storage storage>
void readPlainBits(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const std::uint64_t length = header.primitiveLength();
    const std::uint8_t* const at = decoder.input.window().data();
    if (length < 2 || length > decoder.input.ahead() || *at > 7 ||
        !mayCopyAtOnce(decoder, type, header, place, 8 * (length - 1) - *at)) [[unlikely]]
        return readBitString(decoder, type, header, place);
    const auto size = static_cast<std::size_t>(length - 1);
    const StringContents bits{{at + 1, size}, 8 * size - *at, *at};
    decoder.input.continueAt(at + length);
    bits.copyTo(reservePlainString<storage>(decoder, type, place, static_cast<std::size_t>(bits.length), size));
}

template <bool (*accepts)(Octets)>
Reader* timeReader(const Type& type)
{
    return withStorage(type, [&](auto constant) -> Reader* {
        constexpr Storage storage = decltype(constant)::value;
        return type.form == Form::text ? readPlainOctets<storage, accepts, readNulTerminated>
                                       : readPlainOctets<storage, accepts, readCheckedCharacters>;
    });
}

Reader* copyingReader(const Type& type)
{
    if (type.hasNamedBits && type.form != Form::fixed) return readNamedBits;
    if (type.hasCheckedCharacters && holdsClockTime(*type.entry))
        return timeType(type.entry->subKind) == TimeType::utc ? timeReader<isPlainTime<TimeType::utc>>(type)
                                                              : timeReader<isPlainTime<TimeType::generalized>>(type);
    const bool isUtf8 = type.hasCheckedCharacters && isUtf8String(*type.entry);
    if (type.hasCheckedCharacters && !isUtf8) return type.form == Form::text ? readNulTerminated : readCheckedCharacters;
    return withStorage(type, [&](auto constant) -> Reader* {
        constexpr Storage storage = decltype(constant)::value;
        if (type.unit == Unit::bit) return readPlainBits<storage>;
        if (type.form == Form::text)
            return isUtf8 ? readPlainOctets<storage, isUtf8WithoutNul, readNulTerminated>
                          : readPlainOctets<storage, hasNoNul, readNulTerminated>;
        return isUtf8 ? readPlainOctets<storage, isUtf8Text, readCheckedCharacters>
                      : readPlainOctets<storage, anyOctets, readOctetString>;
    });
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
        if (header.constructed()) decoder.joined.discard(); // contents nest, and each level would hold its segments twice
    });
}

} // namespace vyr::ber::decode

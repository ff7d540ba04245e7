// BIT STRING, OCTET STRING and character strings in one piece, behind a pointer or in place.
#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/integers.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"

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

[[gnu::noinline]] void readUnusualOctets(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readOctets(decoder, header);
    holdToBound(decoder, type, contents);
    storeOctets(decoder, type, place, contents.octets);
}

[[gnu::noinline]] void readUnusualCharacters(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readCharacters(decoder, type, header);
    holdToBound(decoder, type, contents);
    if (!decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, type, contents.octets);
    storeOctets(decoder, type, place, contents.octets);
}

[[gnu::noinline]] void readUnusualBits(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) return readObject(decoder, type, header, place);
    StringContents contents = readBits(decoder, header);
    holdToBound(decoder, type, contents);
    const std::uint64_t length = paddedLength(decoder, type, contents);
    const Target target{decoder, type, place};
    storeUnsigned(decoder.world, target.at(), type.lenWidth, length, Row::sizeTooLong);
    store<void*>(target.at() + type.dataOffset, copyOf(decoder, contents, octetsOf(Unit::bit, length)));
}

// ---- The usual string: in one piece, all of it in the window, to be stored in its place ----

bool isUsual(const Decoder& decoder, const VyrTypeEntry& type, Header header, const std::uint8_t* place)
{
    constexpr unsigned special = VYR_TYPE_POINTER | VYR_TYPE_OBJECT_HANDLE;
    return !header.constructed() && static_cast<std::uint32_t>(header.length()) <= decoder.input.ahead() && place &&
           !(type.flags & special) && type.lenWidth == 4;
}

void storeUsual(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place, std::uint32_t length,
                std::span<const std::uint8_t> octets)
{
    store<std::uint32_t>(place, length);
    store<void*>(place + type.dataOffset, decoder.copyOf(octets));
}

} // namespace

void readOctetString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const auto length = static_cast<std::uint32_t>(header.length());
    const bool fits = length <= static_cast<std::uint32_t>(type.bound);
    if (!isUsual(decoder, type, header, place) || !fits) return readUnusualOctets(decoder, type, header, place);
    storeUsual(decoder, type, place, length, decoder.input.contents(length));
}

void readCharacterString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const auto length = static_cast<std::uint32_t>(header.length());
    const bool fits = length <= static_cast<std::uint32_t>(type.bound);
    if (!isUsual(decoder, type, header, place) || !fits) return readUnusualCharacters(decoder, type, header, place);
    const std::span<const std::uint8_t> text = decoder.input.window().first(length);
    const bool isPlain = type.subKind == utf8StringTag ? isAscii(text) : !hasCheckedCharacters(type);
    if (!isPlain) return readUnusualCharacters(decoder, type, header, place);
    storeUsual(decoder, type, place, length, decoder.input.contents(length));
}

void readBitString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const auto size = static_cast<std::uint32_t>(header.length());
    if (!isUsual(decoder, type, header, place) || size < 2 || type.index != 0)
        return readUnusualBits(decoder, type, header, place);
    const std::uint8_t* const octets = decoder.input.window().data();
    const std::uint32_t unusedBits = octets[0];
    const std::uint64_t length = 8 * std::uint64_t{size - 1} - unusedBits;
    const bool isPlain = unusedBits <= 7 && (octets[size - 1] & (0xFF >> (8 - unusedBits))) == 0;
    if (!isPlain || length > static_cast<std::uint32_t>(type.bound)) return readUnusualBits(decoder, type, header, place);
    storeUsual(decoder, type, place, static_cast<std::uint32_t>(length), decoder.input.contents(size).subspan(1));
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
    constexpr std::int32_t longestInPlace = 225;
    if (header.constructed()) raise(decoder.world, Row::oidNotPrimitive);
    if (header.length() == 0 && !decoder.relaxed) report(decoder.world, Row::misencodedValue);
    if (formOf(type) == Form::pointer) return readOctetString(decoder, type, header, place);

    if (header.length() > longestInPlace) raise(decoder.world, Row::tooManyArcs, header.length());
    StringContents contents = readOctets(decoder, header);
    limitLength(decoder, type, contents, limitInPlace(type));
    storeVarying(decoder, type, place, contents, contents.length);
}

} // namespace vyr::ber

// BMPString and UniversalString, in the machine's order, and UTF8Strings that are held like them. Their octets are no use as
// they come, so they don't become objects of the memory manager.
#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/primitives/integers.hpp"
#include "core/primitives/utf8.hpp"

namespace vyr::ber::decode {
namespace {

std::uint64_t countCharacters(Decoder& decoder, Octets octets, int width, bool isUtf8)
{
    if (isUtf8) {
        if (const auto count = countUtf8(octets)) return *count;
        raise(decoder.world, Row::badUtf8);
    }
    if (octets.size() % width != 0) raise(decoder.world, Row::lengthNotMultipleOfWidth, octets.size());
    return octets.size() / width;
}

void storeCharacters(Decoder& decoder, Octets octets, int width, bool isUtf8, std::uint8_t* place)
{
    for (; !octets.empty(); place += width) {
        if (isUtf8) {
            storeCharacter(decoder.world, place, width, *takeUtf8(octets));
        } else {
            storeInteger(place, width, bigEndian(octets.first(width)));
            octets = octets.subspan(width);
        }
    }
}

} // namespace

void readWideString(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const int width = type.unit == Unit::character2 ? 2 : 4;
    const bool isUtf8 = isUtf8String(*type.entry);
    const Octets octets = readOctets(decoder, header).octets;
    const std::uint64_t count = countCharacters(decoder, octets, width, isUtf8);
    if (count > limitInBlock(decoder, type)) raise(decoder.world, Row::sizeOfString, count);
    placeString(decoder, type, place, count,
                [&](std::uint8_t* data) { storeCharacters(decoder, octets, width, isUtf8, data); });
}

} // namespace vyr::ber::decode

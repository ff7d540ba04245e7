// Strings that always take the same place: bits in an integer, bits in an array, characters up to spaces.
#include <algorithm>
#include <array>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {
namespace {

// The first bit is the top one of the integer.
void storeInInteger(Decoder& decoder, const VyrTypeEntry& type, const StringContents& bits, std::uint8_t* place)
{
    std::array<std::uint8_t, 4> octets{};
    if (type.size != 1 && type.size != 2 && type.size != 4) raise(decoder.world, Row::unknownSize, type.size);
    bits.copyTo(octets.data());
    storeInteger(place, static_cast<int>(type.size), bigEndian(std::span{octets}.first(type.size)));
}

} // namespace

void readFixedString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (!(type.flags & VYR_TYPE_SIZE_BOUNDED)) raise(decoder.world, Row::impossible, 0);
    const bool isText = type.kind == VYR_KIND_CHAR_STRING_PAD;
    StringContents contents = isText ? readCharacters(decoder, type, header) : readBits(decoder, header);
    const std::uint64_t limit = limitInPlace(type);
    limitLength(decoder, type, contents, limit);
    if (isText && !decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, type, contents.octets);

    const Target target{decoder, type, place};
    if (type.kind == VYR_KIND_BIT_STRING_INT) return storeInInteger(decoder, type, contents, target.at());
    contents.copyTo(target.at());
    if (isText) std::fill_n(target.at() + contents.length, limit - contents.length, std::uint8_t{' '});
}

} // namespace vyr::ber

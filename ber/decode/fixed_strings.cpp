// Strings that always take the same place: bits in an integer, bits in an array, characters up to spaces.
#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"

namespace vyr::ber {

void readFixedString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (!(type.flags & VYR_TYPE_SIZE_BOUNDED)) raise(decoder.world, Row::impossible, 0);
    const bool isText = type.kind == VYR_KIND_CHAR_STRING_PAD;
    StringContents contents = isText ? readCharacters(decoder, type, header) : readBits(decoder, header);
    limitLength(decoder, type, contents, decoder.plan.of(type).capacity);
    if (isText && !decoder.has(NOCONSTRAIN)) checkCharacters(decoder.world, type, contents.octets);
    storeString(decoder, type, place, contents, contents.length);
}

} // namespace vyr::ber

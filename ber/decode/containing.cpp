// Contents constraints: an OCTET STRING or BIT STRING whose contents are decoded too.
#include "coder/decode/containing.hpp"

#include "ber/decode/readers.hpp"

namespace vyr::ber {

void readContaining(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    vyr::readContaining(decoder, decoder.input, type, place, [&](const VyrTypeEntry& string, std::uint8_t* encoded) {
        readerOf(string)(decoder, string, header, encoded);
    });
}

} // namespace vyr::ber

// The additions of a newer version that a SET or SEQUENCE holds, kept as they came. The encoder writes them back.
//
// Their component is a SEQUENCE of a BIT STRING, a bit for each, all set, and a list of encodings in the order of the input.
#pragma once

#include <cstdint>

#include "ber/decode/decoder.hpp"

namespace vyr::ber {

class UnknownAdditions
{
public:
    // type, place: of the component that holds them.
    UnknownAdditions(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place);

    void add(Header header); // which was read last
    void finish();

private:
    Decoder& decoder_;
    const VyrTypeEntry& type_;
    std::uint8_t* place_;
    const VyrFieldEntry* const fields_;
    const VyrTypeEntry& listType_;
    const VyrTypeEntry& entryType_;
    Scratch entries_;
};

} // namespace vyr::ber

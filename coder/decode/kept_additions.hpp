// Stores the unknown extension additions of a SET or SEQUENCE, still encoded. Encoders write them back.
//
//     KeptAdditions kept{builder, holderType, place};
//     kept.add(builder.copyOf(octets), octets.size());      for each addition that is present
//     kept.finish(bitmap, bitCount);
//
// Their holder is a SEQUENCE of a BIT STRING, with a bit for each unknown addition, and a list of the encodings.
#pragma once

#include <cstdint>

#include "coder/decode/value_builder.hpp"
#include "coder/scratch.hpp"

namespace vyr {

class KeptAdditions
{
public:
    // type, place: of the component that holds them.
    KeptAdditions(ValueBuilder& builder, const VyrTypeEntry& type, std::uint8_t* place);
    ~KeptAdditions();

    // encoding: a block of the value, or nullptr when it has no octets.
    void add(void* encoding, std::uint32_t length);

    // bitmap: which additions are present, the first in the top bit. Without one, there is a set bit for each encoding.
    void finish(Octets bitmap, std::uint64_t bitCount);
    void finish();

    const VyrTypeEntry& entryType() const { return entryType_; }

private:
    template <class Fill>
    void storeAll(std::uint64_t bitCount, Fill fill);

    ValueBuilder& builder_;
    const VyrTypeEntry& type_;
    std::uint8_t* place_;
    const VyrFieldEntry* const fields_;
    const VyrTypeEntry& listType_;
    const VyrTypeEntry& entryType_;
    Scratch entries_;
};

} // namespace vyr

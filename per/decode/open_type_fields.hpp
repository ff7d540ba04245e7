// A complete encoding inside another one, after its length in octets (X.691 11.2): additions, and the values of open types.
//
//     OpenTypeReader field{decoder, bit, Row::emptyOpenType};
//     return field.finish(decoder.read(type, field.start(), place));
#pragma once

#include <cstdint>
#include <optional>

#include "per/decode/decoder.hpp"

namespace vyr::per {

// Limits the input to the field while it is read. Fragments are joined first.
class OpenTypeReader
{
public:
    // ifEmpty: the row for the length 0, or noMessage.
    OpenTypeReader(Decoder& decoder, Bit bit, Row ifEmpty);

    // For additions, of which only strict decoding refuses an empty one.
    OpenTypeReader(Decoder& decoder, Bit bit)
        : OpenTypeReader{decoder, bit, decoder.isStrict() ? Row::misencodedValue : Row::noMessage}
    {
    }

    Bit start() const { return start_; }

    // bit: after the value. Returns the position after the field.
    Bit finish(Bit bit);

private:
    struct Joined
    {
        explicit Joined(VyrGlobal& world) : octets{world} {}

        Scratch octets;
        BitReader::View outer;
        Bit behind = 0;
    };

    [[gnu::noinline]] void beginSlowPath(Bit bit, Row ifEmpty);

    Decoder& decoder_;
    Bit start_ = 0;
    Bit end_ = 0;
    Bit outerLimit_ = 0;
    std::optional<Joined> joined_;
};

// For the end of a value that fills an open type from start to end. Raises Row::misencodedValue if whole octets follow it.
void requireFilled(Decoder& decoder, Bit start, Bit bit, Bit end);

// An open type field's octets, copied into a block of the value; no block when there are none. type: for traces.
struct KeptOctets
{
    void* block;
    std::uint32_t length;
};
KeptOctets keepOpenType(Decoder& decoder, const Type& type, Bit& bit, Row ifEmpty);

Bit skipOpenType(Decoder& decoder, Bit bit);

} // namespace vyr::per

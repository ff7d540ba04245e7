// Octets and bits as XML text.
//
//     writeHex(out, octets);                         0102030405
//     writeGroupedHex(out, octets, endTag);          01020304 05
//     writeGroupedBits(out, bits, 12, endTag);       10101111 0000
//
// The forms that take endTag are for people: what does not fit the line moves to lines of its own. In a compact encoding they
// write the same as the others.
#pragma once

#include <cstddef>
#include <cstdint>

#include "xml/text/writer.hpp"

namespace vyr {

void writeHex(XmlWriter& out, Octets octets);
void writeGroupedHex(XmlWriter& out, Octets octets, std::size_t endTag);

// The first bit is the top bit of the first octet.
void writeBits(XmlWriter& out, const std::uint8_t* bits, std::uint64_t count);
void writeGroupedBits(XmlWriter& out, const std::uint8_t* bits, std::uint64_t count, std::size_t endTag);

// RFC 4648, with padding.
void writeBase64(XmlWriter& out, Octets octets);
void writeBase64Lines(XmlWriter& out, Octets octets, std::size_t endTag);

// BASE64 of octets that come a few at a time.
class Base64Stream
{
public:
    explicit Base64Stream(XmlWriter& out) : out_{out} {}

    void putFew(Octets octets)
    {
        for (const std::uint8_t octet : octets) {
            waiting_[count_++] = octet;
            if (count_ == sizeof waiting_) finish();
        }
    }
    void finish()
    {
        writeBase64(out_, {waiting_, count_});
        count_ = 0;
    }

private:
    XmlWriter& out_;
    std::uint8_t waiting_[48]; // a multiple of three, so that only the end gets padding
    std::size_t count_ = 0;
};

} // namespace vyr

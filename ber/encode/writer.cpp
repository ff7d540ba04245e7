#include "ber/encode/writer.hpp"

#include <array>

#include "core/base/errors.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {
namespace {

// Identifier and length octets, one after the other.
class Header
{
public:
    Octets octets() const { return Octets{octets_}.first(size_); }

    // X.690 8.1.2.4: numbers from 31 on stand in octets of their own, seven bits each.
    void addIdentifier(std::uint16_t tag, bool isConstructed)
    {
        const unsigned number = tag & tagNumber;
        const unsigned first = (tag >> 8 & 0xC0) | (isConstructed ? 0x20 : 0);
        if (number < 31) return add(first | number);
        add(first | 0x1F);
        if (number >= 128) add(0x80 | number >> 7);
        add(number & 0x7F);
    }

    // X.690 8.1.3.5: the long form has the number of the length octets in front.
    void addLength(std::uint32_t length)
    {
        if (length < 128) return add(length);
        const int count = unsignedLength(length);
        add(0x80 | static_cast<unsigned>(count));
        putBigEndian(&octets_[size_], length, count);
        size_ += static_cast<std::size_t>(count);
    }

    void add(unsigned octet) { octets_[size_++] = static_cast<std::uint8_t>(octet); }

private:
    std::array<std::uint8_t, 8> octets_{};
    std::size_t size_ = 0;
};

} // namespace

template <Order order>
void Writer<order>::putLongHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length)
{
    if (length > UINT32_MAX) raise(this->world_, Row::lengthTooLong, length);
    Header header;
    header.addIdentifier(tag, isConstructed);
    header.addLength(static_cast<std::uint32_t>(length));
    put(header.octets());
}

template <Order order>
void Writer<order>::putIdentifier(std::uint16_t tag, bool isConstructed)
{
    Header header;
    header.addIdentifier(tag, isConstructed);
    put(header.octets());
}

template <Order order>
void Writer<order>::putLongOpenHeader(std::uint16_t tag)
{
    Header header;
    header.addIdentifier(tag, true);
    header.add(0x80);
    put(header.octets());
}

template class Writer<Order::forward>;
template class Writer<Order::backward>;

} // namespace vyr::ber

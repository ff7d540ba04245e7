#include "ber/decode/input.hpp"

#include "ber/decode/counting.hpp"
#include "core/base/errors.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {

// ---- Identifiers and lengths that are not read in place ----

std::uint8_t Input::headerOctet()
{
    if (longHeaderSize_ == longestHeader) raise(world_, Row::tagLeadingOctets, longestHeader);
    return longHeader_[longHeaderSize_++] = octet();
}

Header Input::longHeader()
{
    longHeaderSize_ = 0;
    const std::uint8_t identifier = headerOctet();
    const std::uint16_t tag =
        (identifier & 0x1F) == 0x1F ? longTag(identifier) : static_cast<std::uint16_t>(identifiers[identifier]);
    const std::int32_t length = longLength(headerOctet());
    longHeaderEnd_ = position();

    const bool constructed = (identifier & 0x20) != 0;
    if (identifier == 0) report(world_, length == 0 ? Row::tagExpectedFoundEoc : Row::nonStandardEoc);
    if (!constructed && length < 0) raise(world_, Row::primitiveIndefinite);
    return {tag, constructed, length};
}

// X.690 8.1.2.4: base 128, the top bit set in all octets but the last.
std::uint16_t Input::longTag(std::uint8_t identifier)
{
    constexpr std::uint32_t highest = 0x3FFF;
    std::uint8_t next = headerOctet();
    bool isNeedlesslyLong = next == 0x80;
    while (next == 0x80) next = headerOctet();

    std::uint32_t number = next & 0x7F;
    for (; next & 0x80;) {
        next = headerOctet();
        if (number <= highest) number = number << 7 | (next & 0x7F);
    }
    if (number > highest) {
        report(world_, Row::tagTooLong, number);
        number = highest;
    }
    isNeedlesslyLong = isNeedlesslyLong || number < 31;
    if (isNeedlesslyLong && !(world_.internalFlags & VYR_IF_RELAXED)) report(world_, Row::tagNeedlesslyLong);
    return static_cast<std::uint16_t>((identifier & 0xC0) << 8 | number);
}

// X.690 8.1.3: below 0x80 the length itself; 0x80 alone, indefinite; else 0x80 | n and n octets, with as many zeros in front as
// the sender likes.
std::int32_t Input::longLength(std::uint8_t first)
{
    if (first < 0x80) return first;
    if (first == 0x80) return -1;
    std::uint32_t length = 0;
    for (int count = first & 0x7F; count > 0; --count) {
        if (length > 0xFFFFFF) raise(world_, Row::lengthTooLong, length);
        length = length << 8 | headerOctet();
    }
    if (length > INT32_MAX) raise(world_, Row::lengthTooLong, length);
    return static_cast<std::int32_t>(length);
}

// ---- Ends ----

std::optional<std::uint32_t> Input::countElements() const
{
    if (beyond_ != 0) return std::nullopt;
    return ber::countElements(window(), [](std::uint8_t identifier) { return (identifier & 0x1F) != 0x1F; });
}

bool Input::endOfContents()
{
    if (at_ == end_) {
        if (beyond_ == 0) raise(world_, Row::eocExpected);
        refill();
    }
    if (*at_ != 0) return false;
    ++at_;
    if (left() == 0) raise(world_, Row::inconsistentLengths);
    if (octet() == 0) return true;
    report(world_, Row::nonStandardEoc);
    raise(world_, Row::eocExpected);
}

// ---- The contents of constructed encodings ----

bool Contents::more()
{
    if (!isIndefinite()) return input_.left() != 0;
    if (!ended_) ended_ = input_.endOfContents();
    return !ended_;
}

void Contents::raiseUnread() { raise(input_.world_, isIndefinite() ? Row::eocExpected : Row::inconsistentLengths); }

} // namespace vyr::ber

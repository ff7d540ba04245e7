// The building blocks of PER: whole numbers, lengths, fragments and open types (X.691 11.2 and 11.5 to 11.9).
#pragma once

#include <algorithm>
#include <cstdint>

#include "per/encode/encoder.hpp"

namespace vyr::per {

// offset: the number less its lower bound. span: the upper bound less the lower one.
Bit writeConstrained(Encoder& encoder, Bit bit, std::uint64_t offset, std::uint64_t span);
Bit writeSemiConstrained(Encoder& encoder, Bit bit, std::uint64_t offset);
Bit writeUnconstrained(Encoder& encoder, Bit bit, std::uint64_t number, bool isSigned);
Bit writeNormallySmall(Encoder& encoder, Bit bit, std::uint64_t number);

// A length without bounds. From 16K on it announces one fragment, of unitsAfter(length).
Bit writeLength(Encoder& encoder, Bit bit, std::uint64_t length);
constexpr std::uint64_t unitsAfter(std::uint64_t length)
{
    return length < fragmentUnit ? length : std::min(length / fragmentUnit * fragmentUnit, largestFragment);
}

// Checks the length of a string or list and writes its extension bit. Updates rule to the bounds that apply to this value.
Bit beginSize(Encoder& encoder, const Type& type, Bit bit, SizeRule& rule, std::uint64_t length);

// Writes the length, or the length of each fragment, and calls writeUnits(bit, fragment) after each.
template <class WriteUnits>
Bit writeFragments(Encoder& encoder, Bit bit, const SizeRule& rule, std::uint64_t length, WriteUnits&& writeUnits)
{
    const bool isConstrained = rule.isConstrained();
    Fragment fragment{0, 0, false, isConstrained || length < fragmentUnit ? -1 : 1};
    for (; !fragment.isLast; fragment.first += fragment.count, ++fragment.number) {
        const std::uint64_t left = length - fragment.first;
        fragment.isLast = isConstrained || left < fragmentUnit;
        fragment.count = fragment.isLast ? left : unitsAfter(left);
        bit = isConstrained ? writeConstrained(encoder, bit, length - rule.lower, rule.upper - rule.lower)
                            : writeLength(encoder, bit, left);
        bit = writeUnits(bit, fragment);
    }
    return bit;
}

// Octets after a length without bounds.
Bit writeOctets(Encoder& encoder, Bit bit, Octets octets);

// A complete encoding inside another one, after its length in octets. It is written in its place, and the length filled in.
//
//     const OpenTypeWriter field{encoder, bit};
//     return field.finish(encoder.write(type, field.start(), place));
class OpenTypeWriter
{
public:
    OpenTypeWriter(Encoder& encoder, Bit bit)
        : encoder_{encoder}, length_{encoder.align(bit)}, outer_{encoder.out.hold(length_)}
    {
        encoder.out.put(length_, 0, 8);
    }

    Bit start() const { return length_ + 8; }

    // isNull: the value is a NULL that is not a component. It always gets its octet, whatever the compatibility flags.
    Bit finish(Bit end, bool isNull = false) const;

private:
    [[gnu::cold]] Bit fragment(std::uint64_t length) const;

    Encoder& encoder_;
    const Bit length_;
    const Bit outer_;
};

} // namespace vyr::per

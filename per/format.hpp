// The rules of X.691 that say how wide a field is and where it is aligned. Encoder and decoder both use these.
#pragma once

#include <bit>
#include <cstdint>

namespace vyr::per {

// A position in an encoding: the number of bits before it.
using Bit = std::uint64_t;

// The widest field that one load or store of eight octets covers, wherever it begins.
inline constexpr unsigned wordBits = 56;

inline constexpr std::uint64_t fragmentUnit = 16 * 1024;
inline constexpr std::uint64_t largestFragment = 4 * fragmentUnit;

// The most presence bits of a root, of the additions, or of one group of them.
inline constexpr std::uint32_t maxPresenceBits = 800;

// mask: 7 to reach an octet boundary, 0 to stay.
constexpr Bit roundUp(Bit bit, unsigned mask) { return (bit + mask) & ~Bit{mask}; }

inline constexpr std::uint64_t shortestBoundedTime = 11;
inline constexpr std::uint64_t longestBoundedTime = 22;

// X.691 11.5.7: the field of a constrained whole number.
struct NumberField
{
    // span: the upper bound less the lower one.
    constexpr NumberField(std::uint64_t span, bool isAlignedVariant)
        : bits{static_cast<unsigned>(std::bit_width(span))},
          isAligned{isAlignedVariant && span >= 255},
          hasLength{isAlignedVariant && span > 65535}
    {
        if (isAligned) bits = (bits + 7) / 8 * 8;
    }

    unsigned bits; // at most, when there is a length
    bool isAligned;
    bool hasLength; // the number of octets, from 1 to bits / 8, comes first
};

// The lengths that a string or list may have, as far as PER sees its constraints (X.691 11.9.4).
struct SizeRule
{
    constexpr bool contains(std::uint64_t length) const { return lower <= length && length <= upper; }
    constexpr bool isConstrained() const { return lower <= upper && upper < largestFragment; }
    constexpr bool isFixed() const { return isConstrained() && lower == upper; }

    std::uint64_t lower = 0;
    std::uint64_t upper = UINT64_MAX;
    bool hasExtensionBit = false;
    bool isOutsideRoot = false; // of one value: its extension bit is 1, so no bounds apply
};
inline constexpr SizeRule anySize{};
inline constexpr SizeRule outsideRoot{.hasExtensionBit = true, .isOutsideRoot = true};

// Whether the aligned variant begins the contents of a string on an octet boundary (X.691 16.9, 17.6, 30.5.6 and 30.5.7).
constexpr bool alignsContents(const SizeRule& rule, unsigned unitBits, bool isCharacters)
{
    if (!rule.isConstrained()) return true;
    if (rule.isFixed()) return rule.upper * unitBits > 16;
    return !isCharacters || rule.upper * unitBits >= 16;
}

// The units of a string or list that follow one length determinant. Below 16K units that is the whole value.
struct Fragment
{
    std::uint64_t first;
    std::uint64_t count;
    bool isLast;
    std::int32_t number; // for traces, from 1; -1: the value is in one piece
};

// The encoding that the fast paths handle, which most values of a type have: a number, an index or a length in one bit field.
// The extension bit and the padding count as leading zeros of that field, so one comparison tells whether a value or an
// encoding is of this form.
struct FastForm
{
    Bit endFrom(Bit bit) const { return roundUp(bit + bits, alignment); }
    bool covers(std::uint64_t number) const { return number - least <= span; }

    std::uint64_t least = 0;
    std::uint64_t span = 0;
    std::uint64_t bias = 0; // the field holds the number less this
    std::uint8_t bits = 0;
    std::uint8_t alignment = 0;         // mask for the end of the field
    std::uint8_t contentsAlignment = 0; // mask for the start of a string's contents
    bool isOctetCount = false; // the field holds the number of octets less 1, and the offset from least follows in these
    bool exists = false;
};

} // namespace vyr::per

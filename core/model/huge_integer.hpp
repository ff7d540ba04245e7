// Integers of any length, held as octets: values of VYR_KIND_HUGE_INTEGER and the bounds of their types.
//
//     const HugeInteger number{{octets, length}, isSigned(type)};
//     const HugeBounds bounds = hugeBounds(table, type);
//     if (bounds.upper && number > *bounds.upper) raise(world, Row::rangeText, hexText(world, number));
//
// Numbers compare by value, whatever their form: redundant leading octets don't matter, and one may be signed and the other
// unsigned.
#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <optional>
#include <span>

#include "core/base/access.hpp"
#include "core/base/octets.hpp"
#include "vyr/control_table.h"

namespace vyr {

// More octets than this are refused in encodings.
inline constexpr std::size_t longestHugeInteger = 4096;

struct HugeInteger
{
    Octets octets;        // most significant first; none: 0
    bool isSigned = true; // two's complement

    bool isNegative() const { return isSigned && !octets.empty() && octets[0] >= 0x80; }

    // Without redundant leading octets. One octet always stays.
    HugeInteger minimal() const
    {
        const std::uint8_t filler = isNegative() ? 0xFF : 0;
        std::size_t extra = 0;
        while (extra + 1 < octets.size() && octets[extra] == filler &&
               (!isSigned || (octets[extra + 1] & 0x80) == (filler & 0x80)))
            ++extra;
        return {octets.subspan(extra), isSigned};
    }

    friend std::strong_ordering operator<=>(const HugeInteger& a, const HugeInteger& b);
    friend bool operator==(const HugeInteger& a, const HugeInteger& b) { return (a <=> b) == 0; }
};

// Octets that the functions below need to work in.
inline std::size_t roomFor(const HugeInteger& a, const HugeInteger& b)
{
    return std::max(a.octets.size(), b.octets.size()) + 2;
}

// a + b in minimal form, at the end of room. It is unsigned when both are.
HugeInteger add(const HugeInteger& a, const HugeInteger& b, std::span<std::uint8_t> room);

// number - lower, which must not be negative: an unsigned number in minimal form, at the end of room.
HugeInteger distance(const HugeInteger& number, const HugeInteger& lower, std::span<std::uint8_t> room);

// ---- In control tables ----

inline bool isSigned(const VyrTypeEntry& hugeInteger) { return hugeInteger.bound != 0; }

struct HugeBounds
{
    std::optional<HugeInteger> lower;
    std::optional<HugeInteger> upper;
};
HugeBounds hugeBounds(const VyrControlTable& table, const VyrTypeEntry& type);

// A number that the table holds in the form of a type's values; nothing for a NULL address.
std::optional<HugeInteger> hugeConstant(const VyrTypeEntry& type, const void* place);

// ---- In messages ----

// "0x" and two digits an octet; an unsigned number with its top bit set gets a 0 in front, as its two's complement would. The
// text lives until the memory manager's call ends.
const char* hexText(VyrGlobal& world, const HugeInteger& number);

// Writes that text and a NUL, and returns where it ends. Takes hexTextSize octets.
char* putHexText(char* out, const HugeInteger& number);
inline std::size_t hexTextSize(const HugeInteger& number) { return 2 * number.octets.size() + 4; }

} // namespace vyr

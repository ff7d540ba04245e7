// Converting integers between encodings and values.
//
// In encodings they are octets, most significant first: bigEndian and twosComplement read them, putBigEndian writes them, and
// the ...Length functions tell how many octets the shortest form takes. In values they are fields of 1, 2, 4 or 8 octets in the
// machine's order: storeSigned and storeUnsigned fill these and refuse what does not fit.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/base/octets.hpp"

namespace vyr {

// ---- Octets ----

// The unsigned number in at most eight octets.
inline std::uint64_t bigEndian(Octets octets)
{
    std::uint64_t number = 0;
    for (const std::uint8_t octet : octets) number = number << 8 | octet;
    return number;
}

// Reads two's complement. Of more than eight octets the last eight count; no octets give 0.
inline std::int64_t twosComplement(Octets octets)
{
    const std::uint64_t number = bigEndian(octets);
    const std::size_t missing = octets.size() < 8 ? 8 * (8 - octets.size()) : 0;
    return missing == 64 ? 0 : static_cast<std::int64_t>(number << missing) >> missing;
}

// Writes the low count octets of a number.
inline void putBigEndian(std::uint8_t* out, std::uint64_t number, int count)
{
    for (int i = count - 1; i >= 0; --i, number >>= 8) out[i] = static_cast<std::uint8_t>(number);
}

// Octets of the shortest two's complement: 1 to 8, and 9 for an unsigned number with its top bit set.
template <std::integral Number>
constexpr int twosComplementLength(Number number)
{
    const auto sign = static_cast<std::uint64_t>(number < 0 ? -1 : 0);
    return std::bit_width((static_cast<std::uint64_t>(number) ^ sign) | 1) / 8 + 1; // | 1: no test for zero
}

// Octets of the shortest unsigned form, 1 to 8.
constexpr int unsignedLength(std::uint64_t number) { return (std::bit_width(number | 1) + 7) / 8; }

// ---- Fields of values ----

// The error paths of the functions below, for a number or a width that is out of range. reportMisfit may return.
[[gnu::cold]] void reportMisfit(VyrGlobal& world, Row row, std::uint64_t number);
[[noreturn, gnu::cold]] void raiseUnknownWidth(VyrGlobal& world, int width);

// Stores a number in a field of width octets. When it does not fit, reports row; if that returns, stores the low octets.
inline void storeSigned(VyrGlobal& world, void* field, int width, std::int64_t number, Row row = Row::integerTooLong)
{
    const auto put = [&]<class Field>(Field narrow) {
        if (narrow != number) [[unlikely]]
            reportMisfit(world, row, static_cast<std::uint64_t>(number));
        store<Field>(field, narrow);
    };
    switch (width) {
        case 1: return put(static_cast<std::int8_t>(number));
        case 2: return put(static_cast<std::int16_t>(number));
        case 4: return put(static_cast<std::int32_t>(number));
        case 8: return put(number);
        default: raiseUnknownWidth(world, width);
    }
}

inline void storeUnsigned(VyrGlobal& world, void* field, int width, std::uint64_t number, Row row = Row::unsignedTooLong)
{
    const auto put = [&]<class Field>(Field narrow) {
        if (narrow != number) [[unlikely]]
            reportMisfit(world, row, number);
        store<Field>(field, narrow);
    };
    switch (width) {
        case 1: return put(static_cast<std::uint8_t>(number));
        case 2: return put(static_cast<std::uint16_t>(number));
        case 4: return put(static_cast<std::uint32_t>(number));
        case 8: return put(number);
        default: raiseUnknownWidth(world, width);
    }
}

// Converts a big-endian number to the machine's order, in place: characters of 2 and 4 octets, presence maps. Maps of more
// than four octets are read octet by octet and stay as they are; there are none of three.
inline void toMachineOrder(VyrGlobal& world, void* field, int width)
{
    const auto* octets = static_cast<const std::uint8_t*>(field);
    if (width == 2) return store<std::uint16_t>(field, static_cast<std::uint16_t>(octets[0] << 8 | octets[1]));
    if (width == 4) return store<std::uint32_t>(field, static_cast<std::uint32_t>(bigEndian({octets, 4})));
    if (width == 3) raiseUnknownWidth(world, width);
}

} // namespace vyr

// Finds where a run of digits, of name characters or of plain text ends, sixteen octets at a time.
//
//     const std::size_t digits = runLength(window, hexDigits);
//     const std::size_t line = runLength(window, [](auto octets) { return octets != '\n'; });
//
// A class of octets is a generic lambda that is called with a vector of octets, and near the end of the input with single
// ones. It combines comparisons with & and |. Octets are signed there: those from 0x80 on are negative.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <string_view>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include "core/base/access.hpp"
#include "core/base/octets.hpp"

namespace vyr {

using SixteenOctets = signed char __attribute__((vector_size(16)));

// How many lanes of a vector comparison are true before the first that is false.
inline std::size_t leadingTrue(auto lanes)
{
#ifdef __SSE2__
    return static_cast<unsigned>(__builtin_ctz(~static_cast<unsigned>(_mm_movemask_epi8(reinterpret_cast<__m128i>(lanes)))));
#else
    struct Halves
    {
        std::uint64_t first, second;
    };
    const auto [first, second] = std::bit_cast<Halves>(lanes);
    const auto leading = [](std::uint64_t half) { return static_cast<std::size_t>(std::countl_one(fromBigEndian(half))) / 8; };
    return ~first != 0 ? leading(first) : 8 + leading(second);
#endif
}

template <class Class>
[[gnu::always_inline]] inline std::size_t runLength(Octets octets, Class belongs)
{
    std::size_t length = 0;
    for (; octets.size() - length >= 16; length += 16) {
        const std::size_t more = leadingTrue(belongs(load<SixteenOctets>(octets.data() + length)));
        if (more < 16) return length + more;
    }
    while (length != octets.size() && belongs(static_cast<signed char>(octets[length]))) ++length;
    return length;
}

template <signed char first, signed char last>
constexpr int isBetween(int octet)
{
    return octet >= first && octet <= last;
}

// One comparison does when the range has been moved to the least signed values.
template <signed char first, signed char last>
auto isBetween(SixteenOctets octets)
{
    using Unsigned = unsigned char __attribute__((vector_size(16)));
    constexpr unsigned char distance = 0x80 - first;
    constexpr signed char beyond = last - first - 127;
    return std::bit_cast<SixteenOctets>(std::bit_cast<Unsigned>(octets) + distance) < beyond;
}

inline constexpr auto xmlSpaceOctets = [](auto octets) {
    return (octets == ' ') | (octets == '\n') | (octets == '\t') | (octets == '\r');
};
inline constexpr auto binaryDigits = [](auto octets) { return (octets | 1) == '1'; };
inline constexpr auto upperHexDigits = [](auto octets) { return isBetween<'0', '9'>(octets) | isBetween<'A', 'F'>(octets); };
inline constexpr auto hexDigits = [](auto octets) { return isBetween<'0', '9'>(octets) | isBetween<'a', 'f'>(octets | 0x20); };

// memcmp for names, which are mostly so short that the call would take longer than the comparison.
[[gnu::always_inline]] inline bool equalShort(const char* one, const char* other, std::size_t size)
{
    const auto differAt = [=]<class Word>(Word, std::size_t at) { return load<Word>(one + at) ^ load<Word>(other + at); };
    if (size < 4)
        return size == 0 || (one[0] == other[0] && one[size / 2] == other[size / 2] && one[size - 1] == other[size - 1]);
    if (size <= 8) return (differAt(std::uint32_t{}, 0) | differAt(std::uint32_t{}, size - 4)) == 0;
    for (std::size_t at = 0; at < size - 8; at += 8)
        if (differAt(std::uint64_t{}, at) != 0) return false;
    return differAt(std::uint64_t{}, size - 8) == 0;
}

} // namespace vyr

// Unaligned loads and stores.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace vyr {

template <class T>
T load(const void* address)
{
    static_assert(std::is_trivially_copyable_v<T>);
    T value;
    std::memcpy(&value, address, sizeof value);
    return value;
}

template <class T>
void store(void* address, std::type_identity_t<T> value)
{
    static_assert(std::is_trivially_copyable_v<T>);
    std::memcpy(address, &value, sizeof value);
}

// Converts a word that was loaded from big-endian octets to the machine's order.
template <class Word>
constexpr Word fromBigEndian(Word word)
{
    if constexpr (std::endian::native == std::endian::big) return word;
    return sizeof word == 8 ? __builtin_bswap64(word) : __builtin_bswap32(static_cast<std::uint32_t>(word));
}

// memcpy for sizes that are usually small, where the call would cost more than the copy. Given a small array, GCC warns about
// the branches for sizes that never occur.
#pragma GCC diagnostic push
#ifndef __clang__
#pragma GCC diagnostic ignored "-Warray-bounds"
#pragma GCC diagnostic ignored "-Wstringop-overread"
#endif
inline void copyShort(std::uint8_t* to, const std::uint8_t* from, std::size_t size)
{
    const auto copyEnds = [=]<class End>(End) {
        const auto first = load<End>(from);
        const auto last = load<End>(from + size - sizeof(End));
        store<End>(to, first);
        store<End>(to + size - sizeof(End), last);
    };
    if (size > 32) [[unlikely]]
        std::memcpy(to, from, size);
    else if (size >= 16)
        copyEnds(std::array<std::uint64_t, 2>{});
    else if (size >= 8)
        copyEnds(std::uint64_t{});
    else if (size >= 4)
        copyEnds(std::uint32_t{});
    else if (size >= 2)
        copyEnds(std::uint16_t{});
    else if (size == 1)
        *to = *from;
}
#pragma GCC diagnostic pop

// memchr for a NUL in texts that are usually short.
inline bool hasNul(const std::uint8_t* text, std::size_t size)
{
    const auto isIn = [](std::uint64_t eight) { return ((eight - 0x0101010101010101) & ~eight & 0x8080808080808080) != 0; };
    if (size > 16) [[unlikely]]
        return std::memchr(text, 0, size) != nullptr;
    if (size >= 8) return isIn(load<std::uint64_t>(text)) || isIn(load<std::uint64_t>(text + size - 8));
    if (size >= 4) return isIn(std::uint64_t{load<std::uint32_t>(text)} << 32 | load<std::uint32_t>(text + size - 4));
    return size != 0 && (text[0] == 0 || text[size / 2] == 0 || text[size - 1] == 0);
}

// memset to 0 for sizes that are usually small.
inline void clearShort(std::uint8_t* at, std::size_t size)
{
    const auto clearEnds = [=](std::size_t octets) {
        std::memset(at, 0, octets);
        std::memset(at + size - octets, 0, octets);
    };
    if (size > 32)
        size > 64 ? void(std::memset(at, 0, size)) : clearEnds(32);
    else if (size >= 16)
        clearEnds(16);
    else if (size >= 8)
        clearEnds(8);
    else if (size >= 4)
        clearEnds(4);
    else if (size != 0)
        at[0] = at[size / 2] = at[size - 1] = 0;
}

inline const std::uint8_t* loadPointer(const void* address) { return load<const std::uint8_t*>(address); }

// Integers of a width from the control table. A width below 2 means one octet, below 4 two, below 8 four, else eight.
inline std::uint64_t loadUnsigned(const void* address, int width)
{
    if (width == 4) [[likely]]
        return load<std::uint32_t>(address);
    if (width < 2) return load<std::uint8_t>(address);
    if (width < 4) return load<std::uint16_t>(address);
    if (width < 8) return load<std::uint32_t>(address);
    return load<std::uint64_t>(address);
}

inline std::int64_t loadSigned(const void* address, int width)
{
    if (width == 4) [[likely]]
        return load<std::int32_t>(address);
    if (width < 2) return load<std::int8_t>(address);
    if (width < 4) return load<std::int16_t>(address);
    if (width < 8) return load<std::int32_t>(address);
    return load<std::int64_t>(address);
}

// Truncates a number that is too large: the caller checks the range.
inline void storeInteger(void* address, int width, std::uint64_t value)
{
    if (width == 4) [[likely]]
        return store<std::uint32_t>(address, static_cast<std::uint32_t>(value));
    if (width < 2) return store<std::uint8_t>(address, static_cast<std::uint8_t>(value));
    if (width < 4) return store<std::uint16_t>(address, static_cast<std::uint16_t>(value));
    if (width < 8) return store<std::uint32_t>(address, static_cast<std::uint32_t>(value));
    store<std::uint64_t>(address, value);
}

// Where bit n of a presence map lies, see vyr_check_bit. A map of 1, 2 or 4 octets is one integer, any other an array of
// octets.
struct PresenceBit
{
    PresenceBit(unsigned n, unsigned width) : octet{n / 8}, mask{static_cast<std::uint8_t>(0x80 >> n % 8)}
    {
        const bool isInteger = width == 1 || width == 2 || width == 4;
        if (isInteger && std::endian::native == std::endian::little) octet = width - 1 - octet;
    }

    unsigned octet;
    std::uint8_t mask;
};

inline bool presenceBit(const void* map, unsigned n, unsigned width)
{
    const PresenceBit bit{n, width};
    return (static_cast<const std::uint8_t*>(map)[bit.octet] & bit.mask) != 0;
}

inline void setPresenceBit(void* map, unsigned n, unsigned width)
{
    const PresenceBit bit{n, width};
    static_cast<std::uint8_t*>(map)[bit.octet] |= bit.mask;
}

} // namespace vyr

// Reading and writing what lies at an address of any alignment.
#pragma once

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

inline const std::uint8_t* loadPointer(const void* address) { return load<const std::uint8_t*>(address); }

// Integers as wide as the control table says: below 2 one octet, below 4 two, below 8 four, else eight.
inline std::uint64_t loadUnsigned(const void* address, int width)
{
    if (width < 2) return load<std::uint8_t>(address);
    if (width < 4) return load<std::uint16_t>(address);
    if (width < 8) return load<std::uint32_t>(address);
    return load<std::uint64_t>(address);
}

inline std::int64_t loadSigned(const void* address, int width)
{
    if (width < 2) return load<std::int8_t>(address);
    if (width < 4) return load<std::int16_t>(address);
    if (width < 8) return load<std::int32_t>(address);
    return load<std::int64_t>(address);
}

// Bit n of a presence map, see vyr_check_bit.
inline bool presenceBit(const void* map, int n, int width)
{
    if (width == 1 || width == 2 || width == 4) return loadUnsigned(map, width) >> (8 * width - 1 - n) & 1;
    return static_cast<const std::uint8_t*>(map)[n / 8] >> (7 - n % 8) & 1;
}

} // namespace vyr

// Digits of fixed width: the fields of date and time texts, and octets in hexadecimal.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/errors.hpp"

namespace vyr {

// Writes the last count decimal digits of a number, leading zeros included. Returns whether these are all.
constexpr bool putDigits(char* out, std::uint32_t number, int count)
{
    for (int i = count - 1; i >= 0; --i, number /= 10) out[i] = static_cast<char>('0' + number % 10);
    return number == 0;
}

// The same for a field of a time; one with more digits is reported.
inline void putTimeField(VyrGlobal& world, char* out, std::uint16_t field, int count)
{
    if (!putDigits(out, field, count)) report(world, Row::timeOutOfRange);
}

// Takes exactly count decimal digits, at most nine, off the front of a text. Nothing, and the text stays as it is, when there
// are fewer.
constexpr std::optional<std::uint32_t> takeDigits(std::string_view& text, std::size_t count)
{
    if (text.size() < count) return std::nullopt;
    std::uint32_t number = 0;
    for (const char character : text.substr(0, count)) {
        if (character < '0' || character > '9') return std::nullopt;
        number = number * 10 + static_cast<std::uint32_t>(character - '0');
    }
    text.remove_prefix(count);
    return number;
}

// Writes two upper-case hexadecimal digits an octet and returns where they end.
constexpr char* putHex(char* out, std::span<const std::uint8_t> octets)
{
    constexpr char digits[] = "0123456789ABCDEF";
    for (const std::uint8_t octet : octets) {
        *out++ = digits[octet >> 4];
        *out++ = digits[octet & 0xF];
    }
    return out;
}

} // namespace vyr

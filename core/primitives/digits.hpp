// Digits: numbers and the fields of times in texts, and octets in hexadecimal.
#pragma once

#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/base/octets.hpp"

namespace vyr {

// The number of decimal digits; 0 for the number 0.
constexpr std::uint32_t digitsOf(std::uint32_t number)
{
    std::uint32_t digits = 0;
    for (; number; number /= 10) ++digits;
    return digits;
}

// Writes the last count decimal digits of a number, leading zeros included. False when the number has more digits.
constexpr bool putDigits(char* out, std::uint32_t number, int count)
{
    for (int i = count - 1; i >= 0; --i, number /= 10) out[i] = static_cast<char>('0' + number % 10);
    return number == 0;
}

// putDigits for a field of a time; reports a field that has more digits.
inline void putTimeField(VyrGlobal& world, char* out, std::uint16_t field, int count)
{
    if (!putDigits(out, field, count)) report(world, Row::timeOutOfRange);
}

// Consumes exactly count decimal digits, at most nine. Returns nullopt and consumes nothing when there are fewer.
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

// Consumes all leading digits. Returns nullopt and consumes nothing when there are none or the number exceeds 32 bits.
inline std::optional<std::uint32_t> takeNumber(std::string_view& text)
{
    std::uint32_t number = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (fault != std::errc{}) return std::nullopt;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return number;
}

// The digits at the front of a text.
constexpr std::string_view leadingDigits(std::string_view text)
{
    std::size_t count = 0;
    while (count < text.size() && text[count] >= '0' && text[count] <= '9') ++count;
    return text.substr(0, count);
}

inline bool areEightDigits(const char* text)
{
    const auto eight = load<std::uint64_t>(text);
    return (((eight + 0x4646464646464646) | (eight - 0x3030303030303030)) & 0x8080808080808080) == 0;
}

// The numbers that eight digits make in pairs, each in 16 bits: 31235959 gives 0x001F'0017'003B'003B.
inline std::uint64_t digitPairs(const char* text)
{
    const std::uint64_t digits = fromBigEndian(load<std::uint64_t>(text)) & 0x0F0F0F0F0F0F0F0F;
    return (digits >> 8 & 0x00FF'00FF'00FF'00FF) * 10 + (digits & 0x00FF'00FF'00FF'00FF);
}

// Consumes all leading digits, however many.
constexpr std::string_view takeAllDigits(std::string_view& text)
{
    const std::string_view digits = leadingDigits(text);
    text.remove_prefix(digits.size());
    return digits;
}

// Consumes the first character if it is one of these, such as a sign, and returns it; else 0.
constexpr char takeOneOf(std::string_view& text, std::string_view characters)
{
    if (text.empty() || characters.find(text[0]) == std::string_view::npos) return 0;
    const char character = text[0];
    text.remove_prefix(1);
    return character;
}

// Writes two upper-case hexadecimal digits an octet and returns where they end.
constexpr char* putHex(char* out, Octets octets)
{
    constexpr char digits[] = "0123456789ABCDEF";
    for (const std::uint8_t octet : octets) {
        *out++ = digits[octet >> 4];
        *out++ = digits[octet & 0xF];
    }
    return out;
}

} // namespace vyr

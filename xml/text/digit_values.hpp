// What the characters of numbers, hexadecimal text and BASE64 stand for. Each takes any code point.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vyr {

inline constexpr std::uint8_t noDigit = 0xFF;

constexpr bool isDecimalDigit(std::uint32_t character) { return character - '0' < 10; }

constexpr std::uint8_t hexValue(std::uint32_t character)
{
    if (isDecimalDigit(character)) return static_cast<std::uint8_t>(character - '0');
    const std::uint32_t letter = (character | 0x20) - 'a';
    return letter < 6 ? static_cast<std::uint8_t>(letter + 10) : noDigit;
}

// RFC 4648 4. The pad mark is no digit.
inline std::uint8_t base64Value(std::uint32_t character)
{
    static constexpr std::array<std::uint8_t, 128> values = [] {
        constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
        std::array<std::uint8_t, 128> all{};
        all.fill(noDigit);
        for (std::uint8_t value = 0; value < alphabet.size(); ++value) all[static_cast<std::size_t>(alphabet[value])] = value;
        return all;
    }();
    return character < values.size() ? values[character] : noDigit;
}

} // namespace vyr

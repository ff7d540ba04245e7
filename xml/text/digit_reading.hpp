// From the digits in a document to the octets and numbers of a value. The decoders find the digits and check their syntax.
//
//     packHex("0A1b", octets);                       0A 1B
//     packBits("101", octets);                       A0
//
//     HugeFromDigits number;
//     for (const char digit : digits) number.add(world, digit);
//     placeString(builder, type, place, number.octets(world, isNegative));
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "core/base/errors.hpp"
#include "core/model/huge_integer.hpp"
#include "vyr/real.h"
#include "xml/text/ascii.hpp"
#include "xml/text/runs.hpp"

namespace vyr {

// ---- The value of one digit. Each takes any code point ----

inline constexpr std::uint8_t noDigit = 0xFF;

// In either case.
inline std::uint8_t hexValue(std::uint32_t character)
{
    static constexpr std::array<std::uint8_t, 256> values = [] {
        std::array<std::uint8_t, 256> all{};
        all.fill(noDigit);
        for (std::uint8_t digit = 0; digit < 10; ++digit) all['0' + digit] = digit;
        for (std::uint8_t letter = 0; letter < 6; ++letter) all['A' + letter] = all['a' + letter] = 10 + letter;
        return all;
    }();
    return character < values.size() ? values[character] : noDigit;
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

// ---- Strings ----

// The first digit goes into the most significant bits of the first octet. The last octet is padded with zeros.
void packHex(Octets digits, std::uint8_t* octets);
void packBits(Octets digits, std::uint8_t* octets);

// ---- Numbers ----

// number * 10 + digit. Raises Row::unsignedTooLong beyond 64 bits.
inline std::uint64_t appendDigit(VyrGlobal& world, std::uint64_t number, std::uint32_t digit)
{
    constexpr std::uint64_t most = UINT64_MAX / 10;
    if (number >= most && (number > most || digit > '5')) [[unlikely]]
        raise(world, Row::unsignedTooLong, most);
    return number * 10 + (digit - '0');
}

// Appends the leading digits of a text for as long as the number cannot overflow, and returns how many it took. The caller goes
// on with appendDigit.
inline std::size_t appendDigits(std::uint64_t& number, Octets text)
{
    const std::size_t most = std::min<std::size_t>(text.size(), number < 10 ? 18 : 0);
    std::uint64_t sum = number;
    std::size_t taken = 0;
    for (std::uint64_t digit; taken != most && (digit = std::uint64_t{text[taken]} - '0') < 10; ++taken) sum = sum * 10 + digit;
    number = sum;
    return taken;
}

// Raises the row tooLong as soon as it is certain that the number takes more than longestHugeInteger octets.
class HugeFromDigits
{
public:
    explicit HugeFromDigits(Row tooLong = Row::hugeIntegerTooLong) : tooLong_{tooLong} {}

    void add(VyrGlobal& world, char digit)
    {
        pending_ = pending_ * 10 + static_cast<std::uint32_t>(digit - '0');
        scale_ *= 10;
        if (scale_ == 1'000'000'000) takePending(world);
    }

    // Two's complement, as long as the magnitude with a sign bit in front: -128 is FF 80. Call it once.
    Octets octets(VyrGlobal& world, bool isNegative);

private:
    void takePending(VyrGlobal& world);

    const Row tooLong_;
    std::uint32_t pending_ = 0; // up to nine digits that are not in the limbs yet
    std::uint32_t scale_ = 1;
    std::size_t count_ = 0;
    std::array<std::uint32_t, longestHugeInteger / 4> limbs_; // least significant first
    std::array<std::uint8_t, longestHugeInteger> octets_;
};

// The special REAL value that an empty element of this name stands for: <PLUS-INFINITY/>.
std::optional<VyrRealSpecial> specialElement(std::string_view name);

// The float (width 4) or double that is nearest to a well-formed decimal text; nothing when it lies beyond the largest one.
std::optional<double> nearestReal(std::string_view text, std::size_t width);

} // namespace vyr

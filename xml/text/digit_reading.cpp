#include "xml/text/digit_reading.hpp"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "values/real/decimal.hpp"
#include "values/real/special.hpp"

namespace vyr {

void packHex(std::span<const std::uint8_t> digits, std::uint8_t* octets)
{
    const std::size_t pairs = digits.size() / 2;
    for (std::size_t i = 0; i < pairs; ++i)
        octets[i] = static_cast<std::uint8_t>(hexValues[digits[2 * i]] << 4 | hexValues[digits[2 * i + 1]]);
    if (digits.size() % 2 != 0) octets[pairs] = static_cast<std::uint8_t>(hexValues[digits.back()] << 4);
}

void packBits(std::span<const std::uint8_t> digits, std::uint8_t* octets)
{
    while (!digits.empty()) {
        const std::size_t count = std::min<std::size_t>(digits.size(), 8);
        unsigned bits = 0;
        for (const std::uint8_t digit : digits.first(count)) bits = bits << 1 | (digit & 1u);
        *octets++ = static_cast<std::uint8_t>(bits << (8 - count));
        digits = digits.subspan(count);
    }
}

std::optional<double> nearestReal(std::string_view text, std::size_t width)
{
    const double number = toDouble(DecimalText{text}.number);
    if (std::fabs(number) > plusInfinity(static_cast<int>(width))) return std::nullopt;

    // Rounding to a double first could give the neighbour of the nearest float.
    float narrow = 0;
    const bool isFloat =
        width == sizeof narrow && std::from_chars(text.data(), text.data() + text.size(), narrow).ec == std::errc{};
    return isFloat ? double{narrow} : number;
}

} // namespace vyr

#include "core/convert/forms.hpp"

#include <string_view>

namespace vyr {
namespace {

enum : std::uint8_t
{
    padding = 64,
    passedOver,
    noDigit
};

// What every octet is in a base64 text. White space, control characters and all that is no ASCII may stand anywhere.
constexpr auto meanings = [] {
    constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::array<std::uint8_t, 256> table;
    table.fill(passedOver);
    for (int character = '+'; character <= 'z'; ++character) table[character] = noDigit;
    for (std::size_t value = 0; value < digits.size(); ++value) table[digits[value]] = static_cast<std::uint8_t>(value);
    table['='] = padding;
    return table;
}();

} // namespace

// Groups of four characters hold three octets; "xx==" holds one, "xxx=" two, and either ends the data.
int FormReader::takeBase64(std::uint8_t character)
{
    const std::uint8_t meaning = meanings[character];
    if (meaning == passedOver || ended_) return nothing;
    if (meaning == noDigit || (meaning == padding && taken_ == 1) || (meaning != padding && padded_)) return invalid;

    bits_ = bits_ << 6 | (meaning & 0x3F); // padding in front of a group counts as 0
    taken_ = (taken_ + 1) % 4;
    if (meaning == padding && taken_ != 1) {
        padded_ = true;
        ended_ = taken_ == 0;
        return nothing;
    }
    constexpr int unused[] = {0, 0, 4, 2}; // low bits that belong to the next octet
    return taken_ == 1 ? nothing : static_cast<std::uint8_t>(bits_ >> unused[taken_]);
}

} // namespace vyr

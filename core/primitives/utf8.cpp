#include "core/primitives/utf8.hpp"

#include "vyr/values.h"

namespace vyr {
namespace {

constexpr bool isContinuation(std::uint8_t octet) { return (octet & 0xC0) == 0x80; }

// Passes over ASCII in steps of eight.
const std::uint8_t* skipAscii(const std::uint8_t* at, const std::uint8_t* end)
{
    while (end - at >= 8 && (load<std::uint64_t>(at) & 0x8080808080808080) == 0) at += 8;
    return at;
}

} // namespace

std::optional<std::uint32_t> takeLongUtf8(Octets& text)
{
    if (text.empty()) return std::nullopt;
    const int length = utf8Length(text[0]);
    if (length == 0 || text.size() < static_cast<std::size_t>(length)) return std::nullopt;

    std::uint32_t character = length == 1 ? text[0] : text[0] & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if (!isContinuation(text[i])) return std::nullopt;
        character = character << 6 | (text[i] & 0x3F);
    }
    text = text.subspan(length);
    return character;
}

int putUtf8(std::uint32_t character, std::uint8_t* out)
{
    const int size = utf8Size(character);
    if (size == 1) out[0] = static_cast<std::uint8_t>(character);
    if (size <= 1) return size;

    for (int i = size - 1; i > 0; --i, character >>= 6) out[i] = static_cast<std::uint8_t>(0x80 | (character & 0x3F));
    out[0] = static_cast<std::uint8_t>(0xFF00 >> size | character);
    return size;
}

std::optional<std::size_t> countUtf8(Octets text)
{
    const std::uint8_t* const end = text.data() + text.size();
    const std::uint8_t* at = skipAscii(text.data(), end);
    std::size_t continuations = 0;
    while (at != end) {
        const std::uint8_t first = *at++;
        if (first < 0x80) continue;
        if (first < 0xC0 || first > 0xFD) return std::nullopt;
        for (unsigned ones = first; (ones & 0x40) != 0; ones <<= 1) { // one for each octet that follows
            if (at == end || !isContinuation(*at++)) return std::nullopt;
            ++continuations;
        }
        at = skipAscii(at, end);
    }
    return text.size() - continuations;
}

} // namespace vyr

std::uint32_t vyrCheckUTF8String(const unsigned char* text, std::uint32_t length)
{
    return text ? static_cast<std::uint32_t>(vyr::countUtf8({text, length}).value_or(0)) : 0;
}

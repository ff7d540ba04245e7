#include "core/primitives/utf8.hpp"

#include "vyr/values.h"

namespace vyr {
namespace {

constexpr bool isContinuation(std::uint8_t octet) { return (octet & 0xC0) == 0x80; }

// Octets at the start of a text that are ASCII, in steps of eight.
std::size_t asciiRun(std::span<const std::uint8_t> text)
{
    std::size_t length = 0;
    while (text.size() - length >= 8 && (load<std::uint64_t>(&text[length]) & 0x8080808080808080) == 0) length += 8;
    return length;
}

} // namespace

std::optional<std::uint32_t> takeLongUtf8(std::span<const std::uint8_t>& text)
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

std::optional<std::size_t> countUtf8(std::span<const std::uint8_t> text)
{
    std::size_t count = 0;
    while (!text.empty()) {
        if (const std::size_t ascii = asciiRun(text)) {
            count += ascii;
            text = text.subspan(ascii);
            continue;
        }
        const auto length = static_cast<std::size_t>(utf8Length(text[0]));
        if (length == 0 || length > text.size()) return std::nullopt;
        for (std::size_t i = 1; i < length; ++i) {
            if (!isContinuation(text[i])) return std::nullopt;
        }
        ++count;
        text = text.subspan(length);
    }
    return count;
}

} // namespace vyr

std::uint32_t vyrCheckUTF8String(const unsigned char* text, std::uint32_t length)
{
    return text ? static_cast<std::uint32_t>(vyr::countUtf8({text, length}).value_or(0)) : 0;
}

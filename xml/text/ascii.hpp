// The classes of US-ASCII characters that XML and the value notations use. Each class takes any code point.
#pragma once

#include <cstdint>
#include <string_view>

namespace vyr {

inline constexpr std::string_view xmlDeclaration = R"(<?xml version="1.0" encoding="UTF-8"?>)";

constexpr bool isAsciiLetter(std::uint32_t character) { return (character | 0x20) - 'a' < 26; }
constexpr bool isDecimalDigit(std::uint32_t character) { return character - '0' < 10; }

// XML 1.0 2.3, production S.
inline constexpr std::string_view xmlSpaces = " \t\r\n";
constexpr bool isXmlSpace(std::uint32_t character)
{
    return character == ' ' || character == '\n' || character == '\t' || character == '\r';
}
constexpr bool isAllXmlSpace(std::string_view text) { return text.find_first_not_of(xmlSpaces) == text.npos; }

// Without the white space at both ends.
constexpr std::string_view trimmed(std::string_view text)
{
    while (!text.empty() && isXmlSpace(text.front())) text.remove_prefix(1);
    while (!text.empty() && isXmlSpace(text.back())) text.remove_suffix(1);
    return text;
}

} // namespace vyr

// Text as the scanner hands it out: in one piece, with the place where it stands in the document.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "coder/scratch.hpp"
#include "core/base/octets.hpp"
#include "core/messages/format.hpp"
#include "xml/text/ascii.hpp"
#include "xml/text/runs.hpp"

namespace vyr::xml {

struct Text
{
    std::string_view text;
    InputPosition position; // of the first octet
};

// Collects text that does not lie in one piece in the input.
class TextBuffer
{
public:
    explicit TextBuffer(VyrGlobal& world) : octets_{world} {}

    std::string_view view() const { return asText(octets_.octets()); }
    std::size_t size() const { return octets_.size(); }

    void clear() { octets_.clear(); }
    void shorten(std::size_t size) { octets_.shorten(size); }
    void append(char octet) { *octets_.extend(1) = static_cast<std::uint8_t>(octet); }
    void append(std::string_view text) { octets_.append(asOctets(text)); }
    void appendUtf8(std::uint32_t character);

private:
    Scratch octets_;
};

// What an octet is to the scanner's inner loops.
enum OctetClass : std::uint8_t
{
    plainOctet = 0x01,      // stands for itself in any content: ASCII from space on, but for "<", "&" and "]"
    nameOctet = 0x02,       // may be part of a name. Every octet from 0x80 on is; checkXmlName is the exact test
    spaceOctet = 0x04,      // XML 1.0 production 3
    plainValueOctet = 0x08, // needs no attention in an attribute value
    rawOctet = 0x10         // needs no attention in content that is skipped or captured
};

// For runLength: the plain octets, the name octets but for the colon, and the plain octets but for the space.
inline constexpr auto plainOctets = [](auto octets) {
    return (octets >= ' ') & (octets != '<') & (octets != '&') & (octets != ']');
};
inline constexpr auto localNameOctets = [](auto octets) {
    return isBetween<'a', 'z'>(octets | 0x20) | (isBetween<'-', '9'>(octets) & (octets != '/')) | (octets == '_') |
           (octets < 0);
};
inline constexpr auto wordOctets = [](auto octets) { return plainOctets(octets) & (octets != ' '); };

inline constexpr std::array<std::uint8_t, 256> octetClasses = [] {
    std::array<std::uint8_t, 256> all{};
    for (int octet = 0; octet < 256; ++octet) {
        const auto isIn = [octet](std::string_view set) { return set.find(static_cast<char>(octet)) != set.npos; };
        int classes = 0;
        if (plainOctets(static_cast<signed char>(octet))) classes |= plainOctet;
        if (localNameOctets(static_cast<signed char>(octet)) || octet == ':') classes |= nameOctet;
        if (isIn(" \t\n\r")) classes |= spaceOctet;
        if (!isIn("<&\"'\n\r")) classes |= plainValueOctet;
        if (!isIn("<&\n\r")) classes |= rawOctet;
        all[static_cast<std::size_t>(octet)] = static_cast<std::uint8_t>(classes);
    }
    return all;
}();

constexpr bool isOf(char octet, std::uint8_t classes)
{
    return (octetClasses[static_cast<std::uint8_t>(octet)] & classes) != 0;
}

constexpr bool isSurrogate(std::uint32_t character) { return character >= 0xD800 && character <= 0xDFFF; }

// The end of the run of octets of a class that begins at "at".
inline const char* endOfRun(const char* at, const char* end, std::uint8_t classes)
{
    while (at != end && isOf(*at, classes)) ++at;
    return at;
}

} // namespace vyr::xml

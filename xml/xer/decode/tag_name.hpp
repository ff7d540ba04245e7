// The name of an element that the decoder expects, prepared so that it is recognised in the input without being scanned.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "xml/text/ascii.hpp"
#include "xml/text/runs.hpp"

namespace vyr::xer::decode {

inline constexpr std::size_t longestTagName = 256;

inline constexpr std::array<bool, 256> continuesName = [] {
    std::array<bool, 256> table{};
    for (std::uint8_t octet = 0; octet < 0x80; ++octet)
        table[octet] = isAsciiLetter(octet) || isDecimalDigit(octet) || octet == '-' || octet == '_';
    return table;
}();

class TagName
{
public:
    TagName() = default;
    explicit TagName(std::string_view name);

    // How many of these octets agree with the name and a ">" after it: more than the name's length when both are there, just
    // its length when another octet follows the name. May return 0 near the end of the octets; else two follow the name.
    std::size_t match(const std::uint8_t* octets, std::size_t count) const
    {
        if (count < needed_) return 0;
        const std::size_t equal = leadingTrue(load<SixteenOctets>(octets) == load<SixteenOctets>(head_.data()));
        if (equal < 16) [[likely]]
            return equal;
        return text.size() < 16 ? equal : matchLong(octets);
    }

    std::string_view text;

private:
    std::size_t matchLong(const std::uint8_t* octets) const
    {
        if (!equalShort(reinterpret_cast<const char*>(octets), text.data(), text.size())) return 0;
        return text.size() + (octets[text.size()] == '>');
    }

    std::array<char, 16> head_{};   // of the name and its ">"
    std::size_t needed_ = SIZE_MAX; // stays so for a name that the reader would refuse
};

} // namespace vyr::xer::decode

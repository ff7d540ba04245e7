// The name of an element that the decoder expects, prepared so that it is recognised in the input without being scanned.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "core/base/access.hpp"
#include "xml/text/ascii.hpp"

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

    // Whether these octets begin with the name, and two more follow it. May answer false for fewer than 16 octets.
    bool begins(const std::uint8_t* octets, std::size_t count) const
    {
        if (count < needed_ || (load<std::uint64_t>(octets) & masks_[0]) != words_[0]) return false;
        if (text.size() <= 8) return true;
        if ((load<std::uint64_t>(octets + 8) & masks_[1]) != words_[1]) return false;
        return text.size() <= 16 || std::memcmp(octets, text.data(), text.size()) == 0;
    }

    std::string_view text;

private:
    std::array<std::uint64_t, 2> words_{};
    std::array<std::uint64_t, 2> masks_{};
    std::size_t needed_ = SIZE_MAX; // stays so for a name that the reader would refuse
};

} // namespace vyr::xer::decode

// XML cannot carry the control characters other than TAB, LF and CR. Character strings hold an empty element in their place,
// named as in X.680 12.15.5: "a<bel/>b".
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace vyr {

inline constexpr std::array<std::string_view, 32> controlNames = {
    "nul", "soh", "stx", "etx", "eot", "enq", "ack", "bel", "bs",  "",   "",    "vt",  "ff",  "",    "so",  "si",
    "dle", "dc1", "dc2", "dc3", "dc4", "nak", "syn", "etb", "can", "em", "sub", "esc", "is4", "is3", "is2", "is1"};

// Empty for every character that XML carries as text.
constexpr std::string_view controlName(std::uint32_t character)
{
    return character < controlNames.size() ? controlNames[character] : std::string_view{};
}

// The character that an element of this name stands for.
constexpr std::optional<std::uint8_t> controlCharacter(std::string_view name)
{
    if (name.size() != 2 && name.size() != 3) return std::nullopt;
    for (std::uint8_t character = 0; character < controlNames.size(); ++character)
        if (controlNames[character] == name) return character;
    return std::nullopt;
}

} // namespace vyr

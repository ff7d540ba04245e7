// How many elements the contents of a constructed encoding hold, told from their headers alone (X.690 8.1.2, 8.1.3).
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "core/primitives/integers.hpp"

namespace vyr::ber {

// Nothing unless all lengths are definite and add up, and accepts takes the first octet of each element. It must take none that
// further identifier octets follow.
template <class Accepts>
[[gnu::always_inline]] inline std::optional<std::uint32_t> countElements(std::span<const std::uint8_t> contents,
                                                                         Accepts&& accepts)
{
    const std::uint8_t* const end = contents.data() + contents.size();
    std::uint32_t count = 0;
    std::int64_t at = -static_cast<std::int64_t>(contents.size()); // from the end, and beyond it after a length too great
    for (; at <= -2 && accepts(end[at]); ++count) {
        std::int64_t length = end[at + 1];
        at += 2;
        if (length >= 0x80) [[unlikely]] {
            const int octets = length & 0x7F;
            if (octets == 0 || octets > 4 || octets > -at) return std::nullopt;
            length = octets + static_cast<std::int64_t>(bigEndian({end + at, static_cast<std::size_t>(octets)}));
        }
        at += length;
    }
    return at == 0 ? std::optional{count} : std::nullopt;
}

} // namespace vyr::ber

/*
 * Writes octets and bits piece by piece, counting against a limit that holds across calls of add;
 * the dots come only when something is really left out.
 */
#include "values/print/octet_text.hpp"

#include <algorithm>
#include <array>
#include <string_view>

#include "core/primitives/digits.hpp"

namespace vyr {

void HexText::add(Octets octets)
{
    while (!octets.empty() && left_ >= 2) {
        std::array<char, 128> digits;
        const auto count = static_cast<std::size_t>(std::min<std::uint64_t>({octets.size(), digits.size() / 2, left_ / 2}));
        out_ << std::string_view{digits.data(), putHex(digits.data(), octets.first(count))};
        octets = octets.subspan(count);
        left_ -= 2 * count;
    }
    if (octets.empty() || isCut_) return;
    isCut_ = true;
    // An odd limit leaves room for half an octet: with 5 digits, 01 AB FF becomes 01ABF and the
    // dots.
    if (left_ == 1) out_ << "0123456789ABCDEF"[octets[0] >> 4];
    left_ = 0;
    out_ << " ...";
}

void BitText::add(const std::uint8_t* octets, std::uint64_t bits)
{
    for (std::uint64_t bit = 0; bit < bits && !isCut_; ++bit) {
        if (count_ == most_) {
            isCut_ = true;
            out_ << " ...";
            return;
        }
        // count_ runs on from piece to piece, and so do the groups of eight.
        if (count_ != 0 && count_ % 8 == 0) out_ << ' ';
        out_ << (bitAt(octets, bit) ? '1' : '0');
        ++count_;
    }
}

} // namespace vyr

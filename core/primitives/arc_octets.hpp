// Encoding the arcs of OBJECT IDENTIFIERs, for all coders: the octets of an arc, and the rules for the first three arcs. Arcs
// (core/model/arcs.hpp) reads them, from values and from encodings.
//
//     ArcRules rules;
//     while (const auto arc = arcs.next())
//         if (const auto place = rules.broken(*arc)) raise(world, Row::badObjectIdentifier, *place);
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <optional>
#include <span>

#include "core/base/octets.hpp"

namespace vyr {

// X.690 8.19: base 128, most significant digit first, the top bit set in every octet but the last.
constexpr int arcLength(std::uint64_t arc) { return (std::bit_width(arc | 1) + 6) / 7; }

class ArcOctets
{
public:
    constexpr explicit ArcOctets(std::uint64_t arc) : ArcOctets{arc, false} {}

    // The first two arcs of an OBJECT IDENTIFIER are encoded as one number, which may take 65 bits.
    static constexpr ArcOctets ofFirstTwo(std::uint64_t first, std::uint64_t second)
    {
        const std::uint64_t sum = 40 * first + second;
        return ArcOctets{sum, sum < second};
    }

    constexpr Octets octets() const { return std::span{room_}.subspan(begin_); }

private:
    constexpr ArcOctets(std::uint64_t number, bool bit65)
    {
        room_[--begin_] = number & 0x7F;
        number = number >> 7 | std::uint64_t{bit65} << 57;
        for (; number != 0; number >>= 7) room_[--begin_] = static_cast<std::uint8_t>(0x80 | (number & 0x7F));
    }

    std::array<std::uint8_t, 10> room_{};
    std::uint8_t begin_ = 10;
};

// X.660: the root has the arcs 0 to 2, below 0 and 1 there are 40 arcs each, and below 0.0 there are the letters, 1 to 26.
class ArcRules
{
public:
    // Checks the next arc; call it for each, from the first on. Returns the broken rule's number as messages show it (0 to 2).
    constexpr std::optional<int> broken(std::uint64_t arc)
    {
        const int place = place_;
        if (place > 2) return std::nullopt;
        const bool allowed = place == 0   ? arc <= 2
                             : place == 1 ? arc < 40 || above_ == 2
                                          : (arc >= 1 && arc <= 26) || above_ != 0;
        above_ |= arc;
        ++place_;
        return allowed ? std::nullopt : std::optional{place};
    }

private:
    int place_ = 0;
    std::uint64_t above_ = 0; // the first arc, then 0 only under 0.0
};

} // namespace vyr

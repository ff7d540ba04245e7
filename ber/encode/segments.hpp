// How CER writes long strings.
#pragma once

#include <algorithm>
#include <cstdint>

#include "ber/encode/writer.hpp"
#include "ber/string_types.hpp"

namespace vyr::ber {

// The segments that CER makes of a long string: full ones and a last one (X.690 9.2, 8.6.4, 8.7.3).
class Segments
{
public:
    static constexpr std::uint64_t most = 1000; // octets of contents

    // units: octets or bits of the whole string.
    Segments(Writer<Order::forward>& out, bool isBits, std::uint64_t units)
        : out_{out}, isBits_{isBits}, unused_{isBits ? -units & 7 : 0}, left_{isBits ? (units + 7) / 8 : units}
    {
    }

    void put(std::uint8_t octet) { put(Octets{&octet, 1}); }
    void put(Octets octets)
    {
        while (!octets.empty()) {
            if (room_ == 0) begin();
            const std::size_t count = std::min<std::size_t>(room_, octets.size());
            out_.put(octets.first(count));
            room_ -= count;
            octets = octets.subspan(count);
        }
    }

private:
    void begin()
    {
        room_ = std::min(left_, most - isBits_);
        left_ -= room_;
        out_.putHeader(isBits_ ? bitStringTag : octetStringTag, false, room_ + isBits_);
        if (isBits_) out_.put(static_cast<std::uint8_t>(left_ == 0 ? unused_ : 0));
    }

    Writer<Order::forward>& out_;
    bool isBits_;
    std::uint64_t unused_; // bits in the last octet
    std::uint64_t left_;   // octets for the segments to come
    std::uint64_t room_ = 0;
};

} // namespace vyr::ber

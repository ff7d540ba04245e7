// When a decoded value need not come back from its own encoding. What one coder does by design stands in its row of
// tests/support/rules.cpp; what several share stands in excuses.cpp.
#pragma once

#include <span>
#include <string_view>

#include "fuzz/answer.hpp"

namespace vyr::fuzz {

struct Excuses
{
    using Encoding = std::span<const std::uint8_t>;

    bool forEncoder(std::string_view message) const;     // which refuses the value
    bool forDecoder(std::string_view message) const;     // which refuses its encoding
    bool forChange(Encoding sent, Encoding again) const; // what comes back is encoded otherwise
    bool forOtherForm() const;                           // it has the same encoding, but the comparator tells it apart

    const VyrControlTable& table;
    const test::Rules& rules; // of the encoding
    const Trial& trial;
    const Answer& answer;
};

} // namespace vyr::fuzz

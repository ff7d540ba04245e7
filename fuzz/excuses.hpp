// When a decoded value need not come back from its own encoding. What one coder does by design stands in its row of
// tests/support/rules.cpp; what several share stands in excuses.cpp.
#pragma once

#include <string_view>

#include "fuzz/answer.hpp"

namespace vyr::fuzz {

// Known faults, so that a run can go on to others. Each goes when its fault is mended.
namespace known {
inline constexpr bool roomForWrongElements = true; // a list gets room for all that it counts, before it looks at a tag
inline constexpr bool costlyWaitingTypes = true;   // open types that wait for their keys keep long paths and their encodings
inline constexpr bool defaultAdditionsSent = true; // an absent DEFAULT addition behind a pointer is encoded as if it had come
inline constexpr bool emptyListsDefault = true;    // an empty linked list without a presence bit may become its DEFAULT
} // namespace known

struct Excuses
{
    bool forEncoder(std::string_view message) const; // which refuses the value
    bool forDecoder(std::string_view message) const; // which refuses its encoding
    bool forChange() const;                          // another value comes back
    bool forOtherForm() const;                       // it has the same encoding, but the comparator tells it apart

    const test::Rules& rules; // of the encoding
    const Trial& trial;
    const Answer& answer;
};

// Whether decoding in another way may give another answer than this.
bool waysMayDiffer(const Answer& answer);

} // namespace vyr::fuzz

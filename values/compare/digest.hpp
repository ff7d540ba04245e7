// A number that is the same for all values that are the same (sameValue), and mostly different for others.
//
// Which values share a number depends on the seed. So nobody who doesn't know it can make up many such values, to have a
// comparison of sets take for ever.
#pragma once

#include <cstdint>
#include <utility>

#include "core/model/value.hpp"

namespace vyr {

class Digests
{
public:
    explicit Digests(std::uint64_t seed) : seed{seed} {}

    std::uint64_t of(const Value& value);

    // Whether the digests given so far can't be compared with each other, and all have to be taken again. At most once: a
    // CONTAINING value that has both forms equals one that is only encoded, so where both occur, contents are left out.
    bool startOver() { return hasBothForms && hasOnlyEncoding && !std::exchange(leavesContentsOut, true); }

    const std::uint64_t seed;
    bool hasBothForms = false;
    bool hasOnlyEncoding = false;
    bool leavesContentsOut = false;
};

} // namespace vyr

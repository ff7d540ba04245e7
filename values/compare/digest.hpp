// A hash of a value: equal for values that sameValue finds equal, and mostly different for others.
//
// The hash is seeded, so that a sender can't prepare many colliding values to make a comparison of SET OF values quadratic.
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

    // Whether the digests so far can't be compared with each other and must all be computed again. True at most once: a
    // CONTAINING value that has both forms equals one that is only encoded, so where both occur, contents are left out.
    bool startOver() { return hasBothForms && hasOnlyEncoding && !std::exchange(leavesContentsOut, true); }

    const std::uint64_t seed;
    bool hasBothForms = false;
    bool hasOnlyEncoding = false;
    bool leavesContentsOut = false;
};

} // namespace vyr

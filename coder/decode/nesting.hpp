// Limits on nesting. Decoders are recursive, so without a limit a few kilobytes of headers from a stranger would exhaust the
// stack.
//
//     resetNesting(*world.block);                        where a decode begins
//     const NestedStructure nested{world};               around each value with parts
//     const NestedString nested{world};                  around the segments of a constructed string
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "core/base/errors.hpp"
#include "vyr/world_block.h"

namespace vyr {

// A contained value is decoded at the depth of the value around it, which seqSetSavedDepth hands over.
inline void resetNesting(VyrWorldBlock& block)
{
    block.constructedDepth = 0;
    block.seqSetDepth = std::exchange(block.seqSetSavedDepth, 0);
}

// One level of values with parts (KindInfo::hasParts). Raises Row::seqSetNesting beyond the limit.
class NestedStructure
{
public:
    explicit NestedStructure(VyrGlobal& world) : block_{*world.block}
    {
        const std::uint32_t around = block_.seqSetDepth;
        if (around > block_.seqSetNestingLimit - 1) raise(world, Row::seqSetNesting); // a limit of 0 is none
        if (block_.recordMaxNesting) block_.seqSetDeepest = std::max(block_.seqSetDeepest, around + 1);
        block_.seqSetDepth = around + 1;
    }
    ~NestedStructure() { --block_.seqSetDepth; }
    NestedStructure(const NestedStructure&) = delete;
    NestedStructure& operator=(const NestedStructure&) = delete;

private:
    VyrWorldBlock& block_;
};

// One level of constructed string encodings (X.690 8.6.4, 8.7.3). Raises Row::constructedNesting beyond the limit.
class NestedString
{
public:
    explicit NestedString(VyrGlobal& world) : block_{*world.block}
    {
        const std::uint32_t depth = block_.constructedDepth + 1;
        if (block_.constructedNestingLimit && depth > block_.constructedNestingLimit) raise(world, Row::constructedNesting);
        block_.constructedDepth = depth;
    }
    ~NestedString() { --block_.constructedDepth; }
    NestedString(const NestedString&) = delete;
    NestedString& operator=(const NestedString&) = delete;

private:
    VyrWorldBlock& block_;
};

} // namespace vyr

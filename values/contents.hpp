// The decoded form of a CONTAINING value, while it is walked.
//
//     const ContainedParts parts = containedParts(table, type);
//     const InContents contents{world, parts};
//     walk(...);
#pragma once

#include <cstdint>

#include "core/base/undo.hpp"
#include "core/model/facts.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/world_block.h"

namespace vyr {

// For the length of a scope the encoding rules of the contents hold, and no data pointer names a marked object.
class InContents
{
public:
    InContents(VyrGlobal& world, const ContainedParts& parts)
        : settings_{world},
          rules_{world.encRules, parts.rules == -1 ? world.encRules : static_cast<std::uint32_t>(parts.rules)},
          state_{stateOf(world), stateOf(world) | VYR_STATE_STORED_ENCODING}
    {
    }

private:
    std::uint32_t& stateOf(VyrGlobal& world) { return world.block ? world.block->state : noBlock_; }

    std::uint32_t noBlock_ = 0;
    KeepSettings settings_;
    Restore<std::uint32_t> rules_;
    Restore<std::uint32_t> state_;
};

} // namespace vyr

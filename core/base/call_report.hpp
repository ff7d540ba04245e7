// What a call reports in the world beside its code.
//
// A callback of the program may make calls of its own, and reads their reports. Around the callback this guard keeps the report
// of the running call.
#pragma once

#include <cstdint>

#include "core/base/saved.hpp"
#include "vyr/world_block.h"

namespace vyr {

class KeepReport
{
public:
    explicit KeepReport(VyrGlobal& world)
        : saved_{world.bytesRead, world.decLength, world.reportedLength, world.block ? world.block->paddingBits : none_}
    {
    }

private:
    std::uint8_t none_ = 0; // for a world that only prints
    const Saved<std::uint32_t, std::uint32_t, std::uintptr_t, std::uint8_t> saved_;
};

} // namespace vyr

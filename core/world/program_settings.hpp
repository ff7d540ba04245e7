// The settings that a program has made, while a running call changes them for its own use.
//
//     const KeepSettings settings{world};
//     const Restore rules{world.encRules, VYR_BER};
//
// A duplicate that a callback makes meanwhile starts with the program's settings, which each KeepSettings passes on.
#pragma once

#include "core/base/undo.hpp"
#include "vyr/world.h"

namespace vyr {

struct ProgramSettings
{
    std::uint32_t encRules;
    std::uint32_t encFlags;
    std::uint32_t decFlags;
    const VyrMemMgrTable* memMgr;
};

inline ProgramSettings currentSettings(const VyrGlobal& world)
{
    return {world.encRules, world.encFlags, world.decFlags, world.memMgr};
}

inline ProgramSettings programSettings(const VyrGlobal& world)
{
    return world.programSettings ? *static_cast<const ProgramSettings*>(world.programSettings) : currentSettings(world);
}

class KeepSettings
{
public:
    explicit KeepSettings(VyrGlobal& world) : settings_{programSettings(world)}, kept_{world.programSettings, &settings_} {}

private:
    const ProgramSettings settings_;
    const Restore<const void*> kept_;
};

} // namespace vyr

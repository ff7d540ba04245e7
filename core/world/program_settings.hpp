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
    bool outputIsOpen = false; // by an encoder that waits for the running call, or by a service that is no encoder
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
    // writesOutput: for a service that is no encoder, but writes an output as one does.
    explicit KeepSettings(VyrGlobal& world, bool writesOutput = false)
        : settings_{programSettings(world)}, kept_{world.programSettings, &settings_}
    {
        settings_.outputIsOpen |= writesOutput;
    }

private:
    ProgramSettings settings_;
    const Restore<const void*> kept_;
};

} // namespace vyr

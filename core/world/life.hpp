// Helpers shared by a world's start-up, duplication and shut-down.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

// Zeroes a world, except for the application's variable. Nothing is released.
void clearWorld(VyrGlobal& world, std::uintptr_t userVar);

// vyrDupWorld with other settings: those of the running call, for a call nested in it.
struct ProgramSettings;
int duplicateWorld(VyrGlobal& source, VyrGlobal& destination, const ProgramSettings& settings);

// Releases what a world owns, also a partly built one: what was linked, the memory manager, the internal block.
void releaseWorld(VyrGlobal& world);

// Closes and deletes the file behind the trace window, if there is one.
void removeTemporaryTrace(VyrGlobal& world);

} // namespace vyr

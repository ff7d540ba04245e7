// What the beginning, the duplication and the end of a world have in common.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

// Makes a world blank but for the application's variable. Nothing is released.
void clearWorld(VyrGlobal& world, std::uintptr_t userVar);

// Releases what a world owns, or as much as there is of it: what was linked, the memory manager, the internal block.
void releaseWorld(VyrGlobal& world);

// Closes and deletes the file behind the trace window, if there is one.
void removeTemporaryTrace(VyrGlobal& world);

} // namespace vyr

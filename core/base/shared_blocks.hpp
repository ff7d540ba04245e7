// Reference counting for what a world shares with its duplicates: tables of type routines, object sets made at run time, an
// open trace file. Worlds may end in any order; the last holder frees the object.
//
//     if (!share(things)) return VYR_RC_OUT_OF_MEMORY;     a duplicate now holds them too
//     if (letGo(table)) world.libFree(table);              a world ends
//
// Objects are identified by their address and need no registration; one that was never shared has one holder.
#pragma once

#include <span>

namespace vyr {

// Adds a reference to each; NULLs are skipped. False: out of memory, and nothing has changed.
bool share(std::span<const void* const> things);

// Drops a reference. True: it was the last, and the caller frees the object.
bool letGo(const void* thing);

} // namespace vyr

// What a world and its duplicates hold in common: tables of type routines, object sets made at run time, an open trace file.
// Each world may end before the others, so the last one to let go of a thing frees it.
//
//     if (!share(things)) return VYR_RC_OUT_OF_MEMORY;     a duplicate now holds them too
//     if (letGo(table)) world.libFree(table);              a world ends
//
// Things are known by their address and need no preparation; one that was never shared has one holder.
#pragma once

#include <span>

namespace vyr {

// One more world holds each of these; NULLs are passed over. False: out of memory, and nothing has changed.
bool share(std::span<const void* const> things);

// One world fewer holds a thing. True: no other does, and the caller frees it.
bool letGo(const void* thing);

} // namespace vyr

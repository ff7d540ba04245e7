// Control tables that come in a library of their own.
#pragma once

#include "vyr/world.h"

namespace vyr {

// Calls the library's vyrGetHeader; nullptr without such a library or function. The library stays loaded, because the table
// lies in it, and the world uses the same library from then on.
const VyrControlTable* loadControlTable(VyrGlobal& world, const char* libraryName);

} // namespace vyr

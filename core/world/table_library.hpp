// Control tables that come in a library of their own.
#pragma once

#include "vyr/world.h"

namespace vyr {

// What the library's vyrGetHeader returns; nullptr without such a library or function. The library stays loaded, for the table
// lies in it, and the world asks the same one from then on.
const VyrControlTable* loadControlTable(VyrGlobal& world, const char* libraryName);

} // namespace vyr

// What every link function for REAL installs, whatever its encoding rules.
#pragma once

#include "vyr/link.h"

namespace vyr {

void linkRealServices(VyrGlobal* world);

} // namespace vyr

// What every link function for REAL brings, whatever its encoding rules.
#pragma once

#include "vyr/link.h"

namespace vyr {

void linkRealServices(VyrGlobal* world);

} // namespace vyr

// One step of vyrTest: a value there and back by the rules and flags that the world has now, with the report of it.
#pragma once

#include "vyr/world.h"

namespace vyr::harness {

// 0, or the code of the last thing that failed. run is the number that the titles show.
int runStep(VyrGlobal& world, int pdu, const void* value, int run);

} // namespace vyr::harness

// One step of vyrTest: a round trip of a value under the world's current rules and flags, and its report.
#pragma once

#include "vyr/world.h"

namespace vyr::harness {

// 0, or the code of the last thing that failed. run is the number that the titles show.
int runStep(VyrGlobal& world, int pdu, const void* value, int run);

} // namespace vyr::harness

// The printer of BER, DER and CER traces. record: a TraceRecord.
#pragma once

#include "vyr/world.h"

namespace vyr::ber {

void printBerTrace(VyrGlobal* world, const void* record);

} // namespace vyr::ber

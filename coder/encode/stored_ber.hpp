// Encoders copy what a value holds encoded: open types, ANY, unknown extension additions. A decoder of other rules may have
// left it there. These functions find that out as far as the octets show it.
#pragma once

#include <cstdint>

#include "core/base/octets.hpp"
#include "vyr/world.h"

namespace vyr {

// X.690 8.1: exactly one tag, length and contents.
bool isOneBerValue(Octets octets);

// The tag of such a value as the control table holds it; 0 when its number is too high for that.
std::uint16_t tagOf(Octets value);

// Raises Row::misencodedValue for an XML element. Anything else passes: an application may store several BER values in a row.
void refuseStoredXml(VyrGlobal& world, Octets octets);

} // namespace vyr

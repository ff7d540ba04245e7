// The entry point of the E-XER encoder, which vyrEncode reaches through the world. encoder.hpp tells how it works.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

int vyrExerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags);

} // namespace vyr

// The constraint check before encoding and after decoding.
#pragma once

#include "core/call/call.hpp"

namespace vyr {

// Has the constraint checker look at a value when there is one, the table asks for it, the flags don't refuse it and the call
// is not nested. A violation ends the call.
void checkConstraints(Call& call, int pdu, const void* value);

} // namespace vyr

// The one-line value notation that is passed to an application's own print routine for a value.
#pragma once

#include "core/model/value.hpp"

namespace vyr {

// To be freed with vyrFree. NULL when the value has no such text: structured values, strings in segments, encodings of open
// types, octets that are in a marked object, no value at all; and when there is no memory.
char* allocateSimpleText(const Value& value);

} // namespace vyr

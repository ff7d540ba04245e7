// What an application's routine is shown of a value that it prints itself: value notation on one line.
#pragma once

#include "core/model/value.hpp"

namespace vyr {

// To be freed with vyrFree. NULL when the value has no such text: structured values, strings in segments, encodings of open
// types, octets that are in a marked object, no value at all; and when there is no memory.
char* allocateSimpleText(const Value& value);

} // namespace vyr

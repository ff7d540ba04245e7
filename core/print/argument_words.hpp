// The arguments of a printf call as words of pointer width.
//
// The application's print routines are called with a format and ten such words, so that a routine written without <stdarg.h>
// can pass them on. A 64-bit number takes two words in a 32-bit program.
#pragma once

#include <array>
#include <cstdarg>
#include <cstdint>

namespace vyr {

using ArgumentWords = std::array<std::uintptr_t, 10>;

// Reads as many arguments as the format names. False when words can't carry them: there are more than ten, or floating-point
// numbers, or conversions that only printf itself knows.
bool readArgumentWords(ArgumentWords& words, const char* format, std::va_list arguments);

} // namespace vyr

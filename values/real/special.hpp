// Special values of REAL: infinities, NOT-A-NUMBER and minus zero, as numbers and by name (vyr/real.h shows both forms).
#pragma once

#include <limits>
#include <string_view>

#include "vyr/real.h"
#include "vyr/world.h"

namespace vyr {

// PLUS-INFINITY as a number of width octets: 4 is a float, else a double.
constexpr double plusInfinity(int width)
{
    return width == sizeof(float) ? double{std::numeric_limits<float>::max()} : std::numeric_limits<double>::max();
}

// Which special value, if any, a number of width octets stands for.
VyrRealSpecial specialOf(double number, int width);

// The double that stands for a special value.
double numberOf(VyrRealSpecial special);

// Names as decimal texts hold them; NULL for an ordinary number. The other way round, a text that is no such name gives
// VYR_REAL_ORDINARY.
const char* specialText(VyrRealSpecial special);
VyrRealSpecial specialNamed(std::string_view text);

// The same name in value notation, with hyphens.
const char* specialNotation(VyrRealSpecial special);

// Puts a number into a value of 4 or 8 octets. One that a float can't hold ends the call.
void storeReal(VyrGlobal& world, void* place, int width, double number);

} // namespace vyr

/*
 * Recognizes, names and produces the special values of REAL. One table holds their two spellings,
 * and its last entry answers a search that finds nothing. The number plusInfinity(width) stands
 * for infinity, so what counts as infinite depends on the width of the value. The functions at the
 * end offer the same for a value given by pointer and size.
 */
#include "values/real/special.hpp"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/primitives/integers.hpp"

namespace vyr {
namespace {

struct SpecialNames
{
    VyrRealSpecial special;
    const char* notation;
    const char* text;
};
// ORDINARY must stay last: both searches stop in front of it and return it if nothing matches, so
// its null text is never compared.
constexpr SpecialNames specials[] = {{VYR_REAL_ZERO, "0", "0"},
                                     {VYR_REAL_PLUS_INFINITY, "PLUS-INFINITY", "PLUS_INFINITY"},
                                     {VYR_REAL_MINUS_INFINITY, "MINUS-INFINITY", "MINUS_INFINITY"},
                                     {VYR_REAL_NOT_A_NUMBER, "NOT-A-NUMBER", "NOT_A_NUMBER"},
                                     {VYR_REAL_MINUS_ZERO, "-0", "-0"},
                                     {VYR_REAL_ORDINARY, nullptr, nullptr}};

const SpecialNames& namesOf(VyrRealSpecial special)
{
    return *std::find_if(std::begin(specials), std::end(specials) - 1,
                         [&](const SpecialNames& names) { return names.special == special; });
}

// A null pointer or an unknown size counts as ORDINARY.
VyrRealSpecial specialAt(const void* real, int size)
{
    if (real && size == sizeof(float)) return specialOf(load<float>(real), size);
    if (real && size == sizeof(double)) return specialOf(load<double>(real), size);
    return VYR_REAL_ORDINARY;
}

// Infinities stay infinities in a float.
bool put(void* real, int size, double number)
{
    if (size == sizeof(double)) {
        store<double>(real, number);
    } else if (size == sizeof(float)) {
        // Without the clamp, a double beyond the range of float would make the conversion
        // undefined.
        store<float>(real, static_cast<float>(std::clamp(number, -plusInfinity(size), plusInfinity(size))));
    } else {
        return false;
    }
    return true;
}

} // namespace

VyrRealSpecial specialOf(double number, int width)
{
    // NaN fails both comparisons and the test for zero, and so reaches the last line. Since -0 ==
    // 0, only signbit tells the zeros apart.
    if (number >= plusInfinity(width)) return VYR_REAL_PLUS_INFINITY;
    if (number <= -plusInfinity(width)) return VYR_REAL_MINUS_INFINITY;
    if (number == 0) return std::signbit(number) ? VYR_REAL_MINUS_ZERO : VYR_REAL_ZERO;
    return std::isnan(number) ? VYR_REAL_NOT_A_NUMBER : VYR_REAL_ORDINARY;
}

double numberOf(VyrRealSpecial special)
{
    switch (special) {
        case VYR_REAL_PLUS_INFINITY: return plusInfinity(sizeof(double));
        case VYR_REAL_MINUS_INFINITY: return -plusInfinity(sizeof(double));
        case VYR_REAL_MINUS_ZERO: return -0.0;
        case VYR_REAL_ZERO: return 0;
        default: return -std::numeric_limits<double>::quiet_NaN();
    }
}

const char* specialText(VyrRealSpecial special) { return namesOf(special).text; }
const char* specialNotation(VyrRealSpecial special) { return namesOf(special).notation; }

// The whole text must match the spelling with underscores: 0.0 and PLUS-INFINITY are ORDINARY
// here.
VyrRealSpecial specialNamed(std::string_view text)
{
    return std::find_if(std::begin(specials), std::end(specials) - 1,
                        [&](const SpecialNames& names) { return names.text == text; })
        ->special;
}

void storeReal(VyrGlobal& world, void* place, int width, double number)
{
    const double magnitude = std::fabs(number);
    // For a float, 1e39 is an error, but a double that stands for infinity passes, and put clamps
    // it to the limit of float. NaN passes too, as its comparisons fail.
    if (width == sizeof(float) && magnitude > plusInfinity(width) && magnitude < plusInfinity(sizeof(double)))
        raise(world, Row::realTooLarge);
    if (!put(place, width, number)) raiseUnknownWidth(world, width);
}

} // namespace vyr

using namespace vyr;

int vyr_is_float_special_value(const void* real, int size, int special) { return specialAt(real, size) == special; }

int vyr_set_float_special_value(void* real, int size, int special)
{
    // The range is checked before the cast, because special arrives as a plain int. The result is
    // 1 only if a value was stored.
    if (!real || special < VYR_REAL_PLUS_INFINITY || special > VYR_REAL_MINUS_ZERO) return 0;
    return put(real, size, numberOf(static_cast<VyrRealSpecial>(special)));
}

// The result is a constant string that the caller must not free, or null for an ordinary value.
const char* vyr_get_float_special_value_string(const void* real, int size, int underscore)
{
    const VyrRealSpecial special = specialAt(real, size);
    return underscore ? specialText(special) : specialNotation(special);
}

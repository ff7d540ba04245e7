/*
 * Orders a REAL value against a constant from a constraint, and turns such a value into a detail
 * to show. orderOf compares two decimal texts directly and passes other pairs to the linked
 * comparison, giving nothing if there is none. compareWithConstant, which vyrLinkConstraintReal
 * installs, reads both sides as a double with its original width, ranks the special values, and
 * compares digits only if both are ordinary.
 */
#include "values/constraints/real_constraint.hpp"

#include <cmath>
#include <limits>

#include "core/model/facts.hpp"
#include "values/real/special.hpp"
#include "vyr/constraints.h"

namespace vyr {
namespace {

// The width is that of the original form in octets. It decides what counts as special and whether
// two numbers are compared as floats; a text counts as a double.
struct Number
{
    double number;
    int width;
};

// Blanks around a number don't matter; a name must stand alone. Nothing for a text that is no REAL.
std::optional<Number> readText(std::string_view text)
{
    if (text.empty()) return std::nullopt;
    constexpr int width = sizeof(double);
    const VyrRealSpecial special = specialNamed(text);
    if (special != VYR_REAL_ORDINARY) return Number{numberOf(special), width};
    const DecimalText decimal{text};
    // Anything left over after the number makes the whole text invalid.
    if (!decimal.rest.empty()) return std::nullopt;
    return Number{toDouble(decimal.number), width};
}

std::optional<Number> read(const Value& real)
{
    const RealValue value = realValue(real);
    return value.selector == 1 ? readText(value.text) : Number{value.number, value.width};
}

// The greatest double and the greatest float both stand for PLUS-INFINITY, so what is special is compared by what it means.
int rankOf(const Number& number)
{
    switch (specialOf(number.number, number.width)) {
        case VYR_REAL_MINUS_INFINITY: return 0;
        case VYR_REAL_PLUS_INFINITY: return 2;
        case VYR_REAL_NOT_A_NUMBER: return 3;
        default: return 1;
    }
}

template <class T>
RealOrder orderOfNumbers(T a, T b)
{
    // == takes both zeros as equal, so the sign bit has to tell them apart: -0 is less than +0.
    if (a == b && a == 0)
        return std::signbit(a) == std::signbit(b) ? RealOrder::equal : std::signbit(a) ? RealOrder::less : RealOrder::greater;
    return a == b ? RealOrder::equal : a < b ? RealOrder::less : RealOrder::greater;
}

} // namespace

RealOrder compareWithConstant(const Value& real, const VyrTypeEntry& constants, const void* constant)
{
    const std::optional<Number> a = read(real);
    const std::optional<Number> b = read(valueAt(real.world, constants, constant));
    if (!a || !b) return RealOrder::unknown;
    const int rankA = rankOf(*a);
    const int rankB = rankOf(*b);
    if (rankA != rankB) return rankA < rankB ? RealOrder::less : RealOrder::greater;
    // Two special values of the same rank are equal, even two NaNs, which == would never find
    // equal.
    if (rankA != 1) return RealOrder::equal;
    if (a->width == b->width) return orderOfNumbers(a->number, b->number);
    // As a double, the float 0.1 is about 0.1000000015 and would come out greater than the double
    // 0.1.
    return orderOfNumbers(static_cast<float>(a->number), static_cast<float>(b->number)); // 0.1 is 0.1 in either width
}

std::optional<RealOrder> orderOf(const Value& real, const VyrTypeEntry& constants, const void* constant)
{
    // Two texts are compared without going through double, so digits beyond its precision still
    // count. A null constant is taken as an empty text.
    if (real.type.kind == VYR_KIND_REAL_DECIMAL && constants.kind == VYR_KIND_REAL_DECIMAL) {
        const auto* const text = static_cast<const char*>(constant);
        return compareReals(realValue(real).text, text ? std::string_view{text} : std::string_view{});
    }
    const RealComparison compare = linkedRealComparison(real.world);
    return compare ? std::optional{compare(real, constants, constant)} : std::nullopt;
}

Detail shownReal(const Value& real)
{
    const RealValue value = realValue(real);
    if (value.selector == 1) return value.text.data();
    // The number that stands for an infinity is shown as infinity, not as the greatest float or
    // double.
    switch (specialOf(value.number, value.width)) {
        case VYR_REAL_PLUS_INFINITY: return std::numeric_limits<double>::infinity();
        case VYR_REAL_MINUS_INFINITY: return -std::numeric_limits<double>::infinity();
        default: return value.number;
    }
}

} // namespace vyr

void vyrLinkConstraintReal(VyrGlobal* world)
{
    if (world && world->block) world->block->realConstraint = reinterpret_cast<VyrRoutine>(vyr::compareWithConstant);
}

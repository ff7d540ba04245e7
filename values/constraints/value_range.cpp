// Ranges of values: INTEGER (1..10), REAL (0..MAX). TIME values are compared in time_constraints.cpp.
#include <utility>

#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "values/constraints/check.hpp"
#include "values/constraints/real_constraint.hpp"

namespace vyr {
namespace {

// Number is std::int64_t or std::uint64_t, and the bounds may have the other signedness. The
// std::cmp functions compare by mathematical value: with an unsigned 5 and the signed bounds
// -1..10, a plain <= would turn -1 into 2^64-1 and put 5 below the range.
template <class Number>
bool isWithin(Number number, const Operand& operand, const VyrConstraintNode& node)
{
    const int width = operand.constants.lenWidth;
    const auto contain = [number](auto lower, auto upper) {
        return std::cmp_less_equal(lower, number) && std::cmp_less_equal(number, upper);
    };
    const std::uint8_t* const bounds = addressIn(node);
    return operand.constants.kind == VYR_KIND_INTEGER
               ? contain(loadSigned(bounds, width), loadSigned(bounds + width, width))
               : contain(loadUnsigned(bounds, width), loadUnsigned(bounds + width, width));
}

// The constants are two pointers here, the lower bound first. A bound for which hugeConstant
// yields nothing leaves its side open.
bool checkHugeRange(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Piece piece = onlyPiece(operand.value, Form::pointer);
    if (!piece.data || piece.units == 0) raise(check.world, Row::misencodedValue);
    const HugeInteger number{piece.octets(), isSigned(operand.value.type)};

    const std::uint8_t* const bounds = addressIn(node);
    const auto lower = hugeConstant(operand.constants, loadPointer(bounds));
    const auto upper = hugeConstant(operand.constants, loadPointer(bounds + sizeof(void*)));
    // Unsigned constants exclude a negative number by themselves, even when the lower side is
    // open.
    const bool isInside =
        (!lower || number >= *lower) && (!upper || number <= *upper) && (isSigned(operand.constants) || !number.isNegative());
    if (check.breaks(isInside)) check.leave(Row::rangeText, shownNumber(check, number));
    return isInside;
}

bool checkRealRange(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Value& real = operand.value;
    if (operand.constants.kind == VYR_KIND_REAL_MIXED) return check.notCompared();
    const bool isText = real.type.kind == VYR_KIND_REAL_DECIMAL;
    const Row row = isText ? Row::rangeText : Row::rangeReal;

    const std::uint8_t* const bounds = addressIn(node);
    const bool areTexts = operand.constants.kind == VYR_KIND_REAL_DECIMAL; // then there are two pointers to them
    // bound is 0 for the lower and 1 for the upper one. Texts are reached through pointers, so
    // they are a pointer's size apart; other constants lie in place, constants.size apart.
    const auto order = [&](int bound) {
        const std::uint8_t* const place = bounds + bound * (areTexts ? sizeof(void*) : operand.constants.size);
        const auto found = orderOf(real, operand.constants, areTexts ? loadPointer(place) : place);
        if (found == RealOrder::unknown) raise(check.world, row, shownReal(real));
        return found;
    };
    // Both orders are taken before either is judged, so an unknown order to the upper bound raises
    // even for a value below the lower one. Equality counts as inside: for 0..10 both 0 and 10
    // pass.
    const auto toLower = order(0);
    const auto toUpper = order(1);
    const bool isInside = toLower && toLower != RealOrder::less && toUpper != RealOrder::greater;
    return check.answer(isInside, row, shownReal(real));
}

} // namespace

bool checkRange(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Value& value = operand.value;
    const bool isHuge = value.type.kind == VYR_KIND_HUGE_INTEGER;
    // Huge constants are pointers to the bounds and the other integers lie in place, so a mixed
    // pair must not get as far as isWithin or checkHugeRange, which would misread them.
    if (isHuge != (operand.constants.kind == VYR_KIND_HUGE_INTEGER)) return check.notCompared();
    switch (value.type.kind) {
        case VYR_KIND_INTEGER: {
            const std::int64_t number = value.signedAt(0, value.type.lenWidth);
            return check.answer(isWithin(number, operand, node), Row::rangeSigned, number);
        }
        case VYR_KIND_INTEGER_UNSIGNED: {
            const std::uint64_t number = value.unsignedAt(0, value.type.lenWidth);
            return check.answer(isWithin(number, operand, node), Row::rangeUnsigned, number);
        }
        case VYR_KIND_HUGE_INTEGER: return checkHugeRange(check, operand, node);
        case VYR_KIND_REAL:
        case VYR_KIND_REAL_DECIMAL: return checkRealRange(check, operand, node);
        case VYR_KIND_TIME: return checkTimeRange(check, operand, node);
        default: return check.notCompared();
    }
}

} // namespace vyr

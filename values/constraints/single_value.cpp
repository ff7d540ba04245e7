// Single values: INTEGER (1 | 3), Person (boss).
#include "values/constraints/single_value.hpp"

#include <utility>

#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "core/table/string_types.hpp"
#include "values/compare/leaves.hpp"
#include "values/constraints/check.hpp"
#include "values/constraints/real_constraint.hpp"
#include "values/time/iso_time.hpp"

namespace vyr {
namespace {

bool isHuge(const Value& value) { return value.type.kind == VYR_KIND_HUGE_INTEGER; }

// Passes the number on with its own signedness, so the action must accept both types.
template <class Action>
auto withNumber(const Value& integer, const Action& action)
{
    return integer.kind().isSigned ? action(integer.signedAt(0, integer.type.lenWidth))
                                   : action(integer.unsignedAt(0, integer.type.lenWidth));
}

bool sameNumber(const Value& value, const Value& constant)
{
    // cmp_equal compares the numbers themselves. A plain == would convert a signed -1 to unsigned
    // and find it equal to the largest unsigned number.
    return withNumber(value, [&](auto a) { return withNumber(constant, [a](auto b) { return std::cmp_equal(a, b); }); });
}

Piece checkedHugeInteger(const Value& number)
{
    const Piece piece = onlyPiece(number, Form::pointer);
    // Even zero takes one octet, so a number without octets is an error in the value and not
    // merely a mismatch.
    if (!piece.data || piece.units == 0) raise(number.world, Row::misencodedValue);
    return piece;
}

Row rowForReal(const Value& real)
{
    // The row must suit what shownReal gives: a text for the decimal kind, else a number.
    return real.type.kind == VYR_KIND_REAL_DECIMAL ? Row::singleValueText : Row::singleValueReal;
}

Match matchReal(const Value& value, const Value& constant)
{
    if (constant.type.kind == VYR_KIND_REAL_MIXED) return Match::ignored;
    const auto order = orderOf(value, constant.type, constant.at);
    // A text that is no REAL raises an error, as it can neither meet nor break the constraint.
    if (order == RealOrder::unknown) raise(value.world, rowForReal(value), shownReal(value));
    return matchIf(order == RealOrder::equal);
}

bool sameIdentifier(const Value& value, const Value& constant)
{
    // Octets can be compared directly only when both sides hold the same encoded kind. In other
    // cases, such as linked arcs against an encoding, the arcs are compared.
    if (value.type.kind != constant.type.kind || value.kind().family != Family::encodedOid) return sameArcs(value, constant);
    return samePiece(value, onlyPiece(value, formOf(value.type)), constant, onlyPiece(constant, formOf(constant.type)));
}

// ---- Messages ----

void leaveString(Check& check, const Value& string)
{
    const Row row = holdsIri(string.type) ? Row::singleValueOther : Row::singleValueString;
    if (string.type.kind == VYR_KIND_CHAR_STRING_NLLTRM) return check.leave(row, textOf(string).data());
    const Piece piece = onlyPiece(string, formOf(string.type));
    check.leave(row, shownText(check, asText(piece.octets())));
}

void leaveViolation(Check& check, const Value& value)
{
    // The row and the type of the detail go together in each case. Families without a short form
    // to show leave the row alone.
    switch (value.kind().family) {
        case Family::integer:
        case Family::enumerated:
            if (value.kind().isSigned) return check.leave(Row::singleValueSigned, value.signedAt(0, value.type.lenWidth));
            return check.leave(Row::singleValueUnsigned, value.unsignedAt(0, value.type.lenWidth));
        case Family::boolean: return check.leave(Row::singleValueSigned, value.load<std::int8_t>());
        case Family::real: return check.leave(rowForReal(value), shownReal(value));
        case Family::hugeInteger: {
            const Piece piece = checkedHugeInteger(value);
            const HugeInteger number{piece.octets(), isSigned(value.type)};
            return check.leave(Row::singleValueOther, shownNumber(check, number));
        }
        case Family::characterString:
            // Only strings of single octets are shown; those with wider characters get the message
            // without their text.
            return value.kind().unit == Unit::octet ? leaveString(check, value) : check.leave(Row::singleValue);
        case Family::timeText: return check.leave(Row::singleValueOther, textOf(value).data());
        case Family::objectIdentifier:
        case Family::encodedOid: return check.leave(Row::singleValueOther, shownArcs(check, value));
        default: return check.leave(Row::singleValue);
    }
}

// For a linked OBJECT IDENTIFIER the node's data is the value: the pointer to the first arc.
Value constantIn(const Operand& operand, const VyrConstraintNode& node)
{
    const VyrTypeEntry& type = operand.constants;
    // With the pointer flag set, the constant is reached through the node's address like that of
    // the other kinds.
    const bool isInNode = type.kind == VYR_KIND_OBJID_LINK && !(type.flags & VYR_TYPE_POINTER);
    return valueAt(operand.value.world, type, isInNode ? static_cast<const void*>(&node.data) : addressIn(node));
}

} // namespace

Match matchLeaf(const Value& value, const Value& constant)
{
    const Family family = value.kind().family;
    // A value in segments is ignored whatever the constant is, so this comes before the test of
    // the constant. The difference shows inside a structure: ignored lets the other parts decide,
    // while notCompared leaves the whole value uncompared unless a part differs.
    if (value.kind().isSegmented() || value.type.kind == VYR_KIND_REAL_MIXED) return Match::ignored;
    if (constant.kind().isSegmented()) return Match::notCompared;
    // One side is held as a plain number and the other as octets, and neither comparison below
    // takes such a pair.
    if (isHuge(value) != isHuge(constant)) return Match::notCompared;
    switch (family) {
        case Family::integer:
        case Family::enumerated: return matchIf(sameNumber(value, constant));
        // Any octet but 0 is TRUE, so 1 and 255 are the same value.
        case Family::boolean: return matchIf((*value.at != 0) == (*constant.at != 0));
        case Family::real: return matchReal(value, constant);
        // Called for its error alone: it raises on a number without octets before the comparison.
        case Family::hugeInteger: checkedHugeInteger(value); return matchIf(sameHugeInteger(value, constant));
        case Family::bitString:
        case Family::octetString: return matchIf(sameString(value, constant));
        case Family::characterString: return matchIf(sameCharacters(value, constant));
        case Family::timeText: return matchIf(sameTime(textOf(value), textOf(constant)));
        case Family::objectIdentifier:
        case Family::encodedOid: return matchIf(sameIdentifier(value, constant));
        // NULL has a single value, so there is nothing to read.
        case Family::null: return Match::same;
        default: return Match::ignored;
    }
}

bool checkSingleValue(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Value& value = operand.value;
    const Value constant = constantIn(operand, node);
    const Match match = value.kind().hasParts() ? matchParts(value, constant) : matchLeaf(value, constant);
    // Must come before breaks, which is told only same or different. Otherwise a value that can't
    // be compared would be taken for one that differs.
    if (match == Match::ignored || match == Match::notCompared) return check.notCompared();
    if (check.breaks(match == Match::same)) leaveViolation(check, value);
    // The result is the bare match, even where breaks sees no violation in a difference.
    return match == Match::same;
}

} // namespace vyr

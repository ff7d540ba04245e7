// Evaluates lists of constraint nodes.
#include <array>

#include "core/base/call_report.hpp"
#include "values/constraints/met_contents.hpp"
#include "values/constraints/relation_scopes.hpp"

namespace vyr {

// ---- Operators ----

bool Combination::add(ConstraintOperator op, bool belongs)
{
    // op is the operator behind this node, previous_ the one before it. In A | B, a value in A
    // sets unionMet_, so a failing B at the end is forgiven; if A failed too, B returns false. In
    // A EXCEPT B, a failing A only sets leftFailed_, and a failing B at the end then returns false
    // because of it. If A was met, the failing B is what lets the value belong.
    const bool isIntersected = previous_ == ConstraintOperator::intersection;
    const bool isTakenAway = previous_ > ConstraintOperator::unionWith;
    if (belongs) {
        if (isTakenAway && !unionMet_) return false;
        if (op == ConstraintOperator::unionWith) meetAlternative();
        if (isIntersected && leftFailed_) return false;
    } else {
        if (isIntersected || (op == ConstraintOperator::intersection && !isTakenAway)) return false;
        if (op == ConstraintOperator::last) {
            if (previous_ == ConstraintOperator::last) return false;
            if (!unionMet_ && (leftFailed_ || previous_ == ConstraintOperator::unionWith)) return false;
        }
        if (isTakenAway) meetAlternative();
        if (op > ConstraintOperator::unionWith) leftFailed_ = true;
    }
    skip(op);
    return true;
}

void Combination::meetAlternative()
{
    // Behind EXCEPT, an alternative counts only if its left side held. If that failed, the mark is
    // used up here without setting unionMet_, so that the next alternative starts afresh.
    if (leftFailed_) {
        leftFailed_ = false;
    } else {
        unionMet_ = true;
    }
}

void Combination::skip(ConstraintOperator op)
{
    previous_ = op;
    // EXCEPT turns round the sense of the enclosing list: inside a list that is itself taken away,
    // the node behind EXCEPT is not negated. Any other operator sets negated back to outer_.
    const bool takesAway = op == ConstraintOperator::except || op == ConstraintOperator::allExcept;
    check_.negated = outer_ != takesAway;
}

// ---- Nodes ----

namespace {

bool checkIncluded(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const VyrTypeEntry& type = check.table.types[indexIn(node)];
    if (!isConstrained(type)) return true;
    const auto evaluate = [&] {
        // The included type supplies the constants, and true marks the operand as included, so
        // that allowsAll() and checkExtensible() disregard the extensions of its constraints.
        return meetsList(check, {operand.value, type, true, operand.place, operand.block}, type.constraint);
    };
    // Only a type that another one includes may include itself in the constraints on its parts.
    if (!operand.included || !operand.value.kind().hasParts()) return evaluate();

    MetContents::Membership membership{{operand.value.at}, &type, check.negated, false};
    const MetContents::Membership* const known = check.met.find(membership);
    // A known answer that breaks the check is used again only if leaveAgain() succeeds. Otherwise
    // the constraints are evaluated once more.
    if (known && (!check.breaks(known->belongs) || check.leaveAgain())) return known->belongs;
    membership.belongs = evaluate();
    check.met.add(membership);
    return membership.belongs;
}

bool checkNested(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    // The inner list gets a Combination of its own, so its operators are settled before the outer
    // list sees a single answer.
    return meetsList(check, operand, indexIn(node));
}

bool checkExtensible(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    if (meetsList(check, operand, indexIn(node))) return true;
    // A second index of 0 means that the constraint has no additions.
    const bool hasAdditions = secondIndexIn(node) != 0 && !operand.included && operand.value.type.flags & VYR_TYPE_EXTENSIBLE;
    return hasAdditions && meetsList(check, operand, secondIndexIn(node));
}

bool checkUserFunction(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const KeepReport report{check.world};
    const bool hasMessage = check.world.errMsg[0] != '\0';
    const void* block = operand.block;
    // The function gets the address of a local pointer, so if it changes the pointer,
    // operand.block stays as it was. A result of 0 means that the constraint is met.
    const int result = reinterpret_cast<VyrUserConstraint>(node.data)(&check.world, operand.place, &block);
    if (!hasMessage) check.world.errMsg[0] = '\0'; // that of a call which the function has made
    return check.answer(result == 0, Row::userConstraintFailed, result);
}

// A relation is evaluated at the end of its scope; until then it counts as met.
bool checkLater(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    if (check.scopes) check.scopes->wait(check, operand, node);
    return true;
}

// The checks by ConstraintKind. A kind without one is not for the checker; a list ends there.
constexpr auto nodeChecks = [] {
    // Indexed by the number of the kind; entries that are not set stay nullptr. A kind of 32 or
    // more would not compile here, because the array is filled in a constant expression.
    std::array<NodeCheck*, 32> checks{};
    const auto set = [&checks](ConstraintKind kind, NodeCheck* check) { checks[static_cast<std::size_t>(kind)] = check; };
    set(ConstraintKind::includedType, checkIncluded);
    set(ConstraintKind::nested, checkNested);
    set(ConstraintKind::extensible, checkExtensible);
    set(ConstraintKind::userFunction, checkUserFunction);
    set(ConstraintKind::relation, checkLater);
    set(ConstraintKind::range, checkRange);
    set(ConstraintKind::rangeLowerExcluded, checkRange);
    set(ConstraintKind::rangeUpperExcluded, checkRange);
    set(ConstraintKind::rangeBothExcluded, checkRange);
    set(ConstraintKind::size, checkSize);
    set(ConstraintKind::alphabet, checkAlphabet);
    set(ConstraintKind::alphabetWithBase, checkAlphabet);
    set(ConstraintKind::alphabetWide, checkAlphabetWide);
    set(ConstraintKind::pattern, checkPattern);
    set(ConstraintKind::timeSettings, checkTimeSettings);
    set(ConstraintKind::timeRecurrence, checkTimeRecurrence);
    set(ConstraintKind::timeDuration, checkTimeDuration);
    set(ConstraintKind::singleValue, checkSingleValue);
    set(ConstraintKind::innerType, checkElements);
    set(ConstraintKind::componentsFull, checkComponents);
    set(ConstraintKind::componentsPartial, checkComponents);
    set(ConstraintKind::objectSet, checkObjectSet);
    set(ConstraintKind::openTypePdu, checkOpenTypePdu);
    return checks;
}();

NodeCheck* checkFor(const Check& check, const VyrConstraintNode& node)
{
    // In such a run, the first node of another kind ends the list, even one of kind none.
    if (check.userFunctionsOnly && kindOf(node) != ConstraintKind::userFunction) return nullptr;
    return node.kind < nodeChecks.size() ? nodeChecks[node.kind] : nullptr;
}

// Unless the call is strict, an extension marker allows every value, and the rest of the list is not evaluated.
bool allowsAll(const Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    return kindOf(node) == ConstraintKind::extensible && !check.isStrict() && !operand.included &&
           operand.value.type.flags & VYR_TYPE_EXTENSIBLE;
}

} // namespace

bool meetsList(Check& check, const Operand& operand, std::size_t list)
{
    // Taken before the loop, while check.negated still has the value for the whole list; the
    // combination changes it for a node behind EXCEPT. It is the answer when the list ends early.
    const bool isAllowed = check.notCompared();
    Combination combination{check};
    for (const VyrConstraintNode& node : ConstraintNodes{check.table, skipMarkers(check.table, list)}) {
        const ConstraintKind kind = kindOf(node);
        // Such a node has nothing to evaluate and only hands on its operator. With allExcept, the
        // next node is taken away from everything: no left side has failed, so leftFailed_ stays
        // false.
        if (kind == ConstraintKind::none && !check.userFunctionsOnly) {
            combination.skip(operatorOf(node));
            continue;
        }
        NodeCheck* const nodeCheck = checkFor(check, node);
        if (!nodeCheck || allowsAll(check, operand, node)) return isAllowed;
        // The count tells whether the check has left a violation itself; if so, none is added
        // below.
        const std::size_t before = check.violations();
        const bool belongs = nodeCheck(check, operand, node);

        // An empty list belongs to EXCEPT WITH COMPONENT (...) although there is no element to blame.
        if (check.breaks(belongs) && check.violations() == before) check.leave(Row::singleValue);
        // False from the combination is final, and the nodes behind this one are not evaluated. A
        // list that runs to its end without it is met, and so is an empty one.
        if (!combination.add(operatorOf(node), belongs)) return false;
    }
    return true;
}

} // namespace vyr

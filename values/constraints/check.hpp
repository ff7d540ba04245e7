// The constraint checker: does a value lie within what its ASN.1 type allows (X.680 clause 49 and on, X.682)?
//
// entry.cpp            the entry points: vyrCheckConstraints for applications, vyrConstrain for the coders
// check_plan.cpp       works out, once for a table, which parts of a value need a visit and which quick test accepts them
// type_walker.cpp      visits those parts; what fails its quick test, or has none, goes to the evaluator:
// type_evaluator.cpp   checks one value: its parts, its type's list of constraint nodes, the built-in constraints
// node_evaluator.cpp   evaluates a list of nodes and combines their results
// the other files      one family of checks each
//
// A check is a function for one kind of node. It returns whether the value belongs to the set that the node describes, and
// knows nothing of operators. A new check is declared below and gets its line in the table of node_evaluator.cpp:
//
//     // INTEGER (lower..upper). The bounds are stored like values of operand.constants.
//     bool checkRange(Check& check, const Operand& operand, const VyrConstraintNode& node)
//     {
//         const std::int64_t number = operand.value.signedAt(0, operand.value.type.lenWidth);
//         const int width = operand.constants.lenWidth;
//         const std::uint8_t* const bounds = addressIn(node);
//         const bool isInside = loadSigned(bounds, width) <= number && number <= loadSigned(bounds + width, width);
//         return check.answer(isInside, Row::rangeSigned, number);
//     }
//
// Rules for all checks:
//  - A violation is not raised: answer() records it as pending, since another node of a union may still allow the value. The
//    pending violation is raised when the type's whole list has failed. Nested lists only return their result.
//  - After EXCEPT it is a violation when the value does belong to the set; answer() handles that. A check that can't compare
//    the value with the node returns notCompared(), which allows the value with or without EXCEPT.
//  - A value that can't be read (a NULL pointer, bad UTF-8) is an error whatever the operators: raise(world, row) at once.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/base/errors.hpp"
#include "core/base/text_out.hpp"
#include "core/model/huge_integer.hpp"
#include "core/model/value.hpp"
#include "core/table/constraint_nodes.hpp"
#include "vyr/flags.h"

namespace vyr {

class MetContents;
class RelationScopes;
struct CheckedType;

// The value that a list of constraints applies to.
struct Operand
{
    Value value;                   // never NULL; the value itself, not the pointer to it
    const VyrTypeEntry& constants; // how the nodes store values and bounds: value.type, or the type that owns the list
    bool included;                 // the list is that of an included type: INTEGER (Small)
    const std::uint8_t* place;     // where the value or the pointer to it lies, and the block around that: for user functions
    const std::uint8_t* block;

    // A value under the constraints of its own type.
    static Operand of(const Value& value) { return {value, value.type, false, value.at, value.at}; }
};

// One check of a value: settings, and the violation that is pending.
class Check
{
public:
    // hasFailed: where a violation is noted instead of raised; nothing more is evaluated then. nullptr: it is raised.
    Check(VyrGlobal& world, const CheckedType* types, MetContents& met, std::uint32_t flags, bool userFunctionsOnly,
          bool* hasFailed = nullptr)
        : world{world},
          table{*world.walkTable},
          types{types},
          met{met},
          flags{flags},
          caller{world.callerIsDecoder},
          userFunctionsOnly{userFunctionsOnly},
          around{world.frames},
          hasFailed_{hasFailed}
    {
    }
    ~Check()
    {
        if (scopes) releaseScopes();
    }
    Check(const Check&) = delete;
    Check& operator=(const Check&) = delete;

    VyrGlobal& world;
    const VyrControlTable& table;
    const CheckedType* const types; // the checker's plan of that table, by type index
    MetContents& met;               // met_contents.hpp; shared with the checks of contents
    const std::uint32_t flags;      // of the running call
    const std::uint32_t caller;     // a VyrCaller
    const bool userFunctionsOnly;
    VyrFrame* const around;            // the frame in which the checked value lies
    bool negated = false;              // the current node follows EXCEPT
    RelationScopes* scopes = nullptr;  // relation_scopes.hpp; nullptr: none is open
    const VyrFrame* outside = nullptr; // the frame of the value whose list is being evaluated
    bool isInTable = false;            // the value is a DEFAULT in the control table, which is shared and may be read-only

    bool isStrict() const { return (flags & STRICT_CONSTRAINT_CHECKING) != 0; }

    // ---- For checks ----

    bool answer(bool belongs, Row row, Detail detail = {})
    {
        if (breaks(belongs)) leave(row, detail);
        return belongs;
    }

    // For details that are costly to make: if (check.breaks(belongs)) check.leave(row, shownText(check, text));
    bool breaks(bool belongs) const { return belongs == negated; }
    bool notCompared() const { return !negated; }

    // Records the pending violation, with the current frames as its path. A text in the detail must live as long as the
    // value, or be written into newText(), a buffer for one text.
    void leave(Row row, Detail detail = {});
    std::size_t violations() const { return violations_; } // recorded so far

    // Records the pending violation once more, where a value is known to break a constraint. False when none is pending.
    bool leaveAgain()
    {
        if (pending_.row == Row::noMessage) return false;
        ++violations_;
        return true;
    }
    TextOut newText() { return TextOut{text_}; }

    // ---- For type_evaluator.cpp ----

    // Clears the pending violation, before a type's own list is evaluated.
    void begin()
    {
        pending_ = {};
        outside = world.frames;
    }
    void refuse(); // with the pending violation
    bool hasFailed() const { return hasFailed_ && *hasFailed_; }

private:
    struct Violation
    {
        Row row = Row::noMessage;
        Detail detail;
    };

    void releaseScopes() const;
    [[noreturn]] void raisePending();

    bool* const hasFailed_;
    Violation pending_;
    std::size_t violations_ = 0;
    std::size_t steps_ = 0; // frames in path_, innermost first; 0 when the violation is in the value itself
    std::array<VyrFrame, 12> path_;
    std::array<char, 256> text_;
};

// ---- Lists ----

// The type has a list of constraints, from VyrTypeEntry.constraint on.
constexpr bool isConstrained(const VyrTypeEntry& type) { return (type.flags & VYR_TYPE_CONSTRAINED) != 0; }

// Whether a value meets a list of nodes. For checks whose nodes refer to further lists, such as WITH COMPONENTS.
bool meetsList(Check& check, const Operand& operand, std::size_t list);

// Combines the results of a list's nodes by their operators, and sets Check::negated for the nodes that follow EXCEPT.
//
//     Combination combination{check};
//     for (const VyrConstraintNode& node : ConstraintNodes{check.table, list})
//         if (!combination.add(operatorOf(node), belongs(node))) return false;
//     return true;
class Combination
{
public:
    explicit Combination(Check& check) : check_{check}, outer_{check.negated} {}
    ~Combination() { check_.negated = outer_; }
    Combination(const Combination&) = delete;
    Combination& operator=(const Combination&) = delete;

    // Takes the next node's result. False: the list has failed, whatever follows.
    bool add(ConstraintOperator op, bool belongs);

    // A node that constrains nothing: ALL EXCEPT begins with one.
    void skip(ConstraintOperator op);

private:
    void meetAlternative();

    Check& check_;
    bool outer_;
    ConstraintOperator previous_ = ConstraintOperator::last;
    bool unionMet_ = false;   // an alternative that has ended holds the value
    bool leftFailed_ = false; // what stands left of EXCEPT doesn't
};

// ---- The checks, by the kinds of their nodes (ConstraintKind) ----

using NodeCheck = bool(Check& check, const Operand& operand, const VyrConstraintNode& node);

// value_range.cpp, real_constraint.cpp, size.cpp
NodeCheck checkRange; // range, rangeLowerExcluded, rangeUpperExcluded, rangeBothExcluded
NodeCheck checkSize;  // size, extensible or not. The node's list holds numbers and has the same operators

// time_constraints.cpp
NodeCheck checkTimeSettings;
NodeCheck checkTimeRecurrence;
NodeCheck checkTimeDuration;                                                              // timeDuration
bool checkTimeRange(Check& check, const Operand& operand, const VyrConstraintNode& node); // for checkRange: a TIME value

// alphabet.cpp, pattern.cpp
NodeCheck checkAlphabet;     // alphabet, alphabetWithBase
NodeCheck checkAlphabetWide; // alphabetWide
NodeCheck checkPattern;
bool checkBuiltInAlphabet(Check& check, const Value& string); // of NumericString, PrintableString, IA5String, VisibleString

// single_value.cpp, structured_value.cpp, mixed_forms.cpp
NodeCheck checkSingleValue;

// inner_subtyping.cpp
NodeCheck checkElements;   // innerType: WITH COMPONENT
NodeCheck checkComponents; // componentsFull, componentsPartial: WITH COMPONENTS

// object_constraints.cpp
NodeCheck checkObjectSet;
NodeCheck checkOpenTypePdu;
// A component relation, once its whole scope has been walked. referenced: the value of the component that it refers to;
// nullptr when there is none.
bool checkRelation(Check& check, const Operand& operand, const VyrConstraintNode& node, const void* referenced);

// ---- Shared ----

// Lists, and strings of variable length in one piece. The size of any other value is not compared.
constexpr bool hasCheckedSize(const VyrTypeEntry& type)
{
    const KindInfo& kind = kindInfo(type);
    const bool isString =
        kind.family == Family::bitString || kind.family == Family::octetString || kind.family == Family::characterString;
    return kind.isList() || (isString && kind.links == Links::none && kind.form != Form::fixed);
}

// Segmented strings, REAL in two forms, and strings whose characters have no codes that could be compared: their values pass,
// whatever the constraints say.
bool alwaysPasses(const VyrTypeEntry& type);

// The decoded value of an open type, as the open type holds it, checked as the PDU that it is: once, however many constraints
// ask for it. A violation in there is raised at once.
void checkContents(Check& check, const Value& openType, int pdu, const void* decoded);

// How messages show a value (value_text.cpp): up to 20 octets, then "..."; hexadecimal digits; dotted arcs.
Detail shownText(Check& check, std::string_view text);
Detail shownNumber(Check& check, const HugeInteger& number);
Detail shownArcs(Check& check, const Value& identifier);

} // namespace vyr

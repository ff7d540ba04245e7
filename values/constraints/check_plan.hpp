// The checker's part of the plan. For each SET, SEQUENCE, CHOICE and list it holds a list of steps, one for each part that can
// be invalid; type_walker.cpp runs them. A step has the cheapest test that accepts the part's valid values.
//
//     Bearer ::= SEQUENCE {
//         id       INTEGER (1..32),                  number8    1..32
//         active   BOOLEAN,                          (no step)
//         name     IA5String (SIZE (1..20)),         test       length 1..20, characters 0x00..0x7F
//         timers   Timers OPTIONAL,                  components if its presence bit is set, the steps of Timers
//         code     IA5String (PATTERN "[0-9]+") }    evaluate
//                                                    leave
//
// A quick test never reports a violation, and has no side effect: what fails it goes to the evaluator. So it may refuse a
// valid value, but must never accept an invalid one, under any flags.
#pragma once

#include <cstdint>
#include <span>

#include "core/table/coder_plan.hpp"
#include "vyr/world_block.h"

namespace vyr {

struct CheckedType;

// value: the value itself, not the pointer to it. Pointers inside it are taken for addresses, not for handles.
using QuickTest = bool(const CheckedType& type, const std::uint8_t* value);

// The numbers from lower to lower + span. Computed modulo the width of the value, so it serves signed numbers too.
struct NumberRange
{
    template <class Unsigned>
    bool contains(Unsigned number) const
    {
        return static_cast<Unsigned>(number - lower) <= static_cast<Unsigned>(span);
    }

    std::uint64_t lower;
    std::uint64_t span;
};

enum class Action : std::uint8_t
{
    // The end of a list of steps.
    leave,       // of a SET or SEQUENCE, and behind each alternative of a CHOICE
    nextElement, // behind the element of an array
    nextNode,    // behind the element of a linked list

    reference, // a component that a relation refers to: it is noted, then evaluated
    evaluate,  // the order matters: a walk that must not run quick tests takes all later actions for this one
    nothing,

    // Quick tests. The first four: a number, length or count of that many bits lies in CheckStep::range.
    number8,
    number16,
    number32,
    number64,
    test, // CheckedType::passes

    // Go on with CheckedType::parts. Lists do so only when their size is valid.
    components,
    alternative,
    arrayInPlace,
    array,
    nodes
};

struct CheckStep
{
    Action action;
    bool isIndirect; // one of the next two is set
    bool isPointer;
    bool mayBeAbsent; // these three as in ComponentPlan
    std::uint8_t presenceMask;
    std::uint16_t presenceOctet;
    std::uint32_t offset; // of the place: in the value, the array element or the node
    NumberRange range;    // the widest of the type's ranges

    const CheckedType* type;        // of the part; for nextElement and nextNode, of the list
    const ComponentPlan* component; // nullptr for an element
};

struct CheckedType
{
    // Whether a number, length or count is known to be valid.
    template <class Unsigned>
    bool allows(Unsigned number) const
    {
        if (step.range.contains(number)) [[likely]]
            return true;
        for (const NumberRange* range = otherRanges; range != otherRangesEnd; ++range)
            if (range->contains(number)) return true;
        return false;
    }

    CheckStep step;         // for a value of this type, at offset 0
    const CheckStep* parts; // of a CHOICE, two steps for each alternative; nullptr: no part needs a visit
    QuickTest* passes;      // of a value without such parts; nullptr: there is none
    const VyrTypeEntry* entry;

    const NumberRange* otherRanges;
    const NumberRange* otherRangesEnd;

    // Valid characters: a range within ASCII, its ends repeated in each octet of a word; or a table with 256 entries.
    std::uint64_t lowestCharacters;
    std::uint64_t highestCharacters;
    const std::uint8_t* isValidCharacter;

    std::uint32_t stride;
    std::uint16_t dataOffset;
    std::uint16_t lengthWidth;
    bool limitsSize; // of a linked list: its nodes must be counted
    bool hasWork;    // false: every value passes
};

const CheckedType* makeCheckPlan(PlanMaker& maker);

// By type index of the world's control table, inside a call.
inline const CheckedType* checkPlanOf(VyrGlobal& world) { return coderPlan<makeCheckPlan>(world, PlanSlot::checker); }

// The same for another table, which vyrConstrain may be given. The world's own plan is in use by the call around it, so this
// one belongs to a stand-in for the world.
class ForeignPlan
{
public:
    ForeignPlan(const VyrGlobal& world, const VyrControlTable& table);
    ~ForeignPlan() { releasePlan(standIn_); }
    ForeignPlan(const ForeignPlan&) = delete;
    ForeignPlan& operator=(const ForeignPlan&) = delete;

    const CheckedType* make(); // nullptr: out of memory

private:
    VyrGlobal standIn_{};
    VyrWorldBlock block_{};
};

} // namespace vyr

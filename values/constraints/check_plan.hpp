// The checker's part of the plan. For each SET, SEQUENCE and CHOICE it holds a list of steps, one for each part that can
// be invalid; type_walker.cpp runs them. A step has the cheapest test that accepts the part's valid values.
//
//     Bearer ::= SEQUENCE {
//         id       INTEGER (1..32),                  quick test: one octet, 1..32
//         active   BOOLEAN,                          (no step)
//         name     IA5String (SIZE (1..20)),         quick test: length 1..20, characters 0x00..0x7F
//         timers   Timers OPTIONAL,                  skip the next step unless the presence bit is set
//                                                    run the steps of Timers
//         code     IA5String (PATTERN "[0-9]+") }    call the evaluator
//                                                    end
//
// A quick test never reports a violation, and has no side effect: what fails it goes to the evaluator. So it may refuse a
// valid value, but must never accept an invalid one, under any flags.
#pragma once

#include <array>
#include <cstdint>

#include "core/table/coder_plan.hpp"
#include "vyr/world_block.h"

namespace vyr {

struct CheckedType;
struct CheckStep;
struct Trail;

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

// Does its step, then calls the routine of the next one. That is a tail call, so a list costs one jump for each step.
// base: what offsets count from, the enclosing value or the place of an element.
using StepRoutine = void(const CheckStep* step, const std::uint8_t* base, Trail* trail);

struct CheckStep
{
    StepRoutine* run;
    const CheckedType* type;        // of the part; nullptr for steps that skip or end
    const ComponentPlan* component; // nullptr for an element or the outermost value
    std::uint32_t offset;           // of the part's place; or of the octet with its presence bit
    std::uint8_t presenceMask;
};

// The steps of a CHOICE, for each alternative: the reference if there is one, the alternative, the end.
inline constexpr std::size_t stepsOfAlternative = 3;

struct CheckedType
{
    // Whether a number, length or count is known to be valid.
    template <class Unsigned>
    bool allows(Unsigned number) const
    {
        if (widestRange.contains(number)) [[likely]]
            return true;
        for (const NumberRange* range = otherRanges; range != otherRangesEnd; ++range)
            if (range->contains(number)) return true;
        return false;
    }

    std::array<CheckStep, 2> self; // the step for a value of this type at offset 0, and the end
    const CheckStep* parts;        // of the components, the alternatives or one element; nullptr: none needs a visit
    QuickTest* passes;             // of a value without such parts; nullptr: it has none
    const VyrTypeEntry* entry;

    NumberRange widestRange;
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

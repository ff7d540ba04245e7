// The checker's part of the plan: for each type, whether its values need a visit at all, and the cheapest test that accepts
// the valid ones.
//
//     const CheckedType& type = checkPlanOf(world)[index];
//     if (type.passes && type.passes(type, place)) return;     valid
//     type.walk(check, type, place, block);                    has parts, or the evaluator must decide
//
// A quick test never reports a violation, and has no side effect. So it may refuse a valid value, but never accept an invalid
// one, under any flags.
#pragma once

#include <cstdint>
#include <span>

#include "core/table/coder_plan.hpp"
#include "vyr/world_block.h"

namespace vyr {

class Check;
struct CheckedType;

// place: where the value, or the pointer to it, lies. Quick tests take pointers for addresses, not for handles.
using QuickTest = bool(const CheckedType& type, const std::uint8_t* place);
// block: the block of memory that the place lies in, for user functions.
using Walk = void(Check& check, const CheckedType& type, const std::uint8_t* place, const std::uint8_t* block);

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

struct CheckedComponent
{
    const CheckedType* type;
    const ComponentPlan* plan;
    std::uint32_t offset; // these two as in the plan: the loop over mandatory components need not touch it
    bool mayBeAbsent;
};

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

    QuickTest* passes; // nullptr: every value is walked
    Walk* walk;
    const VyrTypeEntry* entry;

    NumberRange widestRange;
    const NumberRange* otherRanges;
    const NumberRange* otherRangesEnd;

    // Valid characters: a range within ASCII, its ends repeated in each octet of a word; or a table with 256 entries.
    std::uint64_t lowestCharacters;
    std::uint64_t highestCharacters;
    const std::uint8_t* isValidCharacter;

    // Of a SET or SEQUENCE, the components that need a visit. Of a CHOICE, all alternatives.
    const CheckedComponent* components;
    const CheckedComponent* componentsEnd;
    const CheckedType* element;

    std::uint32_t stride;
    std::uint16_t dataOffset;
    std::uint16_t lengthWidth;
    bool hasWork; // false: every value passes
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

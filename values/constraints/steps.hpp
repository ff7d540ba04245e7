// The routines of the checker's steps, for the code that makes the plan. type_walker.cpp has those that are no templates.
#pragma once

#include "values/constraints/check_plan.hpp"

namespace vyr {

StepRoutine endOfSteps;
StepRoutine evaluateStep;

// These skip the next step when its component is absent. The last also notes the component for the relations that refer to it.
StepRoutine skipUnlessBit;
StepRoutine skipIfNull;
StepRoutine referenceStep;

// Runs CheckedType::parts of a SET, SEQUENCE, CHOICE or list whose only constraint, if any, is a size in its ranges.
StepRoutine* partsStepFor(const TypePlan& type);

inline void runSteps(const CheckStep* first, const std::uint8_t* base, Trail* trail) { first->run(first, base, trail); }

template <QuickTest* passes, bool isPointer>
[[gnu::flatten]] void testStep(const CheckStep* step, const std::uint8_t* base, Trail* trail)
{
    const std::uint8_t* const value = isPointer ? loadPointer(base + step->offset) : base + step->offset;
    if ((isPointer && !value) || !passes(*step->type, value)) [[unlikely]]
        return evaluateStep(step, base, trail);
    runSteps(step + 1, base, trail);
}

// The size of a linked list.
inline bool testNodeCount(const CheckedType& type, const std::uint8_t* value)
{
    std::uint64_t count = 0;
    for (const std::uint8_t* node = loadPointer(value); node; node = loadPointer(node)) ++count;
    return type.allows(count);
}

} // namespace vyr

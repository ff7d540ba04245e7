// The checker's walk through a value. It visits only the parts that the plan lists (check_plan.hpp), gives each its quick test,
// and hands what fails that, or has none, to the evaluator.
#pragma once

#include "values/constraints/check.hpp"
#include "values/constraints/check_plan.hpp"

namespace vyr {

// Raises the first violation. place: where the value, or the pointer to it, lies.
void checkValue(Check& check, const CheckedType& type, const std::uint8_t* place);

// For the plan: the routine that serves any type, and a shorter one for a SET, SEQUENCE, CHOICE or list whose only constraint,
// if any, is a size that CheckedType::allows can test.
Walk evaluateValue;
Walk* walkFor(const TypePlan& type);

} // namespace vyr

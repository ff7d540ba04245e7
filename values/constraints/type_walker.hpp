// The checker's walk through a value. It runs the steps of the plan (check_plan.hpp), and hands each part that fails its quick
// test, or has none, to the evaluator.
#pragma once

#include "values/constraints/check.hpp"
#include "values/constraints/check_plan.hpp"

namespace vyr {

// Raises the first violation. place: where the value, or the pointer to it, lies. block: as in Operand.
void checkValue(Check& check, const CheckedType& type, const std::uint8_t* place, const std::uint8_t* block);

// For the evaluator: the same for the components, the alternative or the elements of a value. Its frame is the innermost one.
void checkParts(Check& check, const CheckedType& type, const Value& value, const std::uint8_t* block);

// type_evaluator.cpp: checks one value by all that the control table says of its type, and words the violation.
void evaluateValue(Check& check, const CheckedType& type, const std::uint8_t* place, const std::uint8_t* block);

} // namespace vyr

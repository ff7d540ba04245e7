// A call that a callback makes is a call of its own: whatever a program's callbacks do with the library, the running call goes
// on as if they had done nothing.
#pragma once

#include "fuzz/trial.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// Runs the calls of a program twice, the second time with callbacks that decode, encode, copy, compare, check and print at
// random moments. Aborts when the program sees a difference, or a callback another result than between calls.
void checkCallbacks(const VyrControlTable& table, const test::Rules& rules, const Trial& trial);

} // namespace vyr::fuzz

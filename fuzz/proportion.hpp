// Memory and time that a decode may take, whatever the input.
#pragma once

#include "fuzz/trial.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// Decodes the trial's encoding, and aborts when that takes more.
void checkProportion(const VyrControlTable& table, const test::Rules& rules, const Trial& trial);

} // namespace vyr::fuzz

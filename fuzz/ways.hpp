// Decoders have fast paths for input that they see whole, and the memory manager has one for memory handles. So an encoding is
// decoded in several ways, which must agree in the value, the code, the messages and the trace.
#pragma once

#include "fuzz/trial.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// Whether the trial's encoding was accepted as PDU 1. Aborts on a finding.
bool checkEncoding(const VyrControlTable& table, const test::Rules& rules, const Trial& trial, bool hasObjectHandles = false);

// BlockManager tells GoogleTest when it is misused. Call this once.
void abortOnTestFailures();

} // namespace vyr::fuzz

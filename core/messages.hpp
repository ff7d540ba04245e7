// Writing messages. Code that reports a failure needs errors.hpp only.
#pragma once

#include <cstddef>
#include <span>

#include "core/errors.hpp"

namespace vyr {

// Writes the message of a row with its detail, the path to the place in the value and the position in the input. Returns
// whether it had to be cut. Neither allocates nor calls anything that might, for it also runs in the handler of memory faults.
bool formatMessage(std::span<char> buffer, VyrGlobal& world, Row row, const void* detail);

// Everything that goes with a message once its text stands in the world: printing it, keeping the call's first code, telling
// the application's hooks.
void announceMessage(VyrGlobal& world, Row row);

} // namespace vyr

// The running process and thread.
#pragma once

#include <cstdint>

namespace vyr::platform {

std::uintptr_t processId();
std::uintptr_t threadId();

// A random number, the same until the process ends: for hashes that no sender of data can predict.
std::uint64_t hashSeed();

} // namespace vyr::platform

// The running process and thread.
#pragma once

#include <cstdint>

namespace vyr::platform {

std::uintptr_t processId();
std::uintptr_t threadId();

// Whether pthread_cancel may end the running thread, or has to wait; returns what held before. It unwinds the thread like an
// exception, which some places can't let pass. A signal handler may call this.
bool allowCancelling(bool isAllowed);

// A random number, the same until the process ends: for hashes that no sender of data can predict.
std::uint64_t hashSeed();

} // namespace vyr::platform

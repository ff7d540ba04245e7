// Identifiers of the running process and thread.
#pragma once

#include <cstdint>

namespace vyr::platform {

std::uintptr_t processId();
std::uintptr_t threadId();

} // namespace vyr::platform

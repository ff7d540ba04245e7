#include "platform/process.hpp"

#include <pthread.h>
#include <unistd.h>

namespace vyr::platform {

std::uintptr_t processId() { return static_cast<std::uintptr_t>(getpid()); }
std::uintptr_t threadId() { return static_cast<std::uintptr_t>(pthread_self()); }

} // namespace vyr::platform

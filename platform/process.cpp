#include "platform/process.hpp"

#include <pthread.h>
#include <unistd.h>

namespace vyr::platform {

std::uintptr_t processId() { return static_cast<std::uintptr_t>(getpid()); }
std::uintptr_t threadId() { return static_cast<std::uintptr_t>(pthread_self()); }

bool allowCancelling(bool isAllowed)
{
    int before = PTHREAD_CANCEL_ENABLE;
    pthread_setcancelstate(isAllowed ? PTHREAD_CANCEL_ENABLE : PTHREAD_CANCEL_DISABLE, &before);
    return before == PTHREAD_CANCEL_ENABLE;
}

std::uint64_t hashSeed()
{
    static const std::uint64_t seed = [] {
        std::uint64_t number;
        return getentropy(&number, sizeof number) == 0 ? number : threadId(); // an address, which is random on most systems
    }();
    return seed;
}

} // namespace vyr::platform

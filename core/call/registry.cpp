#include "core/call/registry.hpp"

#include <mutex>

#include "core/base/errors.hpp"
#include "core/base/globals.hpp"
#include "platform/process.hpp"

namespace vyr {

VyrCallRegistration*& runningCalls(Registry registry)
{
    static constinit VyrCallRegistration* lists[static_cast<int>(Registry::count)]{};
    return lists[static_cast<int>(registry)];
}

Registration::Registration(VyrGlobal& world, Registry registry) : list_{&runningCalls(registry)}
{
    if (!vyr_serializeGlobalAccess(&world, &entry_, list_)) raise(world, Row::serializationFailed);
}

Registration::~Registration() { vyr_serializeGlobalAccess(nullptr, nullptr, list_); }

} // namespace vyr

using namespace vyr;

// The lock is taken whether vyrInitSync was called or not: a list that two threads change at once without it would break.
int vyr_serializeGlobalAccess(VyrGlobal* world, VyrCallRegistration* registration, VyrCallRegistration** list)
{
    if (!list || (world && (!registration || !world->critSect))) return 0;
    const std::lock_guard guard{libraryLock()};
    const std::uintptr_t process = platform::processId();
    const std::uintptr_t thread = platform::threadId();
    if (world) {
        *registration = {*list, list, process, thread, world};
        if (*list) (*list)->back = &registration->next;
        *list = registration;
        return 1;
    }
    for (VyrCallRegistration* entry = *list; entry; entry = entry->next) {
        if (entry->process != process || entry->thread != thread) continue;
        *entry->back = entry->next;
        if (entry->next) entry->next->back = entry->back;
        return 1;
    }
    return 0;
}

int vyrInitSync() { return 0; }

void vyrTermSync() {}

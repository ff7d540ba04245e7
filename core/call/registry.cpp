#include "core/call/registry.hpp"

#include <pthread.h>

#include <mutex>

#include "core/base/errors.hpp"
#include "core/base/globals.hpp"
#include "platform/process.hpp"

namespace vyr {
namespace {

void linkEntry(VyrCallRegistration& entry, VyrCallRegistration*& list)
{
    entry.next = list;
    entry.back = &list;
    if (list) list->back = &entry.next;
    list = &entry;
}

void unlinkEntry(const VyrCallRegistration& entry)
{
    *entry.back = entry.next;
    if (entry.next) entry.next->back = entry.back;
}

// ---- Forked processes ----
//
// Only the thread that forks lives on in the child. So it holds the lock meanwhile, and the calls of the others are forgotten.

void takeLock() { libraryLock().lock(); }
void releaseLock() { libraryLock().unlock(); }

void startChild()
{
    for (int list = 0; list < static_cast<int>(Registry::count); ++list) {
        for (auto* entry = runningCalls(static_cast<Registry>(list)); entry; entry = entry->next)
            if (entry->thread != platform::threadId()) unlinkEntry(*entry);
    }
    releaseLock();
}

[[maybe_unused]] const int forkHandlers = pthread_atfork(takeLock, releaseLock, startChild);

} // namespace

VyrCallRegistration*& runningCalls(Registry registry)
{
    static constinit VyrCallRegistration* lists[static_cast<int>(Registry::count)]{};
    return lists[static_cast<int>(registry)];
}

// The process id stays 0: it takes a system call, and only serves to find an entry, which the destructor needn't do.
Registration::Registration(VyrGlobal& world, Registry registry) : entry_{.thread = platform::threadId(), .world = &world}
{
    if (!world.critSect) raise(world, Row::serializationFailed);
    const std::lock_guard guard{libraryLock()};
    linkEntry(entry_, runningCalls(registry));
}

Registration::~Registration()
{
    const std::lock_guard guard{libraryLock()};
    unlinkEntry(entry_);
}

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
        *registration = {.process = process, .thread = thread, .world = world};
        linkEntry(*registration, *list);
        return 1;
    }
    for (VyrCallRegistration* entry = *list; entry; entry = entry->next) {
        if (entry->process != process || entry->thread != thread) continue;
        unlinkEntry(*entry);
        return 1;
    }
    return 0;
}

int vyrInitSync() { return 0; }

void vyrTermSync() {}

#include "memory_manager/objects.hpp"

#include <pthread.h>

#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <string>
#include <utility>

#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"
#include "vyr/memory_handle_layout.h"
#include "vyr/messages.h"
#include "vyr/world_block.h"

namespace vyr::dmem {

std::atomic<std::size_t> markedObjects;

namespace {

// An object that a program has marked ends with its world. One that was made for a value, as for a copy, ends with that value,
// which another world may free. Nobody has to free a value in a memory handle or in the caller's area: its objects end when the
// handle is cleaned or the area is used again.
struct Entry
{
    VyrObjectKind kind;
    void* what;
    std::string name;                 // of a file
    const Manager* manager = nullptr; // of the world that it ends with; nullptr: it was made for a value
    const void* handle = nullptr;     // the memory handle in which that value lies
    const void* area = nullptr;       // or the caller's area
    std::uint64_t start = 0;
};

// By token. That is the entry's own address, or a block of the value whose octets or file name it holds: such a block is freed
// like any other, and octets that are marked no longer are still the string's.
using Entries = std::map<const void*, std::unique_ptr<Entry>>;

struct Registry
{
    std::mutex lock;
    Entries entries;
};

// Never destroyed: threads may still encode while the program ends.
Registry& registry()
{
    static Registry& all = *new Registry;
    return all;
}

// A forked process has no other thread that could release the lock.
void takeLock() { registry().lock.lock(); }
void releaseLock() { registry().lock.unlock(); }
[[maybe_unused]] const int forkHandlers = pthread_atfork(takeLock, releaseLock, releaseLock);

template <class Condition>
void removeAll(Condition&& ends)
{
    if (!anyMarkedObject()) return;
    Registry& all = registry();
    const std::lock_guard held{all.lock};
    std::erase_if(all.entries, [&](const Entries::value_type& each) { return ends(*each.second); });
    markedObjects.store(all.entries.size(), std::memory_order_relaxed);
}

VyrMemoryHandleHead* activeHandle(const VyrGlobal& world)
{
    return world.block ? static_cast<VyrMemoryHandleHead*>(world.block->activeMemoryHandle) : nullptr;
}

void unmarkInHandle(VyrMemoryHandleHead* handle)
{
    removeAll([&](const Entry& entry) { return entry.handle == handle; });
}

// Out of line, so that testObj needs no stack frame: every encode into a caller's buffer asks it.
[[gnu::noinline]] int kindOf(const void* token) { return lookUp(token).kind; }

} // namespace

MarkedObject lookUp(const void* token)
{
    Registry& all = registry();
    const std::lock_guard held{all.lock};
    const auto entry = all.entries.find(token);
    if (entry == all.entries.end()) return {};
    return {entry->second->kind, entry->second->what, entry->second->start};
}

void moveStart(const void* token, std::uint64_t start)
{
    Registry& all = registry();
    const std::lock_guard held{all.lock};
    if (const auto entry = all.entries.find(token); entry != all.entries.end()) entry->second->start = start;
}

bool remove(VyrGlobal& world, const void* token)
{
    Registry& all = registry();
    const std::lock_guard held{all.lock};
    const auto found = all.entries.find(token);
    if (found == all.entries.end()) return false;
    const Entry& entry = *found->second;
    const bool isElsewhere = !entry.manager && !entry.area && entry.handle != activeHandle(world);
    if (isElsewhere) return true; // frees of other memory than the active handle's do nothing
    const bool isOwnToken = token == &entry;
    all.entries.erase(found);
    markedObjects.store(all.entries.size(), std::memory_order_relaxed);
    return isOwnToken;
}

void unmarkAll(const VyrGlobal& world)
{
    const Manager& manager = managerOf(world);
    if (manager.hasMarked) removeAll([&](const Entry& entry) { return entry.manager == &manager; });
}

void passMarksOn(const Manager& from, Manager& to)
{
    if (!from.hasMarked) return;
    to.hasMarked = true;
    Registry& all = registry();
    const std::lock_guard held{all.lock};
    for (auto& [token, entry] : all.entries)
        if (entry->manager == &from) entry->manager = &to;
}

void unmarkInArea(const void* area)
{
    removeAll([&](const Entry& entry) { return entry.area == area; });
}

void* markObj(VyrGlobal* world, int kind, void* what)
{
    if (kind != VYR_FILE && kind != VYR_MEMORY) {
        fail(*world, Failure::notSupported);
        return nullptr;
    }
    if (!what) return nullptr;

    Manager& manager = managerOf(*world);
    ValueMemory& value = manager.value;
    try {
        auto made = std::make_unique<Entry>(Entry{.kind = static_cast<VyrObjectKind>(kind), .what = what, .name = {}});
        Entry& entry = *made;
        if (kind == VYR_FILE) {
            entry.name = static_cast<const char*>(what);
            entry.what = entry.name.data();
        }
        void* token = &entry;
        if (!value.open) {
            entry.manager = &manager;
            manager.hasMarked = true;
        } else {
            entry.area = value.area;
            if (value.blocks.holds(what) || (kind == VYR_MEMORY && value.isInArea(what)))
                token = what;
            else if (!value.blocks.add({&entry, 0}))
                throw std::bad_alloc{};
            if (VyrMemoryHandleHead* const handle = value.area ? nullptr : activeHandle(*world)) {
                entry.handle = handle;
                handle->freedAll = unmarkInHandle;
            }
        }
        try {
            Registry& all = registry();
            const std::lock_guard held{all.lock};
            all.entries.insert_or_assign(token, std::move(made));
            markedObjects.store(all.entries.size(), std::memory_order_relaxed);
        } catch (const std::bad_alloc&) {
            if (token == &entry) value.blocks.remove(&entry);
            throw;
        }
        return token;
    } catch (const std::bad_alloc&) {
        fail(*world, Failure::outOfMemory, sizeof(Entry));
        return nullptr;
    }
}

int unmarkObj(VyrGlobal* world, void* object)
{
    if (markedObject(object).kind == VYR_OBJECT_NONE) {
        fail(*world, Failure::unknownMarkedObject);
        return VYR_RC_MM_UNKNOWN_OBJECT;
    }
    release(*world, object);
    return 0;
}

void* getObj(VyrGlobal* world, void* object)
{
    const MarkedObject marked = markedObject(object);
    if (marked.kind == VYR_OBJECT_NONE) fail(*world, Failure::unknownObject, reinterpret_cast<std::intptr_t>(object));
    return marked.what;
}

int testObj(VyrGlobal*, const void* object) { return anyMarkedObject() ? kindOf(object) : VYR_OBJECT_NONE; }

int freeObjectStack(VyrGlobal* world)
{
    unmarkAll(*world);
    return 0;
}

} // namespace vyr::dmem

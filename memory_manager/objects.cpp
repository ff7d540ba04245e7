#include "memory_manager/objects.hpp"

#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <string>
#include <utility>

#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"
#include "vyr/messages.h"

namespace vyr::dmem {

std::atomic<std::size_t> markedObjects;

namespace {

// Its address is the token.
struct Entry
{
    VyrObjectKind kind;
    void* what;
    std::string name;       // of a file
    void* taken;            // a value block that belongs to the object, see markObj; or nullptr
    const Manager* manager; // of the world that marked it
    std::uint64_t start = 0;
};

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

// Frees the object's block with the application's routine, so the lock must not be held.
void dispose(VyrGlobal& world, const Entry& entry)
{
    if (entry.taken) managerOf(world).release(&world, entry.taken);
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
    Entries::node_type entry;
    {
        const std::lock_guard held{all.lock};
        entry = all.entries.extract(token);
        markedObjects.store(all.entries.size(), std::memory_order_relaxed);
    }
    if (entry) dispose(world, *entry.mapped());
    return !entry.empty();
}

void unmarkAll(VyrGlobal& world)
{
    if (!anyMarkedObject()) return;
    Registry& all = registry();
    Entries ours;
    {
        const std::lock_guard held{all.lock};
        for (auto entry = all.entries.begin(); entry != all.entries.end();) {
            const auto next = std::next(entry);
            if (entry->second->manager == &managerOf(world)) ours.insert(all.entries.extract(entry));
            entry = next;
        }
        markedObjects.store(all.entries.size(), std::memory_order_relaxed);
    }
    for (const auto& [token, entry] : ours) dispose(world, *entry);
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
        auto made = std::make_unique<Entry>(Entry{static_cast<VyrObjectKind>(kind), what, {}, nullptr, &manager});
        Entry& entry = *made;
        if (kind == VYR_FILE) {
            entry.name = static_cast<const char*>(what);
            entry.what = entry.name.data();
        }
        // An object made for a value that is being built is freed with it, and takes over a block of that value.
        if (value.open && !value.blocks.add({&entry, 0})) throw std::bad_alloc{};
        try {
            Registry& all = registry();
            const std::lock_guard held{all.lock};
            all.entries.emplace(&entry, std::move(made));
            markedObjects.store(all.entries.size(), std::memory_order_relaxed);
        } catch (const std::bad_alloc&) {
            value.blocks.remove(&entry);
            throw;
        }
        if (value.open && value.blocks.remove(what)) entry.taken = what;
        return &entry;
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

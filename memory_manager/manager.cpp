#include "memory_manager/manager.hpp"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "memory_manager/objects.hpp"
#include "vyr/messages.h"
#include "vyr/world_block.h"

namespace vyr::dmem {

const UserRoutines plainRoutines{[](VyrGlobal*, std::size_t size) { return std::malloc(size); },
                                 [](VyrGlobal*, void* block) { std::free(block); },
                                 [](VyrGlobal*, void* block, std::size_t size) { return std::realloc(block, size); }};

namespace {

// For vyrGetMemory and its like, which don't know the application's routines.
void* allocatePlainly(VyrGlobal* world, std::size_t size) { return managerOf(*world).allocate(world, size); }

// While a callback's call runs: the manager of the call that waits for it.
Manager* outerManager(const VyrGlobal& world)
{
    void* const* const words = world.block ? world.block->outerManager : nullptr;
    return words ? static_cast<Manager*>(words[managerWord]) : nullptr;
}

template <class Routine>
void* asWord(Routine* routine)
{
    return reinterpret_cast<void*>(routine);
}

} // namespace

int init(VyrGlobal* world)
{
    const auto manager = new (std::nothrow) Manager;
    if (!manager) return VYR_RC_OUT_OF_MEMORY;
    useRoutines(*manager, plainRoutines);
    if (const Manager* const outer = outerManager(*world)) manager->value.lastInArea = outer->value.lastInArea;
    world->mmPrivate[allocateWord] = asWord(allocatePlainly);
    world->mmPrivate[freeWord] = asWord(releaseBlock);
    world->mmPrivate[managerWord] = manager;
    world->mmPlainHandles = 1;
    world->allocHook = std::malloc;
    world->reallocHook = std::realloc;
    world->freeHook = std::free;
    return 0;
}

void term(VyrGlobal* world)
{
    if (!world->mmPrivate[managerWord]) return;
    const Manager& manager = managerOf(*world);
    if (Manager* const outer = outerManager(*world)) {
        outer->value.lastInArea = manager.value.lastInArea;
        passMarksOn(manager, *outer);
    } else {
        unmarkAll(*world);
    }
    delete &manager;
    std::ranges::fill(world->mmPrivate, nullptr);
}

} // namespace vyr::dmem

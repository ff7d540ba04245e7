#include "memory_manager/manager.hpp"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "memory_manager/objects.hpp"
#include "vyr/messages.h"

namespace vyr::dmem {

const UserRoutines plainRoutines{[](VyrGlobal*, std::size_t size) { return std::malloc(size); },
                                 [](VyrGlobal*, void* block) { std::free(block); },
                                 [](VyrGlobal*, void* block, std::size_t size) { return std::realloc(block, size); }};

namespace {

// For vyrGetMemory and its like, which don't know the application's routines.
void* allocatePlainly(VyrGlobal* world, std::size_t size) { return managerOf(*world).allocate(world, size); }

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
    unmarkAll(*world);
    delete &managerOf(*world);
    std::ranges::fill(world->mmPrivate, nullptr);
}

} // namespace vyr::dmem

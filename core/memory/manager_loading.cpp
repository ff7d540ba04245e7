#include "core/memory/manager_loading.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <memory>
#include <string_view>

#include "platform/libraries.hpp"
#include "vyr/values.h"
#include "vyr/world_block.h"

namespace vyr {

const VyrMemMgrTable* builtInManager;

namespace {

constexpr int callersKind = 5;
constexpr std::string_view libraryNames[] = {"vyrdmem.dll", "vyrfmem.dll", "vyrsmem.dll", {}, "vyromem.dll", {}, "vyrpmem.dll"};

std::string_view libraryName(int kind, const char* name)
{
    if (kind == callersKind) return name ? name : std::string_view{};
    return kind >= 0 && kind < std::ssize(libraryNames) ? libraryNames[kind] : std::string_view{};
}

struct Unload
{
    void operator()(void* library) const { platform::releaseLibrary(library); }
};
using Library = std::unique_ptr<void, Unload>;

bool isComplete(const VyrMemMgrTable& table)
{
    std::array<void*, offsetof(VyrMemMgrTable, chainKind) / sizeof(void*)> slots;
    std::memcpy(slots.data(), &table, sizeof slots);
    return std::ranges::count(slots, nullptr) == 0;
}

void forgetManager(VyrGlobal& world)
{
    world.memMgr = nullptr;
    world.mmPlainHandles = 0;
    std::ranges::fill(world.mmPrivate, nullptr);
}

} // namespace

int startManager(VyrGlobal& world, const VyrMemMgrTable& table)
{
    forgetManager(world);
    world.memMgr = &table;
    world.walkRoutine = dpduWalk;
    const int code = table.init(&world);
    if (code) forgetManager(world);
    return code;
}

void endManager(VyrGlobal& world)
{
    if (!world.memMgr) return;
    world.memMgr->term(&world);
    forgetManager(world);
}

void takeAllocHooks(VyrGlobal& world)
{
    world.block->allocHooks = {world.memMgr->allocDecoded, world.memMgr->allocHandle, world.memMgr->releaseHandle};
}

UserRoutines userRoutines(VyrGlobal& world)
{
    UserRoutines routines;
    world.memMgr->getUserRoutines(&world, &routines.allocate, &routines.release, &routines.resize);
    return routines;
}

void setUserRoutines(VyrGlobal& world, const UserRoutines& routines)
{
    world.memMgr->setUserRoutines(&world, routines.allocate, routines.release, routines.resize);
}

void* switchManager(VyrGlobal& world, int kind, const char* name)
{
    const VyrMemMgrTable* table = kind == 0 ? builtInManager : nullptr;
    Library library{table ? nullptr : platform::loadLibrary(libraryName(kind, name))};
    if (!table && !library) return nullptr;

    // An active memory handle stays active: its routines are installed in the new manager, whose own routines are saved in the
    // world's block. The old manager still frees the handle's blocks through the handle.
    const bool handleIsActive = world.memMgr && world.block && world.block->activeMemoryHandle;
    const UserRoutines ofHandle = handleIsActive ? userRoutines(world) : UserRoutines{};

    endManager(world);
    world.mmModule = nullptr;
    if (!table) table = static_cast<const VyrMemMgrTable*>(platform::findSymbol(library.get(), "memMgrTbl"));
    if (!table || !isComplete(*table) || startManager(world, *table) != 0) {
        if (handleIsActive) world.block->activeMemoryHandle = nullptr;
        return nullptr;
    }
    if (world.block) takeAllocHooks(world);
    if (handleIsActive) {
        const UserRoutines own = userRoutines(world);
        world.block->pendingMalloc = own.allocate;
        world.block->pendingFree = own.release;
        world.block->pendingRealloc = own.resize;
        setUserRoutines(world, ofHandle);
    }
    world.mmModule = library ? library.release() : const_cast<VyrMemMgrTable*>(table);
    return world.mmModule;
}

} // namespace vyr

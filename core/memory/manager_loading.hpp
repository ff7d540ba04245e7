// Which memory manager serves a world. manager.hpp calls it.
#pragma once

#include "vyr/memory_manager.h"

namespace vyr {

// A manager that is part of the program. While it is set, worlds that ask for the default manager get this one and no library
// is loaded. NULL unless a test sets it before it calls vyrinit.
extern const VyrMemMgrTable* builtInManager;

// Gives the world the manager of a kind, in place of the one it has; the arguments are those of vyrLoadMemoryManager. Returns
// its library, which is never unloaded from then on: duplicates of the world may use it for longer than the world does. NULL:
// there is none, or it would not start, and then the world has no manager.
void* switchManager(VyrGlobal& world, int kind, const char* name);

// Makes a manager ready for a world that has none: 0, or the manager's code. VyrGlobal.memMgr is set exactly while a manager
// serves the world.
int startManager(VyrGlobal& world, const VyrMemMgrTable& table);
void endManager(VyrGlobal& world);

// Copies the hooks for allocating values from the world's manager into the world's block.
void takeAllocHooks(VyrGlobal& world);

// The application's allocation routines as the manager knows them; NULL where none is set.
struct UserRoutines
{
    VyrUserMalloc allocate = nullptr;
    VyrUserFree release = nullptr;
    VyrUserRealloc resize = nullptr;
};
UserRoutines userRoutines(VyrGlobal& world);
void setUserRoutines(VyrGlobal& world, const UserRoutines& routines);

} // namespace vyr

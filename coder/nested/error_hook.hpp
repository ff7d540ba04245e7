// Callbacks at VyrGlobal.errorHookObject, through which an application observes a decode or replaces its nested decodes.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

struct ErrorHook
{
    VyrErrorRoutine error; // called for every message, and for each failed nested call
    VyrRoutine notCalled;
    int (*decodeNested)(VyrGlobal* world, int* pdu, VyrBuf* encoding, void** value); // replaces vyrDecode in nested calls
    void (*notify)(VyrGlobal* world, int isOver); // before and after a nested call that is traced
    void* unused[6];
    std::uint8_t leavesNested; // not 0: the library runs nested calls itself
    std::uint8_t tracesNested;
};

inline ErrorHook* errorHookOf(const VyrGlobal& world) { return static_cast<ErrorHook*>(world.errorHookObject); }

} // namespace vyr

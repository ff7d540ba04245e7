// The object at VyrGlobal.errorHookObject, with which an application follows a decode or takes a hand in it.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

struct ErrorHook
{
    VyrErrorRoutine error;                                // hears of every message, and of nested calls that failed
    void (*decodeStored)(VyrGlobal* world, void** value); // in place of the decoder, for encodings of open types
    int (*decodeNested)(VyrGlobal* world, int* pdu, VyrBuf* encoding, void** value); // the same for values in values
    void (*notify)(VyrGlobal* world, int isOver); // before and after a nested call that is traced
    void* unused[6];
    std::uint8_t leavesNested; // to the library
    std::uint8_t tracesNested;
};

inline ErrorHook* errorHookOf(const VyrGlobal& world) { return static_cast<ErrorHook*>(world.errorHookObject); }

} // namespace vyr

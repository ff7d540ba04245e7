// How the manager reports a failure.
//
// While a call runs, its error routine ends it with an exception, so a manager function makes its state consistent first.
// Outside calls, fail returns, and the function returns NULL or a code.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr::dmem {

// Rows of vyrErrMsgs.
enum class Failure : int
{
    spaceFull = 1, // detail: the size of the space
    notSupported = 2,
    outOfMemory = 6, // detail: the octets wanted
    endOfInput = 45,
    unknownObject = 49,      // detail: its address
    inputFileNotOpened = 69, // detail: its name
    endOfInputFile = 139,    // detail: its name
    compressionNotLinked = 251,
    compressionFailed = 252, // detail: the hook's code
    outputFileNotOpened = 291,
    outputFileNotClosed = 292,
    fileWriteFailed = 293,
    fileReadFailed = 294,
    unknownMarkedObject = 305
};

inline void fail(VyrGlobal& world, Failure row, std::int64_t detail = 0)
{
    if (world.errorRoutine) world.errorRoutine(&world, static_cast<int>(row), &detail);
}

inline void fail(VyrGlobal& world, Failure row, const char* name)
{
    if (world.errorRoutine) world.errorRoutine(&world, static_cast<int>(row), name);
}

} // namespace vyr::dmem

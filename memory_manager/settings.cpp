/*
 * Keeps the application's choices in the manager that belongs to the world: allocation routines,
 * default input and output files, and the minimum file size. Outcomes are reported as return
 * codes, 0 meaning success. getBuffer and setBuffer work on the same decoderFile that
 * openDecoderInputFile opens, so the state of that file decides what each of them may do.
 */
#include <new>

#include "memory_manager/manager.hpp"
#include "vyr/messages.h"

namespace vyr::dmem {

// A block must be freed by the counterpart of its allocator, so the application's routines are used only as a pair.
void useRoutines(Manager& manager, const UserRoutines& routines)
{
    // The resize routine has no say here. With allocate given and release null, both plain
    // routines are chosen, while userRoutines still holds the incomplete set for getUserRoutines
    // to report.
    const bool complete = routines.allocate && routines.release;
    manager.userRoutines = routines;
    manager.allocate = complete ? routines.allocate : plainRoutines.allocate;
    manager.release = complete ? routines.release : plainRoutines.release;
}

int setUserRoutines(VyrGlobal* world, VyrUserMalloc allocate, VyrUserFree release, VyrUserRealloc resize)
{
    useRoutines(managerOf(*world), {allocate, release, resize});
    return 0;
}

int getUserRoutines(VyrGlobal* world, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc* resize)
{
    const UserRoutines& routines = managerOf(*world).userRoutines;
    if (allocate) *allocate = routines.allocate;
    if (release) *release = routines.release;
    if (resize) *resize = routines.resize;
    return 0;
}

// Sockets are not supported.
int setTimeout(VyrGlobal*, int) { return VYR_RC_BAD_REPRESENTATION; }

int openDecoderInputFile(VyrGlobal* world, const char* name)
try {
    FileSource& file = managerOf(*world).inputs.decoderFile;
    // An open file must be closed before another is opened. A null name gives the same code as a
    // failed open.
    if (file.isOpen()) return VYR_RC_INPUT_FILE_BUSY;
    return name && file.open(name) ? 0 : VYR_RC_INPUT_FILE_OPEN;
} catch (const std::bad_alloc&) {
    return VYR_RC_OUT_OF_MEMORY;
}

int closeDecoderInputFile(VyrGlobal* world)
{
    FileSource& file = managerOf(*world).inputs.decoderFile;
    return file.isOpen() && file.close() ? 0 : VYR_RC_INPUT_FILE_CLOSE;
}

int openEncoderOutputFile(VyrGlobal* world, const char* name)
{
    platform::File& file = managerOf(*world).output.encoderFile;
    if (file) return VYR_RC_OUTPUT_FILE_BUSY;
    // A null name leaves the file closed, so the next test reports it as a failed open.
    if (name) file = platform::File::toWrite(name);
    return file ? 0 : VYR_RC_OUTPUT_FILE_OPEN;
}

int closeEncoderOutputFile(VyrGlobal* world)
{
    platform::File& file = managerOf(*world).output.encoderFile;
    return file && file.close() ? 0 : VYR_RC_OUTPUT_FILE_CLOSE;
}

// Removes the octets that were read ahead from the decoder input file and hands them to the application, to use or give back.
int getBuffer(VyrGlobal* world, VyrBuf* buffer)
{
    if (!buffer) return VYR_RC_BAD_ARGUMENT;
    *buffer = {};
    Manager& manager = managerOf(*world);
    const auto octets = manager.inputs.decoderFile.unread();
    if (octets.empty()) return VYR_RC_TRAILING_BUFFER_UNSET;
    // The copy belongs to the caller and comes from the routine in use now, so it must be freed by
    // that routine's counterpart.
    const auto copy = static_cast<unsigned char*>(manager.allocate(world, octets.size()));
    if (!copy) return VYR_RC_OUT_OF_MEMORY;
    std::ranges::copy(octets, copy);
    *buffer = {static_cast<std::uint32_t>(octets.size()), copy};
    // Done only once the copy exists: when memory runs out, the octets stay unread in the file.
    manager.inputs.decoderFile.use(octets.size());
    return 0;
}

int setBuffer(VyrGlobal* world, VyrBuf* buffer)
{
    // Length 0 with a null value passes, and starts the file with no octets.
    if (!buffer || (buffer->length != 0 && !buffer->value)) return VYR_RC_BAD_ARGUMENT;
    FileSource& file = managerOf(*world).inputs.decoderFile;
    if (!file.unread().empty()) return VYR_RC_INITIAL_BUFFER_SET;
    return file.start({buffer->value, buffer->length}) ? 0 : VYR_RC_OUT_OF_MEMORY;
}

int setMinFileSize(VyrGlobal* world, std::int32_t size)
{
    managerOf(*world).minFileSize = size;
    return 0;
}
std::int32_t getMinFileSize(VyrGlobal* world) { return managerOf(*world).minFileSize; }

} // namespace vyr::dmem

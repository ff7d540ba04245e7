/*
 * Sends a world's printed output to a trace file and back, with at most one such file open in a
 * world.
 */
#include <utility>

#include "core/print.hpp"
#include "vyr/messages.h"

using namespace vyr;

namespace {

void warnInWindow(VyrGlobal& world, const char* text, bool isError)
{
    if (world.traceWindow && traceWindow.warn) traceWindow.warn(world, text, isError);
}

} // namespace

int vyrOpenTraceFile(VyrGlobal* world, const char* path)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (world->traceFile) {
        warnInWindow(*world, "Sorry, Tracing File Is Already Opened", false);
        return VYR_RC_TRACE_FILE_BUSY;
    }
    // Mode "w" empties an existing file. A null path takes the same error exit as a failed fopen,
    // before the world is changed.
    std::FILE* const file = path ? std::fopen(path, "w") : nullptr;
    if (!file) {
        warnInWindow(*world, "Unable To Open a Tracing File", true);
        return VYR_RC_TRACE_FILE_OPEN;
    }
    world->traceFile = file;
    world->savedPrintStream = world->printStream;
    world->printStream = file;
    return 0;
}

int vyrCloseTraceFile(VyrGlobal* world)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!world->traceFile) return 0;
    // Printing is redirected before the file is closed, so the world never keeps a closed stream
    // as its printStream.
    world->printStream = lastingPrintStream(*world);
    world->savedPrintStream = nullptr;
    // Whatever fclose says, the stream is gone. Text that was lost before shows in its error mark only.
    std::FILE* const file = std::exchange(world->traceFile, nullptr);
    const bool complete = !std::ferror(file);
    // fclose stands first in the condition so that it runs even after a write error.
    return std::fclose(file) == 0 && complete ? 0 : VYR_RC_TRACE_FILE_CLOSE;
}

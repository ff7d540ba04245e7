#include <cstdio>
#include <utility>

#include "core/base/shared_blocks.hpp"
#include "core/print/print.hpp"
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
    if (world->traceFile && !(world->internalFlags & VYR_IF_INHERITED_TRACE)) {
        warnInWindow(*world, "Sorry, Tracing File Is Already Opened", false);
        return VYR_RC_TRACE_FILE_BUSY;
    }
    std::FILE* const file = path ? std::fopen(path, "we") : nullptr;
    if (!file) {
        warnInWindow(*world, "Unable To Open a Tracing File", true);
        return VYR_RC_TRACE_FILE_OPEN;
    }
    vyrCloseTraceFile(world);
    world->traceFile = file;
    world->savedPrintStream = world->printStream;
    world->printStream = file;
    return 0;
}

int vyrCloseTraceFile(VyrGlobal* world)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!world->traceFile) return 0;
    // The application may have set another stream in the meantime.
    if (world->printStream == world->traceFile) world->printStream = world->savedPrintStream;
    world->savedPrintStream = nullptr;
    world->internalFlags &= ~std::uint32_t{VYR_IF_INHERITED_TRACE};
    std::FILE* const file = std::exchange(world->traceFile, nullptr);
    // An earlier write error is reported only here.
    const bool complete = !std::ferror(file);
    const bool closed = !letGo(file) || std::fclose(file) == 0;
    return complete && closed ? 0 : VYR_RC_TRACE_FILE_CLOSE;
}

// The functions of trace_window.h, and what the core's printing calls for a world with a window.
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "core/base/globals.hpp"
#include "core/memory/manager_loading.hpp"
#include "core/print/formatted_text.hpp"
#include "core/print/print.hpp"
#include "core/world/life.hpp"
#include "core/world/table_library.hpp"
#include "diag/trace/screen.hpp"
#include "diag/trace/window.hpp"
#include "platform/libraries.hpp"
#include "platform/temporary_file.hpp"
#include "vyr/messages.h"
#include "vyr/trace_window.h"

namespace vyr::diag {
namespace {

bool hasOurWindow(const VyrGlobal& world) { return world.traceWindow == &Window::instance(); }

int printIntoWindow(VyrGlobal& world, const char* format, std::va_list arguments)
{
    Window& window = Window::instance();
    if (hasOurWindow(world) && !window.isOpen()) { // closed while this world was coding a contained value for the owner
        world.traceWindow = nullptr;
        world.tempTraceFile = nullptr;
        return printText(world, format, arguments);
    }
    const FormattedText formatted{format, arguments};
    if (formatted.length() < 0) return formatted.length();
    const std::string_view text{formatted.get(), static_cast<std::size_t>(formatted.length())};
    const bool stored = hasOurWindow(world) ? window.print(text) : text.empty() || appendToFile(world.tempTraceFile, text);
    return stored ? formatted.length() : -1;
}

void warn(VyrGlobal&, const char* text, bool isError) { showBox({"Warning", text, isError ? Icon::stop : Icon::none}); }

void closeWindowOf(VyrGlobal& world)
{
    if (Window::instance().belongsTo(world)) Window::instance().close();
}

// From here on the world's text goes to its window.
bool beginCollecting(VyrGlobal& world)
{
    publish(traceWindow.print, &printIntoWindow);
    publish(traceWindow.warn, &warn);
    publish(traceWindow.end, &closeWindowOf);

    const platform::TemporaryFile file = platform::createTemporaryFile();
    world.tempTraceFile = file.stream;
    world.tempTraceName = file.name;
    if (!file.stream) showError("Unable To Open a Temporary File");
    return file.stream != nullptr;
}

} // namespace
} // namespace vyr::diag

using namespace vyr;
using namespace vyr::diag;

int vyrWinit(VyrGlobal* world, const VyrControlTable* controlTable, const char* libraryName, void* window)
{
    if (!world || (!controlTable && !libraryName)) {
        showError("VyrGlobal/Control Table Pointer Is NULL");
        return VYR_RC_BAD_ARGUMENT;
    }
    void* tableLibrary = nullptr;
    if (!controlTable) {
        clearWorld(*world, _vyrSetGlobalUserVar ? 0 : world->userVar);
        controlTable = loadControlTable(*world, libraryName);
        tableLibrary = std::exchange(world->ctModule, nullptr);
        if (!controlTable) {
            platform::releaseLibrary(tableLibrary);
            return VYR_RC_POINTER_OR_TABLE_DLL;
        }
    }
    const int code = vyrinit(world, controlTable);
    world->ctModule = tableLibrary;
    if (code != 0) {
        showError("Cannot Initialize in Vyrinit()");
        if (code != VYR_RC_SERIOUS_ERROR) vyrWterm(world);
        return code;
    }
    world->traceWindow = window;
    if (!window || beginCollecting(*world)) return 0;
    vyrWterm(world);
    return VYR_RC_TRACE_FILE_OPEN;
}

void vyrWterm(VyrGlobal* world)
{
    if (!world) return;
    closeWindowOf(*world);
    removeTemporaryTrace(*world);
    world->traceWindow = nullptr;
    vyrterm(world);
    platform::releaseLibrary(std::exchange(world->ctModule, nullptr));
    endManager(*world);
    world->mmModule = nullptr; // it stays loaded for other worlds, see switchManager
}

int vyrOpenTraceWindow(VyrGlobal* world)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    Window& window = Window::instance();
    if (world->traceWindow || !window.open(*world)) return VYR_RC_TRACE_WINDOW;
    removeTemporaryTrace(*world); // left from a window of the application
    if (!beginCollecting(*world)) return VYR_RC_TRACE_FILE_OPEN;
    // Only the window reads its file, which may hold secrets and must not outlive the process.
    std::remove(world->tempTraceName);
    std::free(std::exchange(world->tempTraceName, nullptr));
    window.useFile(world->tempTraceFile);
    return 0;
}

void vyrVprintWin(VyrGlobal* world, const char* format, std::va_list arguments)
{
    if (!world || !format) return;
    printText(*world, format, arguments);
    // A window without a file gets no text, but its user must be able to close it.
    if (!world->tempTraceFile && Window::instance().belongsTo(*world)) Window::instance().print({});
}

void vyrPrintWin(VyrGlobal* world, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    vyrVprintWin(world, format, arguments);
    va_end(arguments);
}

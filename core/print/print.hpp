// Where printed text goes, for the trace window and for printing into memory. All others call vyrPrint.
#pragma once

#include <cstdarg>

#include "core/base/text_out.hpp"
#include "core/base/undo.hpp"
#include "vyr/print.h"

namespace vyr {

// Prints as vprintf does, to the first of: the trace window, the application's print routines, the print stream. A world
// without a print stream prints in its window only. Returns what the destination returns, the number of characters for a
// stream.
int printText(VyrGlobal& world, const char* format, std::va_list arguments);

// For the length of a scope all printed text goes into memory instead.
class PrintInto
{
public:
    PrintInto(VyrGlobal& world, TextOut& text) : target_{world.printBufScratch, &text} {}

private:
    Restore<void*> target_;
};

// What printing asks of the trace window. Whoever brings the window sets these; worlds have none before.
struct TraceWindow
{
    int (*print)(VyrGlobal& world, const char* format, std::va_list arguments);
    void (*warn)(VyrGlobal& world, const char* text, bool isError); // a message box, then the window is painted anew
    void (*end)(VyrGlobal& world);                                  // the world is ending
};
extern TraceWindow traceWindow;

} // namespace vyr

// Where printed text goes, for the trace window and for printing into memory. All others call vyrPrint.
#pragma once

#include <cstdarg>

#include "core/base/text_out.hpp"
#include "core/base/undo.hpp"
#include "vyr/print.h"

namespace vyr {

// Prints as vprintf does, to the first of: the trace window, the application's print routines, the print stream. A world
// without a print stream prints in its window only. Returns the destination's result: the number of characters for a
// stream.
int printText(VyrGlobal& world, const char* format, std::va_list arguments);

// Redirects all printed text into memory while it lives.
class PrintInto
{
public:
    PrintInto(VyrGlobal& world, TextOut& text) : target_{world.printBufScratch, &text} {}

private:
    Restore<void*> target_;
};

// The trace window's entry points for printing. Set when a window is first opened (diag/trace/api.cpp).
struct TraceWindow
{
    int (*print)(VyrGlobal& world, const char* format, std::va_list arguments);
    void (*warn)(VyrGlobal& world, const char* text, bool isError); // a message box, then the window is painted anew
    void (*end)(VyrGlobal& world);                                  // the world is ending
};
extern TraceWindow traceWindow;

} // namespace vyr

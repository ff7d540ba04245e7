/* The trace window: what a world prints, in a window that scrolls, with a menu to save the text, clear it and close.
 *
 *     vyrWinit(&world, controlTable, NULL, NULL);        or vyrinit
 *     if (vyrOpenTraceWindow(&world) != 0)
 *         vyrSetUserPrint(&world, stdout, NULL);
 *     ...
 *     while (world.traceWindow) {                        until the user closes it
 *         vyrPrintWin(&world, "%s", "");
 *         ... sleep for 20 ms ...
 *     }
 *     vyrWterm(&world);
 *
 * The window has no thread of its own. It answers its user whenever the world prints, also an empty text, and the program
 * stands still while a menu or a dialog is open. There is one window in a process, for the thread that opened it. Its text
 * is kept in a temporary file, in the folder TMPDIR or /tmp.
 *
 * Window and message boxes are drawn by a library of their own, vyrwin, which is loaded when the first is wanted. Without it
 * or without a display there is no window, and a message box is a line on standard error. When the window is closed or the
 * display goes away, printed text goes where it would without a window (print.h).
 */
#ifndef VYR_TRACE_WINDOW_H
#define VYR_TRACE_WINDOW_H

#include <stdarg.h>

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* vyrinit, with message boxes for its failures. controlTable NULL: the table is what vyrGetHeader of the library called
 * libraryName returns.
 *
 * window is NULL, or stands for a window of the application. The library does not draw in that: it collects all printed text
 * in VyrGlobal.tempTraceFile, for the application to show.
 *
 * 0, or: 6 world is NULL, or both table and name; 97 the library gives no table; 27 no temporary file; a code of vyrinit. */
VYR_API int vyrWinit(VyrGlobal *world, const VyrControlTable *controlTable, const char *libraryName, void *window);

/* vyrterm, which closes the world's trace window and removes its file; then the library of the control table is let go.
 * Duplicates of the world must have ended before. */
VYR_API void vyrWterm(VyrGlobal *world);

/* 0, or: 6 world is NULL; 24 this world or another has a window already, or none can be made; 27 no temporary file. */
VYR_API int vyrOpenTraceWindow(VyrGlobal *world);

/* Print as vyrPrint does, but nothing when world is NULL. */
VYR_API void vyrPrintWin(VyrGlobal *world, const char *format, ...) __attribute__((format(printf, 2, 3)));
VYR_API void vyrVprintWin(VyrGlobal *world, const char *format, va_list arguments);

#ifdef __cplusplus
}
#endif
#endif

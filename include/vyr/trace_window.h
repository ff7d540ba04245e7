/* The trace window: shows what a world prints in a scrolling window, with a menu to save the text, clear it and close.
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
 * The window has no thread of its own. It handles events whenever the world prints, even an empty string, and the program
 * blocks while a menu or a dialog is open. There is one window in a process, for the thread that opened it. Its text is kept in
 * a temporary file, in the directory TMPDIR or /tmp.
 *
 * Window and message boxes are drawn by a separate library, vyrwin, which is loaded at first use. Without it or without a
 * display there is no window, and a message box is a line on standard error. When the window is closed or the display goes
 * away, printed text goes where it would without a window (print.h).
 */
#ifndef VYR_TRACE_WINDOW_H
#define VYR_TRACE_WINDOW_H

#include <stdarg.h>

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Like vyrinit, but shows failures in a message box. If controlTable is NULL, the table is the result of vyrGetHeader in the
 * shared library libraryName.
 *
 * window is NULL, or a window of the application. The library does not draw in it: it collects all printed text in
 * VyrGlobal.tempTraceFile, for the application to show.
 *
 * Returns 0, a code of vyrinit, or:
 *   VYR_RC_BAD_ARGUMENT          world is NULL, or both controlTable and libraryName are
 *   VYR_RC_POINTER_OR_TABLE_DLL  the library provides no table
 *   VYR_RC_TRACE_FILE_OPEN       the temporary file can't be created */
VYR_API int vyrWinit(VyrGlobal *world, const VyrControlTable *controlTable, const char *libraryName, void *window);

/* Calls vyrterm, which closes the trace window and removes its file, then unloads the library of the control table. Terminate
 * duplicates of the world first. */
VYR_API void vyrWterm(VyrGlobal *world);

/* Returns 0, or:
 *   VYR_RC_BAD_ARGUMENT     world is NULL
 *   VYR_RC_TRACE_WINDOW     this world or another has a window already, or none can be made
 *   VYR_RC_TRACE_FILE_OPEN  no temporary file */
VYR_API int vyrOpenTraceWindow(VyrGlobal *world);

/* Print as vyrPrint does, but nothing when world is NULL. */
VYR_API void vyrPrintWin(VyrGlobal *world, const char *format, ...) __attribute__((format(printf, 2, 3)));
VYR_API void vyrVprintWin(VyrGlobal *world, const char *format, va_list arguments);

#ifdef __cplusplus
}
#endif
#endif

/* Where printed text goes.
 *
 * All text that the library prints takes one road. It goes to the trace window when one is open; else nowhere while the
 * world has no print stream; else to the application's print routine; else to the stream. A new world has no print stream:
 *
 *     vyrSetUserPrint(&world, stdout, NULL);
 */
#ifndef VYR_PRINT_H
#define VYR_PRINT_H

#include <stdarg.h>

#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef int (*VyrUserVprint)(VyrGlobal *world, const char *format, va_list arguments);

/* Prints as printf does; to standard output when world is NULL. */
VYR_API int vyrPrint(VyrGlobal *world, const char *format, ...) __attribute__((format(printf, 2, 3)));

/* Sets a print routine and, when stream is not NULL, the print stream. They return the world; NULL when it can't hold the
 * routine. A vprint routine comes before a print routine. A print routine is called with ten arguments, each as wide as a
 * pointer. What these can't carry, such as a double, is formatted first and comes as a text with the format "%s". */
VYR_API VyrGlobal *vyrSetUserPrint(VyrGlobal *world, FILE *stream, VyrUserPrint print);
VYR_API void vyrGetUserPrint(VyrGlobal *world, FILE **stream, VyrUserPrint *print);
VYR_API VyrGlobal *vyrSetUserVprint(VyrGlobal *world, FILE *stream, VyrUserVprint print);
VYR_API void vyrGetUserVprint(VyrGlobal *world, FILE **stream, VyrUserVprint *print);

/* The routines that attributes of name strings refer to by number. Two names for one thing; returns the internal block. */
VYR_API VyrWorldBlock *vyrInitUserFunctions(VyrGlobal *world, const VyrRoutine *table);
VYR_API VyrWorldBlock *vyrInitPrintFunctions(VyrGlobal *world, const VyrRoutine *table);

/* Sends printed text into a file until it is closed. 0, or: 6 world is NULL; 27 the file can't be opened; 28 one is open
 * already; 46 closing it failed, so text may be missing. */
VYR_API int vyrOpenTraceFile(VyrGlobal *world, const char *path);
VYR_API int vyrCloseTraceFile(VyrGlobal *world);

/* For print routines: an octet string given in the printer's form, 'C0A80001'H, as 192.168.0.1 or as quoted text. */
VYR_API void vyrPrintOctetAsIPAddress(VyrGlobal *world, const char *text);
VYR_API void vyrPrintOctetAsASCII(VyrGlobal *world, const char *text);

#ifdef __cplusplus
}
#endif
#endif

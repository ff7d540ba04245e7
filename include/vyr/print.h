/* Where printed text goes.
 *
 * Everything that the library prints goes to the trace window if one is open. Otherwise it is discarded if the world has no
 * print stream, else passed to the application's print function if there is one, else written to the stream. A new world has no
 * print stream:
 *
 *     vyrSetUserPrint(&world, stdout, NULL);
 */
#ifndef VYR_PRINT_H
#define VYR_PRINT_H

#include <stdarg.h>

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef int (*VyrUserVprint)(VyrGlobal *world, const char *format, va_list arguments);

/* Prints as printf does; to standard output when world is NULL. */
VYR_API int vyrPrint(VyrGlobal *world, const char *format, ...) __attribute__((format(printf, 2, 3)));

/* The setters install a print function and, unless stream is NULL, the print stream. They return world, or NULL when it can't
 * store the function. A vprint function takes precedence over a print function. A print function is called with ten
 * pointer-sized arguments; output that these can't carry, such as a double, is formatted first and passed with the format
 * "%s". */
VYR_API VyrGlobal *vyrSetUserPrint(VyrGlobal *world, FILE *stream, VyrUserPrint print);
VYR_API void vyrGetUserPrint(VyrGlobal *world, FILE **stream, VyrUserPrint *print);
VYR_API VyrGlobal *vyrSetUserVprint(VyrGlobal *world, FILE *stream, VyrUserVprint print);
VYR_API void vyrGetUserVprint(VyrGlobal *world, FILE **stream, VyrUserVprint *print);

/* Installs the table of functions that attributes of name strings refer to by index. The two are synonyms, and return the
 * world's internal block. */
VYR_API VyrWorldBlock *vyrInitUserFunctions(VyrGlobal *world, const VyrRoutine *table);
VYR_API VyrWorldBlock *vyrInitPrintFunctions(VyrGlobal *world, const VyrRoutine *table);

/* Redirects printed text to a file until it is closed. They return 0, or:
 *   VYR_RC_BAD_ARGUMENT      world is NULL
 *   VYR_RC_TRACE_FILE_OPEN   the file can't be opened
 *   VYR_RC_TRACE_FILE_BUSY   one is open already
 *   VYR_RC_TRACE_FILE_CLOSE  closing failed, so text may be missing */
VYR_API int vyrOpenTraceFile(VyrGlobal *world, const char *path);
VYR_API int vyrCloseTraceFile(VyrGlobal *world);

/* For a VyrValueRoutine: print an OCTET STRING given in value notation, 'C0A80001'H, as 192.168.0.1 or as quoted text. */
VYR_API void vyrPrintOctetAsIPAddress(VyrGlobal *world, const char *text);
VYR_API void vyrPrintOctetAsASCII(VyrGlobal *world, const char *text);

#ifdef __cplusplus
}
#endif
#endif

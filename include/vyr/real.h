/* REAL values: special values and printing.
 *
 * A REAL is held as a double, a float or a decimal string, or as a struct that holds a double or a string (VYR_KIND_REAL,
 * _DECIMAL, _MIXED):
 *
 *                        double, float                 string
 *     PLUS-INFINITY      the greatest finite number    PLUS_INFINITY
 *     MINUS-INFINITY     the least finite number       MINUS_INFINITY
 *     NOT-A-NUMBER       a NaN                         NOT_A_NUMBER
 *     minus zero         -0.0                          -0
 *
 * Encoders also accept IEEE infinities; decoders produce the values above:
 *
 *     if (vyr_is_float_special_value(&level, sizeof level, VYR_REAL_PLUS_INFINITY)) ...
 */
#ifndef VYR_REAL_H
#define VYR_REAL_H

#include "control_table.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef enum VyrRealSpecial
{
    VYR_REAL_ORDINARY = -1,
    VYR_REAL_ZERO = 0,
    VYR_REAL_PLUS_INFINITY = 0x40,
    VYR_REAL_MINUS_INFINITY = 0x41,
    VYR_REAL_NOT_A_NUMBER = 0x42,
    VYR_REAL_MINUS_ZERO = 0x43
} VyrRealSpecial;

/* real points to a double when size is 8, to a float when it is 4. Other sizes count as VYR_REAL_ORDINARY. */
VYR_API int vyr_is_float_special_value(const void *real, int size, int special);

/* Stores an infinity, NaN or minus zero and returns 1. For any other value of special it stores nothing and returns 0. */
VYR_API int vyr_set_float_special_value(void *real, int size, int special);

/* "PLUS-INFINITY", or "PLUS_INFINITY" when underscore is not 0; "0", "-0"; NULL for an ordinary number. */
VYR_API const char *vyr_get_float_special_value_string(const void *real, int size, int underscore);

/* The following functions take values of all three REAL kinds, and need an initialized world. */

/* Prints a value: { mantissa 3, base 2, exponent -1 } for 1.5 held as a number, 15E-1 for the string "1.5". */
VYR_API void vyrPrintReal(VyrGlobal *world, const VyrTypeEntry *type, const void *real);

/* Like vyrPrintReal, into a buffer of 84 characters. If braces is not 0, a decimal string is written as { 15E-1 }. */
VYR_API void vyr_print_real_buffered(VyrGlobal *world, char *text, const VyrTypeEntry *type, const void *real, int braces);

/* A short string such as 15E-1, or {mantissa 15, base 10, exponent -1} under VYR_COMPAT_BRACED_REALS; free it with vyrFree. A
 * double or float is shown with seven digits. NULL: out of memory, or the value has no such form. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API char *GetDisplayValueOfFloatType(VyrGlobal *world, const VyrTypeEntry *type, const void *real);
#endif

/* Writes a number as "%f" does, always with a decimal point. text must have 318 characters. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API void sprintfDouble(char *text, const double *number);
#endif

#ifdef __cplusplus
}
#endif
#endif

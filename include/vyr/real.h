/* REAL values: their special values and their texts.
 *
 * A REAL is held as a double, a float or a decimal text, or as a struct that has either (VYR_KIND_REAL, _DECIMAL, _MIXED):
 *
 *                        double, float                 text
 *     PLUS-INFINITY      the greatest finite number    PLUS_INFINITY
 *     MINUS-INFINITY     the least finite number       MINUS_INFINITY
 *     NOT-A-NUMBER       a NaN                         NOT_A_NUMBER
 *     minus zero         -0.0                          -0
 *
 * Encoders take infinities of the machine as well; decoders make the numbers above:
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

/* real: a double when size is 8, a float when it is 4. Nothing else has special values. */
VYR_API int vyr_is_float_special_value(const void *real, int size, int special);

/* 1; 0 and nothing written for zero and whatever else is no VyrRealSpecial. */
VYR_API int vyr_set_float_special_value(void *real, int size, int special);

/* "PLUS-INFINITY", or "PLUS_INFINITY" when underscore is not 0; "0", "-0"; NULL for an ordinary number. */
VYR_API const char *vyr_get_float_special_value_string(const void *real, int size, int underscore);

/* The rest works on values of all three kinds, in a world that is set up. */

/* Prints a value: { mantissa 3, base 2, exponent -1 } for 1.5 held as a number, 15E-1 for the text 1.5. */
VYR_API void vyrPrintReal(VyrGlobal *world, const VyrTypeEntry *type, const void *real);

/* Writes the same into text, which has room for 84 characters. braces not 0: { 15E-1 } for a decimal text. */
VYR_API void vyr_print_real_buffered(VyrGlobal *world, char *text, const VyrTypeEntry *type, const void *real, int braces);

/* A short text such as 15E-1, or {mantissa 15, base 10, exponent -1} under compatibility flag 0x100, that the caller frees with
 * vyrFree. Of a double or float it shows seven digits. NULL: no memory, or no such text for this value. */
VYR_API char *GetDisplayValueOfFloatType(VyrGlobal *world, const VyrTypeEntry *type, const void *real);

/* Writes a number as "%f" does, always with a decimal point. text has room for 318 characters. */
VYR_API void sprintfDouble(char *text, const double *number);

#ifdef __cplusplus
}
#endif
#endif

/* Values as text, in ASN.1 value notation:
 *
 *     vyrSetUserPrint(&world, stdout, NULL);                    // print.h tells where printed text can go
 *     vyrPrintPDU(&world, Person_PDU, &person);
 *
 *     value Person ::=
 *     {
 *       name "Ann",
 *       age 41
 *     }
 *
 * Strings of more characters than VyrGlobal.traceLimit are cut, unless that is 0.
 */
#ifndef VYR_PRINT_VALUE_H
#define VYR_PRINT_VALUE_H

#include "print.h"

#ifdef __cplusplus
extern "C" {
#endif

/* 0, or: 3 the PDU number is out of range; 6 world or value is NULL; 20 no control table; 14 the value has a bad pointer, see
 * VYR_TRAP_ACCESS_VIOLATIONS. What came before a failure is printed. */
VYR_API int vyrPrintPDU(VyrGlobal *world, int pdu, const void *value);

/* The same by a control table of the caller's choice. Under VYR_API_NEGATIVE_PDUS, -n prints a value of PDU n as a part of
 * another: with "Name : " in front and no line end. */
VYR_API int printPDU(VyrGlobal *world, int pdu, const void *value, const VyrControlTable *table);

/* Prints into memory: into the buffer when it has an address and a length, else into a new block, to be freed with
 * vyrFreeMemory. The text ends with a NUL, which counts in its length. A buffer {1, NULL} gets the length only.
 * 0, or: 1 the buffer is too small and the text is cut; 6 an argument is NULL or pdu less than 1; 8 no memory; or as above. */
VYR_API int vyrPrintPDUToBuffer(VyrGlobal *world, int pdu, const void *value, VyrBuf *buffer);

/* The room that the text of a value needs, its NUL included; 0 when it can't be printed. */
VYR_API uint32_t vyrDeterminePDUBufferLength(VyrGlobal *world, int pdu, const void *value);

/* A routine that prints the values of a type in place of the library: attribute 4 of the type's name string names it
 * (vyrInitUserFunctions). text is the value in value notation, good until the routine returns, or NULL for values that are no
 * simple ones. */
typedef void (*VyrValueRoutine)(VyrGlobal *world, const char *text);

#ifdef __cplusplus
}
#endif
#endif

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
 * Strings longer than VyrGlobal.traceLimit are truncated, unless that is 0.
 */
#ifndef VYR_PRINT_VALUE_H
#define VYR_PRINT_VALUE_H

#include "print.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Output up to a failure is still printed. Returns 0, or:
 *   VYR_RC_BAD_PDU_NUMBER    the PDU number is out of range
 *   VYR_RC_BAD_ARGUMENT      world or value is NULL
 *   VYR_RC_NO_CONTROL_TABLE  no control table
 *   VYR_RC_ACCESS_VIOLATION  the value has a bad pointer, see VYR_TRAP_ACCESS_VIOLATIONS */
VYR_API int vyrPrintPDU(VyrGlobal *world, int pdu, const void *value);

/* Like vyrPrintPDU, with the given control table. Under VYR_API_NEGATIVE_PDUS, -n prints a value of PDU n for nesting in
 * another value: with "Name : " in front and no final newline. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API int printPDU(VyrGlobal *world, int pdu, const void *value, const VyrControlTable *table);
#endif

/* Prints into memory: into the buffer if it has an address and a length, else into a new block, to be freed with vyrFreeMemory.
 * The text is NUL-terminated, and its length includes the NUL. A buffer {1, NULL} gets the length only. Returns 0, a code of
 * vyrPrintPDU, or:
 *   VYR_RC_BUFFER_TOO_SMALL  the buffer is too small and the text is truncated
 *   VYR_RC_BAD_ARGUMENT      an argument is NULL or pdu is less than 1
 *   VYR_RC_OUT_OF_MEMORY     out of memory */
VYR_API int vyrPrintPDUToBuffer(VyrGlobal *world, int pdu, const void *value, VyrBuf *buffer);

/* The buffer size that printing a value needs, including the NUL; 0 when it can't be printed. */
VYR_API uint32_t vyrDeterminePDUBufferLength(VyrGlobal *world, int pdu, const void *value);

/* A function that prints the values of a type instead of the library; attribute 4 of the type's name string selects it
 * (vyrInitUserFunctions). text is the value in value notation, valid until the function returns, or NULL for structured
 * values. */
typedef void (*VyrValueRoutine)(VyrGlobal *world, const char *text);

#ifdef __cplusplus
}
#endif
#endif

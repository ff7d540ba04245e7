/* Copying and comparing values.
 *
 *     void *copy = NULL;
 *     int code = vyrCpyValue(&world, personPdu, &person, &copy);
 *     ...
 *     if (vyrCmpValue(&world, personPdu, &person, copy) != 0) ...
 *     vyrFreePDU(&world, personPdu, copy);
 *
 * Both take the address of a value as vyrEncode does: of a type that is held through a pointer, the address of that pointer.
 * Neither leaves a message in the world.
 *
 * DONT_DO_ENCODED and DONT_DO_DECODED among the world's flags leave out that form of open types and of contained values.
 */
#ifndef VYR_COMPARE_COPY_H
#define VYR_COMPARE_COPY_H

#include "values.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Makes a copy that shares no memory with the value. It is freed like a decoded value.
 *
 * Set *copy to NULL before. When it is an address instead and the decoding length is not 0 (vyrSetDecodingLength), the copy
 * is made in the memory there, of as many octets.
 *
 * 0, or a code, and *copy is NULL then unless the memory was yours: 3 no such PDU number; 6 a NULL argument; 8 no memory; 14 a
 * bad pointer in the value, when memory faults are trapped; 44 an open type names no PDU for its decoded value; 40 see below.
 */
VYR_API int vyrCpyValue(VyrGlobal *world, int pdu, const void *value, void **copy);

/* Tells whether two values are the same in ASN.1's sense, whatever their pointers: 0 when they are, 1 when they are not, or a
 * code as above. The elements of a SET OF may come in any order, an absent component equals its DEFAULT value, open types are
 * compared by their decoded values when they have them. */
VYR_API int vyrCmpValue(VyrGlobal *world, int pdu, const void *value1, const void *value2);

/* The coders' own comparator, which constraint checks use as well: 1 equal, 0 different. Unlike vyrCmpValue it compares a REAL
 * by its octets, and a CHOICE without alternative equals nothing. dereference not 0: of a type that is held through a pointer,
 * a and b are the addresses of pointers. */
VYR_API int vyrCmpObjects(const void *a, const void *b, const VyrTypeEntry *type, VyrGlobal *world, int dereference);

/* What vyrSetUserFieldCpyCmp takes: called with two values of an open type, it copies or compares what the application keeps
 * there beside the parts that the library knows. Another result than 0 ends the copy or comparison with code 40. */
typedef int (*VyrUserFieldCopy)(VyrGlobal *world, const void *openType, void *copy);
typedef int (*VyrUserFieldCompare)(VyrGlobal *world, const void *openType1, const void *openType2);

#ifdef __cplusplus
}
#endif
#endif

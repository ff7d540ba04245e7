/* Copying and comparing values.
 *
 *     void *copy = NULL;
 *     int code = vyrCpyValue(&world, personPdu, &person, &copy);
 *     ...
 *     if (vyrCmpValue(&world, personPdu, &person, copy) != 0) ...
 *     vyrFreePDU(&world, personPdu, copy);
 *
 * Both take the address of a value as vyrEncode does: for a type with VYR_TYPE_POINTER, the address of the pointer. Neither
 * sets an error message.
 *
 * With DONT_DO_ENCODED or DONT_DO_DECODED in the world's flags, both ignore the encoded or the decoded form of open types and
 * of contained values.
 */
#ifndef VYR_COMPARE_COPY_H
#define VYR_COMPARE_COPY_H

#include "values.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Makes a deep copy, which is freed like a decoded value.
 *
 * Set *copy to NULL first. If it is not NULL and the decoding length is not 0 (vyrSetDecodingLength), the copy is built in the
 * buffer of that length at *copy.
 *
 * After a failure *copy is NULL, unless it is the caller's buffer. Returns 0, or:
 *   VYR_RC_BAD_PDU_NUMBER       no such PDU number
 *   VYR_RC_BAD_ARGUMENT         a NULL argument
 *   VYR_RC_OUT_OF_MEMORY        out of memory
 *   VYR_RC_ACCESS_VIOLATION     a bad pointer in the value, when memory faults are trapped
 *   VYR_RC_OPEN_TYPE_AUTO       an open type has a decoded value but no PDU number
 *   VYR_RC_USER_FIELD_FUNCTION  a VyrUserFieldCopy failed
 */
VYR_API int vyrCpyValue(VyrGlobal *world, int pdu, const void *value, void **copy);

/* Compares two values as ASN.1 abstract values. Returns 0 when they are equal, 1 when they differ, or a code as for
 * vyrCpyValue. The elements of a SET OF may come in any order, an absent component equals its DEFAULT value, and open types are
 * compared decoded if they are, CONTAINING values if both are, else by encoding: then a = b and b = c don't imply a = c. */
VYR_API int vyrCmpValue(VyrGlobal *world, int pdu, const void *value1, const void *value2);

/* The comparison that encoders and the constraint checker use: 1 equal, 0 different. Unlike vyrCmpValue it compares a REAL
 * octet by octet (encoders that leave out a DEFAULT value compare its REALs by their values), and a CHOICE with no alternative
 * selected equals nothing. If dereference is not 0 and the type has VYR_TYPE_POINTER, a and b are the addresses of pointers. */
VYR_API int vyrCmpObjects(const void *a, const void *b, const VyrTypeEntry *type, VyrGlobal *world, int dereference);

/* Callbacks for vyrSetUserFieldCpyCmp. They copy or compare the members that the application has added to an open type's
 * struct. A result other than 0 ends the copy or comparison with VYR_RC_USER_FIELD_FUNCTION. */
typedef int (*VyrUserFieldCopy)(VyrGlobal *world, const void *openType, void *copy);
typedef int (*VyrUserFieldCompare)(VyrGlobal *world, const void *openType1, const void *openType2);

#ifdef __cplusplus
}
#endif
#endif

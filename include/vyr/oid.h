/* OBJECT IDENTIFIERs and RELATIVE-OIDs: conversion between their BER contents octets and text.
 *
 * Text is in dotted form, 1.2.840, or in ASN.1 value notation, { 1 2 840 }. The functions that read text accept both. Arcs have
 * up to 64 bits.
 *
 *     VyrBuf text = {0, NULL};
 *     if (vyrEncodedOidToDotVal(&world, &oid, &text) == 0) puts((const char *)text.value);
 *     vyrFree(&world, text.value);
 *
 * The result is written to the buffer that the last argument describes. If its value is NULL, the library allocates one, to be
 * freed with vyrFree. On return its length is that of the result, including the NUL of a text.
 *
 * The functions return 0, or:
 *   VYR_RC_BUFFER_TOO_SMALL  the caller's buffer is too small (text is truncated)
 *   VYR_RC_INVALID_ENCODING  the contents octets are invalid
 *   VYR_RC_BAD_ARGUMENT      an argument is NULL
 *   VYR_RC_OUT_OF_MEMORY     out of memory
 *   VYR_RC_LIMIT_EXCEEDED    the text is empty, has anything but numbers, or has fewer than the two arcs that an OBJECT
 *                            IDENTIFIER needs
 *   VYR_RC_PARAMETER_RANGE   an arc is out of range
 */
#ifndef VYR_OID_H
#define VYR_OID_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct VyrEncodedOid
{
    uint16_t length;
    unsigned char *value;
} VyrEncodedOid;

VYR_API int vyrEncodedOidToDotVal(VyrGlobal *world, const VyrEncodedOid *oid, VyrBuf *text);
VYR_API int vyrEncodedOidToAsnVal(VyrGlobal *world, const VyrEncodedOid *oid, VyrBuf *text);
VYR_API int vyrEncodedRelOidToDotVal(VyrGlobal *world, const VyrEncodedOid *oid, VyrBuf *text);
VYR_API int vyrEncodedRelOidToAsnVal(VyrGlobal *world, const VyrEncodedOid *oid, VyrBuf *text);

VYR_API int vyrDotValToEncodedOid(VyrGlobal *world, const char *text, VyrEncodedOid *oid);
VYR_API int vyrAsnValToEncodedOid(VyrGlobal *world, const char *text, VyrEncodedOid *oid);
VYR_API int vyrDotValToEncodedRelOid(VyrGlobal *world, const char *text, VyrEncodedOid *oid);
VYR_API int vyrAsnValToEncodedRelOid(VyrGlobal *world, const char *text, VyrEncodedOid *oid);

#ifdef __cplusplus
}
#endif
#endif

/* OBJECT IDENTIFIERs and RELATIVE-OIDs: from contents octets of their encoding to text and back.
 *
 * Texts come in dotted form, 1.2.840, or in ASN.1 value notation, { 1 2 840 }. Both are read alike. Arcs have up to 64 bits.
 *
 *     VyrBuf text = {0, NULL};
 *     if (vyrEncodedOidToDotVal(&world, &oid, &text) == 0) puts((const char *)text.value);
 *     vyrFree(&world, text.value);
 *
 * A result goes into the buffer that the last argument names, or, when it names none, into a new block that the application
 * frees with vyrFree. The length is then that of the result; for a text it counts the NUL at the end.
 *
 * Return codes: 0; 1 the caller's buffer is too small (a text is cut); 5 the contents octets are no identifier; 6 an argument
 * is NULL; 8 no memory; 10 the text is empty, holds something else than numbers or has fewer than the two arcs of an OBJECT
 * IDENTIFIER; 33 an arc is out of range.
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

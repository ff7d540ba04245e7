/* Link functions: VyrControlTable.initFunc calls them to enable the encoding rules and services that its types need. Only
 * control tables use this header. docs/table_reference.md lists which calls each encoding rule needs.
 */
#ifndef VYR_LINK_H
#define VYR_LINK_H

#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Process-wide function pointers, set by the link functions; NULL until then. */
typedef struct VyrPointerTable
{
    VyrConstraintEntry constrain;
    void (*printReal)(VyrGlobal *world, const VyrTypeEntry *type, const void *real);
    VyrRoutine berRealEncode;
    VyrRoutine berRealDecode;
    VyrRoutine perRealEncode;
    VyrRoutine perRealDecode;
    int (*compareObjects)(const void *a, const void *b, const VyrTypeEntry *type, VyrGlobal *world, int dereference);
} VyrPointerTable;
#ifndef VYR_PREFIXED_NAMES_ONLY
extern VYR_API VyrPointerTable pointerTbl;
#endif

/* DER and CER use the BER encoder and decoder, so they need vyrLinkBer as well. */
VYR_API void vyrLinkBer(VyrGlobal *world);
VYR_API void vyrLinkDer(VyrGlobal *world);
VYR_API void vyrLinkCer(VyrGlobal *world);

/* REAL values in BER, DER and CER. */
VYR_API void vyrLinkBerReal(VyrGlobal *world);

/* REAL values in XER, E-XER and OER: the three are synonyms. */
VYR_API void vyrLinkXerReal(VyrGlobal *world);
VYR_API void vyrLink_ExerReal(VyrGlobal *world);
VYR_API void vyrLinkOerReal(VyrGlobal *world);

/* Generated code may call these, but nothing in the library depends on them: vyrCpyValue and vyrCmpValue always work. */
VYR_API void vyrLinkCpyValue(VyrGlobal *world);
VYR_API void vyrLinkCmpValue(VyrGlobal *world);

/* Declares which encoding rules the table supports; without this call they are BER, DER and PER. array is a bit set that must
 * outlive the world, and count is its highest bit number:
 *
 *     0 BER   1 aligned PER   2 unaligned PER   3 DER   4 XER   5 CXER   7 CER   8 E-XER   12 OER
 *     6 the XER decoder may identify the PDU by its root element
 *
 * Only the first call has an effect. It returns array; later calls return the world's internal block. */
VYR_API void *vyrPrivateSetMoreFlags(VyrGlobal *world, int32_t count, uint32_t *array);
VYR_API void vyrPrivateGetMoreFlags(VyrGlobal *world, int32_t *count, uint32_t **array);

VYR_API VyrWorldBlock *vyrSetExtParms(VyrGlobal *world, const VyrExtParms *parms);
VYR_API VyrWorldBlock *vyrSetPaddingBits(VyrGlobal *world, uint32_t bits);

#ifdef __cplusplus
}
#endif
#endif

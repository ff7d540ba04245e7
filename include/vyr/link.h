/* Link functions: what a control table's start-up routine (VyrControlTable.initFunc) calls to bring in the coders and
 * services that its specification needs. Programs need none of them.
 */
#ifndef VYR_LINK_H
#define VYR_LINK_H

#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Library-wide routines, filled in as they are linked; NULL before. */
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
extern VYR_API VyrPointerTable pointerTbl;

/* DER and CER run through the BER coder, so vyrLinkBer must be called as well. */
VYR_API void vyrLinkBer(VyrGlobal *world);
VYR_API void vyrLinkDer(VyrGlobal *world);
VYR_API void vyrLinkCer(VyrGlobal *world);

/* REAL values in BER, DER and CER. */
VYR_API void vyrLinkBerReal(VyrGlobal *world);

/* REAL values in XER, E-XER and OER: three names for one thing. */
VYR_API void vyrLinkXerReal(VyrGlobal *world);
VYR_API void vyrLink_ExerReal(VyrGlobal *world);
VYR_API void vyrLinkOerReal(VyrGlobal *world);

/* Copying inside decoders, which E-XER needs. Comparing needs no linking. */
VYR_API void vyrLinkCpyValue(VyrGlobal *world);
VYR_API void vyrLinkCmpValue(VyrGlobal *world);

/* Installs a longer array of rules bits (VyrWorldBlock.linkedRules) whose highest bit is count; only the first call counts. It
 * returns array, later calls the internal block. */
VYR_API void *vyrPrivateSetMoreFlags(VyrGlobal *world, int32_t count, uint32_t *array);
VYR_API void vyrPrivateGetMoreFlags(VyrGlobal *world, int32_t *count, uint32_t **array);

VYR_API VyrWorldBlock *vyrSetExtParms(VyrGlobal *world, const VyrExtParms *parms);
VYR_API VyrWorldBlock *vyrSetPaddingBits(VyrGlobal *world, uint32_t bits);

#ifdef __cplusplus
}
#endif
#endif

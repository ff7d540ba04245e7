/* Open types, contained values and unknown extension additions.
 *
 * Programs need the first function only. The others are what decoders call while they build a value; they are exported for
 * coders outside of the library, and do nothing outside of a call.
 */
#ifndef VYR_OPEN_TYPES_H
#define VYR_OPEN_TYPES_H

#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Gives the encoding of the n-th extension addition, from 0 on, that the decoder of a SET or SEQUENCE did not know. holder is
 * the component that keeps them. 0, or: 6 a NULL argument, or there are no more than n, and addition is empty; 25 the world's
 * VyrExtParms say nothing of extension additions. */
VYR_API int vyrGetExtensionAddition(VyrGlobal *world, const void *holder, uint32_t n, VyrBuf *addition);

/* ---- Component relations: which type an open type holds depends on another component ----
 *
 * A place in a value is a block, as the memory manager names it, and an offset in it. All this is for calls with
 * AUTOMATIC_ENCDEC. */

/* Around each SET, SEQUENCE and CHOICE. */
VYR_API void vyrNewScopeInfo(VyrGlobal *world, const VyrTypeEntry *type);
VYR_API void vyrEndScopeInfo(VyrGlobal *world, const VyrTypeEntry *type);

/* Behind each component that carries VYR_FIELD_REFERENCED. field is the index of its field entry. */
VYR_API void vyrNewReferenced(VyrGlobal *world, uint16_t field, const VyrTypeEntry *type, void *block, uint32_t offset);

/* For each open type. The result finds the PDU number of its contents, and is freed after that. NULL: nothing is known now.
 * Then the encoding is to be kept, and vyrDecodeRestOfOpenType decodes it if it can. vyrStoreErrorInfo does nothing: the way
 * to the value, for messages, has been noted already. */
VYR_API void *vyrNewReferencing(VyrGlobal *world, const VyrTypeEntry *type, void *block, uint32_t offset);
VYR_API int vyrFindPduNumberOfOpenType(VyrGlobal *world, void *reference); /* 0: not to be found */
VYR_API void vyrFreeReferencing(VyrGlobal *world, void *reference);
VYR_API void vyrStoreErrorInfo(VyrGlobal *world);

/* At the end of the outermost call: the first decodes the open types whose contents are known by now, the second ends all
 * scopes, the third frees the encodings that decoded values stand in for since then, or only forgets them after a failure. */
VYR_API void vyrDecodeRestOfOpenType(VyrGlobal *world);
VYR_API void vyrFreeScopeStack(VyrGlobal *world);
VYR_API void vyrFreeEncodedTypesList(VyrGlobal *world, uint8_t freeEncodings);

/* ---- The input of decoders ---- */

/* As the memory manager's slots of the same names, see memory_manager.h. With these a contained value can be decoded in
 * between: its input takes the place of the one around it for a while. */
VYR_API unsigned char *vyrOpenDecoderInput(VyrGlobal *world, void **handle, uint32_t *length);
VYR_API int32_t vyrCloseDecoderInput(VyrGlobal *world, void **handle, uint32_t position);

/* Decodes the contents of a value of VYR_KIND_CONTAINING, whose encoded form lies at offset in the block already. *handle,
 * *size and *position say where the decoder stands in its input, and are changed. The result is the input's block to go on
 * with. line and column are where the contents stand in a text, for messages. */
VYR_API unsigned char *vyrDecodeContainedType(VyrGlobal *world, const VyrTypeEntry *type, void **handle, uint32_t *size,
                                              uint32_t *position, void *block, uint32_t offset, uint32_t line, uint32_t column);

/* At the end of the outermost call: clears the encoded forms that were kept for the constraint checker. */
VYR_API void vyrCloseDecodeContaining(VyrGlobal *world);

#ifdef __cplusplus
}
#endif
#endif

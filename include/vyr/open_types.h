/* Open types, contained values and unknown extension additions.
 *
 * Programs need only vyrGetExtensionAddition. Decoders call the other functions while they build a value. They are exported for
 * decoders outside the library, and do nothing outside a call.
 */
#ifndef VYR_OPEN_TYPES_H
#define VYR_OPEN_TYPES_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Gets the encoding of unknown extension addition n, counted from 0, of a decoded SET or SEQUENCE. holder is the component that
 * stores unknown additions (VYR_TABLE_KEEP_UNKNOWN). Returns 0, or:
 *   VYR_RC_BAD_ARGUMENT        an argument is NULL, or there is no addition n, and *addition is empty
 *   VYR_RC_BAD_REPRESENTATION  the world has no VyrExtParms.extensionHolder */
VYR_API int vyrGetExtensionAddition(VyrGlobal *world, const void *holder, uint32_t n, VyrBuf *addition);

/* ---- Component relation constraints (X.682 10): another component selects the type of an open type ----
 *
 * A location in a value is given as the memory manager's handle of a block and an offset in that block. These functions are for
 * calls with AUTOMATIC_ENCDEC. */

/* Call before and after each SET, SEQUENCE and CHOICE. */
VYR_API void vyrNewScopeInfo(VyrGlobal *world, const VyrTypeEntry *type);
VYR_API void vyrEndScopeInfo(VyrGlobal *world, const VyrTypeEntry *type);

/* Call after each component with VYR_FIELD_REFERENCED. field is the index of its field entry. */
VYR_API void vyrNewReferenced(VyrGlobal *world, uint16_t field, const VyrTypeEntry *type, void *block, uint32_t offset);

/* Call vyrNewReferencing for each open type. Pass its result to vyrFindPduNumberOfOpenType, then free it. NULL means that the
 * type is not known yet: keep the encoding, and vyrDecodeRestOfOpenType decodes it if it can. vyrStoreErrorInfo does nothing,
 * since vyrNewReferencing has saved the component path for error messages. */
VYR_API void *vyrNewReferencing(VyrGlobal *world, const VyrTypeEntry *type, void *block, uint32_t offset);
VYR_API int vyrFindPduNumberOfOpenType(VyrGlobal *world, void *reference); /* 0: not found */
VYR_API void vyrFreeReferencing(VyrGlobal *world, void *reference);
VYR_API void vyrStoreErrorInfo(VyrGlobal *world);

/* Call at the end of the outermost call. vyrDecodeRestOfOpenType decodes the open types whose type is now known.
 * vyrFreeScopeStack ends all scopes. vyrFreeEncodedTypesList frees the encodings that decoded values have replaced; after a
 * failure pass freeEncodings 0, which only drops the list. */
VYR_API void vyrDecodeRestOfOpenType(VyrGlobal *world);
VYR_API void vyrFreeScopeStack(VyrGlobal *world);
VYR_API void vyrFreeEncodedTypesList(VyrGlobal *world, uint8_t freeEncodings);

/* ---- The input of decoders ---- */

/* Like the memory manager's functions of the same names (memory_manager.h), but they let vyrDecodeContainedType suspend the
 * input while it decodes a contained value. */
VYR_API unsigned char *vyrOpenDecoderInput(VyrGlobal *world, void **handle, uint32_t *length);
VYR_API int32_t vyrCloseDecoderInput(VyrGlobal *world, void **handle, uint32_t position);

/* Decodes the contents of a value of VYR_KIND_CONTAINING, whose encoded form is already stored at offset in block. *handle,
 * *size and *position are the decoder's input position, and are updated. Returns the input block to continue with. line and
 * column are the position of the contents in XML input, for error messages. */
VYR_API unsigned char *vyrDecodeContainedType(VyrGlobal *world, const VyrTypeEntry *type, void **handle, uint32_t *size,
                                              uint32_t *position, void *block, uint32_t offset, uint32_t line, uint32_t column);

/* Call at the end of the outermost call: clears the encoded forms that were kept for the constraint checker. */
VYR_API void vyrCloseDecodeContaining(VyrGlobal *world);

#ifdef __cplusplus
}
#endif
#endif

/* Debug output of vyrEncode and vyrDecode: values, encodings, traces and error messages.
 *
 *     vyrSetUserPrint(&world, stdout, NULL);
 *     vyrSetDebugFlags(&world, VYR_DEBUG_DECODER_INPUT | VYR_DEBUG_DECODED_VALUE | VYR_DEBUG_MESSAGES);
 */
#ifndef VYR_DEBUG_H
#define VYR_DEBUG_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

enum VyrDebugFlags
{
    VYR_DEBUG_DECODER_TRACE = 0x1, /* as DEBUGPDU in the decoding flags */
    VYR_DEBUG_ENCODER_TRACE = 0x2, /* as DEBUGPDU in the encoding flags */
    VYR_DEBUG_DECODED_VALUE = 0x4,
    VYR_DEBUG_DECODER_INPUT = 0x8, /* encodings are printed as XML or in hexadecimal */
    VYR_DEBUG_ENCODER_OUTPUT = 0x10,
    VYR_DEBUG_ENCODED_VALUE = 0x20,
    VYR_DEBUG_MESSAGES = 0x40, /* error messages */
    VYR_DEBUG_OFFSETS = 0x80   /* hexadecimal dumps show offsets and characters */
};

/* Returns 0, or VYR_RC_BAD_ARGUMENT when world is NULL or not initialized. */
VYR_API int vyrSetDebugFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetDebugFlags(VyrGlobal *world); /* UINT32_MAX when world is NULL */

/* Prints an encoding in hexadecimal. octets may be a marked object of kind VYR_MEMORY (memory.h). */
VYR_API void vyrPrintHex(VyrGlobal *world, const unsigned char *octets, uint32_t length);

#ifdef __cplusplus
}
#endif
#endif

/* Encodings that travel compressed.
 *
 * While COMPRESS is among a world's encoding flags, vyrEncode compresses what it makes; while it is among the decoding flags,
 * vyrDecode expands its input first. Both use the routines that are set here:
 *
 *     vyrLinkZlib(&world);
 *     vyrSetEncodingFlags(&world, COMPRESS);
 *     vyrSetDecodingFlags(&world, COMPRESS | RESTRAIN);
 *     vyrSetDecodingLength(&world, 1000000);     what strangers send must not expand to more
 *
 * Each decode replaces the decoding length with the memory that its value uses, so the limit is set before every one.
 *
 * In front of the compressed octets stand two numbers: the length before and after compression.
 *
 * The functions return 0, or 6 for a world that is NULL or not set up, or the codes that they name.
 */
#ifndef VYR_COMPRESSION_H
#define VYR_COMPRESSION_H

#include "memory_manager.h"
#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Sets zlib as the pair of routines. It is loaded when it is first needed; without it they answer 121. The information word
 * below is the level of compression, 1 to 9; 0 stands for zlib's own choice. */
VYR_API void vyrLinkZlib(VyrGlobal *world);

/* Routines of the application: see VyrCompressHook. Getters fill what is not NULL. */
VYR_API int vyrSetCompressDecompressFunctions(VyrGlobal *world, VyrCompressHook compress, VyrCompressHook decompress);
VYR_API int vyrGetCompressDecompressFunctions(VyrGlobal *world, VyrCompressHook *compress, VyrCompressHook *decompress);

/* A word for these routines. They get its address, or NULL while it is 0. */
VYR_API int vyrSetCompressDecompressInfo(VyrGlobal *world, uintptr_t information);
VYR_API int vyrGetCompressDecompressInfo(VyrGlobal *world, uintptr_t *information);

/* Tells how much room compressing may take; without one it is a little more than the plain data takes. */
VYR_API int vyrSetCompSizeEstimator(VyrGlobal *world, VyrCompressEstimator estimator);
VYR_API int vyrGetCompSizeEstimator(VyrGlobal *world, VyrCompressEstimator *estimator);

/* Compress an encoding that is there already, and expand one. output is the caller's buffer, or, with address NULL, becomes a
 * new one, to be freed with vyrFreeBuf. flag: 0. Of the decoding flags, RESTRAIN holds for vyrUnCompress as for vyrDecode.
 *
 * 1 the buffer is too small, or the decoding length; 4 the input is cut off; 25 flag is not 0, or a buffer is a marked object;
 * 115 the routine failed or there is none. vyrGetErrMsg tells more. */
VYR_API int vyrCompress(VyrGlobal *world, VyrBuf *input, VyrBuf *output, int flag);
VYR_API int vyrUnCompress(VyrGlobal *world, VyrBuf *input, VyrBuf *output, int flag);

/* Takes the two numbers off the front of a compressed encoding. plainLength and compressedLength may be NULL. 5: it doesn't
 * begin with such numbers; 25: it is a marked object. */
VYR_API int vyrSkipCompressionPrefix(VyrGlobal *world, VyrBuf *encoding, uint32_t *plainLength, uint32_t *compressedLength);

#ifdef __cplusplus
}
#endif
#endif

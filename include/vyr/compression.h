/* Compressed encodings.
 *
 * With COMPRESS in a world's encoding flags, vyrEncode compresses its output. With COMPRESS in the decoding flags, vyrDecode
 * decompresses its input first. Both use the functions that are installed here:
 *
 *     vyrLinkZlib(&world);
 *     vyrSetEncodingFlags(&world, COMPRESS);
 *     vyrSetDecodingFlags(&world, COMPRESS | RESTRAIN);
 *     vyrSetDecodingLength(&world, 1000000);     limits the decompressed size of untrusted input
 *
 * Each decode replaces the decoding length with the memory that its value uses, so set the limit before every call.
 *
 * The compressed octets are preceded by two numbers: the length before and after compression. In compressed input, values whose
 * decoding is deferred (VYR_KIND_OPEN_TYPE_REF_A and _B) arrive decoded, without their encoding.
 *
 * The functions return 0, VYR_RC_BAD_ARGUMENT when world is NULL or not initialized, or the codes given with them.
 */
#ifndef VYR_COMPRESSION_H
#define VYR_COMPRESSION_H

#include "memory_manager.h"
#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Installs zlib's compression and decompression. zlib is loaded at first use; if it is missing, that fails with VYR_RC_NO_ZLIB.
 * The number of vyrSetCompressDecompressInfo is the compression level, 1 to 9, or 0 for zlib's default. */
VYR_API void vyrLinkZlib(VyrGlobal *world);

/* The application's own functions: see VyrCompressHook. The getters skip arguments that are NULL. */
VYR_API int vyrSetCompressDecompressFunctions(VyrGlobal *world, VyrCompressHook compress, VyrCompressHook decompress);
VYR_API int vyrGetCompressDecompressFunctions(VyrGlobal *world, VyrCompressHook *compress, VyrCompressHook *decompress);

/* A parameter for the two functions. They receive its address, or NULL while it is 0. */
VYR_API int vyrSetCompressDecompressInfo(VyrGlobal *world, uintptr_t information);
VYR_API int vyrGetCompressDecompressInfo(VyrGlobal *world, uintptr_t *information);

/* A function that bounds the compressed size. Without one the bound is slightly more than the uncompressed size. */
VYR_API int vyrSetCompSizeEstimator(VyrGlobal *world, VyrCompressEstimator estimator);
VYR_API int vyrGetCompSizeEstimator(VyrGlobal *world, VyrCompressEstimator *estimator);

/* Compress or decompress an existing encoding. output is the caller's buffer; if output->value is NULL, the library allocates
 * one, to be freed with vyrFreeBuf. flag must be 0. RESTRAIN in the decoding flags applies to vyrUnCompress as it does to
 * vyrDecode.
 *
 * vyrGetErrMsg has the details of a failure. Codes:
 *   VYR_RC_BUFFER_TOO_SMALL    the buffer or the decoding length is too small
 *   VYR_RC_INPUT_TOO_SHORT     the input is truncated
 *   VYR_RC_BAD_REPRESENTATION  flag is not 0, or a buffer is a marked object (memory.h)
 *   VYR_RC_COMPRESSION         the compression function failed or none is installed */
VYR_API int vyrCompress(VyrGlobal *world, VyrBuf *input, VyrBuf *output, int flag);
VYR_API int vyrUnCompress(VyrGlobal *world, VyrBuf *input, VyrBuf *output, int flag);

/* Reads the two lengths at the start of a compressed encoding and advances encoding past them. plainLength and compressedLength
 * may be NULL. Codes:
 *   VYR_RC_INVALID_ENCODING    the lengths are invalid
 *   VYR_RC_BAD_REPRESENTATION  encoding is a marked object */
VYR_API int vyrSkipCompressionPrefix(VyrGlobal *world, VyrBuf *encoding, uint32_t *plainLength, uint32_t *compressedLength);

#ifdef __cplusplus
}
#endif
#endif

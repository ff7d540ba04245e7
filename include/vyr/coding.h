/* Encoding and decoding.
 *
 *     VyrBuf encoding = {0, NULL};
 *     if (vyrEncode(&world, PersonnelRecord_PDU, &record, &encoding) != 0)
 *         fputs(vyrGetErrMsg(&world), stderr);
 *     ...
 *     int pdu = PersonnelRecord_PDU;
 *     void *value = NULL;       before each call: what is left there is taken for a buffer
 *     if (vyrDecode(&world, &pdu, &encoding, &value) == 0)
 *         ...
 *     vyrFreePDU(&world, pdu, value);
 *     vyrFreeBuf(&world, encoding.value);
 */
#ifndef VYR_CODING_H
#define VYR_CODING_H

#include "flags.h"
#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Encodes a value with the world's encoding rules. If output->value is NULL, the library allocates the encoding; free it with
 * vyrFreeBuf. Otherwise output describes the caller's buffer, all of which may be overwritten, also the part that the encoding
 * does not take. On return output describes the encoding; its length is 0 when the encoder failed. Returns 0 or a return code;
 * vyrGetErrMsg has the details. */
VYR_API int vyrEncode(VyrGlobal *world, int pdu, const void *value, VyrBuf *output);

/* Decodes a value. *pdu is the expected PDU number, or 0 to have the decoder identify the PDU. On return it is the PDU that was
 * decoded: the BER decoder goes by the outermost tag, so check it (see VYR_TABLE_PDU_BEFORE_TAG). Octets after the value are no
 * error; see vyrGetBytesReadByDecoder.
 *
 * If *value is NULL, the library allocates the value; free it with vyrFreePDU. After a failure *value is NULL again. Otherwise
 * *value is the caller's buffer of vyrSetDecodingLength octets, and the whole value is built in it, from its first address that
 * is a multiple of 8. On return *value is the address of the value, which may lie behind its parts: don't use the buffer's. Do
 * not pass such a value to vyrFreePDU. */
VYR_API int vyrDecode(VyrGlobal *world, int *pdu, VyrBuf *input, void **value);

/* vyrEncode and vyrDecode with separate arguments. flags replace the world's flags. message, unless NULL, is a buffer of 512
 * octets that receives the error message. spare is not used.
 *
 * With BUFFER_PROVIDED in flags, encode writes into the caller's buffer, and decode builds the value in the *size octets at
 * *value. Without it *value need not be initialized; if flags has RESTRAIN and size is not NULL, vyrSetDecodingLength limits
 * the value's memory. size may be NULL; on return *size is the memory that the value uses. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API int encode(VyrGlobal *world, int pdu, const void *value, unsigned char **encoding, uint32_t *length, void *spare,
                   uint32_t flags, char *message);
VYR_API int decode(VyrGlobal *world, int *pdu, unsigned char **encoding, uint32_t *length, void **value, uint32_t *size,
                   void *spare, uint32_t flags, char *message);
#endif

/* The length that the encoding of a value would have; 0 when it can't be encoded. Under DER it counts as for BER, so the result
 * can be greater than the real length. COMPRESS is left out of account, and makes short encodings longer. */
VYR_API uint32_t vyrDetermineEncodingLength(VyrGlobal *world, int pdu, const void *value);

/* The total length of the BER encoding at the start of a buffer, from its identifier and length octets. 0 when these are
 * incomplete or the length is indefinite. The buffer need not hold the contents octets. */
VYR_API uint32_t vyrDetermineMessageLength(VyrGlobal *world, const VyrBuf *buffer);

/* Skips padding between messages: a run of octets equal to padOctet, in encoding or in the decoder input file. Unless the input
 * is the file, encoding then begins at the first other octet. Returns 0, or:
 *   VYR_RC_BAD_ARGUMENT       world is NULL, or the length above INT32_MAX
 *   VYR_RC_NULL_IN_INPUT      encoding or encoding->value is NULL
 *   VYR_RC_INPUT_TOO_SHORT    only padding is left
 *   VYR_RC_BEYOND_INPUT_FILE  the file was already at its end */
VYR_API int vyrSkipPadBytes(VyrGlobal *world, VyrBuf *encoding, int padOctet);

/* Octets that the last decode read, also one that failed on the way. UINT32_MAX stands for more, and for a compressed file. */
VYR_API uint32_t vyrGetBytesReadByDecoder(VyrGlobal *world);

/* Unused bits at the end of the last PER encoding. */
VYR_API uint32_t vyrDetermineNumberOfPadBits(VyrGlobal *world);

/* The running operation, or whether the last coder was a decoder: a VyrCaller. This function and the two above return
 * UINT32_MAX when world is NULL. */
VYR_API uint32_t vyrCallerIsDecoder(VyrGlobal *world);

#ifdef __cplusplus
}
#endif
#endif

/* Encoding and decoding.
 *
 *     VyrBuf encoding = {0, NULL};
 *     if (vyrEncode(&world, PersonnelRecord_PDU, &record, &encoding) != 0)
 *         fputs(vyrGetErrMsg(&world), stderr);
 *     ...
 *     int pdu = PersonnelRecord_PDU;
 *     void *value = NULL;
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

/* Encodes a value by the world's encoding rules. output->value NULL: the library allocates the encoding, to be freed with
 * vyrFreeBuf; else output describes the caller's buffer. Afterwards output is the encoding; its length is 0 when the coder
 * failed. Returns 0 or a return code; vyrGetErrMsg tells more. */
VYR_API int vyrEncode(VyrGlobal *world, int pdu, const void *value, VyrBuf *output);

/* Decodes a value. *pdu 0 asks the decoder to find the PDU out; it becomes the PDU decoded. *value NULL: the library
 * allocates the value, to be freed with vyrFreePDU; after a failure it is NULL. Else the value is built in the caller's
 * area there, of vyrSetDecodingLength octets, from its first address that is a multiple of 8. Such a value is not for
 * vyrFreePDU: it goes with the area. */
VYR_API int vyrDecode(VyrGlobal *world, int *pdu, VyrBuf *input, void **value);

/* The same with loose arguments. flags take the place of the world's; message, when not NULL, receives the message text and
 * must have room for 512 octets. spare is not used.
 *
 * encode uses the caller's buffer when flags has BUFFER_PROVIDED. decode builds the value at *value, of *size octets, under
 * the same flag. Otherwise *value need not be set before; with RESTRAIN and size given, vyrSetDecodingLength bounds the
 * value's memory. size may be NULL; *size becomes the memory that the value uses. */
VYR_API int encode(VyrGlobal *world, int pdu, const void *value, unsigned char **encoding, uint32_t *length, void *spare,
                   uint32_t flags, char *message);
VYR_API int decode(VyrGlobal *world, int *pdu, unsigned char **encoding, uint32_t *length, void **value, uint32_t *size,
                   void *spare, uint32_t flags, char *message);

/* The length that the encoding of a value would have; 0 when it can't be encoded. */
VYR_API uint32_t vyrDetermineEncodingLength(VyrGlobal *world, int pdu, const void *value);

/* The length of the BER message at the start of a buffer, header included, as its first octets tell it. 0 when they don't:
 * cut off, or of indefinite length. The buffer need not hold the whole message. */
VYR_API uint32_t vyrDetermineMessageLength(VyrGlobal *world, const VyrBuf *buffer);

/* Steps over filler between messages: octets of one value, in encoding or in the decoder input file. Then encoding, unless the
 * input is the file, begins at the first other octet. 0, or: 6 world is NULL; 11 encoding or its address is; 4 nothing but
 * filler is left; 85 the file was at its end before. */
VYR_API int vyrSkipPadBytes(VyrGlobal *world, VyrBuf *encoding, int padOctet);

/* Octets that the last decode consumed. */
VYR_API uint32_t vyrGetBytesReadByDecoder(VyrGlobal *world);

/* Unused bits at the end of the last PER encoding. */
VYR_API uint32_t vyrDetermineNumberOfPadBits(VyrGlobal *world);

/* 1 during and after a decode, 0 an encode, 4 while a value is copied, 3 while two are compared. This and the two above
 * answer all ones (-1) without a world. */
VYR_API uint32_t vyrCallerIsDecoder(VyrGlobal *world);

#ifdef __cplusplus
}
#endif
#endif

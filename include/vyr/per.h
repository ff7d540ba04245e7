/* The Packed Encoding Rules (X.691), aligned and unaligned.
 *
 *     vyrSetEncodingRules(&world, VYR_PER_UNALIGNED);
 *     vyrEncode(&world, pdu, &value, &encoding);
 *     unusedBits = vyrDetermineNumberOfPadBits(&world);
 *
 * An encoding does not say what it is of, so the decoder needs the PDU number. STRICT_PER_ENCODING_OF_DEFAULT_VALUES leaves out
 * simple components that equal their DEFAULT. STRICT_ENCODING_DECODING_RULES also checks padding, fragments and extension bits;
 * VYR_RELAXED accepts numbers and lengths that are longer than need be. A decode accepts 2^20 elements or characters that take
 * no bits, and fails with 17 on more.
 *
 * Programs need nothing that is declared here. It is for generated code; per_time.h has the time types.
 */
#ifndef VYR_PER_H
#define VYR_PER_H

#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Linking ---- */

VYR_API void vyrLinkPer(VyrGlobal *world);
VYR_API void vyrLinkPerReal(VyrGlobal *world);

/* What vyrLinkPerReal puts into pointerTbl. They code the REAL at which the running coder stands, and only it calls them. */
VYR_API void vyrPerEncodeReal(VyrGlobal *world, const VyrTypeEntry *type);
VYR_API void vyrPerDecodeReal(VyrGlobal *world, const VyrTypeEntry *type);

/* ---- Constraints as PER sees them ---- */

enum VyrBounds
{
    VYR_BOUNDS_NONE = 0,
    VYR_BOUNDS_RANGE = 1,
    VYR_BOUNDS_LOWER = 2
};

/* The bounds in a constraint node, which holds numbers of width octets; the result is a VyrBounds. A bound that is not there
 * becomes the least or the greatest number of 64 bits. */
VYR_API int vyr_get_signed_bounds(VyrGlobal *world, uint16_t node, int64_t *lower, int64_t *upper, int width);
VYR_API int vyr_get_unsigned_bounds(VyrGlobal *world, uint16_t node, uint64_t *lower, uint64_t *upper, int width);

/* 1 when a value of an INTEGER, or the length of a string or list, lies in the extension root of the type's constraints; 0 when
 * it lies outside; -1 when no constraint is about it. The second takes the big-endian octets of a huge INTEGER. */
VYR_API int inExtensionRoot(VyrGlobal *world, const VyrTypeEntry *type, int64_t value);
VYR_API int vyrHugeInExtensionRoot(VyrGlobal *world, const VyrTypeEntry *type, uint32_t length, const unsigned char *octets);

/* ---- Types ---- */

/* 1 for types whose values hold other values or their encodings: SET, SEQUENCE, CHOICE, lists, ANY, open types. */
VYR_API int vyr_is_constructed(const VyrTypeEntry *type);

/* 1 for the universal tag numbers of the known-multiplier strings, whose size and alphabet PER makes use of: NumericString,
 * PrintableString, IA5String, VisibleString, UniversalString, BMPString. */
VYR_API int vyr_is_kmc_string(uint32_t universalTag);

/* Octets that hold any value of a type in its place. */
VYR_API uint32_t vyrEstimatedSizeOf(const VyrTypeEntry *type);

/* The zeros among the first count bits of a presence map, from the top bit of its first octet on. */
VYR_API uint32_t vyr_count_preamble_0(const unsigned char *map, uint32_t count);

/* ---- Inside a call ---- */

/* Goes from one block of a value that is being built to another: ends the access to current, and returns the address of the
 * block *handle. With allocate that is a new one of size octets. Unless isRoot, its handle is then also stored in the parent, at
 * VyrGlobal.valueBase + valueOffset. While the decoder skips list elements, all new blocks are one reusable buffer and the parent
 * gets NULL. */
VYR_API void *dswapOut(VyrGlobal *world, void *current, void **handle, uint32_t size, uint8_t allocate, uint8_t isRoot);

/* For a program's own handler of SIGSEGV. When the thread runs a call with VYR_TRAP_ACCESS_VIOLATIONS, that call ends with code
 * 14 and this function does not return. */
VYR_API void vyr_hdl_signal(int signal);

#ifdef __cplusplus
}
#endif
#endif

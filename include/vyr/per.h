/* The Packed Encoding Rules (X.691), aligned and unaligned.
 *
 *     vyrSetEncodingRules(&world, VYR_PER_UNALIGNED);
 *     vyrEncode(&world, pdu, &value, &encoding);
 *     unusedBits = vyrDetermineNumberOfPadBits(&world);
 *
 * A PER encoding does not identify its type, so the decoder needs the PDU number. STRICT_PER_ENCODING_OF_DEFAULT_VALUES omits
 * simple components that equal their DEFAULT. STRICT_ENCODING_DECODING_RULES also checks padding, fragments and extension bits;
 * VYR_RELAXED accepts non-minimal numbers and lengths. One decode accepts up to 2^20 elements or characters of zero bits, and
 * fails with VYR_RC_CONSTRAINT_VIOLATED on more.
 *
 * Only generated code uses the declarations here; per_time.h has the time types.
 */
#ifndef VYR_PER_H
#define VYR_PER_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Linking ---- */

VYR_API void vyrLinkPer(VyrGlobal *world);
VYR_API void vyrLinkPerReal(VyrGlobal *world);

/* vyrLinkPerReal installs these. They encode and decode the current REAL value; only the PER coder calls them. */
VYR_API void vyrPerEncodeReal(VyrGlobal *world, const VyrTypeEntry *type);
VYR_API void vyrPerDecodeReal(VyrGlobal *world, const VyrTypeEntry *type);

/* ---- PER-visible constraints ---- */

enum VyrBounds
{
    VYR_BOUNDS_NONE = 0,
    VYR_BOUNDS_RANGE = 1,
    VYR_BOUNDS_LOWER = 2
};

/* The bounds in a constraint node, which holds numbers of width octets; the result is a VyrBounds. A missing bound is returned
 * as the smallest or largest 64-bit number. */
VYR_API int vyr_get_signed_bounds(VyrGlobal *world, uint16_t node, int64_t *lower, int64_t *upper, int width);
VYR_API int vyr_get_unsigned_bounds(VyrGlobal *world, uint16_t node, uint64_t *lower, uint64_t *upper, int width);

/* 1 when an INTEGER value, or the size of a string or list, is within the extension root of the type's constraints; 0 when it
 * is outside; -1 when no constraint applies. vyrHugeInExtensionRoot takes the big-endian octets of a VYR_KIND_HUGE_INTEGER. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API int inExtensionRoot(VyrGlobal *world, const VyrTypeEntry *type, int64_t value);
#endif
VYR_API int vyrHugeInExtensionRoot(VyrGlobal *world, const VyrTypeEntry *type, uint32_t length, const unsigned char *octets);

/* ---- Types ---- */

/* 1 for types whose values hold other values or their encodings: SET, SEQUENCE, CHOICE, lists, ANY, open types. */
VYR_API int vyr_is_constructed(const VyrTypeEntry *type);

/* 1 for the universal tag numbers of the known-multiplier strings, whose size and alphabet PER makes use of: NumericString,
 * PrintableString, IA5String, VisibleString, UniversalString, BMPString. */
VYR_API int vyr_is_kmc_string(uint32_t universalTag);

/* The size in octets of the largest value of a type, without the data that it points to. */
VYR_API uint32_t vyrEstimatedSizeOf(const VyrTypeEntry *type);

/* Counts the zero bits among the first count bits of a presence map, starting at the top bit of its first octet. */
VYR_API uint32_t vyr_count_preamble_0(const unsigned char *map, uint32_t count);

/* ---- Inside a call ---- */

/* Switches between blocks of a value that is being decoded: unlocks current, and returns the address of the block *handle. With
 * allocate, *handle is a new block of size octets; unless isRoot, it is also stored in the parent, at VyrGlobal.valueBase +
 * valueOffset. While the decoder skips list elements, all new blocks are one reusable buffer and the parent gets NULL. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API void *dswapOut(VyrGlobal *world, void *current, void **handle, uint32_t size, uint8_t allocate, uint8_t isRoot);
#endif

/* For a program's own handler of SIGSEGV. If the thread is inside a call with VYR_TRAP_ACCESS_VIOLATIONS, that call ends with
 * VYR_RC_ACCESS_VIOLATION and this function does not return. */
VYR_API void vyr_hdl_signal(int signal);

#ifdef __cplusplus
}
#endif
#endif

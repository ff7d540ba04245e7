/* Permitted alphabets whose characters are more than 255 code points apart.
 *
 * The control table holds such an alphabet as a binary search tree of characters and ranges, in an array of 32-bit words. A
 * character's position is its index in the alphabet, counted from 0 in ascending order of code points; PER encodes that index.
 */
#ifndef VYR_ALPHABETS_H
#define VYR_ALPHABETS_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

#define VYR_NO_CHARACTER 0x10FFFDu
#define VYR_NO_POSITION 0xFFFFFFFFu

VYR_API uint32_t vyrCharByIndex(const uint32_t *alphabet, uint32_t position);  /* or VYR_NO_CHARACTER */
VYR_API uint32_t vyrIndexByChar(const uint32_t *alphabet, uint32_t character); /* or VYR_NO_POSITION */
VYR_API void vyrMaxChar(uint32_t *character, const uint32_t *alphabet);

/* vyrMultiPlaneAlphabet writes the alphabet to *cursor as a list of characters, with "first..last" for a range, and advances
 * *cursor. vyrMultiPlaneAlphabetLength adds the number of words that this takes to *count. Set *position and *count to 0 before
 * the call. */
VYR_API void vyrMultiPlaneAlphabetLength(const uint32_t *alphabet, uint32_t *position, uint32_t *count);
VYR_API void vyrMultiPlaneAlphabet(const uint32_t *alphabet, uint32_t *position, uint32_t **cursor);

#ifdef __cplusplus
}
#endif
#endif

/* Permitted alphabets that reach across the 256-character rows of Unicode.
 *
 * The control table holds such an alphabet as a tree of characters and ranges, an array of 32-bit words. A character's position
 * is its number in the alphabet, from 0 on in the order of the codes; PER encodes characters so.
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

/* Writes the alphabet as characters, with "first..last" for a range: to *cursor, which moves on. The first function adds the
 * number of words that this takes to *count. *position, *count: 0 to begin with. */
VYR_API void vyrMultiPlaneAlphabetLength(const uint32_t *alphabet, uint32_t *position, uint32_t *count);
VYR_API void vyrMultiPlaneAlphabet(const uint32_t *alphabet, uint32_t *position, uint32_t **cursor);

#ifdef __cplusplus
}
#endif
#endif

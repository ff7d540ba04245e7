/* Settings of a world.
 *
 * Unless a comment says otherwise, setters return 0, or 6 when world is NULL, and getters answer all ones (-1) for a NULL
 * world. Encoding rules, nesting limits and printing can be set between vyrinit and vyrterm only; outside, their functions
 * answer as for NULL.
 */
#ifndef VYR_SETTINGS_H
#define VYR_SETTINGS_H

#include "flags.h"
#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Encoding rules: VYR_BER, ... Returns 22 for rules that don't exist (nothing is stored), 23 for rules that the control table
 * did not link (they are stored, and coding will fail). vyrinit chose BER, or the only rules that are linked. */
VYR_API int vyrSetEncodingRules(VyrGlobal *world, uint32_t rules);
VYR_API uint32_t vyrGetEncodingRules(VyrGlobal *world);

/* Flags of later calls, see flags.h. vyrSetFlags sets both, vyrGetFlags joins both. */
VYR_API int vyrSetEncodingFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetEncodingFlags(VyrGlobal *world);
VYR_API int vyrSetDecodingFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetDecodingFlags(VyrGlobal *world);
VYR_API int vyrSetFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetFlags(VyrGlobal *world);

/* Before a decode: the size of the caller's area, or, with RESTRAIN, the most memory the value may use. After it: the memory
 * that it uses. */
VYR_API int vyrSetDecodingLength(VyrGlobal *world, uint32_t length);
VYR_API uint32_t vyrGetDecodingLength(VyrGlobal *world);

/* Makes the coders behave as an older release did: 0 this release, 1 to 5 older ones. The setter returns 6 for another
 * number; the getter -2 when the flags below match no release. */
VYR_API int vyrSetRuntimeVersion(VyrGlobal *world, int version);
VYR_API int vyrGetRuntimeVersion(VyrGlobal *world);
VYR_API int vyrSetCompatibilityFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetCompatibilityFlags(VyrGlobal *world);

/* VYR_PRESET_... and VYR_API_... of flags.h. The preset setter returns its argument. */
VYR_API uint32_t vyrSetPresetDecFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetPresetDecFlags(VyrGlobal *world);
VYR_API int vyrSetInternalFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetInternalFlags(VyrGlobal *world);

/* How deep encodings may nest before decoding fails: constructed strings (10; code 108), and SET, SEQUENCE, SET OF, SEQUENCE
 * OF, CHOICE (64; code 109). 0: no limit. */
VYR_API int vyrSetConstructedNestingLimit(VyrGlobal *world, uint32_t limit);
VYR_API uint32_t vyrGetConstructedNestingLimit(VyrGlobal *world);
VYR_API int vyrSetSeqSetNestingLimit(VyrGlobal *world, uint32_t limit);
VYR_API uint32_t vyrGetSeqSetNestingLimit(VyrGlobal *world);

/* With on not 0, decoders record how deep SET, SEQUENCE, ... nested at most, for vyrGetMaxNesting. vyrResetNesting starts the
 * count of the running decode anew; decoders call it themselves. */
VYR_API int vyrSetCheckForMaxNesting(VyrGlobal *world, int on);
VYR_API int vyrGetCheckForMaxNesting(VyrGlobal *world);
VYR_API uint32_t vyrGetMaxNesting(VyrGlobal *world);
VYR_API void vyrResetNesting(VyrGlobal *world);

/* First column of printed values, and the room that printing into a buffer starts with. The first setter returns the
 * internal block, NULL without one; the getters answer 0 without one. */
VYR_API VyrWorldBlock *vyrSetPrintIndent(VyrGlobal *world, uint32_t columns);
VYR_API uint32_t vyrGetPrintIndent(VyrGlobal *world);
VYR_API int vyrSetFormatterBufferSize(VyrGlobal *world, uint32_t size);
VYR_API uint32_t vyrGetFormatterBufferSize(VyrGlobal *world);

/* Routines of the application for what it keeps in open types: a VyrUserFieldCopy and a VyrUserFieldCompare (compare_copy.h).
 * The setter returns the world; the getter writes where an address is given and returns the world. */
VYR_API VyrGlobal *vyrSetUserFieldCpyCmp(VyrGlobal *world, VyrRoutine copy, VyrRoutine compare);
VYR_API VyrGlobal *vyrGetUserFieldCpyCmp(VyrGlobal *world, VyrRoutine *copy, VyrRoutine *compare);

/* Not supported: code 25. */
VYR_API int vyrSetUserStack(VyrGlobal *world, ...);
VYR_API int vyrSetTemporaryBuffer(VyrGlobal *world, ...);

#ifdef __cplusplus
}
#endif
#endif

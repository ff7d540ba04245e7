/* Settings of a world.
 *
 * Unless a comment says otherwise, setters return 0, or VYR_RC_BAD_ARGUMENT when world is NULL, and getters return all ones
 * (-1) for a NULL world. Encoding rules, nesting limits and printing can be set only between vyrinit and vyrterm; at other
 * times their functions behave as for a NULL world.
 */
#ifndef VYR_SETTINGS_H
#define VYR_SETTINGS_H

#include "flags.h"
#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Encoding rules: VYR_BER, ... The default is BER, or the first linked rules if BER is not linked. The setter also returns:
 *   VYR_RC_UNKNOWN_RULES     the rules don't exist; nothing is stored
 *   VYR_RC_RULES_NOT_LINKED  the control table did not link the rules, or did not declare them (vyrPrivateSetMoreFlags). They
 *                            are stored all the same, and coding fails if it did not link them */
VYR_API int vyrSetEncodingRules(VyrGlobal *world, uint32_t rules);
VYR_API uint32_t vyrGetEncodingRules(VyrGlobal *world);

/* Flags of later calls, see flags.h. A setter replaces all flags. vyrSetFlags sets encoding and decoding flags; vyrGetFlags
 * returns their union. */
VYR_API int vyrSetEncodingFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetEncodingFlags(VyrGlobal *world);
VYR_API int vyrSetDecodingFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetDecodingFlags(VyrGlobal *world);
VYR_API int vyrSetFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetFlags(VyrGlobal *world);

/* Before a decode: the size of the caller's buffer, or, with RESTRAIN, the most memory that the value may use. A decode
 * overwrites it with the memory that the value does use, or with 0 when it fails, so set a limit again before every decode.
 * What a decode into the library's memory leaves is no buffer's size: until a length is set, buffers are refused with
 * VYR_RC_BUFFER_TOO_SMALL. */
VYR_API int vyrSetDecodingLength(VyrGlobal *world, uint32_t length);
VYR_API uint32_t vyrGetDecodingLength(VyrGlobal *world);

/* Makes the coders behave as an older release did: 0 this release, 1 to 5 older ones. The setter returns VYR_RC_BAD_ARGUMENT
 * for another number; the getter -2 when the flags below, VYR_COMPAT_... of flags.h, match no release. */
VYR_API int vyrSetRuntimeVersion(VyrGlobal *world, int version);
VYR_API int vyrGetRuntimeVersion(VyrGlobal *world);
VYR_API int vyrSetCompatibilityFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetCompatibilityFlags(VyrGlobal *world);

/* VYR_PRESET_... and VYR_API_... of flags.h. The preset setter returns its argument. */
VYR_API uint32_t vyrSetPresetDecFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetPresetDecFlags(VyrGlobal *world);
VYR_API int vyrSetInternalFlags(VyrGlobal *world, uint32_t flags);
VYR_API uint32_t vyrGetInternalFlags(VyrGlobal *world);

/* The deepest nesting that decoders accept: of constructed BER strings (default 10; VYR_RC_CONSTRUCTED_NESTING), and of SET,
 * SEQUENCE, SET OF, SEQUENCE OF and CHOICE (default 64; VYR_RC_SEQ_SET_NESTING). 0 removes the limit, and lets input overflow
 * the stack. */
VYR_API int vyrSetConstructedNestingLimit(VyrGlobal *world, uint32_t limit);
VYR_API uint32_t vyrGetConstructedNestingLimit(VyrGlobal *world);
VYR_API int vyrSetSeqSetNestingLimit(VyrGlobal *world, uint32_t limit);
VYR_API uint32_t vyrGetSeqSetNestingLimit(VyrGlobal *world);

/* If on is not 0, decoders record the deepest nesting of SET, SEQUENCE, ... for vyrGetMaxNesting. vyrResetNesting resets the
 * depth count of the running decode; decoders call it themselves. */
VYR_API int vyrSetCheckForMaxNesting(VyrGlobal *world, int on);
VYR_API int vyrGetCheckForMaxNesting(VyrGlobal *world);
VYR_API uint32_t vyrGetMaxNesting(VyrGlobal *world);
VYR_API void vyrResetNesting(VyrGlobal *world);

/* The print indent has no effect: each level of a printed value is indented by two blanks. vyrSetPrintIndent returns the
 * world's internal block, or NULL if the world is not initialized; the getters then return 0. The buffer size is the initial
 * one for printing into memory. */
VYR_API VyrWorldBlock *vyrSetPrintIndent(VyrGlobal *world, uint32_t columns);
VYR_API uint32_t vyrGetPrintIndent(VyrGlobal *world);
VYR_API int vyrSetFormatterBufferSize(VyrGlobal *world, uint32_t size);
VYR_API uint32_t vyrGetFormatterBufferSize(VyrGlobal *world);

/* Callbacks for the application's own members of open types: a VyrUserFieldCopy and a VyrUserFieldCompare (compare_copy.h).
 * Both functions return world; the getter skips arguments that are NULL. */
VYR_API VyrGlobal *vyrSetUserFieldCpyCmp(VyrGlobal *world, VyrRoutine copy, VyrRoutine compare);
VYR_API VyrGlobal *vyrGetUserFieldCpyCmp(VyrGlobal *world, VyrRoutine *copy, VyrRoutine *compare);

/* Not supported: VYR_RC_BAD_REPRESENTATION. */
VYR_API int vyrSetUserStack(VyrGlobal *world, ...);
VYR_API int vyrSetTemporaryBuffer(VyrGlobal *world, ...);

#ifdef __cplusplus
}
#endif
#endif

/* Memory handles: arenas from which values are allocated, and which free all of them at once.
 *
 *     VyrMemoryHandle *handle = vyrCreateMemoryHandle(&world, 65536);
 *     while (...) {
 *         value = NULL;
 *         vyrDecode(&world, &pdu, &input, &value);     allocates the value in the arena
 *         ...
 *         vyrCleanMemoryHandle(&world, handle);        frees it; the arena's blocks are reused
 *     }
 *     vyrDeleteMemoryHandle(&world, handle);
 *
 * While a handle is active, everything that the world allocates for the application comes from it: values, encodings, strings,
 * vyrMalloc and vyrGetMemory. The application's own allocation functions are not called. Set them before: those that are set
 * while a handle is active are forgotten with it. A callback that activates another handle must activate this one again.
 * This is the fastest way to decode.
 *
 * vyrFreePDU, vyrFreeBuf and vyrFree are optional for such memory; if you call them, the handle that it came from must be
 * active. While a handle is active they ignore memory from other handles and from before the handle. A duplicate of a world
 * starts with no active handle.
 */
#ifndef VYR_MEMORY_HANDLES_H
#define VYR_MEMORY_HANDLES_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct VyrMemoryHandle VyrMemoryHandle;

/* Creates a handle and activates it. Its blocks are allocated on demand; each has blockSize octets, or the size of a single
 * larger allocation. NULL: out of memory, or the world is not initialized. */
VYR_API VyrMemoryHandle *vyrCreateMemoryHandle(VyrGlobal *world, uint32_t blockSize);

/* Frees a handle and everything allocated from it; an active handle is deactivated first. vyrterm does not free handles, and
 * this function may be called after it. This function and those below return 0, or VYR_RC_BAD_ARGUMENT for a NULL argument. */
VYR_API int vyrDeleteMemoryHandle(VyrGlobal *world, VyrMemoryHandle *handle);

/* Frees everything allocated from a handle, and keeps its blocks for reuse. */
VYR_API int vyrCleanMemoryHandle(VyrGlobal *world, VyrMemoryHandle *handle);

/* The handle that the world allocates from. Setting NULL returns to the application's allocation functions. */
VYR_API int vyrSetActiveMemoryHandle(VyrGlobal *world, VyrMemoryHandle *handle);
VYR_API VyrMemoryHandle *vyrGetActiveMemoryHandle(VyrGlobal *world);

/* What a handle holds, in octets. totalSize is the sum of the three below it. */
typedef struct VyrMemoryHandleStat
{
    uint32_t blockCount;
    uint32_t totalSize;
    uint32_t internalSize; /* bookkeeping */
    uint32_t allocatedSize;
    uint32_t freeSize;
} VyrMemoryHandleStat;

/* options is a level: 0 fills blockCount and totalSize only, 1 all members; 2 also prints the handle, 3 its blocks, 4 every
 * allocation. VYR_STAT_NO_ADDRESSES may be added. VYR_RC_SERIOUS_ERROR means that the arena is corrupted by a write out of
 * bounds; the numbers then cover the blocks before the damage. */
#define VYR_STAT_NO_ADDRESSES 0x20
VYR_API int vyrGetMemoryHandleStat(VyrGlobal *world, VyrMemoryHandle *handle, VyrMemoryHandleStat *statistics,
                                   uint32_t options);

#ifdef __cplusplus
}
#endif
#endif

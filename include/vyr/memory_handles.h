/* Memory handles: memory for many values that is given back at one stroke.
 *
 *     VyrMemoryHandle *handle = vyrCreateMemoryHandle(&world, 65536);
 *     while (...) {
 *         vyrDecode(&world, &pdu, &input, &value);     the value lies in the handle's blocks
 *         ...
 *         vyrCleanMemoryHandle(&world, handle);        gone; the blocks serve the next value
 *     }
 *     vyrDeleteMemoryHandle(&world, handle);
 *
 * While a handle is active, all that the world allocates for the application comes out of its blocks: values, encodings, texts,
 * vyrMalloc and vyrGetMemory. The application's own allocation routines rest meanwhile. This is also the fastest way to decode.
 *
 * Use vyrFreePDU, vyrFreeBuf and vyrFree while the same handle is active that the memory came from, or not at all. What belongs
 * to another handle, or is older than the handle, is left as it is. A duplicate of the world begins without a handle.
 */
#ifndef VYR_MEMORY_HANDLES_H
#define VYR_MEMORY_HANDLES_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct VyrMemoryHandle VyrMemoryHandle;

/* Makes a handle and activates it. It has no blocks before they are needed; each has room for blockSize octets, or for a single
 * piece that is longer. NULL: no memory, or the world is not set up. */
VYR_API VyrMemoryHandle *vyrCreateMemoryHandle(VyrGlobal *world, uint32_t blockSize);

/* Frees a handle with all that lies in it, also after vyrterm, which leaves handles alone. An active one is deactivated first.
 * This function and those below return 0, or 6 for a NULL argument. */
VYR_API int vyrDeleteMemoryHandle(VyrGlobal *world, VyrMemoryHandle *handle);

/* Ends all that lies in a handle. Its blocks stay for what comes next. */
VYR_API int vyrCleanMemoryHandle(VyrGlobal *world, VyrMemoryHandle *handle);

/* The handle that the world allocates from. Set to NULL, it gives the application's own routines back. */
VYR_API int vyrSetActiveMemoryHandle(VyrGlobal *world, VyrMemoryHandle *handle);
VYR_API VyrMemoryHandle *vyrGetActiveMemoryHandle(VyrGlobal *world);

/* What a handle holds, in octets. totalSize is the sum of the three below it. */
typedef struct VyrMemoryHandleStat
{
    uint32_t blockCount;
    uint32_t totalSize;
    uint32_t internalSize; /* for keeping account */
    uint32_t allocatedSize;
    uint32_t freeSize;
} VyrMemoryHandleStat;

/* The level says how much is wanted: 0 the first two numbers (the others are 0), 1 all, and printed as well 2 the handle, 3 its
 * blocks, 4 every piece. VYR_STAT_NO_ADDRESSES may be added. Code 18: something has written beyond its memory; the numbers then
 * cover the blocks before that place. */
#define VYR_STAT_NO_ADDRESSES 0x20
VYR_API int vyrGetMemoryHandleStat(VyrGlobal *world, VyrMemoryHandle *handle, VyrMemoryHandleStat *statistics,
                                   uint32_t options);

#ifdef __cplusplus
}
#endif
#endif

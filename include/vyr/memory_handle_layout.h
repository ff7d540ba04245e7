/* The part of a memory handle that a memory manager may use. Programs don't need this header.
 *
 * While a handle is active, its allocation function stands in place of the application's, and a manager can simply call that.
 * A manager that wants to save the call takes the usual allocation from the handle itself, with the same result:
 *
 *     VyrMemoryHandleHead *handle = world->block->activeMemoryHandle;
 *     if (handle && handle->routine == allocate && vyrRoverHasRoom(handle, length)) return vyrCutFromRover(handle, length);
 *     return allocate(world, length);
 *
 * The blocks of a handle consist of fragments. The rover is the free fragment from whose front most requests are served.
 *
 *     block | fragment: header, data | fragment: header, data | ... | last fragment: header, what is still free |
 */
#ifndef VYR_MEMORY_HANDLE_LAYOUT_H
#define VYR_MEMORY_HANDLE_LAYOUT_H

#include "world.h"

enum VyrFragmentStatus
{
    VYR_FRAGMENT_ALLOCATED = 'a',
    VYR_FRAGMENT_FREE = 'f',
    VYR_FRAGMENT_LAST = 'l' /* free, and reaches to the end of the block */
};

/* The header of a fragment. Its data follow. */
typedef struct VyrFragment
{
    uint32_t status;       /* VyrFragmentStatus */
    uint32_t length;       /* of the data */
    uint32_t previousSize; /* of the fragment before it, with its header; 0: there is none */
    uint32_t unused;
} VyrFragment;

/* What VyrWorldBlock.activeMemoryHandle points to. */
typedef struct VyrMemoryHandleHead
{
    VyrUserMalloc routine; /* the handle's allocation function; an application may have set another one since */
    VyrFragment *rover;    /* never NULL */

    /* NULL, or set by a manager that keeps records of memory in the handle: called once, before all of it is freed. */
    void (*freedAll)(struct VyrMemoryHandleHead *handle);
} VyrMemoryHandleHead;

/* Allocates the first length octets of a free fragment, and returns the free fragment that remains. length is a multiple of 8,
 * and leaves room for that one's header. */
static inline VyrFragment *vyrSplitFragment(VyrFragment *fragment, uint64_t length)
{
    const uint64_t taken = sizeof(VyrFragment) + length;
    const uint64_t left = fragment->length - taken;
    VyrFragment *const rest = (VyrFragment *)((unsigned char *)fragment + taken);
    rest->length = (uint32_t)left;
    rest->previousSize = (uint32_t)taken;
    rest->status = VYR_FRAGMENT_LAST;
    if (fragment->status != VYR_FRAGMENT_LAST) {
        VyrFragment *const next = (VyrFragment *)((unsigned char *)(rest + 1) + left);
        next->previousSize = (uint32_t)(sizeof(VyrFragment) + left);
        rest->status = VYR_FRAGMENT_FREE;
    }
    fragment->status = VYR_FRAGMENT_ALLOCATED;
    fragment->length = (uint32_t)length;
    return rest;
}

/* length is at most 2^63. */
static inline int vyrRoverHasRoom(const VyrMemoryHandleHead *handle, uint64_t length)
{
    return sizeof(VyrFragment) + length <= handle->rover->length;
}

/* Allocates length octets, a multiple of 8 for which the rover has room. */
static inline void *vyrCutFromRover(VyrMemoryHandleHead *handle, uint64_t length)
{
    VyrFragment *const fragment = handle->rover;
    handle->rover = vyrSplitFragment(fragment, length);
    return fragment + 1;
}

#endif

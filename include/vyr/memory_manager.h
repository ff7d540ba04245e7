/* The memory manager: a plug-in library that allocates values and encodings, and reads and writes files. Only authors of a
 * memory manager need this header.
 *
 * vyr calls it only through the function table below. The default manager is vyrdmem; a program can load its own with
 * vyrLoadMemoryManager(world, 5, "file"). Such a library exports the table as memMgrTbl. None of its 63 function pointers may
 * be NULL.
 *
 * Terms:
 *   handle        identifies an allocated block; lockHandle maps it to an address. A manager whose handles are addresses
 *                 sets VyrGlobal.mmPlainHandles in init, and the library then skips the mapping functions.
 *   call block    temporary memory from allocHandle, freed when the outermost library call ends. One allocated outside a
 *                 call is freed at the end of the next call, or by term.
 *   value block   memory from allocDecoded, freed with its value. In vyrdmem it is exactly what the application's
 *                 allocation function returned, so the application may free it directly.
 *   marked object a token for a file or memory region, stored in place of a data pointer; see markObj.
 *
 * Errors. While VyrGlobal.errorRoutine is not NULL, a function reports a failure by calling it with an index (row) of
 * vyrErrMsgs. It does not return, so make the manager's state consistent first. Rows: 1 the caller's buffer is full or the
 * RESTRAIN limit reached (detail: the size), 2 not supported, 6 out of memory, 45 a string extends past the input, 49 and 305
 * unknown object, 69 and 139 input file, 50 anything else, 251 and 252 compression, 290 to 304 files and sockets. While
 * errorRoutine is NULL, functions return a code or NULL. errorRoutine throws a C++ exception, so a manager in C must be
 * compiled with unwind tables (-fexceptions; gcc's default on most machines).
 *
 * Callbacks. A call that a callback of the program makes has a state of its own: init is called in the middle of the running
 * call, with VyrGlobal.mmPrivate cleared, and term when the inner call is over. In between, VyrWorldBlock.outerManager (in C:
 * call.outerManager) is the address of the running call's mmPrivate. Blocks and marked objects of one are valid in the other.
 *
 * The library copies worlds with memcpy, so nothing in VyrGlobal.mmPrivate may point into the world. Calls on such a copy are
 * interleaved with those on the original.
 *
 * Flags. The files of openDecoderInputFile and openEncoderOutputFile are used only while VyrGlobal.decFlags has SMART_POINTER.
 * Coders set that flag for the outermost call only, so nested calls read and write memory. Marked objects are recognised
 * without it.
 */
#ifndef VYR_MEMORY_MANAGER_H
#define VYR_MEMORY_MANAGER_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The result of testObj and the argument of markObj. */
enum VyrObjectKind
{
    VYR_OBJECT_NONE = 0, /* plain memory */
    VYR_FILE = 1,
    VYR_SOCKET = 2,
    VYR_OBJECT_CHAIN = 3,
    VYR_MEMORY = 5
};

/* The type of VyrWorldBlock.compressHooks.estimator: returns the largest possible compressed size of plainLength octets.
 * Without one the output buffer is slightly larger than the uncompressed data. */
typedef uint32_t (*VyrCompressEstimator)(VyrGlobal *world, uint32_t plainLength);

struct VyrMemMgrTable
{
    /* Initializes the manager for a world; returns 0 or a code. Sets allocHook, reallocHook and freeHook to plain malloc,
     * realloc and free, and mmPrivate[0] and [1] to functions (world, size) and (world, block) that allocate and free through
     * the application's functions. */
    int (*init)(VyrGlobal *world);

    /* Decoder input.
     *
     * openDecoderInput returns the first block of an encoding, with its size in *length. From then on *handle identifies the
     * input. It may be closed even when opening failed. An input that is closed in the middle of a call can be reopened with
     * the resulting *handle, and continues at that position.
     *
     * Under COMPRESS (in decFlags while VyrGlobal.decoding is 1, else in encFlags; never for copying and comparing) the block
     * holds the whole output of the world's compression hook. A compressed encoding begins with two base-128 numbers, the
     * uncompressed and the compressed length: most significant octet first, 0x80 set in all octets but the last. Decompression
     * is limited to the stated length, and under RESTRAIN to decLength. Such an input can be reopened from its start with the
     * original handle.
     *
     * closeDecoderInput returns the number of unread octets after position, or -1 when that is unknown, as for files. *handle
     * is then the first unread octet (for a compressed encoding the first after it), or still the file.
     *
     * nextInputBlock returns the next block and its size; NULL and 0 at the end of the input, which the caller reports. */
    unsigned char *(*openDecoderInput)(VyrGlobal *world, void **handle, uint32_t *length);
    int32_t (*closeDecoderInput)(VyrGlobal *world, void **handle, uint32_t position);
    unsigned char *(*nextInputBlock)(VyrGlobal *world, void **handle, uint32_t *size);

    /* Begins a decoded value. If area is not NULL, the value's blocks are allocated from its size octets, and until memoryUsed
     * freeing them does nothing. *limit, read at once, bounds the memory of the whole value; NULL: no bound. Each block's size
     * is rounded up to a multiple of 8. */
    void (*beginDecodeMemory)(VyrGlobal *world, void *area, uint32_t size, const uint32_t *limit);

    /* Copy input into a string that may become a marked object. takeSegment and addSegment append *count octets from *position
     * to *object (NULL: a new one) and advance *position. They return the current input block with its size in *count, add the
     * sizes of the blocks they consumed to VyrGlobal.octetCount, and read no block past the last octet. A *handle that is not
     * an open input is the address of octets that the decoder has saved. *state stays NULL. completeSegment ends the string and
     * returns 0; *object is then the pointer to store in the value: a value block, or NULL for an empty string. */
    unsigned char *(*takeSegment)(VyrGlobal *world, void **handle, void **object, uint32_t *position, uint32_t *count);
    unsigned char *(*addSegment)(VyrGlobal *world, void **handle, void **object, uint32_t *position, uint32_t *count,
                                 void **state);
    int (*completeSegment)(VyrGlobal *world, void **object);

    /* Returns the octets that the value uses, and passes its ownership to the caller: freePartial no longer frees it. */
    uint32_t (*memoryUsed)(VyrGlobal *world, void **value);

    /* Allocates an uninitialized value block; never NULL. root is 1 for the block of the top-level value. */
    void *(*allocDecoded)(VyrGlobal *world, size_t size, int root);

    void (*beginCall)(VyrGlobal *world);

    /* A stack for traversing a linked list backwards. popListNode returns the address of the node pushed last, and its handle
     * in *handle. A pushed NULL is returned as NULL. */
    void (*pushListNode)(VyrGlobal *world, void *node);
    void *(*popListNode)(VyrGlobal *world, void **handle, uint32_t size);

    /* beginCall and endCall nest. The outermost endCall frees all call blocks and closes what input is still open. */
    void (*endCall)(VyrGlobal *world);

    /* allocHandle allocates a zeroed call block; never NULL. lockHandle returns the address for a handle, and an address
     * unchanged. releaseHandle with freeIt 1 frees a call block or a value block; with 0 it ends the access that lockHandle
     * began. */
    void *(*allocHandle)(VyrGlobal *world, size_t size);
    void *(*lockHandle)(VyrGlobal *world, void *handle);
    void (*releaseHandle)(VyrGlobal *world, void *handle, int freeIt);

    /* Frees a contained encoding, a block from vyrGetMemory or a marked object. */
    void (*freeDeferred)(VyrGlobal *world, void *part);

    /* Frees a complete value; returns 0 or a code. Finds its blocks with VyrGlobal.walkRoutine. It must preserve walkCallback
     * and walkTable, because walkRoutine may itself be the caller. */
    int (*freePDU)(VyrGlobal *world, int pdu, void *value, const VyrControlTable *table);

    /* Frees every value block allocated since beginDecodeMemory and not yet freed, whether or not the value points to it. May
     * be called after endCall. Frees nothing after memoryUsed, or when called again without a new beginDecodeMemory. */
    void (*freePartial)(VyrGlobal *world, int pdu, void *value, const VyrControlTable *table);

    /* Reading a value: beginValueWalk returns the address of its size octets, readHandlePart that of a part that the value
     * points to. These addresses stay valid until endValueWalk. */
    void *(*beginValueWalk)(VyrGlobal *world, const void *value, uint32_t size);
    void *(*readHandlePart)(VyrGlobal *world, const void *base, const void *part, uint32_t size);
    void (*endValueWalk)(VyrGlobal *world, const void *value);

    /* Encoder output. beginOutput returns the first block and its *size. A *handle other than NULL is the caller's buffer of
     * *size octets, or a marked object; otherwise the manager allocates blocks, of VyrGlobal.blockSize octets if that is set.
     * When the caller's buffer is full, the next block has size 0, and flushing that is an error: row 1 of vyrErrMsgs. forward
     * 0: each block is filled from its end. flushOutputBlock accepts used octets of the current block and returns the next. */
    unsigned char *(*beginOutput)(VyrGlobal *world, void **handle, uint32_t *size, int forward);
    unsigned char *(*flushOutputBlock)(VyrGlobal *world, void **handle, uint32_t used, uint32_t *size);

    /* Appends count octets, from offset VyrGlobal.byteOffset of a marked object or plain memory, and returns a new block. *used
     * is the octets used in the current block on entry, and the size of the new block on return. */
    unsigned char *(*copyObjectContents)(VyrGlobal *world, void *object, void **handle, uint32_t *used, uint32_t count);

    /* Ends the output and returns its total length. *handle is then the contiguous encoding, valid until freeBuf. In a caller's
     * buffer it is at the start when keep is 1, at the end when 0. For output to a file *handle is unchanged. Under COMPRESS in
     * encFlags the encoding is compressed, unless openDecoderInput has compressed it already. If the output is empty, was
     * discarded or was only counted, everything is freed and *handle is NULL. */
    uint32_t (*finishOutput)(VyrGlobal *world, void **handle, uint32_t used, int keep);
    void (*discardOutput)(VyrGlobal *world); /* frees output and sort buffers, undoes file output; may be repeated */

    /* Sorting for DER and CER. sortBegin starts the first item after the output so far; sortNext ends an item; sortFinish ends
     * the last one and returns the collection; sortOrder sorts it; sortResume appends it to the output and returns the block to
     * continue in. Sorts can nest. Empty items are dropped. Items are sorted as octet strings, the shorter padded with 0. With
     * a mask they are the components of a SET and are sorted by tag, ignoring the mask's bits in the first octet. */
    unsigned char *(*sortBegin)(VyrGlobal *world, void **handle, uint32_t used, uint32_t *size);
    unsigned char *(*sortNext)(VyrGlobal *world, void **handle, uint32_t used, uint32_t *size);
    void *(*sortFinish)(VyrGlobal *world, void *handle, uint32_t used);
    void (*sortOrder)(VyrGlobal *world, void *collection, int mask);
    unsigned char *(*sortResume)(VyrGlobal *world, void **handle, void *collection, uint32_t *size);

    void (*freeBuf)(VyrGlobal *world, void *encoding); /* NULL allowed */

    /* One octet of a marked object or at a plain address, counted from its start. */
    uint8_t (*readObjectOctet)(VyrGlobal *world, void *object, uint32_t index);

    /* Marked objects. markObj returns a token that a value or a VyrBuf holds in place of its data pointer: for a file (what is
     * its name, which the manager copies) or for octets in memory (what is their address; their number is the value's length).
     * NULL for other kinds. The token is valid in duplicates of the world too. It ends with unmarkObj or with term. During a
     * decode or copy the object becomes part of the new value and ends with that instead; a value block that is marked is its
     * own token. getObj returns the name or the address. testObj returns the kind of any pointer without dereferencing
     * it. */
    void *(*markObj)(VyrGlobal *world, int kind, void *what);
    int (*unmarkObj)(VyrGlobal *world, void *object);
    void *(*getObj)(VyrGlobal *world, void *object);
    int (*testObj)(VyrGlobal *world, const void *object);
    int (*freeObjectStack)(VyrGlobal *world); /* unmarks what the world has marked, but for parts of values */

    void (*term)(VyrGlobal *world); /* releases the manager's state of a world; values and encodings stay valid */

    /* Settings: see the functions of the same names in memory.h. */
    int (*setTimeout)(VyrGlobal *world, int timeout);
    int (*getBuffer)(VyrGlobal *world, VyrBuf *buffer);
    int (*setBuffer)(VyrGlobal *world, VyrBuf *buffer);
    int (*openDecoderInputFile)(VyrGlobal *world, const char *name);
    int (*closeDecoderInputFile)(VyrGlobal *world);
    int (*openEncoderOutputFile)(VyrGlobal *world, const char *name);
    int (*closeEncoderOutputFile)(VyrGlobal *world);
    int (*setMinFileSize)(VyrGlobal *world, int32_t size);
    int32_t (*getMinFileSize)(VyrGlobal *world);
    int (*setUserRoutines)(VyrGlobal *world, VyrUserMalloc allocate, VyrUserFree release, VyrUserRealloc resize);
    int (*getUserRoutines)(VyrGlobal *world, VyrUserMalloc *allocate, VyrUserFree *release, VyrUserRealloc *resize);

    VyrRoutine reserved[11]; /* never called, but not NULL */
    uintptr_t chainKind;     /* 0: an encoding is one block; 4: a chain of blocks */
};

#ifdef __cplusplus
}
#endif
#endif

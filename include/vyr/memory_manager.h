/* The memory manager: the library that owns the memory of values and encodings, and their files.
 *
 * vyr reaches it only through the table below. It ships one, vyrdmem; a program may bring its own and have it loaded with
 * vyrLoadMemoryManager(world, 5, "file"). Such a library exports the table under the name memMgrTbl. None of its first 63
 * slots may be NULL.
 *
 * Words used below:
 *   handle        what a slot hands out for a block. lockHandle gives its address. A manager whose handles are plain
 *                 addresses sets VyrGlobal.mmPlainHandles in init; the library then skips the slots that would only
 *                 give back what they got.
 *   call block    from allocHandle: working memory, gone when the outermost call ends. One made outside a call goes at the
 *                 end of the next, or at term.
 *   value block   from allocDecoded: lives with its value. In vyrdmem it is exactly what the application's own routine
 *                 returned, so the application may free it like its own.
 *   marked object a file or a piece of memory that stands in a value, or for an encoding, in place of octets; see markObj.
 *
 * Errors. While VyrGlobal.errorRoutine is set, a slot reports a failure by calling it with a row of vyrErrMsgs, its own
 * state put in order first: the routine does not return. Rows: 1 the caller's area or buffer or the RESTRAIN limit is
 * full (detail: the size), 2 not served, 6 out of memory, 45 a string goes beyond the input, 49 and 305 unknown object, 69
 * and 139 input file, 50 anything else, 251 and 252 compression, 290 to 304 files and sockets. While it is NULL, slots
 * return a code or NULL. The routine leaves by a C++ exception, so a manager in C must be compiled with unwind tables
 * (-fexceptions; gcc's default on most machines).
 *
 * The library copies worlds octet by octet, so nothing in VyrGlobal.mmPrivate may point back into the world. A copy begins
 * and ends calls of its own, in between those of the world.
 *
 * Flags. While VyrGlobal.decFlags holds SMART_POINTER, the input or output that a slot opens may be the file that the
 * application has opened for it; coders set the flag for the outermost call only, so what they open besides is memory. Marked
 * objects are recognised without it.
 */
#ifndef VYR_MEMORY_MANAGER_H
#define VYR_MEMORY_MANAGER_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What testObj answers, and what markObj is asked to mark. */
enum VyrObjectKind
{
    VYR_OBJECT_NONE = 0, /* plain memory */
    VYR_FILE = 1,
    VYR_SOCKET = 2,
    VYR_OBJECT_CHAIN = 3,
    VYR_MEMORY = 5
};

/* What VyrWorldBlock.compressHooks.estimator is: the most octets that the hook makes of plainLength octets. Without one the
 * hook gets a little more room than the plain data takes. */
typedef uint32_t (*VyrCompressEstimator)(VyrGlobal *world, uint32_t plainLength);

struct VyrMemMgrTable
{
    /* Makes the manager ready for a world: 0, or a code. Sets allocHook, reallocHook and freeHook to plain malloc, realloc
     * and free, and mmPrivate[0] and [1] to allocate (world, size) and free (world, block) by the user's routines. */
    int (*init)(VyrGlobal *world);

    /* Decoder input.
     *
     * open gives the first block of an encoding, with its size in *length. *handle names the input from then on. It may be
     * closed even when opening it failed. An input that is closed in the middle of a call can be opened again with what
     * *handle is afterwards, and goes on there.
     *
     * Under COMPRESS (in decFlags while VyrGlobal.decoding is 1, else in encFlags; never for copies and comparisons) the
     * block holds what the world's hook made of the input, all of it. A compressed encoding begins with two numbers, the
     * plain and the compressed length, seven bits an octet, most significant first, all octets but a number's last with
     * 0x80 set. What an encoding expands to is bounded by its plain length, and under RESTRAIN by decLength. Such an input
     * can be opened again from its start, with the handle that it was opened with first.
     *
     * close gives the octets behind position in the current block and the following ones, -1 when that is not known, as for
     * files; *handle is then the first unread octet (of a compressed encoding: the first behind it), or still the file.
     *
     * next gives the next block and its size; NULL and 0 when there is none, which is for the caller to report. */
    unsigned char *(*openDecoderInput)(VyrGlobal *world, void **handle, uint32_t *length);
    int32_t (*closeDecoderInput)(VyrGlobal *world, void **handle, uint32_t position);
    unsigned char *(*nextInputBlock)(VyrGlobal *world, void **handle, uint32_t *size);

    /* Begins a value. Its blocks are carved out of area when one is given (size octets); freeing inside it does nothing, until
     * memoryUsed. limit, read at once, bounds the memory of the whole value; NULL: no bound. Each block counts
     * as a multiple of 8 octets. */
    void (*beginDecodeMemory)(VyrGlobal *world, void *area, uint32_t size, const uint32_t *limit);

    /* Input octets into a string that may become a marked object. take and add move *count octets from *position on into
     * *object (0: a new one) and leave *position behind them; they give the current input block with its size in *count, add
     * the sizes of the blocks that they left behind to VyrGlobal.octetCount, and fetch no block past the last octet. A
     * *handle that is no open input is the address of octets that the decoder has noted. *state stays 0. complete ends a
     * string: 0, and *object is the pointer for the value: a value block, or NULL when there was no octet. */
    unsigned char *(*takeSegment)(VyrGlobal *world, void **handle, void **object, uint32_t *position, uint32_t *count);
    unsigned char *(*addSegment)(VyrGlobal *world, void **handle, void **object, uint32_t *position, uint32_t *count,
                                 void **state);
    int (*completeSegment)(VyrGlobal *world, void **object);

    /* Octets that the value uses. It is the caller's from now on: freePartial no longer knows it. */
    uint32_t (*memoryUsed)(VyrGlobal *world, void **value);

    /* A value block, its octets not set, never NULL. root 1: the block is the value itself. */
    void *(*allocDecoded)(VyrGlobal *world, size_t size, int root);

    void (*beginCall)(VyrGlobal *world);

    /* A stack for walking a linked list backwards: the last node pushed comes first, its address as the result and itself in
     * *handle. A pushed NULL comes back as NULL. */
    void (*pushListNode)(VyrGlobal *world, void *node);
    void *(*popListNode)(VyrGlobal *world, void **handle, uint32_t size);

    /* beginCall and endCall nest. The outermost endCall frees all call blocks and closes what input is still open. */
    void (*endCall)(VyrGlobal *world);

    /* A call block, zeroed, never NULL; the address of a handle's block, or what it got when that is an address already; its
     * release (freeIt 1: frees any block, also one of a value; 0: ends an access). */
    void *(*allocHandle)(VyrGlobal *world, size_t size);
    void *(*lockHandle)(VyrGlobal *world, void *handle);
    void (*releaseHandle)(VyrGlobal *world, void *handle, int freeIt);

    /* Frees a contained encoding, an octet from vyrGetMemory or a marked object. */
    void (*freeDeferred)(VyrGlobal *world, void *part);

    /* Frees a complete value: 0, or a code. Finds its blocks with VyrGlobal.walkRoutine, and leaves walkCallback and
     * walkTable as they were, for a running walk may have called it. */
    int (*freePDU)(VyrGlobal *world, int pdu, void *value, const VyrControlTable *table);

    /* Frees every value block made since beginDecodeMemory and not freed yet, whether the value reaches it or not. May
     * follow endCall. Frees nothing after memoryUsed, or without a new beginDecodeMemory. */
    void (*freePartial)(VyrGlobal *world, int pdu, void *value, const VyrControlTable *table);

    /* Reading a value: begin gives the address to read its size octets at, readHandlePart that of a part that the value points
     * to. All that they gave stays readable until endValueWalk. */
    void *(*beginValueWalk)(VyrGlobal *world, const void *value, uint32_t size);
    void *(*readHandlePart)(VyrGlobal *world, const void *base, const void *part, uint32_t size);
    void (*endValueWalk)(VyrGlobal *world, const void *value);

    /* Encoder output. begin gives the first block and its *size. A *handle other than NULL is the caller's buffer of *size
     * octets or a marked object, else blocks are the manager's own, of blockSize octets when that is set. A caller's buffer
     * that is full gives a block of size 0, and row 1 when that is flushed. forward 0: each block is filled from its end.
     * flush takes a block (used octets of it) and gives the next. */
    unsigned char *(*beginOutput)(VyrGlobal *world, void **handle, uint32_t *size, int forward);
    unsigned char *(*flushOutputBlock)(VyrGlobal *world, void **handle, uint32_t used, uint32_t *size);

    /* Appends count octets of a marked object, or at a plain address, from VyrGlobal.byteOffset on, and gives a fresh block;
     * *used, the octets used so far, becomes its size. */
    unsigned char *(*copyObjectContents)(VyrGlobal *world, void *object, void **handle, uint32_t *used, uint32_t count);

    /* Ends the output: its whole length, and *handle the first octet of the encoding in one block, which lives until
     * freeBuf. In a caller's buffer it stands at the front when keep is 1, at the back when 0. When it went into a file,
     * *handle stays as it was. Under COMPRESS in encFlags the encoding is compressed, unless it is that of an input which
     * open has compressed. With an empty output, after discardOutput, or when octets were only counted, everything is freed
     * and *handle is NULL. */
    uint32_t (*finishOutput)(VyrGlobal *world, void **handle, uint32_t used, int keep);
    void (*discardOutput)(VyrGlobal *world); /* frees output and sorting storage, takes back what a file got; may be repeated */

    /* Parts of the output in canonical order (DER and CER). begin after what is written so far; next ends a part; finish ends
     * the last and gives the collection; order sorts it; resume writes it back and gives the block to go on in. Sorting
     * nests. Empty parts are dropped. Parts ascend as octet strings, the shorter padded with 0. With a mask they are the
     * components of a SET: its bits are ignored in the first octet, and tags ascend by their numbers. */
    unsigned char *(*sortBegin)(VyrGlobal *world, void **handle, uint32_t used, uint32_t *size);
    unsigned char *(*sortNext)(VyrGlobal *world, void **handle, uint32_t used, uint32_t *size);
    void *(*sortFinish)(VyrGlobal *world, void *handle, uint32_t used);
    void (*sortOrder)(VyrGlobal *world, void *collection, int mask);
    unsigned char *(*sortResume)(VyrGlobal *world, void **handle, void *collection, uint32_t *size);

    void (*freeBuf)(VyrGlobal *world, void *encoding); /* NULL allowed */

    /* One octet of a marked object or at a plain address, counted from its start. */
    uint8_t (*readObjectOctet)(VyrGlobal *world, void *object, uint32_t index);

    /* Marked objects. mark gives a token that a value or a VyrBuf holds in place of the address of its data: for a file (what
     * is its name, which the manager copies) or for octets in memory (what is their address; their number is the value's
     * length). NULL for other kinds. While a value is being built, the object becomes part of it, and takes over what when
     * that is a value block. Duplicates of the world know the token too. unmark ends it, and so does freeing the value that
     * holds it, or term. get gives the name or the octets. test tells the kind of any pointer without reading through it. */
    void *(*markObj)(VyrGlobal *world, int kind, void *what);
    int (*unmarkObj)(VyrGlobal *world, void *object);
    void *(*getObj)(VyrGlobal *world, void *object);
    int (*testObj)(VyrGlobal *world, const void *object);
    int (*freeObjectStack)(VyrGlobal *world); /* unmarks all that the world has marked */

    void (*term)(VyrGlobal *world); /* ends the manager's use of a world; values and encodings stay */

    /* Settings; the functions of the same names in memory.h tell more. */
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

/* The world (VyrGlobal): the library's context object, which holds all settings and state.
 *
 * The program provides the memory: a variable of type VyrGlobal, or vyrGetVyrGlobalSize() octets. vyrinit initializes it,
 * nearly every function takes it as its first argument, and vyrterm releases its resources. A world runs one call at a time;
 * threads that each have their own world are independent, but for changes of object sets (object_sets.h). vyrDupWorld makes a
 * second world with the same settings.
 *
 * Programs access a world through functions. Its members are public only because generated code and memory managers use them.
 * In a 32-bit program it takes 1776 octets.
 *
 * Callbacks (constraint functions, user encoding functions, routines for printing, copying, comparing and allocating) get the
 * world of the running call. On it they may encode, decode, copy, compare, check, print, convert, allocate and free; the
 * running call then goes on undisturbed. Such calls go by the rules and flags of the running one: an encoding may come out
 * without its XML declaration, or be only counted. They read and write memory, even while a decoder input file or an encoder
 * output file is open. So encode on a duplicate: one made in a callback starts with the settings that the program has made, and
 * may do anything. Not allowed on the world itself are ending it, giving it another memory manager, and activating or deleting
 * memory handles.
 *
 * A C++ exception that a callback throws passes through the library: the running call is cleaned up as after a failure, and the
 * world stays usable. Only routines that free memory must not throw. Neither longjmp nor pthread_exit may leave a callback.
 *
 * While any thread is in a call with VYR_TRAP_ACCESS_VIOLATIONS, the actions of SIGSEGV and SIGBUS are the library's: a program
 * that changes them meanwhile may lose the trap or its own handler.
 */
#ifndef VYR_WORLD_H
#define VYR_WORLD_H

#include <stdio.h>

#include "control_table.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Called with an index (row) of vyrErrMsgs and its detail: the address of 8 octets, or a string. Inside a call it normally does
 * not return. */
typedef int (*VyrErrorRoutine)(VyrGlobal *world, int row, const void *detail);

/* The application's allocation routines. */
typedef void *(*VyrUserMalloc)(VyrGlobal *world, size_t size);
typedef void (*VyrUserFree)(VyrGlobal *world, void *block);
typedef void *(*VyrUserRealloc)(VyrGlobal *world, void *block, size_t size);

/* Print routines. Both get a format and up to ten arguments as printf would, each as wide as a pointer. */
typedef int (*VyrUserPrint)(VyrGlobal *world, const char *format, ...);
typedef int (*VyrStreamPrint)(FILE *stream, const char *format, ...);

/* The path to the value being processed: a linked list of frames, innermost first. Error messages are built from it. */
enum VyrFrameKind
{
    VYR_FRAME_FIELD = 0,
    VYR_FRAME_ELEMENT = 1,
    VYR_FRAME_TOP = 2, /* its number is the PDU number */
    VYR_FRAME_PDU = 3  /* a value of another PDU inside this one */
};

typedef struct VyrFrame
{
    struct VyrFrame *parent;
    const VyrFieldEntry *field; /* NULL: not a component with a name */
    const VyrTypeEntry *type;   /* NULL: left out of messages */
    int32_t number;             /* of the component or element; negative: the position is after its data */
    int32_t kind;               /* VyrFrameKind */
} VyrFrame;

struct VyrGlobal
{
    /* Memory and printing. */
    void *(*allocHook)(size_t size); /* the three are plain malloc, realloc and free, set by the memory manager */
    void *(*reallocHook)(void *block, size_t size);
    void (*freeHook)(void *block);
    uint32_t traceLimit; /* most characters of contents shown in traces and printed values, 0: all */
    uint32_t blockSize;  /* size of output blocks, 0: the memory manager's own choice */
    uint32_t dupCopied;  /* not used, but duplicates get it; so dupCopied2 */
    FILE *printStream;   /* NULL: nothing is printed */
    VyrStreamPrint printFunc;
    uintptr_t userVar; /* the application's own */

    /* Cursor of the BER coder. */
    unsigned char *berBlock;
    void *berHandle;
    uint32_t berPosition;
    uint32_t berSize;
    int32_t berRemaining;
    uint32_t berBufferMode;
    unsigned char *berHeader;
    uint32_t berHeaderCount;
    void *coderWords[41];

    /* Settings. */
    const VyrControlTable *controlTable; /* NULL: the world is not initialized */
    uint32_t dupCopied2;
    uint32_t encRules; /* VyrEncodingRules */
    uint32_t encFlags;
    uint32_t decFlags;
    /* Before a decode: size of the caller's buffer; after it: memory the value uses. A program that sets it to just the number
     * that a decode has left here must use vyrSetDecodingLength. */
    uint32_t decLength;

    char errMsg[512];

    uint32_t byteOffset;
    uint32_t apiFlags;        /* VYR_API_..., which vyrSetInternalFlags sets */
    uintptr_t reportedLength; /* what the last decode left in decLength, unless it used the caller's buffer */
    void *spareWords[5];

    void *mmPrivate[48]; /* the memory manager's; [0] and [1] are its allocate (world, size) and free (world, block) */

    /* The running call. */
    VyrErrorRoutine errorRoutine; /* NULL outside calls */
    void *jmpBuf;                 /* not used: failures travel as exceptions */
    VyrFrame *frames;
    char *msgBuf;
    uint32_t nestedDecFlags;
    void *encodedOpenTypes;
    void *objectSets;
    uint32_t callerIsDecoder; /* VyrCaller */

    /* Cursor of the PER coder, and the location of the current value. */
    unsigned char *ioBuffer;
    void *perBase;
    uint32_t ioIndex;
    uint32_t perBitOffset;
    uint32_t ioSize;
    uint32_t ioPassed;
    void *perFrames;
    void *valueBase;
    void *valueHandle;
    uint32_t valueOffset;

    /* Buffers reused between calls, and the state of copying an open type into a marked object. */
    void *berScratch[3];
    uint32_t captureStart;
    void *captureObject;
    void *captureState;

    /* The trace record under construction. */
    void *traceBuffer;
    void *traceRecord;
    uint32_t traceCapacity;
    const char *traceFieldName;
    uint32_t traceFieldNumber;
    uint32_t traceFieldHide;
    const VyrTypeEntry *traceType;
    int32_t traceValue;
    uint16_t traceTag;
    uint8_t traceConstructed;
    uint8_t traceEncoded;
    uint32_t traceLevel;
    char *traceText;
    uint32_t traceSubKind;
    int32_t traceFragment;
    void *traceTags;
    uint32_t traceTagsLeft;
    void *traceArea[28];

    /* State of the traversal of a value. */
    const VyrControlTable *walkTable;
    int32_t pduNumber;
    uint32_t octetCount;
    uint32_t internalFlags; /* VyrInternalFlags: of the library, not those of vyrSetInternalFlags */
    void *fpeJmpBuf;
    uint32_t nestingCount;
    uint32_t firstError;
    uint32_t bytesRead;

    /* The constraint checker's pending violation. */
    VYR_ALIGN8 int64_t cstrNumber;
    VYR_ALIGN8 double cstrReal;
    uint32_t cstrMsgIndex;
    const void *cstrDetail;
    char *cstrValueText;
    uint32_t cstrContext;
    uint8_t cstrContextKind;
    uint8_t cstrNoRaise;
    uint8_t cstrInTypeRef;
    uint8_t cstrNegated;

    /* Scopes of component relations. */
    uint32_t scopeCounter;
    void *currentScope;
    void *lastClosedScope;
    uint32_t elementScope;

    /* Printing of values. */
    uint32_t printIndent;
    uint32_t decoding; /* 1 while a decoder runs */
    uint32_t perFirstError;
    uint32_t printDepth;
    void *printBufScratch; /* not NULL: takes printed text instead of the print stream */
    char *printBufCursor;
    uint32_t printBufRoom;

    void *decValueBase;

    /* NULL, or an object of ten words and two octets, all of them there; 0 where nothing is wanted:
     *   word 0     VyrErrorRoutine: called first for every error, and with a return code for each failed nested decode
     *   word 1     not called
     *   word 2     int (*)(VyrGlobal *, int *pdu, VyrBuf *encoding, void **value): decodes the contents of open types and of
     *              CONTAINING, by one call of vyrDecode, and returns its code; 0: the library does
     *   word 3     void (*)(VyrGlobal *, int isOver): called before and after a nested decode that is traced
     *   octet 0    not 0: the library does nested decodes itself, whatever word 2 is
     *   octet 1    not 0: and traces them
     * Errors inside contained values that BER, DER, CER or PER encode, and those of the PER decoders, don't reach it. */
    void *errorHookObject;

    /* State of dpduWalk. */
    void (*walkCallback)(VyrGlobal *world, void *block);
    void *walkSpare;
    void *runTimeTables;

    FILE *traceFile;      /* vyrOpenTraceFile */
    void *elementDigests; /* of the running comparison */
    void *moreSpareWords[68];

    uint32_t compatFlags;
    uint16_t presetDecFlags;
    uint16_t unusedFlags;
    FILE *savedPrintStream; /* the print stream to restore when the trace file is closed */
    VyrStreamPrint defaultPrintFunc;
    VyrUserPrint userPrint;
    void *critSect;

    /* Loaded libraries and process-wide tables. Temporary worlds copy these from their source. */
    void *traceWindow;
    FILE *tempTraceFile;
    char *tempTraceName;
    const VyrMemMgrTable *memMgr;
    void *mmModule;
    void *ctModule;
    void *pointerTable;
    uintptr_t mmPlainHandles; /* not 0: the manager's handles are plain addresses and need no mapping */
    /* dpduWalk, with which the memory manager finds the blocks of a value. */
    int (*walkRoutine)(VyrGlobal *world, int pdu, void *value, const VyrControlTable *table,
                       void (*visit)(VyrGlobal *world, void *block));
    const void *programSettings; /* not NULL while a running call changes the rules or flags */

    const uint16_t *objectSetFlags;
    void *(*libAlloc)(size_t size); /* for the library's own blocks */
    void (*libFree)(void *block);
    VyrRoutine userFieldCopy;
    VyrRoutine userFieldCompare;
    VyrWorldBlock *block;

    uint32_t unused[3]; /* never touched */
};

/* VyrGlobal.callerIsDecoder: what runs. A coder that checks constraints or compares a DEFAULT remains the caller. */
enum VyrCaller
{
    VYR_CALLER_ENCODER = 0,
    VYR_CALLER_DECODER = 1,
    VYR_CALLER_CHECKER = 2, /* vyrCheckConstraints */
    VYR_CALLER_COMPARATOR = 3,
    VYR_CALLER_COPIER = 4
};

/* VyrGlobal.internalFlags */
enum VyrInternalFlags
{
    VYR_IF_TRACE_EXTRA = 0x1,
    VYR_IF_FAULT_SEEN = 0x2, /* a memory fault was trapped in this call */
    VYR_IF_TRAP_ARMED = 0x4,
    VYR_IF_TRACING = 0x8,
    VYR_IF_PRINT_ERRORS = 0x10,
    VYR_IF_TRACE_AT_ONCE = 0x20, /* trace records are printed as they come; the BER encoder writes forward */
    VYR_IF_TRACE_RAW = 0x40,
    VYR_IF_ALIGNED_PER = 0x80,
    VYR_IF_RECORD_HEADER = 0x100,
    VYR_IF_RELAXED = 0x400,
    VYR_IF_CAPTURE = 0x800, /* an open type's octets go into a marked object */
    VYR_IF_DER_COUNT = 0x1000,
    VYR_IF_NO_POSITION = 0x2000, /* the constraint checker runs */
    VYR_IF_OBJSET_READY = 0x4000,
    VYR_IF_SECOND_CAPTURE = 0x8000,
    VYR_IF_PER_FRAGMENTS = 0x10000,
    VYR_IF_DUPLICATE = 0x20000, /* made by vyrDupWorld */
    VYR_IF_DER_LINKED = 0x40000,
    VYR_IF_CER_LINKED = 0x80000,
    VYR_IF_LINKED_COPY = 0x100000,
    VYR_IF_INHERITED_TRACE = 0x10000000 /* the trace file belongs to the source world of this duplicate */
};

/* ---- Creating and destroying a world ---- */

/* sizeof(VyrGlobal) as the library was built. */
VYR_API uint32_t vyrGetVyrGlobalSize(void);

/* Initializes a world for a control table, which must outlive it. After a failure only another vyrinit may follow. Returns 0,
 * the code of a link function that failed, or:
 *   VYR_RC_BAD_ARGUMENT       world is NULL
 *   VYR_RC_NO_MEMORY_MANAGER  the memory manager, libvyrdmem.so, was not found
 *   VYR_RC_OUT_OF_MEMORY      out of memory
 *   VYR_RC_NO_CONTROL_TABLE   controlTable is NULL
 *   VYR_RC_VERSION_MISMATCH   its version is not VYR_TABLE_VERSION */
VYR_API int vyrinit(VyrGlobal *world, const VyrControlTable *controlTable);

/* Initializes destination with the table and settings of source, typically for another thread. They share what either works
 * out from the table, so this takes far less time and memory than vyrinit. No other thread may be in a call on source. The
 * decoding length, which is set anew for each decode, is not copied. End it with vyrterm, before or after source. Codes as for
 * vyrinit. */
VYR_API int vyrDupWorld(VyrGlobal *source, VyrGlobal *destination);

/* Releases a world's resources. Its values and encodings stay valid, but only another world can free them from then on. Does
 * nothing for a world that is not initialized. */
VYR_API void vyrterm(VyrGlobal *world);

/* Only stores the control table, for functions that need nothing else of a world. */
VYR_API void vyrInitRootContext(VyrGlobal *world, const VyrControlTable *controlTable);

/* 1 (the default): vyrinit clears VyrGlobal.userVar. Set it to 0 to keep the variable. */
extern VYR_API int _vyrSetGlobalUserVar;

/* A program that runs worlds on several threads calls vyrInitSync before the first vyrinit and vyrTermSync after the
 * last vyrterm. */
VYR_API int vyrInitSync(void);
VYR_API void vyrTermSync(void);

VYR_API uint32_t vyrGetByteOffset(VyrGlobal *world);

/* An entry in a list of running calls that trap memory faults. With a world, vyr_serializeGlobalAccess adds the calling thread
 * to list; with NULL it removes the thread's newest entry. Returns 1, or 0 on failure. */
typedef struct VyrCallRegistration
{
    struct VyrCallRegistration *next;
    struct VyrCallRegistration **back;
    uintptr_t process;
    uintptr_t thread;
    VyrGlobal *world;
} VyrCallRegistration;

VYR_API int vyr_serializeGlobalAccess(VyrGlobal *world, VyrCallRegistration *registration, VyrCallRegistration **list);

#ifdef __cplusplus
}
#endif
#endif

/* The world: everything one independent user of the library needs.
 *
 * The program owns the memory (a variable of type VyrGlobal will do, or vyrGetVyrGlobalSize() octets), vyrinit fills
 * it, every other function takes it first, vyrterm empties it. One world serves one call at a time; worlds on
 * different threads don't disturb each other. vyrDupWorld makes a second world with the same settings.
 *
 * Programs read and set a world through functions. Its members are spelled out here for generated code, memory
 * managers and the library itself, which share the record. A 32-bit world takes 1776 octets.
 */
#ifndef VYR_WORLD_H
#define VYR_WORLD_H

#include <stdio.h>

#include "control_table.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Called with a row of vyrErrMsgs and its detail: the address of 8 octets, or a text. Inside a call it normally does not
 * return. */
typedef int (*VyrErrorRoutine)(VyrGlobal *world, int row, const void *detail);

/* The application's allocation routines. */
typedef void *(*VyrUserMalloc)(VyrGlobal *world, size_t size);
typedef void (*VyrUserFree)(VyrGlobal *world, void *block);
typedef void *(*VyrUserRealloc)(VyrGlobal *world, void *block, size_t size);

/* Print routines. Both get a format and up to ten arguments as printf would, each as wide as a pointer. */
typedef int (*VyrUserPrint)(VyrGlobal *world, const char *format, ...);
typedef int (*VyrStreamPrint)(FILE *stream, const char *format, ...);

/* Where a walk through a value stands, one frame a value, innermost first. Messages name the path from them. */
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
    const VyrTypeEntry *type;   /* NULL: not to be named */
    int32_t number;             /* of the component or element; negative: the walk stands behind its data */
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
    uint32_t dupCopied;
    FILE *printStream; /* NULL: nothing is printed */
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
    const VyrControlTable *controlTable; /* NULL: the world is not set up */
    uint32_t dupCopied2;
    uint32_t encRules; /* VyrEncodingRules */
    uint32_t encFlags;
    uint32_t decFlags;
    uint32_t decLength; /* before a decode: octets at the caller's area; after it: memory the value uses */

    char errMsg[512];

    uint32_t byteOffset;
    uint32_t apiFlags; /* vyrSetInternalFlags */
    void *spareWords[6];

    void *mmPrivate[48]; /* the memory manager's; [0] and [1] are its allocate (world, size) and free (world, block) */

    /* The running call. */
    VyrErrorRoutine errorRoutine; /* NULL outside calls */
    void *jmpBuf;                 /* not used: failures travel as exceptions */
    VyrFrame *frames;
    char *msgBuf;
    uint32_t nestedDecFlags;
    void *encodedOpenTypes;
    void *objectSets;
    uint32_t callerIsDecoder; /* 1 decoder, 0 encoder, 4 copier, 3 comparator */

    /* Cursor of the PER coder, and where the value it works on lies. */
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

    /* Kept from call to call, and an open type's octets on their way into a marked object. */
    void *berScratch[3];
    uint32_t captureStart;
    void *captureObject;
    void *captureState;

    /* The record of an encoding trace that is being filled. */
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

    /* State of the walk. */
    const VyrControlTable *walkTable;
    int32_t pduNumber;
    uint32_t octetCount;
    uint32_t internalFlags; /* VyrInternalFlags */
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
    void *errorHookObject; /* its first word: a VyrErrorRoutine that hears of every error first */

    /* The freeing walk. */
    void (*walkCallback)(VyrGlobal *world, void *block);
    void *walkSpare;
    void *runTimeTables;

    FILE *traceFile; /* vyrOpenTraceFile */
    void *moreSpareWords[69];

    uint32_t compatFlags;
    uint16_t presetDecFlags;
    uint16_t unusedFlags;
    FILE *savedPrintStream; /* while a trace file is open: what it stands in for */
    VyrStreamPrint defaultPrintFunc;
    VyrUserPrint userPrint;
    void *critSect;

    /* Libraries and library-wide tables. A scratch world takes these over from its model. */
    void *traceWindow;
    FILE *tempTraceFile;
    char *tempTraceName;
    const VyrMemMgrTable *memMgr;
    void *mmModule;
    void *ctModule;
    void *pointerTable;
    uintptr_t mmPlainHandles; /* not 0: the manager's handles are plain addresses and need no mapping */
    /* dpduWalk: by it the memory manager finds the blocks of a value. */
    int (*walkRoutine)(VyrGlobal *world, int pdu, void *value, const VyrControlTable *table,
                       void (*visit)(VyrGlobal *world, void *block));
    void *spareWord;

    const uint16_t *objectSetFlags;
    void *(*libAlloc)(size_t size); /* for the library's own blocks */
    void (*libFree)(void *block);
    VyrRoutine userFieldCopy;
    VyrRoutine userFieldCompare;
    VyrWorldBlock *block;

    uint32_t unused[3]; /* never touched */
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
    VYR_IF_INHERITED_TRACE = 0x10000000 /* the trace file is that of the world that this one is a duplicate of */
};

/* ---- Life of a world ---- */

/* Octets of a world. */
VYR_API uint32_t vyrGetVyrGlobalSize(void);

/* Sets a world up for a control table. 0, or: 6 world is NULL; 38 no memory manager (vyrdmem) was found; 8 out of memory;
 * 20 no control table; 7 the table was made by another version of the compiler; or the code of what could not be
 * linked. After a failure only another vyrinit may follow. */
VYR_API int vyrinit(VyrGlobal *world, const VyrControlTable *controlTable);

/* Makes destination a world like source, for another thread. It is ended by vyrterm like any other, before or after its
 * source. Codes as for vyrinit. */
VYR_API int vyrDupWorld(VyrGlobal *source, VyrGlobal *destination);

/* Ends a world. Values and encodings that it made stay the caller's, but only another world can free them from then on. A world
 * not set up is left alone. */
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

/* A running call that traps memory faults, in the list of its entry. With a world, vyr_serializeGlobalAccess puts the calling
 * thread into the list; with NULL it takes the thread's newest registration out. 1, or 0 when it can't. */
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

/* The internal block of a world: what the link functions installed and what the library keeps between calls.
 *
 * vyrinit allocates it, vyrterm releases it. Programs must not use it; it is public only because memory managers and generated
 * code do. It takes 696 octets in a 32-bit program.
 */
#ifndef VYR_WORLD_BLOCK_H
#define VYR_WORLD_BLOCK_H

#include "world.h"

/* Entry points of encoders and decoders. value is the address of the value; *value that of the decoded value. */
typedef int (*VyrEncodeEntry)(VyrGlobal *world, int pdu, const void *value, VyrBuf *output, uint32_t flags);
typedef int (*VyrDecodeEntry)(VyrGlobal *world, int *pdu, VyrBuf *input, void **value, uint32_t flags);

/* Checks a value against its constraints; reports a violation through the world's error routine. */
typedef int (*VyrConstraintEntry)(VyrGlobal *world, int pdu, const void *value, const VyrControlTable *table);

/* Installed by vyrLinkCpyValue: puts a copy of source at offset inside the block *handle, or into a new block when that is
 * NULL. */
typedef void (*VyrCopyRoutine)(VyrGlobal *world, const VyrTypeEntry *type, void **handle, uint32_t *offset, const void *source);

/* Compresses or decompresses; *outputLength is the buffer size on entry and the output length on return. information: see
 * compression.h. 0, or a negative code. */
typedef int (*VyrCompressHook)(VyrGlobal *world, unsigned char *output, uint32_t *outputLength, const unsigned char *input,
                               uint32_t inputLength, uintptr_t *information);

/* Further table data, installed by vyrSetExtParms: the layout of lists of the kinds _DLINK_HDR, the storage of unknown
 * extension additions, and the compact form of SEQUENCE tags. It must outlive the world. */
typedef struct VyrExtParms
{
    int32_t version; /* 14 or more */
    uint32_t unused[3];
    const VyrTypeEntry *extensionHolder; /* its second field holds the additions that a decoder did not know */
    uint32_t userFunctionCount;
    uint32_t countOffset; /* of the number of elements in a list header */
    uint32_t tailOffset;  /* of the last node in a list header, and of the previous node in a node */
    const uint16_t *componentTags;
} VyrExtParms;

/* What belongs to one call. A call that a callback makes gets a new one, and the running call then continues with its own. */
typedef struct VyrCallState
{
    /* Open types, contained types, nested calls. */
    void *notes;                /* decoder state for open types and contained values */
    const int32_t *pduOverride; /* PDU number that a nested call's messages name */
    void *pendingContained;     /* the encoding of a contained value, until it is written; released when the call fails */
    struct
    {
        unsigned char *data;
        uint32_t length;
    } compressedInput;
    VyrFrame *outerFrames; /* messages of a nested call continue their path here */

    void *perReuse;
    uint32_t perReuseSize;
    void *perReuseHandle;
    void *exerScanner;
    void *const *outerManager; /* in a callback's call: VyrGlobal.mmPrivate of the running one */

    char *message; /* of a decoder that goes on after it, while calls of callbacks have written their own */

    uint32_t state; /* VyrBlockState */
    uint32_t constructedDepth;
    uint32_t seqSetDepth;
    uint32_t seqSetSavedDepth;
    uint32_t lastMessage;
    uint32_t errorLine;
    uint32_t errorColumn;
    uint8_t nestedCall;    /* not 0 while a nested call runs; an encoder's is the level, 255 at most */
    uint8_t perBufferMode; /* the PER decoder decodes into its reusable value buffer */
    uint8_t keepEncoding;  /* a decoded value refers into its encoding */

    /* Resource limits of the running decode, and how much of them is used. */
    struct
    {
        uint32_t ahead;
        uint32_t spentWithoutInput;
        uint32_t working;
        uint32_t memoryLimit;
        uint64_t xmlRead;    /* octets of XML input read; the limit on xmlCharged grows with it */
        uint64_t xmlCharged; /* octets of XML from entity expansion and from backtracking */
    } budgets;
} VyrCallState;

#ifdef __cplusplus
struct VyrWorldBlock : VyrCallState
{
#else
struct VyrWorldBlock
{
    VyrCallState call;
#endif
    const VyrRoutine *userFunctions; /* vyrInitUserFunctions */
    VyrRoutine userVprint;           /* a VyrUserVprint, print.h */
    void (*termHook)(VyrGlobal *world);
    VyrConstraintEntry constraintEntry;
    void (*freeScopeStack)(VyrGlobal *world);
    uint32_t formatterBufferSize;
    uint8_t paddingBits; /* unused bits at the end of the last PER encoding */
    uint8_t traceDelivery;

    uintptr_t openTypeExtra;

    uint32_t printIndent;
    uint16_t ctFlags; /* VyrControlTable.flags */
    uint8_t recordMaxNesting;

    /* The bit set of encoding rules, see vyrPrivateSetMoreFlags. Bit 10 declares PER with a coder outside this library. */
    int32_t linkedRulesCount;
    uint32_t linkedRules;
    uint32_t *linkedRulesPtr;

    uint32_t xerKindCount;
    VyrRoutine *xerEncKinds;
    VyrRoutine *xerDecKinds;
    void *xmlHead[8];
    const VyrExtParms *extParms;
    VyrRoutine realConstraint;
    void (*realFormatter)(char *text, const double *number);
    char *(*realDisplay)(VyrGlobal *world, const VyrTypeEntry *type, const void *real);
    VyrRoutine patternMatcher;

    uint32_t constructedNestingLimit;
    uint32_t seqSetNestingLimit;
    uint32_t seqSetDeepest;
    const void *exerTable;
    VyrRoutine *exerEncKinds;
    VyrRoutine *exerDecKinds;
    VyrRoutine *exerEncVariants;
    VyrRoutine *exerDecVariants;
    void *namespaces;
    uint32_t defaultNamespace;
    char basePrefix[16];

    VyrCopyRoutine copyRoutine;
    struct
    {
        void *(*allocValue)(VyrGlobal *world, size_t size, int root);
        void *(*allocHandle)(VyrGlobal *world, size_t size);
        void (*release)(VyrGlobal *world, void *handle, int freeIt);
    } allocHooks;

    uint32_t xmlConvRules;
    struct
    {
        VyrCompressHook compress;
        VyrCompressHook decompress;
        VyrRoutine estimator;
        uintptr_t information;
    } compressHooks;

    uint32_t debugFlags;
    uint32_t debugState;
    VyrRoutine printValueRoutine;
    VyrRoutine printHexRoutine;
    VyrRoutine printXmlRoutine;

    void *activeMemoryHandle;
    VyrUserMalloc pendingMalloc; /* the user's routines while a memory handle is active */
    VyrUserRealloc pendingRealloc;
    VyrUserFree pendingFree;

    void *runTimeCopy;
    const uint32_t *propertySettings;
    VyrRoutine *perTimeEncKinds;
    VyrRoutine *perTimeDecKinds;
    uint32_t timeType;
    int32_t savedDiff;
    void (*errorHook)(VyrGlobal *world);
    char *extErrMsg;     /* a message longer than VyrGlobal.errMsg */
    uint32_t dupCleared; /* not used, and 0 in duplicates */

    VyrEncodeEntry berEncode;
    VyrDecodeEntry berDecode;
    VyrEncodeEntry perEncode;
    VyrDecodeEntry perDecode;
    VyrRoutine unusedEntries[2];
    VyrEncodeEntry exerEncode;
    VyrDecodeEntry exerDecode;
    VyrEncodeEntry xerEncode;
    VyrDecodeEntry xerDecode;
    VyrEncodeEntry oerEncode;
    VyrDecodeEntry oerDecode;
    uint32_t oerKindCount;
    VyrRoutine *oerEncKinds;
    VyrRoutine *oerDecKinds;

    void *scratch; /* working memory that the library keeps from call to call */
    void *plan;    /* data precomputed from the control table; duplicates share it */
    void *spareWords[59];
};

/* VyrWorldBlock.state */
enum VyrBlockState
{
    VYR_STATE_VALUE_HANDLES = 0x1,   /* value blocks are allocated as handles */
    VYR_STATE_STORED_ENCODING = 0x2, /* a contained or stored encoding is being worked on */
    VYR_STATE_TRACE_NOTE = 0xFC,     /* 4 times the length of an annotation before a trace's text */
    VYR_STATE_INPUT_OPEN = 0x8000,
    VYR_STATE_DEFERRED_NESTED = 0x10000,
    VYR_STATE_EXPANSION_FAILED = 0x20000, /* decompression failed, and would with any larger buffer */
    VYR_STATE_CONVERTING = 0x40000        /* a conversion between binary rules and XML runs */
};

#endif

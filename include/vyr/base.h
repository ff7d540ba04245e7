/* What all other headers of vyr need: exact-width integers, the export attribute, and forward declarations. */
#ifndef VYR_BASE_H
#define VYR_BASE_H

#include <stddef.h>
#include <stdint.h>

#if defined(_WIN32)
#define VYR_API __declspec(dllexport)
#else
#define VYR_API __attribute__((visibility("default")))
#endif

/* 64-bit members of public structs are aligned to 8 octets on every machine, also where the ABI would take 4. */
#define VYR_ALIGN8 __attribute__((aligned(8)))

typedef struct VyrGlobal VyrGlobal;           /* the world: world.h */
typedef struct VyrWorldBlock VyrWorldBlock;   /* its internal block: world_block.h */
typedef struct VyrMemMgrTable VyrMemMgrTable; /* memory_manager.h */

/* An encoding: its length in octets and its address. */
typedef struct VyrBuf
{
    uint32_t length;
    unsigned char *value;
} VyrBuf;

/* A generic function pointer. It is cast back to its real type before it is called. */
typedef void (*VyrRoutine)(void);

#endif

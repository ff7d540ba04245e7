/* What every other header of vyr starts with: exact-width integers, the export mark, and the names of the records. */
#ifndef VYR_BASE_H
#define VYR_BASE_H

#include <stddef.h>
#include <stdint.h>

#if defined(_WIN32)
#define VYR_API __declspec(dllexport)
#else
#define VYR_API __attribute__((visibility("default")))
#endif

/* 64-bit members of the public records lie at multiples of 8 on every machine, also where a compiler would take 4. */
#define VYR_ALIGN8 __attribute__((aligned(8)))

typedef struct VyrGlobal VyrGlobal;           /* the world: world.h */
typedef struct VyrWorldBlock VyrWorldBlock;   /* its internal block: world_block.h */
typedef struct VyrMemMgrTable VyrMemMgrTable; /* memory_manager.h */

/* An encoding: its length in octets and where it lies. */
typedef struct VyrBuf
{
    uint32_t length;
    unsigned char *value;
} VyrBuf;

/* A routine whose real signature the place that calls it knows. */
typedef void (*VyrRoutine)(void);

#endif

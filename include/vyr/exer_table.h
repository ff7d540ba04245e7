/* The E-XER table: what XML encoding instructions add to the control table.
 *
 * The compiler generates it for specifications with such instructions; the control table's start-up routine hands it to
 * the link functions of E-XER.
 */
#ifndef VYR_EXER_TABLE_H
#define VYR_EXER_TABLE_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct VyrExerNamespace
{
    uint16_t flags;
    uint16_t unused;
    const char *name;
    const char *prefix; /* NULL: the default namespace */
} VyrExerNamespace;

typedef struct VyrExerTable
{
    uint32_t flags;
    const void *unused1[2];
    const void *types; /* an encoding instructions' record for each type */
    int32_t namespaceCount;
    const VyrExerNamespace *namespaces;
    const void *unused2[2];
    const void *rootNames; /* PDU numbers by the name of the root element */
    const void *unused3;
    const char *basePrefix;    /* of prefixes that the encoder invents */
    uint16_t controlNamespace; /* of the attributes that identify nil and types */
    uint16_t rootNamespace;    /* of the elements that stand for control characters; 0xFFFF: none */
} VyrExerTable;

#ifdef __cplusplus
}
#endif
#endif

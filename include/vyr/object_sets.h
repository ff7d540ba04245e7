/* Information object sets (X.681) at run time: looking up objects, and changing extensible sets.
 *
 *     static const uint16_t setFlags[] = {VYR_SET_EXTENSIBLE, 0};
 *     vyrInitObjectSetInfo(&world, setFlags);
 *     ...
 *     if (!vyrGetInfoObject(&world, 1, &code)) vyrAddInfoObject(&world, 1, &newOperation);
 *
 * Sets are numbered from 1 in the order of the control table, but from 0 in constraint nodes. An object is a value of the set's
 * class, a struct that the compiler has generated. The program owns it, and it must live as long as it is in the set.
 *
 * Encoders and decoders use the objects to find the type of an open type's contents. For that a world needs
 * vyrInitObjectSetInfo, even if no set changes. A change is seen by the world, and by the duplicates that were made of it after
 * its first change. None of these may be in use on another thread meanwhile: change sets before the threads start, or lock.
 */
#ifndef VYR_OBJECT_SETS_H
#define VYR_OBJECT_SETS_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

enum
{
    VYR_SET_EXTENSIBLE = 0x4 /* objects may be added and removed; a value that matches no object is no error */
};

/* Enables the object sets of the world's control table. flags has an entry for each set, and must outlive the world. Returns
 * world. */
VYR_API VyrGlobal *vyrInitObjectSetInfo(VyrGlobal *world, const uint16_t *flags);

/* The first object of a set, as the head of a linked list. NULL: the set is empty or does not exist. */
VYR_API VyrInfoObject *vyrGetInfoObjectSet(VyrGlobal *world, int set);

/* The object whose key, its first UNIQUE field, equals the value at key; NULL when there is none. */
VYR_API void *vyrGetInfoObject(VyrGlobal *world, int set, const void *key);

/* Add an object to a set, or remove the object with this address. They return 0, or:
 *   VYR_RC_BAD_ARGUMENT          a NULL argument, or there is no such set
 *   VYR_RC_VERSION_MISMATCH      vyrInitObjectSetInfo was not called
 *   VYR_RC_OUT_OF_MEMORY         out of memory; also VYR_RC_OBJECT_SET_COPY
 *   VYR_RC_BAD_CHOICE_OR_TAG     the object's key is a CHOICE with no alternative selected
 *   VYR_RC_BAD_REPRESENTATION    the key's type is not supported as a key
 *   VYR_RC_OBJECT_EXISTS         the set has an object with the same value in a UNIQUE field. Under VYR_RELAXED only the key
 *                                counts
 *   VYR_RC_OBJECT_NOT_FOUND      the object is not in the set
 *   VYR_RC_OBJECT_SET_CLOSED     the set is not extensible */
VYR_API int vyrAddInfoObject(VyrGlobal *world, int set, void *object);
VYR_API int vyrRemoveInfoObject(VyrGlobal *world, int set, void *object);

#ifdef __cplusplus
}
#endif
#endif

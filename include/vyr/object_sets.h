/* Information object sets while a program runs: looking objects up, and changing sets that are extensible.
 *
 *     static const uint16_t setFlags[] = {VYR_SET_EXTENSIBLE, 0};
 *     vyrInitObjectSetInfo(&world, setFlags);
 *     ...
 *     if (!vyrGetInfoObject(&world, 1, &code)) vyrAddInfoObject(&world, 1, &newOperation);
 *
 * Sets are numbered from 1 in the order of the control table. An object is a value of the set's class, a struct that the
 * compiler has generated. It stays the program's own, and must live as long as it is in the set.
 *
 * Decoding and encoding go by the objects as well: they tell which type an open type holds. For that a world needs
 * vyrInitObjectSetInfo, whether sets change or not. Changes serve the world, and the duplicates made of it after its first.
 */
#ifndef VYR_OBJECT_SETS_H
#define VYR_OBJECT_SETS_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

enum
{
    VYR_SET_EXTENSIBLE = 0x4 /* objects may be added and removed; a value that no object allows is no error */
};

/* Lets a world use its control table's sets. flags holds a word for each set, and must outlive the world. Returns the world. */
VYR_API VyrGlobal *vyrInitObjectSetInfo(VyrGlobal *world, const uint16_t *flags);

/* The first object of a set; those that follow hang on its next member. NULL: there is none. */
VYR_API VyrInfoObject *vyrGetInfoObjectSet(VyrGlobal *world, int set);

/* The object whose key, its first UNIQUE field, equals the value at key; NULL when there is none. */
VYR_API void *vyrGetInfoObject(VyrGlobal *world, int set, const void *key);

/* Add an object to a set, or take it out: the one at this very address. 0, or:
 *   6   a NULL argument, or there is no such set
 *   7   vyrInitObjectSetInfo was not called
 *   8   out of memory, 49 the same in another place
 *   9   the object's key is a CHOICE without alternative
 *   25  the key's type can't be looked up
 *   50  the set has an object with the same value in a UNIQUE field. Under VYR_RELAXED only the key counts
 *   51  the class has no UNIQUE field
 *   52  the object is not in the set
 *   53  the set is not extensible */
VYR_API int vyrAddInfoObject(VyrGlobal *world, int set, void *object);
VYR_API int vyrRemoveInfoObject(VyrGlobal *world, int set, void *object);

#ifdef __cplusplus
}
#endif
#endif

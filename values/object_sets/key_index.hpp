// A hash index of an object set by its key field, so that finding an object needs no walk through the set. It is stored in the
// set's members keys and keyCount, and only in a world's own copy of the sets.
#pragma once

#include "values/object_sets/key.hpp"
#include "vyr/world.h"

namespace vyr {

// Indexes the set's current objects. No index is made when the class has no key field, an object has no key, two keys are
// equal, or memory is short: the set is then searched linearly.
void buildIndex(VyrGlobal& world, VyrInfoObjectSet& set);
void freeIndex(VyrGlobal& world, VyrInfoObjectSet& set);

// All these are for sets that have an index.
VyrInfoObject* findIndexed(const VyrInfoObjectSet& set, const ObjectKey& key);
int addToIndex(VyrGlobal& world, VyrInfoObjectSet& set, const ObjectKey& key, VyrInfoObject& node); // 0 or a VYR_RC_ code
VyrInfoObject* removeFromIndex(VyrGlobal& world, VyrInfoObjectSet& set, const ObjectKey& key, const void* object);

} // namespace vyr

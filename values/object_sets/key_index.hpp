// The index of an object set by its key field, so that finding an object does not cost a walk through the set. It hangs in the
// set's keys and keyCount, and belongs to a world's own copy of the sets.
#pragma once

#include "values/object_sets/key.hpp"
#include "vyr/world.h"

namespace vyr {

// Makes the index for the objects that the set has. There is none when the class has no key field, when objects have no keys,
// or two the same, and when memory is short: the set is then searched one by one.
void buildIndex(VyrGlobal& world, VyrInfoObjectSet& set);
void freeIndex(VyrGlobal& world, VyrInfoObjectSet& set);

// All these are for sets that have an index.
VyrInfoObject* findIndexed(const VyrInfoObjectSet& set, const ObjectKey& key);
int addToIndex(VyrGlobal& world, VyrInfoObjectSet& set, const ObjectKey& key, VyrInfoObject& node); // 0, or code 8 or 50
VyrInfoObject* removeFromIndex(VyrGlobal& world, VyrInfoObjectSet& set, const ObjectKey& key, const void* object);

} // namespace vyr

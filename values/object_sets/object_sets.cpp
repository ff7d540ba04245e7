// The functions of object_sets.h.
//
// A world begins with the sets of its control table. The first change gives it a table of its own, with an index for each set;
// the first change of a set gives that one its own list of objects. Duplicates share the table, and the last world frees it.
#include "vyr/object_sets.h"

#include <cstring>
#include <new>
#include <span>
#include <utility>

#include "core/base/shared_blocks.hpp"
#include "core/base/undo.hpp"
#include "core/model/components.hpp"
#include "values/object_sets/key_index.hpp"
#include "values/object_sets/objects.hpp"
#include "vyr/flags.h"
#include "vyr/messages.h"
#include "vyr/world_block.h"

namespace vyr {
namespace {

bool isSetNumber(const VyrGlobal* world, int number)
{
    return world && world->controlTable && number >= 1 && number <= world->controlTable->objectSetCount;
}

// ---- The world's own sets ----

bool hasOwnSets(const VyrGlobal& world) { return world.objectSets && world.objectSets != world.controlTable->objectSets; }

std::span<VyrInfoObjectSet> ownSets(const VyrGlobal& world)
{
    return {static_cast<VyrInfoObjectSet*>(world.objectSets), world.controlTable->objectSetCount};
}

void freeList(VyrGlobal& world, VyrInfoObject* first)
{
    while (first) world.libFree(std::exchange(first, first->next));
}

bool hasOwnList(const VyrGlobal& world, const VyrInfoObjectSet& set)
{
    const std::size_t index = &set - ownSets(world).data();
    return set.first != world.controlTable->objectSets[index].first;
}

void freeOwnSets(VyrGlobal* world)
{
    if (!world->controlTable || !hasOwnSets(*world)) return;
    if (letGo(world->objectSets)) {
        for (VyrInfoObjectSet& set : ownSets(*world)) {
            if (hasOwnList(*world, set)) freeList(*world, set.first);
            freeIndex(*world, set);
        }
        world->libFree(world->objectSets);
    }
    world->objectSets = nullptr;
}

bool makeOwnSets(VyrGlobal& world)
{
    const std::size_t size = world.controlTable->objectSetCount * sizeof(VyrInfoObjectSet);
    void* const sets = world.libAlloc(size);
    if (!sets) return false;
    std::memcpy(sets, world.controlTable->objectSets, size);
    world.objectSets = sets;
    world.block->termHook = freeOwnSets;
    for (VyrInfoObjectSet& set : ownSets(world)) buildIndex(world, set);
    return true;
}

bool makeOwnList(VyrGlobal& world, VyrInfoObjectSet& set)
{
    VyrInfoObject* first = nullptr;
    VyrInfoObject** link = &first;
    VyrInfoObject* previous = nullptr;
    for (const VyrInfoObject* node = set.first; node; node = node->next) {
        void* const memory = world.libAlloc(sizeof(VyrInfoObject));
        if (!memory) {
            freeList(world, first);
            return false;
        }
        previous = *link = new (memory) VyrInfoObject{nullptr, node->object, previous, node->unused};
        link = &previous->next;
    }
    set.first = first;
    if (!set.keys) return true;
    freeIndex(world, set);
    buildIndex(world, set);
    return true;
}

void count(const VyrGlobal& world, VyrInfoObjectSet& set, int change)
{
    if (world.block->extParms) set.count += change;
}

// ---- Changes ----

// Whether the set has an object with the same value in a UNIQUE field other than the key.
bool repeatsField(VyrGlobal& world, const VyrInfoObjectSet& set, const Value& object, const VyrFieldEntry* key)
{
    for (const VyrFieldEntry& field : fieldsOf(object.table(), object.type)) {
        if (&field != key && isUnique(field) && findObject(world, set, field, fieldValue(object, field))) return true;
    }
    return false;
}

// Checks that the key is new, and enters it into the index.
int enterKey(VyrGlobal& world, VyrInfoObjectSet& set, const VyrFieldEntry& field, const Value& value, VyrInfoObject& node)
{
    if (set.keys) {
        const ObjectKey key = keyOf(value);
        if (key) return addToIndex(world, set, key, node);
        if (key.form == ObjectKey::Form::badChoice) return VYR_RC_BAD_CHOICE_OR_TAG;
        if (key.form == ObjectKey::Form::empty) return VYR_RC_BAD_REPRESENTATION;
        freeIndex(world, set);
    }
    return findObject(world, set, field, value) ? VYR_RC_OBJECT_EXISTS : 0;
}

int add(VyrGlobal& world, VyrInfoObjectSet& set, void* address)
{
    const VyrControlTable& table = *world.walkTable;
    const Value object = valueAt(world, table.types[set.type], address);
    const VyrFieldEntry* const key = keyField(table, set);
    const bool relaxed = (world.encFlags | world.decFlags) & VYR_RELAXED;
    if (!relaxed && repeatsField(world, set, object, key)) return VYR_RC_OBJECT_EXISTS;

    void* const memory = world.libAlloc(sizeof(VyrInfoObject));
    if (!memory) return VYR_RC_OUT_OF_MEMORY;
    auto* const node = new (memory) VyrInfoObject{set.first, address, nullptr, 0};
    if (const int code = key ? enterKey(world, set, *key, fieldValue(object, *key), *node) : 0) {
        world.libFree(node);
        return code;
    }
    if (set.first) set.first->previous = node;
    set.first = node;
    count(world, set, 1);
    return 0;
}

int remove(VyrGlobal& world, VyrInfoObjectSet& set, void* address)
{
    VyrInfoObject* node = set.first;
    if (set.keys) {
        const VyrControlTable& table = *world.walkTable;
        const Value object = valueAt(world, table.types[set.type], address);
        const ObjectKey key = keyOf(fieldValue(object, *keyField(table, set)));
        if (!key) return VYR_RC_BAD_REPRESENTATION;
        node = removeFromIndex(world, set, key, address);
    } else {
        while (node && node->object != address) node = node->next;
    }
    if (!node) return VYR_RC_OBJECT_NOT_FOUND;

    (node->previous ? node->previous->next : set.first) = node->next;
    if (node->next) node->next->previous = node->previous;
    world.libFree(node);
    count(world, set, -1);
    return 0;
}

// Applies a change to a set, after giving the world its own copy of the set.
int changeSet(VyrGlobal* world, int number, void* object, int (*change)(VyrGlobal&, VyrInfoObjectSet&, void*))
{
    if (!object || !isSetNumber(world, number)) return VYR_RC_BAD_ARGUMENT;
    if (!(world->internalFlags & VYR_IF_OBJSET_READY)) return VYR_RC_VERSION_MISMATCH;
    const Restore walkTable{world->walkTable, world->controlTable};
    if (!hasOwnSets(*world) && !makeOwnSets(*world)) return VYR_RC_OUT_OF_MEMORY;
    if (!isExtensibleSet(*world, number - 1)) return VYR_RC_OBJECT_SET_CLOSED;
    VyrInfoObjectSet& set = ownSets(*world)[number - 1];
    if (!hasOwnList(*world, set) && !makeOwnList(*world, set)) return VYR_RC_OBJECT_SET_COPY;
    return change(*world, set, object);
}

} // namespace
} // namespace vyr

using namespace vyr;

VyrGlobal* vyrInitObjectSetInfo(VyrGlobal* world, const std::uint16_t* flags)
{
    if (!world || !world->controlTable) return world;
    freeOwnSets(world);
    world->internalFlags |= VYR_IF_OBJSET_READY;
    world->objectSetFlags = flags;
    world->objectSets = const_cast<VyrInfoObjectSet*>(world->controlTable->objectSets);
    return world;
}

VyrInfoObject* vyrGetInfoObjectSet(VyrGlobal* world, int set)
{
    if (!isSetNumber(world, set)) return nullptr;
    const VyrInfoObjectSet* const sets = world->objectSets ? ownSets(*world).data() : world->controlTable->objectSets;
    return sets[set - 1].first;
}

void* vyrGetInfoObject(VyrGlobal* world, int set, const void* key)
{
    if (!key || !isSetNumber(world, set) || !world->objectSets) return nullptr;
    const Restore walkTable{world->walkTable, world->controlTable};
    const VyrControlTable& table = *world->controlTable;
    const VyrInfoObjectSet& searched = *objectSet(*world, set - 1);
    const VyrFieldEntry* const field = keyField(table, searched);
    if (!field) return nullptr;
    const VyrInfoObject* const found = findObject(*world, searched, *field, valueAt(*world, table.types[field->type], key));
    return found ? found->object : nullptr;
}

int vyrAddInfoObject(VyrGlobal* world, int set, void* object) { return changeSet(world, set, object, add); }
int vyrRemoveInfoObject(VyrGlobal* world, int set, void* object) { return changeSet(world, set, object, remove); }

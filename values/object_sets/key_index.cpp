#include "values/object_sets/key_index.hpp"

#include <algorithm>
#include <cstring>
#include <new>
#include <span>
#include <utility>

#include "values/object_sets/objects.hpp"
#include "vyr/messages.h"

namespace vyr {
namespace {

// Chains of records with the same hash.
struct Record
{
    Record* next;
    ObjectKey key;
    VyrInfoObject* node;
};

constexpr std::uint16_t smallSize = 29;
constexpr std::uint16_t largeSize = 419;
constexpr std::size_t largeFrom = 10;

std::span<Record*> bucketsOf(const VyrInfoObjectSet& set) { return {static_cast<Record**>(set.keys), set.keyCount}; }

Record*& bucketOf(const VyrInfoObjectSet& set, const ObjectKey& key)
{
    // Earlier octets would be shifted out. A sender may choose a long key, and have it looked up for thousands of open types.
    constexpr std::size_t mostHashed = 32;
    std::uint64_t hash = key.number;
    for (const std::uint8_t octet : key.octets.last(std::min(key.octets.size(), mostHashed))) hash = hash << 3 ^ octet;
    return bucketsOf(set)[hash % set.keyCount];
}

std::size_t countObjects(const VyrInfoObjectSet& set)
{
    std::size_t count = 0;
    for (const VyrInfoObject* node = set.first; node; node = node->next) ++count;
    return count;
}

bool addAll(VyrGlobal& world, VyrInfoObjectSet& set, const VyrFieldEntry& field)
{
    const VyrTypeEntry& type = world.walkTable->types[set.type];
    for (VyrInfoObject* node = set.first; node; node = node->next) {
        if (!node->object) continue;
        const ObjectKey key = keyOf(fieldValue(valueAt(world, type, node->object), field));
        if (!key || addToIndex(world, set, key, *node) != 0) return false;
    }
    return true;
}

} // namespace

void buildIndex(VyrGlobal& world, VyrInfoObjectSet& set)
{
    set.keys = nullptr;
    set.keyCount = 0;
    const VyrFieldEntry* const field = keyField(*world.walkTable, set);
    if (!field) return;
    const std::uint16_t size = countObjects(set) < largeFrom ? smallSize : largeSize;
    set.keys = world.libAlloc(size * sizeof(Record*));
    if (!set.keys) return;
    std::memset(set.keys, 0, size * sizeof(Record*));
    set.keyCount = size;
    if (!addAll(world, set, *field)) freeIndex(world, set);
}

void freeIndex(VyrGlobal& world, VyrInfoObjectSet& set)
{
    for (Record* record : bucketsOf(set)) {
        while (record) world.libFree(std::exchange(record, record->next));
    }
    if (set.keys) world.libFree(set.keys);
    set.keys = nullptr;
    set.keyCount = 0;
}

VyrInfoObject* findIndexed(const VyrInfoObjectSet& set, const ObjectKey& key)
{
    const Record* record = bucketOf(set, key);
    while (record && record->key != key) record = record->next;
    return record ? record->node : nullptr;
}

int addToIndex(VyrGlobal& world, VyrInfoObjectSet& set, const ObjectKey& key, VyrInfoObject& node)
{
    if (findIndexed(set, key)) return VYR_RC_OBJECT_EXISTS;
    void* const memory = world.libAlloc(sizeof(Record));
    if (!memory) return VYR_RC_OUT_OF_MEMORY;
    Record*& first = bucketOf(set, key);
    first = new (memory) Record{first, key, &node};
    return 0;
}

VyrInfoObject* removeFromIndex(VyrGlobal& world, VyrInfoObjectSet& set, const ObjectKey& key, const void* object)
{
    for (Record** link = &bucketOf(set, key); *link; link = &(*link)->next) {
        VyrInfoObject* const node = (*link)->node;
        if (node->object != object) continue;
        world.libFree(std::exchange(*link, (*link)->next));
        return node;
    }
    return nullptr;
}

} // namespace vyr

#include "core/object_sets/objects.hpp"

#include <algorithm>

#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "core/object_sets/key_index.hpp"
#include "vyr/compare_copy.h"
#include "vyr/object_sets.h"

namespace vyr {

const VyrInfoObjectSet* objectSet(const VyrGlobal& world, std::size_t index)
{
    const auto* const sets = static_cast<const VyrInfoObjectSet*>(world.objectSets);
    return sets && index < world.controlTable->objectSetCount ? &sets[index] : nullptr;
}

bool isExtensibleSet(const VyrGlobal& world, std::size_t index)
{
    return world.objectSetFlags && (world.objectSetFlags[index] & VYR_SET_EXTENSIBLE);
}
bool isClosedSet(const VyrGlobal& world, std::size_t index)
{
    const bool isKnown = world.internalFlags & VYR_IF_OBJSET_READY && world.objectSetFlags;
    return isKnown && !isExtensibleSet(world, index);
}

const VyrFieldEntry* keyField(const VyrControlTable& table, const VyrInfoObjectSet& set)
{
    const auto fields = fieldsOf(table, table.types[set.type]);
    const auto key = std::ranges::find_if(fields, isUnique);
    return key == fields.end() ? nullptr : &*key;
}

Value fieldValue(const Value& object, const VyrFieldEntry& field)
{
    if (field.flags & VYR_FIELD_OPTIONAL && !isPresent(object, field)) return defaultOf(object.world, field);
    return valueIn(object.world, object.table().types[field.type], object.at + field.offset);
}

const VyrInfoObject* findObject(VyrGlobal& world, const VyrInfoObjectSet& set, const VyrFieldEntry& field, const Value& wanted)
{
    const ObjectKey key = keyOf(wanted);
    if (set.keys && &field == keyField(*world.walkTable, set)) return key ? findIndexed(set, key) : nullptr;

    const VyrTypeEntry& type = world.walkTable->types[set.type];
    for (const VyrInfoObject* node = set.first; node; node = node->next) {
        if (!node->object) continue;
        const Value held = fieldValue(valueAt(world, type, node->object), field);
        if (!held) continue;
        const bool isSame = key ? keyOf(held) == key : vyrCmpObjects(held.at, wanted.at, &wanted.type, &world, 0) != 0;
        if (isSame) return node;
    }
    return nullptr;
}

} // namespace vyr

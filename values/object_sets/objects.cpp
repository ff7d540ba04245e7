#include "values/object_sets/objects.hpp"

#include <algorithm>

#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "values/object_sets/key_index.hpp"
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

namespace {

// Most sets are looked up by a number that every object has in place: protocol fields, operations.
bool isPlainNumber(const VyrTypeEntry& type, const VyrFieldEntry& field)
{
    const bool isInPlace = !(type.flags & VYR_TYPE_POINTER) && !(field.flags & VYR_FIELD_OPTIONAL);
    return isInPlace && kindInfo(type).family == Family::integer;
}

const VyrInfoObject* findNumber(const VyrInfoObjectSet& set, std::size_t offset, int width, std::uint64_t number)
{
    const VyrInfoObject* node = set.first;
    const auto holds = [&](const void* object) {
        return object && loadUnsigned(static_cast<const std::uint8_t*>(object) + offset, width) == number;
    };
    while (node && !holds(node->object)) node = node->next;
    return node;
}

} // namespace

const VyrInfoObject* findObject(VyrGlobal& world, const VyrInfoObjectSet& set, const VyrFieldEntry& field, const Value& wanted)
{
    const ObjectKey key = keyOf(wanted);
    if (set.keys && &field == keyField(*world.walkTable, set)) return key ? findIndexed(set, key) : nullptr;
    if (isPlainNumber(wanted.type, field)) return findNumber(set, field.offset, wanted.type.lenWidth, key.number);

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

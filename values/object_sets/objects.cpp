#include "values/object_sets/objects.hpp"

#include <algorithm>

#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "values/compare/compare.hpp"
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

// type: that of the field, in which the number may have another width than in the message.
const VyrInfoObject* findNumber(VyrGlobal& world, const VyrInfoObjectSet& set, const VyrFieldEntry& field,
                                const VyrTypeEntry& type, const ObjectKey& key)
{
    std::uint64_t asHeld = 0;
    storeInteger(&asHeld, type.lenWidth, key.number);
    if (keyOf(valueAt(world, type, &asHeld)) != key) return nullptr; // it doesn't fit
    const std::uint64_t number = loadUnsigned(&asHeld, type.lenWidth);

    const VyrInfoObject* node = set.first;
    const auto holds = [&](const void* object) {
        return object && loadUnsigned(static_cast<const std::uint8_t*>(object) + field.offset, type.lenWidth) == number;
    };
    while (node && !holds(node->object)) node = node->next;
    return node;
}

} // namespace

bool sameInObject(const Value& held, const Value& value)
{
    const VyrTypeEntry& type = value.type;
    if (!held || !value) return held.at == value.at;
    if (&held.type == &type) return vyrCmpObjects(held.at, value.at, &type, &value.world, 0) != 0;
    if (const ObjectKey key = keyOf(value)) return keyOf(held) == key;
    if (held.type.kind != type.kind) return false;
    if (type.kind == VYR_KIND_CHOICE) {
        const Component chosen = chosenAlternative(held);
        const Component other = chosenAlternative(value);
        return chosen.field && other.field && chosen.number == other.number && sameInObject(chosen.value(), other.value());
    }
    const bool mayVary = value.kind().isString() || value.kind().family == Family::objectIdentifier;
    const bool areAlike = held.type.size == type.size && held.type.count == type.count;
    return (mayVary || areAlike) && sameObject(held, value);
}

const VyrInfoObject* findObject(VyrGlobal& world, const VyrInfoObjectSet& set, const VyrFieldEntry& field, const Value& wanted)
{
    const ObjectKey key = keyOf(wanted);
    if (set.keys && &field == keyField(*world.walkTable, set)) return key ? findIndexed(set, key) : nullptr;
    const VyrTypeEntry& fieldType = world.walkTable->types[field.type];
    if (kindInfo(wanted.type).family == Family::integer && isPlainNumber(fieldType, field))
        return findNumber(world, set, field, fieldType, key);

    const VyrTypeEntry& type = world.walkTable->types[set.type];
    for (const VyrInfoObject* node = set.first; node; node = node->next) {
        if (!node->object) continue;
        const Value held = fieldValue(valueAt(world, type, node->object), field);
        if (held && (key ? keyOf(held) == key : sameInObject(held, wanted))) return node;
    }
    return nullptr;
}

} // namespace vyr

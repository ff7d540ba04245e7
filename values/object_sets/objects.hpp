// Information object sets, and looking up objects in them.
//
//     if (const VyrInfoObjectSet* const set = objectSet(world, index))
//         if (const VyrInfoObject* const found = findObject(world, *set, field, value)) use(found->object);
//
// An object is a value of its class, a SEQUENCE type.
#pragma once

#include "core/model/value.hpp"

namespace vyr {

// A set by its index in the control table; nullptr before vyrInitObjectSetInfo, and when there is none.
const VyrInfoObjectSet* objectSet(const VyrGlobal& world, std::size_t index);

// As recorded by vyrInitObjectSetInfo. Both are false when it was given no flags for the sets.
bool isExtensibleSet(const VyrGlobal& world, std::size_t index);
bool isClosedSet(const VyrGlobal& world, std::size_t index);

constexpr bool isUnique(const VyrFieldEntry& field)
{
    return (field.flags & (VYR_FIELD_UNIQUE | VYR_FIELD_OPTIONAL)) == VYR_FIELD_UNIQUE;
}

// The field by which a set is looked up, its first UNIQUE one; nullptr when the class has none.
const VyrFieldEntry* keyField(const VyrControlTable& table, const VyrInfoObjectSet& set);

// What an object holds in a field of its class, or the DEFAULT value; none when it is absent.
Value fieldValue(const Value& object, const VyrFieldEntry& field);

// Whether a field of an object holds this value. Each is read by its own type: the class and the message may hold a number in
// different widths. Values in different forms, such as arcs and contents octets, are never the same.
bool sameInObject(const Value& held, const Value& value);

// The first object with this value in a field; nullptr when there is none.
const VyrInfoObject* findObject(VyrGlobal& world, const VyrInfoObjectSet& set, const VyrFieldEntry& field, const Value& wanted);

} // namespace vyr

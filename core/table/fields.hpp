// What the control table says of the components of a SET or SEQUENCE and the alternatives of a CHOICE.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "vyr/control_table.h"

namespace vyr {

// The field entries of a SET, SEQUENCE or CHOICE.
inline std::span<const VyrFieldEntry> fieldsOf(const VyrControlTable& table, const VyrTypeEntry& type)
{
    return {table.fields + type.index, type.count};
}

// The plain name of a component in a table; nullptr when it has none.
const char* fieldName(const VyrControlTable& table, const VyrFieldEntry& field);

constexpr bool isRemoved(const VyrFieldEntry& field)
{
    return (field.flags & (VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT)) == VYR_FIELD_DEFAULT;
}

constexpr bool isAddition(const VyrFieldEntry& field) { return (field.flags & (VYR_FIELD_ADDITION | VYR_FIELD_GROUP)) != 0; }

// Whether a component is in the extension addition group of the one before it. Adjacent groups differ in VYR_FIELD_ADDITION.
constexpr bool continuesGroup(const VyrFieldEntry& before, const VyrFieldEntry& field)
{
    return field.flags & VYR_FIELD_GROUP && ((before.flags ^ field.flags) & (VYR_FIELD_GROUP | VYR_FIELD_ADDITION)) == 0;
}

// The leading components that form one extension addition: a group, or a single one. Component: any record with a member field.
template <class Component>
std::span<Component> firstAddition(std::span<Component> components)
{
    std::size_t count = 1;
    while (count < components.size() && continuesGroup(*components[0].field, *components[count].field)) ++count;
    return components.first(count);
}

constexpr bool mayBeLeftOut(const VyrFieldEntry& field)
{
    return (field.flags & (VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT)) != 0;
}

// The component or alternative that holds unknown extensions; nullptr when the type or the table does not keep them.
const VyrFieldEntry* unknownHolder(const VyrControlTable& table, const VyrTypeEntry& type);

inline bool keepsUnknown(const VyrControlTable& table, const VyrTypeEntry& type)
{
    return type.flags & VYR_TYPE_EXTENSIBLE && table.flags & VYR_TABLE_KEEP_UNKNOWN;
}

// ---- DEFAULT values ----

struct DefaultValue
{
    bool exists = false;
    const void* place = nullptr; // laid out like the component; nullptr: a value of zero octets
};
DefaultValue defaultValue(const VyrControlTable& table, const VyrFieldEntry& field);

// The value-table slot of a component's DEFAULT; nullptr when there is none. The slot itself holds pointers and list heads; for
// other values it holds the address.
const std::uintptr_t* defaultSlot(const VyrControlTable& table, const VyrFieldEntry& field);
bool standsInSlot(const VyrTypeEntry& type);

} // namespace vyr

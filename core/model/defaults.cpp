/*
 * Fills absent components of a structure with the DEFAULT values that the control table holds.
 * vyr_setDEFAULT picks the fields that have a default and are not there, and setDefault writes
 * each one. Presence bits are not set here, so a component with such a bit still counts as absent
 * afterwards.
 */
#include "core/model/defaults.hpp"

#include <algorithm>
#include <cstring>

#include "core/base/undo.hpp"
#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "vyr/values.h"

using namespace vyr;

namespace {

// Makes presenceBit go octet by octet: bit 9 is then 0x40 of the second octet, whatever the
// machine's byte order.
constexpr int octetMap = 0; // a width that no integer has

bool isThere(const std::uint8_t* value, const VyrFieldEntry& field, int mapWidth)
{
    if (field.presenceBit < 0) return loadPointer(value + field.offset) != nullptr;
    return presenceBit(value, static_cast<unsigned>(field.presenceBit), static_cast<unsigned>(mapWidth));
}

// A type of fixed capacity is copied whole; else only the octets that the DEFAULT value uses.
std::size_t octetsToCopy(const Value& source)
{
    const VyrTypeEntry& type = source.type;
    const bool hasRoom = type.bound >= 0 && formOf(type) == Form::varying && source.kind().links == Links::none;
    if (hasRoom) return static_cast<std::size_t>(type.dataOffset + capacityOctets(type));
    // Never more than the component's place holds; without a source, the whole place, which is
    // then zeroed.
    return source ? static_cast<std::size_t>(std::min<std::uint64_t>(usedOctets(source), type.size)) : type.size;
}

} // namespace

void vyr::setDefault(VyrGlobal& world, const VyrControlTable& table, const VyrFieldEntry& field, std::uint8_t* structure)
{
    // The field must have a default slot, for it is read unchecked. The slot holds either the
    // value itself or its address.
    const std::uintptr_t slot = *defaultSlot(table, field);
    const VyrTypeEntry& type = table.types[field.type];
    std::uint8_t* const place = structure + field.offset;
    if (standsInSlot(type)) return store<std::uintptr_t>(place, slot);

    const Value source = valueAt(world, type, reinterpret_cast<const void*>(slot));
    const std::size_t octets = octetsToCopy(source);
    // The copy is shallow: pointers inside it lead to the same blocks as those of the DEFAULT
    // value.
    if (source)
        std::memcpy(place, source.at, octets);
    else
        std::memset(place, 0, octets);
}

void vyr_setDEFAULT(VyrGlobal* world, const VyrTypeEntry* type, void* value, int octetOrder)
{
    if (!world || !type || !value) return;
    // Lends the control table to the walk if none is set, and puts the old state back on every
    // return.
    const Restore walkTable{world->walkTable, world->walkTable ? world->walkTable : world->controlTable};
    if (!world->walkTable) return;
    const VyrControlTable& table = *world->walkTable;
    auto* const structure = static_cast<std::uint8_t*>(value);

    for (const VyrFieldEntry& field : fieldsOf(table, *type)) {
        if (defaultSlot(table, field) && !isThere(structure, field, octetOrder ? octetMap : type->lenWidth))
            setDefault(*world, table, field, structure);
    }
}

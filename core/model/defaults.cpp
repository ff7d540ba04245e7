// Gives absent components their DEFAULT values.
#include <algorithm>
#include <cstring>

#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "vyr/values.h"

using namespace vyr;

namespace {

constexpr int octetMap = 0; // a width that no integer has

bool isThere(const std::uint8_t* value, const VyrFieldEntry& field, int mapWidth)
{
    if (field.presenceBit < 0) return loadPointer(value + field.offset) != nullptr;
    return presenceBit(value, static_cast<unsigned>(field.presenceBit), static_cast<unsigned>(mapWidth));
}

// Where the type bounds the data, all of their room is copied; else as much as the DEFAULT value uses.
std::size_t octetsToCopy(const Value& source)
{
    const VyrTypeEntry& type = source.type;
    const bool hasRoom = type.bound >= 0 && formOf(type) == Form::varying && source.kind().links == Links::none;
    if (hasRoom) return static_cast<std::size_t>(type.dataOffset + capacityOctets(type));
    return source ? static_cast<std::size_t>(std::min<std::uint64_t>(usedOctets(source), type.size)) : type.size;
}

} // namespace

void vyr_setDEFAULT(VyrGlobal* world, const VyrTypeEntry* type, void* value, int octetOrder)
{
    if (!world || !world->walkTable || !type || !value) return;
    const VyrControlTable& table = *world->walkTable;
    auto* const structure = static_cast<std::uint8_t*>(value);

    for (const VyrFieldEntry& field : fieldsOf(table, *type)) {
        const std::uintptr_t* const slot = defaultSlot(table, field);
        if (!slot || isThere(structure, field, octetOrder ? octetMap : type->lenWidth)) continue;

        const VyrTypeEntry& fieldType = table.types[field.type];
        std::uint8_t* const place = structure + field.offset;
        if (standsInSlot(fieldType)) {
            store<std::uintptr_t>(place, *slot);
            continue;
        }
        const Value source = valueAt(*world, fieldType, reinterpret_cast<const void*>(*slot));
        const std::size_t octets = octetsToCopy(source);
        if (source)
            std::memcpy(place, source.at, octets);
        else
            std::memset(place, 0, octets);
    }
}

// Gives an absent component its DEFAULT value. vyr_setDEFAULT does that for all components of a value.
//
//     if (!isPresent && component.hasDefault) setDefault(world, component, value);
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/table/plan.hpp"

namespace vyr {

// structure: the SET or SEQUENCE.
void setDefault(VyrGlobal& world, const VyrControlTable& table, const VyrFieldEntry& field, std::uint8_t* structure);

// Whether a value of the type is nothing but the octets in its place.
inline bool isPlainOctets(const TypePlan& type)
{
    return type.form == Form::fixed && !type.ownsBlocks && type.componentCount == 0;
}

// setDefault for a place that is still zeroed. The presence bit stays clear.
inline void setDefault(VyrGlobal& world, const ComponentPlan& component, std::uint8_t* structure)
{
    const TypePlan& type = *component.type;
    if (!component.defaultPlace) return;
    if (!isPlainOctets(type)) return setDefault(world, *world.walkTable, *component.field, structure);
    copyShort(structure + component.offset, static_cast<const std::uint8_t*>(component.defaultPlace), type.size);
}

// False when a zeroed place holds the DEFAULT value already, as it does FALSE or 0.
inline bool needsSetDefault(const ComponentPlan& component)
{
    const auto* const first = static_cast<const std::uint8_t*>(component.defaultPlace);
    if (!component.hasDefault || !first) return false;
    const TypePlan& type = *component.type;
    return type.isPointer || !isPlainOctets(type) ||
           std::any_of(first, first + type.size, [](std::uint8_t octet) { return octet != 0; });
}

} // namespace vyr

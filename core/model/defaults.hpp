// Gives an absent component its DEFAULT value. vyr_setDEFAULT does that for all components of a value.
//
//     if (!isPresent && component.hasDefault) setDefault(world, component, value);
#pragma once

#include <cstdint>

#include "core/table/plan.hpp"

namespace vyr {

// structure: the SET or SEQUENCE.
void setDefault(VyrGlobal& world, const VyrControlTable& table, const VyrFieldEntry& field, std::uint8_t* structure);

// The same for a place that is still zeroed. The presence bit stays clear.
inline void setDefault(VyrGlobal& world, const ComponentPlan& component, std::uint8_t* structure)
{
    const TypePlan& type = *component.type;
    if (!component.defaultPlace) return;
    if (type.form != Form::fixed || type.ownsBlocks || type.componentCount != 0)
        return setDefault(world, *world.walkTable, *component.field, structure);
    copyShort(structure + component.offset, static_cast<const std::uint8_t*>(component.defaultPlace), type.size);
}

} // namespace vyr

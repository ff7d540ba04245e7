// Whether a component goes into an encoding whose rules leave out DEFAULT values.
//
//     if (isSent(world, component, value)) write(*component.type, value + component.offset);
#pragma once

#include <cstdint>

#include "core/model/components.hpp"
#include "core/table/plan.hpp"
#include "values/compare/compare.hpp"

namespace vyr {

// value: the SET or SEQUENCE, in which the component is present and has a DEFAULT.
inline bool equalsDefault(VyrGlobal& world, const ComponentPlan& component, const std::uint8_t* value)
{
    const TypePlan& type = *component.type;
    const std::uint8_t* const place = value + component.offset;
    const void* const byDefault = component.defaultPlace;
    if (!type.isPointer && (type.family == Family::integer || type.family == Family::enumerated))
        return loadUnsigned(place, type.lengthWidth) == (byDefault ? loadUnsigned(byDefault, type.lengthWidth) : 0);
    if (!type.isPointer && type.family == Family::boolean) return (*place != 0) == (byDefault && load<std::uint8_t>(byDefault));
    if (type.element && !type.isPointer && type.form != Form::varying) {
        // The DEFAULT of a list is nearly always {}.
        const auto isEmpty = [&](const void* list) {
            return type.links != Links::none ? !loadPointer(list) : loadUnsigned(list, type.lengthWidth) == 0;
        };
        if (!byDefault || isEmpty(byDefault)) return isEmpty(place);
    }
    return isDefault(world, *component.field, place);
}

inline bool isSent(VyrGlobal& world, const ComponentPlan& component, const std::uint8_t* value)
{
    if (component.isRemoved || !component.isPresent(value)) return false;
    return !component.hasDefault || !equalsDefault(world, component, value);
}

// Whether a component is present, for rules that write DEFAULT values. An addition that only points at its DEFAULT value is
// not: a decoder has filled that in, and the rest of its group or the additions before it may be absent.
inline bool isSupplied(const ComponentPlan& component, const std::uint8_t* value)
{
    if (!component.isPresent(value)) return false;
    return !component.isAddition || component.field->presenceBit >= 0 || !component.pointsAtDefault(value);
}

} // namespace vyr

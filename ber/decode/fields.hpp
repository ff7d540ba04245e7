// What the flags of a component mean to those who read a SEQUENCE or SET.
#pragma once

#include "vyr/control_table.h"

namespace vyr::ber {

constexpr bool isAddition(const VyrFieldEntry& field) { return (field.flags & (VYR_FIELD_ADDITION | VYR_FIELD_GROUP)) != 0; }
constexpr bool mayBeLeftOut(const VyrFieldEntry& field)
{
    return (field.flags & (VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT)) != 0;
}

// There is more to it than its value.
constexpr bool isSpecial(const VyrFieldEntry& field)
{
    return (field.flags & (VYR_FIELD_MAY_BE_ABSENT | VYR_FIELD_DEFAULT | VYR_FIELD_REFERENCED)) != 0;
}

} // namespace vyr::ber

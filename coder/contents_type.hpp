// The type of what an open type holds.
#pragma once

#include "core/call/call.hpp"

namespace vyr {

// Raises Row::badOpenTypePdu for a number without a type.
inline const VyrTypeEntry& contentsType(VyrGlobal& world, int pdu)
{
    const VyrTypeEntry* const type = findContentsPdu(world, *world.walkTable, pdu);
    if (!type) raise(world, Row::badOpenTypePdu, pdu);
    return *type;
}

} // namespace vyr

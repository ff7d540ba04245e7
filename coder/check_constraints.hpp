// What the control table decides for both directions: the constraint check, and the automatic coding of open types.
#pragma once

#include "core/call/call.hpp"

namespace vyr {

// A call's flags, less AUTOMATIC_ENCDEC where the table doesn't allow it.
inline std::uint32_t allowedFlags(const VyrGlobal& world, std::uint32_t flags)
{
    constexpr unsigned automatic = VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS;
    return world.controlTable->flags & automatic ? flags : flags & ~std::uint32_t{AUTOMATIC_ENCDEC};
}

// Whether a PDU has constraints, for rules that don't go by VYR_TABLE_CONSTRAINTS.
using IsChecked = bool (*)(const VyrGlobal& world, int pdu);

[[gnu::noinline]] void runConstraintChecker(VyrGlobal& world, int pdu, const void* value);

// Runs the constraint checker on a value, if it is linked, the table asks for it, the flags don't forbid it and the call is not
// nested. A violation ends the call.
inline void checkConstraints(Call& call, int pdu, const void* value, IsChecked isChecked = nullptr)
{
    VyrGlobal& world = call.world;
    if (call.nested || (call.flags & NOCONSTRAIN)) return;
    if (isChecked ? isChecked(world, pdu) : world.controlTable->flags & VYR_TABLE_CONSTRAINTS)
        runConstraintChecker(world, pdu, value);
}

// Whether the encoding of contained contents is too short for the SIZE of the string around them, which its bound doesn't tell.
// For where the checker sees only the decoded contents. length: in the unit of the string. flags: of the call.
bool isTooShort(const VyrGlobal& world, const VyrTypeEntry& string, std::uint64_t length, std::uint32_t flags);

} // namespace vyr

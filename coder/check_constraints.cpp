/*
 * Runs the linked constraint checker on a whole value, and compares the length of a contained
 * encoding with the lower SIZE bound of its string.
 */
#include "coder/check_constraints.hpp"

#include "core/base/globals.hpp"
#include "core/base/undo.hpp"
#include "core/table/constraint_nodes.hpp"
#include "vyr/link.h"

namespace vyr {

void runConstraintChecker(VyrGlobal& world, int pdu, const void* value)
{
    // The entry in pointerTbl goes before that of the world's block; with neither, the value
    // passes unchecked.
    const VyrConstraintEntry constrain = published(pointerTbl.constrain) ? pointerTbl.constrain : world.block->constraintEntry;
    if (!constrain) return;
    const Restore internalFlags{world.internalFlags, world.internalFlags | VYR_IF_NO_POSITION};
    constrain(&world, pdu, value, world.controlTable);
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
}

bool isTooShort(const VyrGlobal& world, const VyrTypeEntry& string, std::uint64_t length, std::uint32_t flags)
{
    // Extensible strings pass, since lengths outside the root are allowed.
    const bool isChecked =
        world.controlTable->flags & VYR_TABLE_CONSTRAINTS && !(flags & NOCONSTRAIN) && published(pointerTbl.constrain);
    return isChecked && !(string.flags & VYR_TYPE_EXTENSIBLE) && length < sizeBounds(*world.walkTable, string).lower;
}

} // namespace vyr

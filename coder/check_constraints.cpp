#include "coder/check_constraints.hpp"

#include "core/base/globals.hpp"
#include "core/base/undo.hpp"
#include "vyr/link.h"

namespace vyr {

void runConstraintChecker(VyrGlobal& world, int pdu, const void* value)
{
    const VyrConstraintEntry constrain = published(pointerTbl.constrain) ? pointerTbl.constrain : world.block->constraintEntry;
    if (!constrain) return;
    const Restore internalFlags{world.internalFlags, world.internalFlags | VYR_IF_NO_POSITION};
    const bool hasMessage = world.errMsg[0] != '\0';
    constrain(&world, pdu, value, world.controlTable);
    if (!hasMessage) world.errMsg[0] = '\0';
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
}

} // namespace vyr

#include "coder/check_constraints.hpp"

#include "core/base/globals.hpp"
#include "core/base/undo.hpp"
#include "vyr/link.h"

namespace vyr {

void checkConstraints(Call& call, int pdu, const void* value, IsChecked isChecked)
{
    VyrGlobal& world = call.world;
    const VyrConstraintEntry constrain = published(pointerTbl.constrain) ? pointerTbl.constrain : world.block->constraintEntry;
    if (call.nested || (call.flags & NOCONSTRAIN) || !constrain) return;
    if (isChecked ? !isChecked(world, pdu) : !(world.controlTable->flags & VYR_TABLE_CONSTRAINTS)) return;
    const Restore internalFlags{world.internalFlags, world.internalFlags | VYR_IF_NO_POSITION};
    constrain(&world, pdu, value, world.controlTable);
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
}

} // namespace vyr

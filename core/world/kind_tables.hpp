// Tables of type routines, one slot a kind: how the XER, E-XER and OER coders and PER's time types find the code for a type.
//
// The program's generated code names the routines that its types need, so that the linker pulls in no others. A link function
// turns that list into a table of the world's block:
//
//     linkKindTable(*world, &VyrWorldBlock::oerEncKinds, VYR_KIND_COUNT, notSupported, {kinds, count}, routines);
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "vyr/world_block.h"

namespace vyr {

// Fills the block's member `table`: filler in every slot, then routines[i] at kinds[i] (the last wins for a repeated kind).
// Replaces an earlier table. Out of memory: leaves VYR_RC_OUT_OF_MEMORY for vyrinit, changes nothing else, returns false.
bool linkKindTable(VyrGlobal& world, VyrRoutine* VyrWorldBlock::*table, std::size_t slots, VyrRoutine filler,
                   std::span<const std::uint32_t> kinds, const VyrRoutine* routines);

// All such tables of a block.
inline constexpr VyrRoutine* VyrWorldBlock::*kindTables[] = {
    &VyrWorldBlock::xerEncKinds,     &VyrWorldBlock::xerDecKinds,     &VyrWorldBlock::exerEncKinds,
    &VyrWorldBlock::exerDecKinds,    &VyrWorldBlock::exerEncVariants, &VyrWorldBlock::exerDecVariants,
    &VyrWorldBlock::oerEncKinds,     &VyrWorldBlock::oerDecKinds,     &VyrWorldBlock::perTimeEncKinds,
    &VyrWorldBlock::perTimeDecKinds,
};

void releaseKindTables(VyrGlobal& world);

} // namespace vyr

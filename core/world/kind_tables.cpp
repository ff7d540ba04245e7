/*
 * Builds and releases a block's routine tables, which duplicated worlds may share, so a table is
 * freed only when letGo allows it.
 */
#include "core/world/kind_tables.hpp"

#include <algorithm>

#include "core/base/shared_blocks.hpp"
#include "core/table/plan.hpp"
#include "vyr/messages.h"

namespace vyr {
namespace {

void release(VyrGlobal& world, VyrRoutine*& table)
{
    if (table && letGo(table)) world.libFree(table);
    table = nullptr;
}

} // namespace

bool linkKindTable(VyrGlobal& world, VyrRoutine* VyrWorldBlock::*table, std::size_t slots, VyrRoutine filler,
                   std::span<const std::uint32_t> kinds, const VyrRoutine* routines)
{
    auto* const fresh = static_cast<VyrRoutine*>(world.libAlloc(slots * sizeof(VyrRoutine)));
    if (!fresh) {
        world.firstError = VYR_RC_OUT_OF_MEMORY;
        return false;
    }
    std::fill_n(fresh, slots, filler);
    for (std::size_t i = 0; i < kinds.size(); ++i) {
        // A kind beyond the table is skipped, so a list may name more kinds than the table has
        // slots.
        if (kinds[i] < slots) fresh[kinds[i]] = routines[i];
    }
    // The earlier table goes only after the new one is complete. This world's pointer is dropped
    // even if another world keeps the table.
    release(world, world.block->*table);
    world.block->*table = fresh;
    releasePlan(world); // it holds the earlier routines
    return true;
}

void releaseKindTables(VyrGlobal& world)
{
    for (const auto table : kindTables) release(world, world.block->*table);
}

} // namespace vyr

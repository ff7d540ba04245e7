/*
 * Makes the encoder or the decoder available in a world. The given routines are entered in that
 * direction's kind table, and the PDU function is set only if that succeeds, so a program that
 * links one direction needn't pull in the other.
 */
#include "coder/trace/record.hpp"
#include "core/base/globals.hpp"
#include "core/world/kind_tables.hpp"
#include "oer/oer.hpp"
#include "vyr/oer.h"

using namespace vyr;

namespace {

template <class Routine>
bool link(VyrGlobal* world, VyrRoutine* VyrWorldBlock::*table, Routine* notSupported, std::span<const std::uint32_t> kinds,
          const VyrRoutine* routines)
{
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::oer)], printXerOerTrace);
    if (!world || !world->block) return false;
    // The planner uses this count as the slot for kinds at or above it.
    world->block->oerKindCount = VYR_KIND_SKIPPED;
    return linkKindTable(*world, table, VYR_KIND_COUNT, reinterpret_cast<VyrRoutine>(notSupported), kinds, routines);
}

} // namespace

void vyrLinkEOer(VyrGlobal* world, std::uint16_t count, const std::uint32_t* kinds, const VyrRoutine* routines)
{
    if (link(world, &VyrWorldBlock::oerEncKinds, _vyr_eo_not_supported, {kinds, count}, routines))
        world->block->oerEncode = vyrOerEncodePDU;
}

void vyrLinkDOer(VyrGlobal* world, std::uint16_t count, const std::uint32_t* kinds, const VyrRoutine* routines)
{
    if (link(world, &VyrWorldBlock::oerDecKinds, _vyr_do_not_supported, {kinds, count}, routines))
        world->block->oerDecode = vyrOerDecodePDU;
}

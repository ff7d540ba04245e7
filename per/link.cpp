/*
 * Hooks the packed encoding rules into the runtime, so that other code reaches them through
 * pointers. What doesn't depend on a world goes to global pointers through publish; the PDU entry
 * points and the tables of time routines go into the world's block. REAL and the time types have
 * link functions of their own, so vyrLinkPer names neither.
 */
#include "vyr/link.h"

#include "coder/trace/record.hpp"
#include "core/base/globals.hpp"
#include "core/world/kind_tables.hpp"
#include "per/per.hpp"
#include "per/time_settings.hpp"
#include "values/real/link.hpp"
#include "vyr/per.h"
#include "vyr/per_time.h"

using namespace vyr;

namespace {

void timeNotSupported(VyrGlobal* world) { raise(*world, Row::notImplementedYet); }

void linkTimes(VyrGlobal* world, VyrRoutine* VyrWorldBlock::*table, std::span<const std::uint32_t> slots,
               const VyrRoutine* routines)
{
    // Without a block there is no table to fill, and the call does nothing.
    if (world && world->block)
        linkKindTable(*world, table, per::slot::tableSize, reinterpret_cast<VyrRoutine>(timeNotSupported), slots, routines);
}

} // namespace

void vyrLinkPer(VyrGlobal* world)
{
    // These two are global, so they are set even when world is null or has no block.
    publish(vyrOpenTypeDecoders.per, vyrPerDecodeOpenTypeValue);
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::per)], printPerTrace);
    if (!world || !world->block) return;
    world->block->perEncode = vyrPerEncodePDU;
    world->block->perDecode = vyrPerDecodePDU;
}

void vyrLinkPerReal(VyrGlobal* world)
{
    publish(pointerTbl.perRealEncode, reinterpret_cast<VyrRoutine>(vyrPerEncodeReal));
    publish(pointerTbl.perRealDecode, reinterpret_cast<VyrRoutine>(vyrPerDecodeReal));
    linkRealServices(world);
}

void vyrLink_EPerTime(VyrGlobal* world, std::uint16_t count, const std::uint32_t* slots, const VyrRoutine* routines)
{
    linkTimes(world, &VyrWorldBlock::perTimeEncKinds, {slots, count}, routines);
}

void vyrLink_DPerTime(VyrGlobal* world, std::uint16_t count, const std::uint32_t* slots, const VyrRoutine* routines)
{
    linkTimes(world, &VyrWorldBlock::perTimeDecKinds, {slots, count}, routines);
}

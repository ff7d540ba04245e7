#include "coder/trace/record.hpp"
#include "core/base/globals.hpp"
#include "core/world/kind_tables.hpp"
#include "vyr/xer_decoder.h"
#include "vyr/xer_encoder.h"
#include "xml/xer/xer.hpp"

using namespace vyr;

namespace {

template <class Routine>
bool link(VyrGlobal* world, VyrRoutine* VyrWorldBlock::*table, Routine* notSupported, std::span<const std::uint32_t> kinds,
          const VyrRoutine* routines)
{
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::xer)], printXerOerTrace);
    if (!world || !world->block) return false;
    world->block->xerKindCount = VYR_KIND_SKIPPED;
    return linkKindTable(*world, table, VYR_KIND_COUNT, reinterpret_cast<VyrRoutine>(notSupported), kinds, routines);
}

} // namespace

void vyrLinkEXer(VyrGlobal* world, std::uint16_t count, const std::uint32_t* kinds, const VyrRoutine* routines)
{
    if (link(world, &VyrWorldBlock::xerEncKinds, _vyr_ex_not_supported, {kinds, count}, routines))
        world->block->xerEncode = vyrXerEncodePDU;
}

void vyrLinkDXer(VyrGlobal* world, std::uint16_t count, const std::uint32_t* kinds, const VyrRoutine* routines)
{
    if (link(world, &VyrWorldBlock::xerDecKinds, _vyr_dx_not_supported, {kinds, count}, routines))
        world->block->xerDecode = vyrXerDecodePDU;
}

void vyrLinkXer(VyrGlobal*) {}

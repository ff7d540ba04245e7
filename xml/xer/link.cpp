#include "core/base/globals.hpp"
#include "core/world/kind_tables.hpp"
#include "xml/xer/encode/encoder.hpp"

using namespace vyr;

void vyrLinkEXer(VyrGlobal* world, std::uint16_t count, const std::uint32_t* kinds, const VyrRoutine* routines)
{
    if (!world || !world->block) return;
    const auto filler = reinterpret_cast<VyrRoutine>(_vyr_ex_not_supported);
    if (!linkKindTable(*world, &VyrWorldBlock::xerEncKinds, VYR_KIND_COUNT, filler, {kinds, count}, routines)) return;
    world->block->xerEncode = xer::encode::encodePdu;
    world->block->xerKindCount = VYR_KIND_SKIPPED;
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::xer)], printXerOerTrace);
}

void vyrLinkXer(VyrGlobal*) {}

#include "vyr/link.h"

#include "ber/ber.hpp"
#include "ber/real.hpp"
#include "ber/trace/printer.hpp"
#include "core/base/globals.hpp"
#include "values/real/link.hpp"

using namespace vyr;

void vyrLinkBer(VyrGlobal* world)
{
    publish(vyrOpenTypeDecoders.ber, vyrBerDecodeOpenTypeValue);
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::ber)], ber::printBerTrace);
    if (!world || !world->block) return;
    world->block->berEncode = vyrBerEncodePDU;
    world->block->berDecode = vyrBerDecodePDU;
}

void vyrLinkBerReal(VyrGlobal* world)
{
    publish(pointerTbl.berRealEncode, reinterpret_cast<VyrRoutine>(ber::EncodeReal{encodeReal}));
    publish(pointerTbl.berRealDecode, reinterpret_cast<VyrRoutine>(ber::DecodeReal{decodeReal}));
    linkRealServices(world);
}

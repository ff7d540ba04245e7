/*
 * Stores a world's debug flags together with pointers to the value, hex and XML printers, and
 * reads the flags back; without a block, the setter returns an error and the getter all ones.
 */
#include "coder/trace/debug.hpp"
#include "values/print/value_printer.hpp"
#include "vyr/debug.h"
#include "vyr/messages.h"
#include "vyr/xml.h"

int vyrSetDebugFlags(VyrGlobal* world, std::uint32_t flags)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    VyrWorldBlock& block = *world->block;
    block.debugFlags = flags;
    block.printValueRoutine = reinterpret_cast<VyrRoutine>(vyr::printCodedValue);
    block.printHexRoutine = reinterpret_cast<VyrRoutine>(vyrPrintHex);
    block.printXmlRoutine = reinterpret_cast<VyrRoutine>(vyrPrintXML);
    return 0;
}

std::uint32_t vyrGetDebugFlags(VyrGlobal* world)
{
    return world && world->block ? world->block->debugFlags : ~std::uint32_t{0};
}

/*
 * Installs the functions for REAL through one routine that the link functions share.
 */
#include "values/real/link.hpp"

#include "core/base/globals.hpp"
#include "vyr/constraints.h"
#include "vyr/real.h"

void vyr::linkRealServices(VyrGlobal* world)
{
    // The table gets the printer even without a world; the rest needs a world with a block.
    publish(pointerTbl.printReal, vyrPrintReal);
    if (!world || !world->block) return;
    world->block->realDisplay = GetDisplayValueOfFloatType;
    world->block->realFormatter = sprintfDouble;
    vyrLinkConstraintReal(world);
}

void vyrLinkOerReal(VyrGlobal* world) { vyr::linkRealServices(world); }
void vyrLinkXerReal(VyrGlobal* world) { vyr::linkRealServices(world); }
void vyrLink_ExerReal(VyrGlobal* world) { vyr::linkRealServices(world); }

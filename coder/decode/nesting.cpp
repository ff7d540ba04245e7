/*
 * Resets nesting depths, unless the world or its block is null.
 */
#include "coder/decode/nesting.hpp"

#include "vyr/settings.h"

void vyrResetNesting(VyrGlobal* world)
{
    if (world && world->block) vyr::resetNesting(*world->block);
}

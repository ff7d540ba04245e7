#include "coder/decode/nesting.hpp"

#include <utility>

#include "vyr/settings.h"

// A contained value is decoded at the depth of the value around it, which seqSetSavedDepth hands over.
void vyrResetNesting(VyrGlobal* world)
{
    if (!world || !world->block) return;
    world->block->constructedDepth = 0;
    world->block->seqSetDepth = std::exchange(world->block->seqSetSavedDepth, 0);
}

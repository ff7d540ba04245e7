// For recursion that takes kilobytes of stack at each level: the nested calls for contained values, the checks of what open
// types hold.
//
//     goDeeper(world, [&] { code = vyrDecode(&world, ...); });
//
// The first levels, as many as real protocols use, run on the thread's stack. Deeper ones run on the world's spare stack, so
// that a sender who nests to the limit can't overflow a small thread, whatever the rules.
#pragma once

#include "vyr/world.h"

namespace vyr {

void goDeeper(VyrGlobal& world, void (*work)(void*), void* argument);

template <class Work>
void goDeeper(VyrGlobal& world, Work work)
{
    goDeeper(
        world, [](void* argument) { (*static_cast<Work*>(argument))(); }, &work);
}

} // namespace vyr

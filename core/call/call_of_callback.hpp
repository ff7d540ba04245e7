// For services that consist of several calls, such as a conversion.
//
//     return asOneCall(world, [&] { ... vyrDecode(&world, ...) ... vyrEncode(&world, ...) ... });
//
// When a callback uses such a service, its calls share one state, apart from the running call's.
#pragma once

#include <functional>

#include "vyr/world.h"

namespace vyr {

int runApart(VyrGlobal& world, const std::function<int()>& calls);

template <class Calls>
int asOneCall(VyrGlobal& world, Calls&& calls)
{
    return world.errorRoutine ? runApart(world, std::ref(calls)) : calls();
}

} // namespace vyr

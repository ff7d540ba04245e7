// Saves a world and restores it at the end of the scope: for a call on a world that is in the middle of another call.
//
//     const Snapshot around{world};
//     vyrDecode(&world, ...);
//
// Three things are not restored: the inner call's error message if it left one, the memory manager's state, and the counter of
// relation scopes, whose numbers must stay unique.
#pragma once

#include "core/base/undo.hpp"
#include "core/memory/call_array.hpp"
#include "vyr/world.h"

namespace vyr {

// The copy lies in call memory: one on the stack for each level of nesting would overflow a small thread's stack.
class Snapshot : CallArray<VyrGlobal>, Undo
{
public:
    explicit Snapshot(VyrGlobal& world);
    ~Snapshot();

private:
    void putBack();
};

} // namespace vyr

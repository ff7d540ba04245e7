// What a call may change in its world, put back at the end of a scope: for a call on a world that is in the middle of another.
//
//     const Snapshot around{world};
//     vyrDecode(&world, ...);
//
// Its message stays readable when it has one, the memory manager goes on from where it is, and numbers of relation scopes are
// not given twice.
#pragma once

#include "core/base/undo.hpp"
#include "core/memory/call_array.hpp"
#include "vyr/world.h"

namespace vyr {

// The copy lies in call memory: one on the stack for each level of nesting would take more than a small thread has.
class Snapshot : CallArray<VyrGlobal>, Undo
{
public:
    explicit Snapshot(VyrGlobal& world);
    ~Snapshot();

private:
    void putBack();
};

} // namespace vyr

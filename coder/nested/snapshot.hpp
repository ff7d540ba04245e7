// What a call may change in its world, put back at the end of a scope: for a call on a world that is in the middle of another.
//
//     const Snapshot around{world};
//     vyrDecode(&world, ...);
//
// Its message stays readable when it has one, the memory manager goes on from where it is, and numbers of relation scopes are
// not given twice.
#pragma once

#include "core/base/undo.hpp"
#include "vyr/world.h"

namespace vyr {

class Snapshot : Undo
{
public:
    explicit Snapshot(VyrGlobal& world);
    ~Snapshot();

private:
    void putBack();

    VyrGlobal& world_;
    VyrGlobal before_;
};

} // namespace vyr

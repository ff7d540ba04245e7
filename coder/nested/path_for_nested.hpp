// While this guard lives, the error messages of a nested call name the whole path to the value, from the outermost call on.
#pragma once

#include "core/base/undo.hpp"
#include "vyr/world_block.h"

namespace vyr {

class PathForNested
{
public:
    explicit PathForNested(VyrGlobal& world) : link_{linkToTop(world)}, outer_{world.block->outerFrames}
    {
        // A message continues at outerFrames only once, at the top frame of the nested call. So if this call is itself nested,
        // its own frames must be linked to those of the calls around it.
        if (world.block->outerFrames) linkToTop(world) = world.block->outerFrames;
        world.block->outerFrames = world.frames;
    }

private:
    static VyrFrame*& linkToTop(VyrGlobal& world)
    {
        VyrFrame* frame = world.frames;
        while (frame->parent && frame->parent->kind != VYR_FRAME_TOP) frame = frame->parent;
        return frame->parent;
    }

    Restore<VyrFrame*> link_;
    Restore<VyrFrame*> outer_;
};

} // namespace vyr

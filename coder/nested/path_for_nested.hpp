// The way to a value that is coded by a nested call: for as long as this lives, the messages of that call name all of it, from
// the outermost call on.
#pragma once

#include "core/base/undo.hpp"
#include "vyr/world_block.h"

namespace vyr {

class PathForNested
{
public:
    explicit PathForNested(VyrGlobal& world) : link_{linkToTop(world)}, outer_{world.block->outerFrames}
    {
        // A message goes on from the top of a nested call at outerFrames, once. When this call is nested itself, its own frames
        // therefore lead to those around it.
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

#include "values/constraints/check.hpp"

#include "core/base/undo.hpp"
#include "values/constraints/relation_scopes.hpp"
#include "vyr/values.h"

namespace vyr {

void Check::releaseScopes() const { scopes->clear(); }

void Check::leave(Row row, Detail detail)
{
    pending_ = {row, detail};
    ++violations_;

    // The frames of inner parts (WITH COMPONENTS) are popped before the violation is raised, so they are copied.
    steps_ = 0;
    if (world.frames == outside) return;
    for (const VyrFrame* frame = world.frames; frame; frame = frame->parent) {
        if (steps_ + 1 == path_.size()) frame = outside; // a path that is too long loses its middle
        path_[steps_++] = *frame;
        if (frame == outside) return;
    }
}

void Check::refuse()
{
    if (!hasFailed_) raisePending();
    *hasFailed_ = true;
}

void Check::raisePending()
{
    if (pending_.row == Row::noMessage) unwind(VYR_RC_CONSTRAINT_VIOLATED);
    for (std::size_t i = 1; i < steps_; ++i) path_[i - 1].parent = &path_[i];
    const Restore frames{world.frames, steps_ != 0 ? path_.data() : world.frames};
    const Restore detail{world.cstrDetail, pending_.detail.address()};
    world.cstrMsgIndex = static_cast<std::uint32_t>(pending_.row);
    raise(world, pending_.row, pending_.detail);
}

} // namespace vyr

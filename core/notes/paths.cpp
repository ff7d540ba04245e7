#include "core/notes/paths.hpp"

#include <utility>

#include "vyr/world_block.h"

namespace vyr {
namespace {

bool isSameStep(const VyrFrame& a, const VyrFrame& b)
{
    return a.field == b.field && a.type == b.type && a.number == b.number && a.kind == b.kind;
}

} // namespace

VyrFrame* Paths::keep(const VyrGlobal& world)
{
    now_.clear();
    const VyrFrame* around = world.block->outerFrames;
    for (const VyrFrame* frame = world.frames; frame && frame != start_; frame = frame->parent) {
        if (frame->kind == VYR_FRAME_TOP && around) frame = std::exchange(around, nullptr);
        now_.push_back(frame);
    }

    std::size_t shared = 0;
    while (shared < last_.size() && shared < now_.size() && isSameStep(*last_[shared], *now_[now_.size() - 1 - shared]))
        ++shared;
    last_.resize(shared);
    for (std::size_t step = shared; step < now_.size(); ++step) {
        VyrFrame& copy = frames_.emplace_back(*now_[now_.size() - 1 - step]);
        copy.parent = last_.empty() ? start_ : last_.back();
        last_.push_back(&copy);
    }
    return last_.empty() ? start_ : last_.back();
}

void Paths::continueFrom(VyrFrame* kept)
{
    start_ = kept;
    last_.clear();
}

void Paths::shorten(std::size_t steps)
{
    for (; frames_.size() > steps; frames_.pop_back())
        if (!last_.empty() && last_.back() == &frames_.back()) last_.pop_back();
}

void Paths::clear()
{
    frames_.clear();
    continueFrom(nullptr);
}

} // namespace vyr

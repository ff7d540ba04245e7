#include "core/notes/paths.hpp"

#include <functional>
#include <utility>

#include "vyr/world_block.h"

namespace vyr {
namespace {

bool isElement(const VyrFrame& frame) { return frame.kind == VYR_FRAME_ELEMENT; }

} // namespace

std::size_t Paths::Hash::operator()(const VyrFrame& frame) const
{
    constexpr std::size_t factor = 1'000'003;
    std::size_t hash = std::hash<const void*>{}(frame.parent);
    hash = hash * factor + std::hash<const void*>{}(frame.field);
    hash = hash * factor + std::hash<const void*>{}(frame.type);
    return hash * factor + static_cast<std::size_t>(isElement(frame) ? 0 : frame.number);
}

bool Paths::Equal::operator()(const VyrFrame& a, const VyrFrame& b) const
{
    return a.parent == b.parent && a.field == b.field && a.type == b.type && a.kind == b.kind &&
           (a.number == b.number || isElement(a));
}

Paths::Path Paths::keep(const VyrGlobal& world)
{
    now_.clear();
    const VyrFrame* around = world.block->outerFrames;
    for (const VyrFrame* frame = world.frames; frame && frame != start_.innermost; frame = frame->parent) {
        if (frame->kind == VYR_FRAME_TOP && around) frame = std::exchange(around, nullptr);
        now_.push_back(*frame);
    }
    // The innermost value has no components yet: what its frame names is left over from the value before it.
    if (!now_.empty()) now_.front() = {nullptr, nullptr, now_.front().type, 0, VYR_FRAME_FIELD};

    last_.resize(now_.size());
    Path path = start_;
    for (std::size_t depth = 0; depth < now_.size(); ++depth) {
        VyrFrame& frame = now_[now_.size() - 1 - depth];
        frame.parent = path.innermost;
        path = last_[depth] = inside(path, frame, last_[depth]);
    }
    return path;
}

// last: where the path before this one was at that depth.
Paths::Path Paths::inside(const Path& path, const VyrFrame& frame, const Path& last)
{
    Path inner{last.innermost, path.element};
    // A frame's number may change: it is no part of the key.
    if (!last.innermost || !Equal{}(*last.innermost, frame))
        inner.innermost = const_cast<VyrFrame*>(&*frames_.insert(frame).first);
    if (!isElement(frame)) return inner;

    const Element element{path.element, frame.number};
    const bool isLast = last.element < elements_.size() && elements_[last.element] == element;
    if (!isLast) elements_.push_back(element);
    inner.element = isLast ? last.element : static_cast<std::uint32_t>(elements_.size() - 1);
    return inner;
}

VyrFrame Paths::open(const Path& path)
{
    std::uint32_t element = path.element;
    for (VyrFrame* frame = path.innermost; frame && element != none; frame = frame->parent) {
        if (!isElement(*frame)) continue;
        frame->number = elements_[element].number;
        element = elements_[element].around;
    }
    return *path.innermost;
}

void Paths::shorten(std::size_t elements)
{
    if (elements < elements_.size()) elements_.resize(elements);
}

void Paths::clear()
{
    elements_.clear();
    last_.clear();
    start_ = {};
}

} // namespace vyr

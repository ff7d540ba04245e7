/*
 * Turns the live chain of frames into a compact path and back. Saving walks outwards from the
 * innermost value, then rebuilds the chain from the outside in, sharing equal frames in a set and
 * listing element numbers apart. Opening writes those numbers back into the shared frames, so
 * these show one opened path at a time.
 */
#include "core/notes/paths.hpp"

#include <functional>
#include <new>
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

inline bool Paths::Equal::operator()(const VyrFrame& a, const VyrFrame& b) const
{
    return a.parent == b.parent && a.field == b.field && a.type == b.type && a.kind == b.kind &&
           (a.number == b.number || isElement(a));
}

Paths::Path Paths::keep(const VyrGlobal& world)
{
    now_.clear();
    const VyrFrame* outer = world.block->outerFrames;
    for (const VyrFrame* frame = world.frames->parent; frame && frame != start_.around; frame = frame->parent) {
        // The frames of the enclosing call replace the top frame just once; without the exchange,
        // a top frame among them would start the walk over again without end.
        if (frame->kind == VYR_FRAME_TOP && outer) frame = std::exchange(outer, nullptr);
        now_.push_back(frame);
    }

    last_.resize(now_.size());
    Path path = start_;
    for (std::size_t depth = 0; depth < now_.size(); ++depth) {
        const VyrFrame& frame = *now_[now_.size() - 1 - depth];
        // The parent is the shared frame, not the live one, so comparing parent pointers compares
        // the whole path outside.
        path = last_[depth] = inside(path, {path.around, frame.field, frame.type, frame.number, frame.kind}, last_[depth]);
    }
    return path;
}

// last: where the path before this one was at that depth.
inline Paths::Path Paths::inside(const Path& path, const VyrFrame& frame, const Path& last)
{
    Path inner{last.around, path.element};
    // The number of an element is no part of the key, so it may change.
    if (!last.around || !Equal{}(*last.around, frame)) [[unlikely]]
        inner.around = const_cast<VyrFrame*>(&*frames_.insert(frame).first);
    if (!isElement(frame)) return inner;
    if (frame.number == 1 && path.element < mostFirst) return {inner.around, path.element + first};

    const Element element{path.element, frame.number};
    // Indexes in last_ may be stale after shorten() or clear(), so both the range and the content
    // are checked.
    const bool isLast = last.element < elements_.size() && elements_[last.element] == element;
    if (!isLast) {
        if (elements_.size() == none) throw std::bad_alloc{}; // a message of some GB may have more than there are numbers for
        elements_.push_back(element);
    }
    inner.element = isLast ? last.element : static_cast<std::uint32_t>(elements_.size() - 1);
    return inner;
}

VyrFrame Paths::open(const Path& path, const VyrTypeEntry& type)
{
    std::uint32_t element = path.element;
    // With an element of 3 + 2 * first, the two innermost element frames get number 1, the next
    // one gets that of elements_[3], and the around of that entry leads further out until none is
    // left.
    for (VyrFrame* frame = path.around; element != none; frame = frame->parent) {
        if (!isElement(*frame)) continue;
        if (element >= first) {
            frame->number = 1;
            element -= first;
        } else {
            frame->number = elements_[element].number;
            element = elements_[element].around;
        }
    }
    return {path.around, nullptr, &type, 0, VYR_FRAME_FIELD};
}

void Paths::shorten(std::size_t elements)
{
    if (elements < elements_.size()) elements_.resize(elements);
}

void Paths::clear()
{
    elements_.clear();
    start_ = {};
}

} // namespace vyr

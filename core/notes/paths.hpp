// The ways to values that are decoded later, for the messages of what goes wrong there.
//
// Ways to values that lie near each other differ in their last steps only, and share the others: what is kept grows with the
// steps that a decoder takes, not with how deep the values lie.
#pragma once

#include <deque>
#include <vector>

#include "vyr/world.h"

namespace vyr {

class Paths
{
public:
    // A copy of the frames that the world has now, including those of the calls around a nested one. Good until clear.
    VyrFrame* keep(const VyrGlobal& world);

    // The frames that come next continue this kept one, so they share it and all that leads to it.
    void continueFrom(VyrFrame* kept);

    // Of all kept ways together.
    std::size_t steps() const { return frames_.size(); }
    void shorten(std::size_t steps);
    void clear();

private:
    std::deque<VyrFrame> frames_;
    VyrFrame* start_ = nullptr;
    std::vector<VyrFrame*> last_; // the way kept last, from start_ inwards
    std::vector<const VyrFrame*> now_;
};

} // namespace vyr

// Saved frame paths of values that are decoded later, for the error messages of that later decode.
//
// Paths of neighbouring values share their common prefix, so memory grows with the frames that a decoder enters, not with the
// depth of each value.
#pragma once

#include <deque>
#include <vector>

#include "vyr/world.h"

namespace vyr {

class Paths
{
public:
    // Copies the world's current frames, including those of the calls around a nested one. Valid until clear().
    VyrFrame* keep(const VyrGlobal& world);

    // Makes a saved frame the common prefix of the paths that are saved next.
    void continueFrom(VyrFrame* kept);

    // The number of frames in all saved paths.
    std::size_t steps() const { return frames_.size(); }
    void shorten(std::size_t steps);
    void clear();

private:
    std::deque<VyrFrame> frames_;
    VyrFrame* start_ = nullptr;
    std::vector<VyrFrame*> last_; // the path saved last, from start_ inwards
    std::vector<const VyrFrame*> now_;
};

} // namespace vyr

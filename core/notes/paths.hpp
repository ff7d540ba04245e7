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

    void clear();

private:
    std::deque<VyrFrame> frames_;
    std::vector<VyrFrame*> last_; // the way kept last, outermost first
    std::vector<const VyrFrame*> now_;
};

} // namespace vyr

#include "coder/encode/encode_call.hpp"

#include <utility>

#include "coder/encode/contained.hpp"

namespace vyr {

void EncodeCall::cleanUp()
{
    if (stage_ == Stage::opening) world.decFlags = outerDecFlags_;
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
    if (stage_ == Stage::walking) memory::endValueWalk(world, value_);
    // The encoding was complete, but the end of its trace could not be printed.
    const bool isFinished = stage_ == Stage::walking && !blocks.isOpen;
    if (isFinished && blocks.handle && !buffer_.value) memory::freeBuf(world, std::exchange(blocks.handle, nullptr));
    blocks.discard(world);
    dropContainedEncoding(world);
}

} // namespace vyr

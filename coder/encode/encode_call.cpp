#include "coder/encode/encode_call.hpp"

#include "coder/encode/contained.hpp"

namespace vyr {

void EncodeCall::cleanUp()
{
    if (stage_ == Stage::opening) world.decFlags = outerDecFlags_;
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
    if (stage_ == Stage::walking) memory::endValueWalk(world, value_);
    blocks.discard(world);
    dropContainedEncoding(world);
}

} // namespace vyr

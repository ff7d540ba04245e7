#include "coder/encode/encode_call.hpp"

#include "coder/encode/contained.hpp"

namespace vyr {

void EncodeCall::cleanUp()
{
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
    if (isWalking_) memory::endValueWalk(world, value_);
    blocks.discard(world);
    dropContainedEncoding(world);
}

} // namespace vyr

#include "coder/encode/encode_call.hpp"

#include "coder/encode/contained.hpp"
#include "core/base/undo.hpp"

namespace vyr {

[[gnu::always_inline]] inline void EncodeCall::encode(Call& call, Step write)
{
    type = &resolvePdu(world, pdu);
    call.top.number = pdu;
    flags = call.flags = allowedFlags(world, call.flags);
    isNested = call.nested;
    const Restore encFlags{world.encFlags, flags}; // nested calls go by them as well
    checkConstraints(call, pdu, value_, rules_.isChecked);

    isForward = !rules_.writesForward || rules_.writesForward(world, *type, flags);
    blocks.begin(call, isForward);
    isWalking_ = true;
    place =
        static_cast<const std::uint8_t*>(memory::beginValueWalk(world, value_, static_cast<std::uint32_t>(placeSize(*type))));
    {
        const Frame frame{world, *type};
        write(call);
    }
    if (!blocks.isCounted) buffer_.value = static_cast<unsigned char*>(blocks.handle);
    memory::endValueWalk(world, value_);
}

void EncodeCall::cleanUp()
{
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
    if (isWalking_) memory::endValueWalk(world, value_);
    blocks.discard(world);
    dropContainedEncoding(world);
}

int EncodeCall::runSteps(std::uint32_t callFlags, Step write, Step failed)
{
    return runCall(
        world, {rules_.registry, Direction::encode}, callFlags, [&](Call& call) { encode(call, write); },
        [&](Call& call) {
            buffer_.length = 0;
            failed(call);
            cleanUp();
        });
}

} // namespace vyr

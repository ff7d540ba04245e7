// Compressing and expanding existing encodings.
#include <optional>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "core/world/program_settings.hpp"
#include "streams/block_io.hpp"
#include "vyr/compression.h"
#include "vyr/memory.h"

using namespace vyr;

namespace {

// Opening an input under COMPRESS converts it, so all that remains is to copy it out.
int copyConverted(VyrGlobal& world, const VyrBuf& from, VyrBuf& to, Direction direction)
{
    // An empty input may have a null address; only a null address with a length is refused.
    if (!from.value && from.length != 0) return VYR_RC_BAD_ARGUMENT;
    if (world.memMgr && world.memMgr->chainKind != 0) return VYR_RC_BAD_REPRESENTATION;
    if (vyrTestObj(&world, from.value) != VYR_OBJECT_NONE || vyrTestObj(&world, to.value) != VYR_OBJECT_NONE)
        return VYR_RC_BAD_REPRESENTATION;

    static constexpr CallKind kind{Registry::compression, Direction::service, Trap::unlessRefused};
    const bool expands = direction == Direction::decode;
    const std::uint32_t flags = serviceFlags(world);
    // Read while decFlags still has the caller's value: RESTRAIN is the one caller's flag that
    // expanding keeps, and the Restore below replaces the rest.
    const std::uint32_t restrain = world.decFlags & RESTRAIN;
    const KeepSettings settings{world};
    // COMPRESS goes into the flags of one direction only: encFlags when compressing, decFlags when
    // expanding. The other side gets TRAPPING alone.
    const Restore encFlags{world.encFlags, expands ? TRAPPING : TRAPPING | std::uint32_t{COMPRESS}};
    const Restore decFlags{world.decFlags, expands ? TRAPPING | COMPRESS | restrain : TRAPPING};
    const Restore blockSize{world.blockSize, from.length};
    free_ext_errMsg(&world);
    world.errMsg[0] = '\0';

    // Declared outside the two lambdas, because the failure handler has to end the same input and
    // output that the first one started.
    BlockInput input{world, from};
    BlockOutput output{world, to};
    return runCall(
        world, kind, flags,
        [&](Call&) {
            world.decoding = world.callerIsDecoder = expands;
            world.firstError = 0;
            world.pduNumber = 0;
            memory::beginCall(world);
            input.open();
            // Until here the block size was the length of the source. From now on it is the size
            // of the first converted block, so this has to stand between open, which yields that
            // block, and begin, which starts the output.
            world.blockSize = static_cast<std::uint32_t>(input.block().size());
            output.begin();
            for (BlockInput::Block block = input.block(); !block.empty(); block = input.next()) output.put(block);
            output.finish();
            input.close();
            memory::endCall(world);
        },
        [&](Call&) {
            // The failure may have come before open or begin. Both calls check their own flag, so
            // an input or output that was never started is not passed to the manager.
            output.discard();
            input.close();
            memory::endCall(world);
        });
}

// Seven bits an octet, the most significant first; 0x80 says that more follow.
std::optional<std::uint32_t> takePrefixNumber(VyrBuf& octets)
{
    // For 0x81 0x05 the first octet gives 1 and says that more follow; the second gives 1 << 7 | 5
    // = 133 and ends the number, and octets moves on by 2.
    std::uint32_t number = 0;
    for (std::uint32_t index = 0; index < octets.length && index < 5; ++index) {
        const std::uint8_t octet = octets.value[index];
        number = number << 7 | (octet & 0x7F);
        if (octet & 0x80) continue;
        octets = {octets.length - index - 1, octets.value + index + 1};
        return number;
    }
    // The octets ran out within a number, or five in a row said that more follow. octets is
    // unchanged then.
    return std::nullopt;
}

} // namespace

int vyrCompress(VyrGlobal* world, VyrBuf* input, VyrBuf* output, int flag)
{
    if (!world || !input || !output || flag < 0) return VYR_RC_BAD_ARGUMENT;
    return flag ? VYR_RC_BAD_REPRESENTATION : copyConverted(*world, *input, *output, Direction::encode);
}

// Only the low octet of the flag counts.
int vyrUnCompress(VyrGlobal* world, VyrBuf* input, VyrBuf* output, int flag)
{
    if (!world || !input || !output) return VYR_RC_BAD_ARGUMENT;
    // 0x100 counts as 0 and is accepted, 0x101 is refused. vyrCompress differs: it looks at the
    // whole flag and calls a negative one a bad argument.
    return flag & 0xFF ? VYR_RC_BAD_REPRESENTATION : copyConverted(*world, *input, *output, Direction::decode);
}

int vyrSkipCompressionPrefix(VyrGlobal* world, VyrBuf* encoding, std::uint32_t* plainLength, std::uint32_t* compressedLength)
{
    if (!world || !encoding || !encoding->value || encoding->length == 0) return VYR_RC_BAD_ARGUMENT;
    if (vyrTestObj(world, encoding->value) != VYR_OBJECT_NONE) return VYR_RC_BAD_REPRESENTATION;
    // Works on a copy, so that encoding stays as it was when either number is invalid.
    // *plainLength may already be written by then.
    VyrBuf rest = *encoding;
    // The order is that of the prefix: plain length first, then compressed length. A null address
    // skips the number without storing it.
    for (std::uint32_t* const length : {plainLength, compressedLength}) {
        const auto number = takePrefixNumber(rest);
        if (!number) return VYR_RC_INVALID_ENCODING;
        if (length) *length = *number;
    }
    *encoding = rest;
    return 0;
}

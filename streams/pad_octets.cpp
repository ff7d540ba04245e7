/*
 * Skips leading padding in an encoding, block by block, and leaves the caller's buffer naming what
 * follows. vyrSkipPadBytes checks its arguments, sets decoding flags and hands runCall two
 * functions: one opens the input and scans it, the other looks at the code of a call that went
 * wrong. Both finish through end, which closes the input at the offset that skip has left in used.
 */
#include <algorithm>
#include <cstdint>

#include "core/base/access.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "streams/block_io.hpp"
#include "vyr/coding.h"

using namespace vyr;

namespace {

constexpr std::uint32_t socketReadFailed = 15; // a detail of Row::memoryManagerFailed

int failWithCode(VyrGlobal* world, int row, const void* detail)
{
    // Kept for the second function in vyrSkipPadBytes, which tells a failed socket read by this
    // number.
    if (static_cast<Row>(row) == Row::memoryManagerFailed && detail) world->cstrMsgIndex = load<std::uint32_t>(detail);
    return failSilently(world, row, detail);
}

// Goes to the first octet that is no padding, and sets used to where it lies in its block.
void skip(VyrGlobal& world, BlockInput& input, std::uint8_t padding, std::uint32_t& used)
{
    // used counts within the current block alone: with padding 00 and the blocks 00 00 and 00 30
    // it ends as 1.
    for (BlockInput::Block block = input.block();; block = input.next()) {
        const auto other = std::ranges::find_if(block, [=](std::uint8_t octet) { return octet != padding; });
        used = static_cast<std::uint32_t>(other - block.begin());
        if (other != block.end()) return;
        // find_if gives end() for an empty block too, so the end of the input shows here and not
        // above.
        if (block.empty()) raise(world, Row::endOfInput);
    }
}

} // namespace

int vyrSkipPadBytes(VyrGlobal* world, VyrBuf* encoding, int padOctet)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!encoding || !encoding->value) return VYR_RC_NULL_IN_INPUT;
    if (encoding->length > INT32_MAX) return VYR_RC_BAD_ARGUMENT;

    static constexpr CallKind kind{Registry::skipPadBytes, Direction::service, Trap::unlessRefused, failWithCode};
    const std::uint32_t flags = serviceFlags(*world);
    // The application's input file is meant when it is open. Between compressed messages padding is not compressed.
    const Restore decFlags{world->decFlags, (world->decFlags | SMART_POINTER) & ~std::uint32_t{COMPRESS}};
    const Restore preset{world->presetDecFlags, static_cast<std::uint16_t>(world->presetDecFlags | VYR_PRESET_UPDATE_INPUT)};

    BlockInput input{*world, *encoding};
    std::uint32_t used = 0;
    auto end = [&](Call&) {
        void* rest = nullptr;
        const std::int32_t left = input.close(used, &rest);
        // A negative result leaves the caller's buffer as it was.
        if (left >= 0) *encoding = {static_cast<std::uint32_t>(left), static_cast<unsigned char*>(rest)};
        memory::endCall(*world);
    };
    return runCall(
        *world, kind, flags,
        [&](Call& call) {
            world->decoding = world->callerIsDecoder = 1;
            // A 15 left from an earlier call would otherwise turn another serious error into a
            // timeout.
            world->cstrMsgIndex = 0;
            world->pduNumber = 0;
            memory::beginCall(*world);
            input.open();
            skip(*world, input, static_cast<std::uint8_t>(padOctet), used);
            end(call);
        },
        [&](Call& call) {
            if (call.code == VYR_RC_SERIOUS_ERROR && world->cstrMsgIndex == socketReadFailed)
                call.code = VYR_RC_SOCKET_READ_TIMEOUT;
            end(call);
        });
}

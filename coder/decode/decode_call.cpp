#include "coder/decode/decode_call.hpp"

#include <utility>

#include "coder/trace/record.hpp"
#include "core/memory/manager.hpp"

namespace vyr {

void DecodeCall::cleanUp(Call& call, Input* input, Step destroyDecoder)
{
    restoreFlags();
    if (world.firstError) call.code = static_cast<int>(world.firstError); // the first message tells best what is wrong

    // The rest must be done even if the input fails to close: the decoder owns call blocks, which end with the call.
    if (input && attempt([&] { closeInput(*input); }) != 0) call.code = VYR_RC_SERIOUS_ERROR;
    destroyDecoder(call);
    forgetPosition();
    if (call.nested) return;
    vyrFreeScopeStack(&world);
    vyrCloseDecodeContaining(&world);
    vyrFreeEncodedTypesList(&world, 0);
    if (!std::exchange(ownsValue_, false)) return;
    memory::freePartial(world, identified_, value_);
    world.reportedLength = world.decLength = memory::memoryUsed(world, &value_);
    if (!(call.flags & BUFFER_PROVIDED)) value_ = nullptr;
}

void traceTotal(DecodeCall& call)
{
    if (call.has(DEBUGPDU) && !call.isNested) traceTotal(call.world, call.octetsRead);
}

// What an open type holds is never compressed.
StoredInput::StoredInput(VyrGlobal& world, Input& input, void*& encoding, std::uint32_t& length, std::uint32_t flags)
    : settings_{world},
      state_{world.block->state, world.block->state | (world.decFlags & COMPRESS ? VYR_STATE_STORED_ENCODING : 0)},
      decFlags_{world.decFlags, world.decFlags & ~std::uint32_t{COMPRESS}},
      input_{input},
      encoding_{encoding},
      length_{length}
{
    world.block->keepEncoding = 0;
    const Restore object{world.decFlags, (world.decFlags & ~std::uint32_t{SMART_POINTER}) | (flags & SMART_POINTER)};
    input.open(encoding, length);
}

void StoredInput::close() const
{
    const std::int32_t left = input_.close(&encoding_);
    length_ = left < 0 ? 0 : static_cast<std::uint32_t>(left);
}

} // namespace vyr

#include "coder/decode/decode_call.hpp"

#include <cstdlib>
#include <utility>

#include "coder/decode/budgets.hpp"
#include "coder/decode/relations.hpp"
#include "core/memory/manager.hpp"
#include "vyr/settings.h"

namespace vyr {

[[gnu::always_inline]] inline void DecodeCall::checkArguments() const
{
    const bool isIdentified = pdu_ == 0 && rules_.identifiesPdu && rules_.identifiesPdu(world);
    if (takesTypeIndex() ? !findPdu(world, *world.walkTable, pdu_)
                         : !isIdentified && !findContentsPdu(world, *world.walkTable, pdu_))
        raise(world, Row::badPduNumber, pdu_);
    if (isNested) return;

    const auto requireSize = [&](std::uint32_t size) {
        if (size > INT32_MAX) raise(world, Row::negativeLength, static_cast<std::int32_t>(size));
    };
    if (has(BUFFER_PROVIDED)) requireSize(world.decLength);
    if (!buffer_.value) raise(world, Row::nullArgument);
    requireSize(buffer_.length);
}

// Input that the application has opened as a file belongs to the outermost call, and to the open types that it decodes later.
[[gnu::always_inline]] inline void DecodeCall::openInput()
{
    const bool isDeferred = (world.block->state & VYR_STATE_DEFERRED_NESTED) && has(SMART_POINTER);
    const std::uint32_t object = !isNested || isDeferred ? SMART_POINTER : 0;
    const Restore decFlags{world.decFlags, world.decFlags | object};
    input_->open(buffer_.value, buffer_.length);
}

[[gnu::always_inline]] inline void DecodeCall::beginValue()
{
    const std::uint32_t room = std::exchange(world.decLength, 0);
    const bool isInArea = has(BUFFER_PROVIDED);
    memory::beginDecodeMemory(world, isInArea ? value_ : nullptr, isInArea ? room : buffer_.length,
                              has(RESTRAIN) ? &room : nullptr);
    ownsValue_ = true;
    if (!isInArea) value_ = nullptr;
    resetBudgets(world, buffer_.length, isInArea || has(RESTRAIN) ? room : noMemoryLimit);
}

const VyrTypeEntry& DecodeCall::identified(int pdu)
{
    if (takesTypeIndex()) pdu = pdu_;
    identified_ = call_->top.number = world.pduNumber = pdu;
    type = (takesTypeIndex() ? findPdu : findContentsPdu)(world, *world.walkTable, pdu);
    if (!type) raise(world, Row::badPduNumber, pdu);
    return *type;
}

[[gnu::always_inline]] inline void DecodeCall::closeInput(Call& call, const Steps& steps)
{
    if (Input* const input = std::exchange(input_, nullptr); input && input->isOpen()) {
        octetsRead = input->position();
        void* behind = nullptr;
        const std::int32_t left = input->close(&behind);
        world.bytesRead = left < 0 ? UINT32_MAX : static_cast<std::uint32_t>(std::abs(std::int64_t{buffer_.length} - left));
        if (left >= 0 && world.presetDecFlags & VYR_PRESET_UPDATE_INPUT)
            buffer_ = {static_cast<std::uint32_t>(left), static_cast<unsigned char*>(behind)};
    }
    steps.end(call);
    if (!call.nested) world.block->errorLine = world.block->errorColumn = 0;
}

[[gnu::always_inline]] inline void DecodeCall::decode(Call& call, const Steps& steps)
{
    call_ = &call;
    flags = call.flags = allowedFlags(world, call.flags);
    isNested = call.nested;
    world.bytesRead = 0;
    vyrResetNesting(&world);
    if (!takesTypeIndex()) pdu_ = pduToDecode(world, pdu_);
    checkArguments();

    const bool isRelaxed = has(VYR_RELAXED) && world.encRules != VYR_DER && world.encRules != VYR_CER;
    world.internalFlags = (world.internalFlags & ~std::uint32_t{VYR_IF_RELAXED}) | (isRelaxed ? VYR_IF_RELAXED : 0);
    if (has(DEBUGPDU)) world.internalFlags |= VYR_IF_TRACING;
    const Restore decFlags{world.decFlags};
    const Restore nestedFlags{world.nestedDecFlags, flags & ~std::uint32_t{STRICT_CONSTRAINT_CHECKING}};

    steps.begin(call);
    openInput();
    if (!isNested) beginValue();
    steps.decode(call);
    pdu_ = call.top.number = world.pduNumber = identified_;
    closeInput(call, steps);

    if (!isNested && followsRelations(world)) rules_.decodesWaiting ? decodeOpenTypes(world) : vyrFreeScopeStack(&world);
    if (world.firstError) unwind(static_cast<int>(world.firstError));
    if (rules_.finished) rules_.finished(*this);
    checkConstraints(call, pdu_, value_, rules_.isChecked);
    if (isNested) return;

    const bool hasNotes = world.block->notes != nullptr;
    if (hasNotes) vyrCloseDecodeContaining(&world);
    world.decLength = memory::memoryUsed(world, &value_);
    ownsValue_ = false;
    if (hasNotes) vyrFreeEncodedTypesList(&world, 1);
}

// The first message of a call tells best what is wrong with its input.
void DecodeCall::cleanUp(Call& call, const Steps& steps)
{
    if (world.firstError) call.code = static_cast<int>(world.firstError);
    closeInput(call, steps);
    if (call.nested) return;
    vyrFreeScopeStack(&world);
    vyrCloseDecodeContaining(&world);
    vyrFreeEncodedTypesList(&world, 0);
    if (!std::exchange(ownsValue_, false)) return;
    memory::freePartial(world, identified_, value_);
    world.decLength = memory::memoryUsed(world, &value_);
    if (!(call.flags & BUFFER_PROVIDED)) value_ = nullptr;
}

int DecodeCall::runSteps(std::uint32_t callFlags, const Steps& steps)
{
    return runCall(
        world, {rules_.registry, Direction::decode}, callFlags, [&](Call& call) { decode(call, steps); },
        [&](Call& call) { cleanUp(call, steps); });
}

// What an open type holds is never compressed.
StoredInput::StoredInput(VyrGlobal& world, Input& input, void*& encoding, std::uint32_t& length, std::uint32_t flags)
    : state_{world.block->state, world.block->state | (world.decFlags & COMPRESS ? VYR_STATE_STORED_ENCODING : 0)},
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

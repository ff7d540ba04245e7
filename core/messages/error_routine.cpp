#include <span>
#include <string_view>
#include <utility>

#include "core/base/access.hpp"
#include "core/base/call_report.hpp"
#include "core/base/errors.hpp"
#include "core/messages/format.hpp"
#include "core/messages/keep_message.hpp"
#include "vyr/debug.h"
#include "vyr/flags.h"
#include "vyr/print.h"
#include "vyr/world_block.h"

namespace vyr {
namespace {

void tellHookObject(VyrGlobal& world, Row row, const void* detail)
{
    if (!world.errorHookObject) return;
    const KeepReport report{world};
    if (const auto hook = load<VyrErrorRoutine>(world.errorHookObject)) hook(&world, static_cast<int>(row), detail);
}

void dropMessageAside(VyrGlobal& world)
{
    if (world.block && world.block->message) world.libFree(std::exchange(world.block->message, nullptr));
}

// Writes the message of a row into the buffer, or into a block of the world's when it is longer. NULL: no memory for that.
const char* writeMessage(VyrGlobal& world, std::span<char> buffer, Row row, const void* detail)
{
    free_ext_errMsg(&world);
    dropMessageAside(world);
    const std::size_t needed = formatMessage(buffer, world, row, detail);
    if (needed <= buffer.size() || !world.block) return buffer.data();

    const std::size_t size = (needed + messageRoom - 1) / messageRoom * messageRoom;
    const auto grown = static_cast<char*>(world.libAlloc(size));
    if (!grown) return nullptr;
    world.block->extErrMsg = grown;
    formatMessage({grown, size}, world, row, detail);
    return grown;
}

void keepFirstCode(VyrGlobal& world, int code)
{
    const auto keep = [code](std::uint32_t& first) {
        if (first == 0) first = static_cast<std::uint32_t>(code);
    };
    switch (world.encRules) {
        case VYR_BER:
        case VYR_DER:
        case VYR_CER:
        case VYR_XER:
        case VYR_CXER:
        case VYR_EXER: return keep(world.firstError);
        case VYR_PER_ALIGNED:
        case VYR_PER_UNALIGNED: return keep(world.perFirstError);
    }
}

// A missing zlib has a code of its own.
int codeOf(Row row, const void* detail)
{
    const bool lacksZlib = row == Row::compressionFailed && detail && load<std::int64_t>(detail) == VYR_RC_NO_ZLIB;
    return lacksZlib ? VYR_RC_NO_ZLIB : codeOf(row);
}

void announce(VyrGlobal& world, Row row, int code, const char* text)
{
    if (world.internalFlags & VYR_IF_PRINT_ERRORS) {
        const KeepMessage message{world};
        vyrPrint(&world, "%s", message.safe(text));
    }
    keepFirstCode(world, code);
    if (!world.block) return;
    world.block->lastMessage = static_cast<std::uint32_t>(row);
    if (!world.block->errorHook) return;
    const KeepReport report{world};
    const KeepMessage message{world};
    world.block->errorHook(&world);
}

// Whether a call continues after a message: a BER decode that prints its messages reports as many as it can.
bool goesOn(const VyrGlobal& world, Row row)
{
    const bool ber = world.encRules == VYR_BER || world.encRules == VYR_DER || world.encRules == VYR_CER;
    const bool printing = (world.internalFlags & (VYR_IF_NO_POSITION | VYR_IF_PRINT_ERRORS)) == VYR_IF_PRINT_ERRORS;
    return ber && world.decoding == 1 && printing && !isSevere(row);
}

struct Verdict
{
    int code;
    bool endsCall;
};

// All that vyrDenError does, short of throwing.
[[gnu::noinline]] Verdict describe(VyrGlobal& world, Row row, const void* detail)
{
    tellHookObject(world, row, detail);
    if (row == Row::memoryManagerFailed && detail) world.cstrMsgIndex = load<std::uint32_t>(detail);

    char local[messageRoom];
    const std::span<char> buffer{world.msgBuf ? world.msgBuf : local, messageRoom};
    const char* const text = writeMessage(world, buffer, row, detail);
    const int code = codeOf(row, detail);
    if (text) announce(world, row, code, text);
    const bool inCall = world.errorRoutine != nullptr; // outside of calls there is nothing to end
    if (!text) return {VYR_RC_OUT_OF_MEMORY, inCall};
    if (!inCall || !goesOn(world, row)) return {code, inCall};
    setMessageAside(world);
    return {code, false};
}

// Calls the world's error routine. For the two routines of this file the caller throws instead, which leaves the unwinder fewer
// frames.
Verdict consultErrorRoutine(VyrGlobal& world, Row row, const void* detail)
{
    if (world.errorRoutine == vyrDenError) return describe(world, row, detail);
    if (!world.errorRoutine || world.errorRoutine == failSilently) return {codeOf(row), true};
    world.errorRoutine(&world, static_cast<int>(row), detail);
    return {codeOf(row), false};
}

} // namespace

void unwind(int code) { throw CallFailure{code}; }

void report(VyrGlobal& world, Row row, Detail detail)
{
    const Verdict verdict = consultErrorRoutine(world, row, detail.address());
    if (verdict.endsCall) throw CallFailure{verdict.code};
}

void raise(VyrGlobal& world, Row row, Detail detail)
{
    const Verdict verdict = consultErrorRoutine(world, row, detail.address());
    throw CallFailure{verdict.code};
}

int failSilently(VyrGlobal*, int row, const void*) { throw CallFailure{codeOf(static_cast<Row>(row))}; }

void announceMessage(VyrGlobal& world, Row row, Detail detail)
{
    free_ext_errMsg(&world);
    {
        const KeepMessage message{world};
        tellHookObject(world, row, detail.address());
    }
    dropMessageAside(world);
    announce(world, row, codeOf(row), world.errMsg);
}

void setMessageAside(VyrGlobal& world)
{
    dropMessageAside(world);
    const std::string_view text{vyrGetErrMsg(&world)};
    const auto copy = static_cast<char*>(world.libAlloc(text.size() + 1));
    if (copy) copy[text.copy(copy, text.size())] = '\0';
    world.block->message = copy;
}

void takeMessageBack(VyrGlobal& world)
{
    if (!world.block || !world.block->message) return;
    free_ext_errMsg(&world);
    world.block->extErrMsg = std::exchange(world.block->message, nullptr);
    world.errMsg[std::string_view{world.block->extErrMsg}.copy(world.errMsg, messageRoom - 1)] = '\0';
}

} // namespace vyr

using namespace vyr;

int vyrDenError(VyrGlobal* world, int number, const void* detail)
{
    const Row row = static_cast<Row>(number);
    if (!world) return codeOf(row);
    const Verdict verdict = describe(*world, row, detail);
    if (verdict.endsCall) throw CallFailure{verdict.code};
    return verdict.code;
}

int vyr_apiError(VyrGlobal* world, char* buffer, int number, int letter, const void* detail)
{
    const Row row = static_cast<Row>(number);
    if (!world || !buffer) return codeOf(row);

    free_ext_errMsg(world);
    const Letter coder{static_cast<char>(letter)};
    formatApiMessage({buffer, messageRoom}, coder, row, detail);
    const std::uint32_t flags = coder == Letter::decoder ? world->decFlags : world->encFlags;
    if ((flags & DEBUGPDU) || (world->block && (world->block->debugFlags & VYR_DEBUG_MESSAGES))) {
        const KeepReport report{*world};
        const KeepMessage message{*world};
        vyrPrint(world, "%s", message.safe(buffer));
    }
    return codeOf(row);
}

const char* vyrGetErrMsg(VyrGlobal* world)
{
    if (!world) return nullptr;
    const bool longer = world->block && world->block->extErrMsg && world->errMsg[0] != '\0';
    return longer ? world->block->extErrMsg : world->errMsg;
}

void free_ext_errMsg(VyrGlobal* world)
{
    if (!world || !world->block || !world->block->extErrMsg) return;
    world->libFree(world->block->extErrMsg);
    world->block->extErrMsg = nullptr;
}

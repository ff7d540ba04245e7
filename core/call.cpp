#include "core/call.hpp"

#include <cstdint>
#include <new>
#include <optional>

#include "core/memory.hpp"
#include "core/messages.hpp"
#include "core/undo.hpp"
#include "platform/fault_trap.hpp"
#include "vyr/link.h"

namespace vyr {

constinit thread_local Undo* Undo::innermost = nullptr;

namespace {

std::uint32_t settleTrapping(std::uint32_t flags, Trap trap)
{
    const bool traps = trap == Trap::onRequest ? (flags & VYR_TRAP_ACCESS_VIOLATIONS) != 0 : (flags & TRAPPING) == 0;
    return traps ? (flags & ~TRAPPING) | VYR_TRAP_ACCESS_VIOLATIONS : (flags & ~VYR_TRAP_ACCESS_VIOLATIONS) | TRAPPING;
}

// The world's words that belong to a call, for its length.
class CallWords
{
public:
    CallWords(Call& call, const CallKind& kind)
        : errorRoutine_{call.world.errorRoutine, kind.errorRoutine},
          frames_{call.world.frames, &call.top},
          walkTable_{call.world.walkTable, call.world.controlTable},
          internalFlags_{call.world.internalFlags}
    {
        VyrGlobal& world = call.world;
        world.internalFlags &=
            ~std::uint32_t{VYR_IF_FAULT_SEEN | VYR_IF_TRAP_ARMED | VYR_IF_TRACING | VYR_IF_PRINT_ERRORS | VYR_IF_NO_POSITION};
        if (call.traps()) world.internalFlags |= VYR_IF_TRAP_ARMED;
        if (call.flags & (DEBUGPDU | VYR_PRINT_MESSAGES)) world.internalFlags |= VYR_IF_PRINT_ERRORS;
        if (kind.coder()) {
            world.decoding = kind.direction == Direction::decode;
            world.callerIsDecoder = world.decoding;
            world.firstError = 0;
            world.perFirstError = 0;
            world.pduNumber = 0;
        }
        world.msgBuf = world.errMsg;
    }

private:
    Restore<VyrErrorRoutine> errorRoutine_;
    Restore<VyrFrame*> frames_;
    Restore<const VyrControlTable*> walkTable_;
    Restore<std::uint32_t> internalFlags_;
};

// What came of a step: it failed, or it returned a code of its own.
struct Outcome
{
    int code = 0;
    bool failed = false;
};

int failureCode(int code) { return code ? code : VYR_RC_SERIOUS_ERROR; }

// Runs a step under the trap of the call.
class TrappedStep
{
public:
    TrappedStep(Call& call, Step step) : call_{call}, step_{step}, undone_{Undo::mark()} {}

    int run()
    {
        const platform::Trapped trapped{[](void* self) {
                                            auto& mine = *static_cast<TrappedStep*>(self);
                                            mine.result_ = mine.step_(mine.call_);
                                        },
                                        [](void* self, int signal) { static_cast<TrappedStep*>(self)->describe(signal); },
                                        [](void* self) { Undo::runTo(static_cast<TrappedStep*>(self)->undone_); }, this};
        if (platform::runTrapped(trapped) == 0) return result_;

        VyrGlobal& world = call_.world;
        world.frames = &call_.top;
        if (world.errorRoutine == vyrDenError) announceMessage(world, Row::memoryFault);
        unwind(codeOf(Row::memoryFault));
    }

private:
    // Inside the signal handler, where the frames of the walk still stand.
    void describe(int signal)
    {
        VyrGlobal& world = call_.world;
        world.internalFlags |= VYR_IF_FAULT_SEEN;
        if (world.errorRoutine != vyrDenError) return;
        const std::int64_t detail = signal;
        formatMessage(world.errMsg, world, Row::memoryFault, &detail);
    }

    Call& call_;
    Step step_;
    Undo* undone_;
    int result_ = 0;
};

Outcome run(Call& call, Step step)
{
    try {
        return {call.traps() ? TrappedStep{call, step}.run() : step(call), false};
    } catch (const CallFailure& failure) {
        return {failureCode(failure.code), true};
    } catch (const std::bad_alloc&) {
        return {failureCode(attempt([&] { raise(call.world, Row::outOfMemory); })), true};
    }
}

} // namespace

int runSteps(VyrGlobal& world, const CallKind& kind, std::uint32_t flags, Step work, Step cleanUp)
{
    Call call{world, settleTrapping(flags, kind.trap), world.block && world.block->nestedCall != 0,
              VyrFrame{nullptr, nullptr, nullptr, 0, VYR_FRAME_TOP}};
    const CallWords words{call, kind};
    std::optional<Registration> registration;

    // A contained value is decoded on the world of the call around it, inside that call's use of the memory manager.
    const bool ownMemoryCall = kind.coder() && !(call.nested && kind.direction == Direction::decode);
    const int refused = attempt([&] {
        if (call.traps()) registration.emplace(world, kind.registry);
        if (kind.coder() && world.controlTable->version != VYR_TABLE_VERSION) {
            raise(world, Row::versionMismatch, VYR_TABLE_VERSION);
        }
        if (ownMemoryCall) memory::beginCall(world);
    });
    if (refused) return refused;

    auto endMemoryCall = [&](Call&) {
        if (ownMemoryCall) memory::endCall(world);
    };
    Outcome outcome = run(call, work);
    if (!outcome.failed) {
        const Outcome end = run(call, Step{endMemoryCall});
        return end.failed ? end.code : outcome.code;
    }
    const Outcome undone = run(call, cleanUp);
    const Outcome end = run(call, Step{endMemoryCall});
    return undone.failed || end.failed ? VYR_RC_SERIOUS_ERROR : outcome.code;
}

const VyrTypeEntry* findPdu(const VyrGlobal& world, const VyrControlTable& table, int pdu)
{
    const auto typeAt = [&](std::int64_t index) { return index < table.typeCount ? &table.types[index] : nullptr; };
    if (world.apiFlags & VYR_API_TYPE_INDEXES) return pdu >= 0 ? typeAt(pdu) : nullptr;
    if (pdu < 1) return nullptr;
    if (world.presetDecFlags & VYR_PRESET_TYPE_INDEXES) return typeAt(pdu);
    if (pdu > table.pduCount || table.pduMap[pdu - 1] == VYR_NO_TYPE) return nullptr;
    return typeAt(table.pduMap[pdu - 1]);
}

const VyrTypeEntry& resolvePdu(VyrGlobal& world, int pdu)
{
    const VyrWorldBlock* const block = world.block;
    world.pduNumber = block && block->nestedCall && block->pduOverride ? *block->pduOverride : pdu;
    const VyrTypeEntry* const type = findPdu(world, *world.walkTable, pdu);
    if (!type) raise(world, Row::badPduNumber, pdu);
    return *type;
}

void checkConstraints(Call& call, int pdu, const void* value)
{
    VyrGlobal& world = call.world;
    const VyrConstraintEntry constrain = pointerTbl.constrain;
    if (call.nested || (call.flags & NOCONSTRAIN) || !constrain) return;
    if (!(world.controlTable->flags & VYR_TABLE_CONSTRAINTS)) return;
    const Restore internalFlags{world.internalFlags, world.internalFlags | VYR_IF_NO_POSITION};
    constrain(&world, pdu, value, world.controlTable);
    if (world.block->freeScopeStack) world.block->freeScopeStack(&world);
}

} // namespace vyr

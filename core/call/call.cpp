#include "core/call/call.hpp"

#include <cstdint>
#include <new>
#include <optional>
#include <utility>

#include "core/base/undo.hpp"
#include "core/memory/manager.hpp"
#include "core/messages/format.hpp"
#include "platform/fault_trap.hpp"
#include "vyr/link.h"

namespace vyr {

constinit thread_local Undo* Undo::innermost = nullptr;

namespace {

std::uint32_t settleTrapping(std::uint32_t flags, Trap trap)
{
    const bool traps = (flags & VYR_TRAP_ACCESS_VIOLATIONS) || (trap == Trap::unlessRefused && !(flags & TRAPPING));
    return traps ? (flags & ~TRAPPING) | VYR_TRAP_ACCESS_VIOLATIONS : flags | TRAPPING;
}

// The world's words that belong to a call, for its length.
class CallWords : Undo
{
public:
    CallWords(Call& call, const CallKind& kind)
        : Undo{[](Undo& undo) { static_cast<CallWords&>(undo).putBack(); }},
          world_{call.world},
          errorRoutine_{world_.errorRoutine},
          frames_{world_.frames},
          walkTable_{world_.walkTable},
          internalFlags_{world_.internalFlags}
    {
        settle();
        VyrGlobal& world = world_;
        world.errorRoutine = kind.errorRoutine;
        world.frames = &call.top;
        world.walkTable = world.controlTable;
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
    ~CallWords()
    {
        settle();
        putBack();
    }

private:
    void putBack()
    {
        world_.errorRoutine = errorRoutine_;
        world_.frames = frames_;
        world_.walkTable = walkTable_;
        world_.internalFlags = internalFlags_;
    }

    VyrGlobal& world_;
    const VyrErrorRoutine errorRoutine_;
    VyrFrame* const frames_;
    const VyrControlTable* const walkTable_;
    const std::uint32_t internalFlags_;
};

// What a fault leaves to do wherever it happens.
class TrappedWork : public platform::Trapped
{
public:
    void undo() noexcept final { Undo::runTo(undone_); }

private:
    Undo* const undone_ = Undo::mark();
};

// A step of a call, run until it ends or faults.
class TrappedStep final : public TrappedWork
{
public:
    TrappedStep(Call& call, Step step) : call_{call}, step_{step} {}

    void run() override { result_ = step_(call_); }

    // The message of the coders names the way to the value, so it is written while the frames of the walk still stand.
    void describe(int signal) noexcept override
    {
        VyrGlobal& world = call_.world;
        world.internalFlags |= VYR_IF_FAULT_SEEN;
        if (!writesMessages_) return;
        const std::int64_t detail = signal;
        formatMessage(world.errMsg, world, Row::memoryFault, &detail);
        described_ = true;
    }

    int result() const { return result_; }
    bool described() const { return described_; }

private:
    Call& call_;
    Step step_;
    int result_ = 0;
    const bool writesMessages_ = call_.world.errorRoutine == vyrDenError;
    bool described_ = false;
};

// Tells everyone who wants to hear of a fault, with all the means that its handler lacked. The application's routines may fault
// in their turn; that changes nothing more.
class FaultReport final : public TrappedWork
{
public:
    FaultReport(VyrGlobal& world, int signal, bool described) : world_{world}, signal_{signal}, described_{described} {}

    void run() override
    {
        if (!described_) raise(world_, Row::memoryFault, signal_);
        announceMessage(world_, Row::memoryFault, signal_);
    }
    void describe(int) noexcept override {}

private:
    VyrGlobal& world_;
    int signal_;
    bool described_;
};

int runTrapped(Call& call, Step step)
{
    TrappedStep trapped{call, step};
    const int signal = platform::runTrapped(trapped);
    if (signal == 0) return trapped.result();

    call.world.frames = &call.top;
    FaultReport report{call.world, signal, trapped.described()};
    platform::runTrapped(report);
    unwind(codeOf(Row::memoryFault));
}

// What came of a step: it failed, or it returned a code of its own.
struct Outcome
{
    int code;
    bool failed;
};

Outcome failed(Call& call, int code)
{
    call.world.frames = &call.top;
    return {code ? code : VYR_RC_SERIOUS_ERROR, true};
}

// Inside another call that traps, a call does so too: a fault must not pass by its clean-up.
Outcome run(Call& call, Step step)
{
    try {
        return {call.traps() || platform::isTrapping() ? runTrapped(call, step) : step(call), false};
    } catch (const CallFailure& failure) {
        return failed(call, failure.code);
    } catch (const std::bad_alloc&) {
        call.world.frames = &call.top;
        return failed(call, attempt([&] { raise(call.world, Row::outOfMemory); }));
    }
}

} // namespace

int runSteps(VyrGlobal& world, const CallKind& kind, std::uint32_t flags, Step work, Step cleanUp)
{
    Call call{world, settleTrapping(flags, kind.trap), world.block && world.block->nestedCall != 0,
              VyrFrame{nullptr, nullptr, nullptr, 0, VYR_FRAME_TOP}};
    const CallWords words{call, kind};
    std::optional<Registration> registration;
    bool inMemoryCall = false;

    const int refused = attempt([&] {
        if (call.traps()) registration.emplace(world, kind.registry);
        if (!world.memMgr) unwind(VYR_RC_NO_MEMORY_MANAGER);
        if (!kind.coder()) return;
        if (world.controlTable->version != VYR_TABLE_VERSION) raise(world, Row::versionMismatch, VYR_TABLE_VERSION);
        // A contained value is decoded on the world of the call around it, inside that call's use of the memory manager.
        if (call.nested && kind.direction == Direction::decode) return;
        memory::beginCall(world);
        inMemoryCall = true;
    });
    if (refused) return refused;

    auto endMemoryCall = [&](Call&) {
        if (std::exchange(inMemoryCall, false)) memory::endCall(world);
    };
    auto allWork = [&](Call& running) {
        const int result = work(running);
        endMemoryCall(running);
        return result;
    };
    const Outcome outcome = run(call, Step{allWork});
    if (!outcome.failed) return outcome.code;

    call.code = outcome.code;
    const bool undone = !run(call, cleanUp).failed;
    const bool ended = !run(call, Step{endMemoryCall}).failed;
    return undone && ended ? call.code : VYR_RC_SERIOUS_ERROR;
}

} // namespace vyr

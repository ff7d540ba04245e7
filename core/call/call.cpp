#include "core/call/call.hpp"

#include <cstdint>
#include <exception>
#include <new>
#include <optional>

#include "core/base/undo.hpp"
#include "core/memory/manager.hpp"
#include "core/messages/format.hpp"
#include "core/messages/keep_message.hpp"
#include "platform/fault_trap.hpp"
#include "vyr/link.h"

namespace vyr {

constinit thread_local Undo* Undo::innermost = nullptr;

namespace {

// Work under a trap: after a fault, the Restore guards that it has made are run.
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

    // The coders' message names the path to the value, so it is written before the jump, while the walk's frames exist. While
    // a failure unwinds they may not: the BER decoder leaves its frames linked (ber/decode/level.hpp).
    void describe(int signal) noexcept override
    {
        VyrGlobal& world = call_.world;
        world.internalFlags |= VYR_IF_FAULT_SEEN;
        if (!writesMessages_) return;
        if (std::uncaught_exceptions() != unwinding_) world.frames = &call_.top;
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
    const int unwinding_ = std::uncaught_exceptions(); // also sets up the thread's storage for the signal handler's call
    bool described_ = false;
};

// Passes a fault to the error routine and the application's hooks, which the signal handler must not call. A second fault in
// one of them is ignored.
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

// The code that a step returned or failed with.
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

Outcome run(Call& call, Step step)
{
    try {
        return {platform::isTrapping() ? runTrapped(call, step) : step(call), false};
    } catch (const CallFailure& failure) {
        return failed(call, failure.code);
    } catch (const std::bad_alloc&) {
        return failed(call, reportOutOfMemory(call));
    }
}

// All steps of a call that traps. Each has a trap of its own; this one around them makes them share one installation of the
// signal handlers, which is what costs time.
class TrappingCall final : public TrappedWork
{
public:
    TrappingCall(Call& call, const CallKind& kind, Step work, Step cleanUp)
        : call_{call}, kind_{kind}, work_{work}, cleanUp_{cleanUp}
    {
    }

    void run() override
    {
        bool begun = false;
        auto work = [&](Call&) {
            call_.begin(kind_);
            begun = true;
            const int result = work_(call_);
            call_.end();
            return result;
        };
        Outcome outcome;
        try {
            outcome = vyr::run(call_, Step{work});
        } catch (...) {
            if (begun) cleanUpAfter(VYR_RC_SERIOUS_ERROR, call_, cleanUp_);
            throw;
        }
        if (outcome.failed && begun) outcome.code = cleanUpAfter(outcome.code, call_, cleanUp_);
        result_ = outcome.code;
    }
    void describe(int) noexcept override {}

    int result() const { return result_; }

private:
    Call& call_;
    const CallKind& kind_;
    Step work_;
    Step cleanUp_;
    int result_ = codeOf(Row::memoryFault);
};

} // namespace

int runTrappingCall(VyrGlobal& world, CallKind kind, std::uint32_t flags, Step work, Step cleanUp)
{
    Call call{world, kind, kind.traps(flags) ? (flags & ~TRAPPING) | VYR_TRAP_ACCESS_VIOLATIONS : flags | TRAPPING};
    std::optional<Registration> registration;
    if (call.traps()) {
        world.internalFlags |= VYR_IF_TRAP_ARMED;
        if (const int refused = attempt([&] { registration.emplace(world, kind.registry); })) return refused;
    }
    TrappingCall steps{call, kind, work, cleanUp};
    platform::runTrapped(steps);
    return steps.result();
}

int reportOutOfMemory(Call& call)
{
    call.world.frames = &call.top;
    return attempt([&] { raise(call.world, Row::outOfMemory); });
}

int cleanUpAfter(int code, Call& call, Step cleanUp)
{
    call.code = failed(call, code).code;
    takeMessageBack(call.world);
    const KeepMessage message{call.world};
    auto endCall = [](Call& failing) { failing.end(); };
    const auto isEnded = [&] { return !run(call, Step{endCall}).failed; };
    bool isUndone;
    try {
        isUndone = !run(call, cleanUp).failed;
    } catch (...) { // a routine that prints what is known of the failure, for instance
        isEnded();
        throw;
    }
    return isEnded() && isUndone ? call.code : VYR_RC_SERIOUS_ERROR;
}

} // namespace vyr

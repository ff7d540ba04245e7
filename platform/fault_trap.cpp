#include "platform/fault_trap.hpp"

#include <csetjmp>
#include <csignal>
#include <mutex>

namespace vyr::platform {
namespace {

struct Trap
{
    Trap* outer;
    const Trapped& what;
    enum
    {
        describing,
        undoing,
        jumping
    } next;
    sigjmp_buf entry;
};

// The handler reads this, so it must be reachable without allocation: initial-exec.
[[gnu::tls_model("initial-exec")]] thread_local Trap* innermost = nullptr;

// The handlers are the process's, so the first trap of all threads installs them and the last takes them away.
std::mutex armedLock;
int armed = 0;
struct sigaction savedSegv;
struct sigaction savedBus;

void passOn(int signal, siginfo_t* info, void* context)
{
    const struct sigaction& old = signal == SIGBUS ? savedBus : savedSegv;
    if (old.sa_flags & SA_SIGINFO) {
        old.sa_sigaction(signal, info, context);
    } else if (old.sa_handler != SIG_DFL && old.sa_handler != SIG_IGN) {
        old.sa_handler(signal);
    } else {
        // Returning repeats the fault, this time with the default action.
        struct sigaction standard = {};
        standard.sa_handler = SIG_DFL;
        sigaction(signal, &standard, nullptr);
    }
}

void onSignal(int signal, siginfo_t* info, void* context)
{
    Trap* const trap = innermost;
    if (!trap) return passOn(signal, info, context);
    // A second fault in one of these comes back here and goes on with the next.
    if (trap->next == Trap::describing) {
        trap->next = Trap::undoing;
        trap->what.describe(trap->what.argument, signal);
    }
    if (trap->next == Trap::undoing) {
        trap->next = Trap::jumping;
        trap->what.undo(trap->what.argument);
    }
    siglongjmp(trap->entry, signal);
}

void arm()
{
    const std::lock_guard guard{armedLock};
    if (armed++ > 0) return;
    struct sigaction action = {};
    action.sa_sigaction = onSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    sigemptyset(&action.sa_mask);
    sigaction(SIGSEGV, &action, &savedSegv);
    sigaction(SIGBUS, &action, &savedBus);
}

void disarm(int signal, const struct sigaction& saved)
{
    struct sigaction now;
    sigaction(signal, nullptr, &now);
    if ((now.sa_flags & SA_SIGINFO) && now.sa_sigaction == onSignal) sigaction(signal, &saved, nullptr);
}

void disarm()
{
    const std::lock_guard guard{armedLock};
    if (--armed > 0) return;
    disarm(SIGSEGV, savedSegv);
    disarm(SIGBUS, savedBus);
}

// Room for the handler, so that an exhausted stack can be reported as well.
class AlternateStack
{
public:
    AlternateStack()
    {
        stack_t mine = {};
        mine.ss_sp = room_;
        mine.ss_size = sizeof room_;
        sigaltstack(&mine, &old_);
    }
    ~AlternateStack() { sigaltstack(&old_, nullptr); }
    AlternateStack(const AlternateStack&) = delete;
    AlternateStack& operator=(const AlternateStack&) = delete;

private:
    char room_[64 * 1024];
    stack_t old_;
};

class Armed
{
public:
    explicit Armed(Trap& trap) : trap_{trap}
    {
        arm();
        innermost = &trap_;
    }
    ~Armed()
    {
        innermost = trap_.outer;
        disarm();
    }
    Armed(const Armed&) = delete;
    Armed& operator=(const Armed&) = delete;

private:
    Trap& trap_;
};

// Has no variable of its own that would have to survive the jump.
[[gnu::noinline]] int jumpPoint(Trap& trap)
{
    if (const int signal = sigsetjmp(trap.entry, 0)) return signal;
    trap.what.action(trap.what.argument);
    return 0;
}

int runArmed(const Trapped& trapped)
{
    Trap trap{innermost, trapped, Trap::describing, {}};
    const Armed armedNow{trap};
    return jumpPoint(trap);
}

[[gnu::noinline]] int runOutermost(const Trapped& trapped)
{
    const AlternateStack stack;
    return runArmed(trapped);
}

} // namespace

int runTrapped(const Trapped& trapped) { return innermost ? runArmed(trapped) : runOutermost(trapped); }

} // namespace vyr::platform

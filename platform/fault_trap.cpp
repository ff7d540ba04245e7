#include "platform/fault_trap.hpp"

#include <csetjmp>
#include <csignal>
#include <functional>
#include <mutex>
#include <utility>

namespace vyr::platform {

// The innermost trap of the thread that makes it, until a nested one is made.
struct Trap
{
    explicit Trap(Trapped& what) : outer{innermostTrap}, what{what} { innermostTrap = this; }
    ~Trap() { innermostTrap = outer; }
    Trap(const Trap&) = delete;
    Trap& operator=(const Trap&) = delete;

    Trap* const outer;
    Trapped& what;
    enum
    {
        describing,
        undoing,
        jumping
    } next = describing;
    sigjmp_buf entry; // set by jumpPoint
};

[[gnu::tls_model("initial-exec")]] constinit thread_local Trap* innermostTrap = nullptr;

namespace {

sigset_t setOf(auto... signals)
{
    sigset_t set;
    sigemptyset(&set);
    (sigaddset(&set, signals), ...);
    return set;
}

// Signal handlers are process-wide, so the first thread with a trap installs them and the last one removes them.
constinit std::mutex armedLock;
int armed = 0;
struct sigaction savedSegv;
struct sigaction savedBus;

// The signal that a thread is passing on. A handler may leave by a jump, so this can be out of date.
struct PassedOn
{
    const void* context;
    const void* frame;
};
[[gnu::tls_model("initial-exec")]] constinit thread_local PassedOn passedOn{};

// Whether the program's handler, called for this signal, calls ours: one that was installed while ours was in place takes it
// for the handler before it.
bool comesBack(const void* context, const void* frame)
{
    return passedOn.context == context && std::less{}(frame, passedOn.frame);
}

void passOn(int signal, siginfo_t* info, void* context, bool isFault)
{
    const struct sigaction& old = signal == SIGBUS ? savedBus : savedSegv;
    const void* const frame = __builtin_frame_address(0);
    if (!comesBack(context, frame)) {
        passedOn = {context, frame};
        if (old.sa_flags & SA_SIGINFO) return old.sa_sigaction(signal, info, context);
        if (old.sa_handler == SIG_IGN && !isFault) return;
        if (old.sa_handler != SIG_DFL && old.sa_handler != SIG_IGN) return old.sa_handler(signal);
    }

    // A fault repeats when the handler returns, now with the default action. A signal that was sent doesn't.
    struct sigaction standard = {};
    standard.sa_handler = SIG_DFL;
    sigaction(signal, &standard, nullptr);
    if (!isFault) raise(signal);
}

// A second fault in one of the steps comes back here and goes on with the next.
[[noreturn]] void leave(Trap& trap, int signal)
{
    if (trap.next == Trap::describing) {
        trap.next = Trap::undoing;
        trap.what.describe(signal);
    }
    if (trap.next == Trap::undoing) {
        trap.next = Trap::jumping;
        trap.what.undo();
    }
    siglongjmp(trap.entry, signal);
}

void onSignal(int signal, siginfo_t* info, void* context)
{
    const bool isFault = info->si_code > 0; // else somebody sent it, to see a core dump perhaps
    if (!innermostTrap || !isFault) return passOn(signal, info, context, isFault);
    leave(*innermostTrap, signal);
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

// A handler that the program installed in the meantime is put back. That is rare, so one system call both restores and asks.
void restoreHandler(int signal, const struct sigaction& saved)
{
    struct sigaction replaced;
    sigaction(signal, &saved, &replaced);
    const bool wasOurs = (replaced.sa_flags & SA_SIGINFO) && replaced.sa_sigaction == onSignal;
    if (!wasOurs) sigaction(signal, &replaced, nullptr);
}

void restoreHandlers()
{
    restoreHandler(SIGSEGV, savedSegv);
    restoreHandler(SIGBUS, savedBus);
}

void disarm()
{
    const std::lock_guard guard{armedLock};
    if (--armed == 0) restoreHandlers();
}

// ---- Forked processes ----
//
// Only the thread that forks lives on in the child. So it holds the lock meanwhile, and the traps of the others end.

void takeLock() { armedLock.lock(); }
void releaseLock() { armedLock.unlock(); }

void startChild()
{
    const int ownTraps = isTrapping() ? 1 : 0;
    if (std::exchange(armed, ownTraps) > 0 && ownTraps == 0) restoreHandlers();
    releaseLock();
}

[[maybe_unused]] const int forkHandlers = pthread_atfork(takeLock, releaseLock, startChild);

// Handlers in place that nothing blocks, and a stack for them, so that an exhausted one can be reported as well.
class ThreadArmed
{
public:
    ThreadArmed()
    {
        stack_t mine = {};
        mine.ss_sp = room_;
        mine.ss_size = sizeof room_;
        replaced_ = sigaltstack(&mine, &old_) == 0;
        // The program's own handlers may need all of a larger one.
        if (replaced_ && !(old_.ss_flags & SS_DISABLE) && old_.ss_size >= sizeof room_) putStackBack();
        arm();
        const sigset_t faults = setOf(SIGSEGV, SIGBUS);
        pthread_sigmask(SIG_UNBLOCK, &faults, &oldMask_);
    }
    ~ThreadArmed()
    {
        for (const int signal : {SIGSEGV, SIGBUS}) {
            if (sigismember(&oldMask_, signal) != 1) continue;
            const sigset_t blocked = setOf(signal);
            pthread_sigmask(SIG_BLOCK, &blocked, nullptr);
        }
        disarm();
        if (replaced_) putStackBack();
    }
    ThreadArmed(const ThreadArmed&) = delete;
    ThreadArmed& operator=(const ThreadArmed&) = delete;

private:
    void putStackBack()
    {
        sigaltstack(&old_, nullptr);
        replaced_ = false;
    }

    char room_[32 * 1024]; // for two signal frames, of up to 11 KiB each, and the message
    sigset_t oldMask_;
    stack_t old_;
    bool replaced_; // not when the program calls us from a signal handler of its own
};

// Has no variable of its own that would have to survive the jump.
[[gnu::noinline]] int jumpPoint(Trap& trap)
{
    if (const int signal = sigsetjmp(trap.entry, 0)) return signal;
    trap.what.run();
    return 0;
}

int runArmed(Trapped& trapped)
{
    Trap trap{trapped};
    return jumpPoint(trap);
}

[[gnu::noinline]] int runOutermost(Trapped& trapped)
{
    const ThreadArmed armedNow;
    return runArmed(trapped);
}

} // namespace

int runTrapped(Trapped& trapped) { return innermostTrap ? runArmed(trapped) : runOutermost(trapped); }

void endTrapped(int signal)
{
    if (!innermostTrap || signal <= 0) return;
    // The jump restores no signal mask, and a handler that is not ours has its signal blocked.
    const sigset_t blocked = setOf(signal);
    pthread_sigmask(SIG_UNBLOCK, &blocked, nullptr);
    leave(*innermostTrap, signal);
}

} // namespace vyr::platform

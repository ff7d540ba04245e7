// Memory faults of the running thread, turned into a result.
//
// A program may hand the library a value with a bad pointer in it. Calls that ask for it run under a trap: a SIGSEGV or SIGBUS
// then ends the call, not the process. The jump skips destructors, so trapped code may only hold stack objects that need
// none, changes registered as Undo, and memory that its caller can free.
//
// A thread's outermost trap takes seven system calls: one to install and one to restore each of the two handlers and the signal
// stack, and one to unblock the signals. Nothing stays installed between traps. Nested traps take none.
#pragma once

namespace vyr::platform {

// What to run, and what the signal handler does after a fault in it, before the faulting code's stack is given up. Neither
// describe nor undo may allocate or lock; a fault in one of them ends that one quietly.
class Trapped
{
public:
    virtual void run() = 0;
    virtual void describe(int signal) noexcept = 0;
    virtual void undo() noexcept = 0;

protected:
    ~Trapped() = default;
};

// Returns 0, or the number of the signal that ended it. Exceptions pass. Traps nest: a fault goes to the innermost one of its
// thread, and to the handler that the program had installed when its thread runs under none.
int runTrapped(Trapped& trapped);

// Ends the thread's innermost trap as a fault would, from a signal handler of the program's. Returns when there is none.
void endTrapped(int signal);

// The signal handler reads this, so it must be reachable without allocation: initial-exec.
struct Trap;
[[gnu::tls_model("initial-exec")]] extern constinit thread_local Trap* innermostTrap;

// Whether the calling thread runs under a trap.
inline bool isTrapping() { return innermostTrap != nullptr; }

} // namespace vyr::platform

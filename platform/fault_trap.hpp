// Memory faults of the running thread, turned into a result.
//
// A program may hand the library a value with a bad pointer in it. Calls that ask for it run under a trap: a SIGSEGV or SIGBUS
// then ends the call, not the process. The jump passes every destructor by, so what is trapped keeps nothing but stack
// objects that need none, changes registered as Undo, and memory that its caller finds again.
#pragma once

namespace vyr::platform {

// What to run, and what the signal handler does after a fault in it, while the stack of the dead code still stands. Neither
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

// Whether the calling thread runs under a trap.
bool isTrapping();

} // namespace vyr::platform

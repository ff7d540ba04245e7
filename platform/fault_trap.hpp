// Memory faults of the running thread, turned into a result.
//
// A program may hand the library a value with a bad pointer in it. Calls that ask for it run under a trap: a SIGSEGV or SIGBUS
// then ends the call, not the process. The jump passes every destructor by, so what is trapped keeps nothing but stack
// objects that need none, changes registered as Undo, and memory that its caller finds again.
#pragma once

namespace vyr::platform {

// Runs action(argument) and returns 0, or the number of the signal that ended it. Then, inside the signal handler, with the
// dead call's stack still intact, describe and undo run first; they must neither allocate nor lock. A fault in one of them ends
// that one quietly. Exceptions pass. Traps nest: a fault goes to the innermost one of its thread, and to the handler that the
// program had installed when its thread runs under none.
struct Trapped
{
    void (*action)(void* argument);
    void (*describe)(void* argument, int signal);
    void (*undo)(void* argument);
    void* argument;
};

int runTrapped(const Trapped& trapped);

} // namespace vyr::platform

// Changes that end with their scope, however the scope ends.
//
//     const Restore rules{world.encRules, VYR_PER_ALIGNED};     the old rules come back at the end of the scope
//
// A trapped memory fault leaves a call without running destructors. Every Undo therefore stands in a chain of its thread, and
// the fault handler runs what is left of it before it jumps. So an undo action only copies memory.
#pragma once

#include <atomic>
#include <type_traits>
#include <utility>

namespace vyr {

class Undo
{
public:
    Undo(const Undo&) = delete;
    Undo& operator=(const Undo&) = delete;

    // The thread's innermost Undo, and undoing all inside a mark: for the handler of trapped faults.
    static Undo* mark() { return innermost; }
    static void runTo(Undo* mark)
    {
        for (Undo* undo = std::exchange(innermost, mark); undo != mark; undo = undo->outer_) undo->action_(*undo);
    }

protected:
    explicit Undo(void (*action)(Undo&)) : outer_{innermost}, action_{action} { innermost = this; }
    ~Undo() { innermost = outer_; }

    // To the compiler a load can't fail, so it would move changes past one that does.
    static void settle() { std::atomic_signal_fence(std::memory_order_seq_cst); }

private:
    // Read in a signal handler, so reachable without allocation: initial-exec.
    [[gnu::tls_model("initial-exec")]] static constinit thread_local Undo* innermost;

    Undo* outer_;
    void (*action_)(Undo&);
};

template <class T>
class Restore : Undo
{
    static_assert(std::is_trivially_copyable_v<T>);

public:
    explicit Restore(T& variable)
        : Undo{[](Undo& undo) { static_cast<Restore&>(undo).putBack(); }}, variable_{variable}, old_{variable}
    {
        settle();
    }
    Restore(T& variable, std::type_identity_t<T> now) : Restore{variable}
    {
        variable_ = now;
        settle();
    }
    ~Restore()
    {
        settle();
        putBack();
    }

private:
    void putBack() { variable_ = old_; }

    T& variable_;
    T old_;
};

} // namespace vyr

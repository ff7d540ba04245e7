// Scope guards that also work after a trapped memory fault.
//
//     const Restore rules{world.encRules, VYR_PER_ALIGNED};     the old rules come back at the end of the scope
//
// A trapped memory fault leaves a call without running destructors. So every Undo is linked into a per-thread chain, which the
// fault handler runs before it jumps. An undo action may therefore only do what is safe in a signal handler.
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

    // For the fault handler: the thread's innermost Undo, and running every Undo that was made after such a mark.
    static Undo* mark() { return innermost; }
    static void runTo(Undo* mark)
    {
        for (Undo* undo = std::exchange(innermost, mark); undo != mark; undo = undo->outer_) undo->action_(*undo);
    }

protected:
    explicit Undo(void (*action)(Undo&)) : outer_{innermost}, action_{action} { innermost = this; }
    ~Undo() { innermost = outer_; }

    // A compiler barrier: the compiler assumes that loads can't fault, and would move stores past one that does.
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

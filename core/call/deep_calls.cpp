#include "core/call/deep_calls.hpp"

#include <cstdint>

#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/notes/notes.hpp"
#include "platform/process.hpp"

namespace vyr {
namespace {

constexpr std::uintptr_t allowance = 24 * 1024;

// The stack address at this thread's outermost level.
constexpr std::uintptr_t outsideAll = 0;
constexpr std::uintptr_t onSpareStack = 1; // below any address
[[gnu::tls_model("initial-exec")]] constinit thread_local std::uintptr_t outermost = outsideAll;

// The world of that level, whose stack serves all. An encoder makes a world for each contained value: if these had stacks of
// their own, a list of deep values would map one for each element.
[[gnu::tls_model("initial-exec")]] constinit thread_local VyrGlobal* outermostWorld = nullptr;

// A thread that is cancelled on the spare stack ends when it is back on its own.
class CancelLater : Undo
{
public:
    CancelLater() : Undo{[](Undo& undo) { static_cast<CancelLater&>(undo).putBack(); }} {}
    ~CancelLater() { putBack(); }

private:
    void putBack() const { platform::allowCancelling(wasAllowed_); }

    const bool wasAllowed_ = platform::allowCancelling(false);
};

} // namespace

void goDeeper(VyrGlobal& world, void (*work)(void*), void* argument)
{
    const auto here = reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0));
    const Restore keeper{outermostWorld, outermost == outsideAll ? &world : outermostWorld};
    const Restore mark{outermost, outermost == outsideAll ? here : outermost};
    if (outermost < here + allowance) return work(argument);
    outermost = onSpareStack;
    const CancelLater cancelLater;
    if (!notesOf(*outermostWorld).spareStack.run(work, argument)) raise(world, Row::outOfMemory, platform::SpareStack::size);
}

} // namespace vyr

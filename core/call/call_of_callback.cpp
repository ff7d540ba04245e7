// A call that one of the program's callbacks makes on the world of the running call.
//
// It finds the world as it is between calls: with a new VyrCallState, and with a state of its own in the memory manager, so
// that it takes up no input, output or file of the running call. That one then goes on as if there had been none. Settings are
// no state of a call: the inner call goes by those of the running one. Only what it reports stays, for the callback to read:
// the message, and what KeepReport puts back behind the callback.
#include "core/call/call_of_callback.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <tuple>

#include "core/base/saved.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager_loading.hpp"
#include "core/notes/notes.hpp"
#include "core/world/program_settings.hpp"
#include "platform/fault_trap.hpp"

namespace vyr {
namespace {

// The state of the running call, while another one has its place. Programs, generated code and memory managers see some of it,
// so that part is in the world itself: byteOffset, and all from errorRoutine up to errorHookObject but for two members.
class WaitingCall
{
public:
    explicit WaitingCall(VyrGlobal& world) : world_{world}, state_{*world.block}, byteOffset_{world.byteOffset}
    {
        std::memcpy(members_.data(), inWorld(), members_.size());

        constexpr std::uint32_t ofDecoder = VYR_IF_LINKED_COPY | VYR_IF_CAPTURE | VYR_IF_SECOND_CAPTURE | VYR_IF_RELAXED;
        world.internalFlags &= ~ofDecoder;
        world.errorRoutine = nullptr;
        world.perFrames = world.captureObject = world.captureState = world.currentScope = world.lastClosedScope = nullptr;
        world.captureStart = world.scopeCounter = world.elementScope = 0;
        static_cast<VyrCallState&>(*world.block) = {};
    }
    ~WaitingCall()
    {
        freeNotes(world_);
        static_cast<VyrCallState&>(*world_.block) = state_;
        const std::tuple kept{world_.objectSets, world_.bytesRead}; // a setting, and a part of the report
        std::memcpy(inWorld(), members_.data(), members_.size());
        std::tie(world_.objectSets, world_.bytesRead) = kept;
        world_.byteOffset = byteOffset_;
    }
    WaitingCall(const WaitingCall&) = delete;
    WaitingCall& operator=(const WaitingCall&) = delete;

private:
    static constexpr std::size_t first = offsetof(VyrGlobal, errorRoutine);
    static constexpr std::size_t end = offsetof(VyrGlobal, errorHookObject);

    std::byte* inWorld() const { return reinterpret_cast<std::byte*>(&world_) + first; }

    VyrGlobal& world_;
    const VyrCallState state_;
    const std::uint32_t byteOffset_;
    std::array<std::byte, end - first> members_;
};

// The memory manager's state for the inner call, with the settings of the running one. The world gets that one's back.
class OwnManager
{
public:
    explicit OwnManager(VyrGlobal& world)
        : world_{world},
          members_{world.memMgr,      world.mmPlainHandles, world.walkRoutine,      world.allocHook,
                   world.reallocHook, world.freeHook,       world.block->allocHooks},
          state_{std::to_array(world.mmPrivate)}
    {
        const VyrMemMgrTable& table = *programSettings(world).memMgr;
        if (world.memMgr != &table) { // a decoder has put one of its own in front
            world.memMgr = &table;
            takeAllocHooks(world);
        }
        const UserRoutines routines = userRoutines(world);
        const std::int32_t minFileSize = table.getMinFileSize(&world);
        world.block->outerManager = state_.data();
        code = startManager(world, table);
        if (code != 0) return;
        setUserRoutines(world, routines);
        table.setMinFileSize(&world, minFileSize);
    }
    ~OwnManager()
    {
        endManager(world_);
        std::ranges::copy(state_, world_.mmPrivate);
    }
    OwnManager(const OwnManager&) = delete;
    OwnManager& operator=(const OwnManager&) = delete;

    int code;

private:
    VyrGlobal& world_;
    const Saved<const VyrMemMgrTable*, std::uintptr_t, decltype(VyrGlobal::walkRoutine), decltype(VyrGlobal::allocHook),
                decltype(VyrGlobal::reallocHook), decltype(VyrGlobal::freeHook), decltype(VyrWorldBlock::allocHooks)>
        members_;
    const std::array<void*, std::extent_v<decltype(VyrGlobal::mmPrivate)>> state_;
};

// A memory fault between the calls of a conversion ends the running call, but must not skip the destructors of WaitingCall and
// OwnManager.
class TrappedCalls final : public platform::Trapped
{
public:
    explicit TrappedCalls(const std::function<int()>& calls) : calls_{calls} {}

    void run() override { code = calls_(); }
    void describe(int) noexcept override {}
    void undo() noexcept override { Undo::runTo(undone_); }

    int code = 0;

private:
    const std::function<int()>& calls_;
    Undo* const undone_ = Undo::mark();
};

} // namespace

int runApart(VyrGlobal& world, const std::function<int()>& calls)
{
    TrappedCalls trapped{calls};
    int fault;
    {
        const WaitingCall waiting{world};
        const OwnManager manager{world};
        if (manager.code) return manager.code;
        if (!platform::isTrapping()) return calls();
        fault = platform::runTrapped(trapped);
    }
    if (fault) platform::endTrapped(fault);
    return trapped.code;
}

int runCallOfCallback(VyrGlobal& world, CallKind kind, std::uint32_t flags, Step work, Step cleanUp)
{
    const auto call = [&] { return runCall(world, kind, flags, work, cleanUp); };
    return runApart(world, std::ref(call)); // std::function allocates no memory for a reference
}

} // namespace vyr

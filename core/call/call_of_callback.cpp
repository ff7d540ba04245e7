// A call that one of the program's callbacks makes on the world of the running call.
//
// It finds the world as it is between calls, and the running call goes on as if there had been none. Only what the inner call
// reports stays, for the callback to read: the message, and what KeepReport puts back behind the callback.
#include <algorithm>
#include <array>

#include "core/base/saved.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager_loading.hpp"
#include "core/notes/notes.hpp"
#include "core/world/program_settings.hpp"

namespace vyr {
namespace {

// Memory managers write one output at a time, so an encoder that is called from another one gets a manager of its own.
class ManagerForOutput
{
public:
    explicit ManagerForOutput(VyrGlobal& world)
        : world_{world}, table_{world.memMgr, world.mmPlainHandles}, state_{std::to_array(world.mmPrivate)}
    {
        const UserRoutines routines = userRoutines(world);
        code = startManager(world, *world.memMgr);
        if (code == 0) setUserRoutines(world, routines);
    }
    ~ManagerForOutput()
    {
        endManager(world_);
        std::ranges::copy(state_, world_.mmPrivate);
    }
    ManagerForOutput(const ManagerForOutput&) = delete;
    ManagerForOutput& operator=(const ManagerForOutput&) = delete;

    int code;

private:
    VyrGlobal& world_;
    const Saved<const VyrMemMgrTable*, std::uintptr_t> table_;
    const std::array<void*, std::extent_v<decltype(VyrGlobal::mmPrivate)>> state_;
};

constexpr bool writesOutput(const CallKind& kind)
{
    return kind.direction == Direction::encode || kind.registry == Registry::compression;
}

// The side tables of the inner call, which must not mix with those of the running one.
struct OwnNotes
{
    ~OwnNotes() { freeNotes(world); }
    VyrGlobal& world;
};

template <class... Variables>
void clear(Variables&... variables)
{
    ((variables = {}), ...);
}

} // namespace

int runCallOfCallback(VyrGlobal& world, CallKind kind, std::uint32_t flags, Step work, Step cleanUp)
{
    VyrWorldBlock& block = *world.block;
    const Saved ofWorld{world.errorRoutine,  world.memMgr,          world.internalFlags,  world.decoding,
                        world.pduNumber,     world.callerIsDecoder, world.nestedDecFlags, world.firstError,
                        world.perFirstError, world.octetCount,      world.byteOffset,     world.currentScope,
                        world.elementScope,  world.traceLevel,      world.traceCapacity,  world.captureStart,
                        world.captureObject, world.captureState,    world.valueBase,      world.valueOffset,
                        world.perFrames,     world.decValueBase,    world.cstrMsgIndex};
    const Saved ofBlock{
        block.notes,       block.pendingContained, block.compressedInput, block.keepEncoding,  block.exerScanner,
        block.nestedCall,  block.outerFrames,      block.pduOverride,     block.perBufferMode, block.constructedDepth,
        block.seqSetDepth, block.seqSetSavedDepth, block.budgets,         block.state,         block.errorLine,
        block.errorColumn, block.lastMessage,      block.allocHooks};
    ProgramSettings settings = programSettings(world);
    const bool isWriting = !world.decoding || settings.outputIsOpen;

    // A decoder may have put a table of its own in front of the manager's.
    if (world.memMgr != settings.memMgr) {
        world.memMgr = settings.memMgr;
        takeAllocHooks(world);
    }
    clear(world.errorRoutine, world.currentScope, world.elementScope);
    clear(world.captureStart, world.captureObject, world.captureState);
    world.internalFlags &= ~std::uint32_t{VYR_IF_LINKED_COPY | VYR_IF_CAPTURE | VYR_IF_SECOND_CAPTURE | VYR_IF_RELAXED};
    clear(block.notes, block.pendingContained, block.compressedInput, block.keepEncoding, block.exerScanner);
    clear(block.nestedCall, block.outerFrames, block.pduOverride, block.perBufferMode);
    clear(block.constructedDepth, block.seqSetDepth, block.seqSetSavedDepth);
    block.state &= VYR_STATE_STORED_ENCODING;

    const OwnNotes notes{world};
    const bool needsManager = isWriting && writesOutput(kind);
    settings.outputIsOpen = isWriting && !needsManager;
    const Restore<const void*> kept{world.programSettings, &settings};
    if (!needsManager) return runCall(world, kind, flags, work, cleanUp);
    const ManagerForOutput ownManager{world};
    return ownManager.code ? ownManager.code : runCall(world, kind, flags, work, cleanUp);
}

} // namespace vyr

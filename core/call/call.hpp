// The frame around every operation that can fail deep inside.
//
//     int vyrBerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
//     {
//         static constexpr CallKind kind{Registry::berDecoder, Direction::decode};
//         return runCall(
//             *world, kind, flags,
//             [&](Call& call) { ... },      // the work. A failure in it ends it where it stands,
//             [&](Call& call) { ... });     // then this undoes what was begun
//     }
//
// The result is 0, or what the work returned, or the code of the row that it raised; VYR_RC_SERIOUS_ERROR when the clean-up
// fails too. The world's fields that describe the running call are restored at the end, so calls nest. A failure before the
// work begins (the call's registration, a table of another version) needs no clean-up and gets none.
//
// An exception of the program's, thrown by one of its callbacks, passes through after the clean-up.
//
// To the clean-up a trapped memory fault looks like any other failure, with one difference: destructors did not run. So locals
// of the work must not own memory. What has to be freed after a failure belongs to the memory manager's call, to the world, or
// to a variable outside of both lambdas.
//
// runCall is inlined into its entry, because for a small message this frame is most of the cost. Calls that trap faults, calls
// of callbacks on a world that is in the middle of a call, and all that follows a failure, are out of line.
#pragma once

#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

#include "core/base/errors.hpp"
#include "core/call/registry.hpp"
#include "core/memory/manager.hpp"
#include "platform/fault_trap.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr {

enum class Direction : std::uint8_t
{
    encode,
    decode,
    service // copies, compares, prints, ...: checks the control table and begins the memory manager's call itself
};

enum class Trap : std::uint8_t
{
    onRequest,    // when the flags carry VYR_TRAP_ACCESS_VIOLATIONS
    unlessRefused // unless they carry TRAPPING alone
};

struct CallKind
{
    Registry registry;
    Direction direction;
    Trap trap = Trap::onRequest;
    VyrErrorRoutine errorRoutine = vyrDenError;

    constexpr bool coder() const { return direction != Direction::service; }
    constexpr bool traps(std::uint32_t flags) const
    {
        return (flags & VYR_TRAP_ACCESS_VIOLATIONS) || (trap == Trap::unlessRefused && !(flags & TRAPPING));
    }
};

// A running call. The world describes it for as long as this object lives.
class Call
{
public:
    [[gnu::always_inline]] Call(VyrGlobal& world, const CallKind& kind, std::uint32_t flags)
        : world{world},
          flags{flags},
          nested{world.block && world.block->nestedCall != 0},
          outerRoutine_{std::exchange(world.errorRoutine, kind.errorRoutine)},
          outerTable_{std::exchange(world.walkTable, world.controlTable)},
          outerFrames_{std::exchange(world.frames, &top)},
          outerFlags_{world.internalFlags}
    {
        constexpr std::uint32_t perCall =
            VYR_IF_FAULT_SEEN | VYR_IF_TRAP_ARMED | VYR_IF_TRACING | VYR_IF_PRINT_ERRORS | VYR_IF_NO_POSITION;
        world.internalFlags &= ~perCall;
        if (flags & (DEBUGPDU | VYR_PRINT_MESSAGES)) [[unlikely]]
            world.internalFlags |= VYR_IF_PRINT_ERRORS;
        world.msgBuf = world.errMsg;
        if (!kind.coder()) return;
        world.decoding = world.callerIsDecoder = kind.direction == Direction::decode;
        world.firstError = world.perFirstError = 0;
        world.pduNumber = 0;
    }
    [[gnu::always_inline]] ~Call()
    {
        world.errorRoutine = outerRoutine_;
        world.frames = outerFrames_;
        world.walkTable = outerTable_;
        world.internalFlags = outerFlags_;
    }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

    bool traps() const { return (flags & TRAPPING) == 0; }

    // For runCall: around the work. end is safe to repeat.
    [[gnu::always_inline]] void begin(const CallKind& kind)
    {
        if (!world.memMgr) unwind(VYR_RC_NO_MEMORY_MANAGER);
        if (!kind.coder()) return;
        if (world.controlTable->version != VYR_TABLE_VERSION) raise(world, Row::versionMismatch, VYR_TABLE_VERSION);
        // A contained value is decoded on the world of the enclosing call, inside that one's memory manager call.
        if (nested && kind.direction == Direction::decode) return;
        memory::beginCall(world);
        inMemoryCall_ = true;
    }
    void end()
    {
        if (std::exchange(inMemoryCall_, false)) memory::endCall(world);
    }

    VyrGlobal& world;
    std::uint32_t flags; // of this call: carry TRAPPING or VYR_TRAP_ACCESS_VIOLATIONS, never both
    const bool nested;   // another call runs on the world, or the world was made for one
    VyrFrame top{nullptr, nullptr, nullptr, 0, VYR_FRAME_TOP}; // the outermost frame: put the PDU number into it
    int code = 0; // in the clean-up: why the work failed. Changing it changes what the caller gets

private:
    bool inMemoryCall_ = false;
    const VyrErrorRoutine outerRoutine_;
    const VyrControlTable* const outerTable_;
    VyrFrame* const outerFrames_;
    const std::uint32_t outerFlags_;
};

// A reference to one of the lambdas of runCall.
class Step
{
public:
    template <class Action>
    requires(!std::is_same_v<std::remove_const_t<Action>, Step>) Step(Action& action)
        : action_{&action}, run_{[](void* target, Call& call) { return invoke(*static_cast<Action*>(target), call); }}
    {
    }
    int operator()(Call& call) const { return run_(action_, call); }

    // A lambda without a result counts as returning 0.
    template <class Action>
    [[gnu::always_inline]] static int invoke(Action& action, Call& call)
    {
        if constexpr (std::is_void_v<std::invoke_result_t<Action&, Call&>>) {
            action(call);
            return 0;
        } else {
            return action(call);
        }
    }

private:
    void* action_;
    int (*run_)(void*, Call&);
};

// The flags that a service goes by: those for both directions. Both must let it trap.
inline std::uint32_t serviceFlags(const VyrGlobal& world)
{
    const std::uint32_t flags = world.encFlags | world.decFlags;
    return flags & TRAPPING ? flags & ~VYR_TRAP_ACCESS_VIOLATIONS : flags;
}

// For work that may fail without ending the call, such as trying an alternative: the code of the failure, or 0. What it changed
// in the world outside of scopes stays changed. Memory faults pass.
template <class Work>
int attempt(Work&& work)
{
    try {
        work();
        return 0;
    } catch (const CallFailure& failure) {
        return failure.code;
    }
}

// The out-of-line parts of runCall.
int runTrappingCall(VyrGlobal& world, CallKind kind, std::uint32_t flags, Step work, Step cleanUp);
[[gnu::cold]] int runCallOfCallback(VyrGlobal& world, CallKind kind, std::uint32_t flags, Step work, Step cleanUp);
[[gnu::cold]] int reportOutOfMemory(Call& call);
[[gnu::cold]] int cleanUpAfter(int code, Call& call, Step cleanUp);

// Only copies of the lambdas are passed out of line, so that the compiler can keep the captures of the originals in registers.
template <class Work, class CleanUp>
[[gnu::always_inline]] inline int runCall(VyrGlobal& world, const CallKind& kind, std::uint32_t flags, Work work,
                                          CleanUp cleanUp)
{
    // A call inside one that traps does so too: a fault must not skip its clean-up.
    if (kind.traps(flags) || platform::isTrapping() || world.errorRoutine) [[unlikely]] {
        std::pair copies{work, cleanUp};
        const auto run = world.errorRoutine ? runCallOfCallback : runTrappingCall;
        return run(world, kind, flags, Step{copies.first}, Step{copies.second});
    }

    Call call{world, kind, flags | TRAPPING};
    try {
        call.begin(kind);
    } catch (const CallFailure& refusal) {
        return refusal.code ? refusal.code : VYR_RC_SERIOUS_ERROR;
    }

    int code;
    try {
        const int result = Step::invoke(work, call);
        if (kind.coder()) call.end();
        return result;
    } catch (const CallFailure& failure) {
        code = failure.code;
    } catch (const std::bad_alloc&) {
        code = reportOutOfMemory(call);
    } catch (...) {
        CleanUp copy = cleanUp;
        cleanUpAfter(VYR_RC_SERIOUS_ERROR, call, Step{copy});
        throw;
    }
    CleanUp copy = cleanUp;
    return cleanUpAfter(code, call, Step{copy});
}

// ---- PDU numbers ----

inline const VyrTypeEntry* typeAt(const VyrControlTable& table, int index)
{
    return index >= 0 && index < table.typeCount ? &table.types[index] : nullptr;
}

// The type entry of the number that an open type holds, or NULL. VYR_API_TYPE_INDEXES is about the caller's numbers only.
inline const VyrTypeEntry* findContentsPdu(const VyrGlobal& world, const VyrControlTable& table, int pdu)
{
    if (pdu < 1) return nullptr;
    if (world.presetDecFlags & VYR_PRESET_TYPE_INDEXES) return typeAt(table, pdu);
    if (pdu > table.pduCount || table.pduMap[pdu - 1] == VYR_NO_TYPE) return nullptr;
    return typeAt(table, table.pduMap[pdu - 1]);
}

// The same for the caller's number.
inline const VyrTypeEntry* findPdu(const VyrGlobal& world, const VyrControlTable& table, int pdu)
{
    if (world.apiFlags & VYR_API_TYPE_INDEXES) return typeAt(table, pdu);
    return findContentsPdu(world, table, pdu);
}

// The same in the running call's table, noted for messages. Raises Row::badPduNumber.
inline const VyrTypeEntry& resolvePdu(VyrGlobal& world, int pdu)
{
    const VyrWorldBlock* const block = world.block;
    world.pduNumber = block && block->nestedCall && block->pduOverride ? *block->pduOverride : pdu;
    const VyrTypeEntry* const type = findPdu(world, *world.walkTable, pdu);
    if (!type) raise(world, Row::badPduNumber, pdu);
    return *type;
}

// The number that a decoder takes for the caller's: a table with a single PDU leaves no choice.
inline int pduToDecode(const VyrGlobal& world, int pdu)
{
    const VyrControlTable& table = *world.walkTable;
    const bool typeIndexes = (world.presetDecFlags & VYR_PRESET_TYPE_INDEXES) != 0;
    return (typeIndexes ? table.typeCount == 2 : table.pduCount == 1) ? 1 : pdu;
}

} // namespace vyr

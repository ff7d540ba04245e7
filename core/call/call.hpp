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
// The result is 0, or what the work returned, or the code of the row that it raised; 18 when the clean-up fails too. The
// world's words of a running call get their former values back, so calls nest. What fails before the work begins (the call's
// registration, a table of another version) needs no clean-up and gets none.
//
// Between work and clean-up a trapped memory fault looks like any other failure, with one difference: destructors did not run.
// Locals of the work must not own memory. What has to be freed after a failure belongs to the memory manager's call, to the
// world, or to a variable outside of both lambdas.
#pragma once

#include <cstdint>
#include <type_traits>

#include "core/base/errors.hpp"
#include "core/call/registry.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr {

enum class Direction : std::uint8_t
{
    encode,
    decode,
    service // copies, compares, prints, ...: brings its own rules for control table and memory manager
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
};

struct Call
{
    VyrGlobal& world;
    std::uint32_t flags; // of this call: carry TRAPPING or VYR_TRAP_ACCESS_VIOLATIONS, never both
    bool nested;         // another call runs on the world, or the world was made for one
    VyrFrame top;        // the outermost frame: put the PDU number into it
    int code = 0;        // in the clean-up: why the work failed. Changing it changes what the caller gets

    bool traps() const { return (flags & TRAPPING) == 0; }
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

private:
    template <class Action>
    static int invoke(Action& action, Call& call)
    {
        if constexpr (std::is_void_v<std::invoke_result_t<Action&, Call&>>) {
            action(call);
            return 0;
        } else {
            return action(call);
        }
    }

    void* action_;
    int (*run_)(void*, Call&);
};

// The flags that a service goes by: those for both directions. Both must let it trap.
inline std::uint32_t serviceFlags(const VyrGlobal& world)
{
    const std::uint32_t flags = world.encFlags | world.decFlags;
    return flags & TRAPPING ? flags & ~VYR_TRAP_ACCESS_VIOLATIONS : flags;
}

int runSteps(VyrGlobal& world, const CallKind& kind, std::uint32_t flags, Step work, Step cleanUp);

template <class Work, class CleanUp>
int runCall(VyrGlobal& world, const CallKind& kind, std::uint32_t flags, Work&& work, CleanUp&& cleanUp)
{
    return runSteps(world, kind, flags, Step{work}, Step{cleanUp});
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

// The same in the running call's table, noted for messages. Raises row 3.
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

// The comparators of the API.
#include <cstdint>
#include <utility>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "values/compare/compare.hpp"
#include "vyr/compare_copy.h"
#include "vyr/link.h"

namespace vyr {
namespace {

// A value that is being read within a memory manager's call. Ending the walk twice is safe.
class Walk
{
public:
    // Nothing is begun here, so end() on a walk that never began does nothing and doesn't touch
    // its world.
    explicit Walk(VyrGlobal& world) : world_{world} {}

    const void* begin(const void* value, std::size_t size)
    {
        value_ = memory::beginValueWalk(world_, value, static_cast<std::uint32_t>(size));
        memory::beginCall(world_);
        inMemoryCall_ = true;
        return value_;
    }
    void end()
    {
        // Undoes begin() in reverse. Each step is tracked by itself, so a begin() that failed
        // halfway is undone only as far as it got.
        if (std::exchange(inMemoryCall_, false)) memory::endCall(world_);
        if (value_) memory::endValueWalk(world_, std::exchange(value_, nullptr));
    }

private:
    VyrGlobal& world_;
    const void* value_ = nullptr;
    bool inMemoryCall_ = false;
};

// Gives 0 for the same and 1 for different values. While it runs, the world is marked as
// comparing, which makes isLeftOut heed the DONT_DO flags.
int compareInCall(VyrGlobal& world, const VyrTypeEntry& type, const void* value1, const void* value2)
{
    static constexpr CallKind kind{Registry::comparator, Direction::service, Trap::unlessRefused, failSilently};
    const Restore caller{world.callerIsDecoder, VYR_CALLER_COMPARATOR};
    VyrGlobal copy; // a memory manager that maps handles keeps one walk in a world
    VyrGlobal& second = memory::plainHandles(world) ? world : copy;
    Walk walk1{world};
    Walk walk2{second};
    return runCall(
        world, kind, serviceFlags(world),
        [&](Call&) {
            // Copied only now, so that the second world starts from the state the first has within
            // the call, the comparing mark included.
            if (&second != &world) second = world;
            const void* const a = walk1.begin(value1, placeSize(type));
            const void* const b = walk2.begin(value2, placeSize(type));
            const bool areSame = sameValue(valueIn(world, type, a), valueIn(second, type, b));
            walk2.end();
            walk1.end();
            return areSame ? 0 : 1;
        },
        [&](Call&) {
            // Ends what the body left open; for walks it has ended already, this does nothing.
            walk2.end();
            walk1.end();
        });
}

} // namespace
} // namespace vyr

using namespace vyr;

// Besides 0 and 1 from the comparison, the result may be an error code, so a nonzero result alone
// doesn't mean that the values differ.
int vyrCmpValue(VyrGlobal* world, int pdu, const void* value1, const void* value2)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!world->controlTable) return VYR_RC_NO_CONTROL_TABLE;
    if (!value1 || !value2) return VYR_RC_BAD_ARGUMENT;
    const VyrTypeEntry* const type = findPdu(*world, *world->controlTable, pdu);
    return type ? compareInCall(*world, *type, value1, value2) : VYR_RC_BAD_PDU_NUMBER;
}

// The result is the reverse of vyrCmpValue: nonzero means the same. Two NULL pointers are the
// same, one alone is not, and a missing type, world or memory manager counts as different.
int vyrCmpObjects(const void* a, const void* b, const VyrTypeEntry* type, VyrGlobal* world, int dereference)
{
    if (!a || !b) return a == b;
    if (!type || !world || !world->memMgr) return 0;
    const auto compare = [&] {
        return dereference ? sameObject(valueIn(*world, *type, a), valueIn(*world, *type, b))
                           : sameObject(valueAt(*world, *type, a), valueAt(*world, *type, b));
    };
    // With an error routine in place, a failure goes to the call that is running.
    if (world->errorRoutine) return compare();

    // Outside calls a failure can't be reported: it counts as "not the same".
    const Restore walkTable{world->walkTable, world->controlTable};
    bool areSame = false;
    // attempt has to run first, as it sets areSame.
    return attempt([&] { areSame = compare(); }) == 0 && areSame;
}

void vyrLinkCmpValue(VyrGlobal*) {}

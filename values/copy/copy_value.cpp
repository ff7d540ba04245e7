#include <cstdint>
#include <utility>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "values/copy/copier.hpp"
#include "vyr/compare_copy.h"

namespace vyr {
namespace {

std::uint32_t leftOut(const VyrGlobal& world)
{
    return (world.encFlags | world.decFlags) & (DONT_DO_ENCODED | DONT_DO_DECODED);
}

// A copy as a call of its own.
int copyInCall(VyrGlobal& world, const VyrTypeEntry& type, const void* value, void*& copy)
{
    static constexpr CallKind kind{Registry::copier, Direction::service, Trap::unlessRefused, failSilently};
    void* const area = world.decLength != 0 ? copy : nullptr;
    const void* walked = nullptr;
    bool inMemoryCall = false;
    bool isBuilding = false;
    const auto endWalk = [&] {
        if (walked) memory::endValueWalk(world, std::exchange(walked, nullptr));
    };
    const auto endMemoryCall = [&] {
        if (std::exchange(inMemoryCall, false)) memory::endCall(world);
    };

    copy = area;
    return runCall(
        world, kind, serviceFlags(world),
        [&](Call&) {
            memory::beginCall(world);
            inMemoryCall = true;
            walked = memory::beginValueWalk(world, value, static_cast<std::uint32_t>(placeSize(type)));
            memory::beginDecodeMemory(world, area, area ? world.decLength : 0, nullptr);
            isBuilding = true;
            copy = Copier{world, leftOut(world)}.copyAt(type, static_cast<const std::uint8_t*>(walked), true);
            endWalk();
            memory::memoryUsed(world, &copy);
            isBuilding = false;
            endMemoryCall();
        },
        [&](Call&) {
            endWalk();
            if (std::exchange(isBuilding, false)) {
                memory::freePartial(world, 0, nullptr);
                memory::memoryUsed(world, &copy);
            }
            copy = area;
            endMemoryCall();
        });
}

// A part of what the running call builds. Failures end that call.
int copyInside(VyrGlobal& world, const VyrTypeEntry& type, const void* value, void*& copy)
{
    const Restore walkTable{world.walkTable, world.controlTable};
    const auto size = static_cast<std::uint32_t>(placeSize(type));
    const void* const place = memory::readHandlePart(world, nullptr, value, size);
    copy = Copier{world, leftOut(world)}.copyAt(type, static_cast<const std::uint8_t*>(place), true);
    return 0;
}

} // namespace
} // namespace vyr

using namespace vyr;

// A negative PDU number is for code that runs inside a call, such as a type routine of a coder.
int vyrCpyValue(VyrGlobal* world, int pdu, const void* value, void** copy)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!world->controlTable || !world->block) return VYR_RC_NO_CONTROL_TABLE;
    const bool isPart = pdu < 0;
    if (isPart && !(world->apiFlags & VYR_API_NEGATIVE_PDUS)) return VYR_RC_BAD_PDU_NUMBER;
    const int number = isPart ? static_cast<int>(0u - static_cast<unsigned>(pdu)) : pdu;
    const VyrControlTable& table = *world->controlTable;
    const VyrTypeEntry* const type = isPart ? findContentsPdu(*world, table, number) : findPdu(*world, table, number);
    if (!type) return VYR_RC_BAD_PDU_NUMBER;
    if (!value || !copy) return VYR_RC_BAD_ARGUMENT;
    const bool isInArea = *copy && world->decLength != 0 && !isPart;
    if (isInArea && world->decLength == world->reportedLength) return VYR_RC_BUFFER_TOO_SMALL; // no area has this size

    const Restore caller{world->callerIsDecoder, VYR_CALLER_COPIER};
    return isPart && world->errorRoutine ? copyInside(*world, *type, value, *copy) : copyInCall(*world, *type, value, *copy);
}

/*
 * Finds out whether a data pointer stands for plain octets or for an object marked by the
 * application, and whether the current rules can use that object. heldObject asks markedObject
 * about the pointer before anything reads through it. Callers that need octets and get none pass
 * the object kind on to raiseNoOctets, which picks the error.
 */
#include "core/model/held_data.hpp"

#include "core/base/undo.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr {

bool rulesServeObjects(const VyrGlobal& world, const VyrTypeEntry& type)
{
    // This state rules objects out under any encoding rules, so it is tested before the switch.
    if (world.block && world.block->state & VYR_STATE_STORED_ENCODING) return false;
    switch (world.encRules) {
        case VYR_PER_ALIGNED:
        case VYR_PER_UNALIGNED:
        case VYR_EXER:
        case VYR_OER: return false;
        case VYR_XER:
        case VYR_CXER: return type.kind == VYR_KIND_ANY_UNBND || type.kind == VYR_KIND_OPEN_TYPE;
        default: return true;
    }
}

bool mayHoldObjects(const VyrGlobal& world, const VyrTypeEntry& type)
{
    return type.flags & VYR_TYPE_OBJECT_HANDLE && !(world.decFlags & COMPRESS) && rulesServeObjects(world, type);
}

MarkedObject markedObject(VyrGlobal& world, const void* pointer)
{
    if (!world.memMgr) return {VYR_OBJECT_NONE, nullptr}; // vyrPrintXML needs no world that is set up
    // The scope of flags spans testObj and getObj, so both run with SMART_POINTER added.
    const Restore flags{world.decFlags, world.decFlags | SMART_POINTER};
    const auto kind = static_cast<VyrObjectKind>(memory::testObj(world, pointer));
    return {kind, kind == VYR_OBJECT_NONE ? nullptr : memory::getObj(world, const_cast<void*>(pointer))};
}

HeldData detail::heldObject(const Value& owner, const std::uint8_t* pointer, std::size_t octets)
{
    VyrGlobal& world = owner.world;
    const auto [kind, what] = pointer ? markedObject(world, pointer) : MarkedObject{};
    if (kind == VYR_OBJECT_NONE) return {owner.mapped(pointer, octets), kind};

    // A marked object's token is never read as data. Rules without support for objects can still use one in memory.
    if (kind != VYR_MEMORY) return {nullptr, kind};
    // Under rules without objects the kind becomes VYR_OBJECT_NONE, so callers treat the octets as
    // ordinary data.
    return {static_cast<const std::uint8_t*>(what), rulesServeObjects(world, owner.type) ? kind : VYR_OBJECT_NONE};
}

void raiseNoOctets(VyrGlobal& world, VyrObjectKind object)
{
    raise(world, object == VYR_OBJECT_NONE ? Row::nullInInput : Row::notImplementedYet);
}

} // namespace vyr

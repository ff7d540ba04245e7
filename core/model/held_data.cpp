#include "core/model/held_data.hpp"

#include "core/undo.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr {

bool mayHoldObjects(const VyrGlobal& world, const VyrTypeEntry& type)
{
    if (!(type.flags & VYR_TYPE_OBJECT_HANDLE) || world.decFlags & COMPRESS) return false;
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

HeldData detail::heldObject(const Value& owner, const std::uint8_t* pointer, std::size_t octets)
{
    VyrGlobal& world = owner.world;
    if (!pointer || !mayHoldObjects(world, owner.type)) return {owner.mapped(pointer, octets), VYR_OBJECT_NONE};

    const Restore flags{world.decFlags, world.decFlags | SMART_POINTER};
    const auto object = static_cast<VyrObjectKind>(memory::testObj(world, pointer));
    if (object == VYR_OBJECT_NONE) return {owner.mapped(pointer, octets), object};
    void* const token = const_cast<std::uint8_t*>(pointer);
    return {object == VYR_MEMORY ? static_cast<const std::uint8_t*>(memory::getObj(world, token)) : nullptr, object};
}

} // namespace vyr

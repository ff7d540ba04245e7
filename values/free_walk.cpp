// Finds every separately allocated block of a value and hands it to a routine that frees it.
//
// The walk recurses over the nesting of the types, never over the length of a list. A block is read before it is visited, and
// visited after all that it points to, so the routine may free what it gets.
#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/locked.hpp"
#include "core/memory/pointer_set.hpp"
#include "core/model/held_data.hpp"
#include "core/table/plan.hpp"
#include "values/contents.hpp"
#include "vyr/flags.h"
#include "vyr/values.h"

int vyrFreeOpenTypeEncoding = 1;

namespace vyr {
namespace {

bool holdsData(const VyrTypeEntry& type)
{
    const Blocks blocks = blocksOf(type);
    return blocks == Blocks::data || blocks == Blocks::encodedOid || blocks == Blocks::dataNodes || blocks == Blocks::openType;
}

// Finds the element type and the components of a type in the world's plan.
struct Planned
{
    static const TypePlan& element(const VyrControlTable&, const TypePlan& type) { return *type.element; }

    // use(component, its type) returns 0 to go on.
    template <class Use>
    static int withComponent(const VyrControlTable&, const TypePlan& type, std::uint32_t position, Use use)
    {
        return use(type.firstComponent[position], *type.firstComponent[position].type);
    }
    template <class Use>
    static int withOwners(const VyrControlTable&, const TypePlan& type, Use use)
    {
        for (const ComponentPlan* owner = type.firstOwner; owner; owner = owner->nextOwner)
            if (const int result = use(*owner, *owner->type)) return result;
        return 0;
    }
};

// The same for a table that is not the world's: each part is planned on the stack, so freeing never needs memory.
struct Unplanned
{
    static TypePlan element(const VyrControlTable& table, const TypePlan& type)
    {
        return planType(table.types[type.entry->index]);
    }

    template <class Use>
    static int withComponent(const VyrControlTable& table, const TypePlan& type, std::uint32_t position, Use use)
    {
        const ComponentPlan component = planComponent(table, *type.entry, position);
        return use(component, planType(table.types[component.field->type]));
    }
    template <class Use>
    static int withOwners(const VyrControlTable& table, const TypePlan& type, Use use)
    {
        const auto ifOwner = [&](const ComponentPlan& component, const TypePlan& part) {
            return part.ownsBlocks && !component.isRemoved ? use(component, part) : 0;
        };
        for (std::uint32_t position = 0; position < type.componentCount; ++position)
            if (const int result = withComponent(table, type, position, ifOwner)) return result;
        return 0;
    }
};

using Visit = void (*)(VyrGlobal*, void*);

// Stands in for Locked where handles are addresses.
struct Address
{
    Address(VyrGlobal&, const void* handle) : address{static_cast<const std::uint8_t*>(handle)} {}
    const std::uint8_t* at() const { return address; }

    const std::uint8_t* address;
};

// hasPlainHandles: handles are addresses, and there is no set of blocks to be kept.
template <class Parts, bool hasPlainHandles>
class FreeingWalk
{
    using Access = std::conditional_t<hasPlainHandles, Address, Locked>;

public:
    FreeingWalk(VyrGlobal& world, const VyrControlTable& table, Visit visit, const VyrPointerSet* kept)
        : world_{world}, table_{table}, visit_{visit}, kept_{kept}
    {
    }

    int run(const TypePlan& type, void* value)
    {
        root_ = type.entry;
        int result;
        {
            const Access block{world_, value};
            result = type.ownsBlocks ? walk(type, block.at()) : 0;
        }
        if (result == 0) visit(value);
        return result;
    }

private:
    // All functions below return 0, or the code that ends the walk. Those with loops are not inlined, so that each saves only
    // the registers that it needs.
    [[gnu::always_inline]] int walk(const TypePlan& type, const std::uint8_t* place)
    {
        if (!type.ownsOneBlock) return type.isPointer ? walkPointer(type, place) : walkValue(type, place);
        if (void* const handle = pointerAt(place + type.blockOffset); handle && !isKept(handle)) visit(handle);
        return 0;
    }

    [[gnu::noinline]] int walkPointer(const TypePlan& type, const std::uint8_t* place)
    {
        void* const handle = pointerAt(place);
        if (!handle || isKept(handle)) return 0;
        const int result = walkBlock(type, handle);
        if (result == 0) visit(handle);
        return result;
    }

    [[gnu::always_inline]] int walkBlock(const TypePlan& type, void* handle)
    {
        const Access block{world_, handle};
        return walkValue(type, block.at());
    }

    [[gnu::always_inline]] int walkValue(const TypePlan& type, const std::uint8_t* at)
    {
        return type.blocks == Blocks::components ? walkComponents(type, at) : walkOther(type, at);
    }

    [[gnu::noinline]] int walkOther(const TypePlan& type, const std::uint8_t* at)
    {
        switch (type.blocks) {
            case Blocks::none: return 0;
            case Blocks::data: return walkData(type, at);
            case Blocks::realText: return loadUnsigned(at, type.lengthWidth) == 1 ? walkData(type, at) : 0;
            case Blocks::alternative: return walkAlternative(type, at);
            case Blocks::elements: return walkElements(type, at);
            case Blocks::array: return walkArray(type, at);
            case Blocks::list: return walkList(type, at);
            case Blocks::segments: return walkSegments<false>(type, at);
            case Blocks::dataNodes: return walkSegments<true>(type, at);
            case Blocks::openType: return walkOpenType(type, at);
            case Blocks::containing: return walkContaining(type, at);
            default: return VYR_RC_SERIOUS_ERROR;
        }
    }

    [[gnu::noinline]] int walkData(const TypePlan& type, const std::uint8_t* at)
    {
        visitData(type, pointerAt(at + type.dataOffset));
        return 0;
    }

    [[gnu::noinline]] int walkComponents(const TypePlan& type, const std::uint8_t* at)
    {
        return Parts::withOwners(table_, type, [&](const ComponentPlan& component, const TypePlan& part) {
            return component.isAlwaysOwned || isOwned(type, component, part, at) ? walk(part, at + component.offset) : 0;
        });
    }

    static bool isOwned(const TypePlan& type, const ComponentPlan& component, const TypePlan& part, const std::uint8_t* at)
    {
        if (!component.isPresent(at) || component.pointsAtDefault(at)) return false;
        if (!component.isAddition) return true;

        // In information objects the flags of additions mark fields that refer to other objects.
        const std::uint8_t flags = component.field->flags;
        return !(type.entry->kind == VYR_KIND_OBJECT_FIELD && flags & VYR_FIELD_ADDITION) &&
               !(part.entry->kind == VYR_KIND_OBJECT_FIELD && flags & VYR_FIELD_GROUP);
    }

    [[gnu::noinline]] int walkAlternative(const TypePlan& type, const std::uint8_t* at)
    {
        const std::uint64_t position = loadUnsigned(at, type.lengthWidth) - 1;
        if (position >= type.componentCount) return 0;
        const auto walkChosen = [&](const ComponentPlan& chosen, const TypePlan& part) {
            return part.ownsBlocks && !chosen.isRemoved ? walk(part, at + chosen.offset) : 0;
        };
        return Parts::withComponent(table_, type, static_cast<std::uint32_t>(position), walkChosen);
    }

    [[gnu::always_inline]] int walkEach(const TypePlan& elementType, const std::uint8_t* element, std::uint64_t count,
                                        std::uint32_t stride)
    {
        for (; count != 0; --count, element += stride)
            if (const int result = walk(elementType, element)) return result;
        return 0;
    }

    [[gnu::noinline]] int walkElements(const TypePlan& type, const std::uint8_t* at)
    {
        const TypePlan& elementType = Parts::element(table_, type);
        const std::uint64_t count = std::min(loadUnsigned(at, type.lengthWidth), roomInPlace(*type.entry));
        return elementType.ownsBlocks ? walkEach(elementType, at + type.dataOffset, count, type.stride) : 0;
    }

    [[gnu::noinline]] int walkArray(const TypePlan& type, const std::uint8_t* at)
    {
        void* const handle = pointerAt(at + type.dataOffset);
        if (!handle || isKept(handle)) return 0;
        const TypePlan& elementType = Parts::element(table_, type);
        if (elementType.ownsBlocks) {
            const Access array{world_, handle};
            if (const int result = walkEach(elementType, array.at(), loadUnsigned(at, type.lengthWidth), type.stride))
                return result;
        }
        visit(handle);
        return 0;
    }

    [[gnu::noinline]] int walkList(const TypePlan& type, const std::uint8_t* at)
    {
        const TypePlan& elementType = Parts::element(table_, type);
        for (void* handle = pointerAt(at); handle && !isKept(handle);) {
            void* next;
            {
                const Access node{world_, handle};
                if (const int result = walk(elementType, node.at() + type.dataOffset)) return result;
                next = pointerAt(node.at());
            }
            visit(handle);
            handle = next;
        }
        return 0;
    }

    // Strings in segments, and linked arcs.
    template <bool hasData>
    [[gnu::noinline]] int walkSegments(const TypePlan& type, const std::uint8_t* at)
    {
        for (void* handle = pointerAt(at); handle && !isKept(handle);) {
            void* next;
            void* data;
            {
                const Access node{world_, handle};
                next = pointerAt(node.at());
                data = hasData ? pointerAt(node.at() + type.dataOffset) : nullptr;
            }
            visitData(type, data);
            visit(handle);
            handle = next;
        }
        return 0;
    }

    [[gnu::noinline]] int walkOpenType(const TypePlan& type, const std::uint8_t* at)
    {
        if (!vyrFreeOpenTypeEncoding) return 0;
        const OpenTypeParts parts = openTypeParts(valueAt(world_, *type.entry, at));

        // An encoding that was not allocated with the value.
        const bool isXml = world_.encRules == VYR_XER || world_.encRules == VYR_CXER;
        const bool isBorrowed =
            type.entry->kind == VYR_KIND_OPEN_TYPE_REF_B && !isXml && !(world_.apiFlags & VYR_API_FREE_BOUND_ENCODINGS);
        auto* const encoding = const_cast<std::uint8_t*>(parts.encoding);
        if (isBorrowed || parts.length == 0)
            unmark(type, encoding);
        else
            visitData(type, encoding);

        auto* const decoded = const_cast<std::uint8_t*>(parts.decoded);
        if (!decoded || isKept(decoded)) return 0;
        const Restore callback{world_.walkCallback};
        const Restore walkTable{world_.walkTable};
        const Restore decFlags{world_.decFlags, world_.decFlags & ~OBJECT_HANDLE};
        const Restore apiFlags{world_.apiFlags, world_.apiFlags & ~VYR_API_TYPE_INDEXES};
        return memory::freePDU(world_, parts.pdu, decoded) == 0 ? 0 : VYR_RC_SERIOUS_ERROR;
    }

    [[gnu::noinline]] int walkContaining(const TypePlan& type, const std::uint8_t* at)
    {
        const ContainedParts parts = containedParts(table_, *type.entry);
        const auto walkEncoded = [&](const ComponentPlan& encoded, const TypePlan& string) {
            return walk(string, at + encoded.offset);
        };
        if (const int result = Parts::withComponent(table_, type, 0, walkEncoded)) return result;

        void* const decoded = parts.decoded ? pointerAt(at + parts.decoded->offset) : nullptr;
        if (!decoded || isKept(decoded)) return 0;
        const InContents contents{world_, parts};
        int result;
        {
            const Access block{world_, decoded};
            result = Parts::withComponent(table_, type, 1,
                                          [&](const ComponentPlan&, const TypePlan& part) { return walk(part, block.at()); });
        }
        visit(decoded);
        return result;
    }

    static void* pointerAt(const std::uint8_t* place) { return load<void*>(place); }
    bool isKept(const void* handle) const { return !hasPlainHandles && kept_ && contains(kept_, handle); }
    void visit(void* handle) { visit_(&world_, handle); }

    void visitData(const TypePlan& type, void* data)
    {
        if (!data || isKept(data)) return;
        if (type.entry->flags & VYR_TYPE_OBJECT_HANDLE) return visitObject(type, data);
        visit(data);
    }

    // The decoding flags that tell the callback that a pointer may name a marked object.
    std::uint32_t objectFlags() const
    {
        constexpr std::uint32_t noHandles = VYR_API_TYPE_INDEXES | VYR_API_NO_OBJECT_HANDLES;
        const bool isRootData = world_.decFlags & IGNORE_PDU_TAG && holdsData(*root_);
        return isRootData || (world_.apiFlags & noHandles) == noHandles ? SMART_POINTER : SMART_POINTER | OBJECT_HANDLE;
    }

    [[gnu::noinline]] void visitObject(const TypePlan& type, void* data)
    {
        if (!mayHoldObjects(world_, *type.entry)) return visit(data);
        const Restore flags{world_.decFlags, world_.decFlags | objectFlags()};
        visit(data);
    }

    void unmark(const TypePlan& type, void* data)
    {
        if (!data || !mayHoldObjects(world_, *type.entry)) return;
        const Restore flags{world_.decFlags, world_.decFlags | objectFlags()};
        if (memory::testObj(world_, data) == VYR_MEMORY) memory::unmarkObj(world_, data);
    }

    VyrGlobal& world_;
    const VyrControlTable& table_;
    Visit visit_;
    const VyrPointerSet* kept_;
    const VyrTypeEntry* root_ = nullptr;
};

[[gnu::noinline]] int walkSlowPath(VyrGlobal& world, const VyrControlTable& table, const VyrTypeEntry& type, void* value,
                                   Visit visit)
{
    const Restore flags{world.decFlags, world.decFlags & ~SMART_POINTER};
    const VyrPointerSet* const kept = world.apiFlags & VYR_API_VISITED_SET ? pointerSetOf(world) : nullptr;
    if (const Plan* const plan = findPlan(world, table))
        return FreeingWalk<Planned, false>{world, table, visit, kept}.run(plan->of(type), value);
    return FreeingWalk<Unplanned, false>{world, table, visit, kept}.run(planType(type), value);
}

} // namespace
} // namespace vyr

using namespace vyr;

int dpduWalk(VyrGlobal* world, int pdu, void* value, const VyrControlTable* table, void (*visit)(VyrGlobal*, void*))
{
    if (!world || !visit) return VYR_RC_BAD_ARGUMENT;
    if (!table) return VYR_RC_NO_CONTROL_TABLE;
    world->walkCallback = visit;
    world->walkTable = table;

    const VyrTypeEntry* const type = findPdu(*world, *table, pdu);
    if (!type) return VYR_RC_PARAMETER_RANGE;
    if (!value) return 0;
    if (!world->memMgr) return VYR_RC_NO_MEMORY_MANAGER;
    const Plan* const plan = findPlan(*world, *table);
    if (!plan || !memory::plainHandles(*world) || world->decFlags & SMART_POINTER || world->apiFlags & VYR_API_VISITED_SET)
        return walkSlowPath(*world, *table, *type, value, visit);
    return FreeingWalk<Planned, true>{*world, *table, visit, nullptr}.run(plan->of(*type), value);
}

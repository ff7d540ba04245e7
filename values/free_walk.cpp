// Finds every separately allocated block of a value and hands it to a routine that frees it.
//
// The walk recurses over the nesting of the types, never over the length of a list. A block is read before it is visited, and
// visited after all that it points to, so the routine may free what it gets.
#include <cstdint>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/locked.hpp"
#include "core/memory/pointer_set.hpp"
#include "core/model/components.hpp"
#include "core/model/contents.hpp"
#include "core/model/elements.hpp"
#include "core/model/held_data.hpp"
#include "core/table/kind_blocks.hpp"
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

using Visit = void (*)(VyrGlobal*, void*);

class FreeingWalk
{
public:
    FreeingWalk(VyrGlobal& world, const VyrControlTable& table, Visit visit)
        : world_{world},
          table_{table},
          visit_{visit},
          kept_{world.apiFlags & VYR_API_VISITED_SET ? pointerSetOf(world) : nullptr}
    {
    }

    int run(const VyrTypeEntry& type, void* value)
    {
        constexpr std::uint32_t noHandles = VYR_API_TYPE_INDEXES | VYR_API_NO_OBJECT_HANDLES;
        const bool isTopData = world_.decFlags & IGNORE_PDU_TAG && holdsData(type);
        if (!isTopData && (world_.apiFlags & noHandles) != noHandles) objectFlags_ |= OBJECT_HANDLE;

        int result;
        {
            const Locked block{world_, value};
            result = walk(type, block.at());
        }
        if (result == 0) visit(value);
        return result;
    }

private:
    // All functions below answer 0, or the code that ends the walk. Those with loops stay apart, so that each saves only the
    // registers that it needs.
    [[gnu::always_inline]] int walk(const VyrTypeEntry& type, const std::uint8_t* place)
    {
        if (type.flags & VYR_TYPE_POINTER) return walkPointer(type, place);
        if (blocksOf(type) != Blocks::data) return walkValue(type, place);
        visitData(type, pointerAt(place + type.dataOffset)); // most blocks are these, and get no call of their own
        return 0;
    }

    [[gnu::noinline]] int walkPointer(const VyrTypeEntry& type, const std::uint8_t* place)
    {
        void* const handle = pointerAt(place);
        if (!handle || isKept(handle)) return 0;
        const int result = walkBlock(type, handle);
        if (result == 0) visit(handle);
        return result;
    }

    int walkBlock(const VyrTypeEntry& type, void* handle)
    {
        const Locked block{world_, handle};
        return walkValue(type, block.at());
    }

    int walkValue(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        switch (blocksOf(type)) {
            case Blocks::none: return 0;
            case Blocks::data:
            case Blocks::encodedOid:
                if (formOf(type) == Form::pointer) visitData(type, pointerAt(at + type.dataOffset));
                return 0;
            case Blocks::realText:
                if (loadUnsigned(at, type.lenWidth) == 1) visitData(type, pointerAt(at + type.dataOffset));
                return 0;
            case Blocks::components: return walkComponents(type, at);
            case Blocks::alternative: return walkAlternative(type, at);
            case Blocks::elements: return walkElements(type, at);
            case Blocks::array: return walkArray(type, at);
            case Blocks::list: return walkList(type, at);
            case Blocks::segments:
            case Blocks::dataNodes: visitSegments(type, at); return 0;
            case Blocks::openType: return walkOpenType(type, at);
            case Blocks::containing: return walkContaining(type, at);
            default: return VYR_RC_SERIOUS_ERROR;
        }
    }

    [[gnu::noinline]] int walkComponents(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        const bool isObject = type.kind == VYR_KIND_OBJECT_FIELD;
        for (const Component component : Components{valueAt(world_, type, at)}) {
            if (hasNoBlocks(*component.type) || !component.hasValue() || isFromTable(component)) continue;
            if (isObject && component.field->flags & VYR_FIELD_ADDITION) continue;
            if (component.type->kind == VYR_KIND_OBJECT_FIELD && component.field->flags & VYR_FIELD_GROUP) continue;
            if (const int result = walk(*component.type, component.place)) return result;
        }
        return 0;
    }

    // Decoders point DEFAULT components whose presence is their pointer at the control table.
    bool isFromTable(const Component& component) const
    {
        if (!(component.field->flags & VYR_FIELD_DEFAULT)) return false;
        if (!(component.type->flags & VYR_TYPE_POINTER) && !kindInfo(*component.type).isLinked()) return false;
        const void* const place = defaultValue(table_, *component.field).place;
        return place && loadPointer(place) == loadPointer(component.place);
    }

    int walkAlternative(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        const Component alternative = chosenAlternative(valueAt(world_, type, at));
        return alternative.hasValue() ? walk(*alternative.type, alternative.place) : 0;
    }

    [[gnu::noinline]] int walkElements(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        const Elements elements{valueAt(world_, type, at)};
        if (hasNoBlocks(elements.elementType())) return 0;
        for (auto element = elements.begin(); element != elements.end(); ++element)
            if (const int result = walk(elements.elementType(), element.place())) return result;
        return 0;
    }

    [[gnu::noinline]] int walkArray(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        void* const handle = pointerAt(at + type.dataOffset);
        if (!handle || isKept(handle)) return 0;
        const VyrTypeEntry& elementType = table_.types[type.index];
        if (!hasNoBlocks(elementType)) {
            const Locked array{world_, handle};
            const std::uint8_t* element = array.at();
            for (std::uint64_t left = loadUnsigned(at, type.lenWidth); left != 0; --left, element += type.count)
                if (const int result = walk(elementType, element)) return result;
        }
        visit(handle);
        return 0;
    }

    [[gnu::noinline]] int walkList(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        const VyrTypeEntry& elementType = table_.types[type.index];
        for (void* handle = pointerAt(at); handle && !isKept(handle);) {
            void* next;
            {
                const Locked node{world_, handle};
                if (const int result = walk(elementType, node.at() + type.dataOffset)) return result;
                next = pointerAt(node.at());
            }
            visit(handle);
            handle = next;
        }
        return 0;
    }

    // Strings in segments, and linked arcs.
    [[gnu::noinline]] void visitSegments(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        const bool hasData = blocksOf(type) == Blocks::dataNodes;
        for (void* handle = pointerAt(at); handle && !isKept(handle);) {
            void* next;
            void* data;
            {
                const Locked node{world_, handle};
                next = pointerAt(node.at());
                data = hasData ? pointerAt(node.at() + type.dataOffset) : nullptr;
            }
            visitData(type, data);
            visit(handle);
            handle = next;
        }
    }

    [[gnu::noinline]] int walkOpenType(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        if (!vyrFreeOpenTypeEncoding) return 0;
        const OpenTypeParts parts = openTypeParts(valueAt(world_, type, at));

        // An encoding that was not allocated with the value.
        const bool isXml = world_.encRules == VYR_XER || world_.encRules == VYR_CXER;
        const bool isBorrowed =
            type.kind == VYR_KIND_OPEN_TYPE_REF_B && !isXml && !(world_.apiFlags & VYR_API_FREE_BOUND_ENCODINGS);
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

    [[gnu::noinline]] int walkContaining(const VyrTypeEntry& type, const std::uint8_t* at)
    {
        const ContainedParts parts = containedParts(table_, type);
        if (const int result = walk(table_.types[parts.encoded->type], at + parts.encoded->offset)) return result;

        void* const decoded = parts.decoded ? pointerAt(at + parts.decoded->offset) : nullptr;
        if (!decoded || isKept(decoded)) return 0;
        const InContents contents{world_, parts};
        int result;
        {
            const Locked block{world_, decoded};
            result = walk(table_.types[parts.decoded->type], block.at());
        }
        visit(decoded);
        return result;
    }

    static void* pointerAt(const std::uint8_t* place) { return load<void*>(place); }
    bool isKept(const void* handle) const { return kept_ && contains(kept_, handle); }
    void visit(void* handle) { visit_(&world_, handle); }

    void visitData(const VyrTypeEntry& type, void* data)
    {
        if (!data || isKept(data)) return;
        if (type.flags & VYR_TYPE_OBJECT_HANDLE) return visitObject(type, data);
        visit(data);
    }

    // The routine learns from the decoding flags that a pointer may name a marked object.
    [[gnu::noinline]] void visitObject(const VyrTypeEntry& type, void* data)
    {
        if (!mayHoldObjects(world_, type)) return visit(data);
        const Restore flags{world_.decFlags, world_.decFlags | objectFlags_};
        visit(data);
    }

    void unmark(const VyrTypeEntry& type, void* data)
    {
        if (!data || !mayHoldObjects(world_, type)) return;
        const Restore flags{world_.decFlags, world_.decFlags | objectFlags_};
        if (memory::testObj(world_, data) == VYR_MEMORY) memory::unmarkObj(world_, data);
    }

    VyrGlobal& world_;
    const VyrControlTable& table_;
    Visit visit_;
    const VyrPointerSet* kept_;
    std::uint32_t objectFlags_ = SMART_POINTER;
};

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
    const Restore flags{world->decFlags, world->decFlags & ~SMART_POINTER};
    return FreeingWalk{*world, *table, visit}.run(*type, value);
}

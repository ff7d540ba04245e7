// The plan: what coders and other walks of a value need to know of each type and component, computed once from the control
// table.
//
//     const TypePlan& type = planOf(world).of(entry);
//     for (const ComponentPlan& component : type.components())
//         if (component.isPresent(value)) walk(*component.type, value + component.offset);
//
// A world gets its plan in vyrinit, and its duplicates share it. It holds facts of the table only, never flags or state of a
// call, and is never changed. coder_plan.hpp tells how a coder adds facts and routines of its own.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/base/access.hpp"
#include "core/table/kind.hpp"
#include "core/table/kind_blocks.hpp"
#include "vyr/world_block.h"

namespace vyr {

struct ComponentPlan;

// How the place of a string holds it, for decoders.
enum class Storage : std::uint8_t
{
    other,
    counted,        // {length, pointer to the data}
    varying,        // {length, data}
    pointedText,    // a pointer to characters and a NUL
    text,           // characters and a NUL
    pointedCounted, // a pointer to a counted string
    pointedVarying  // a pointer to a varying string
};

struct TypePlan
{
    std::span<const ComponentPlan> components() const;

    const VyrTypeEntry* entry;
    const TypePlan* element;             // of a SET OF or SEQUENCE OF
    const ComponentPlan* firstComponent; // of a SET, SEQUENCE or CHOICE; the encoded and decoded form of CONTAINING
    const ComponentPlan* firstOwner;     // the first of them that owns blocks
    std::string_view name;               // without attributes; empty when the type has no name of its own
    std::uint32_t index;                 // in the control table and in Plan::types
    std::uint32_t componentCount;
    std::uint32_t size;     // of the value; of what the pointer points to when isPointer
    std::uint32_t stride;   // octets of an element or arc
    std::uint32_t capacity; // bits, characters (without the NUL), elements or arcs that fit in place
    // For strings and arrays in the usual forms (data in place, behind a pointer next to the length, a pointer to a text): any
    // length below this fits the length field and the capacity, and its size can't overflow. 0 for other forms.
    std::uint32_t safeLengths;
    std::uint32_t storageLengths; // the same for a string of any Storage but other
    std::uint16_t dataOffset;
    std::uint16_t lengthWidth; // octets of the number, length, count, selector or presence map

    Family family;
    Form form;
    Links links;
    Unit unit;
    Blocks blocks;
    Storage storage;
    bool isPointer; // the place of a value holds its address
    bool isSigned;
    bool isExtensible;
    bool ownsBlocks;  // a value in its place may point to memory that belongs to it
    bool hasDefaults; // among its components
    bool sizesItself; // when allocated on its own, a value's size depends on its data

    // All that a value can own is one block without further pointers; its address lies at blockOffset in the value's place.
    bool ownsOneBlock;
    std::uint16_t blockOffset;
};

struct ComponentPlan
{
    // value: of the SET or SEQUENCE. Not for removed components.
    bool isPresent(const std::uint8_t* value) const
    {
        if (!mayBeAbsent) return true;
        return presenceMask ? (value[presenceOctet] & presenceMask) != 0 : loadPointer(value + offset) != nullptr;
    }
    void markPresent(std::uint8_t* value) const
    {
        if (presenceMask) value[presenceOctet] |= presenceMask;
    }

    // Decoders point an absent DEFAULT component that is held through a pointer at the control table. Without a presence bit
    // it then looks present, but it was not in the encoding, and the value does not own its memory.
    bool pointsAtDefault(const std::uint8_t* value) const
    {
        return isDefaultShared && loadPointer(defaultPlace) == loadPointer(value + offset);
    }

    const TypePlan* type;
    const VyrFieldEntry* field;
    const ComponentPlan* nextOwner; // the next component that owns blocks
    const void* defaultPlace;       // laid out like the component's place; nullptr: no DEFAULT, or one of zero octets
    std::string_view name;          // without attributes; empty when it has none
    std::uint32_t offset;           // of its place in the value, also for alternatives
    std::uint32_t number;           // from 1; an alternative's selector
    std::uint16_t presenceOctet;
    std::uint8_t presenceMask; // 0: it has no presence bit

    bool mayBeAbsent;
    bool isOptional; // OPTIONAL or DEFAULT
    bool hasDefault;
    bool isDefaultShared; // the DEFAULT value stays in the control table, and values point at it
    bool isAddition;      // after the extension marker, in a group or not
    bool isRemoved;       // from the ASN.1 specification: it has a place, but never a value
    bool isReferenced;    // by a component relation
    bool holdsUnknown;    // keeps unknown extension additions or an unknown alternative
    bool isAlwaysOwned;   // never absent, never a shared DEFAULT, no addition: what it points to belongs to the value
};

inline std::span<const ComponentPlan> TypePlan::components() const { return {firstComponent, componentCount}; }

// The modules that add their own facts to a plan.
enum class PlanSlot : std::uint8_t
{
    berEncoder,
    berDecoder,
    perAligned,
    perUnaligned,
    oer,
    xerEncoder,
    xerDecoder,
    exerEncoder,
    exerDecoder,
    checker,
    count
};

struct PlanBlock;

struct Plan
{
    const TypePlan& of(const VyrTypeEntry& entry) const { return types[static_cast<std::size_t>(&entry - table->types)]; }
    std::size_t indexOf(const ComponentPlan& component) const
    {
        return static_cast<std::size_t>(&component - components.data());
    }

    const VyrControlTable* table;

    // By type index. One extra entry, of no kind, stands for indexes outside the table.
    std::span<const TypePlan> types;

    // A type's components are contiguous. Types that differ only in tags or constraints share them.
    std::span<const ComponentPlan> components;

    mutable std::array<std::atomic<PlanBlock*>, static_cast<std::size_t>(PlanSlot::count)> slots;
    mutable std::atomic<std::uint32_t> holders;
};

// The world's plan if it is that of this table.
inline const Plan* findPlan(const VyrGlobal& world, const VyrControlTable& table)
{
    const auto* const plan = world.block ? static_cast<const Plan*>(world.block->plan) : nullptr;
    return plan && plan->table == &table ? plan : nullptr;
}

// Gives the world a plan of its control table in place of the one that it has. False: out of memory.
bool makePlan(VyrGlobal& world);
[[gnu::cold]] const Plan& replan(VyrGlobal& world);

// The plan of the world's control table, inside a call. A world that was given another table is planned anew.
inline const Plan& planOf(VyrGlobal& world)
{
    const Plan* const plan = findPlan(world, *world.controlTable);
    return plan ? *plan : replan(world);
}

void sharePlan(const VyrGlobal& source); // with a duplicate
void releasePlan(VyrGlobal& world);

// One type or component without its links to others, for walks that must do without a plan. It may own blocks unless its kind
// rules that out.
TypePlan planType(const VyrTypeEntry& entry);
ComponentPlan planComponent(const VyrControlTable& table, const VyrTypeEntry& parent, std::uint32_t position);

} // namespace vyr

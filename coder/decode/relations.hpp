// Component relations while a value is decoded: which type an open type holds depends on another component.
//
//     const RelationScope scope{world, type};                       around a SET, SEQUENCE or CHOICE
//     noteComponent(builder, component, place);                     after each component
//     noteAbsence(world, component);                                or in its place, under rules that fix the order
//
//     const int pdu = findContents(builder, type, place);           for an open type (VYR_KIND_OPEN_TYPE)
//     if (pdu == 0) ...                                             keep the encoding in the value
//
//     decodeOpenTypes(world);                                       at the end of the outermost call, its input closed
//
// An encoding that was kept is decoded there if its type is known by then. All of this does nothing unless
// VyrGlobal.nestedDecFlags holds AUTOMATIC_ENCDEC. Places lie in the builder's innermost block. They are noted only where a
// relation needs them, because lists of more than 4 GiB have elements that no note can name (ValueBuilder::placeOf).
//
// After a failure the clean-up of the outermost call forgets everything: vyrFreeScopeStack(world), and
// vyrFreeEncodedTypesList(world, false).
#pragma once

#include <cstdint>

#include "coder/decode/value_builder.hpp"
#include "core/notes/waiting.hpp"
#include "vyr/flags.h"
#include "vyr/open_types.h"

namespace vyr {

inline bool followsRelations(const VyrGlobal& world) { return (world.nestedDecFlags & AUTOMATIC_ENCDEC) != 0; }

class RelationScope
{
public:
    RelationScope(VyrGlobal& world, const VyrTypeEntry& type)
        : world_{world}, type_{isNeeded(type) && followsRelations(world) ? &type : nullptr}, around_{world.elementScope}
    {
        if (type_) vyrNewScopeInfo(&world_, type_);
    }
    ~RelationScope()
    {
        if (!type_) return;
        vyrEndScopeInfo(&world_, type_);
        world_.elementScope = around_; // components that follow belong to the element around this one again
    }
    static bool isNeeded(const VyrTypeEntry& type) { return (type.flags & (VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE)) != 0; }

    RelationScope(const RelationScope&) = delete;
    RelationScope& operator=(const RelationScope&) = delete;

private:
    VyrGlobal& world_;
    const VyrTypeEntry* type_;
    std::uint32_t around_;
};

// type: of the component, which lies or whose pointer lies at the place.
inline void noteComponent(VyrGlobal& world, const VyrFieldEntry& field, const VyrTypeEntry& type, void* block,
                          std::uint32_t offset)
{
    if (!(field.flags & VYR_FIELD_REFERENCED) || !followsRelations(world)) return;
    vyrNewReferenced(&world, static_cast<std::uint16_t>(&field - world.walkTable->fields), &type, block, offset);
}

inline void noteComponent(const ValueBuilder& builder, const VyrFieldEntry& field, const VyrTypeEntry& type,
                          const std::uint8_t* place)
{
    if (!followsRelations(builder.world)) return;
    const Place noted = builder.placeOf(place);
    noteComponent(builder.world, field, type, noted.block, noted.offset);
}
inline void noteComponent(const ValueBuilder& builder, const ComponentPlan& component, const std::uint8_t* place)
{
    if (component.isReferenced) [[unlikely]]
        noteComponent(builder, *component.field, *component.type->entry, place);
}

// Optional: open types behind the component then need not wait to learn that its DEFAULT value selects their contents.
void noteAbsence(VyrGlobal& world, const ComponentPlan& component);

// The PDU number of what an open type holds; 0 when it is not known, or not yet. isEmpty: the encoding has no octets, though
// the value will hold one.
int findContents(const ValueBuilder& builder, const VyrTypeEntry& type, const std::uint8_t* place, TextPosition text = {},
                 bool isEmpty = false);

// The same for one that had to wait.
int contentsOf(VyrGlobal& world, const WaitingOpenType& openType);

// For an encoding whose rules nothing tells, such as hexadecimal digits in XML: whether its type is known, so that a strict
// decoder has to refuse it. If the type becomes known later, the call fails at its end with Row::xmlTagExpected.
bool isKnownButUncheckable(const ValueBuilder& builder, const VyrTypeEntry& type, const std::uint8_t* place);

// Also frees the scopes. The encodings that have become superfluous are freed by vyrFreeEncodedTypesList(world, true), when the
// whole call has succeeded.
void decodeOpenTypes(VyrGlobal& world);

} // namespace vyr

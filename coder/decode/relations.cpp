#include "coder/decode/relations.hpp"

#include "core/memory/locked.hpp"
#include "core/model/facts.hpp"
#include "core/notes/notes.hpp"
#include "core/notes/waiting.hpp"
#include "values/object_sets/selection.hpp"

namespace vyr {
namespace {

std::uint32_t scopeOf(const VyrGlobal& world, const Scopes& scopes, const SelectingComponent& component)
{
    switch (component.kind) {
        case ConstraintKind::elementReference: return scopes.elementNumber(world);
        case ConstraintKind::outerReference: return scopes.elementNumber(component.levels);
        default: return scopes.number();
    }
}

// Records an open type when a decoder reaches it. Without a constraint the type of its contents can't be determined.
WaitingOpenType describe(VyrGlobal& world, const VyrTypeEntry& type, const Place& place)
{
    const VyrControlTable& table = *world.walkTable;
    WaitingOpenType openType{
        .place = place,
        .type = &type,
        .constraint = selectingConstraint(table, type),
        .component = References::none,
        .isUncheckable = false,
        .isEmpty = false,
        .inStoredEncoding = (world.block->state & VYR_STATE_STORED_ENCODING) != 0,
        .hadErrorHook = world.errorHookObject != nullptr,
        .rules = static_cast<std::uint8_t>(world.encRules),
        .depth = world.block->seqSetDepth,
    };
    if (!openType.constraint || kindOf(*openType.constraint) != ConstraintKind::relation) return openType;

    const WorldNotes* const notes = findNotes(world);
    if (!notes || !notes->scopes.anyOpen()) {
        openType.constraint = nullptr;
        return openType;
    }
    const SelectingComponent component = selectingComponent(table, *openType.constraint);
    openType.scope = scopeOf(world, notes->scopes, component);
    openType.field = component.field;
    openType.component = notes->references.find(openType.scope, openType.field);
    return openType;
}

bool hasToWait(const VyrGlobal& world, const WaitingOpenType& openType)
{
    if (!openType.place.block) return false;
    const bool isRelation = kindOf(*openType.constraint) == ConstraintKind::relation;
    return (isRelation && openType.component == References::none) || world.nestedDecFlags & DONT_FREE_ENCODED;
}

void wait(VyrGlobal& world, WaitingOpenType openType)
{
    WorldNotes& notes = notesOf(world);
    openType.path = notes.paths.keep(world);
    notes.scopes.wait(openType, kindOf(*openType.constraint) == ConstraintKind::relation);
}

} // namespace

int contentsOf(VyrGlobal& world, const WaitingOpenType& openType)
{
    if (kindOf(*openType.constraint) != ConstraintKind::relation) return selectPdu(world, *openType.constraint, nullptr);

    WorldNotes& notes = notesOf(world);
    std::uint32_t component = openType.component;
    if (component == References::none) component = notes.references.find(openType.scope, openType.field);
    const Place place = component == References::none ? Place{} : notes.references[component];
    if (!place.block) // it is absent
        return selectPdu(world, *openType.constraint, defaultOf(world, world.walkTable->fields[openType.field]).at);
    const Locked block{world, place.block};
    return selectPdu(world, *openType.constraint, block.at() + place.offset);
}

void noteAbsence(VyrGlobal& world, const ComponentPlan& component)
{
    WorldNotes* const notes = followsRelations(world) ? findNotes(world) : nullptr;
    if (!notes || !notes->scopes.anyOpen()) return;
    const auto field = static_cast<std::uint16_t>(component.field - world.walkTable->fields);
    notes->references.add(notes->scopes.elementNumber(world), field, {});
}

int findContents(VyrGlobal& world, const VyrTypeEntry& type, void* block, std::uint32_t offset, TextPosition text, bool isEmpty)
{
    if (!followsRelations(world)) return 0;
    WaitingOpenType openType = describe(world, type, {block, offset});
    openType.text = text;
    openType.isEmpty = isEmpty;
    if (!openType.constraint) return 0;
    if (!hasToWait(world, openType)) return contentsOf(world, openType);
    wait(world, openType);
    return 0;
}

bool isKnownButUncheckable(VyrGlobal& world, const VyrTypeEntry& type, void* block, std::uint32_t offset)
{
    if (!followsRelations(world)) return false;
    WaitingOpenType openType = describe(world, type, {block, offset});
    if (!openType.constraint) return false;
    if (!hasToWait(world, openType)) return contentsOf(world, openType) != 0;
    openType.isUncheckable = true;
    wait(world, openType);
    return false;
}

void decodeOpenTypes(VyrGlobal& world)
{
    vyrDecodeRestOfOpenType(&world);
    vyrFreeScopeStack(&world);
}

} // namespace vyr

using namespace vyr;

void vyrNewScopeInfo(VyrGlobal* world, const VyrTypeEntry* type)
{
    if (isInCall(world)) notesOf(*world).scopes.begin(*world, type);
}

void vyrEndScopeInfo(VyrGlobal* world, const VyrTypeEntry* type)
{
    if (WorldNotes* const notes = world ? findNotes(*world) : nullptr) notes->scopes.end(*world, type);
}

void vyrNewReferenced(VyrGlobal* world, std::uint16_t field, const VyrTypeEntry* type, void* block, std::uint32_t offset)
{
    WorldNotes* const notes = isInCall(world) ? findNotes(*world) : nullptr;
    if (!notes || !notes->scopes.anyOpen()) return;
    Place place{block, offset};
    if (type->flags & VYR_TYPE_POINTER) place = {load<void*>(Locked{*world, block}.at() + offset), 0};
    notes->references.add(notes->scopes.elementNumber(*world), field, place);
}

void* vyrNewReferencing(VyrGlobal* world, const VyrTypeEntry* type, void* block, std::uint32_t offset)
{
    if (!isInCall(world)) return nullptr;
    const WaitingOpenType openType = describe(*world, *type, {block, offset});
    if (!openType.constraint) return nullptr;
    if (hasToWait(*world, openType)) {
        wait(*world, openType);
        return nullptr;
    }
    void* const reference = memory::allocHandle(*world, sizeof openType);
    store<WaitingOpenType>(Locked{*world, reference}.at(), openType);
    return reference;
}

int vyrFindPduNumberOfOpenType(VyrGlobal* world, void* reference)
{
    return isInCall(world) && reference ? contentsOf(*world, load<WaitingOpenType>(Locked{*world, reference}.at())) : 0;
}

void vyrFreeReferencing(VyrGlobal* world, void* reference)
{
    if (isInCall(world) && reference) memory::freeHandle(*world, reference);
}

void vyrStoreErrorInfo(VyrGlobal*) {}

void vyrFreeScopeStack(VyrGlobal* world)
{
    if (!world) return;
    if (WorldNotes* const notes = findNotes(*world)) notes->forgetRelations();
    world->scopeCounter = 0;
    world->elementScope = 0;
}

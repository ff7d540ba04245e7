/*
 * Finds which PDU an open type holds by way of the component that selects it. Components are noted
 * under a scope number as they are decoded; selectorOf looks the deciding one up, and contentsBy
 * reads its value and makes the selection. If that component is still to come, or
 * DONT_FREE_ENCODED is set, describe and wait queue the open type instead, and contentsOf answers
 * for it later. The notes belong to the world, and a scope has to be open before a component is
 * noted or looked up.
 */
#include "coder/decode/relations.hpp"

#include "core/memory/locked.hpp"
#include "core/model/facts.hpp"
#include "core/notes/notes.hpp"
#include "core/notes/waiting.hpp"
#include "values/object_sets/selection.hpp"

namespace vyr {
namespace {

// Must give the number under which vyrNewReferenced or noteAbsence noted the component; with
// another one the search fails and the key counts as still to come.
std::uint32_t scopeOf(const VyrGlobal& world, const Scopes& scopes, const SelectingComponent& component)
{
    switch (component.kind) {
        case ConstraintKind::elementReference: return scopes.elementNumber(world);
        case ConstraintKind::outerReference: return scopes.elementNumber(component.levels);
        default: return scopes.number();
    }
}

// What tells the type of an open type's contents when a decoder reaches it.
struct Selector
{
    const VyrConstraintNode* constraint = nullptr; // nullptr: the type can't be determined
    std::uint32_t scope = 0;
    std::uint16_t field = 0;
    bool isKeyBehind = false;
    Place key{};
};

Selector selectorOf(VyrGlobal& world, const VyrTypeEntry& type)
{
    const VyrControlTable& table = *world.walkTable;
    const VyrConstraintNode* const constraint = selectingConstraint(table, type);
    // Without a relation no key is needed, and the constraint alone makes the selection.
    if (!constraint || kindOf(*constraint) != ConstraintKind::relation) return {constraint};

    WorldNotes* const notes = findNotes(world);
    if (!notes || !notes->scopes.anyOpen()) return {};
    const SelectingComponent component = selectingComponent(table, *constraint);
    const std::uint32_t scope = scopeOf(world, notes->scopes, component);
    const std::uint32_t key = notes->references.find(scope, component.field);
    // Not noted yet: the selector keeps the scope and field that name the key.
    if (key == References::none) return {constraint, scope, component.field, true};
    return {constraint, scope, component.field, false, notes->references[key]};
}

int contentsBy(VyrGlobal& world, const VyrConstraintNode& constraint, std::uint16_t field, const Place& key)
{
    if (kindOf(constraint) != ConstraintKind::relation) return selectPdu(world, constraint, nullptr);
    // A key without a block stands for an absent component, whose DEFAULT value then selects.
    if (!key.block) return selectPdu(world, constraint, defaultOf(world, world.walkTable->fields[field]).at);
    // The lock has to last until selectPdu has read the key.
    const Locked block{world, key.block};
    return selectPdu(world, constraint, block.at() + key.offset);
}

int contentsBy(VyrGlobal& world, const Selector& selector)
{
    return contentsBy(world, *selector.constraint, selector.field, selector.key);
}

// Without a block there is no place to come back to, so the answer is sought at once.
bool hasToWait(const VyrGlobal& world, const Selector& selector, const void* block)
{
    return block && (selector.isKeyBehind || world.nestedDecFlags & DONT_FREE_ENCODED);
}

// Takes a snapshot of the depth, rules and state, which may have changed by the time the encoding
// is decoded. Type and constraint must point into the walk table, since they are stored as
// indexes.
WaitingOpenType describe(const VyrGlobal& world, const VyrTypeEntry& type, const Place& place, const Selector& selector)
{
    const VyrControlTable& table = *world.walkTable;
    const OpenTypeContext context{
        .depth = world.block->seqSetDepth,
        .type = static_cast<std::uint16_t>(&type - table.types),
        .constraint = static_cast<std::uint16_t>(selector.constraint - table.constraints),
        .field = selector.field,
        .rules = static_cast<std::uint8_t>(world.encRules),
        .inStoredEncoding = (world.block->state & VYR_STATE_STORED_ENCODING) != 0,
        .hadErrorHook = world.errorHookObject != nullptr,
        .isKeyBehind = selector.isKeyBehind,
    };
    return {context, place, selector.isKeyBehind ? unknownKey(selector.scope) : selector.key};
}

void wait(VyrGlobal& world, WaitingOpenType& openType)
{
    WorldNotes& notes = notesOf(world);
    const Paths::Path path = notes.paths.keep(world);
    openType.around = path.around;
    openType.element = path.element;
    notes.scopes.wait(openType, kindOf(world.walkTable->constraints[openType.constraint]) == ConstraintKind::relation);
}

} // namespace

// The stored indexes count in world.walkTable, so it must be the same table as when the open type
// was described.
int contentsOf(VyrGlobal& world, const WaitingOpenType& openType)
{
    return contentsBy(world, world.walkTable->constraints[openType.constraint], openType.field, openType.key);
}

void noteAbsence(VyrGlobal& world, const ComponentPlan& component)
{
    WorldNotes* const notes = followsRelations(world) ? findNotes(world) : nullptr;
    if (!notes || !notes->scopes.anyOpen()) return;
    const auto field = static_cast<std::uint16_t>(component.field - world.walkTable->fields);
    notes->references.add(notes->scopes.elementNumber(world), field, absentKey);
}

int findContents(const ValueBuilder& builder, const VyrTypeEntry& type, const std::uint8_t* place, TextPosition text,
                 bool isEmpty)
{
    VyrGlobal& world = builder.world;
    if (!followsRelations(world)) return 0;
    const Selector selector = selectorOf(world, type);
    if (!selector.constraint) return 0;
    if (!hasToWait(world, selector, builder.block.handle)) return contentsBy(world, selector);
    // The place is worked out only for an open type that waits: placeOf raises an error for
    // offsets beyond 32 bits, which one answered at once is spared.
    WaitingOpenType openType = describe(world, type, builder.placeOf(place), selector);
    openType.text = text;
    openType.isEmpty = isEmpty;
    wait(world, openType);
    return 0;
}

bool isKnownButUncheckable(const ValueBuilder& builder, const VyrTypeEntry& type, const std::uint8_t* place)
{
    VyrGlobal& world = builder.world;
    if (!followsRelations(world)) return false;
    const Selector selector = selectorOf(world, type);
    if (!selector.constraint) return false;
    if (!hasToWait(world, selector, builder.block.handle)) return contentsBy(world, selector) != 0;
    WaitingOpenType openType = describe(world, type, builder.placeOf(place), selector);
    openType.isUncheckable = true;
    wait(world, openType);
    return false;
}

void decodeOpenTypes(VyrGlobal& world)
{
    // The order matters: the waiting open types need the notes that vyrFreeScopeStack discards.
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
    if (WorldNotes* const notes = world ? findNotes(*world) : nullptr) notes->scopes.end(*world, type, notes->references);
}

void vyrNewReferenced(VyrGlobal* world, std::uint16_t field, const VyrTypeEntry* type, void* block, std::uint32_t offset)
{
    WorldNotes* const notes = isInCall(world) ? findNotes(*world) : nullptr;
    if (!notes || !notes->scopes.anyOpen()) return;
    Place place{block, offset};
    // A component held through a pointer is noted as the start of the block it points to, so the
    // pointer must be set by now. A null pointer gives a key without a block, which counts as
    // absent.
    if (type->flags & VYR_TYPE_POINTER) place = {load<void*>(Locked{*world, block}.at() + offset), 0};
    notes->references.add(notes->scopes.elementNumber(*world), field, place);
}

// Returns a reference only if the contents can be selected now; the result is nullptr while the
// open type waits, or when its type can't be determined. The caller frees the reference with
// vyrFreeReferencing.
void* vyrNewReferencing(VyrGlobal* world, const VyrTypeEntry* type, void* block, std::uint32_t offset)
{
    if (!isInCall(world)) return nullptr;
    const Selector selector = selectorOf(*world, *type);
    if (!selector.constraint) return nullptr;
    if (hasToWait(*world, selector, block)) {
        WaitingOpenType openType = describe(*world, *type, {block, offset}, selector);
        wait(*world, openType);
        return nullptr;
    }
    void* const reference = memory::allocHandle(*world, sizeof selector);
    // Selector must stay plain data, because this copy is later freed as raw memory, without a
    // destructor.
    store<Selector>(Locked{*world, reference}.at(), selector);
    return reference;
}

int vyrFindPduNumberOfOpenType(VyrGlobal* world, void* reference)
{
    return isInCall(world) && reference ? contentsBy(*world, load<Selector>(Locked{*world, reference}.at())) : 0;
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
    // Numbering starts again at 0 even if there were no notes.
    world->scopeCounter = 0;
    world->elementScope = 0;
}

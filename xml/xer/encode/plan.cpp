/*
 * Derives from the control table's plan what the encoder looks up for each type and component:
 * routine, names, limits and links. typesOf gives the finished array, which Encoder::typeOf
 * indexes by an entry's place in the table. makeTypes needs its three passes in order: components
 * borrow names from their types, and lists and constructed types then refer to finished types and
 * components.
 */
#include "xml/xer/encode/plan.hpp"

#include <algorithm>

#include "core/table/coder_plan.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/fields.hpp"
#include "xml/xer/encode/encoder.hpp"

namespace vyr::xer::encode {
namespace {

Name nameOf(const char* text) { return text ? Name{text} : Name{}; }

bool has(const VyrTypeEntry& type, std::uint32_t flags) { return (type.flags & flags) == flags; }

// No flag lets a length exceed room; a length between limit and room is accepted by
// checkLongerThanLimit under NOCONSTRAIN. UINT64_MAX, which a negative bound leaves in both, means
// no limit.
void setLimits(Type& type)
{
    const VyrTypeEntry& entry = type.entry();
    type.room = type.limit = UINT64_MAX;
    if (entry.bound < 0) return;
    // The bound includes the NUL, so 11 allows 10 characters. A bound of 0 is left alone, since 0
    // - 1 would wrap to UINT64_MAX.
    const bool countsNul = entry.kind == VYR_KIND_CHAR_STRING_NLLTRM && entry.bound != 0;
    const std::uint64_t bound = static_cast<std::uint64_t>(entry.bound) - countsNul;
    const bool isConstrained = has(entry, VYR_TYPE_SIZE_BOUNDED) && !type.plan->isExtensible;
    if (type.plan->form == Form::varying) type.room = roomInPlace(entry);
    if (type.plan->form == Form::text && !type.isPointer && isConstrained) type.room = bound;
    // Only a constrained type with the truncate flag is held to its bound: a text behind a pointer
    // with bound 10 gets limit 10 but unlimited room. Without the flag, limit equals room.
    type.limit = isConstrained && has(entry, VYR_TYPE_TRUNCATE) ? bound : type.room;
}

void setRoutines(Type& type, VyrGlobal& world)
{
    const VyrTypeEntry& entry = type.entry();
    const VyrRoutine linked = world.block->xerEncKinds[std::min<std::uint32_t>(entry.kind, VYR_KIND_SKIPPED)];
    type.writeByKind = entry.kind == VYR_KIND_NULL ? writeNull : reinterpret_cast<Routine>(linked);
    const bool hasAttributes =
        typeAttribute(world, entry, TypeAttribute::userFunction) || typeAttribute(world, entry, TypeAttribute::isContext);
    type.write = hasAttributes ? writeWithAttributes : type.writeByKind;
}

// An item is named by the list's identifier or else by its type, unless it is an element by itself.
void setElement(Type& list, const Type& element, PlanMaker& maker)
{
    const VyrControlTable& table = maker.table;
    list.element = &element;
    const bool isDelimited = listItemForm(element.entry().kind) == ListItemForm::delimited;
    // Counted from 1, with 0 for none: a subKind of 3 means fields[2].
    const std::uint32_t fieldNumber = isDelimited ? list.entry().subKind : 0;
    if (const char* const identifier = fieldNumber ? fieldName(table, table.fields[fieldNumber - 1]) : nullptr) {
        list.elementField = &table.fields[fieldNumber - 1];
        list.elementName = Name{identifier};
    } else if (isDelimited || element.plan->family == Family::null) {
        list.elementName = element.name;
        // Looked up only in this branch, so a name given by the application never replaces the
        // list's own identifier.
        list.mayRenameElements = typeAttribute(maker.world, element.entry(), TypeAttribute::elementName).has_value();
    }
}

const Type* makeTypes(PlanMaker& maker)
{
    const std::span<Type> types = maker.forTypes<Type>();
    const std::span<Component> components = maker.forComponents<Component>();
    for (const TypePlan& plan : maker.plan.types) {
        Type& type = types[plan.index];
        type.plan = &plan;
        type.isPointer = plan.isPointer;
        type.isUtf8 = holdsUtf8(*plan.entry);
        type.isClockTime = holdsClockTime(*plan.entry);
        type.name = nameOf(ownOrXmlTypeName(maker.world, *plan.entry));
        setRoutines(type, maker.world);
        setLimits(type);
        if (plan.family == Family::bitString) type.fewestBits = sizeBounds(maker.table, *plan.entry).lower;
    }
    for (const ComponentPlan& plan : maker.plan.components) {
        const Type& type = types[plan.type->index];
        components[maker.plan.indexOf(plan)] = {&plan, &type, plan.offset, !plan.mayBeAbsent && !plan.isRemoved,
                                                plan.name.empty() ? type.name : Name{plan.name}};
    }
    // A pass of its own, because a list may come before its element type in the table, and
    // setElement copies that type's name.
    for (Type& type : types) {
        if (type.plan->element) setElement(type, types[type.plan->element->index], maker);
        if (type.plan->componentCount == 0) continue;
        type.firstComponent = &components[maker.plan.indexOf(*type.plan->firstComponent)];
        type.hasMandatory = std::ranges::any_of(type.components(), &Component::isMandatory);
        type.hasAdditions = has(type.entry(), VYR_TYPE_EXTENSIBLE | VYR_TYPE_ADDITIONS);
    }
    return types.data();
}

} // namespace

Name::Name(std::string_view name) : text{name}
{
    // Only a short name gets a stored end tag. For "ab" it holds "ab>" from offset 2, which
    // Encoder::open copies after its "<". Longer names go through putTag.
    if (!isShort()) return;
    endTag = {'<', '/'};
    *std::ranges::copy(name, endTag.begin() + 2).out = '>';
}

const Type* typesOf(VyrGlobal& world) { return coderPlan<makeTypes>(world, PlanSlot::xerEncoder); }

} // namespace vyr::xer::encode

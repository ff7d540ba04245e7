/*
 * Works out what the decoder has to know about each type before it reads a value: element names,
 * length limits, enumerators, components and list items. makeTypes goes over the types twice. The
 * first pass fills in what a type can tell by itself; the second ties lists to their items and
 * components to their types, whose tags must be set by then. The finished entries point to one
 * another and into the control table, so neither may move afterwards.
 */
#include "xml/xer/decode/plan.hpp"

#include <algorithm>

#include "coder/enumerator_positions.hpp"
#include "core/call/call.hpp"
#include "core/table/coder_plan.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/fields.hpp"
#include "core/table/types.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::xer::decode {
namespace {

std::string_view textOf(const char* name) { return name ? name : std::string_view{}; }

void planNames(VyrGlobal& world, Type& type)
{
    const VyrTypeEntry& entry = *type.entry;
    type.tag = TagName{textOf(ownOrXmlTypeName(world, entry))};
    // Where both names are tolerated, the later one stays: UniversalString replaces the type's own
    // name.
    for (const std::string_view name : {textOf(vyr_typename(&entry)), std::string_view{"UniversalString"}})
        if (isToleratedXmlTypeName(entry, name)) type.toleratedName = name;
    for (const TypeAttribute one : {TypeAttribute::elementLimit, TypeAttribute::secondRoot, TypeAttribute::elementName})
        type.hasAttributes |= typeAttribute(world, entry, one).has_value();
}

void planBounds(const VyrControlTable& table, Type& type)
{
    const VyrTypeEntry& entry = *type.entry;
    type.bound = type.checkedBound = noBound;
    type.holdsUtf8 = type.unit == Unit::octet && holdsUtf8(entry);
    type.hasSyntax = type.family == Family::timeText || holdsIri(entry) || holdsClockTime(entry);
    type.hasNamedBits = type.family == Family::bitString && entry.index != 0;
    if (type.hasNamedBits) type.fewestBits = sizeBounds(table, entry).lower;
    if (!(entry.flags & VYR_TYPE_SIZE_BOUNDED) || entry.bound < 0) return;

    // In the text form the limit is one less than the table's bound, so 11 gives 10. A bound of 0
    // is left alone, for 0 - 1 would wrap around to noBound.
    const std::uint64_t bound = static_cast<std::uint64_t>(entry.bound) - (type.form == Form::text && entry.bound != 0);
    const bool isIdentifier = type.family == Family::objectIdentifier || type.family == Family::encodedOid;
    const bool isInPlace = type.form != Form::pointer && !type.isPointer;
    // These limits hold under NOCONSTRAIN too. For other types, such as lists and strings behind a
    // pointer, bound stays noBound, and at most checkedBound is set below.
    if (isIdentifier || (!type.element && (isInPlace || type.form == Form::fixed))) type.bound = type.checkedBound = bound;

    // An extensible type without a fixed capacity is not truncated.
    const bool mayGrow = type.isExtensible && (type.form != Form::varying || type.element);
    if (entry.flags & VYR_TYPE_TRUNCATE && !mayGrow) type.checkedBound = bound;
}

// The last entry of an extensible type stands for all identifiers that the table does not know.
void planEnumerators(PlanMaker& maker, Type& type)
{
    if (type.entry->index == 0) return; // the table doesn't list its enumerators
    const EnumTable table = enumTable(maker.table, *type.entry);
    if (!table.root.names) return;
    type.holdsPosition = holdsPosition(maker.table, *type.entry);
    const std::size_t inRoot = table.root.values.size();
    if (!table.extension.values.empty())
        type.unknownEnumerator = &table.extension.values.back();
    else if (type.holdsPosition && type.isExtensible && inRoot != 0)
        type.unknownEnumerator = &table.root.values.back();

    // The entry for unknown identifiers is the last of root and extension taken together, so a
    // length shorter by one leaves out just that one. With 3 in the root and 2 in the extension, 4
    // can be found by name, and the fifth gives unknownEnumerator.
    const auto all = maker.array<Enumerator>(inRoot + table.extension.values.size() - (type.unknownEnumerator ? 1 : 0));
    for (std::size_t i = 0; i < all.size(); ++i) {
        const Enumerators& list = i < inRoot ? table.root : table.extension;
        const std::size_t position = i < inRoot ? i : i - inRoot;
        const auto* const name = reinterpret_cast<const char*>(list.names[position]);
        all[i] = {textOf(name ? name_of(name) : nullptr), list.values[position]};
    }
    type.enumerators = all;
}

void planParts(Type& type, std::span<Component> parts, std::span<const Type> types)
{
    type.firstPart = parts.data();
    type.firstAddition = type.componentCount;
    // Goes backwards because a component takes groupEnd from the one after it. If components 1 and
    // 2 of 4 form a group, 2 gets groupEnd 3 and 1 copies it. In this order firstAddition also
    // ends at the lowest index of an addition.
    for (std::uint32_t index = type.componentCount; index-- != 0;) {
        const ComponentPlan& plan = type.components()[index];
        Component& part = parts[index] = {plan, &types[plan.type->index]};
        part.isMandatory = !plan.isOptional && !plan.isRemoved && !plan.holdsUnknown;
        if (plan.isAddition) type.firstAddition = index;
        if (plan.holdsUnknown) {
            type.holder = &part;
            continue;
        }
        // A component without an identifier goes by the tag of its type, which the first pass of
        // makeTypes has set.
        part.tag = plan.name.empty() ? part.xer->tag : TagName{plan.name};
        if (!(plan.field->flags & VYR_FIELD_GROUP)) continue;
        const bool goesOn =
            index + 1 < parts.size() && parts[index + 1].groupEnd != 0 && continuesGroup(*plan.field, *parts[index + 1].field);
        part.groupEnd = goesOn ? parts[index + 1].groupEnd : index + 1;
    }
}

// X.680 26, table 5. A deferred value stands in a list as that of its PDU would.
void planItems(PlanMaker& maker, Type& list, const Type& item)
{
    const VyrTypeEntry* const bound =
        isDeferred(*item.entry) ? findContentsPdu(maker.world, maker.table, item.entry->index) : nullptr;
    const std::uint32_t kind = bound ? bound->kind : item.entry->kind;
    list.item = &item;
    // NULL is left out although its list form isn't delimited either.
    list.hasBareItems = listItemForm(kind) != ListItemForm::delimited && kind != VYR_KIND_NULL;
    list.itemTag = item.tag;

    const std::uint32_t fieldNumber = list.entry->subKind;
    if (fieldNumber == 0 || item.family == Family::null) return;
    // Field numbers start at 1, as 0 means that there is none. If the field has no name, the items
    // keep the tag of their type.
    if (const char* const identifier = fieldName(maker.table, maker.table.fields[fieldNumber - 1])) {
        list.itemField = &maker.table.fields[fieldNumber - 1];
        list.itemTag = TagName{identifier};
    }
}

const Type* makeTypes(PlanMaker& maker)
{
    const std::span<Type> types = maker.forTypes<Type>();
    const std::span<Component> components = maker.forComponents<Component>();
    const VyrRoutine* const routines = maker.world.block->xerDecKinds;
    for (const TypePlan& plan : maker.plan.types) {
        Type& type = types[plan.index] = Type{plan};
        // Kinds above VYR_KIND_SKIPPED share its routine, which keeps the index within that entry.
        type.read =
            reinterpret_cast<decltype(type.read)>(routines[std::min<std::uint32_t>(plan.entry->kind, VYR_KIND_SKIPPED)]);
        planNames(maker.world, type);
        planBounds(maker.table, type);
        if (plan.family == Family::enumerated) planEnumerators(maker, type);
    }
    for (Type& type : types) {
        if (type.element) planItems(maker, type, types[type.element->index]);
        // The components of a type take the same places in this array as in the common plan.
        if (type.componentCount != 0)
            planParts(type, components.subspan(maker.plan.indexOf(*type.firstComponent), type.componentCount), types);
    }
    return types.data();
}

} // namespace

const Type* typesOf(VyrGlobal& world) { return coderPlan<makeTypes>(world, PlanSlot::xerDecoder); }

} // namespace vyr::xer::decode

/*
 * Builds the tables that the E-XER encoder consults for a type, by joining the general plan with
 * the records of the E-XER table. Components are described first, then types, then PDUs, since a
 * type's facts rest on those of its components. Facts about namespaces and QNames then spread from
 * parts to the types that contain them, and the start tag and item decisions that depend on them
 * come last. The records point at one another and live in arrays obtained from the PlanMaker.
 */
#include "xml/exer/encode/types.hpp"

#include <algorithm>

#include "core/table/coder_plan.hpp"
#include "xml/exer/encode/namespaces.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::encode {
namespace {

// True means that a value is sure to have content, false only that it may lack it. A structure
// needs one mandatory component, so its components must be described already. CHOICE falls under
// the default and counts as never empty.
bool isNeverEmpty(const Type& type)
{
    const TypePlan& plan = *type.plan;

    switch (plan.family) {
        case Family::structure: return std::ranges::any_of(type.components, &Component::isMandatory);
        case Family::null:
        case Family::setOf:
        case Family::sequenceOf:
        case Family::objectIdentifier:
        case Family::encodedOid:
        case Family::hugeInteger:
        case Family::openType:
        case Family::containing: return false;
        case Family::any: return type.entry->kind != VYR_KIND_ANY_UNBND;
        case Family::bitString:
        case Family::octetString:
        case Family::characterString: return plan.links != Links::none;
        default: return true;
    }
}

// Needs the final holdsQNames, hence runs after inheritance has settled. Cases that can't be
// settled from the type alone end in Look::always.
Look lookOf(const Type& type)
{
    const TypePlan& plan = *type.plan;
    if (type.info->extra || type.holdsQNames) return Look::always;
    switch (plan.family) {
        case Family::structure: {
            // One such component guarantees an element inside, so the value needn't be searched
            // for content. An UNTAGGED one doesn't count, because it brings no tags and may itself
            // be empty.
            const auto isElement = [](const Component& part) {
                return part.isAlwaysContent && !part.type->info.is(VYR_EXER_UNTAGGED);
            };
            const bool isPlain =
                !(type.entry->flags & VYR_TYPE_ADDITIONS) && !type.info.is(VYR_EXER_EMBED_VALUES, VYR_EXER_USE_ORDER) &&
                !type.info.has(VYR_EXER_HOLDS_UNION) && std::ranges::none_of(plan.components(), &ComponentPlan::holdsUnknown);
            if (!isPlain || std::ranges::none_of(type.components, isElement)) return Look::always;
            // With a mandatory element and no attributes the tag is fixed: never. Put an attribute
            // in front and startTagEnd becomes 1, so the value is looked at for that attribute but
            // not for emptiness.
            return type.startTagEnd == 0 ? Look::never : Look::forAttributes;
        }
        case Family::choice: {
            const auto isUntagged = [](const Component& part) { return part.type->info.is(VYR_EXER_UNTAGGED); };
            return namesByType(type) || std::ranges::any_of(type.components, isUntagged) ? Look::always : Look::never;
        }
        case Family::bitString:
            // In fixed form the first octet isn't that of a length or pointer, so a zero there
            // says nothing about emptiness.
            return plan.form == Form::fixed || type.entry->index != 0 ? Look::always : Look::ifFirstOctetIsZero;
        case Family::characterString: return plan.form == Form::fixed ? Look::always : Look::ifFirstOctetIsZero;
        case Family::null:
        case Family::openType:
        case Family::containing: return Look::always;
        default: return type.isNeverEmpty ? Look::never : Look::ifFirstOctetIsZero;
    }
}

// Holds the working state of one run. The spans refer to the maker's arrays, so the result stays
// valid after the Planner, a temporary in makeTypes, is gone.
class Planner
{
public:
    explicit Planner(PlanMaker& maker)
        : maker_{maker},
          table_{*exerTableOf(maker.world)},
          mayHaveDefault_{mayHaveDefaultNamespace(table_, namespacesOf(maker.world))},
          types_{maker.forTypes<Type>()},
          pdus_{maker.array<Type>(maker.table.pduCount)},
          components_{maker.forComponents<Component>()}
    {
    }

    const Types* plan()
    {
        // Components go first: describing a type reads their isMandatory and clears some of their
        // isAlwaysContent flags. Pointers to type records not yet filled are fine, as only their
        // addresses are taken here.
        for (const ComponentPlan& component : maker_.plan.components) describe(component);
        for (const TypePlan& plan : maker_.plan.types) describe(types_[plan.index], plan, infoAt(plan.index));
        // PDU i + 1 has its own record in the E-XER table but shares the plan of the type it maps
        // to. An index outside the table leaves the entry without a plan, which the loop below
        // tests for.
        for (std::size_t i = 0; i < pdus_.size(); ++i)
            if (const std::uint16_t index = maker_.table.pduMap[i]; index < maker_.table.typeCount)
                describe(pdus_[i], maker_.plan.types[index], infoOf(table_, i + 1));

        // Types may be recursive, so facts inherited from components are propagated until nothing changes.
        for (bool changed = true; changed;) changed = inheritAll(types_);
        // One pass is enough for PDUs, because elements and components point into types_ and
        // nothing inherits from a PDU.
        inheritAll(pdus_);
        for (const std::span<Type> some : {types_, pdus_})
            for (Type& type : some) {
                if (type.plan) type.look = lookOf(type);
                if (type.element) describeItems(type);
            }
        return &(maker_.array<Types>(1).front() = {&maker_.plan, types_, pdus_});
    }

private:
    Info infoAt(std::size_t index) const { return index < maker_.table.typeCount ? infoOf(table_, index) : Info{}; }

    std::string_view padded(std::string_view name)
    {
        // A name of 5 characters gets an array of 32 and a view that still has length 5. Names of
        // 32 or more can already be read for that many octets and stay where they are.
        if (name.empty() || name.size() >= nameRoom) return name;
        char* const copy = maker_.array<char>(nameRoom).data();
        return {copy, name.copy(copy, nameRoom)};
    }

    std::string_view nameOf(const TypePlan& plan, Info info) const
    {
        return viewOf(info.has(VYR_EXER_OWN_NAME) && info->name ? info->name : ownOrXmlTypeName(maker_.world, *plan.entry));
    }

    void describe(const ComponentPlan& component)
    {
        const Info info = infoAt(component.type->index);
        // The identifier names the component unless its type carries a name of its own; without an
        // identifier the type's name steps in.
        const bool hasIdentifier = !component.name.empty() && !info.has(VYR_EXER_OWN_NAME);
        const std::string_view name = padded(hasIdentifier ? component.name : nameOf(*component.type, info));
        components_[maker_.plan.indexOf(component)] = {
            .plan = &component,
            .type = &types_[component.type->index],
            .name = name,
            .elementName = info.is(VYR_EXER_UNTAGGED, VYR_EXER_ANY_ELEMENT) ? std::string_view{} : name,
            .isMandatory = !component.isRemoved && !component.mayBeAbsent,
            .isAttribute = info.is(VYR_EXER_ATTRIBUTE),
            .isAlwaysContent = !component.isRemoved && !component.mayBeAbsent,
            .mayBeFilledIn = component.hasDefault && component.field->presenceBit < 0 && isAddition(*component.field)};
    }

    void describe(Type& type, const TypePlan& plan, Info info)
    {
        const VyrTypeEntry& entry = *plan.entry;
        const VyrRoutine routine = maker_.world.block->exerEncKinds[std::min<std::uint32_t>(entry.kind, VYR_KIND_SKIPPED)];
        // Assigning the whole record resets the fields not listed, so this must come before the
        // steps below. Kinds beyond the last known one were clamped to VYR_KIND_SKIPPED to stay
        // inside the routine table.
        type = {.plan = &plan, .entry = &entry, .info = info, .write = reinterpret_cast<Routine>(routine)};
        if (plan.componentCount != 0)
            type.components = components_.subspan(maker_.plan.indexOf(*plan.firstComponent), plan.componentCount);
        if (kindInfo(entry).isList()) type.element = &types_[plan.element->index];
        type.name = padded(nameOf(plan, info));
        // The root takes the recorded name even without VYR_EXER_OWN_NAME. If both names are
        // equal, the padded copy is shared.
        type.rootName = !info->name || type.name == info->name ? type.name : padded(info->name);
        type.nsIndex = info->nsIndex < table_.nsCount ? info->nsIndex : none;
        type.isPointer = plan.isPointer;
        // Has to follow the assignment of components, which isNeverEmpty searches.
        type.isNeverEmpty = isNeverEmpty(type);
        type.isDeferred = plan.family == Family::openType && entry.kind != VYR_KIND_OPEN_TYPE;
        type.isOrdinary = !info->extra && !type.isDeferred && !info.is(VYR_EXER_ANY_ELEMENT, VYR_EXER_USE_TYPE);
        type.holdsQNames = info.is(VYR_EXER_USE_QNAME);
        type.usesNamespaces = type.nsIndex != none || info.is(VYR_EXER_USE_NIL, VYR_EXER_USE_QNAME) || namesByType(type) ||
                              plan.family == Family::openType || plan.family == Family::containing;
        const bool holdsXml = info.is(VYR_EXER_ANY_ELEMENT) || plan.family == Family::any ||
                              std::ranges::any_of(plan.components(), &ComponentPlan::holdsUnknown);
        // XML held by a value matters to the root's declarations only where a default namespace is
        // possible.
        type.usesNamespaces |= holdsXml && mayHaveDefault_;

        // Finds the last component with a role in the start tag. With attributes at 0 and 2 and an
        // element at 1, startTagEnd is 3, yet only 0 and 2 stop counting as content.
        for (std::uint32_t i = 0; plan.family == Family::structure && i < plan.componentCount; ++i) {
            Component& component = components_[maker_.plan.indexOf(plan.components()[i])];
            if (component.isAttribute || component.plan->holdsUnknown || i == info.nilIndex() ||
                i == info.anyAttributesIndex()) {
                type.startTagEnd = i + 1;
                component.isAlwaysContent = false;
            }
        }
    }

    void describeItems(Type& list)
    {
        const Type& item = *list.element;
        const bool areTagged = list.info.has(VYR_EXER_TAGGED_ITEMS), isBare = item.info.has(VYR_EXER_BARE_ITEM);
        list.hasItemsOnOwnLines = areTagged && (!isBare || item.plan->family == Family::choice) &&
                                  !list.info.is(VYR_EXER_LIST) && !list.info.has(VYR_EXER_HOLDS_QNAMES);
        // subKind is the field's index plus one, so 0 can mean that the items have no identifier.
        if (list.entry->subKind != 0) list.itemField = &maker_.table.fields[list.entry->subKind - 1];
        if (item.info.is(VYR_EXER_UNTAGGED, VYR_EXER_ANY_ELEMENT)) return;

        const char* const identifier = list.itemField ? fieldName(maker_.table, *list.itemField) : nullptr;
        const bool hasOwnName = item.info.has(VYR_EXER_OWN_NAME);
        // Tagged bare items skip the identifier. Otherwise the item type's own name wins over it.
        // If neither branch applies, itemName stays empty and the items get no element.
        if (identifier && !(areTagged && isBare)) {
            list.itemName = hasOwnName ? item.name : padded(identifier);
        } else if ((areTagged && !isBare) || item.plan->family == Family::null) {
            list.itemName = item.name;
            // Renaming is considered only when the name came from the item's type and wasn't set
            // explicitly.
            list.mayRenameItems = !hasOwnName && typeAttribute(maker_.world, *item.entry, TypeAttribute::elementName);
        }
    }

    // Whether anything changed.
    static bool inheritAll(std::span<Type> types)
    {
        bool changed = false;
        for (std::size_t i = types.size(); i-- > 0;) {
            Type& type = types[i];
            const std::pair before{type.usesNamespaces, type.holdsQNames};
            inherit(type);
            changed |= before != std::pair{type.usesNamespaces, type.holdsQNames};
        }
        return changed;
    }

    // Flags are only ever switched on, so repeated passes must come to rest even for recursive
    // types.
    static void inherit(Type& type)
    {
        if (const Type* const element = type.element) {
            const bool isText = type.info.is(VYR_EXER_LIST) || type.info.has(VYR_EXER_HOLDS_QNAMES);
            type.usesNamespaces |= element->usesNamespaces;
            // QNames count for the list only if its items are text in the list's own element;
            // items with elements keep them there.
            type.holdsQNames |= element->holdsQNames && isText;
        }
        for (std::size_t i = 0; i < type.components.size(); ++i) {
            const Type& part = *type.components[i].type;
            type.usesNamespaces |= part.usesNamespaces;
            // Likewise an UNTAGGED part passes its QNames up, while an attribute or a part with
            // its own element doesn't, unless the type is a CHOICE named by type.
            type.holdsQNames |= part.holdsQNames && (namesByType(type) || isInParentsElement(type, i));
        }
    }

    PlanMaker& maker_;
    const VyrExerTable& table_;
    const bool mayHaveDefault_;
    const std::span<Type> types_, pdus_;
    const std::span<Component> components_;
};

const Types* makeTypes(PlanMaker& maker) { return Planner{maker}.plan(); }

} // namespace

const Types& typesOf(VyrGlobal& world) { return *coderPlan<makeTypes>(world, PlanSlot::exerEncoder); }

} // namespace vyr::exer::encode

#include "xml/exer/decode/plan.hpp"

#include "core/call/call.hpp"
#include "core/table/coder_plan.hpp"
#include "xml/exer/decode/owner.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::decode {
namespace {

class Planner
{
public:
    explicit Planner(PlanMaker& maker)
        : maker_{maker},
          table_{*exer::exerTableOf(maker.world)},
          types_{maker.forTypes<Type>()},
          components_{maker.forComponents<Component>()}
    {
    }

    const Types* run()
    {
        for (const TypePlan& plan : maker_.plan.types) types_[plan.index] = describe(plan, infoAt(plan.index));
        for (const ComponentPlan& plan : maker_.plan.components) components_[maker_.plan.indexOf(plan)] = describe(plan);
        // UNTAGGED types may contain each other. Ones that begin with each other have no answer, so the passes are bounded.
        for (std::size_t pass = 0; pass <= types_.size() && findUnknown(); ++pass) {
        }

        const std::span<Type> roots = maker_.array<Type>(maker_.table.pduCount + std::size_t{1});
        for (std::size_t pdu = 1; pdu < roots.size(); ++pdu) {
            const std::size_t index = maker_.table.pduMap[pdu - 1];
            if (index < maker_.table.typeCount) roots[pdu] = describe(maker_.plan.types[index], exer::infoOf(table_, pdu));
        }
        Types& all = maker_.array<Types>(1).front();
        all = {types_, roots, namespaceAt(table_.controlNs), namespaceAt(table_.rootNs)};
        return &all;
    }

private:
    Info infoAt(std::size_t index) const { return index < maker_.table.typeCount ? exer::infoOf(table_, index) : Info{}; }

    // For a namespace that the table lists twice, the scanner returns the address of the first entry.
    const char* namespaceAt(std::uint16_t index) const
    {
        const char* const name = exer::namespaceName(table_, index);
        if (!name || *name == '\0') return nullptr;
        return exer::namespaceName(table_, exer::findNamespace(exer::namespacesOf(maker_.world), name));
    }

    static bool readsStartTag(const TypePlan& plan, Info info)
    {
        switch (plan.family) {
            case Family::structure: return !info.is(VYR_EXER_USE_QNAME);
            case Family::choice: return info.is(VYR_EXER_USE_TYPE);
            case Family::characterString:
                return info.is(VYR_EXER_ANY_ELEMENT) && plan.unit == Unit::octet && plan.form != Form::fixed;
            case Family::openType: return plan.entry->kind != VYR_KIND_OPEN_TYPE;
            default: return false;
        }
    }

    std::string_view itemName(const TypePlan& list) const
    {
        const Info info = infoAt(list.element->index);
        if (info.has(VYR_EXER_OWN_NAME) && info->name) return info->name;
        if (const std::uint32_t field = list.entry->subKind)
            return exer::viewOf(fieldName(maker_.table, maker_.table.fields[field - 1]));
        return exer::viewOf(ownOrXmlTypeName(maker_.world, *list.element->entry));
    }

    // A deferred type without an element of its own is read at once, as the type that it stands for.
    bool isConstructed(const TypePlan& plan) const
    {
        const VyrTypeEntry* const bound =
            isDeferred(*plan.entry) ? findContentsPdu(maker_.world, maker_.table, plan.entry->index) : nullptr;
        const TypePlan& read = bound ? maker_.plan.of(*bound) : plan;
        return read.family == Family::structure || read.family == Family::choice || read.element;
    }

    Type describe(const TypePlan& plan, Info info) const
    {
        const std::uint32_t kind = plan.entry->kind < VYR_KIND_COUNT ? plan.entry->kind : std::uint32_t{VYR_KIND_SKIPPED};
        const bool isStructure = plan.family == Family::structure;
        Type type{
            .read = reinterpret_cast<Routine>(maker_.world.block->exerDecKinds[kind]),
            .plan = &plan,
            .info = info,
            .namespaceName = namespaceAt(info->nsIndex),
            .firstComponent = plan.firstComponent ? &components_[maker_.plan.indexOf(*plan.firstComponent)] : nullptr,
            .element = plan.element ? &types_[plan.element->index] : nullptr,
            .itemName = plan.element ? itemName(plan) : std::string_view{},
            .embeddedIndex = isStructure && info.is(VYR_EXER_EMBED_VALUES) ? std::uint16_t{0} : none,
            .orderIndex = isStructure ? info.orderIndex() : none,
            .hasElement = !info.is(VYR_EXER_UNTAGGED),
            .readsStartTag = readsStartTag(plan, info),
            .isConstructed = isConstructed(plan),
            .hasDefaultForEmpty = info.extra().defaultForEmpty != nullptr,
        };
        for (const ComponentPlan& component : plan.components())
            if (component.holdsUnknown) type.holder = &components_[maker_.plan.indexOf(component)];
        return type;
    }

    Component describe(const ComponentPlan& plan) const
    {
        const Type& type = types_[plan.type->index];
        const Info info = type.info;
        const bool mayBeNothing = !type.hasElement && info.has(VYR_EXER_MAY_BE_EMPTY);
        return {
            .plan = &plan,
            .type = &type,
            .name = info.has(VYR_EXER_OWN_NAME) && info->name ? info->name : plan.name,
            .isElement = !info.is(VYR_EXER_ATTRIBUTE, VYR_EXER_ANY_ATTRIBUTES) && !plan.isRemoved && !plan.holdsUnknown,
            .isNamed = !info.is(VYR_EXER_UNTAGGED, VYR_EXER_ANY_ELEMENT),
            .isMandatory = !plan.isOptional && !mayBeNothing,
            .isRequired = !plan.isOptional && !plan.isAddition && !mayBeNothing,
        };
    }

    // Whether any type has changed.
    bool findUnknown() const
    {
        bool hasChanged = false;
        for (Type& type : types_) {
            const Unknown unknown = unknownIn(type);
            hasChanged |= unknown != type.unknown;
            type.unknown = unknown;
        }
        return hasChanged;
    }

    PlanMaker& maker_;
    const VyrExerTable& table_;
    const std::span<Type> types_;
    const std::span<Component> components_;
};

const Types* makeTypes(PlanMaker& maker) { return Planner{maker}.run(); }

} // namespace

const Types& typesOf(VyrGlobal& world) { return *coderPlan<makeTypes>(world, PlanSlot::exerDecoder); }

} // namespace vyr::exer::decode

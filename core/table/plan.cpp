#include "core/table/plan.hpp"

#include <algorithm>
#include <bit>
#include <new>
#include <tuple>
#include <utility>

#include "core/base/errors.hpp"
#include "core/table/coder_plan.hpp"
#include "core/table/fields.hpp"
#include "core/table/types.hpp"

namespace vyr {
namespace {

constexpr VyrTypeEntry noType{.bound = -1, .kind = VYR_KIND_SKIPPED};

std::uint32_t componentCountOf(const VyrTypeEntry& type)
{
    const Blocks blocks = blocksOf(type);
    if (blocks == Blocks::containing) return type.count >= 2 ? 2 : 1;
    return blocks == Blocks::components || blocks == Blocks::alternative ? type.count : 0;
}

std::uint64_t capacityOf(const VyrTypeEntry& type, const KindInfo& info, Form form)
{
    if (form == Form::pointer || info.links != Links::none) return 0;
    if (form == Form::fixed && !info.isString()) return 0;
    const std::uint64_t octets = capacityOctets(type);
    if (form == Form::text) return octets - (octets != 0);
    const std::uint64_t perElement = type.count != 0 ? octets / type.count : UINT32_MAX;
    const std::uint64_t units = !info.isString() ? perElement : info.unit == Unit::bit ? 8 * octets : octets;
    return type.bound >= 0 ? std::min<std::uint64_t>(units, type.bound) : units;
}

constexpr std::uint32_t greatestSize = 1 << 28;

// Of a type with a length field. hasFixedRoom: its data must fit its capacity.
std::uint32_t lengthsThatFit(const TypePlan& type, bool hasFixedRoom)
{
    if (!std::has_single_bit(type.lengthWidth) || type.lengthWidth > 8) return 0;
    const std::uint32_t inField = type.lengthWidth < 4 ? 1u << 8 * type.lengthWidth : greatestSize;
    const std::uint32_t inRoom = hasFixedRoom ? std::min(type.capacity, greatestSize) + 1 : greatestSize;
    return std::min({inField, inRoom, greatestSize / std::max(type.stride, 1u)});
}

std::uint32_t safeLengthsOf(const TypePlan& type)
{
    if (type.links != Links::none || type.form == Form::fixed || type.isPointer != (type.form == Form::text)) return 0;
    return type.form == Form::text ? greatestSize : lengthsThatFit(type, type.form == Form::varying);
}

Storage storageOf(const TypePlan& type, const KindInfo& info)
{
    if (type.form == Form::text && type.links == Links::none) return type.isPointer ? Storage::pointedText : Storage::text;
    if (!info.isString() || type.links != Links::none || type.form == Form::fixed) return Storage::other;
    if (type.form == Form::pointer) return type.isPointer ? Storage::pointedCounted : Storage::counted;
    return type.isPointer ? Storage::pointedVarying : Storage::varying;
}

std::uint32_t storageLengthsOf(const TypePlan& type)
{
    switch (type.storage) {
        case Storage::other: return 0;
        case Storage::text: return std::min(type.capacity, greatestSize) + 1;
        case Storage::pointedCounted: return lengthsThatFit(type, false);
        case Storage::pointedVarying: return lengthsThatFit(type, type.entry->bound >= 0);
        default: return type.safeLengths;
    }
}

bool sizesItself(const VyrTypeEntry& type, const KindInfo& info, Form form)
{
    if (form == Form::text) return type.kind == VYR_KIND_CHAR_STRING_NLLTRM;
    return form == Form::varying && info.links == Links::none && type.kind != VYR_KIND_ANY_VARYING;
}

// All but holdsUnknown, which takes a look at the other components.
ComponentPlan componentOf(const VyrControlTable& table, const VyrTypeEntry& parent, std::uint32_t position)
{
    const VyrFieldEntry& field = table.fields[parent.index + position];
    const VyrTypeEntry& type = field.type < table.typeCount ? table.types[field.type] : noType;
    const bool isAlternative = parent.kind == VYR_KIND_CHOICE;
    const bool mayBeAbsent = !isAlternative && (field.flags & VYR_FIELD_MAY_BE_ABSENT) != 0;
    const bool hasBit = mayBeAbsent && field.presenceBit >= 0;
    const PresenceBit bit{hasBit ? static_cast<unsigned>(field.presenceBit) : 0, parent.lenWidth};
    const DefaultValue byDefault = table.values && &type != &noType ? defaultValue(table, field) : DefaultValue{};
    const bool isDefaultShared = byDefault.place && (type.flags & VYR_TYPE_POINTER || kindInfo(type).isLinked());
    const char* const name = table.values ? fieldName(table, field) : nullptr;
    return {
        .field = &field,
        .defaultPlace = byDefault.place,
        .name = name ? name : std::string_view{},
        .offset = isAlternative ? parent.dataOffset : field.offset,
        .number = position + 1,
        .presenceOctet = static_cast<std::uint16_t>(bit.octet),
        .presenceMask = hasBit ? bit.mask : std::uint8_t{0},
        .mayBeAbsent = mayBeAbsent,
        .isOptional = (field.flags & VYR_FIELD_OPTIONAL) != 0,
        .hasDefault = byDefault.exists,
        .isDefaultShared = isDefaultShared,
        .isAddition = isAddition(field),
        .isRemoved = isRemoved(field),
        .isReferenced = (field.flags & VYR_FIELD_REFERENCED) != 0,
        .isAlwaysOwned = !mayBeAbsent && !isDefaultShared && !isAddition(field),
    };
}

// Where the components of each type stand in the plan. Compilers give types that differ only in tags or constraints the same
// field entries, and the plan must not grow faster than the table.
class ComponentRuns
{
public:
    explicit ComponentRuns(const VyrControlTable& table) : table_{table} {}

    // The earlier type whose components this one shares, or else the type itself.
    std::uint32_t modelOf(std::uint32_t index)
    {
        const VyrTypeEntry& type = table_.types[index];
        std::uint16_t& last = lastAt_[type.index % lastAt_.size()];
        if (last < index && layoutOf(table_.types[last]) == layoutOf(type)) return last;
        last = static_cast<std::uint16_t>(index);
        return index;
    }

private:
    static std::tuple<unsigned, unsigned, unsigned, unsigned, unsigned, unsigned> layoutOf(const VyrTypeEntry& type)
    {
        constexpr unsigned extensions = VYR_TYPE_EXTENSIBLE | VYR_TYPE_ADDITIONS;
        return {type.kind, type.index, type.count, type.lenWidth, type.dataOffset, type.flags & extensions};
    }

    const VyrControlTable& table_;
    std::array<std::uint16_t, 4096> lastAt_{}; // by first field entry
};

class Planner
{
public:
    Planner(const VyrControlTable& table, std::span<TypePlan> types, ComponentPlan* components)
        : table_{table}, types_{types}, next_{components}
    {
    }

    void run()
    {
        ComponentRuns runs{table_};
        for (std::uint32_t index = 0; index < types_.size(); ++index) {
            TypePlan& type = *new (&types_[index]) TypePlan{planType(index + 1 < types_.size() ? table_.types[index] : noType)};
            type.index = index;
            if (kindInfo(*type.entry).isList()) type.element = &typeAt(type.entry->index);
            if (!table_.fields) type.componentCount = 0;
            if (type.componentCount == 0) continue;
            const TypePlan& model = types_[runs.modelOf(index)];
            if (&model == &type) addComponents(type);
            type.firstComponent = model.firstComponent;
            type.hasDefaults = model.hasDefaults;
        }

        // Types mostly refer to earlier ones, or else to later ones. What two passes don't clear is taken to own blocks.
        std::for_each(types_.begin(), types_.end(), clearIfFlat);
        std::for_each(types_.rbegin(), types_.rend(), clearIfFlat);
        for (TypePlan& type : types_) {
            linkOwners(type);
            type.ownsOneBlock = ownsOneBlock(type);
            type.blockOffset = type.isPointer ? 0 : type.dataOffset;
        }
    }

private:
    const TypePlan& typeAt(std::size_t index) const { return types_[std::min(index, types_.size() - 1)]; }

    void addComponents(TypePlan& type)
    {
        const VyrFieldEntry* const holder = type.blocks == Blocks::containing ? nullptr : unknownHolder(table_, *type.entry);
        type.firstComponent = next_;
        for (std::uint32_t position = 0; position < type.componentCount; ++position) {
            ComponentPlan& component = *new (next_++) ComponentPlan{componentOf(table_, *type.entry, position)};
            component.type = &typeAt(component.field->type);
            component.holdsUnknown = component.field == holder;
            type.hasDefaults |= component.hasDefault;
        }
    }

    static bool isOwner(const ComponentPlan& component) { return component.type->ownsBlocks && !component.isRemoved; }

    static void clearIfFlat(TypePlan& type)
    {
        if (type.isPointer || !type.ownsBlocks) return;
        if (type.blocks == Blocks::elements) type.ownsBlocks = type.element->ownsBlocks;
        if (type.blocks == Blocks::components || type.blocks == Blocks::alternative)
            type.ownsBlocks = std::ranges::any_of(type.components(), isOwner);
    }

    static bool ownsOneBlock(const TypePlan& type)
    {
        switch (type.blocks) {
            case Blocks::none: return type.isPointer;
            case Blocks::components:
            case Blocks::alternative: return type.isPointer && !type.firstOwner;
            case Blocks::elements: return type.isPointer && !type.element->ownsBlocks;
            case Blocks::array: return !type.isPointer && !type.element->ownsBlocks;
            case Blocks::data: return !type.isPointer && !(type.entry->flags & VYR_TYPE_OBJECT_HANDLE);
            default: return false;
        }
    }

    static void linkOwners(TypePlan& type)
    {
        for (std::uint32_t position = type.componentCount; position-- > 0;) {
            auto& component = const_cast<ComponentPlan&>(type.firstComponent[position]);
            component.nextOwner = type.firstOwner;
            if (isOwner(component)) type.firstOwner = &component;
        }
    }

    const VyrControlTable& table_;
    std::span<TypePlan> types_;
    ComponentPlan* next_;
};

std::uint64_t countComponents(const VyrControlTable& table, std::uint32_t typeCount)
{
    ComponentRuns runs{table};
    std::uint64_t count = 0;
    for (std::uint32_t index = 0; index < typeCount && table.fields; ++index) {
        const std::uint32_t own = componentCountOf(table.types[index]);
        if (own != 0 && runs.modelOf(index) == index) count += own;
    }
    return count;
}

} // namespace

TypePlan planType(const VyrTypeEntry& entry)
{
    const KindInfo& info = kindInfo(entry);
    const Form form = formOf(entry);
    const bool isPointer = (entry.flags & VYR_TYPE_POINTER) != 0;
    const bool isNamed = entry.name && !(entry.flags & VYR_TYPE_NO_NAME);
    const bool holdsArcs = info.family == Family::objectIdentifier;
    Blocks blocks = blocksOf(entry);
    if (blocks == Blocks::encodedOid) blocks = form == Form::pointer ? Blocks::data : Blocks::none;
    TypePlan type{
        .entry = &entry,
        .name = isNamed ? name_of(entry.name) : std::string_view{},
        .componentCount = componentCountOf(entry),
        .size = entry.size,
        .stride = info.isList() || holdsArcs ? entry.count : 0,
        .capacity = static_cast<std::uint32_t>(std::min<std::uint64_t>(capacityOf(entry, info, form), UINT32_MAX)),
        .dataOffset = entry.dataOffset,
        .lengthWidth = holdsArcs ? std::uint16_t{2} : entry.lenWidth,
        .family = info.family,
        .form = form,
        .links = info.links,
        .unit = info.unit,
        .blocks = blocks,
        .isPointer = isPointer,
        .isSigned = info.isSigned,
        .isExtensible = (entry.flags & VYR_TYPE_EXTENSIBLE) != 0,
        .ownsBlocks = isPointer || blocks != Blocks::none,
        .sizesItself = sizesItself(entry, info, form),
    };
    type.safeLengths = safeLengthsOf(type);
    type.storage = storageOf(type, info);
    type.storageLengths = storageLengthsOf(type);
    return type;
}

ComponentPlan planComponent(const VyrControlTable& table, const VyrTypeEntry& parent, std::uint32_t position)
{
    ComponentPlan component = componentOf(table, parent, position);
    component.holdsUnknown = parent.kind != VYR_KIND_CONTAINING && component.field == unknownHolder(table, parent);
    return component;
}

// One block holds the plan, its types and its components.
bool makePlan(VyrGlobal& world)
{
    const VyrControlTable& table = *world.controlTable;
    const std::uint32_t typeCount = table.types ? table.typeCount : 0;
    const std::uint64_t componentCount = countComponents(table, typeCount);
    const std::uint64_t size = sizeof(Plan) + (typeCount + 1) * sizeof(TypePlan) + componentCount * sizeof(ComponentPlan);
    void* const memory = size <= PTRDIFF_MAX ? world.libAlloc(static_cast<std::size_t>(size)) : nullptr;
    if (!memory) return false;

    const std::span types{reinterpret_cast<TypePlan*>(static_cast<Plan*>(memory) + 1), typeCount + 1};
    const std::span components{reinterpret_cast<ComponentPlan*>(types.data() + types.size()),
                               static_cast<std::size_t>(componentCount)};
    Planner{table, types, components.data()}.run();
    releasePlan(world);
    world.block->plan = new (memory) Plan{&table, types, components, {}, 1};
    return true;
}

const Plan& replan(VyrGlobal& world)
{
    if (!makePlan(world)) raise(world, Row::outOfMemory);
    return *static_cast<const Plan*>(world.block->plan);
}

void sharePlan(const VyrGlobal& source)
{
    if (const auto* const plan = static_cast<const Plan*>(source.block->plan)) ++plan->holders;
}

void releasePlan(VyrGlobal& world)
{
    auto* const plan = static_cast<Plan*>(std::exchange(world.block->plan, nullptr));
    if (!plan || --plan->holders != 0) return;
    for (const auto& slot : plan->slots) freePlanBlocks(world, slot);
    world.libFree(plan);
}

} // namespace vyr

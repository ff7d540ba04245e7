/*
 * Prepares, once the kind tables are linked, what the encoder and decoder would otherwise work out
 * for every value. The planner goes through the types of the general plan, binds their routines
 * and derives sizes, number ranges, alternatives or layouts according to family. Types, components
 * and layouts lie in arrays with the same indexes as the general plan, so they can point at one
 * another before they are filled. The write functions later rely on these fields without checking
 * them again.
 */
#include "oer/plan.hpp"

#include <algorithm>
#include <bit>
#include <functional>

#include "coder/enumerator_positions.hpp"
#include "core/model/huge_integer.hpp"
#include "core/table/coder_plan.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/fields.hpp"
#include "core/table/types.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

// X.696 10.2: a lower bound of 0 or more makes the encoding unsigned, unless the range is extensible.
void planSign(const VyrControlTable& table, Type& type)
{
    const VyrTypeEntry& entry = *type.entry;
    bool isNonNegative;
    if (type.family == Family::hugeInteger) {
        const auto lower = hugeBounds(table, entry).lower;
        type.isSigned = isSigned(entry);
        type.hasSignFromRange = lower && !type.isExtensible;
        isNonNegative = lower && !lower->isNegative();
    } else {
        const auto bounds = valueBounds<std::int64_t>(table, entry);
        type.hasSignFromRange = bounds.hasLower && !type.isExtensible;
        // The lower bound counts only together with hasSignFromRange, so its value doesn't matter
        // where there is none.
        isNonNegative = bounds.lower >= 0;
    }
    // A signed variable with the range 0..100 is sent unsigned, one with -5..100 signed. An
    // unsigned variable is never sent signed.
    type.isSentSigned = type.isSigned && !(type.hasSignFromRange && isNonNegative);
}

void planInteger(const VyrControlTable& table, Type& type)
{
    planSign(table, type);
    // The upper 16 bits of count hold the size in octets; 0 means that a length precedes the
    // number.
    type.fixedSize = type.entry->count >> 16;
    type.isFixed = type.fixedSize != 0;
    if (type.family == Family::hugeInteger) return;

    type.fixedSize = std::min(type.fixedSize, 8u);
    if (std::has_single_bit(type.lengthWidth) && type.lengthWidth <= 8) {
        // Finds the range of the length field. A signed one of two octets gives 32767; if it is
        // sent signed, the lowest is ~32767, that is -32768, and the span 65535. If it is sent
        // unsigned, the range is 0 to 32767.
        const std::uint64_t greatest = UINT64_MAX >> (64 - 8 * type.lengthWidth + type.isSigned);
        type.fieldLowest = type.isSentSigned ? ~greatest : 0;
        type.fieldSpan = greatest - type.fieldLowest;
    }
    // Eight octets are dealt with here because the shift by 8 * fixedSize below would be as wide
    // as the type. A signed variable that is sent unsigned can't go beyond INT64_MAX.
    if (!type.isFixed || type.fixedSize == 8) {
        type.span = type.isSigned == type.isSentSigned ? UINT64_MAX : INT64_MAX;
        return;
    }
    // One octet has 256 numbers. Sent signed, they start at -128 with a span of 255; without a
    // range the span grows to 383, which reaches from -128 to 255.
    const std::uint64_t numbers = std::uint64_t{1} << 8 * type.fixedSize;
    type.lowest = type.isSentSigned ? -(numbers / 2) : 0;
    // Without a range the table doesn't tell which of the two readings the size was chosen for.
    type.span = numbers - 1 + (type.isSentSigned && !type.hasSignFromRange ? numbers / 2 : 0);
}

void planSize(const VyrControlTable& table, Type& type)
{
    constexpr unsigned enforced = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    const VyrTypeEntry& entry = *type.entry;
    // The bound is enforced only if both flags are set and the size isn't extensible; otherwise
    // noBound stays.
    if ((entry.flags & enforced) == enforced && !type.isExtensible && entry.bound >= 0) type.enforcedBound = entry.bound;
    // A type with elements needs nothing but the bound, as the rest is about strings.
    if (type.element) return;

    type.isFixed = entry.flags & VYR_TYPE_FIXED_SIZE && entry.bound >= 0;
    // For text the bound includes the NUL: a bound of 6 leaves 5 characters.
    if (type.isFixed) type.fixedSize = entry.bound - (type.form == Form::text && entry.bound != 0);
    type.hasNamedBits = type.family == Family::bitString && entry.index != 0;
    // With named bits, lowest holds the least number of bits, from the fixed size or the size
    // range.
    if (type.hasNamedBits) type.lowest = type.isFixed ? type.fixedSize : sizeBounds(table, entry).lower;

    const bool mayBeMarked = (entry.flags & VYR_TYPE_OBJECT_HANDLE) != 0;
    if (mayBeMarked || type.form == Form::fixed) return;
    // A length in one octet goes up to 127. In a bit string one of those octets tells the unused
    // bits, which leaves 126 for the bits.
    const std::uint64_t mostInOneOctet = type.unit == Unit::bit ? 8 * 126 : 127;
    const std::uint64_t room = type.form == Form::pointer ? noBound : roomInPlace(entry);
    const std::uint64_t longest = std::min({mostInOneOctet, statedBound(type), room});
    type.shortest = type.fixedSize;
    // Made for the test length - shortest < shortLengths. A fixed size of 5 gives 1, so only 5
    // passes; a variable size with longest 127 gives 128, so 0 to 127 pass. A fixed size above
    // longest gives 0, and nothing passes.
    type.shortLengths = static_cast<std::uint32_t>(type.isFixed ? type.fixedSize <= longest : longest + 1);
}

class Planner
{
public:
    explicit Planner(PlanMaker& maker)
        : maker_{maker},
          types_{maker.forTypes<Type>()},
          components_{maker.forComponents<Component>()},
          layouts_{maker.forComponents<const Layout*>()}
    {
    }

    const Type* run()
    {
        for (const TypePlan& plan : maker_.plan.types) {
            Type& type = types_[plan.index] = Type{plan};
            bindRoutines(type);
            // Set before the branches, since planSize and mostArcs may put a lower bound in its
            // place.
            type.enforcedBound = noBound;
            // The element's type may not be filled yet, but its address is already final.
            if (plan.element) type.oerElement = &types_[plan.element->index];

            if (plan.family == Family::integer || plan.family == Family::hugeInteger)
                planInteger(maker_.table, type);
            else if (plan.element || kindInfo(*plan.entry).isString())
                planSize(maker_.table, type);
            else if (plan.family == Family::objectIdentifier)
                type.enforcedBound = mostArcs(type);
            else if (plan.family == Family::enumerated)
                type.holdsPosition = holdsPosition(maker_.table, *plan.entry);
            else if (plan.family == Family::structure)
                type.layout = layoutOf(plan);
            else if (plan.family == Family::choice && plan.componentCount != 0)
                type.alternatives = alternativesOf(plan);
            // Comes last, when the branches above have filled in the type.
            chooseFastReader(type);
        }
        return types_.data();
    }

private:
    void bindRoutines(Type& type) const
    {
        const VyrWorldBlock& block = *maker_.world.block;
        // Kinds from oerKindCount on share the slot with that number, which keeps the index inside
        // the table.
        const std::uint32_t slot = std::min(type.entry->kind, block.oerKindCount);
        // A direction that wasn't linked has no table, and its routine isn't set here.
        if (block.oerEncKinds) type.writeValue = reinterpret_cast<WriteRoutine*>(block.oerEncKinds[slot]);
        if (block.oerDecKinds) type.read = reinterpret_cast<ReadRoutine*>(block.oerDecKinds[slot]);
        type.write = type.isPointer ? writePointed : type.writeValue;
    }

    Component componentOf(const ComponentPlan& plan) const
    {
        Component component{plan, &types_[plan.type->index], plan.type->entry};
        // A removed component keeps its bit, so the preamble has the same number of bits as before
        // the removal.
        component.hasPreambleBit = plan.isOptional || plan.isRemoved;
        component.isAlwaysRead = !plan.mayBeAbsent && !plan.isRemoved && !plan.isReferenced;
        return component;
    }

    const Component* alternativesOf(const TypePlan& choice)
    {
        Component* const first = &components_[maker_.plan.indexOf(*choice.firstComponent)];
        // Choices that share their first component share the alternatives too. componentOf always
        // sets oer, so a set pointer shows that they are done.
        if (first->oer) return first;
        for (const ComponentPlan& plan : choice.components()) {
            // Stored by number, so that an alternative is found by its number less 1.
            Component& alternative = first[plan.number - 1] = componentOf(plan);
            const auto tags = maker_.table.tags ? tagsOf(maker_.table, *plan.type->entry) : std::span<const std::uint16_t>{};
            alternative.hasTag = !tags.empty();
            if (alternative.hasTag) alternative.tag = tags[0];
        }
        return first;
    }

    Members membersOf(const Component* first, const Component* end)
    {
        // The bits are counted first to get an array of just the right size. The pointers go in by
        // component order, which putWithPreamble depends on.
        const auto bits = static_cast<std::uint32_t>(std::count_if(first, end, std::mem_fn(&Component::hasPreambleBit)));
        const std::span<const Component*> inPreamble = maker_.array<const Component*>(bits);
        auto next = inPreamble.begin();
        for (const Component* member = first; member != end; ++member)
            if (member->hasPreambleBit) *next++ = member;
        return {{first, end}, inPreamble, bits};
    }

    static const Component* endOfAddition(const Component* first, const Component* end)
    {
        return first + firstAddition(std::span{first, end}).size();
    }

    // The components are put in the order of the encoding: the root, also what follows a second extension marker, then the
    // additions.
    const Layout* layoutOf(const TypePlan& structure)
    {
        static constexpr Layout empty{};
        // Structures without components share one layout, and firstComponent isn't touched for
        // them.
        if (structure.componentCount == 0) return &empty;
        const std::size_t index = maker_.plan.indexOf(*structure.firstComponent);
        if (layouts_[index]) return layouts_[index];

        Component* next = &components_[index];
        // Each call goes over all components and adds those that belong after the ones already
        // there. A root a, an addition b and a root c thus end up as a, c, b, with a holder of
        // unknown additions last.
        const auto append = [&](auto belongs) {
            for (const ComponentPlan& plan : structure.components())
                if (belongs(plan)) *next++ = componentOf(plan);
            return next;
        };
        const Component* const rootEnd = append([](const ComponentPlan& plan) { return !plan.isAddition; });
        const Component* const knownEnd =
            append([](const ComponentPlan& plan) { return plan.isAddition && !plan.holdsUnknown; });
        // If the last pass added nothing, its end is still knownEnd and there is no holder.
        const bool hasHolder = append([](const ComponentPlan& plan) { return plan.holdsUnknown; }) != knownEnd;

        // Room for one addition per component is the most that can be needed; groups take several
        // components each, so first(count) cuts off the rest later.
        const std::span<Addition> additions = maker_.array<Addition>(static_cast<std::size_t>(knownEnd - rootEnd));
        std::size_t count = 0;
        // The step uses the addition just stored to skip its components, and only then raises
        // count.
        for (const Component* first = rootEnd; first != knownEnd; first += additions[count++].components.size())
            additions[count] = {membersOf(first, endOfAddition(first, knownEnd)), (first->field->flags & VYR_FIELD_GROUP) != 0};

        Layout& layout = maker_.array<Layout>(1)[0];
        // The holder follows the known additions directly, so knownEnd is its address.
        layout = {membersOf(&components_[index], rootEnd), additions.first(count), hasHolder ? knownEnd : nullptr};
        return layouts_[index] = &layout;
    }

    PlanMaker& maker_;
    const std::span<Type> types_;
    const std::span<Component> components_;
    const std::span<const Layout*> layouts_; // by first component, for types that share theirs
};

const Type* makeTypes(PlanMaker& maker) { return Planner{maker}.run(); }

} // namespace

const Type* typesOf(VyrGlobal& world) { return coderPlan<makeTypes>(world, PlanSlot::oer); }

} // namespace vyr::oer

/*
 * Turns the coder plan into the tables the BER encoder works from: one Type for each planned type,
 * with its header octets laid out in advance, its length limit and its routines for both
 * directions. makeTypes first links the components to slots of the type table and then fills those
 * slots one by one, so a component may point to a type that is not complete yet. Within a type the
 * tags come first and the routine last, as the choice of a routine is handed the type. setTags can
 * be called again on a copy of a type to give it other tags.
 */
#include "ber/encode/plan.hpp"

#include <algorithm>
#include <array>
#include <climits>

#include "ber/encode/strings.hpp"
#include "core/table/fields.hpp"

namespace vyr::ber::encode {
namespace {

// The form of the innermost tag. All tags of a CHOICE, an ANY or an open type are explicit.
bool isConstructed(const TypePlan& type)
{
    using enum Family;
    return type.element || type.family == structure || type.family == choice || type.family == any || type.family == openType;
}

Tags tagsIn(const VyrControlTable& table, const TypePlan& type)
{
    const bool hasTags = table.tags && type.family != Family::none && type.family != Family::classField;
    return hasTags ? tagsOf(table, *type.entry) : Tags{};
}

// The result is an exclusive limit, so one is added to the bound: 10 gives 11, and a length of 10
// still passes. Where countsNul holds, nothing is added, and 9 is the longest that passes. With no
// bound the limit is UINT32_MAX. A limit of 0 lets no length pass, which sends possible handles to
// the closer checks.
std::uint32_t allowedLengthsOf(const TypePlan& type)
{
    const VyrTypeEntry& entry = *type.entry;
    if (type.form == Form::pointer && entry.flags & VYR_TYPE_OBJECT_HANDLE) return 0;
    return entry.bound < 0 ? UINT32_MAX : static_cast<std::uint32_t>(entry.bound) + !countsNul(entry);
}

Routine routineOf(const VyrControlTable& table, const Type& type)
{
    using enum Family;
    // Tested before the family, since segments are walked in the same way for every string family.
    // ANY is left to openTypeRoutine, which has a list routine of its own.
    if (kindInfo(*type.entry).isSegmented() && type.family != any) return writeSegmentedString;
    switch (type.family) {
        case integer:
        case hugeInteger:
        case enumerated: return integerRoutine(table, type);
        case boolean:
        case null:
        case real:
        case timeStruct:
        case timeText: return simpleValueRoutine(type);
        case objectIdentifier:
        case encodedOid: return objectIdentifierRoutine(type);
        case bitString: return bitStringRoutine(type);
        case octetString:
        case characterString: return stringRoutine(type);
        case structure: return sequenceRoutine(type);
        case choice: return writeChoice;
        case setOf:
        case sequenceOf: return listRoutine(type);
        case any:
        case openType:
        case containing: return openTypeRoutine(type);
        default: return writeNotSupported;
    }
}

// The shortest run of components that has to be sorted to put all in the order of their tags (X.690 10.3).
std::span<const Component> unsortedIn(const VyrControlTable& table, const Type& set)
{
    const std::span all{set.berComponents, set.componentCount};
    // Takes the tags from the table and not from Type::tags, because the component's type may not
    // have been filled yet. It needs at least one tag, so it may be called only after the check
    // for known tags.
    const auto tagAt = [&](std::size_t index) -> int { return tagsIn(table, *all[index].type)[0]; };
    // The first tag of an untagged CHOICE, an open type or an unknown addition is known only from the value.
    const auto hasKnownTag = [&](const Component& one) {
        return !tagsIn(table, *one.type).empty() && !one.holdsUnknown && one.type->family != Family::openType;
    };
    if (!std::ranges::all_of(all, hasKnownTag)) return all;

    // The run ends after the last component whose tag does not exceed all before it, and begins at
    // the first whose tag is not below all after it. For tags 1, 4, 2, 5 the forward pass sets end
    // to 3 and the backward pass sets begin to 1, so only 4 and 2 are sorted. Tags already in
    // ascending order leave both at 0, an empty run.
    std::size_t begin = 0, end = 0;
    int greatest = -1, least = INT_MAX;
    for (std::size_t index = 0; index < all.size(); greatest = std::max(greatest, tagAt(index++)))
        if (tagAt(index) <= greatest) end = index + 1;
    for (std::size_t index = all.size(); index-- != 0; least = std::min(least, tagAt(index)))
        if (tagAt(index) >= least) begin = index;
    return all.subspan(begin, end - begin);
}

void planStructure(const VyrControlTable& table, Type& type)
{
    const VyrTypeEntry& entry = *type.entry;
    const auto isMandatoryAddition = [](const ComponentPlan& one) {
        return one.isAddition && !one.isOptional && !one.isRemoved;
    };
    type.hasMandatoryAdditions =
        type.isExtensible && entry.flags & VYR_TYPE_ADDITIONS && std::ranges::any_of(type.components(), isMandatoryAddition);
    if (entry.kind == VYR_KIND_SET && !(entry.flags & VYR_TYPE_CANONICAL_SET) && type.componentCount > 1)
        type.unsorted = unsortedIn(table, type);
}

} // namespace

const Type* makeTypes(PlanMaker& maker)
{
    const std::span<Type> types = maker.forTypes<Type>();
    const std::span<Component> components = maker.forComponents<Component>();
    for (const ComponentPlan& plan : maker.plan.components) {
        Component& component = components[maker.plan.indexOf(plan)] = {plan, &types[plan.type->index], plan.type->entry};
        component.mayBeSkipped = plan.hasDefault || plan.isRemoved || plan.holdsUnknown;
        component.isAlwaysSent = !component.mayBeSkipped && !plan.mayBeAbsent;
        if (plan.isRemoved) component.mayBeAbsent = false; // so that isPresent reads nothing of it
    }
    for (const TypePlan& plan : maker.plan.types) {
        Type& type = types[plan.index] = Type{plan};
        type.setTags(tagsIn(maker.table, plan));
        type.allowedLengths = allowedLengthsOf(plan);
        if (plan.element) type.berElement = &types[plan.element->index];
        if (plan.componentCount != 0) type.berComponents = &components[maker.plan.indexOf(*plan.firstComponent)];
        if (plan.family == Family::structure) planStructure(maker.table, type);
        type.writeValue = routineOf(maker.table, type);
        type.write = plan.isPointer ? writePointed : type.writeValue;
    }
    return types.data();
}

void Type::setTags(Tags all)
{
    constexpr std::uint32_t word = sizeof(std::uint64_t);
    tags = all;
    headerSize = endSize = shortLengths = 0;
    for (const std::uint16_t tag : tags) headerSize += Header{tag, false}.size + 1;
    if (headerSize > word) return;
    // The outermost length covers the contents and the header behind it, and must stay below 128
    // to fit one octet. With a header of 4 octets, as for two tags of one octet each, the limit is
    // 126: contents of 125 octets give an outer length of 125 + 2 = 127.
    shortLengths = 2 + 128 - headerSize;

    using Word = std::array<std::uint8_t, word>;
    Word definiteOctets{}, definiteLengths{}, indefiniteOctets{}, indefiniteLengths{};
    const std::uint32_t gap = word - headerSize;
    std::uint32_t at = 0;
    for (const std::uint16_t& tag : tags) {
        const bool isPrimitive = &tag == &tags.back() && !isConstructed(*this);
        const Header identifier{tag, !isPrimitive};
        putBigEndian(&definiteOctets[gap + at], identifier.octets, static_cast<int>(identifier.size));
        putBigEndian(&indefiniteOctets[at], identifier.octets, static_cast<int>(identifier.size));
        at += identifier.size;
        // The constant part of this length: the header octets that still follow it. With
        // headerSize 4, the first length octet is at 1 and gets 2, the second is at 3 and gets 0.
        definiteOctets[gap + at] = static_cast<std::uint8_t>(headerSize - at - 1);
        definiteLengths[gap + at] = 1;
        indefiniteOctets[at] = isPrimitive ? 0 : indefiniteLength;
        indefiniteLengths[at++] = isPrimitive;
        if (!isPrimitive) endSize += 2;
    }
    // The casts keep the octets in memory order. Below shortLengths no octet overflows into its
    // neighbour when the length is multiplied and added, so the sum is right for either byte order
    // of the machine.
    definite = {std::bit_cast<std::uint64_t>(definiteOctets), std::bit_cast<std::uint64_t>(definiteLengths)};
    indefinite = {std::bit_cast<std::uint64_t>(indefiniteOctets), std::bit_cast<std::uint64_t>(indefiniteLengths)};
}

} // namespace vyr::ber::encode

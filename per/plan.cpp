/*
 * Works out, ahead of coding, what the packed rules make of the types in a table: bounds, field
 * widths, the packing of strings, the order of components and, where there is one, the single bit
 * field that a fast path can handle. typesOf asks coderPlan for one variant, which leads through
 * makeTypes to Planner. Planner gathers the facts of a type before it has the writers and readers
 * chosen. Types refer to one another by address within one array, so a type may point to one whose
 * facts are still to come.
 */
#include "per/plan.hpp"

#include <algorithm>

#include "core/model/huge_integer.hpp"
#include "core/table/coder_plan.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/fields.hpp"
#include "per/enumerators.hpp"
#include "per/extension_roots.hpp"
#include "per/string_types.hpp"
#include "vyr/flags.h"
#include "vyr/per.h"

namespace vyr::per {
namespace {

bool hasFlag(const TypePlan& type, unsigned flag) { return (type.entry->flags & flag) != 0; }

// Bounds that PER doesn't see must not shape the encoding, so such a string gets anySize, which
// has no extension bit either. The caller decides isKnownMultiplier, because sizesOf overrides
// what the string's kind says.
SizeRule sizeRule(const VyrControlTable& table, const TypePlan& type, bool isKnownMultiplier)
{
    const bool hasBounds = hasFlag(type, VYR_TYPE_PER_BOUNDS);
    bool hasExtensionBit = type.isExtensible;
    if (type.family == Family::any) return anySize;
    if (type.family == Family::characterString) {
        if (isWide(type) ? isUtf8(type) : !isKnownMultiplier) return anySize;
    } else if (type.family == Family::bitString || type.element) {
        hasExtensionBit &= hasBounds;
    } else {
        hasExtensionBit &= hasBounds || !hasFlag(type, VYR_TYPE_ROOT_SIZE);
    }
    const Bounds<std::uint64_t> bounds = sizeBounds(table, *type.entry);
    return {bounds.lower, bounds.upper, hasExtensionBit};
}

template <class Number>
Range rangeOf(const Bounds<Number>& bounds)
{
    // Both bounds become unsigned before the subtraction, which then can't overflow: -5..10 gives
    // lower 2^64 - 5 and span 15, and the full signed range gives UINT64_MAX.
    const auto lower = static_cast<std::uint64_t>(bounds.lower);
    return {lower, static_cast<std::uint64_t>(bounds.upper) - lower, bounds.hasLower, bounds.hasUpper};
}

class Planner
{
public:
    Planner(PlanMaker& maker, bool isAligned)
        : maker_{maker},
          table_{maker.table},
          isAligned_{isAligned},
          types_{maker.forTypes<Type>()},
          components_{maker.forComponents<Component>()}
    {
    }

    const Type* run()
    {
        for (const TypePlan& plan : maker_.plan.types) {
            Type& type = types_[plan.index];
            static_cast<TypePlan&>(type) = plan;
            if (isServed(type)) addFacts(type);
            chooseWriters(type);
            chooseReaders(type);
        }
        return types_.data();
    }

private:
    void addFacts(Type& type)
    {
        // A negative bound counts as none; UINT64_MAX then leaves the minimum in planSizes
        // unaffected.
        const bool isBounded = hasFlag(type, VYR_TYPE_SIZE_BOUNDED) && type.entry->bound >= 0;
        type.maxSize = isBounded ? static_cast<std::uint64_t>(type.entry->bound) : UINT64_MAX;
        switch (type.family) {
            case Family::integer: return planInteger(type);
            case Family::hugeInteger: return planHugeInteger(type);
            case Family::enumerated: return planEnumerated(type);
            case Family::bitString:
            case Family::octetString:
            case Family::characterString:
            case Family::any:
            case Family::encodedOid: return planString(type);
            case Family::objectIdentifier: type.fastForm = oneOctetLength(false); return;
            case Family::setOf:
            case Family::sequenceOf: return planList(type);
            case Family::structure: return planSequence(type);
            case Family::choice: return planChoice(type);
            case Family::containing: return planComponents(type);
            default: return;
        }
    }

    // INTEGER (1..5, ...) has span 4, so 3 bits and the extension bit make 4, and the number 3 is
    // sent as 0010. In the aligned variant 0..255 takes 8 bits that end on an octet boundary.
    FastForm numberForm(std::uint64_t lower, std::uint64_t span, bool hasExtensionBit) const
    {
        const NumberField field{span, isAligned_};
        // A field of 56 bits is refused as well, since an extension bit in front would no longer
        // fit the word.
        if (field.hasLength || field.bits >= wordBits) return {};
        return {.least = lower,
                .span = span,
                .bias = lower,
                .bits = static_cast<std::uint8_t>(field.bits + hasExtensionBit),
                .alignment = static_cast<std::uint8_t>(field.isAligned ? 7 : 0),
                .exists = true};
    }

    // X.691 11.5.7.4: in the aligned variant, a range of more than 64K numbers.
    FastForm octetCountForm(const Range& range, bool hasExtensionBit) const
    {
        const NumberField field{range.span, isAligned_};
        if (!field.hasLength || field.bits > wordBits) return {};
        // A span of 100000 needs 17 bits, rounded up to 3 octets. The count less 1 is then 0 to 2,
        // which takes 2 bits, or 3 with the extension bit.
        return {.least = range.lower,
                .span = range.span,
                .bits = static_cast<std::uint8_t>(NumberField{field.bits / 8 - 1, true}.bits + hasExtensionBit),
                .isOctetCount = true,
                .exists = true};
    }

    // X.691 11.9.3.6: a length below 128 is one octet with a 0 in front.
    FastForm oneOctetLength(bool hasExtensionBit) const
    {
        return {.span = 127,
                .bits = static_cast<std::uint8_t>(8 + hasExtensionBit),
                .alignment = static_cast<std::uint8_t>(isAligned_ ? 7 : 0),
                .exists = true};
    }

    // ---- Numbers ----

    void planInteger(Type& type) const
    {
        const Range range = type.range = type.isSigned ? rangeOf(valueBounds<std::int64_t>(table_, *type.entry))
                                                       : rangeOf(valueBounds<std::uint64_t>(table_, *type.entry));
        if (!hasNumberWidth(type)) return;
        if (!range.hasLower && !type.isExtensible) type.fastForm = oneOctetLength(false);
        if (!range.hasUpper) return;
        // INTEGER (1..5 | 10, ...) has the bounds 1 and 10, but 7 lies outside the root and needs
        // an extension bit of 1. The fast form has a 0 there, so an extensible root with gaps
        // can't use it.
        if (type.isExtensible && !rootHoldsAll(table_, *type.entry, range.lower, range.lower + range.span)) return;
        type.fastForm = numberForm(range.lower, range.span, type.isExtensible);
        if (!type.fastForm.exists) type.fastForm = octetCountForm(range, type.isExtensible);
    }

    // The entry's count says 256 both for 256 values and for 256 bits, so the width is taken from the bounds.
    void planHugeInteger(Type& type)
    {
        if (!hasFlag(type, VYR_TYPE_PER_BOUNDS)) return;
        const auto [lower, upper] = hugeBounds(table_, *type.entry);
        if (!lower || !upper || *upper < *lower) return;
        const auto span = distance(*upper, *lower, maker_.array<std::uint8_t>(roomFor(*upper, *lower))).octets;
        // The first octet is the most significant. A span of 256 is the octets 1 and 0, which
        // gives 8 * 1 + 1 = 9 bits.
        type.rangeBits = static_cast<std::uint32_t>(8 * (span.size() - 1) + std::bit_width(span[0]));
        type.isRangeOfOctet = span.size() == 1 && span[0] == 255;
    }

    // Enumerators that count up one by one are coded like an INTEGER in their range.
    void planEnumerated(Type& type) const
    {
        if (type.entry->index == 0) return; // the table doesn't list its enumerators
        const auto [root, additions, arePositions] = enumeratorsOf(table_, type);
        if (root.empty() || !hasNumberWidth(type)) return;

        // Each number must be one more than the last; a list in another order counts as having
        // gaps even if no number is missing.
        const auto isGap = [](std::int64_t one, std::int64_t next) { return next != one + 1; };
        const bool hasGaps = !arePositions && std::ranges::adjacent_find(root, isGap) != root.end();
        const std::int64_t least = arePositions ? 0 : std::ranges::min(root);
        const std::int64_t greatest = arePositions ? std::ssize(root) - 1 : std::ranges::max(root);
        const bool fits = withNumberType(type.lengthWidth, type.isSigned, [&]<class Number>(Number) {
            return std::in_range<Number>(least) && std::in_range<Number>(greatest);
        });
        if (!fits) return;
        // Root 3, 4, 5 has least 3, and 5 is sent as 2. Root 0, 2, 5 has gaps, so 5 is sent as its
        // index, also 2. Either way the span is 2 and takes 2 bits.
        type.fastForm = numberForm(hasGaps ? 0 : static_cast<std::uint64_t>(least), root.size() - 1, type.isExtensible);
        if (hasGaps) type.rootEnumerators = root;
    }

    // ---- Strings and lists ----

    void planSizes(Type& type, std::uint64_t least) const
    {
        const SizeRule sizes = type.sizes = sizeRule(table_, type, vyr_is_kmc_string(type.entry->subKind));
        const bool isInPlace = type.form != Form::pointer && type.links == Links::none;
        type.mayGrow = type.form == Form::text ? type.isPointer : !isInPlace && type.family != Family::encodedOid;

        // A constrained upper bound is below 64K, so the span is at most 65535 and numberForm does
        // return a form.
        FastForm form = sizes.isConstrained() ? numberForm(sizes.lower, sizes.upper - sizes.lower, sizes.hasExtensionBit)
                                              : oneOctetLength(sizes.hasExtensionBit);
        std::uint64_t most = std::min({form.least + form.span, sizes.upper, type.maxSize});
        // An array inside the value has room for capacity units only, so longer lengths are kept
        // from the fast path.
        if (isInPlace && !type.isPointer) most = std::min<std::uint64_t>(most, type.capacity);
        least = std::max(least, sizes.lower);
        if (least > most || (sizes.hasExtensionBit && !rootHoldsAll(table_, *type.entry, least, most))) return;
        // Only the covered lengths are narrowed; bias and bits stay as the constraint fixes them.
        // SIZE (2..20) in an array of 10 keeps its 5-bit field and bias 2 but covers 2 to 10, and
        // length 6 is sent as 4.
        form.least = least;
        form.span = most - least;
        type.fastForm = form;
    }

    void planString(Type& type)
    {
        const bool mayBeEmpty = type.family != Family::any && type.family != Family::encodedOid;
        // Sizes come first, since alignsContents needs them, and the alphabet comes before the
        // contents, whose choice depends on whether there is one.
        planSizes(type, mayBeEmpty ? 0 : 1);
        const bool isCharacters = type.family == Family::characterString;
        if (isCharacters && !isWide(type)) type.alphabet = planAlphabet(maker_, type, isAligned_);
        type.contents = type.unit == Unit::bit ? Contents::bits
                        : isWide(type)         ? (isUtf8(type) ? Contents::wideAsUtf8 : Contents::wide)
                        : type.alphabet        ? Contents::characters
                        : isUtf8(type)         ? Contents::utf8
                                               : Contents::octets;

        const unsigned unitBits = unitBitsOf(type, type.contents);
        // An OCTET STRING of fixed size 2 has 16 bits and isn't padded; one of size 3 has 24 and
        // is.
        if (isAligned_ && alignsContents(type.sizes, unitBits, isCharacters)) type.fastForm.contentsAlignment = 7;

        // For these strings sizesOf may return other sizes under a compatibility flag, which a
        // form fixed in the plan couldn't follow.
        const bool dependsOnWorld =
            isCharacters && !vyr_is_kmc_string(type.entry->subKind) && hasFlag(type, VYR_TYPE_PER_BOUNDS | VYR_TYPE_EXTENSIBLE);
        if (dependsOnWorld || unitBits == 0 || isWide(type) || isIri(type) || (type.form == Form::fixed && !isBitField(type)))
            type.fastForm.exists = false;
    }

    // A BIT STRING of one size that fills its integer or array, and fits one word.
    static bool isBitField(const Type& type)
    {
        const std::uint64_t bits = type.sizes.lower;
        const bool hasWidth = type.entry->kind != VYR_KIND_BIT_STRING_INT || (std::has_single_bit(type.size) && type.size <= 8);
        // For 0 bits, bits - 1 wraps to the largest number, so one comparison admits just 1 to 56.
        return type.unit == Unit::bit && !type.isPointer && type.sizes.isFixed() && bits - 1 < wordBits && hasWidth &&
               bits == type.capacity && std::cmp_equal(bits, type.entry->bound);
    }

    void planList(Type& type) const
    {
        planSizes(type, 0);
        // The element's type may not be filled in yet, but its address is final.
        type.elementType = &types_[type.element->index];
        if (type.entry->subKind != 0) type.elementField = &table_.fields[type.entry->subKind - 1];
    }

    // ---- Components ----

    // The root comes first, also the part of it that follows the additions. Types that share components fill them in alike.
    void planComponents(Type& type)
    {
        if (type.componentCount == 0) return;
        Component* const first = &components_[maker_.plan.indexOf(*type.firstComponent)];
        // Both passes move this one cursor on, so the additions land behind the whole root: a, x,
        // b with x as an addition is stored as a, b, x.
        Component* next = first;
        const auto add = [&](bool additions) {
            Component* const start = next;
            for (const ComponentPlan& plan : type.components()) {
                if ((plan.isAddition || plan.holdsUnknown) != additions) continue;
                Component& component = *next++ = {plan};
                component.per = &types_[plan.type->index];
                component.hasBit = mayBeLeftOut(*plan.field);
                component.isInGroup = (plan.field->flags & VYR_FIELD_GROUP) != 0;
                component.isOrdinary = !plan.isRemoved && !plan.hasDefault;
            }
            return std::span{start, next};
        };
        const std::span<Component> root = add(false);
        std::span<Component> additions = add(true);
        // The holder of unknown additions is stored with the additions but isn't one, so it is
        // taken off before they are counted.
        if (!additions.empty() && additions.back().holdsUnknown) {
            type.holder = &additions.back();
            additions = additions.first(additions.size() - 1);
        }
        type.root = root;
        type.additions = additions;
        if (type.family != Family::structure) return;

        linkBits(root);
        // A group takes one turn: x, [[y, z]], w gives additionCount 3, and y gets groupSize 2.
        for (auto left = additions; !left.empty(); ++type.additionCount) {
            const std::span<Component> members = firstAddition(left);
            members.front().groupSize = static_cast<std::uint32_t>(members.size());
            linkBits(members);
            left = left.subspan(members.size());
        }
    }

    // Going backwards, the nearest later component with a bit is known at each step: in a, b
    // OPTIONAL, c, d OPTIONAL, both b and c link to d, and d to nullptr.
    static void linkBits(std::span<Component> components)
    {
        const Component* next = nullptr;
        for (auto component = components.rbegin(); component != components.rend(); ++component) {
            component->nextWithBit = next;
            if (component->hasBit) next = &*component;
        }
    }

    void planSequence(Type& type)
    {
        planComponents(type);
        const std::uint32_t kind = type.entry->kind;
        type.hasFixedSyntax = (kind == VYR_KIND_EMBEDDED_PDV || kind == VYR_KIND_CHARACTER_STRING) &&
                              hasFlag(type, VYR_TYPE_FIXED_SYNTAX) && !type.root.empty();
        // The flag counts as 1 here and drops the first component. The links made before stay
        // valid because they only point forward, but firstWithBit and preambleBits must be taken
        // from what is left.
        type.root = type.root.subspan(type.hasFixedSyntax);
        if (!type.root.empty()) type.firstWithBit = type.root[0].hasBit ? &type.root[0] : type.root[0].nextWithBit;
        type.preambleBits =
            static_cast<std::uint32_t>(std::ranges::count_if(type.root, &Component::hasBit)) + type.isExtensible;
    }

    void planChoice(Type& type)
    {
        planComponents(type);
        // The test for an empty root comes first because size() - 1 would wrap. Five alternatives
        // have span 4 and take 3 bits; a single one takes none.
        if (!type.root.empty() && hasNumberWidth(type) && std::ranges::none_of(type.root, &Component::isRemoved))
            type.fastForm = numberForm(0, type.root.size() - 1, type.isExtensible);
    }

    PlanMaker& maker_;
    const VyrControlTable& table_;
    const bool isAligned_;
    const std::span<Type> types_;
    const std::span<Component> components_;
};

template <bool isAligned>
const Type* makeTypes(PlanMaker& maker)
{
    return Planner{maker, isAligned}.run();
}

} // namespace

const Type* typesOf(VyrGlobal& world, bool isAligned)
{
    // Each variant has its own slot, since the two differ in widths and padding.
    return isAligned ? coderPlan<makeTypes<true>>(world, PlanSlot::perAligned)
                     : coderPlan<makeTypes<false>>(world, PlanSlot::perUnaligned);
}

SizeRule sizesOf(const VyrGlobal& world, const Type& type)
{
    // With the flag set, the sizes are worked out anew on each call from walkTable, which must
    // then not be null.
    return world.compatFlags & VYR_COMPAT_ALL_KNOWN_MULTIPLIER ? sizeRule(*world.walkTable, type, true) : type.sizes;
}

} // namespace vyr::per

/*
 * Works out, once for a whole control table, what the BER decoder needs to know about each type:
 * its reader, expected tags, length limits and components. typesOf passes makeTypes to coderPlan,
 * and makeTypes runs a Planner. The Planner goes over the types twice: the first pass fills in
 * what depends on a type alone, the second adds components and chooses readers, which rely on the
 * first pass for other types too. The result is an array by type index, whose entries point to
 * each other and to component arrays that several types may share.
 */
#include "ber/decode/plan.hpp"

#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/string_types.hpp"
#include "core/model/defaults.hpp"
#include "core/table/coder_plan.hpp"
#include "core/table/fields.hpp"
#include "core/table/types.hpp"

namespace vyr::ber::decode {
namespace {

// Stands in for types that have no reader, so that they fail when a value is decoded and not while
// the plan is made.
void readNothing(Decoder& decoder, const Type&, Header, std::uint8_t*) { raise(decoder.world, Row::impossible, 4); }

// Call it after describe: anyReader looks at hasAnyTag and mayBeObject, and arcsReader at
// mostArcs.
Reader* readerFor(const VyrControlTable& table, const Type& type)
{
    switch (type.family) {
        case Family::integer:
        case Family::enumerated: return integerReader(table, type);
        case Family::hugeInteger: return readHugeInteger;
        case Family::boolean: return readBoolean;
        case Family::null: return readNull;
        case Family::real: return readReal;
        case Family::objectIdentifier: return arcsReader(type);
        case Family::encodedOid: return readEncodedOid;
        case Family::timeStruct: return readClockTime;
        case Family::timeText: return readTimeText;
        case Family::bitString:
        case Family::octetString:
        case Family::characterString: return stringReader(type);
        case Family::containing: return readContaining;
        case Family::structure: return type.entry->kind == VYR_KIND_SET ? setReader(type) : sequenceReader(type);
        case Family::choice: return choiceReader(type);
        case Family::setOf:
        case Family::sequenceOf: return listReader(type);
        case Family::any: return type.form == Form::varying ? readNothing : anyReader(type);
        case Family::openType: return isDeferred(type) ? readDeferred : readOpenType;
        default: return readNothing;
    }
}

// The least of all limits that can apply to a length.
std::uint64_t leastLimit(const Type& type)
{
    const VyrTypeEntry& entry = *type.entry;
    constexpr char lastWithAttributes = 31; // one of them may limit the elements that are kept
    // A limit of 0 sends every list that is not empty to the slower path, where the limit is
    // looked up during the call.
    if (type.element && entry.name && *entry.name >= 1 && *entry.name <= lastWithAttributes) return 0;
    const bool isInPlace = type.links == Links::none && type.form != Form::pointer && !type.isPointer;
    if (isInPlace || (type.form == Form::fixed && type.links == Links::none)) return type.capacity;
    if (entry.bound < 0) return UINT64_MAX;
    // A text bound of 10 gives 9. A bound of 0 stays 0, as subtracting would wrap to the largest
    // number.
    return static_cast<std::uint64_t>(entry.bound) - (type.form == Form::text && entry.bound != 0);
}

class Planner
{
public:
    explicit Planner(PlanMaker& maker)
        : maker_{maker}, table_{maker.table}, types_{maker.forTypes<Type>()}, shared_{maker.forComponents<const Component*>()}
    {
    }

    const Type* run()
    {
        for (const TypePlan& plan : maker_.plan.types) describe(types_[plan.index] = Type{plan});
        // Needs all types described: a component copies the tag and identifier of its type, which
        // may come later in the array or be the enclosing type itself.
        for (Type& type : types_) {
            if (type.family == Family::structure || type.family == Family::choice) addComponents(type);
            type.readContents = readerFor(table_, type);
            // With fewer than two tags, the header that was read already leads to the contents.
            // Otherwise there are inner tags to get through first.
            type.read = type.tags.size() < 2 ? type.readContents : isDeferred(type) ? readAllTags : readExplicitTag;
        }
        return types_.data();
    }

private:
    void describe(Type& type) const
    {
        const VyrTypeEntry& entry = *type.entry;
        if (table_.tags) type.tags = tagsOf(table_, entry);
        // Only the address is taken, so the element type need not be described yet.
        if (type.element) type.berElement = &types_[type.element->index];
        type.outermostTag = type.tags.empty() ? 0 : type.tags[0];
        const bool isConstructed =
            type.tags.size() > 1 || type.family == Family::structure || type.element || hasNoTagOfItsKind(type);
        // A guess at the identifier for quick comparison. In lists, an element that is encoded
        // otherwise still gets through by its tag, just more slowly.
        type.identifier = Input::identifierOf(type.outermostTag, isConstructed);
        type.hasAnyTag = type.tags.empty() && (type.family == Family::any || type.family == Family::openType);
        type.unlimitedUpTo = leastLimit(type);
        // An exclusive limit: 10 with 256 storage lengths gives 11, and 300 gives 256. One is
        // added only to the smaller number, so UINT64_MAX cannot wrap to 0.
        type.plainLengths = type.unlimitedUpTo < type.storageLengths ? type.unlimitedUpTo + 1 : type.storageLengths;
        type.mostArcs = entry.flags & VYR_TYPE_SIZE_BOUNDED && entry.bound >= 0 ? entry.bound : UINT32_MAX;
        type.hasCheckedCharacters = type.family == Family::characterString && hasCheckedCharacters(entry);
        type.hasNamedBits = type.family == Family::bitString && entry.index != 0;
        type.mayBeObject = (entry.flags & VYR_TYPE_OBJECT_HANDLE) != 0;
    }

    void addComponents(Type& type)
    {
        type.berComponents = componentsOf(type);
        const bool isFoundByTag = type.entry->kind == VYR_KIND_SET || type.entry->kind == VYR_KIND_CHOICE;
        if (isFoundByTag) type.numbers = numbersOf(type);
        for (const Component& component : std::span{type.berComponents, type.componentCount}) {
            if (component.holdsUnknown && (isFoundByTag || type.entry->kind == VYR_KIND_SEQUENCE)) type.holder = &component;
            type.setsDefaults |= component.setsDefault;
            type.mandatoryCount += !component.mayBeLeftOut;
        }
    }

    const Component* componentsOf(const Type& type)
    {
        // The entry behind the last component, where the value may end. A type without components
        // gets just this one.
        static constexpr Component none{.mayEndBefore = true};
        if (type.componentCount == 0) return &none;
        const Component*& shared = shared_[maker_.plan.indexOf(*type.firstComponent)];
        if (shared) return shared;

        const std::span<Component> components = maker_.array<Component>(type.componentCount + 1);
        components.back() = none;
        // Goes backwards, so that each component knows whether a mandatory one is still to come.
        // For mandatory a, optional b, mandatory c and optional d, the value may end before d but
        // not before a, b or c.
        bool isMandatoryAhead = false;
        for (std::size_t i = type.componentCount; i-- != 0;) {
            Component& component = components[i] = componentOf(type.firstComponent[i]);
            // Additions do not count, because a sender with an older version of the type leaves
            // them out.
            isMandatoryAhead |= !component.mayBeLeftOut && !component.isAddition;
            // A group may be missing as a whole, but the value cannot end between two of its
            // components.
            const bool isInsideGroup = i != 0 && continuesGroup(*type.firstComponent[i - 1].field, *component.field);
            component.mayEndBefore = !isMandatoryAhead && !isInsideGroup;
        }
        return shared = components.data();
    }

    Component componentOf(const ComponentPlan& plan) const
    {
        const Type& type = types_[plan.type->index];
        Component component{plan, &type, type.entry};
        // Removed components and the holder of unknown ones get no tag here, so no header is
        // matched to them by tag.
        const bool isMatched = !plan.isRemoved && !plan.holdsUnknown;
        if (isMatched && type.outermostTag != 0) component.tag = type.outermostTag;
        component.isUntaggedChoice = isMatched && type.tags.empty() && type.family == Family::choice;
        component.hasAnyTag = isMatched && type.hasAnyTag;
        component.isRemovedOrReferenced = plan.isRemoved || plan.isReferenced;
        // Without an identifier, removed and referenced components stay out of the quick
        // comparison.
        if (isMatched && !component.isRemovedOrReferenced) component.identifier = type.identifier;
        component.mayBeLeftOut = mayBeLeftOut(*plan.field);
        component.setsDefault = needsSetDefault(plan);
        return component;
    }

    // The entry of the lookup list for "any other tag" is left out: an enclosing SEQUENCE may have a better match.
    const std::uint8_t* numbersOf(const Type& type)
    {
        const std::span<std::uint8_t> numbers = maker_.array<std::uint8_t>(Type::lowTags);
        if (!table_.tags || type.entry->subKind == 0) return numbers.data();
        // The list starts with the count of pairs; each pair is a tag and a component number.
        const std::uint16_t* const list = table_.tags + type.entry->subKind;
        for (unsigned pair = 0; pair < list[0]; ++pair) {
            const std::uint16_t tag = list[2 * pair + 1];
            const std::uint16_t number = list[2 * pair + 2];
            // The index has the class in bits 5 and 6 and the number below: tag 0x8003 goes to
            // 0x40 | 3 = 67. Higher tag numbers would collide, and component numbers above 255 do
            // not fit an entry, so such pairs are left out.
            if (tag != 0 && tagNumber(tag) < 32 && number <= std::min(type.componentCount, 255u))
                numbers[tag >> 9 | (tag & 0x1F)] = static_cast<std::uint8_t>(number);
        }
        return numbers.data();
    }

    PlanMaker& maker_;
    const VyrControlTable& table_;
    // Has its full size from the start, so pointers to its entries stay valid while it is filled.
    const std::span<Type> types_;
    const std::span<const Component*> shared_; // by first component, for types that share theirs
};

const Type* makeTypes(PlanMaker& maker) { return Planner{maker}.run(); }

} // namespace

const Type* typesOf(VyrGlobal& world) { return coderPlan<makeTypes>(world, PlanSlot::berDecoder); }

} // namespace vyr::ber::decode

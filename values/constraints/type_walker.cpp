#include "values/constraints/type_walker.hpp"

#include <algorithm>

#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/contents.hpp"
#include "core/model/facts.hpp"
#include "values/constraints/built_in.hpp"
#include "values/constraints/relation_scopes.hpp"

namespace vyr {
namespace {

// The loops over parts are written once and compiled for both modes.
enum class Mode : bool
{
    fast,   // allowsFastMode holds, and no component is referenced by a relation
    general // asks for both
};

// Quick tests read through plain pointers, and outside a frame of their own. The first rules out memory managers with handles;
// the second, coders that trap memory faults, since their message names the value that faulted.
bool allowsFastMode(const Check& check)
{
    const bool namesFaults = check.world.internalFlags & VYR_IF_TRAP_ARMED && check.caller != CheckFor::application;
    return memory::plainHandles(check.world) && !namesFaults;
}

// enter: names the part in the frame of the value that holds it. A part that passes its quick test never needs that.
template <Mode mode, class Enter>
[[gnu::always_inline]] inline void visit(Check& check, const CheckedType& type, const std::uint8_t* place,
                                         const std::uint8_t* block, const Enter& enter)
{
    if (mode == Mode::general && !allowsFastMode(check)) {
        enter();
        return evaluateValue(check, type, place, block);
    }
    if (type.passes && type.passes(type, place)) return;
    enter();
    type.walk(check, type, place, block);
}

template <Mode mode>
const std::uint8_t* follow(Check& check, const std::uint8_t* value, const std::uint8_t* pointer, std::uint64_t size)
{
    if constexpr (mode == Mode::fast) return pointer;
    const auto octets = static_cast<std::uint32_t>(std::min<std::uint64_t>(size, UINT32_MAX));
    return static_cast<const std::uint8_t*>(memory::readHandlePart(check.world, value, pointer, octets));
}

// ---- Components and alternatives ----

void noteReferenced(Check& check, const ComponentPlan& component, const std::uint8_t* place, bool isPresent)
{
    const VyrFieldEntry& field = *component.field;
    const Value value = isPresent && !component.holdsUnknown ? valueIn(check.world, *component.type->entry, place)
                                                             : defaultOf(check.world, field);
    check.scopes->note(static_cast<std::uint16_t>(&field - check.table.fields), value.at);
}

template <Mode mode>
[[gnu::always_inline]] inline void walkComponent(Check& check, const CheckedComponent& component, const std::uint8_t* value,
                                                 Frame& frame, const std::uint8_t* block)
{
    const bool isPresent = !component.mayBeAbsent || component.plan->isPresent(value);
    if (mode == Mode::general && check.scopes && component.plan->isReferenced && !component.plan->isRemoved)
        noteReferenced(check, *component.plan, value + component.offset, isPresent);
    if (!isPresent) return;
    visit<mode>(check, *component.type, value + component.offset, block,
                [&] { frame.descend(*component.plan->field, component.plan->number); });
}

template <Mode mode>
[[gnu::always_inline]] inline void walkComponents(Check& check, const CheckedType& type, const std::uint8_t* value,
                                                  Frame& frame, const std::uint8_t* block)
{
    const CheckedComponent* const end = type.componentsEnd;
    for (const CheckedComponent* component = type.components; component != end; ++component)
        walkComponent<mode>(check, *component, value, frame, block);
}

// A selector that names no alternative is the coders' to report.
template <Mode mode>
[[gnu::always_inline]] inline void walkAlternative(Check& check, const CheckedType& type, const std::uint8_t* value,
                                                   Frame& frame, const std::uint8_t* block)
{
    const std::uint64_t position = loadUnsigned(value, type.lengthWidth) - 1;
    if (position < type.entry->count && type.components)
        walkComponent<mode>(check, type.components[position], value, frame, block);
}

// ---- Elements ----

// So is a NULL pointer in place of the array.
template <Mode mode>
[[gnu::always_inline]] inline void walkArray(Check& check, const CheckedType& type, Form form, const std::uint8_t* value,
                                             std::uint64_t count, Frame& frame, const std::uint8_t* block)
{
    if (count == 0) return;
    const std::uint8_t* place = value + type.dataOffset;
    if (form == Form::pointer) {
        block = place = follow<mode>(check, value, loadPointer(place), count * type.stride);
        if (!place) return;
    }
    const CheckedType& element = *type.element;
    for (std::uint64_t number = 1; number <= count; ++number, place += type.stride)
        visit<mode>(check, element, place, block, [&] { frame.descendToElement(static_cast<std::int64_t>(number)); });
}

// Returns the number of elements.
template <Mode mode>
[[gnu::always_inline]] inline std::uint64_t walkNodes(Check& check, const CheckedType& type, const std::uint8_t* value,
                                                      Frame& frame)
{
    const CheckedType& element = *type.element;
    std::uint64_t number = 0;
    const std::uint8_t* node = value;
    while ((node = follow<mode>(check, value, loadPointer(node), std::uint64_t{type.dataOffset} + type.stride))) {
        ++number;
        visit<mode>(check, element, node + type.dataOffset, node,
                    [&] { frame.descendToElement(static_cast<std::int64_t>(number)); });
    }
    return number;
}

// ---- Any value ----

[[gnu::noinline]] void checkOwnList(Check& check, const Operand& operand)
{
    check.begin();
    if (!meetsList(check, operand, operand.value.type.constraint)) check.raisePending();
}

bool isArrayInPlace(const Value& value) { return value.kind().isList() && value.kind().form == Form::varying; }

// The elements of an array in place can't be trusted when its count violates the SIZE constraint. That is reported later, with
// the array's own constraints.
bool hasValidCount(Check& check, const Operand& array)
{
    const VyrTypeEntry& type = array.value.type;
    if (array.value.length() > roomInPlace(type)) return false;
    if (!isConstrained(type) || type.flags & VYR_TYPE_EXTENSIBLE) return true;

    // Only a SIZE that must hold decides: in a union, another operand may allow the count.
    const auto firstNode = [&](std::size_t list) { return &check.table.constraints[skipMarkers(check.table, list)]; };
    const VyrConstraintNode* node = firstNode(type.constraint);
    const auto mustHold = [&node] {
        return operatorOf(*node) == ConstraintOperator::last || operatorOf(*node) == ConstraintOperator::intersection;
    };
    while (kindOf(*node) == ConstraintKind::nested && mustHold()) node = firstNode(indexIn(*node));
    if (kindOf(*node) != ConstraintKind::size || !mustHold()) return true;
    check.begin();
    return checkSize(check, array, *node);
}

void walkElements(Check& check, const CheckedType& type, const Operand& operand, Frame& frame, const std::uint8_t* block)
{
    const Value& list = operand.value;
    if (!type.element->hasWork || nothingToCheck(*type.element->entry, check.isStrict(), check.userFunctionsOnly)) return;
    if (list.kind().links != Links::none)
        walkNodes<Mode::general>(check, type, list.at, frame);
    else if (!isArrayInPlace(list) || hasValidCount(check, operand))
        walkArray<Mode::general>(check, type, list.kind().form, list.at, list.length(), frame, block);
}

// The decoded form first. The encoded form is checked too, unless it was released after decoding.
void walkContaining(Check& check, const Value& value, Frame& frame, const std::uint8_t* block)
{
    const ContainedParts parts = containedParts(check.table, value.type);
    const std::uint8_t* decoded = nullptr;
    if (parts.decoded) {
        const CheckedType& type = check.types[parts.decoded->type];
        decoded = value.follow(parts.decoded->offset, placeSize(*type.entry));
        if (decoded) {
            const InContents contents{check.world, parts};
            frame.descend(*parts.decoded, 2);
            checkValue(check, type, decoded);
        }
    }
    const CheckedType& type = check.types[parts.encoded->type];
    const std::uint8_t* const place = value.at + parts.encoded->offset;
    if (decoded && formOf(*type.entry) == Form::pointer && !loadPointer(place + type.dataOffset)) return;
    visit<Mode::general>(check, type, place, block, [&] { frame.descend(*parts.encoded, 1); });
}

void walkParts(Check& check, const CheckedType& type, const Operand& operand, Frame& frame, const std::uint8_t* block)
{
    const Value& value = operand.value;
    switch (value.kind().family) {
        case Family::structure: return walkComponents<Mode::general>(check, type, value.at, frame, block);
        case Family::choice: return walkAlternative<Mode::general>(check, type, value.at, frame, block);
        case Family::setOf:
        case Family::sequenceOf: return walkElements(check, type, operand, frame, block);
        case Family::containing: return walkContaining(check, value, frame, block);
        default: return;
    }
}

// A deferred type: an open type that always holds the same PDU. False: it has no decoded value to check.
bool walkDeferred(Check& check, const Value& value)
{
    const bool isDeferred = value.type.kind == VYR_KIND_OPEN_TYPE_REF_A || value.type.kind == VYR_KIND_OPEN_TYPE_REF_B;
    if (!isDeferred || !(check.flags & DEFER)) return false;
    const std::uint8_t* const decoded = openTypeParts(value).decoded;
    if (!decoded) return false;
    const VyrTypeEntry* const type = findContentsPdu(check.world, check.table, value.type.index);
    if (!type) raise(check.world, Row::badOpenTypePdu, value.type.index);
    checkValue(check, check.types[type - check.table.types], value.mapped(decoded, placeSize(*type)));
    return true;
}

void checkOpenType(Check& check, const Value& value)
{
    const OpenTypeParts parts = openTypeParts(value);
    if (parts.pdu != 0 && parts.decoded) checkContents(check, value, parts.pdu, parts.decoded);
}

// ---- Values with parts, and no constraint of their own but a size ----

enum class Parts : std::uint8_t
{
    components,
    alternative,
    arrayInPlace,
    array,
    nodes
};

template <Parts parts, bool isPointer>
void walkPlain(Check& check, const CheckedType& type, const std::uint8_t* place, const std::uint8_t* outerBlock)
{
    const std::uint8_t* const value = isPointer ? loadPointer(place) : place;
    const std::uint8_t* const block = isPointer ? value : outerBlock;
    if (isPointer && !value) return evaluateValue(check, type, place, outerBlock);

    if constexpr (parts == Parts::array || parts == Parts::arrayInPlace) {
        const std::uint64_t count = loadUnsigned(value, type.lengthWidth);
        if (!type.allows(count)) return evaluateValue(check, type, place, outerBlock);
        Frame frame{check.world, *type.entry};
        walkArray<Mode::fast>(check, type, parts == Parts::array ? Form::pointer : Form::varying, value, count, frame, block);
    } else {
        Frame frame{check.world, *type.entry};
        if constexpr (parts == Parts::components)
            walkComponents<Mode::fast>(check, type, value, frame, block);
        else if constexpr (parts == Parts::alternative)
            walkAlternative<Mode::fast>(check, type, value, frame, block);
        else if (!type.allows(walkNodes<Mode::fast>(check, type, value, frame)))
            checkOwnList(check, Operand::of(valueAt(check.world, *type.entry, value)));
    }
}

template <Parts parts>
Walk* walkPlainFor(const TypePlan& type)
{
    return type.isPointer ? walkPlain<parts, true> : walkPlain<parts, false>;
}

} // namespace

Walk* walkFor(const TypePlan& type)
{
    if (type.family == Family::structure) return walkPlainFor<Parts::components>(type);
    if (type.family == Family::choice) return walkPlainFor<Parts::alternative>(type);
    if (type.links != Links::none) return walkPlainFor<Parts::nodes>(type);
    return type.form == Form::pointer ? walkPlainFor<Parts::array>(type) : walkPlainFor<Parts::arrayInPlace>(type);
}

void evaluateValue(Check& check, const CheckedType& checked, const std::uint8_t* place, const std::uint8_t* block)
{
    VyrGlobal& world = check.world;
    const VyrTypeEntry& type = *checked.entry;
    if (!checked.hasWork || nothingToCheck(type, check.isStrict(), check.userFunctionsOnly)) return;

    // Without fast mode the quick test is still to come. That of an INTEGER in place follows no pointer.
    const bool isUntested = checked.passes && !allowsFastMode(check);
    const bool isIntegerInPlace = kindInfo(type).family == Family::integer && !(type.flags & VYR_TYPE_POINTER);
    if (isUntested && isIntegerInPlace && checked.passes(checked, place)) return;
    Frame frame{world, type};
    if (isUntested && memory::plainHandles(world) && checked.passes(checked, place)) return;

    const Operand operand{valueIn(world, type, place), type, false, place, block};
    const Value& value = operand.value;
    if (!value) raise(world, Row::nullInInput);
    if (walkDeferred(check, value)) return;
    if (!check.userFunctionsOnly && alwaysPasses(type)) return;

    const bool isScope = !check.userFunctionsOnly && type.flags & (VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE);
    if (isScope) RelationScopes::begin(check, type);
    walkParts(check, checked, operand, frame, type.flags & VYR_TYPE_POINTER ? value.at : block);
    if (isScope && type.flags & VYR_TYPE_ELEMENT_SCOPE) RelationScopes::end(check, type);

    checkIdentifier(check, value);
    if (isConstrained(type)) checkOwnList(check, operand);
    if (isArrayInPlace(value) && value.length() > roomInPlace(type)) raise(world, Row::sizeExceeded, value.length());
    if (type.kind == VYR_KIND_OPEN_TYPE && !isConstrained(type)) checkOpenType(check, value);
    if (!check.userFunctionsOnly) checkBuiltIn(check, value);
    if (isScope && !(type.flags & VYR_TYPE_ELEMENT_SCOPE)) RelationScopes::end(check, type);
}

void checkValue(Check& check, const CheckedType& type, const std::uint8_t* place)
{
    visit<Mode::general>(check, type, place, place, [] {});
}

} // namespace vyr

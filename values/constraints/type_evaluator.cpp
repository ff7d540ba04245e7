// What is checked of one value, and in which order: its parts, its own constraints, the built-in ones.
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/facts.hpp"
#include "values/constraints/built_in.hpp"
#include "values/constraints/relation_scopes.hpp"
#include "values/constraints/type_walker.hpp"
#include "values/contents.hpp"

namespace vyr {
namespace {

void checkOwnList(Check& check, const Operand& operand)
{
    check.begin();
    if (!meetsList(check, operand, operand.value.type.constraint)) check.refuse();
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
            checkValue(check, type, decoded, decoded);
        }
    }
    const CheckedType& type = check.types[parts.encoded->type];
    const std::uint8_t* const place = value.at + parts.encoded->offset;
    if (decoded && formOf(*type.entry) == Form::pointer && !loadPointer(place + type.dataOffset)) return;
    frame.descend(*parts.encoded, 1);
    checkValue(check, type, place, block);
}

void walkParts(Check& check, const CheckedType& type, const Operand& operand, Frame& frame)
{
    const Value& value = operand.value;
    const std::uint8_t* const block = value.type.flags & VYR_TYPE_POINTER ? value.at : operand.block;
    if (value.kind().family == Family::containing) return walkContaining(check, value, frame, block);
    if (type.parts && (!isArrayInPlace(value) || hasValidCount(check, operand))) checkParts(check, type, value, block);
}

// A deferred type: an open type that always holds the same PDU. False: it has no decoded value to check.
bool walkDeferred(Check& check, const Value& value)
{
    if (!isDeferred(value.type) || !(check.flags & DEFER)) return false;
    const std::uint8_t* const decoded = openTypeParts(value).decoded;
    if (!decoded) return false;
    const VyrTypeEntry* const type = findContentsPdu(check.world, check.table, value.type.index);
    if (!type) raise(check.world, Row::badOpenTypePdu, value.type.index);
    const std::uint8_t* const place = value.mapped(decoded, placeSize(*type));
    checkValue(check, check.types[type - check.table.types], place, place);
    return true;
}

void checkOpenType(Check& check, const Value& value)
{
    const OpenTypeParts parts = openTypeParts(value);
    if (parts.pdu != 0 && parts.decoded) checkContents(check, value, parts.pdu, parts.decoded);
}

} // namespace

void evaluateValue(Check& check, const CheckedType& checked, const std::uint8_t* place, const std::uint8_t* block)
{
    VyrGlobal& world = check.world;
    const VyrTypeEntry& type = *checked.entry;
    if (check.hasFailed() || !checked.hasWork || nothingToCheck(type, check.isStrict(), check.userFunctionsOnly)) return;

    // In calls that can't run steps (see mayRunSteps) the quick tests are made here; that of an INTEGER in place needs no
    // frame.
    const bool isIntegerInPlace = kindInfo(type).family == Family::integer && !(type.flags & VYR_TYPE_POINTER);
    if (checked.passes && isIntegerInPlace && checked.passes(checked, place)) return;

    Frame frame{world, type};
    const Operand operand{valueIn(world, type, place), type, false, place, block};
    const Value& value = operand.value;
    if (!value) raise(world, Row::nullInInput);
    if (checked.passes && memory::plainHandles(world) && checked.passes(checked, value.at)) return;
    if (walkDeferred(check, value)) return;
    if (!check.userFunctionsOnly && alwaysPasses(type)) return;

    const bool isScope = !check.userFunctionsOnly && type.flags & (VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE);
    if (isScope) RelationScopes::begin(check, type);
    walkParts(check, checked, operand, frame);
    if (check.hasFailed()) return; // scopes stay open, since those within were not ended either
    if (isScope && type.flags & VYR_TYPE_ELEMENT_SCOPE) RelationScopes::end(check, type);

    checkIdentifier(check, value);
    if (isConstrained(type)) checkOwnList(check, operand);
    if (check.hasFailed()) return;
    if (isArrayInPlace(value) && value.length() > roomInPlace(type)) raise(world, Row::sizeExceeded, value.length());
    if (type.kind == VYR_KIND_OPEN_TYPE && !isConstrained(type)) checkOpenType(check, value);
    if (!check.userFunctionsOnly) checkBuiltIn(check, value);
    if (isScope && !(type.flags & VYR_TYPE_ELEMENT_SCOPE)) RelationScopes::end(check, type);
}

} // namespace vyr

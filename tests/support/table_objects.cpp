/*
 * Makes the constraints that tie types to object sets, open types and inner components. Each
 * function returns a kind and a callback; the callback computes the constraint's data once a
 * TableBuilder is given, adding the entries it needs on the way. Small pairs of indexes are packed
 * into one word by halves, and longer data is stored in the records.
 */
#include "tests/support/table_objects.hpp"

#include <utility>

#include "tests/support/table_builder.hpp"
#include "tests/support/table_fields.hpp"

namespace vyr::test {

namespace {

// The first value must fit in 16 bits, or it would run into the second: halves(3, 2) is 0x20003.
std::uintptr_t halves(std::uintptr_t first, std::uintptr_t second) { return second << 16 | first; }

std::uint16_t addNode(TableRecords& records, ConstraintOperator op, ConstraintKind kind, std::uintptr_t data)
{
    return records.constraints.add({static_cast<std::uint8_t>(op), static_cast<std::uint8_t>(kind), 0, data});
}

std::uintptr_t fieldOfSet(TableBuilder& t, const ObjectSet& set, std::string_view field)
{
    const std::size_t dot = field.find('.');
    if (dot == field.npos) return halves(fieldIndex(t, set.objectClass, field), set.index);

    // "errors.Parameter": a field of the objects that another field holds.
    for (const Field& holder : set.objectClass.parts->fields)
        if (holder.name == field.substr(0, dot)) return fieldOfSet(t, {set.index, *holder.type}, field.substr(dot + 1));
    cannot("the class has no field " + std::string{field});
}

// How the type around must count its scopes for such references to be found.
std::uint16_t scopeFlags(ConstraintKind kind)
{
    switch (kind) {
        case ConstraintKind::elementReference: return VYR_TYPE_ELEMENT_SCOPE;
        case ConstraintKind::outerReference: return VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE;
        default: return VYR_TYPE_SCOPE;
    }
}

std::uintptr_t referenceData(TableBuilder& t, const ObjectSet& set, const Reference& reference)
{
    const std::uint16_t component = fieldIndex(t, reference.around, reference.component);
    const std::uint16_t key = fieldIndex(t, set.objectClass, reference.key);
    // The entry may still be unfilled if its type is being placed just now; placeComponents keeps
    // the flag when it fills the entry.
    t.records().fields[component].flags |= VYR_FIELD_REFERENCED;
    reference.around.parts->scopeFlags |= scopeFlags(reference.kind);
    // Two indexes fit in one word, but an outer reference also needs its number of levels and so
    // gets a record of three words.
    if (reference.kind != ConstraintKind::outerReference) return halves(component, key);
    const std::uint16_t words[] = {component, key, static_cast<std::uint16_t>(reference.levels)};
    return t.records().address(words, std::size(words));
}

} // namespace

Constraint memberOf(const ObjectSet& set, std::string_view field)
{
    // The field is copied into a string, as the callback can run after the caller's text is gone.
    return {ConstraintKind::objectSet,
            [set, field = std::string{field}](TableBuilder& t, const VyrTypeEntry&) { return fieldOfSet(t, set, field); }};
}

Constraint selectedBy(const ObjectSet& set, std::string_view field, std::vector<Reference> references)
{
    return {ConstraintKind::relation,
            [set, field = std::string{field}, references = std::move(references)](TableBuilder& t, const VyrTypeEntry&) {
                TableRecords& records = t.records();
                // Reserved before the loop, because referenceData can place types whose own
                // constraints would otherwise split the run.
                const std::uint16_t first = records.constraints.grow(references.size());
                for (std::size_t i = 0; i < references.size(); ++i) {
                    const bool isLast = i + 1 == references.size();
                    records.constraints[first + i] = {
                        static_cast<std::uint8_t>(isLast ? ConstraintOperator::last : ConstraintOperator::intersection),
                        static_cast<std::uint8_t>(references[i].kind), 0, referenceData(t, set, references[i])};
                }
                // The low half leads to the first reference, the high half to a separate node for
                // the object set. With references at 4 and 5 and the set at 6 the result is
                // 0x60004.
                return halves(first,
                              addNode(records, ConstraintOperator::last, ConstraintKind::objectSet, fieldOfSet(t, set, field)));
            }};
}

Constraint holds(const Type& type)
{
    return {ConstraintKind::openTypePdu,
            [type](TableBuilder& t, const VyrTypeEntry&) { return static_cast<std::uintptr_t>(t.requirePdu(type)); }};
}

Constraint included(const Type& type)
{
    return {ConstraintKind::includedType,
            [type](TableBuilder& t, const VyrTypeEntry&) { return std::uintptr_t{t.index(type)}; }};
}

Constraint withComponent(const Constraint& inner)
{
    // The entry's index leads to the element type, and the inner constraint is built against that
    // type and not against the list.
    return {ConstraintKind::innerType, [inner](TableBuilder& t, const VyrTypeEntry& list) {
                return std::uintptr_t{t.constraintList(inner, t.records().types[list.index])};
            }};
}

namespace {

Constraint componentRules(ConstraintKind kind, std::vector<ComponentRule> rules)
{
    return {kind, [rules = std::move(rules)](TableBuilder& t, const VyrTypeEntry& structure) {
                TableRecords& records = t.records();
                // The rules must lie side by side, since only the last one is marked as the end. A
                // nested constraint can add rules of its own meanwhile, hence the reservation up
                // front.
                const std::uint16_t first = records.componentConstraints.grow(rules.size());
                for (std::size_t i = 0; i < rules.size(); ++i) {
                    // Looks in the table and not in the description, so the components must be
                    // there with their names before this callback runs.
                    const std::uint16_t field = fieldIndex(records, structure, rules[i].component);
                    VyrComponentConstraint rule{static_cast<std::uint8_t>(rules[i].presence), 0, field, 0};
                    if (i + 1 == rules.size()) rule.flags |= VYR_COMPONENT_LAST;
                    if (rules[i].constraint) {
                        rule.flags |= VYR_COMPONENT_CONSTRAINED;
                        // The inner constraint applies to the component, so it gets the entry of
                        // the component's type in place of the structure's.
                        rule.constraint = t.constraintList(*rules[i].constraint, records.types[records.fields[field].type]);
                    }
                    records.componentConstraints[first + i] = rule;
                }
                return std::uintptr_t{first};
            }};
}

} // namespace

Constraint withComponents(std::vector<ComponentRule> rules)
{
    return componentRules(ConstraintKind::componentsFull, std::move(rules));
}

Constraint withSomeComponents(std::vector<ComponentRule> rules)
{
    return componentRules(ConstraintKind::componentsPartial, std::move(rules));
}

} // namespace vyr::test

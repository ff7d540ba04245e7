// Constraints on the parts of a value: WITH COMPONENT for the elements of a list, WITH COMPONENTS for the components of a SET
// or SEQUENCE and the alternatives of a CHOICE (X.680 51.8).
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "values/constraints/check.hpp"

namespace vyr {
namespace {

// Only absent and present ask something of the component itself. With unsaid and optional, meets()
// goes straight on to the component's own constraint.
enum class Presence : std::uint8_t
{
    unsaid = VYR_PRESENCE_UNSPECIFIED,
    absent = VYR_PRESENCE_ABSENT,
    present = VYR_PRESENCE_PRESENT,
    optional = VYR_PRESENCE_OPTIONAL
};

// Walks the components of one value and the rules of one node in step. The rules name fields of
// operand_.constants, which may be another type than the value's, so the two are matched by
// position and not by field address. meetAll() moves rule_ forward, so an object serves for one
// walk.
class ComponentRules
{
public:
    ComponentRules(Check& check, const Operand& operand, const VyrConstraintNode& node)
        : check_{check},
          operand_{operand},
          isFull_{kindOf(node) == ConstraintKind::componentsFull},
          frames_{check.world, VYR_FRAME_FIELD},
          rule_{check.table.componentConstraints + indexIn(node)}
    {
    }

    // The rules are in the order of the components.
    bool meetAll()
    {
        // This comes before the loop because it starts from the first rule, and meets() leaves
        // PRESENT in a CHOICE to it.
        if (isChoice() && !meetsPresentAlternative()) return false;
        for (const VyrFieldEntry& field : fieldsOf(check_.table, operand_.value.type)) {
            const std::size_t position = positionOf(field, operand_.value.type);
            // rule_ stands still until its component comes up. With rules for positions 0 and 2,
            // position 1 has none: it is passed over, or goes to isLeftOut() under a full
            // specification. A rule out of order would not match, and neither it nor those after
            // it would be applied.
            const bool hasRule = rule_ && positionOf(check_.table.fields[rule_->field], operand_.constants) == position;
            if (!hasRule && !isFull_) continue;
            enter(field);
            if (!(hasRule ? meets(*rule_, field) : isLeftOut(field))) return false;
            if (hasRule) rule_ = rule_->flags & VYR_COMPONENT_LAST ? nullptr : rule_ + 1;
        }
        return true;
    }

private:
    bool isChoice() const { return operand_.value.type.kind == VYR_KIND_CHOICE; }

    std::size_t positionOf(const VyrFieldEntry& field, const VyrTypeEntry& type) const
    {
        // The field's number in the whole table less that of the type's first field: field 42 of a
        // type that starts at 40 has position 2. The field must be an element of the table itself,
        // not a copy.
        return static_cast<std::size_t>(&field - check_.table.fields) - type.index;
    }

    void enter(const VyrFieldEntry& field)
    {
        const std::size_t position = positionOf(field, operand_.value.type);
        frames_.enter(&field, static_cast<std::int64_t>(position) + 1, check_.table.types[field.type]);
    }

    bool isThere(const VyrFieldEntry& field) const
    {
        if (isRemoved(field)) return false;
        return isChoice() ? chosenAlternative(operand_.value).field == &field : isPresent(operand_.value, field);
    }

    // A CHOICE holds the alternative that must be PRESENT, or the message names the one that it does hold.
    bool meetsPresentAlternative()
    {
        const VyrComponentConstraint* rule = rule_;
        // The list needs at least one rule and the flag on its last one, for nothing else ends the
        // search. If no rule says PRESENT, whatever alternative is chosen passes here.
        while (static_cast<Presence>(rule->presence) != Presence::present) {
            if (rule->flags & VYR_COMPONENT_LAST) return true;
            ++rule;
        }
        const Component chosen = chosenAlternative(operand_.value);
        const std::size_t wanted = positionOf(check_.table.fields[rule->field], operand_.constants) + 1;
        if (chosen.field) enter(*chosen.field);
        return check_.answer(chosen.number == static_cast<std::int64_t>(wanted), Row::absence);
    }

    // Such a component always has a value, whether it is present in memory or not.
    bool hasDefault(const VyrFieldEntry& field) const { return defaultValue(check_.table, field).exists; }

    // What a full specification does not list must be absent if it can be.
    bool isLeftOut(const VyrFieldEntry& field)
    {
        const bool mayBeAbsent = isChoice() || (field.flags & VYR_FIELD_OPTIONAL && !hasDefault(field));
        return !mayBeAbsent || check_.answer(!isThere(field), Row::absence);
    }

    bool meets(const VyrComponentConstraint& rule, const VyrFieldEntry& field)
    {
        const bool isHere = isThere(field);
        // A component INTEGER DEFAULT 5 that is left out is not here but has a value. So it meets
        // ABSENT as well as PRESENT, and its own constraint is checked on the 5.
        const bool hasValue = isHere || hasDefault(field);
        const auto presence = static_cast<Presence>(rule.presence);
        if (presence == Presence::absent && !check_.answer(!isHere, Row::absence)) return false;
        if (presence == Presence::present && !isChoice() && !check_.answer(hasValue, Row::presence)) return false;
        return !hasValue || !(rule.flags & VYR_COMPONENT_CONSTRAINED) || meetsOwnList(rule, field, isHere);
    }

    bool meetsOwnList(const VyrComponentConstraint& rule, const VyrFieldEntry& field, bool isHere)
    {
        const Value& value = operand_.value;
        const VyrTypeEntry& type = check_.table.types[field.type];
        const VyrTypeEntry& constants = check_.table.types[check_.table.fields[rule.field].type];
        const std::uint8_t* place = value.at + field.offset;
        const Value component = isHere ? valueIn(value.world, type, place) : defaultOf(value.world, field);
        if (!component) raise(value.world, Row::nullInInput);
        // For a pointer type, place is where the pointer lies, not what it points to. A DEFAULT
        // value has no such place in the block, so the address of component.at serves as one. It
        // lasts only until this method returns.
        if (!isHere)
            place = type.flags & VYR_TYPE_POINTER ? reinterpret_cast<const std::uint8_t*>(&component.at) : component.at;
        return meetsList(check_, {component, constants, operand_.included, place, value.at}, rule.constraint);
    }

    Check& check_;
    const Operand& operand_;
    const bool isFull_;
    Frame frames_;
    const VyrComponentConstraint* rule_; // the next one; nullptr after the last
};

} // namespace

bool checkComponents(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Family family = operand.value.kind().family;
    if (family != Family::structure && family != Family::choice) return true;
    return ComponentRules{check, operand, node}.meetAll();
}

bool checkElements(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Value& list = operand.value;
    if (!list.kind().isList()) return true;
    // In a list type, index is the number of the element type, not of a first field as in
    // ComponentRules.
    const VyrTypeEntry& constants = check.table.types[operand.constants.index];
    const Elements elements{list};
    Frame frames{check.world, VYR_FRAME_ELEMENT};
    std::int64_t number = 0;
    for (auto element = elements.begin(); element != elements.end(); ++element) {
        const Value value = *element;
        frames.enter(nullptr, ++number, elements.elementType());
        if (!value) raise(check.world, Row::nullInInput);
        // An element is passed as its own block, while a component gets the value around it.
        if (!meetsList(check, {value, constants, operand.included, element.place(), element.place()}, indexIn(node)))
            return false;
    }
    return true;
}

} // namespace vyr

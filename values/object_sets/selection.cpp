#include "values/object_sets/selection.hpp"

#include "core/call/call.hpp"
#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "values/object_sets/objects.hpp"

namespace vyr {
namespace {

// In a class: the field holds a list of objects, as information object sets do.
constexpr std::uint8_t holdsObjects = VYR_FIELD_GROUP;

} // namespace

int pduInObject(const Value& object, const VyrFieldEntry& field, int wanted)
{
    const VyrControlTable& table = object.table();
    const std::span<const VyrFieldEntry> fields = fieldsOf(table, object.type);
    if (&field >= fields.data() && &field < fields.data() + fields.size()) {
        const Value held = fieldValue(object, field);
        if (!held) return 0;
        return held.type.kind == VYR_KIND_OPEN_TYPE ? openTypeParts(held).pdu : held.load<std::uint16_t>();
    }
    for (const VyrFieldEntry& inner : fields) {
        if (table.types[inner.type].kind != VYR_KIND_OBJECT_FIELD) continue;
        const Value held = fieldValue(object, inner);
        if (!held) continue;
        if (!(inner.flags & holdsObjects)) {
            if (const int pdu = pduInObject(held, field, wanted)) return pdu;
            continue;
        }
        int first = 0;
        for (auto* node = reinterpret_cast<const VyrInfoObject*>(held.at); node; node = node->next) {
            if (!node->object) continue;
            const int pdu = pduInObject(valueAt(held.world, held.type, node->object), field, wanted);
            if (pdu != 0 && (wanted == 0 || pdu == wanted)) return pdu;
            if (first == 0) first = pdu;
        }
        if (first != 0) return first;
    }
    return 0;
}

namespace {

// Extension additions and types identify no object.
bool mayBeKey(const VyrControlTable& table, const VyrFieldEntry& field)
{
    return !(field.flags & VYR_FIELD_ADDITION) && table.types[field.type].kind != VYR_KIND_OPEN_TYPE;
}

struct Selected
{
    bool found;
    int pdu;
};

Selected selectObject(VyrGlobal& world, const VyrConstraintNode& relation, const void* value)
{
    const VyrControlTable& table = *world.walkTable;
    const VyrConstraintNode& selected = table.constraints[secondIndexIn(relation)];
    const std::size_t setIndex = secondIndexIn(selected);
    const VyrInfoObjectSet* const set = objectSet(world, setIndex);
    if (!set) return {false, 0};

    const SelectingComponent component = selectingComponent(table, relation);
    const VyrFieldEntry& key = table.fields[component.key];
    if (value && mayBeKey(table, key)) {
        const VyrTypeEntry& type = table.types[table.fields[component.field].type];
        const VyrInfoObject* const found = findObject(world, *set, key, valueAt(world, type, value));
        if (found) {
            const Value object = valueAt(world, table.types[set->type], found->object);
            return {true, pduInObject(object, table.fields[indexIn(selected)])};
        }
    }
    return {isClosedSet(world, setIndex), 0};
}

} // namespace

const VyrConstraintNode* selectingConstraint(const VyrControlTable& table, const VyrTypeEntry& type)
{
    if (!table.constraints || !(type.flags & VYR_TYPE_CONSTRAINED)) return nullptr;
    for (const VyrConstraintNode& node : ConstraintNodes{table, skipMarkers(table, type.constraint)}) {
        if (kindOf(node) == ConstraintKind::openTypePdu) return &node;
        const bool isRelation = kindOf(node) == ConstraintKind::relation;
        if (isRelation && operatorOf(table.constraints[indexIn(node)]) == ConstraintOperator::last) return &node;
        if (operatorOf(node) != ConstraintOperator::intersection) break;
    }
    return nullptr;
}

SelectingComponent selectingComponent(const VyrControlTable& table, const VyrConstraintNode& relation)
{
    const VyrConstraintNode& reference = table.constraints[indexIn(relation)];
    const ConstraintKind kind = kindOf(reference);
    if (kind != ConstraintKind::outerReference) return {indexIn(reference), secondIndexIn(reference), 0, kind};
    const auto outer = load<VyrOuterReference>(addressIn(reference));
    return {outer.component, outer.key, outer.levels, kind};
}

int selectPdu(VyrGlobal& world, const VyrConstraintNode& constraint, const void* value)
{
    const VyrControlTable& table = *world.walkTable;
    int pdu = 0;
    if (kindOf(constraint) == ConstraintKind::openTypePdu) {
        pdu = indexIn(constraint);
        if (world.presetDecFlags & VYR_PRESET_TYPE_INDEXES && pdu >= 1 && pdu <= table.pduCount) pdu = table.pduMap[pdu - 1];
    } else {
        const Selected selected = selectObject(world, constraint, value);
        if (!selected.found) return 0;
        pdu = selected.pdu;
    }
    const VyrTypeEntry* const type = findContentsPdu(world, table, pdu);
    if (!type) raise(world, Row::badOpenTypePdu, pdu);
    return type->kind == VYR_KIND_OPEN_TYPE ? 0 : pdu;
}

} // namespace vyr

/*
 * Turns the described components of a structured type into consecutive field entries.
 * placeComponents flattens the fields, checks the order of tags, reserves the entries, lists the
 * tags and stores the Place in the type's parts. Only then does it build the entries, because that
 * step can come back to the same type. The fieldIndex overloads turn a component name into an
 * index, one from the description and one from filled entries.
 */
#include "tests/support/table_fields.hpp"

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "tests/support/table_builder.hpp"
#include "tests/support/table_tags.hpp"

namespace vyr::test {

namespace {

// In VyrTypeEntry.dataOffset: the component tags stand in VyrExtParms.
constexpr std::uint16_t tagsInExtParms = 0x8000;

// ---- Which components there are ----

struct Layout
{
    std::vector<Component> components;
    int additions = 0;
    int insertionPoint = 0; // 0: not extensible
};

// Flattens the fields in textual order, with the members of a group as components of their own.
// The first extension mark starts the additions and the second ends them. The insertion point
// counts from 1, which leaves 0 free: a, mark, b, mark, c gives three components, one addition and
// insertion point 3, just behind b.
Layout layOut(const Type& type)
{
    // Marks tell neighbouring groups apart.
    constexpr std::uint8_t groupMarks[] = {VYR_FIELD_GROUP | VYR_FIELD_ADDITION, VYR_FIELD_GROUP};
    std::size_t groups = 0;
    int marks = 0;
    Layout layout;
    const auto add = [&](const Field& field, unsigned mark) {
        layout.components.push_back({*field.type, &field, static_cast<std::uint8_t>(field.flags | mark)});
        // Every second group carries VYR_FIELD_GROUP without VYR_FIELD_ADDITION, so any nonzero
        // mark counts as an addition.
        layout.additions += mark != 0;
    };
    for (const Field& field : type.parts->fields) {
        if (field.role == Field::Role::more) {
            if (++marks == 2) layout.insertionPoint = static_cast<int>(layout.components.size()) + 1;
        } else if (field.role == Field::Role::group) {
            if (marks != 1) cannot("a group of " + type.name + " stands outside the additions");
            for (const Field& member : field.members) add(member, groupMarks[groups % std::size(groupMarks)]);
            ++groups;
        } else {
            add(field, marks == 1 ? VYR_FIELD_ADDITION : 0);
        }
    }
    // Without a second mark the additions run to the end: a, mark, b also gives 3.
    if (marks == 1) layout.insertionPoint = static_cast<int>(layout.components.size()) + 1;
    return layout;
}

// PER and OER take the order of SET components and CHOICE alternatives from the table (X.680 8.6).
void checkOrder(const Type& type, const std::vector<Component>& components)
{
    if ((type.asn1 != Asn1::set && type.asn1 != Asn1::choice) || type.parts->anyOrder) return;
    std::uint16_t last = 0;
    for (const Component& component : components) {
        if (component.isAddition()) continue;
        const std::vector<std::uint16_t> tags = firstTags(component.type);
        // A type can begin with several tags, as an untagged CHOICE does, and the smallest
        // decides. Equal tags pass, since only a smaller one is refused.
        const std::uint16_t least = *std::min_element(tags.begin(), tags.end());
        if (least < last) cannot(component.field->name + " of " + type.name + " does not stand in the order of tags");
        last = least;
    }
}

// ---- One entry ----

std::int16_t presenceBit(const Field& field, const Type& parent)
{
    if (!field.presence) return -1;
    if (field.presence->number >= 0) return static_cast<std::int16_t>(field.presence->number);
    const int width = parent.shape->lengthWidth;
    if (!std::has_single_bit(field.presence->mask) || (width != 1 && width != 2 && width != 4))
        cannot("the presence bit of " + field.name + " is no mask for its map");
    // Bits count from the most significant one of the map: with a width of 1, mask 0x80 gives 8 -
    // 8 = 0 and mask 0x01 gives 8 - 1 = 7.
    return static_cast<std::int16_t>(8 * width - std::bit_width(field.presence->mask));
}

bool isPointer(const Type& type)
{
    return type.isPointer || type.shape->form == Form::list || type.shape->form == Form::doubleList;
}

// The DEFAULT value itself for what is held through a pointer and for lists of elements or arcs, else its address.
std::uintptr_t defaultSlot(TableRecords& records, const Component& component)
{
    const std::vector<std::uint8_t>& value = component.field->defaultValue;
    if (value.empty()) return 0;
    const Asn1 asn1 = component.type.asn1;
    const bool isList = asn1 == Asn1::sequenceOf || asn1 == Asn1::setOf || asn1 == Asn1::objectIdentifier;
    if (component.type.isPointer || (isList && isPointer(component.type))) {
        std::uintptr_t pointer;
        // The value is a run of octets, so the pointer is copied out of it; it must be at least as
        // long as a pointer.
        std::memcpy(&pointer, value.data(), sizeof pointer);
        return pointer;
    }
    return records.address(value.data(), value.size());
}

VyrFieldEntry fieldEntry(TableBuilder& t, const Component& component, const Type& parent)
{
    const Field& field = *component.field;
    VyrFieldEntry entry{};
    entry.offset = field.offset;
    try {
        entry.type = t.index(component.type);
    } catch (const std::logic_error& reason) {
        throw std::logic_error(parent.name + "." + field.name + ": " + reason.what());
    }
    entry.presenceBit = presenceBit(field, parent);
    entry.flags = component.flags;
    const bool needsBit = (entry.flags & VYR_FIELD_MAY_BE_ABSENT) != 0 && parent.asn1 != Asn1::choice;
    if (needsBit && !field.presence && !isPointer(component.type))
        cannot(parent.name + "." + field.name + " may be absent and needs a presence bit");

    const bool isNamed = (entry.flags & VYR_FIELD_NAMED) != 0;
    const bool hasDefault = (entry.flags & VYR_FIELD_OPTIONAL) != 0 && (entry.flags & VYR_FIELD_DEFAULT) != 0;
    // Takes up to two consecutive slots. The name comes first, so the default is at valueSlot + 1
    // in a named entry and at valueSlot itself in an unnamed one.
    entry.valueSlot = t.records().values.grow(isNamed + hasDefault);
    if (isNamed) t.records().values[entry.valueSlot] = reinterpret_cast<std::uintptr_t>(t.records().text(field.name));
    if (hasDefault) t.records().values[entry.valueSlot + isNamed] = defaultSlot(t.records(), component);
    return entry;
}

} // namespace

const Parts::Place& placeComponents(TableBuilder& t, const Type& type)
{
    Parts& parts = *type.parts;
    // Also ends the recursion for a type that contains itself: the inner call finds the place
    // stored below, though the entries may not be filled yet.
    if (parts.place) return *parts.place;
    if (!parts.isComplete) cannot(type.name + " has no components yet: fields()");

    Layout layout = layOut(type);
    std::vector<Component>& components = layout.components;
    checkOrder(type, components);

    Parts::Place place;
    place.count = static_cast<std::uint16_t>(components.size());
    place.additions = static_cast<std::uint16_t>(layout.additions);
    place.isExtensible = layout.insertionPoint != 0;
    // The whole run is reserved at once, so that entries of types placed meanwhile cannot fall
    // inside it.
    place.firstField = t.records().fields.grow(components.size());
    const TagLists lists = parts.isObjectClass ? TagLists{} : listTags(t.records(), type, components, layout.insertionPoint);
    place.tagLists = lists.index;
    if (type.asn1 == Asn1::choice) {
        place.dataOffset = components.empty() ? 0 : static_cast<std::uint16_t>(components.front().field->offset);
    } else {
        // A CHOICE keeps the common offset of its alternatives here, other types the number of
        // root components that may be left out. Two of those with the tags in VyrExtParms give
        // 0x8002.
        place.dataOffset =
            static_cast<std::uint16_t>(std::count_if(components.begin(), components.end(), [](const Component& component) {
                return !component.isAddition() && component.mayBeLeftOut();
            }));
        if (lists.inExtParms) place.dataOffset |= tagsInExtParms;
    }
    parts.place = place; // before the components' types, which may contain this one

    for (std::size_t i = 0; i < components.size(); ++i) {
        if (type.asn1 == Asn1::choice && components[i].field->offset != place.dataOffset)
            cannot("the alternatives of " + type.name + " do not lie in one place");
        const VyrFieldEntry entry = fieldEntry(t, components[i], type);
        // Looked up only after fieldEntry, which can place other types and, through referenceData,
        // set VYR_FIELD_REFERENCED on this very entry.
        VyrFieldEntry& placed = t.records().fields[place.firstField + i];
        const std::uint8_t referenced = placed.flags; // by a component before this one
        placed = entry;
        placed.flags |= referenced;
    }
    return *parts.place;
}

std::uint16_t fieldIndex(TableBuilder& t, const Type& type, std::string_view name)
{
    // Places the type first if need be. layOut gives the order the entries have, so firstField
    // plus the position is right even while they are still empty.
    const std::uint16_t first = placeComponents(t, type).firstField;
    const std::vector<Component> components = layOut(type).components;
    const auto found = std::ranges::find(components, name, [](const Component& component) { return component.field->name; });
    if (found == components.end()) cannot(type.name + " has no component " + std::string{name});
    return static_cast<std::uint16_t>(first + (found - components.begin()));
}

// Finds only entries with VYR_FIELD_NAMED, and they must be filled already, as the name is read
// from their value slot.
std::uint16_t fieldIndex(const TableRecords& records, const VyrTypeEntry& type, std::string_view name)
{
    for (std::uint32_t index = type.index; index < type.index + type.count; ++index) {
        const VyrFieldEntry& field = records.fields[index];
        if (field.flags & VYR_FIELD_NAMED && reinterpret_cast<const char*>(records.values[field.valueSlot]) == name)
            return static_cast<std::uint16_t>(index);
    }
    cannot("a constraint names no component: " + std::string{name});
}

} // namespace vyr::test

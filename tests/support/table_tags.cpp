/*
 * Computes the tags that an encoding can begin with and writes them as lists for decoders. tagsOf
 * resolves the taggings of a type, including those that tagAutomatically adds, and firstTags
 * builds on it. listTags then picks the layout: one sorted list for a SET or CHOICE, otherwise a
 * list for each position or a single tag for each component. TagPairs gathers the sorted lists and
 * ends the test when a tag occurs twice in one.
 */
#include "tests/support/table_tags.hpp"

#include <algorithm>
#include <string>
#include <utility>

namespace vyr::test {

// Taggings are applied from the innermost out: an explicit one goes in front, an implicit one
// replaces the front. Universal tag 2 with implicit [1] and then explicit [3] goes from {2} to
// {0x8001} and ends as {0x8003, 0x8001}.
std::vector<std::uint16_t> tagsOf(const Type& type)
{
    std::vector<std::uint16_t> tags;
    if (type.asn1 == Asn1::deferred || type.asn1 == Asn1::containing)
        tags = tagsOf(type.parts->types.front());
    else if (type.universalTag != 0)
        tags = {type.universalTag};

    for (const Type::Tagging& tagging : type.taggings) {
        if (tagging.isExplicit || tags.empty()) // X.680 31.2.7: what has no tag can only be tagged explicitly
            tags.insert(tags.begin(), tagging.tag);
        else
            tags.front() = tagging.tag;
    }
    return tags;
}

// An untagged CHOICE yields the first tags of its alternatives, recursively, with those inside
// addition groups; the groups and marks themselves add nothing.
std::vector<std::uint16_t> firstTags(const Type& type)
{
    const std::vector<std::uint16_t> tags = tagsOf(type);
    if (!tags.empty()) return {tags.front()};
    if (type.asn1 != Asn1::choice) return {0};

    std::vector<std::uint16_t> all;
    const auto add = [&all](const Field& alternative) {
        if (alternative.role != Field::Role::component) return;
        const std::vector<std::uint16_t> more = firstTags(*alternative.type);
        all.insert(all.end(), more.begin(), more.end());
    };
    for (const Field& alternative : type.parts->fields) {
        add(alternative);
        for (const Field& member : alternative.members) add(member);
    }
    return all;
}

void tagAutomatically(std::vector<Field>& fields)
{
    // The extension root first, then the additions.
    std::vector<Field*> root, additions;
    // Components between the first and the second mark are additions; those after the second
    // belong to the root again. For a, ..., b, ..., c the tags are a [0], c [1], b [2].
    int marks = 0;
    for (Field& field : fields) {
        if (field.role == Field::Role::more) ++marks;
        if (field.role == Field::Role::component) (marks == 1 ? additions : root).push_back(&field);
        for (Field& member : field.members) additions.push_back(&member);
    }
    root.insert(root.end(), additions.begin(), additions.end());
    // A single component with a tagging of its own turns automatic tagging off for the whole list.
    if (std::any_of(root.begin(), root.end(), [](const Field* field) { return !field->type->taggings.empty(); })) return;
    for (std::size_t i = 0; i < root.size(); ++i) root[i]->type = root[i]->type->implicitTag(static_cast<int>(i));
}

namespace {

class TagPairs
{
public:
    explicit TagPairs(const Type& type) : type_{type} {}

    // Numbers in the pairs start at 1. Tag 0 is compared like the others, so two components that
    // can begin with anything can't share a list.
    void add(const Component& component, std::size_t index)
    {
        if (component.holdsUnknown()) return;
        const bool removed = (component.flags & (VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT)) == VYR_FIELD_DEFAULT;
        for (const std::uint16_t tag : firstTags(component.type)) {
            if (removed && tag == 0) continue; // it would stand for whatever follows
            for (const auto& [known, number] : pairs)
                if (known == tag)
                    cannot("components " + std::to_string(number) + " and " + std::to_string(index + 1) + " of " + type_.name +
                           " begin with the same tag; automaticTags() gives them tags of their own");
            pairs.emplace_back(tag, static_cast<std::uint16_t>(index + 1));
        }
    }

    std::vector<std::pair<std::uint16_t, std::uint16_t>> pairs;

private:
    const Type& type_;
};

std::uint32_t listOfAll(TableRecords& records, const Type& type, const std::vector<Component>& components)
{
    TagPairs all{type};
    for (std::size_t i = 0; i < components.size(); ++i) all.add(components[i], i);
    return records.lookupList(std::move(all.pairs));
}

// What may come when component first is the next one.
std::uint16_t listFrom(TableRecords& records, const Type& type, const std::vector<Component>& components, std::size_t first)
{
    TagPairs next{type};
    bool additionsEnd = false; // an older version ends its additions before the first one that a newer must send
    for (std::size_t i = first; i < components.size(); ++i) {
        const Component& component = components[i];
        if (additionsEnd && component.isAddition()) continue;
        next.add(component, i);
        if (component.mayBeLeftOut()) continue;
        if (!component.isAddition()) break;
        // Later additions are skipped from here on, but root components behind them still count.
        // With mandatory root a, mandatory additions x and y and mandatory root b, the list from x
        // holds x and b, and that from a holds only a.
        additionsEnd = true;
    }
    return records.lookupList(std::move(next.pairs));
}

// One list for each position, then, for an extensible type, the insertion point. The lists lie behind.
std::uint32_t listOfPositions(TableRecords& records, const Type& type, const std::vector<Component>& components,
                              int insertionPoint)
{
    const std::size_t count = components.size();
    // Reserved in one step, since listFrom appends its lists to the same array. Three components
    // and an insertion point at index 50 take 50 to 53, and the first list begins at 54.
    const std::uint16_t index = records.tags.grow(count + (insertionPoint != 0));
    for (std::size_t i = 0; i < count; ++i) records.tags[index + i] = listFrom(records, type, components, i);
    if (insertionPoint != 0) records.tags[index + count] = static_cast<std::uint16_t>(insertionPoint);
    return index;
}

// Keeps only the first tag, so haveOneTagEach must hold. Unknown components keep the 0 from grow,
// and the last slot is the insertion point.
std::uint32_t oneTagOfEach(TableRecords& records, const std::vector<Component>& components, int insertionPoint)
{
    const std::uint16_t index = records.componentTags.grow(components.size() + 1);
    for (std::size_t i = 0; i < components.size(); ++i)
        if (!components[i].holdsUnknown()) records.componentTags[index + i] = firstTags(components[i].type).front();
    records.componentTags[index + components.size()] = static_cast<std::uint16_t>(insertionPoint);
    records.usesExtParms = true;
    return index;
}

// An untagged CHOICE with several first tags fails this, which sends even a long type to lists by
// position.
bool haveOneTagEach(const std::vector<Component>& components)
{
    return std::all_of(components.begin(), components.end(), [](const Component& component) {
        return component.holdsUnknown() || firstTags(component.type).size() == 1;
    });
}

} // namespace

TagLists listTags(TableRecords& records, const Type& type, const std::vector<Component>& components, int insertionPoint)
{
    if (type.asn1 == Asn1::set || type.asn1 == Asn1::choice) return {listOfAll(records, type, components), false};

    // Long types would fill the table with lists.
    const bool inExtParms = (type.parts->tagsInExtParms || components.size() > 200) && haveOneTagEach(components);
    return {inExtParms ? oneTagOfEach(records, components, insertionPoint)
                       : listOfPositions(records, type, components, insertionPoint),
            inExtParms};
}

} // namespace vyr::test

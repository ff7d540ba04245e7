// What follows from the instructions of a type and of its parts: names, roles, the elements with which it may begin.
#include <algorithm>

#include "core/table/fields.hpp"
#include "core/table/kind.hpp"
#include "tests/support/table_exer.hpp"

namespace vyr::test {

constexpr std::uint16_t none = VYR_EXER_NONE;

// ---- Names ----

std::vector<ExerTableWriter::Member> ExerTableWriter::members(Index type) const
{
    // Reads index and count as a range of fields_, so it suits only types with components or
    // alternatives. The members point into fields_, which keeps its size once the writer is
    // constructed. A field without a name gets an empty identifier.
    const VyrTypeEntry& entry = entries_[type].type;
    std::vector<Member> all;
    for (const VyrFieldEntry& field : std::span{fields_}.subspan(entry.index, entry.count)) {
        const bool isNamed = field.flags & VYR_FIELD_NAMED;
        all.push_back(
            {&field, field.type, isNamed ? name_of(reinterpret_cast<const char*>(records_.values[field.valueSlot])) : ""});
    }
    return all;
}

// With the numbers that values hold and the texts that TEXT gives.
std::vector<NamedNumber> ExerTableWriter::identifiers(Index type) const
{
    const Type& described = *entries_[type].described;
    std::vector<NamedNumber> named = described.namedNumbers;
    if (described.asn1 == Asn1::boolean) named = {{"false", 0}, {"true", 1}};
    if (described.asn1 == Asn1::enumerated) {
        named = described.parts->root;
        // Root items go by number, while additions follow in their given order. Root b(5), a(2)
        // and addition c(3) give a, b, c.
        std::ranges::sort(named, {}, &NamedNumber::number);
        named.insert(named.end(), described.parts->additions.begin(), described.parts->additions.end());
        // Where values hold indexes instead of numbers, the position after sorting replaces the
        // number: a, b, c above become 0, 1, 2. This must therefore follow the sort.
        for (std::size_t i = 0; records_.flags & VYR_TABLE_ENUM_INDEXES && i < named.size(); ++i)
            named[i].number = static_cast<std::int32_t>(i);
    }
    // Replacing names comes last; from here on a name is the text that appears in the encoding,
    // not necessarily the identifier.
    for (NamedNumber& one : named)
        if (described.instructions.texts.contains(one.name)) one.name = described.instructions.texts.at(one.name);
    return named;
}

// The type reference, or else the name of X.680 12.36.
std::string ExerTableWriter::typeName(Index type) const
{
    const VyrTypeEntry& entry = entries_[type].type;
    if (entry.name && !(entry.flags & VYR_TYPE_NO_NAME)) return name_of(entry.name);
    switch (entries_[type].described->asn1) {
        // The index of a deferred type is a PDU number counted from 1, and the map leads to the
        // type that it stands for.
        case Asn1::deferred: return typeName(pdus_[entry.index - 1]);
        case Asn1::containing: return typeName(fields_[entry.index].type);
        case Asn1::openType: return "OPEN_TYPE";
        case Asn1::embeddedPdv:
        case Asn1::characterString: return "SEQUENCE";
        default: break;
    }
    std::string name = vyr_typename(&entry);
    // Makes a built-in type name usable as an element name: OCTET STRING becomes OCTET_STRING.
    std::ranges::replace_if(
        name, [](char octet) { return octet == ' ' || octet == '-'; }, '_');
    return name;
}

// A name from the instructions wins over the identifier, and the type name is the last resort.
// Callers pass an empty identifier for a PDU, which has none.
QualifiedName ExerTableWriter::elementName(Index type, const std::string& identifier) const
{
    const Instructions& given = instructions(type);
    return {namespaceText(given.namespaceName), !given.name.empty()   ? given.name
                                                : !identifier.empty() ? identifier
                                                                      : typeName(type)};
}

// ---- Roles ----

// Character-encodable (X.693 3.2.2 ter).
bool ExerTableWriter::isCharacterData(Index type) const
{
    // Without modified encodings or TEXT, the values of BOOLEAN and ENUMERATED are written as
    // empty elements, such as true in tags, and so are not character data.
    const bool namesAreText = isModified(type) || instructions(type).flags1 & VYR_EXER_TEXT;
    switch (kindInfo(entries_[type].type).family) {
        case Family::structure: return is(type, VYR_EXER_USE_QNAME);
        case Family::choice: return is(type, VYR_EXER_USE_UNION);
        case Family::setOf:
        case Family::sequenceOf: return is(type, VYR_EXER_LIST);
        case Family::boolean: return namesAreText;
        case Family::enumerated: return namesAreText || is(type, VYR_EXER_USE_NUMBER);
        case Family::openType: return is(type, VYR_EXER_BASE64);
        case Family::containing: return entries_[type].type.bound >= 0;
        case Family::any:
        case Family::null: return false;
        default: return !is(type, VYR_EXER_ANY_ELEMENT);
    }
}

// An item of an XMLValueList (X.680 26.5).
bool ExerTableWriter::isBareItem(Index type) const
{
    const Entry& entry = entries_[type];
    // Only the element copies made by renumber() have a list, so a type used elsewhere never
    // passes. A list that names its elements always puts them in tags.
    if (!entry.list || !entry.list->parts->elementName.empty() || isModified(type) || isCharacterData(type)) return false;
    if (is(type, VYR_EXER_UNTAGGED | VYR_EXER_USE_TYPE)) return false;
    const Family family = kindInfo(entry.type).family;
    // NULL is decided before the check for a given name, so a name does not stop it from being a
    // bare item.
    if (family == Family::null) return true;
    return instructions(type).name.empty() &&
           (family == Family::boolean || family == Family::enumerated || family == Family::choice);
}

// Whether a decoder looks for the component among the child elements.
bool ExerTableWriter::isElementContent(Index parent, std::size_t index) const
{
    // The index counts within the parent, not within fields_.
    const VyrTypeEntry& entry = entries_[parent].type;
    const VyrFieldEntry& field = fields_[entry.index + index];
    // Adds up two bools: a SEQUENCE with both embedded values and an order skips its components 0
    // and 1, one with either skips only component 0.
    const std::size_t leading = is(parent, VYR_EXER_EMBED_VALUES) + is(parent, VYR_EXER_USE_ORDER);
    const bool keepsUnknown = entry.flags & VYR_TYPE_EXTENSIBLE && records_.flags & VYR_TABLE_KEEP_UNKNOWN;
    // An unnamed addition in an extensible type is a place for unknown parts when the table keeps
    // them, so no element name can lead to it.
    const bool isHolder = keepsUnknown && isAddition(field) && !(field.flags & VYR_FIELD_NAMED);
    return index >= leading && !isAttribute(field.type) && !isHolder;
}

// Searches from the end. USE-NIL accepts the last component that is element content, whatever its
// type; otherwise it must be untagged character data. Returns none if nothing fits, also for a
// type without components.
ExerTableWriter::Index ExerTableWriter::contentIndex(Index type) const
{
    const std::vector<Member> all = members(type);
    // Testing before decrementing lets the unsigned index reach 0 and stop there.
    for (Index i = static_cast<Index>(all.size()); i-- > 0;) {
        if (!isElementContent(type, i)) continue;
        if (is(type, VYR_EXER_USE_NIL) || (is(all[i].type, VYR_EXER_UNTAGGED) && isCharacterData(all[i].type))) return i;
    }
    return none;
}

// A missing constraint, a missing lower bound or one without a usable value counts as 0, so the
// list is then taken as possibly empty.
std::uint32_t ExerTableWriter::leastCount(Index type) const
{
    const auto& constraint = entries_[type].described->constraint;
    return constraint && constraint->lower ? static_cast<std::uint32_t>(constraint->lower->in(4, false).value_or(0)) : 0;
}

// Tells whether a value can leave nothing between its tags. The path holds the types being
// examined and is passed by value, so two sibling components of the same type do not disturb each
// other.
bool ExerTableWriter::contentMayBeEmpty(Index type, std::set<Index> path) const
{
    // A type met again inside itself adds no new way to be empty, so false ends the recursion
    // without hiding other ways.
    if (!path.insert(type).second) return false;
    const VyrTypeEntry& entry = entries_[type].type;
    const KindInfo& kind = kindInfo(entry);
    // With DEFAULT-FOR-EMPTY, empty content stands for a value, whatever the kind of the type.
    if (!instructions(type).defaultForEmpty.empty()) return true;
    // A minimum of two items does not rule out empty content if each item can vanish, as untagged
    // strings can.
    if (kind.isList()) return leastCount(type) == 0 || mayBeNothing(entry.index, path);
    if (kind.family == Family::choice)
        return std::ranges::any_of(members(type), [&](const Member& member) { return mayBeNothing(member.type, path); });
    // Every component has to be able to vanish, while for a choice one alternative is enough. A
    // structure without components passes.
    if (kind.family == Family::structure)
        return std::ranges::all_of(members(type), [&](const Member& member) {
            return member.field->flags & (VYR_FIELD_MAY_BE_ABSENT | VYR_FIELD_DEFAULT) || mayBeNothing(member.type, path);
        });
    return kind.family == Family::null || kind.family == Family::characterString || kind.family == Family::octetString ||
           kind.family == Family::bitString;
}

// A type that keeps its tags always leaves an element behind, even when its content is empty.
bool ExerTableWriter::mayBeNothing(Index type, std::set<Index> path) const
{
    return is(type, VYR_EXER_UNTAGGED) && contentMayBeEmpty(type, std::move(path));
}

// In its own character content, not in child elements or attributes.
bool ExerTableWriter::holdsQNames(Index type, std::set<Index> path) const
{
    if (is(type, VYR_EXER_USE_QNAME)) return true;
    if (!path.insert(type).second) return false;
    const VyrTypeEntry& entry = entries_[type].type;
    // Without LIST the items are child elements, and their names do not belong to the list's own
    // text.
    if (kindInfo(entry).isList()) return is(type, VYR_EXER_LIST) && holdsQNames(entry.index, path);
    if (is(type, VYR_EXER_USE_TYPE | VYR_EXER_USE_UNION))
        return std::ranges::any_of(members(type), [&](const Member& member) { return holdsQNames(member.type, path); });
    // Of a structure, only the content component contributes to its own text; without one there is
    // nothing to examine.
    if (kindInfo(entry).family != Family::structure || contentIndex(type) == none) return false;
    return holdsQNames(members(type)[contentIndex(type)].type, path);
}

// A type contains itself only through a pointer, where this ends.
bool ExerTableWriter::ownsBlocks(Index type) const
{
    const VyrTypeEntry& entry = entries_[type].type;
    const KindInfo& kind = kindInfo(entry);
    // This test must stay ahead of the recursion below. It stops at pointers, and so a recursive
    // type needs no path here.
    if (entry.flags & VYR_TYPE_POINTER || formOf(entry) == vyr::Form::pointer || kind.links != Links::none) return true;
    if (kind.isList()) return ownsBlocks(entry.index);
    if (kind.family == Family::structure || kind.family == Family::choice)
        return std::ranges::any_of(members(type), [this](const Member& member) { return ownsBlocks(member.type); });
    return kind.family == Family::openType || kind.family == Family::containing || entry.kind == VYR_KIND_REAL_MIXED;
}

// By its own USE-ORDER, or as the nil component of a SEQUENCE with it.
bool ExerTableWriter::isOrdered(Index type) const
{
    // Compares described types instead of indexes, because renumber() may have given one type
    // several entries, and each of them has to count as ordered.
    for (Index outer = 0; outer < entries_.size(); ++outer)
        if (is(outer, VYR_EXER_USE_ORDER) && is(outer, VYR_EXER_USE_NIL) &&
            entries_[members(outer)[contentIndex(outer)].type].described == entries_[type].described)
            return true;
    return is(type, VYR_EXER_USE_ORDER);
}

// ---- First elements ----

void ExerTableWriter::Start::add(const Start& other)
{
    names.insert(other.names.begin(), other.names.end());
    isAny = isAny || other.isAny;
}

bool ExerTableWriter::Start::overlaps(const Start& other) const
{
    // A wildcard clashes with anything that can begin with an element, another wildcard included,
    // but not with an empty start. Any element against {a} overlaps; any element against {} does
    // not.
    if (isAny || other.isAny) return (isAny || !names.empty()) && (other.isAny || !other.names.empty());
    return std::ranges::any_of(names, [&other](const QualifiedName& name) { return other.names.contains(name); });
}

// Yields the elements that can open a value in its place in the parent: any element, the value's
// own tag, or, if it has no tag, whatever its content begins with.
ExerTableWriter::Start ExerTableWriter::startOf(Index type, const std::string& identifier, std::set<Index> path) const
{
    if (is(type, VYR_EXER_ANY_ELEMENT)) return {.isAny = true};
    // A bare NULL has no inner elements to look at, so it is found by its element name like a
    // tagged type.
    const bool isBare = isBareItem(type) && entries_[type].type.kind != VYR_KIND_NULL;
    if (is(type, VYR_EXER_UNTAGGED) || isBare) return startOfContent(type, std::move(path));
    return {{elementName(type, identifier)}};
}

ExerTableWriter::Start ExerTableWriter::startOfContent(Index type, std::set<Index> path) const
{
    // Character data begins with no element, and a type that is already on the path adds nothing
    // new. Both give an empty start.
    if (!path.insert(type).second || isCharacterData(type)) return {};
    const VyrTypeEntry& entry = entries_[type].type;
    const KindInfo& kind = kindInfo(entry);
    if (kind.isList()) return startOf(entry.index, entries_[type].described->parts->elementName, path);

    Start start{.isAny = kind.family == Family::openType || kind.family == Family::any};
    if (kind.family == Family::containing) start.names.insert(elementName(pdus_[entry.lenWidth - 1], {}));
    // Named values reach this point only when written as empty elements, which have no namespace.
    // An unmodified BOOLEAN therefore begins with true or false.
    for (const NamedNumber& named : identifiers(type)) start.names.emplace(nullptr, named.name);
    if (kind.family == Family::structure || kind.family == Family::choice) {
        const std::vector<Member> all = members(type);
        const bool inAnyOrder = kind.family == Family::choice || entry.kind == VYR_KIND_SET || isOrdered(type);
        // Only components that can come first count, so in a SEQUENCE those after the first
        // mandatory one are left out.
        for (const std::size_t i : candidates(type, 0, inAnyOrder, path)) start.add(startOf(all[i].type, all[i].name, path));
    }
    return start;
}

// The components that the next element may belong to.
std::vector<std::size_t> ExerTableWriter::candidates(Index type, std::size_t first, bool inAnyOrder,
                                                     const std::set<Index>& path) const
{
    const std::vector<Member> all = members(type);
    std::vector<std::size_t> found;
    for (std::size_t i = first; i < all.size(); ++i) {
        if (!isElementContent(type, i)) continue;
        found.push_back(i);
        const bool mayBeMissing = all[i].field->flags & (VYR_FIELD_MAY_BE_ABSENT | VYR_FIELD_DEFAULT);
        // A component that must appear ends the search, but is itself included. For a OPTIONAL, b,
        // c the candidates from 0 are a and b, and from 2 only c. In any order all remain
        // possible.
        if (!inAnyOrder && !mayBeMissing && !mayBeNothing(all[i].type, path)) break;
    }
    return found;
}

// VyrExerMatchFlags, and the name table where one decides.
std::pair<std::uint32_t, const VyrExerQualifiedNames*> ExerTableWriter::matching(
    Index type, const std::vector<std::size_t>& candidates) const
{
    const std::vector<Member> all = members(type);
    Start seen;
    std::map<QualifiedName, std::uint16_t> names;
    for (const std::size_t i : candidates) {
        Start start = startOf(all[i].type, all[i].name);
        // A union nested in such a choice can also be identified by one of its own alternatives,
        // so their names lead to the outer alternative as well.
        if (is(type, VYR_EXER_USE_TYPE | VYR_EXER_USE_UNION) && is(all[i].type, VYR_EXER_USE_UNION))
            for (const Member& inner : members(all[i].type)) start.names.insert(elementName(inner.type, inner.name));
        // The test comes before start is merged, or every candidate would clash with itself. One
        // shared name is enough to give up the table for the whole set.
        if (seen.overlaps(start)) return {VYR_EXER_AMBIGUOUS, nullptr};
        seen.add(start);
        for (const QualifiedName& name : start.names) names[name] = static_cast<std::uint16_t>(i);
    }
    // A table of names cannot express a wildcard, so a set with one goes without, as does a writer
    // whose options ask for comparison.
    const bool hasTable = options_.lookups != ExerOptions::Lookups::compared && !seen.isAny;
    return {0, hasTable ? qualifiedNames(records_, names, isHashed()) : nullptr};
}

// The record behind the untyped pointer depends on the kind: list, choice, set or sequence. An
// ordered SEQUENCE gets a set record, since its components may come in any order.
const void* ExerTableWriter::matchingRecord(Index type) const
{
    const VyrTypeEntry& entry = entries_[type].type;
    const bool hasTables = options_.lookups != ExerOptions::Lookups::compared;
    if (kindInfo(entry).isList()) {
        const Start start = startOfContent(type, {});
        std::map<QualifiedName, std::uint16_t> names;
        // A list has a single element type, so all names lead to 0.
        for (const QualifiedName& name : start.names) names[name] = 0;
        // Items with tags of their own have one known name; only untagged items can begin in
        // several ways that are worth a table.
        const bool hasTable = hasTables && !start.isAny && is(entry.index, VYR_EXER_UNTAGGED);
        return kept(records_,
                    VyrExerListInfo{0, hasTable ? qualifiedNames(records_, names, isHashed()) : nullptr, leastCount(type)});
    }

    const std::vector<Member> all = members(type);
    if (entry.kind == VYR_KIND_CHOICE) {
        const auto [flags, names] = matching(type, candidates(type, 0, true));
        // The first alternative that can be written as nothing is the one to take when no element
        // is there.
        const auto empty = std::ranges::find_if(all, [this](const Member& member) { return mayBeNothing(member.type); });
        return kept(records_,
                    VyrExerChoiceInfo{flags, names, empty == all.end() ? none : static_cast<Index>(empty - all.begin())});
    }

    std::map<QualifiedName, std::uint16_t> attributeNames;
    // In compared mode the loop does not start, so the attribute table stays null. ANY-ATTRIBUTES
    // has no name of its own and is not entered.
    for (Index i = 0; hasTables && i < all.size(); ++i)
        if (is(all[i].type, VYR_EXER_ATTRIBUTE)) attributeNames[elementName(all[i].type, all[i].name)] = i;
    const auto* const attributes = attributeNames.empty() ? nullptr : qualifiedNames(records_, attributeNames, isHashed());
    if (entry.kind == VYR_KIND_SET || isOrdered(type)) {
        const auto [flags, names] = matching(type, candidates(type, 0, true));
        return kept(records_, VyrExerSetInfo{attributes, flags, names});
    }

    std::vector<VyrExerPosition> positions;
    // Each position describes what may come next once the components before it are done. For a
    // OPTIONAL, b, c OPTIONAL, position 0 accepts a or b, position 1 only b, and position 2 only
    // c.
    for (std::size_t i = 0; i < all.size(); ++i) {
        const auto [flags, names] = matching(type, candidates(type, i, false));
        positions.push_back({flags, names, none});
    }
    // A second "..." stands before the root components that follow the additions.
    std::size_t components = 0;
    // For a, ..., b, [[c, d]], ..., e the count at the second mark is 4, as a group counts by its
    // members. Since 4 is less than the 5 components, the insertion point is 4. If nothing
    // followed the mark, it would stay none.
    int marks = 0;
    for (const Field& field : entries_[type].described->parts->fields) {
        if (field.role != Field::Role::more)
            components += field.role == Field::Role::group ? field.members.size() : 1;
        else if (++marks == 2 && components < all.size())
            positions.front().insertionPoint = static_cast<Index>(components);
    }
    return kept(records_, VyrExerSequenceInfo{attributes, positions.empty() ? nullptr : kept(records_, positions)});
}

} // namespace vyr::test

/*
 * Builds the table that drives E-XER coding for the types of a test and puts it beside an existing
 * control table. The writer works on its own copies of the type and field entries: it first moves
 * types away from the low indexes, then collects the namespaces, and then makes one record for
 * each index. Every later step relies on the two before it, because records refer to types by
 * their new index and to namespaces by their place in the list. Finished arrays go into the shared
 * TableRecords, and the control table is pointed at the new types and fields. What can be deduced
 * from the instructions, such as roles and first elements, comes from the const query methods of
 * the same class.
 */
#include "tests/support/table_exer.hpp"

#include <algorithm>
#include <cstring>

#include "core/table/kind.hpp"
#include "tests/support/table_builder.hpp"

namespace vyr::test {

constexpr std::uint16_t none = VYR_EXER_NONE;

// The control table is modified in place through const casts, so the world passed in has to refer
// to a table whose PDU map is writable. The writer itself is a temporary; what it returns lives in
// records_.
const VyrExerTable& TableBuilder::exerTable(VyrGlobal& startingWorld)
{
    // table() made it, or the test copied that one; its map may have been changed by an earlier start-up.
    auto& table = const_cast<VyrControlTable&>(*startingWorld.controlTable);
    // renumber() reads the map and write() stores moved indexes into it. Without this reset a
    // second call would take the moved indexes for builder indexes, which mean nothing for the
    // fresh copy of the types.
    std::copy_n(records_.pduMap.data(), table.pduCount, const_cast<std::uint16_t*>(table.pduMap));
    return ExerTableWriter{records_, known_, exerOptions_}.write(table);
}

// Types and fields are copied, so the builder's own entries keep their numbering and can serve
// another start-up. The described types are only pointed to and must outlive the writer; records
// must hold at least as many type entries as there are described types.
ExerTableWriter::ExerTableWriter(TableRecords& records, std::span<const Type> described, const ExerOptions& options)
    : records_{records}, options_{options}, fields_(records.fields.data(), records.fields.data() + records.fields.size())
{
    for (std::size_t i = 0; i < described.size(); ++i) entries_.push_back({records.types[i], &described[i]});
}

// The order matters: listNamespaces() asks for the instructions of the renumbered entries, and
// record() needs both the final type indexes and a complete namespace list.
const VyrExerTable& ExerTableWriter::write(VyrControlTable& table)
{
    renumber(table);
    listNamespaces();

    std::vector<VyrTypeEntry> types;
    std::vector<VyrExerTypeInfo> infos;
    for (Index type = 0; type < entries_.size(); ++type) {
        // Slots 1 to pduCount are addressed by PDU number, so they take the record of the type
        // that the map names. With pdus_ {5, 3}, slot 1 holds the record of type 5 and slot 2 that
        // of type 3. A number without a type falls back to the entry at that index.
        const bool isPdu = type >= 1 && type <= pdus_.size() && pdus_[type - 1] != VYR_NO_TYPE;
        types.push_back(entries_[type].type);
        infos.push_back(record(isPdu ? pdus_[type - 1] : type));
    }
    // The entry array may have grown through the copies, so pointer and count have to change
    // together.
    table.types = kept(records_, types);
    table.typeCount = static_cast<std::uint16_t>(types.size());
    table.fields = kept(records_, fields_);
    // renumber() took exactly pduCount elements from this map and changed only their values, so
    // the result fits in place.
    std::ranges::copy(pdus_, const_cast<std::uint16_t*>(table.pduMap));

    const bool compares = options_.lookups == ExerOptions::Lookups::compared;
    return *kept(records_, VyrExerTable{.flags = options_.flags | (compares ? VYR_EXER_SEARCH_ROOT_NAMES : 0),
                                        .records = kept(records_, infos),
                                        .nsCount = static_cast<std::int32_t>(namespaces_.size()),
                                        .namespaces = kept(records_, namespaces_),
                                        .rootNames = compares ? nullptr : rootNames(),
                                        .basePrefix = records_.text(options_.basePrefix),
                                        .controlNs = controlNs_,
                                        .rootNs = rootNs_});
}

// Example with five types, no lists and the map {1, 3}: types 1 and 2 are copied to indexes 5 and
// 6, fields that named them are redirected, and the map becomes {5, 3}.
void ExerTableWriter::renumber(const VyrControlTable& table)
{
    pdus_.assign(table.pduMap, table.pduMap + table.pduCount);
    // Padding below copies the first entry, which needs one to exist.
    if (entries_.empty()) return;
    const std::size_t described = entries_.size();
    // Padding makes every PDU number a valid index and keeps copies above them. With two types and
    // five PDUs the vector grows to six entries, so the first copy gets index 6. The old count is
    // remembered because only those entries are types of their own.
    entries_.resize(std::max(described, pdus_.size() + 1), entries_.front());
    const auto copy = [this](Index type) {
        entries_.push_back(entries_[type]);
        return static_cast<Index>(entries_.size() - 1);
    };

    // Keyed by the described type rather than by index, because copies and padding entries of one
    // list share that pointer and must all find the same element.
    std::map<const Type*, Index> elements;
    // The bound is the old count, since copy() lengthens the vector while the loop runs.
    for (Index type = 0; type < described; ++type) {
        if (!kindInfo(entries_[type].type).isList()) continue;
        const Index element = copy(entries_[type].type.index);
        entries_[element].list = entries_[type].described;
        elements[entries_[type].described] = element;
    }
    // This runs after all elements exist. In a list of lists the copied inner list still has its
    // old element index, and only this pass gives it the new one.
    for (Entry& entry : entries_)
        if (kindInfo(entry.type).isList()) entry.type.index = elements[entry.described];

    // List elements are redirected already, so these copies carry the right element index. Only
    // fields and the PDU map can still refer to a low index.
    std::map<Index, Index> moved;
    for (Index type = 1; type <= pdus_.size() && type < described; ++type) moved[type] = copy(type);
    const auto move = [&moved](Index& type) { type = moved.contains(type) ? moved[type] : type; };
    for (VyrFieldEntry& field : fields_) move(field.type);
    std::ranges::for_each(pdus_, move);
}

// ---- Namespaces ----

void ExerTableWriter::listNamespaces()
{
    // The options go first: they get the lowest indexes, and their flags and prefixes win over
    // what types say later.
    for (const ExerOptions::Namespace& entry : options_.namespaces) addNamespace(entry);
    bool needsControl = false;
    for (Index type = 0; type < entries_.size(); ++type) {
        addNamespace({instructions(type).namespaceName, instructions(type).prefix});
        needsControl |= is(type, VYR_EXER_USE_NIL | VYR_EXER_USE_TYPE | VYR_EXER_USE_UNION);
    }
    rootNs_ = addNamespace(options_.controlCharacters);
    // These come after the namespaces of the types, because flags are set only when a name is
    // first added. A namespace that a type uses as well therefore does not become rare.
    for (Index type = 0; type < entries_.size(); ++type)
        for (const std::string& name : instructions(type).allowed.names) addNamespace({name, {}, VYR_EXER_NS_RARE});
    // Without a type that uses nil, type or union, controlNs_ stays at none.
    if (needsControl) controlNs_ = addNamespace(options_.control);

    // Generated prefixes wait until every source had its chance to supply one. A namespace at
    // index 2 that still lacks a prefix gets p2.
    for (std::size_t i = 0; i < namespaces_.size(); ++i)
        if (!namespaces_[i].prefix) namespaces_[i].prefix = records_.text("p" + std::to_string(i));
}

// Adds a name once and returns its index, or none for an empty name. For a known name the flags
// are ignored, but a prefix is still taken if there was none.
ExerTableWriter::Index ExerTableWriter::addNamespace(const ExerOptions::Namespace& entry)
{
    if (entry.name.empty()) return none;
    if (namespaceIndex(entry.name) == none) {
        namespaces_.push_back({entry.flags, 0, records_.text(entry.name), nullptr});
        // The XML namespace has a fixed prefix, so the caller's flags and prefix are replaced.
        if (entry.name == xmlNamespace)
            namespaces_.back() = {VYR_EXER_NS_RESERVED | VYR_EXER_NS_UNDECLARED, 0, xmlNamespace, "xml"};
    }
    // Looked up anew after the insertion, since push_back may have moved the elements.
    VyrExerNamespace& known = namespaces_[namespaceIndex(entry.name)];
    if (!known.prefix && !entry.prefix.empty()) known.prefix = records_.text(entry.prefix);
    return namespaceIndex(entry.name);
}

ExerTableWriter::Index ExerTableWriter::namespaceIndex(const std::string& name) const
{
    const auto found = std::ranges::find_if(namespaces_, [&name](const VyrExerNamespace& entry) { return entry.name == name; });
    return found == namespaces_.end() ? none : static_cast<Index>(found - namespaces_.begin());
}

// The name must be empty or already listed, because the index is used unchecked. Equal names give
// the same pointer, as each namespace is stored once.
const char* ExerTableWriter::namespaceText(const std::string& name) const
{
    return name.empty() ? nullptr : namespaces_[namespaceIndex(name)].name;
}

// A name that two PDUs have finds neither.
const VyrExerQualifiedNames* ExerTableWriter::rootNames() const
{
    std::map<QualifiedName, std::uint16_t> names;
    for (std::size_t i = 0; i < pdus_.size(); ++i) {
        if (pdus_[i] == VYR_NO_TYPE) continue;
        // PDU numbers start at 1, so the type at position 0 of the map is entered as 1.
        const auto [entry, isNew] = names.emplace(elementName(pdus_[i], {}), static_cast<std::uint16_t>(i + 1));
        if (!isNew) entry->second = none;
    }
    return qualifiedNames(records_, names, isHashed());
}

// ---- One record ----

VyrExerTypeInfo ExerTableWriter::record(Index type) const
{
    const Instructions& given = instructions(type);
    const VyrTypeEntry& entry = entries_[type].type;
    const KindInfo& kind = kindInfo(entry);
    VyrExerTypeInfo record{.flags0 = given.flags0,
                           .flags1 = given.flags1,
                           .name = records_.text(elementName(type, {}).second),
                           .nsIndex = namespaceIndex(given.namespaceName)};
    // Only ever adds a flag; what the instructions set by hand survives a condition that does not
    // hold.
    const auto set = [&record](VyrExerTypeFlags flag, bool holds) { record.flags1 |= holds ? flag : 0; };

    // UNTAGGED is allowed only where the encodings are modified (X.693 32.2).
    if (isModified(type) || (kind.family == Family::choice && is(type, VYR_EXER_UNTAGGED)))
        record.flags0 |= VYR_EXER_MODIFIED_ENCODINGS;
    set(VYR_EXER_QUALIFIED_CONTROLS, rootNs_ != none && kind.family == Family::characterString);
    set(VYR_EXER_HOLDS_QNAMES, holdsQNames(type));
    set(VYR_EXER_MAY_BE_EMPTY, mayBeNothing(type));
    set(VYR_EXER_CHECKED, records_.flags & VYR_TABLE_CONSTRAINTS);
    set(VYR_EXER_OWNS_BLOCKS, ownsBlocks(type));
    set(VYR_EXER_BARE_ITEM, isBareItem(type));
    set(VYR_EXER_TAGGED_ITEMS, kind.isList() && !is(type, VYR_EXER_LIST | VYR_EXER_ANY_ATTRIBUTES));

    VyrExerTypeExtra extra{.nilIndex = none, .anyAttrIndex = none};
    // The order has to match that of piOrComment, whose elements are assigned by position.
    const char** const texts[] = {&extra.beforeTag, &extra.beforeValue, &extra.afterValue, &extra.afterTag};
    for (std::size_t i = 0; i < std::size(texts); ++i)
        if (!given.piOrComment[i].empty()) *texts[i] = records_.text(given.piOrComment[i]);
    if (given.defaultIsPointer) {
        // Here the bytes are themselves a pointer, which is taken over as it is. The vector must
        // hold at least the size of a pointer.
        std::memcpy(&extra.defaultForEmpty, given.defaultForEmpty.data(), sizeof(void*));
    } else if (!given.defaultForEmpty.empty()) {
        std::vector<std::uint8_t> value = given.defaultForEmpty;
        const bool isNumber =
            kind.family == Family::integer || kind.family == Family::enumerated || kind.family == Family::real;
        // A number of the wrong width would be read as a different value, so its size must match
        // exactly. Numbers held as text are exempt.
        if (isNumber && kind.form != vyr::Form::text && value.size() != entry.size)
            cannot("the DEFAULT-FOR-EMPTY value of " + typeName(type) + " is not of its C++ type");
        // Shorter values are filled with zero bytes up to the size of the C++ type: 5 bytes for a
        // 32-byte type gain 27. Longer values are not cut.
        value.resize(std::max<std::size_t>(value.size(), entry.size));
        extra.defaultForEmpty = kept(records_, value);
    }
    if (kind.family == Family::structure) describeSequence(type, record, extra);
    if (kind.family == Family::choice) describeChoice(type, record, extra);

    // Has to follow the two describe calls, which fill extra. A type with nothing to say here
    // keeps a null pointer.
    const bool hasExtra = extra.defaultForEmpty || extra.components || extra.defaultAlt || extra.nilIndex != none ||
                          extra.anyAttrIndex != none || std::ranges::any_of(texts, [](const char** text) { return *text; });
    if (hasExtra) record.extra = kept(records_, extra);

    // One pointer serves three kinds of record, and this order of tests decides which. A list with
    // ANY-ATTRIBUTES gets a restriction, not the list record it would otherwise have.
    if (is(type, VYR_EXER_ANY_ELEMENT | VYR_EXER_ANY_ATTRIBUTES))
        record.namedValues = restriction(given.allowed);
    else if (kind.family == Family::structure || kind.family == Family::choice || kind.isList())
        record.namedValues = matchingRecord(type);
    else
        record.namedValues = namedValues(type);
    // Comes last so that a test can take away derived flags too, including those set by the
    // describe calls.
    record.flags1 &= ~given.withoutFlags1;
    return record;
}

void ExerTableWriter::describeSequence(Index type, VyrExerTypeInfo& record, VyrExerTypeExtra& extra) const
{
    const std::vector<Member> all = members(type);
    for (Index i = 0; i < all.size(); ++i) {
        constexpr unsigned hasDefault = VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT;
        // Both bits must be set; a component that has only one of them does not ask for defaults
        // to be filled in.
        if ((all[i].field->flags & hasDefault) == hasDefault) record.flags1 |= VYR_EXER_FILL_DEFAULTS;
        if (isAttribute(all[i].type)) record.flags1 |= VYR_EXER_HAS_ATTRIBUTES;
        if (is(all[i].type, VYR_EXER_ANY_ATTRIBUTES)) {
            record.flags1 |= VYR_EXER_HAS_ANY_ATTRIBUTES;
            // Should several components qualify, the last one stays.
            extra.anyAttrIndex = i;
        }
    }
    extra.nilIndex = contentIndex(type);
    if (extra.nilIndex != none) {
        const Index content = all[extra.nilIndex].type;
        if (isCharacterData(content)) record.flags1 |= VYR_EXER_CONTENT_COMPONENT;
        if (is(content, VYR_EXER_USE_UNION)) record.flags1 |= VYR_EXER_HOLDS_UNION;
    }
    if (is(type, VYR_EXER_USE_ORDER)) describeOrder(type, record, extra);
}

// Works out whether the numbers of the order's enumerators can serve as component positions
// directly, and otherwise keeps a list that pairs each component with its number.
void ExerTableWriter::describeOrder(Index type, VyrExerTypeInfo& record, VyrExerTypeExtra& extra) const
{
    // The order stands at index 1 after embedded values and at index 0 without them, which is just
    // the value of this bool.
    const Index orderIndex = is(type, VYR_EXER_EMBED_VALUES);
    const std::vector<Member> own = members(type);
    const std::vector<NamedNumber> enumerators = identifiers(entries_[own.at(orderIndex).type].type.index);

    // With USE-NIL the components of the nil component are ordered (X.693 35.2).
    const bool isNillable = is(type, VYR_EXER_USE_NIL);
    const std::vector<Member> ordered = isNillable ? members(own[contentIndex(type)].type) : own;
    const std::uint32_t first = isNillable ? 0 : orderIndex + 1;

    // UINT32_MAX marks a component that no enumerator names, such as the order itself.
    std::vector<std::uint32_t> values(ordered.size(), UINT32_MAX);
    bool counts = true;
    for (const NamedNumber& enumerator : enumerators) {
        const auto found = std::ranges::find(ordered, enumerator.name, &Member::name);
        if (found == ordered.end()) cannot("the order of " + typeName(type) + " names no component: " + enumerator.name);
        const auto index = static_cast<std::uint32_t>(found - ordered.begin());
        values[index] = static_cast<std::uint32_t>(enumerator.number);
        // With the order at index 0 and components a and b at 1 and 2, the enumerators a(0) and
        // b(1) fit, because 0 + 1 is 1 and 1 + 1 is 2. With b(5) the sum is 6, and the list below
        // is needed.
        counts = counts && values[index] + first == index;
    }
    if (counts) {
        record.flags1 |= VYR_EXER_ORDER_LEADS;
        return;
    }
    std::vector<std::uint16_t> indexes;
    for (Index i = 0; i < ordered.size(); ++i) indexes.push_back(i);
    extra.components = kept(records_, VyrExerComponentList{static_cast<std::uint16_t>(ordered.size()), orderIndex,
                                                           kept(records_, indexes), kept(records_, values)});
}

void ExerTableWriter::describeChoice(Index type, VyrExerTypeInfo& record, VyrExerTypeExtra& extra) const
{
    if (!is(type, VYR_EXER_USE_TYPE | VYR_EXER_USE_UNION)) return;
    if (!instructions(type).alternativeOrder.empty()) extra.defaultAlt = kept(records_, instructions(type).alternativeOrder);

    const std::vector<Member> all = members(type);
    std::vector<std::uint16_t> identified;
    for (Index i = 0; i < all.size(); ++i) {
        if (is(all[i].type, VYR_EXER_USE_UNION)) record.flags1 |= VYR_EXER_HOLDS_UNION;
        // Collected for both instructions but used only for a union; USE-TYPE leaves the list
        // aside.
        if (instructions(all[i].type).flags1 & VYR_EXER_TYPE_ATTRIBUTE) identified.push_back(i);
    }
    if (is(type, VYR_EXER_USE_TYPE)) {
        // Unknown types are kept only if the type is extensible and the whole table keeps unknown
        // parts.
        const bool keepsUnknown = entries_[type].type.flags & VYR_TYPE_EXTENSIBLE && records_.flags & VYR_TABLE_KEEP_UNKNOWN;
        if (keepsUnknown) record.flags1 |= VYR_EXER_KEEP_UNKNOWN_TYPE;
    } else if (identified.empty()) {
        record.flags1 |= VYR_EXER_NO_TYPE_ATTRIBUTE;
    } else {
        extra.components =
            kept(records_, VyrExerComponentList{static_cast<std::uint16_t>(identified.size()), 0, kept(records_, identified)});
    }
}

const VyrExerNamedValues* ExerTableWriter::namedValues(Index type) const
{
    const bool isBoolean = entries_[type].described->asn1 == Asn1::boolean;
    const std::vector<NamedNumber> named = identifiers(type);
    // A BOOLEAN has the names false and true in any case, but they need a table only when TEXT
    // changes them.
    if (named.empty() || (isBoolean && instructions(type).texts.empty())) return nullptr;

    VyrExerNamedValues record{.count = static_cast<std::uint16_t>(named.size())};
    std::map<std::string, std::uint16_t> names;
    std::vector<const char*> byIndex;
    std::vector<VyrExerNamedValue32> narrow;
    std::vector<VyrExerNamedValue64> wide;
    for (Index i = 0; i < named.size(); ++i) {
        const auto& [name, number] = named[i];
        const auto low = static_cast<std::uint32_t>(number);
        names[name] = i;
        byIndex.push_back(records_.text(name));
        narrow.push_back({low, byIndex.back()});
        // The upper half repeats the sign: -1 becomes UINT32_MAX in both halves.
        wide.push_back({low, number < 0 ? UINT32_MAX : 0, byIndex.back()});
        const VyrExerNamedValuesForm needed = number < 0 ? VYR_EXER_VALUES_64
                                              : low != i ? VYR_EXER_VALUES_32
                                                         : VYR_EXER_VALUES_BY_INDEX;
        // The widest need of any value decides for all. Numbers 0, 1, 2 can be found by index, 0
        // and 5 need the 32-bit form, and a single negative number needs the 64-bit form.
        record.form = std::max<std::uint16_t>(record.form, needed);
        record.longestName = std::max(record.longestName, static_cast<std::uint32_t>(name.size()));
    }
    const void* const forms[] = {kept(records_, byIndex), kept(records_, narrow), kept(records_, wide)};
    // The form doubles as the index, so the array must stay in the order of the enumerators'
    // values.
    record.entries = forms[record.form];
    record.names = nameTable(records_, names, isHashed());
    return kept(records_, record);
}

const VyrExerRestriction* ExerTableWriter::restriction(const Namespaces& allowed) const
{
    if (allowed.names.empty()) return nullptr;
    std::vector<VyrExerName> entries;
    // The set sorts the names and drops duplicates, so the same name given twice still counts as
    // one and takes the single-name form.
    for (const std::string& name : std::set(allowed.names.begin(), allowed.names.end()))
        entries.push_back({namespaceText(name), 0});
    VyrExerNameTable table{VYR_EXER_ONE_NAME, kept(records_, entries)};
    if (entries.size() > 1)
        table = {VYR_EXER_SORTED_NAMES,
                 kept(records_, VyrExerSortedNames{static_cast<std::uint16_t>(entries.size()), kept(records_, entries)})};
    return kept(records_, VyrExerRestriction{allowed.areExcluded, table});
}

} // namespace vyr::test

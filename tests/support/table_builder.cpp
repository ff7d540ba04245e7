/*
 * Collects type descriptions and turns them into control tables that share one set of records.
 * Describing a type only fills a Parts object; its entry is written when index() first meets it,
 * directly or through a PDU, an object set or a named OID. A type's fields must therefore be
 * complete by then. table() takes a snapshot of the PDU map and the counts, and hides a pointer to
 * its start-up data in front of the map. When a world starts, startUp() follows that pointer, runs
 * the links and reports the rules they brought in. The builder owns all of this and must outlive
 * the worlds that use it.
 */
#include "tests/support/table_builder.hpp"

#include <algorithm>
#include <mutex>
#include <set>

#include "core/world/settings.hpp"
#include "tests/support/table_entries.hpp"
#include "tests/support/table_tags.hpp"
#include "vyr/link.h"

namespace vyr::test {

TableBuilder::TableBuilder() = default;
TableBuilder::~TableBuilder() = default;

// ---- Describing types ----

Type TableBuilder::enumerated(std::vector<NamedNumber> root)
{
    // A deque doesn't move its elements when it grows at the end, so the pointer in the returned
    // type stays valid. Copies of a type share these parts.
    Parts& parts = parts_.emplace_back();
    parts.root = std::move(root);
    return {Asn1::enumerated, 10, &parts};
}

Type TableBuilder::enumerated(std::vector<NamedNumber> root, std::vector<NamedNumber> additions)
{
    const Type type = enumerated(std::move(root));
    type.parts->additions = std::move(additions);
    // Set even when there are no additions, so that an empty second list still describes a type
    // with "..." at its end.
    type.parts->isExtensible = true;
    return type;
}

Type TableBuilder::deferred(const Type& type, int kind)
{
    Parts& parts = parts_.emplace_back();
    parts.types = {type};
    parts.number = kind;
    return {Asn1::deferred, 0, &parts};
}

Type TableBuilder::containing(const Type& string, const Type& type, int rules)
{
    Parts& parts = parts_.emplace_back();
    // The order counts: the string that holds the encoding comes first, the type inside it second.
    parts.types = {string, type};
    parts.number = rules;
    return {Asn1::containing, 0, &parts};
}

Type TableBuilder::list(Asn1 asn1, int universalTag, const Type& element, std::string_view elementName)
{
    Parts& parts = parts_.emplace_back();
    parts.types = {element};
    parts.elementName = elementName;
    return {asn1, universalTag, &parts};
}

Type TableBuilder::sequenceOf(const Type& element, std::string_view elementName)
{
    return list(Asn1::sequenceOf, 16, element, elementName);
}

Type TableBuilder::setOf(const Type& element, std::string_view elementName)
{
    return list(Asn1::setOf, 17, element, elementName);
}

Type TableBuilder::structure(Asn1 asn1, int universalTag, std::string_view name, const Shape& shape)
{
    // The parts start as a copy of the options, so an option that is chosen later doesn't change a
    // type that is already described.
    return Type{asn1, universalTag, &parts_.emplace_back(options_)}.named(name).heldIn(shape);
}

Type TableBuilder::objectField(const Type& objectClass) const
{
    // The copy points to the same parts as the class, so fields that the class is given afterwards
    // belong to both.
    Type type = objectClass;
    type.asn1 = Asn1::objectField;
    return type;
}

ObjectSet TableBuilder::objectSet(const Type& objectClass, std::initializer_list<const void*> objects)
{
    std::vector<VyrInfoObject> nodes;
    for (const void* object : objects) nodes.push_back({nullptr, const_cast<void*>(object), nullptr, 0});
    auto* const first = static_cast<VyrInfoObject*>(records_.copy(nodes.data(), nodes.size() * sizeof(VyrInfoObject)));
    // The links can be set only now, as the nodes' final addresses are known once they are copied.
    // Three objects give first, second, third, with null at both ends; an empty set has no first
    // node and count 0.
    for (std::size_t i = 1; i < nodes.size(); ++i) {
        first[i - 1].next = &first[i];
        first[i].previous = &first[i - 1];
    }
    VyrInfoObjectSet set{};
    set.first = nodes.empty() ? nullptr : first;
    set.type = index(objectClass);
    set.count = static_cast<std::uint32_t>(nodes.size());
    return {records_.objectSets.add(set), objectClass};
}

Field TableBuilder::more() const
{
    Field field;
    field.role = Field::Role::more;
    return field;
}

Field TableBuilder::group(std::initializer_list<Field> members) const
{
    Field field;
    field.role = Field::Role::group;
    field.members = members;
    return field;
}

Type TableBuilder::unknownAdditions()
{
    records_.flags |= VYR_TABLE_KEEP_UNKNOWN;
    // Made once and then reused, so that extParms() can name a single holder type for the whole
    // table.
    if (!unknownAdditions_)
        unknownAdditions_ =
            sequence<UnknownAdditions>("", {field("presence", bitString(), &UnknownAdditions::presence),
                                            field("additions", sequenceOf(octetString()), &UnknownAdditions::additions)});
    return *unknownAdditions_;
}

Type TableBuilder::unknownAlternative()
{
    records_.flags |= VYR_TABLE_KEEP_UNKNOWN;
    return sequence<UnknownAlternative>("", {field("tag", integer(), &UnknownAlternative::tag),
                                             field("encoding", octetString(), &UnknownAlternative::encoding)});
}

// ---- Options ----

TableBuilder& TableBuilder::flags(unsigned flags)
{
    // Flags are only ever added. Those above the lower 16 bits are dropped.
    records_.flags |= static_cast<std::uint16_t>(flags);
    return *this;
}

TableBuilder& TableBuilder::automaticTags()
{
    options_.automaticTags = true;
    return *this;
}

TableBuilder& TableBuilder::anyOrder()
{
    options_.anyOrder = true;
    return *this;
}

TableBuilder& TableBuilder::componentTagsInExtParms()
{
    options_.tagsInExtParms = true;
    return *this;
}

TableBuilder& TableBuilder::withoutPduTags()
{
    // Read by table() when it lists the tags, and that happens again only after PDUs were added.
    // So this must be called before the first table.
    pduTags_ = false;
    return *this;
}

// ---- The table ----

std::uint16_t TableBuilder::index(const Type& type)
{
    if (!type.shape) cannot("a type without a C++ type to hold its values: as<T>()");
    // A type's position in known_ is also the number of its entry, so both lists must grow
    // together and in the same order.
    const auto known = std::find(known_.begin(), known_.end(), type);
    if (known != known_.end()) return static_cast<std::uint16_t>(known - known_.begin());

    known_.push_back(type); // before its parts, which may contain it
    const std::uint16_t index = records_.types.grow(1);
    // The place is taken before the entry is made, so parts that are new get higher numbers: the
    // first type of a builder has 0 and its first new part 1. A type that contains itself finds
    // its own number in known_.
    records_.types[index] = typeEntry(*this, type);
    return index;
}

std::uint16_t TableBuilder::constraintList(const Constraint& constraint, const VyrTypeEntry& type,
                                           std::vector<VyrConstraintNode> list)
{
    // The data first: making it may add lists of its own.
    for (const Constraint::Node& node : constraint.nodes)
        list.push_back({static_cast<std::uint8_t>(node.op), static_cast<std::uint8_t>(node.kind), 0, node.data(*this, type)});
    // The nodes that were passed in stay in front. One marker and three nodes take four records in
    // a row, and the result is the marker's number.
    const std::uint16_t first = records_.constraints.grow(list.size());
    for (std::size_t i = 0; i < list.size(); ++i) records_.constraints[first + i] = list[i];
    return first;
}

TableBuilder& TableBuilder::pdu(const Type& type) { return pdus({type}); }

TableBuilder& TableBuilder::pdus(const std::vector<Type>& types)
{
    // pdus_ and the PDU map run in parallel: position i in both belongs to PDU i + 1. With A and B
    // on a new builder, they get 1 and 2, and a type that A defers gets 3. The types must be in
    // pdus_ before index() runs, or one that needs itself as a PDU would be added again.
    pdus_.insert(pdus_.end(), types.begin(), types.end());
    std::uint16_t place = records_.pduMap.grow(types.size()); // before the types, which may need PDUs of their own
    for (const Type& type : types) records_.pduMap[place++] = index(type);
    return *this;
}

TableBuilder& TableBuilder::noPdu()
{
    // Both lists get a placeholder, so that later PDUs keep matching numbers.
    pdus_.push_back(std::nullopt);
    records_.pduMap.add(VYR_NO_TYPE);
    return *this;
}

int TableBuilder::pduNumber(const Type& type) const
{
    // Numbers without a type never match. A type that was added twice gives its first number.
    const auto found = std::find(pdus_.begin(), pdus_.end(), type);
    return found == pdus_.end() ? 0 : static_cast<int>(found - pdus_.begin()) + 1;
}

int TableBuilder::pduNumber(const Shape& shape) const
{
    // A pointer is looked up as what it points to, and the PDU must then be held through a pointer
    // too. Shapes are compared by address, not by content.
    const Shape& held = shape.form == Form::pointer ? *shape.element : shape;
    const auto found = std::find_if(pdus_.begin(), pdus_.end(), [&](const std::optional<Type>& type) {
        return type && type->shape == &held && type->isPointer == (&held != &shape);
    });
    return found == pdus_.end() ? 0 : static_cast<int>(found - pdus_.begin()) + 1;
}

int TableBuilder::requirePdu(const Type& type)
{
    if (pduNumber(type) == 0) pdu(type);
    // Searched for again instead of taking the last number, since adding the type may have added
    // PDUs behind it.
    return pduNumber(type);
}

std::int32_t TableBuilder::listPduTags()
{
    std::vector<std::pair<std::uint16_t, std::uint16_t>> pairs;
    std::set<std::uint16_t> seen;
    for (std::size_t i = 0; i < pdus_.size(); ++i) {
        if (!pdus_[i]) continue;
        for (const std::uint16_t tag : firstTags(*pdus_[i])) {
            // One shared tag makes the whole list useless for telling PDUs apart, so there is
            // none: -1. A CHOICE may bring several tags, which all lead to its number. If PDU 2
            // has no type, PDU 3 is still listed as 3.
            if (!seen.insert(tag).second) return -1;
            pairs.emplace_back(tag, static_cast<std::uint16_t>(i + 1));
        }
    }
    return pairs.empty() ? -1 : records_.lookupList(std::move(pairs));
}

// Decoders take the last addition or alternative for the holder of what they don't know, whatever it is.
void TableBuilder::checkUnknownHolders() const
{
    if ((records_.flags & VYR_TABLE_KEEP_UNKNOWN) == 0) return;
    for (const Type& type : known_) {
        if (!type.parts || !type.parts->place || !type.parts->place->isExtensible) continue;
        const std::vector<Field>& fields = type.parts->fields;
        const bool hasHolder =
            std::any_of(fields.begin(), fields.end(), [](const Field& field) { return field.role == Field::Role::unknown; });
        // An extensible SEQUENCE or SET without additions passes, as there is no last addition to
        // be mistaken for a holder. A CHOICE always has alternatives that could be.
        if (!hasHolder && (type.parts->place->additions != 0 || type.asn1 == Asn1::choice))
            cannot(type.name + " needs a component unknown() like the other extensible types");
    }
}

const VyrControlTable& TableBuilder::table(std::vector<LinkFunction> links)
{
    checkUnknownHolders();
    for (std::size_t i = 0; i < known_.size(); ++i)
        if (known_[i].parts) records_.types[i].flags |= known_[i].parts->scopeFlags;
    // PDUs are never removed, so an equal count means the same PDUs. The list is then used again
    // instead of being added to the records once more.
    if (listedPdus_ != pdus_.size()) {
        listedPdus_ = pdus_.size();
        pduTagList_ = pduTags_ ? listPduTags() : -1;
    }
    // This comes before the types are counted, because extParms() may still add an entry. The
    // deque keeps the address that goes into the map.
    const StartUp* const start = &startUps_.emplace_back(StartUp{std::move(links), extParms(), 0u});
    // Room for one pointer and then the map. With pointers of 8 octets and three PDUs that is 14
    // octets, and the table's pduMap points to octet 8. PDUs that are added later don't show up in
    // this table.
    std::vector<std::uint8_t> map(sizeof start + records_.pduMap.size() * sizeof(std::uint16_t));
    std::memcpy(map.data(), &start, sizeof start);
    std::copy_n(reinterpret_cast<const std::uint8_t*>(records_.pduMap.data()), map.size() - sizeof start,
                map.begin() + sizeof start);

    // Each call makes a new table and leaves earlier ones where they are.
    VyrControlTable& table = tables_.emplace_back();
    table.pduMap = reinterpret_cast<const std::uint16_t*>(records_.address(map.data(), map.size()) + sizeof start);
    table.initFunc = startUp;
    table.pduTagList = pduTagList_;
    table.version = VYR_TABLE_VERSION;
    table.flags = records_.flags;
    table.pduCount = static_cast<std::uint16_t>(records_.pduMap.size());
    table.typeCount = static_cast<std::uint16_t>(records_.types.size());
    table.types = records_.types.data();
    table.fields = records_.fields.data();
    table.values = records_.values.data();
    table.tags = records_.tags.data();
    table.constraints = records_.constraints.data();
    table.componentConstraints = records_.componentConstraints.data();
    table.objectSets = records_.objectSets.data();
    table.objectSetCount = static_cast<std::uint16_t>(records_.objectSets.size());
    table.namedOids = records_.namedOids.data();
    table.namedOidCount = static_cast<std::uint16_t>(records_.namedOids.size());
    return table;
}

void TableBuilder::startUp(VyrGlobal* world)
{
    StartUp& start = **(reinterpret_cast<StartUp* const*>(world->controlTable->pduMap) - 1);
    // The links must run first: the tests below look at the coders that they enter in the world's
    // block.
    for (const LinkFunction& link : start.links) link(world);
    if (start.extParms) vyrSetExtParms(world, start.extParms);

    // Rules of which start-up sets no bit by itself.
    const VyrWorldBlock& block = *world->block;
    // Gives one bit for each rule, or 0 when the coder isn't linked. An encoder or a decoder alone
    // is enough.
    const auto bits = [](bool linked, auto... rules) { return linked ? (0u | ... | (1u << static_cast<int>(rules))) : 0; };
    const std::uint32_t more = bits(world->internalFlags & VYR_IF_CER_LINKED, RulesBit::cer) |
                               bits(block.xerEncode || block.xerDecode, RulesBit::xer, RulesBit::cxer) |
                               bits(block.exerEncode || block.exerDecode, RulesBit::exer) |
                               bits(block.oerEncode || block.oerDecode, RulesBit::oer);
    if (more == 0) return;
    {
        // Worlds on other threads may be reading the word already.
        static std::mutex writing;
        const std::scoped_lock lock{writing};
        // Worlds of one table share this word. It keeps the bits that are already linked, and a
        // world that brings nothing new doesn't write it.
        if (const std::uint32_t rules = *block.linkedRulesPtr | more; start.rules != rules) start.rules = rules;
    }
    vyrPrivateSetMoreFlags(world, static_cast<int>(RulesBit::oer), &start.rules);
}

const VyrExtParms* TableBuilder::extParms()
{
    VyrExtParms& parms = records_.extParms;
    // Filled in anew on each call, since the records may have grown. All tables of a builder share
    // this one object.
    parms.version = VYR_TABLE_VERSION;
    // Measured on a list of int, and used for lists of whatever element.
    parms.countOffset = offsetof(ListHeader<int>, count);
    parms.tailOffset = offsetof(ListHeader<int>, last);
    parms.componentTags = records_.componentTags.data();
    if (unknownAdditions_) parms.extensionHolder = &entry(*unknownAdditions_);
    return records_.usesExtParms || unknownAdditions_ ? &parms : nullptr;
}

TableBuilder& TableBuilder::namedOid(std::string_view name, const Type& type, const void* value)
{
    // The value is kept as a pointer, while the name goes through the records.
    records_.namedOids.add({records_.text(name), value, index(type), 0});
    return *this;
}

} // namespace vyr::test

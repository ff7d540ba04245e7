/*
 * Builds a random ASN.1 schema and, beside each type, a function that writes random XML for it, so
 * that both follow from the same choices. The constructor draws the schema once; document() then
 * runs the stored writers with a Random of its own. Builders call one another down to a given
 * depth and hand back a Part: type, writer and the element names it shows to its surroundings.
 * Content keeps attributes apart from text, because an enclosing builder writes the start tag they
 * belong in. On the way, flags such as isAmbiguous_, hidesAdditions_ and keepsXml_ gather what
 * sort of schema came out.
 */
#include "fuzz/random_schema.hpp"

#include <algorithm>
#include <utility>

namespace vyr::fuzz {
namespace {

using namespace vyr::test;
using Text = Counted<char>;
using Octets = Counted<std::uint8_t>;

constexpr std::string_view anyName = "*"; // of an element that a wildcard takes

// The value of all DEFAULT components, in place and behind a pointer.
std::int32_t byDefault = 7;
std::int32_t* const heldByDefault = &byDefault;

// Whether an item that is a new alternative passes for an addition to the UNTAGGED alternative in the item before it.
bool mayExtendItemBefore(const Type& item)
{
    if (item.asn1 != Asn1::choice || !(item.instructions.flags0 & VYR_EXER_UNTAGGED)) return false;
    // Both are needed: an extension marker, and an alternative that is itself UNTAGGED. A field
    // may be without a type, so that is tested before its flags are read.
    const std::vector<Field>& fields = item.parts->fields;
    return std::ranges::count(fields, Field::Role::more, &Field::role) != 0 &&
           std::ranges::any_of(fields,
                               [](const Field& one) { return one.type && one.type->instructions.flags0 & VYR_EXER_UNTAGGED; });
}

bool isUntaggedList(const Type& type) { return type.asn1 == Asn1::sequenceOf && type.instructions.flags0 & VYR_EXER_UNTAGGED; }

// Rounds up to a multiple of 8: 0 stays 0, 8 stays 8, and 9 gives 16.
constexpr std::uint32_t aligned(std::size_t offset) { return static_cast<std::uint32_t>((offset + 7) / 8 * 8); }

struct QName
{
    char* uri;
    Text name;
};

// Lends its members to table_.unknown() in structure(), which then sets the real offset in
// place(). The layout here therefore does not decide where the data lies.
struct Unknown
{
    UnknownAdditions* additions;
    UnknownAlternative alternative;
};

// The key is held by pointer, and so is its default in keyed(): the address of the key in
// objects_[0].
struct Keyed
{
    std::int32_t* key;
    VyrOpenTypeValue value;
};

} // namespace

RandomSchema::RandomSchema(TableBuilder& table, Random& random, const Variant& variant)
    : table_{table}, random_{random}, variant_{variant}
{
    using enum ExerOptions::Lookups;
    table.automaticTags().anyOrder().withoutPduTags().flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    table.exer().modifiedEncodings = isModified_;
    table.exer().lookups = random.oneOf({compared, sorted, hashed});
    table.exer().namespaces = {{"urn:a", "a"}};

    const Type objectClass =
        table.objectClass<Object>("KEYED").fields({table.field("key", table.integer(), &Object::key).with(VYR_FIELD_UNIQUE),
                                                   table.field("Type", table.typeField(), &Object::pdu)});
    objectSet_ = table.objectSet(objectClass, {&objects_[0], &objects_[1], &objects_[2]});

    // held_ is still empty while the content of Held is drawn, so content() cannot pick keyed() or
    // containing() here, and Held never holds itself. Root comes later and may use both.
    const Part held = whole("Held", content(1));
    held_ = Part{held.type, [held](Random& random) { return Content{{}, "<Held>" + held.write(random).text + "</Held>"}; }};
    const Part root = whole("Root", random.chance(70) ? sequence(3, false) : content(3));
    // Needed before the first document is written, not before the types are built: the writer from
    // keyed() reads root_ through this when it runs.
    root_ = root.write;
    const Type number = table.integer().named("Number").as<std::int32_t>();
    table.pdus({root.type, number, held.type}); // which have the same numbers in every variant
}

std::string RandomSchema::document(Random& random) const
{
    // The prefixes a, z and xsi are declared once, here, and the fragments below rely on them. z
    // is not among the namespaces given to the table, so it marks names that are foreign to the
    // schema. Taking the text alone loses nothing, since whole() has put the attributes into
    // <top>.
    return std::string{R"(<Root xmlns:a="urn:a" xmlns:z="urn:z" xmlns:xsi=")"} + schemaInstanceNamespace + "\">" +
           root_(random).text + "</Root>";
}

// A type that may stand alone.
RandomSchema::Part RandomSchema::whole(const std::string& name, const Part& inner)
{
    Shape& shape = shapes_.emplace_back(Shape{Form::structure, 0, 4});
    const Type type = table_.structure(Asn1::sequence, 16, name, shape);
    Field field;
    field.name = "top";
    field.flags = VYR_FIELD_NAMED;
    field.type = inner.type;
    field.offset = 8;
    // The field begins at 8, so a pointer of 8 bytes makes the structure 16 bytes long.
    shape.size = 8 + aligned(inner.type.isPointer ? sizeof(void*) : inner.type.shape->size);
    // What the inner part has as attributes goes into the start tag of <top>; a part without an
    // element of its own has no other place for them.
    return {type.fields({field}), [inner](Random& random) {
                const Content top = inner.write(random);
                return Content{{}, "<top" + top.attributes + ">" + top.text + "</top>"};
            }};
}

// ---- Character data ----

RandomSchema::Part RandomSchema::samples(const Type& type, std::vector<std::string> texts)
{
    // The texts go into the document as they are, so special characters in them must be escaped
    // already. The writer has its own copy, because it is called long after this function has
    // returned.
    return {type, [texts](Random& random) { return Content{{}, random.among(texts)}; }};
}

// Without white space, and never empty.
RandomSchema::Part RandomSchema::word()
{
    TableBuilder& t = table_;
    const std::vector<std::string> words = {"a", "7", "true", "x&amp;y", "caf&#233;"};
    // The samples overlap on purpose of nothing but their spelling: "7" and "true" fit several of
    // these types, so in a union the text alone does not tell which alternative was written. Of
    // the 18 numbers, 17 falls through to the QName below.
    switch (random_.below(18)) {
        case 0: return samples(t.integer().as<std::int32_t>(), {"0", "7", "-300"});
        case 1: return samples(t.integer().range(0, 9).as<std::uint8_t>(), {"0", "7"});
        case 2: return samples(t.integer().as<Octets>(), {"7", "-123456789012345678901234567890"});
        case 3: return samples(t.integer().names({{"one", 1}}).text().as<std::int16_t>(), {"one", "7"});
        case 4: return samples(t.boolean().text().as<std::uint8_t>(), {"true", "false", "1"});
        case 5: return samples(t.enumerated({{"a", 0}, {"b", 5}}).text().as<std::int32_t>(), {"a", "b"});
        case 6: return samples(t.enumerated({{"a", 0}, {"b", 7}}).useNumber().as<std::uint8_t>(), {"0", "7"});
        case 7: return samples(t.real().modifiedEncodings().as<double>(), {"7", "-1.5E3", "INF"});
        case 8: return samples(t.real().decimal().as<char*>(), {"7", "-0.25"});
        case 9: return samples(t.utf8String().as<Text>(), words);
        case 10: return samples(t.utf8String().as<Varying<char, 8>>(), words);
        // The longest word just fits the size: with its reference resolved, caf&#233; has four
        // characters.
        case 11: return samples(t.bmpString().size(1, 4).as<Counted<std::uint16_t>>(), words);
        case 12: return samples(t.octetString().base64().as<Octets>(), {"QQ==", "true", "QUJDRA=="});
        case 13: return samples(t.octetString().as<Varying<std::uint8_t, 4>>(), {"07", "a1B2"});
        // Nine bits do not end on an octet boundary: the last one needs a second octet.
        case 14: return samples(t.bitString().as<Octets>(), {"0", "101100001"});
        case 15: return samples(t.objectIdentifier().as<Octets>(), {"1.2.840", "iso.standard.7"});
        // The second sample has a fraction of an hour: 10.25 means 10:15, in a zone one hour ahead
        // of UTC.
        case 16: return samples(t.generalizedTime().as<VyrTimeStruct>(), {"20240229103000Z", "2024022910.25+0100"});
        default: break;
    }
    // sequence() compares this counter before and after it draws an attribute, to learn whether a
    // QName is anywhere inside.
    ++qnames_;
    const Type name = t.sequence<QName>("Q" + std::to_string(++names_), {t.field("uri", t.utf8String(), &QName::uri).optional(),
                                                                         t.field("name", t.utf8String(), &QName::name)});
    return samples(name.useQName(), {"a", "a:b", "z:c"});
}

// Draws text without child elements. inAttribute is also true for text that stands in place of
// children and for the alternatives of typedChoice(); its one effect is to rule out a default for
// empty text.
RandomSchema::Part RandomSchema::characterData(bool inAttribute)
{
    if (mayChange(25)) return unionOf();
    if (random_.chance(20)) {
        const Part item = mayChange(25) ? unionOf() : word();
        return {listOf(item.type).list(), [item](Random& random) {
                    // Zero to three items, each followed by a space, as in "7 true ". The space is
                    // what separates them, so an item must have no white space inside and must not
                    // be empty, which is what word() and unionOf() provide.
                    Content words;
                    for (std::uint32_t count = random.below(4); count != 0; --count)
                        words.text += item.write(random).text + " ";
                    return words;
                }};
    }
    if (random_.chance(75)) return word();

    Type text = random_.chance(50) ? table_.utf8String().as<char*>() : table_.utf8String().as<Text>();
    if (mayChange(30)) text = random_.chance(50) ? text.whitespaceCollapse() : text.whitespaceReplace();
    if (!inAttribute && text.isPointer && mayChange(40)) text = text.defaultForEmpty(table_.records().text("none"));
    if (random_.chance(10)) return samples(text.base64(), {"", "QUJD"});
    // The tab is written as a character reference because a literal one in an attribute would
    // reach the decoder as a space.
    return samples(text, {"", "two words", " 7 ", "a&#9;b"});
}

RandomSchema::Part RandomSchema::unionOf()
{
    // Two to four alternatives. Each has a 10% chance of being a union again, about 0.3 further
    // unions for each one on average, so the recursion dies out without a depth limit.
    hasUnions_ = true;
    std::vector<Member> members;
    for (std::uint32_t count = 2 + random_.below(3); count != 0; --count)
        members.push_back({freshName(), random_.chance(10) ? unionOf() : word()});
    // The writer picks an alternative and writes its bare text, with nothing to name the choice.
    // The decoder has to find a fitting alternative by itself.
    return {perhapsBehindPointer(structure(Asn1::choice, members, false).useUnion()),
            [members](Random& random) { return random.among(members).part.write(random); }};
}

// ---- What an element may hold ----

RandomSchema::Part RandomSchema::content(int depth)
{
    // Depth may arrive as zero or below, since callers subtract one without a check; then only the
    // simple kinds further down remain, which ends the recursion. Of the six numbers, three lead
    // to sequence().
    if (depth > 0 && random_.chance(55)) {
        switch (random_.below(6)) {
            case 0: return choice(depth);
            case 1: return typedChoice(depth);
            case 2: return list(depth, false);
            default: return sequence(depth, false);
        }
    }
    // held_ must be set for both builders, as they dereference it.
    if (held_ && random_.chance(15)) return random_.chance(50) ? keyed() : containing();
    if (random_.chance(85)) return characterData();
    if (mayChange(50)) {
        keepsXml_ = true;
        return samples(table_.openType().as<VyrOpenTypeValue>(), {"<z:x y='1'>2</z:x>", "020105"});
    }
    if (!isModified_ && random_.chance(50)) return samples(table_.boolean().as<std::uint8_t>(), {"<true/>", "<false/>"});
    return samples(table_.null().as<std::uint8_t>(), {""});
}

// An open type, whose key stands before or behind it.
RandomSchema::Part RandomSchema::keyed()
{
    const std::string key = freshName(), value = freshName();
    // Made without fields at first, because the constraint on the open type refers to this type
    // and its key. The fields follow at the end.
    const Type type = table_.sequence<Keyed>("T" + std::to_string(++names_));
    const Constraint selected = selectedBy(*objectSet_, "Type", {{type, key, "key"}});
    const Type openType =
        table_.openType().constrained(random_.chance(70) ? selected : selected & memberOf(*objectSet_, "Type"));
    FieldOf<std::int32_t*> first = table_.field(key, table_.integer(), &Keyed::key);
    if (variant_.hasDefaultKeys) first = first.defaultsTo(&objects_[0].key);
    std::vector<Field> fields = {first, table_.field(value, openType, &Keyed::value)};
    const bool isKeyFirst = random_.chance(50);
    if (!isKeyFirst) std::ranges::reverse(fields);
    // Follows the possible reversal, so the variant works on the final order. The writer keeps to
    // isKeyFirst, whatever the variant does with the fields.
    variant_.moveKey(fields, key);
    return {type.fields(fields), [=, this, held = *held_](Random& random) {
                std::string number = "5", inner = "<Number>7</Number>";
                // Number and content must be changed together: 5 goes with Number, 0 with Root and
                // 127 with Held. A key that did not match its content would send the decoder to
                // the wrong type.
                if (nested_ < 2 && random.chance(20)) {
                    // A Root may hold this open type again, so nested_ limits the recursion to two
                    // Roots inside the outermost one. It is restored afterwards, so that siblings
                    // get the same allowance.
                    ++nested_;
                    number = "0", inner = "<Root>" + root_(random).text + "</Root>";
                    --nested_;
                } else if (random.chance(50)) {
                    number = "127", inner = held.write(random).text;
                }
                const std::string first = "<" + key + ">" + number + "</" + key + ">";
                const std::string second = "<" + value + ">" + inner + "</" + value + ">";
                return Content{{}, isKeyFirst ? first + second : second + first};
            }};
}

// A string that holds a value, which is XML too unless it is ENCODED BY other rules.
RandomSchema::Part RandomSchema::containing()
{
    // Content in DER is not XML, so its sample is the octets in hexadecimal digits. In the other
    // case the writer of Held supplies an element.
    if (random_.chance(40)) {
        const Type number = table_.integer().as<std::int32_t>();
        return samples(table_.containing(table_.octetString(), number, VYR_DER).as<Contained<std::int32_t>>(), {"020105"});
    }
    const Type string = random_.chance(50) ? table_.octetString() : table_.bitString();
    return {table_.containing(string, held_->type).as<Contained<char>>(), held_->write};
}

RandomSchema::Part RandomSchema::sequence(int depth, bool isUntagged)
{
    // An UNTAGGED sequence has no element of its own, so it must be plain: attributes, xsi:nil and
    // the other special forms would have nowhere to go. The flags below also exclude one another;
    // text in place of children, for instance, rules out embedded text, an order and
    // extensibility.
    const bool isPlain = isUntagged || random_.chance(40);
    const bool hasText = !isPlain && random_.chance(30); // in place of children
    const bool isNillable = !isPlain && random_.chance(25);
    const bool embeds = !isPlain && !hasText && random_.chance(40);
    const bool isOrdered = !isPlain && !hasText && !isNillable && random_.chance(30);
    const bool isSet = isPlain && random_.chance(25);
    const bool isExtensible = !hasText && !isNillable && !isOrdered && random_.chance(40);
    hasMixedContent_ |= embeds;

    std::vector<Member> attributes, children;
    for (std::uint32_t count = isUntagged ? 0 : random_.below(3); count != 0; --count) attributes.push_back(attribute());
    if (!isPlain && mayChange(25)) {
        keepsXml_ = true;
        const Type others = listOf(table_.utf8String().as<Text>()).anyAttributes();
        attributes.push_back({freshName(), {others, [](Random& random) {
                                                // The second sample puts a quotation mark of the
                                                // other kind inside a value, beside an escaped
                                                // character and an attribute without a namespace.
                                                return Content{random.oneOf({"", " z:p='1'", " q=\"'\" z:p='&lt;'"})};
                                            }}});
    }
    if (hasText || isNillable) {
        // The one child is not wrapped by inElement(), so its text lands directly in the element
        // of this sequence. A nillable child is marked optional: its absence is what xsi:nil
        // expresses.
        Part whole = hasText ? characterData(true) : sequence(depth - 1, true);
        if (!isNillable) whole.type = whole.type.untagged();
        children.push_back({freshName(), whole, isNillable});
    } else {
        // Zero to three children, and one more if there must be any. In an UNTAGGED sequence the
        // first child is neither optional nor given a default, so that the sequence is never
        // encoded as nothing.
        for (std::uint32_t count = random_.below(4) + (isOrdered || isUntagged); count != 0; --count) {
            if (variant_.hasDefaults && !(isUntagged && children.empty()) && random_.chance(15)) {
                children.push_back(withDefault());
                continue;
            }
            // With an order or in a SET, children change places as whole elements, so none of them
            // may be UNTAGGED.
            children.push_back(child(depth - 1, !isOrdered && !isSet));
            children.back().isOptional = random_.chance(35) && !(isUntagged && children.size() == 1);
        }
    }

    std::size_t rootCount = children.size();
    // Takes off at most one less than all, so the first child always stays in the root. With three
    // children and a draw of 2, rootCount is 1 and the last two become additions.
    if (isExtensible && !children.empty()) rootCount -= random_.below(static_cast<std::uint32_t>(children.size()));
    for (std::size_t index = rootCount; index < children.size(); ++index) children[index].isAddition = true;

    std::vector<Member> newerAttributes;
    if (isExtensible && !isUntagged && random_.chance(50)) {
        const int qnamesBefore = qnames_;
        newerAttributes.push_back(attribute());
        newerAttributes.back().isAddition = true;
        hidesAdditions_ |= qnames_ != qnamesBefore;
    }

    std::vector<Member> members;
    // This list and the one for the order have no writer: the writer below goes through attributes
    // and children alone. They are put in front because EMBED-VALUES and USE-ORDER find their
    // lists by position.
    if (embeds) members.push_back({freshName(), {listOf(table_.utf8String().as<char*>()), {}}});
    if (isOrdered) {
        std::vector<NamedNumber> names;
        for (const Member& one : children) names.push_back({one.name, static_cast<std::int32_t>(names.size())});
        members.push_back({freshName(), {listOf(table_.enumerated(names).as<std::int32_t>()), {}}});
    }
    members.insert(members.end(), attributes.begin(), attributes.end());
    members.insert(members.end(), children.begin(), children.end());
    members.insert(members.end(), newerAttributes.begin(), newerAttributes.end());

    // An UNTAGGED list among the children of an extensible sequence could run on into whatever
    // follows. list() asks for this before it repeats such a sequence.
    const bool mayJoinNext =
        isExtensible && std::ranges::any_of(children, [](const Member& one) { return isUntaggedList(one.part.type); });
    Type type = structure(isSet ? Asn1::set : Asn1::sequence, members, isExtensible);
    if (embeds) type = type.embedValues();
    if (isOrdered) type = type.useOrder();
    if (isNillable) type = type.useNil();
    return {perhapsBehindPointer(type),
            [=](Random& random) {
                Content all;
                for (const Member& one : attributes)
                    if (!one.isOptional || random.chance(60)) all.attributes += one.part.write(random).attributes;
                // Returning early skips the newer attributes, but a nillable sequence is not
                // extensible and so has none.
                if (isNillable && random.chance(30)) return Content{all.attributes + " xsi:nil='true'"};
                std::vector<Member> inTurn = children;
                // Writes as a sender would who knows the type without its additions: no newer
                // attributes, no children from rootCount on, and nothing unknown.
                const bool isOlder = isExtensible && random.chance(30);
                for (const Member& one : newerAttributes)
                    if (!isOlder && !(one.isOptional && random.chance(40))) all.attributes += one.part.write(random).attributes;
                // Must come before the reversal, as rootCount counts in the declared order.
                if (isOlder) inTurn.erase(inTurn.begin() + static_cast<std::ptrdiff_t>(rootCount), inTurn.end());
                if ((isOrdered || isSet) && random.chance(50)) std::ranges::reverse(inTurn);
                for (const Member& one : inTurn) {
                    // A nillable child is not left out here, because its absence has been dealt
                    // with above by xsi:nil.
                    if (one.isOptional && !isNillable && random.chance(40)) continue;
                    if (embeds && random.chance(60)) all.text += "some text";
                    all.text += one.part.write(random).text;
                }
                // An attribute and an element that the schema does not know, as a still newer
                // sender might add them. They come last, behind all known children.
                if (isExtensible && !isUntagged && !isOlder && random.chance(30))
                    all = {all.attributes + " z:new='1'", all.text + "<z:new><b/></z:new>"};
                return all;
            },
            elementsOf(children, isExtensible), isUntagged && mayJoinNext};
}

RandomSchema::Part RandomSchema::choice(int depth)
{
    std::vector<Member> members;
    for (std::uint32_t count = 1 + random_.below(3); count != 0; --count) members.push_back(child(depth - 1));
    const bool isExtensible = mayChange(20);
    // Begins at 1, so the first alternative stays in the root and the choice is never made of
    // additions alone.
    for (std::size_t index = 1; isExtensible && index < members.size(); ++index) {
        members[index].isAddition = true;
        hidesAdditions_ |= (members[index].part.type.instructions.flags0 & VYR_EXER_UNTAGGED) != 0;
    }
    return {perhapsBehindPointer(structure(Asn1::choice, members, isExtensible)),
            [members](Random& random) { return random.among(members).part.write(random); }, elementsOf(members, isExtensible)};
}

RandomSchema::Part RandomSchema::typedChoice(int depth)
{
    std::vector<Member> members;
    for (std::uint32_t count = 1 + random_.below(3); count != 0; --count)
        members.push_back({freshName(), random_.chance(50) ? sequence(depth - 1, false) : characterData(true)});
    // The chosen alternative gets no element of its own. Its name goes into xsi:type of the
    // enclosing element instead, giving for example <n5 xsi:type='n3'>7</n5>.
    return {structure(Asn1::choice, members, mayChange(20)).useType(), [members](Random& random) {
                const Member member = random.among(members);
                Content chosen = member.part.write(random);
                chosen.attributes += " xsi:type='" + member.name + "'";
                return chosen;
            }};
}

// An UNTAGGED one has at least one item, so that it is never encoded as nothing.
RandomSchema::Part RandomSchema::list(int depth, bool isUntagged)
{
    // An UNTAGGED list gets an UNTAGGED item only if ambiguous schemas are allowed, since neither
    // would then mark where an item begins.
    Member item = child(depth - 1, !isUntagged || mayBeAmbiguous_);
    if (item.part.mayJoinNext) item = inElement(content(0));                              // no valid schema has such items
    isAmbiguous_ |= isUntagged && item.part.type.instructions.flags0 & VYR_EXER_UNTAGGED; // where does an item end?
    hidesAdditions_ |= mayExtendItemBefore(item.part.type);
    const Type type = listOf(item.part.type, item.name);
    return {isUntagged ? type.size(1, std::nullopt) : type,
            [item, isUntagged](Random& random) {
                Content items;
                // Zero to two items, or one to three in an UNTAGGED list, which keeps to the lower
                // bound of its size.
                for (std::uint32_t count = random.below(3) + isUntagged; count != 0; --count)
                    items.text += item.part.write(random).text;
                return items;
            },
            item.part.elements};
}

// ---- Members ----

RandomSchema::Member RandomSchema::child(int depth, bool mayBeUntagged)
{
    if (mayBeAmbiguous_ && random_.chance(12)) return wildcard();
    // The chance of going on without an element exists only with modified encodings and some depth
    // left. Otherwise the content gets an element, whatever it is.
    if (!mayBeUntagged || !isModified_ || depth <= 0 || random_.chance(65)) return inElement(content(depth));
    Part part = random_.chance(35) ? sequence(depth, true) : random_.chance(50) ? choice(depth) : list(depth, true);
    part.type = part.type.untagged();
    return {freshName(), part};
}

RandomSchema::Member RandomSchema::inElement(Part part)
{
    const std::string identifier = freshName();
    // The identifier stays unique, so that fields can be told apart, while the name in XML may be
    // shared to provoke a clash. The prefix is part of the name returned in elements, so "same"
    // and "a:same" do not count as equal.
    std::string name = mayBeAmbiguous_ && random_.chance(50) ? "same" : identifier;
    if (name != identifier) part.type = part.type.xmlName(name);
    if (random_.chance(25)) {
        part.type = part.type.inNamespace("urn:a");
        name.insert(0, "a:");
    }
    return {identifier,
            {part.type,
             [name, write = part.write](Random& random) {
                 const Content inner = write(random);
                 return Content{{}, "<" + name + inner.attributes + ">" + inner.text + "</" + name + ">"};
             },
             {name}}};
}

// The names of all elements side by side.
std::vector<std::string> RandomSchema::elementsOf(const std::vector<Member>& members, bool isExtensible)
{
    std::vector<std::string> all;
    for (const Member& member : members) {
        for (const std::string& name : member.part.elements) {
            // A name clashes with an equal one before it, and with a wildcard before it, which
            // could take the element first.
            isAmbiguous_ |= std::ranges::count(all, name) + std::ranges::count(all, anyName) != 0;
            // A wildcard clashes with anything before it, and with unknown additions if there may
            // be some. As the first name where nothing is extensible, it is accepted.
            isAmbiguous_ |= name == anyName && (isExtensible || !all.empty());
            all.push_back(name);
        }
    }
    return all;
}

RandomSchema::Member RandomSchema::withDefault()
{
    const Type number = table_.integer().as<std::int32_t>();
    // Two of three samples spell out the default itself, which a sender may do although it could
    // leave the element out.
    Member member = inElement(samples(perhapsBehindPointer(number), {"7", "7", "8"}));
    member.isOptional = member.hasDefault = true;
    return member;
}

RandomSchema::Member RandomSchema::attribute()
{
    const std::string name = freshName();
    const Part value = characterData(true);
    const bool isQualified = random_.chance(25);
    const Type type = isQualified ? value.type.attribute().inNamespace("urn:a") : value.type.attribute();
    // The value stands between apostrophes, so the texts from characterData() must not contain
    // one.
    return {
        name,
        {type,
         [=](Random& random) { return Content{(isQualified ? " a:" : " ") + name + "='" + value.write(random).text + "'"}; }},
        random_.chance(40)};
}

// Never with VYR_EXER_RAW_COPY: what that keeps depends on the blocks of the input.
RandomSchema::Member RandomSchema::wildcard()
{
    keepsXml_ = true;
    // With room for all declarations in force.
    Type text = random_.chance(70) ? table_.utf8String().as<char*>() : table_.utf8String().as<Varying<char, 1000>>();
    text = text.anyElement(random_.chance(50) ? Namespaces{} : Namespaces::except({"", "urn:a"}));
    // Both samples satisfy either form of the wildcard, as urn:z and urn:y are not among the
    // excluded namespaces. The second declares its prefix itself, because document() does not.
    Part part = samples(text, {"<z:any/>", "<y:any xmlns:y='urn:y' p='1'>text<b/></y:any>"});
    part.elements.emplace_back(anyName);
    return {freshName(), part};
}

// ---- Memory ----

Type RandomSchema::structure(Asn1 kind, const std::vector<Member>& members, bool isExtensible)
{
    const bool isChoice = kind == Asn1::choice;
    Shape& shape = shapes_.emplace_back(Shape{Form::structure, 8, static_cast<std::uint16_t>(isChoice ? 2 : 4)});
    std::vector<Field> fields;
    // Components follow one another, while alternatives share offset 8. An int32_t and then a
    // pointer lie at 8 and 16 in a sequence of 24 bytes, but both at 8 in a choice of 16.
    const auto place = [&](Field& field, std::size_t size) {
        field.offset = isChoice ? 8 : shape.size;
        shape.size = std::max(shape.size, field.offset + aligned(size));
    };
    bool isMarked = !isExtensible;
    for (const Member& member : members) {
        // The first addition puts the marker before itself, and exchange() sees to it that no
        // second one follows. A type that is not extensible starts out as marked and so gets none.
        if (member.isAddition && !std::exchange(isMarked, true)) fields.push_back(table_.more());
        Field field;
        field.name = member.name;
        field.flags = VYR_FIELD_NAMED | (member.isOptional ? VYR_FIELD_OPTIONAL : 0);
        field.type = member.part.type;
        // The bit follows the index in fields, where the marker counts too: with one component and
        // the marker before it, an addition has index 2 and bit 0x20000000. The index must stay
        // below 32. An addition in a choice needs no bit, since being chosen shows its presence.
        if (member.isOptional || (member.isAddition && !isChoice)) field.presence = Presence{0x80000000U >> fields.size()};
        if (member.hasDefault) {
            // The default must have the form of the field in memory. A field that is a pointer
            // takes the bytes of a pointer to 7, any other the bytes of 7 itself.
            const bool isPointer = field.type->isPointer || field.type->shape->form == Form::pointer;
            isPointer ? field.setDefault(&heldByDefault, sizeof heldByDefault) : field.setDefault(&byDefault, sizeof byDefault);
            field.flags |= VYR_FIELD_DEFAULT;
            if (isPointer && !isExtensible) field.presence.reset();
        }
        place(field, field.type->isPointer ? sizeof(void*) : field.type->shape->size);
        fields.push_back(std::move(field));
    }
    if (!isMarked) fields.push_back(table_.more());
    keepsXml_ |= isExtensible && keepsUnknown_;
    if (isExtensible) {
        Field unknown;
        if (keepsUnknown_)
            unknown = isChoice ? Field{table_.unknown(&Unknown::alternative)} : Field{table_.unknown(&Unknown::additions)};
        // Room is taken even if nothing unknown is kept, so the size of the structure does not
        // depend on keepsUnknown_.
        place(unknown, isChoice ? sizeof(UnknownAlternative) : sizeof(void*)); // in every variant
        if (keepsUnknown_) fields.push_back(std::move(unknown));
    }
    // Offsets and presence bits are settled by now, so leaving out an addition does not shift the
    // fields behind it.
    variant_.dropAdditions(fields, random_);
    // 16 and 17 are the universal tags of SEQUENCE and SET; a CHOICE has no tag of its own.
    const int tag = isChoice ? 0 : kind == Asn1::set ? 17 : 16;
    return table_.structure(kind, tag, "T" + std::to_string(++names_), shape).fields(std::move(fields));
}

Type RandomSchema::listOf(const Type& element, const std::string& elementName)
{
    // Shapes point to one another, and this one must stay valid while another is added below.
    // shapes_ must therefore not move its elements when it grows.
    const Shape* const held =
        element.isPointer ? &shapes_.emplace_back(Shape{Form::pointer, sizeof(void*), 0, 0, 0, element.shape}) : element.shape;
    const Shape forms[] = {
        {Form::counted, 16, 4, 8, 0, held},
        {Form::list, sizeof(void*), 0, aligned(sizeof(void*)), 0, held},
        {Form::headedList, sizeof(ListHeader<int>), 4, aligned(2 * sizeof(void*)), 0, held},
        {Form::varying, 8 + aligned(6 * held->size), 4, 8, 6, held},
    };
    // The varying form holds six elements in place: for an element of 4 bytes, 8 + 24 = 32 bytes.
    // Nested lists would multiply that each time, so from 200 bytes on the draw leaves out this
    // last form.
    return table_.sequenceOf(element, elementName).heldIn(shapes_.emplace_back(forms[random_.below(held->size < 200 ? 4 : 3)]));
}

Type RandomSchema::perhapsBehindPointer(const Type& type)
{
    if (random_.chance(75)) return type;
    return type.heldIn(shapes_.emplace_back(Shape{Form::pointer, sizeof(void*), 0, 0, 0, type.shape}));
}

// Types draw on the same counter, so no number is used twice. "same" cannot clash with these
// names, which have only digits behind the n.
std::string RandomSchema::freshName() { return "n" + std::to_string(++names_); }

} // namespace vyr::fuzz

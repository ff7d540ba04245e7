/*
 * Checks, with GoogleTest, the control tables that a TableBuilder makes from ASN.1 descriptions
 * paired with C++ types. Most tests describe a type on a fresh builder, ask entry() for its record
 * and table() for the whole, then follow indexes from the record into the shared arrays of fields,
 * tags, values and types. Expected offsets and sizes are taken from the compiler or written as
 * multiples of the pointer size where pointers are involved, so they follow the platform's layout.
 * Small readers turn packed tag lists into vectors that can be compared. The last test expects
 * descriptions to be refused with a telling message.
 */
#include "tests/support/table_builder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>
#include <span>

#include "core/table/kind.hpp"

namespace vyr::test {
namespace {

struct Person
{
    // The masks count from the top bit of present: 0x80 is reported as presence bit 0 and 0x40 as
    // bit 1. children has no mask, and its field carries -1 instead of a bit number.
    static constexpr std::uint8_t agePresent = 0x80;
    static constexpr std::uint8_t nickPresent = 0x40;

    std::uint8_t present;
    Counted<char> name;
    std::int32_t age;
    // Eight characters, the upper limit in the description below, and the terminating NUL.
    char nick[9];
    Node<Person>* children;
};

using Tags = std::vector<std::uint16_t>;

// A list in the tag table: its length, then the tags.
Tags tagList(const VyrControlTable& table, std::size_t index)
{
    const std::uint16_t* const list = table.tags + index;
    // Pointers don't convert to std::uint16_t, so the braces pick the vector's iterator-range
    // constructor. Stored as 2, 0x8002, 2, a list starts with its length and gives {0x8002, 2}.
    return {list + 1, list + 1 + list[0]};
}

using Pairs = std::vector<std::pair<int, int>>;

// Reads a list that is led by the number of pairs, not of values: 2, 0x8000, 1, 0x8001, 2 becomes
// {0x8000, 1}, {0x8001, 2}. A pair holds a tag and the one-based number of the component,
// alternative or PDU it leads to. Index 0 stands for no list and gives an empty result.
Pairs lookupList(const VyrControlTable& table, std::size_t index)
{
    Pairs pairs;
    if (index == 0) return pairs;
    const std::uint16_t* const list = table.tags + index;
    for (int i = 0; i < list[0]; ++i) pairs.emplace_back(list[1 + 2 * i], list[2 + 2 * i]);
    return pairs;
}

// The slot holds the address of NUL-terminated text, which the string_view constructor measures.
// Pass only fields that have a name: when an unnamed field has a default, this same slot holds the
// default.
std::string_view nameAt(const VyrControlTable& table, const VyrFieldEntry& field)
{
    return reinterpret_cast<const char*>(table.values[field.valueSlot]);
}

TEST(TableBuilder, placesComponentsWhereTheStructHasThem)
{
    TableBuilder t;
    // The type is declared before its components because children refers back to it; fields() then
    // completes the same type.
    const Type person = t.sequence<Person>("Person");
    person.fields({
        t.field("name", t.utf8String(), &Person::name),
        t.field("age", t.integer().range(0, 120), &Person::age).optional(Person::agePresent),
        t.field("nick", t.ia5String().size(1, 8), &Person::nick).optional(Person::nickPresent),
        t.field("children", t.sequenceOf(person), &Person::children).optional(),
    });
    // This reference is kept across the call of pdu(). The last check compares its address with an
    // entry of the finished table, so it would also notice an entry that had moved or been made
    // twice.
    const VyrTypeEntry& type = t.entry(person);
    const VyrControlTable& table = t.pdu(person).table();

    EXPECT_EQ(type.kind, VYR_KIND_SEQUENCE);
    EXPECT_EQ(type.size, sizeof(Person));
    // For a structure lenWidth is the width of the leading present member, one octet here.
    EXPECT_EQ(type.lenWidth, 1);
    EXPECT_EQ(type.count, 4u);
    EXPECT_STREQ(type.name, "Person");
    // 16 is the universal tag of SEQUENCE.
    EXPECT_EQ(tagList(table, type.tagIndex), Tags{16});

    const std::span fields{table.fields + type.index, type.count};
    EXPECT_EQ(nameAt(table, fields[1]), "age");
    EXPECT_EQ(fields[0].offset, offsetof(Person, name));
    EXPECT_EQ(fields[1].offset, offsetof(Person, age));
    EXPECT_EQ(fields[1].presenceBit, 0);
    EXPECT_EQ(fields[2].presenceBit, 1);
    EXPECT_EQ(fields[3].presenceBit, -1);

    const VyrTypeEntry& name = table.types[fields[0].type];
    EXPECT_EQ(name.kind, VYR_KIND_CHAR_STRING_UNBND);
    EXPECT_EQ(name.dataOffset, offsetof(Counted<char>, elements));

    const VyrTypeEntry& children = table.types[fields[3].type];
    EXPECT_EQ(children.kind, VYR_KIND_SEQUENCE_OF_LINK);
    EXPECT_EQ(children.dataOffset, offsetof(Node<Person>, element));
    EXPECT_EQ(&table.types[children.index], &type) << "a type that contains itself has one entry";
}

// ---- Every kind, in every C++ type that holds it ----

constexpr std::uint32_t P = sizeof(void*);

// One row of expectations for the table entry of type. Rows that end after count keep bound at -1,
// which is what an entry without a bound has. A bound of 0, as for structures, is a different
// statement and has to be written out.
struct Kind
{
    int kind;
    Type type;
    std::uint32_t size, lenWidth, dataOffset, count;
    std::int32_t bound = -1;
};

// The room brings the size to 4 while present alone gives a lenWidth of 1, so an entry that mixed
// up the two would not match.
struct Empty
{
    std::uint8_t present;
    std::uint8_t room[3];
};

// Two octets of padding follow choice, as the 32-bit number needs an aligned place. Hence lenWidth
// 2, dataOffset 4 and size 8 in the CHOICE row.
struct One
{
    std::uint16_t choice;
    std::int32_t number;
};

std::vector<Kind> kinds(TableBuilder& t)
{
    const Type text = t.ia5String();
    const Type bits = t.bitString();
    const Type octets = t.octetString();
    const Type oid = t.objectIdentifier();
    // Neither the list nor its element has a C++ type yet; as() supplies both. With
    // as<Node<Number>*>() the element becomes a std::int16_t, which shows as 2 in the count
    // column, and with Counted<Number*, Octet> it becomes a pointer and shows as P.
    const Type list = t.sequenceOf(t.integer());
    const Type set = t.setOf(t.integer());
    const Type one = t.enumerated({{"one", 1}});
    using Octet = std::uint8_t;
    using Number = std::int16_t;
    // What a column means depends on the kind. A bound counts bits for BIT STRING, so three octets
    // of room give 24, but octets for OCTET STRING, where five give 5. A plain pointer is measured
    // by what it leads to, so char* has size 1 and Empty* size 4, while a pointer to a list node
    // has size P. Sizes include padding: a 16-bit length and three octets take 6. In the
    // CONTAINING row lenWidth is a PDU number, not a width.
    return {
        {VYR_KIND_INTEGER, t.integer().as<std::int16_t>(), 2, 2, 0, 0},
        {VYR_KIND_INTEGER_UNSIGNED, t.integer().as<std::uint64_t>(), 8, 8, 0, 0},
        {VYR_KIND_HUGE_INTEGER, t.integer().as<Counted<Octet>>(), 2 * P, 4, P, 0},
        {VYR_KIND_ENUMERATED, one.as<std::int8_t>(), 1, 1, 0, 0},
        {VYR_KIND_ENUMERATED_UNSIGNED, one.as<std::uint32_t>(), 4, 4, 0, 0},
        {VYR_KIND_BOOLEAN, t.boolean().as<bool>(), 1, 1, 0, 0},
        {VYR_KIND_NULL, t.null().as<char>(), 1, 0, 0, 0},
        {VYR_KIND_REAL, t.real().as<double>(), 8, 8, 0, 0},
        {VYR_KIND_REAL, t.real().as<float>(), 4, 4, 0, 0},
        {VYR_KIND_REAL_DECIMAL, t.real().as<char[20]>(), 20, P, 0, 0, 20},
        {VYR_KIND_REAL_MIXED, t.real().as<MixedReal>(), 16, 2, 8, 0},

        {VYR_KIND_BIT_STRING_INT, bits.as<std::uint16_t>(), 2, 2, 0, 0, 16},
        {VYR_KIND_BIT_STRING_PAD, bits.size(12).as<Octet[2]>(), 2, 4, 0, 0, 12},
        {VYR_KIND_BIT_STRING_UNBND, bits.as<Counted<Octet, std::uint16_t>>(), 2 * P, 2, P, 0},
        {VYR_KIND_BIT_STRING_VARYING, bits.as<Varying<Octet, 3, std::uint16_t>>(), 6, 2, 2, 0, 24},
        {VYR_KIND_BIT_STRING_LINK_UNBND, bits.as<Node<Counted<Octet>>*>(), P, 4, 2 * P, 0},
        {VYR_KIND_BIT_STRING_LINK_VARYING, bits.as<Node<Varying<Octet, 4>>*>(), P, 4, P + 4, 0, 32},
        {VYR_KIND_BIT_STRING_DLINK_UNBND, bits.as<DoubleNode<Counted<Octet>>*>(), P, 4, 3 * P, 0},
        {VYR_KIND_BIT_STRING_DLINK_VARYING, bits.as<DoubleNode<Varying<Octet, 4>>*>(), P, 4, 2 * P + 4, 0, 32},

        {VYR_KIND_OCTET_STRING_UNBND, octets.as<Counted<Octet>>(), 2 * P, 4, P, 0},
        {VYR_KIND_OCTET_STRING_VARYING, octets.as<Varying<Octet, 5, Octet>>(), 6, 1, 1, 0, 5},
        {VYR_KIND_OCTET_STRING_LINK_UNBND, octets.as<Node<Counted<Octet>>*>(), P, 4, 2 * P, 0},
        {VYR_KIND_OCTET_STRING_LINK_VARYING, octets.as<Node<Varying<Octet, 4>>*>(), P, 4, P + 4, 0, 4},
        {VYR_KIND_OCTET_STRING_DLINK_UNBND, octets.as<DoubleNode<Counted<Octet>>*>(), P, 4, 3 * P, 0},
        {VYR_KIND_OCTET_STRING_DLINK_VARYING, octets.as<DoubleNode<Varying<Octet, 4>>*>(), P, 4, 2 * P + 4, 0, 4},

        {VYR_KIND_CHAR_STRING_PAD, text.padded().as<char[5]>(), 5, 4, 0, 7, 5},
        {VYR_KIND_CHAR_STRING_VARYING, text.as<Varying<char, 4>>(), 8, 4, 4, 7, 4},
        {VYR_KIND_CHAR_STRING_NLLTRM, text.as<char[5]>(), 5, 4, 0, 7, 5},
        {VYR_KIND_CHAR_STRING_NLLTRM, text.as<char*>(), 1, 4, 0, 7},
        {VYR_KIND_CHAR_STRING_UNBND, text.as<Counted<char>>(), 2 * P, 4, P, 7},
        {VYR_KIND_CHAR_STRING_LINK_VARYING, text.as<Node<Varying<char, 4>>*>(), P, 4, P + 4, 7, 4},
        {VYR_KIND_CHAR_STRING_LINK_NLLTRM, text.as<Node<char[8]>*>(), P, 4, P, 7, 8},
        {VYR_KIND_CHAR_STRING_LINK_UNBND, text.as<Node<Counted<char>>*>(), P, 4, 2 * P, 7},
        {VYR_KIND_CHAR_STRING_DLINK_VARYING, text.as<DoubleNode<Varying<char, 4>>*>(), P, 4, 2 * P + 4, 7, 4},
        {VYR_KIND_CHAR_STRING_DLINK_NLLTRM, text.as<DoubleNode<char[8]>*>(), P, 4, 2 * P, 7, 8},
        {VYR_KIND_CHAR_STRING_DLINK_UNBND, text.as<DoubleNode<Counted<char>>*>(), P, 4, 3 * P, 7},
        {VYR_KIND_BMP_STRING, t.bmpString().as<Counted<char16_t>>(), 2 * P, 4, P, 16},
        {VYR_KIND_UNIVERSAL_STRING, t.universalString().as<Counted<char32_t>>(), 2 * P, 4, P, 32},

        {VYR_KIND_ANY_VARYING, t.any().as<Varying<Octet, 4>>(), 8, 4, 4, 0, 4},
        {VYR_KIND_ANY_UNBND, t.any().as<Counted<Octet>>(), 2 * P, 4, P, 0},
        {VYR_KIND_ANY_LINK, t.any().as<Node<Counted<Octet>>*>(), P, 4, 2 * P, 0},
        {VYR_KIND_ANY_DLINK, t.any().as<DoubleNode<Counted<Octet>>*>(), P, 4, 3 * P, 0},
        {VYR_KIND_OPEN_TYPE, t.openType().as<VyrOpenTypeValue>(), 8 + 2 * P, 4, 0, 0},
        {VYR_KIND_OPEN_TYPE_REF_A, t.deferred(t.integer().as<int>()).as<VyrOpenTypeValue>(), 8 + 2 * P, 4, 0, 0},
        {VYR_KIND_OPEN_TYPE_REF_B, t.deferred(t.integer().as<int>(), 65).as<VyrOpenTypeValue>(), 8 + 2 * P, 4, 0, 0},

        {VYR_KIND_SET_OF_ARRAY, set.as<Varying<Number, 3>>(), 12, 4, 4, 2, 3},
        {VYR_KIND_SET_OF_LINK, set.as<Node<Number>*>(), P, 4, P, 2},
        {VYR_KIND_SET_OF_UNBND, set.as<Counted<Number>>(), 2 * P, 4, P, 2},
        {VYR_KIND_SET_OF_DLINK, set.as<DoubleNode<Number>*>(), P, 4, 2 * P, 2},
        {VYR_KIND_SET_OF_DLINK_HDR, set.as<ListHeader<Number>>(), 3 * P, 4, 2 * P, 2},
        {VYR_KIND_SEQUENCE_OF_ARRAY, list.as<Trailing<Number>*>(), 8, 4, 4, 2},
        {VYR_KIND_SEQUENCE_OF_LINK, list.as<Node<Number>*>(), P, 4, P, 2},
        {VYR_KIND_SEQUENCE_OF_UNBND, list.as<Counted<Number*, Octet>>(), 2 * P, 1, P, P},
        {VYR_KIND_SEQUENCE_OF_DLINK, list.as<DoubleNode<Number>*>(), P, 4, 2 * P, 2},
        {VYR_KIND_SEQUENCE_OF_DLINK_HDR, list.as<ListHeader<Number>>(), 3 * P, 4, 2 * P, 2},

        {VYR_KIND_OBJID_ARRAY, oid.as<Varying<std::uint32_t, 9, std::uint16_t>>(), 40, 4, 4, 4, 9},
        {VYR_KIND_OBJID_LINK, oid.as<Node<std::uint16_t>*>(), P, 2, P, 2},
        {VYR_KIND_OBJID_UNBND, oid.as<Counted<std::uint32_t, std::uint16_t>>(), 2 * P, 4, P, 4},
        {VYR_KIND_OBJID_ENCODED, oid.as<Counted<Octet>>(), 2 * P, 4, P, 0},
        {VYR_KIND_OBJID_ENCODED, oid.as<Varying<Octet, 10, std::uint16_t>>(), 12, 2, 2, 0, 10},
        {VYR_KIND_RELATIVE_OID_ENCODED, t.relativeOid().as<Counted<Octet>>(), 2 * P, 4, P, 0},

        {VYR_KIND_UTCTIME, t.utcTime().as<VyrTimeStruct>(), 18, 0, 0, 0},
        {VYR_KIND_GENERALIZEDTIME, t.generalizedTime().as<VyrTimeStruct>(), 18, 0, 0, 0},
        {VYR_KIND_CHAR_STRING_NLLTRM, t.utcTime().as<char[20]>(), 20, 4, 0, 8, 20},
        {VYR_KIND_TIME, t.date().as<char*>(), 1, 4, 0, 7},

        {VYR_KIND_SEQUENCE, t.sequence<Empty>("", {}), 4, 1, 0, 0, 0},
        {VYR_KIND_SET, t.set<Empty>("", {}), 4, 1, 0, 0, 0},
        {VYR_KIND_EMBEDDED_PDV, t.embeddedPdv<Empty>("").fields({}), 4, 1, 0, 0, 0},
        {VYR_KIND_CHARACTER_STRING, t.characterString<Empty>("").fields({}), 4, 1, 0, 0, 0},
        {VYR_KIND_CHOICE, t.choice<One>("", {t.field("", t.integer(), &One::number)}), 8, 2, 4, 1, 0},
        {VYR_KIND_CONTAINING, t.containing(octets, t.integer().as<int>()).as<Contained<int>>(), 3 * P, 1, 0, 2},
        {VYR_KIND_OBJECT_FIELD, t.objectField(t.objectClass<Empty>("").fields({})).as<Empty*>(), 4, 1, 0, 0, 0},
        {VYR_KIND_TYPE_FIELD, t.typeField().as<std::uint16_t>(), 2, 0, 0, 0},
    };
}

// Starts from the set of kinds to which kindInfo gives a family and strikes out those that a row
// covers. What is left at the end has no row, so a new kind with a family needs one in kinds() as
// well. Several rows for one kind do no harm, as erasing a second time has no effect.
TEST(TableBuilder, describesEveryKind)
{
    TableBuilder t;
    std::set<int> missing;
    for (int kind = 0; kind < VYR_KIND_SKIPPED; ++kind)
        if (kindInfo(static_cast<std::uint32_t>(kind)).family != Family::none) missing.insert(kind);

    for (const Kind& expected : kinds(t)) {
        // The comparisons alone would print two numbers without saying which row they belong to.
        SCOPED_TRACE("kind " + std::to_string(expected.kind));
        const VyrTypeEntry& entry = t.entry(expected.type);
        EXPECT_EQ(entry.kind, static_cast<std::uint32_t>(expected.kind));
        EXPECT_EQ(entry.size, expected.size);
        EXPECT_EQ(entry.lenWidth, expected.lenWidth);
        EXPECT_EQ(entry.dataOffset, expected.dataOffset);
        EXPECT_EQ(entry.count, expected.count);
        EXPECT_EQ(entry.bound, expected.bound);
        missing.erase(expected.kind);
    }
    EXPECT_THAT(missing, ::testing::IsEmpty());
}

struct Numbers
{
    std::uint8_t present;
    std::int32_t a, b, c, d, e;
};

// Each position's list names what may come there: the component itself and, as long as they may be left out, those behind it.
TEST(TableBuilder, listsTagsForEachPosition)
{
    TableBuilder t;
    t.automaticTags();
    // The two more() marks enclose the additions c and d, while a, b and e belong to the root. c
    // has a presence bit without being optional, so no list offers d in its place: either c comes
    // next or the additions are missing altogether.
    const Type type = t.sequence<Numbers>("Numbers").fields({
        t.field("a", t.integer(), &Numbers::a).optional(0x80),
        t.field("b", t.integer(), &Numbers::b),
        t.more(),
        t.field("c", t.integer(), &Numbers::c).present(0x40),
        t.field("d", t.integer(), &Numbers::d).optional(0x20),
        t.more(),
        t.field("e", t.integer(), &Numbers::e),
    });
    const VyrTypeEntry& entry = t.entry(type);
    const VyrControlTable& table = t.table();
    // subKind leads to an array with one entry for each component, and each entry is in turn the
    // index of a list in the same tag array. Pairs within a list are in ascending order of tags,
    // not of components, so e with 0x8002 stands ahead of c with 0x8003.
    const std::uint16_t* const positions = table.tags + entry.subKind;
    constexpr int a = 0x8000, b = 0x8001, e = 0x8002, c = 0x8003, d = 0x8004; // additions are numbered last

    EXPECT_EQ(lookupList(table, positions[0]), (Pairs{{a, 1}, {b, 2}}));
    EXPECT_EQ(lookupList(table, positions[1]), (Pairs{{b, 2}}));
    EXPECT_EQ(lookupList(table, positions[2]), (Pairs{{e, 5}, {c, 3}})) << "an older version sends no additions at all";
    EXPECT_EQ(lookupList(table, positions[3]), (Pairs{{e, 5}, {d, 4}}));
    EXPECT_EQ(lookupList(table, positions[4]), (Pairs{{e, 5}}));
    EXPECT_EQ(positions[5], 5) << "newer additions come before e";
    // Without a slot for the insertion point, the first list could start right behind the five
    // component positions, at subKind + count. That it starts elsewhere shows that the slot read
    // above is really there.
    EXPECT_NE(positions[0], entry.subKind + entry.count) << "so decoders know that the insertion point is there";
}

// An untagged CHOICE begins with the tag of any alternative, an open type with any tag.
TEST(TableBuilder, findsUntaggedComponentsByWhatTheyBeginWith)
{
    struct Inner
    {
        std::uint16_t choice;
        union
        {
            bool flag;
            std::int32_t number;
        };
    };
    struct Outer
    {
        std::uint8_t present;
        Inner inner;
        std::int32_t tagged;
        VyrOpenTypeValue open;
    };
    TableBuilder t;
    // The alternatives keep their universal tags, 1 for BOOLEAN and 2 for INTEGER, and an encoding
    // of the CHOICE begins with one of them.
    const Type inner =
        t.choice<Inner>("Inner", {t.field("flag", t.boolean(), &Inner::flag), t.field("number", t.integer(), &Inner::number)});
    // The application tag keeps tagged apart from the INTEGER alternative of inner. Without it
    // both would begin with tag 2 at the first position, where either may come.
    const Type outer = t.sequence<Outer>("Outer").fields({
        t.field("inner", inner, &Outer::inner).optional(0x80),
        t.field("tagged", t.integer().implicitTag(Tag::application(5)), &Outer::tagged).optional(0x40),
        t.field("open", t.openType(), &Outer::open),
    });
    const VyrTypeEntry& choice = t.entry(inner);
    const VyrTypeEntry& sequence = t.entry(outer);
    const VyrControlTable& table = t.table();

    EXPECT_EQ(choice.dataOffset, offsetof(Inner, flag));
    EXPECT_EQ(tagList(table, choice.tagIndex), Tags{});
    EXPECT_EQ(lookupList(table, choice.subKind), (Pairs{{1, 1}, {2, 2}}));
    // As inner and tagged may be absent, the first position admits open too. Tag 0 stands for any
    // tag and leads to component 3, tags 1 and 2 both lead to the CHOICE as component 1, and
    // 0x4005 is application tag 5, with the class in the top two bits.
    EXPECT_EQ(lookupList(table, table.tags[sequence.subKind]), (Pairs{{0, 3}, {1, 1}, {2, 1}, {0x4005, 2}}));
}

TEST(TableBuilder, tagsTypes)
{
    struct Case
    {
        const char* what;
        Type type;
        Tags tags;
    };
    TableBuilder t;
    const Type number = t.integer().as<int>();
    const Type open = t.openType().as<VyrOpenTypeValue>();
    // Gives the deferred cases an outer tag of their own: 0x8007 stays in place under an explicit
    // tag 1 but gives way to an implicit one.
    const Type tagged = number.explicitTag(7);
    // Expected tags run from the outermost inwards. An explicit tag goes in front, while an
    // implicit one replaces the outermost, so 0x8001, 2 becomes 0x8002, 2. An open type has no tag
    // to replace, and there an implicit tag is simply added.
    const Case cases[] = {
        {"none of its own", number, {2}},
        {"implicit", number.implicitTag(1), {0x8001}},
        {"explicit", number.explicitTag(Tag::privateUse(1)), {0xC001, 2}},
        {"implicit on explicit", number.explicitTag(1).implicitTag(2), {0x8002, 2}},
        {"implicit on what has none", open.implicitTag(3), {0x8003}},
        {"deferred", t.deferred(tagged).as<VyrOpenTypeValue>(), {0x8007, 2}},
        {"deferred, explicit", t.deferred(tagged).as<VyrOpenTypeValue>().explicitTag(1), {0x8001, 0x8007, 2}},
        {"deferred, implicit", t.deferred(tagged).as<VyrOpenTypeValue>().implicitTag(1), {0x8001, 2}},
    };
    for (const Case& one : cases) {
        const VyrTypeEntry& entry = t.entry(one.type);
        EXPECT_EQ(tagList(t.table(), entry.tagIndex), one.tags) << one.what;
        // Bit 0: the implicit tag stands in place of one that the held encoding has.
        const bool replaces = one.what == std::string_view{"deferred, implicit"};
        EXPECT_EQ(entry.dataOffset, replaces ? 1 : 0) << one.what;
    }
}

TEST(TableBuilder, listsPdusByTagWhileTheyCanBeToldApart)
{
    TableBuilder t;
    // noPdu() uses up number 2 without a type, so bool becomes PDU 3. pduMap counts from zero,
    // which puts the gap at pduMap[1].
    t.pdu(t.integer().as<int>()).noPdu().pdu(t.boolean().as<bool>());
    const VyrControlTable& apart = t.table();
    EXPECT_EQ(lookupList(apart, apart.pduTagList), (Pairs{{1, 3}, {2, 1}}));
    EXPECT_EQ(apart.pduCount, 3);
    EXPECT_EQ(apart.pduMap[1], VYR_NO_TYPE);
    EXPECT_EQ(t.pduNumber(shapeOf<bool>), 3);

    // A short is an INTEGER like the first PDU, so tag 2 would now lead to two PDUs. The negative
    // index says that there is no list by tag.
    EXPECT_LT(t.pdu(t.integer().as<short>()).table().pduTagList, 0);
}

// ---- Extension additions ----

struct Grown
{
    std::uint16_t present;
    std::int32_t a, b, c, d, e, f;
    UnknownAdditions* unknown;
};

TEST(TableBuilder, marksAdditionsAndGroups)
{
    TableBuilder t;
    t.automaticTags();
    // Makes an addition whose presence bit is counted from the top of the 16-bit present: bit 0 is
    // 0x8000 and bit 3 is 0x1000.
    const auto number = [&t](const char* name, std::int32_t Grown::*member, int bit) {
        return t.field(name, t.integer(), member).present(0x8000 >> bit);
    };
    const Type grown = t.sequence<Grown>("Grown").fields({
        t.field("a", t.integer(), &Grown::a),
        t.more(),
        number("b", &Grown::b, 0),
        t.group({number("c", &Grown::c, 1), number("d", &Grown::d, 2).optional()}),
        t.group({number("e", &Grown::e, 3)}),
        number("f", &Grown::f, 4),
        t.unknown(&Grown::unknown),
    });
    const VyrTypeEntry& entry = t.entry(grown);
    const VyrControlTable& table = t.table();

    std::vector<int> flags;
    // The mask keeps three bits. 0x01 is set for d, which is optional, and for the holder of
    // unknown additions. 0x80 is set for members of a group. Within groups 0x08 alternates, so c
    // and d have 0x88 but e has 0x80, and the border between the two groups stays visible. Outside
    // groups 0x08 marks a lone addition, such as b or f.
    for (const VyrFieldEntry& field : std::span{table.fields + entry.index, entry.count}) flags.push_back(field.flags & 0x89);
    EXPECT_EQ(flags, (std::vector<int>{0, 0x08, 0x88, 0x89, 0x80, 0x08, 0x09})) << "neighbouring groups carry different marks";
    // Six components come before the holder of unknown additions, so 6 is also the holder's
    // zero-based place, which is used below to fetch its type.
    EXPECT_EQ(entry.bound, 6);
    EXPECT_EQ(entry.flags & (VYR_TYPE_EXTENSIBLE | VYR_TYPE_ADDITIONS), VYR_TYPE_EXTENSIBLE | VYR_TYPE_ADDITIONS);
    // The holder counts as a component as well, so the end lies behind seven of them and has the
    // one-based number 8.
    EXPECT_EQ(table.tags[entry.subKind + entry.count], 8) << "the insertion point at the end";
    EXPECT_TRUE(table.flags & VYR_TABLE_KEEP_UNKNOWN);

    const VyrTypeEntry& holder = table.types[table.fields[entry.index + 6].type];
    EXPECT_EQ(holder.count, 2u);
    EXPECT_EQ(t.extParms()->extensionHolder->index, holder.index);
}

TEST(TableBuilder, namesOneTagAComponentOnRequest)
{
    TableBuilder t;
    t.automaticTags().componentTagsInExtParms();
    // Nothing stands between the two marks: no additions are known, yet there is an insertion
    // point in front of b.
    const Type type = t.sequence<Grown>("Grown").fields({
        t.field("a", t.integer(), &Grown::a).optional(0x8000),
        t.more(),
        t.more(),
        t.field("b", t.integer(), &Grown::b),
    });
    const VyrTypeEntry& entry = t.entry(type);
    EXPECT_NE(entry.dataOffset & 0xF800, 0);
    EXPECT_EQ(entry.dataOffset & 0x7FF, 1) << "components of the root that may be absent";
    // With this option subKind is an index into componentTags, which holds a single tag for each
    // component in place of a list for each position. The insertion point follows the tags, and
    // its 2 is the one-based number of b.
    const std::uint16_t* const tags = t.extParms()->componentTags + entry.subKind;
    EXPECT_EQ((Tags{tags, tags + 3}), (Tags{0x8000, 0x8001, 2}));
}

// ---- Values in the table ----

TEST(TableBuilder, keepsDefaultValuesInEveryForm)
{
    struct Defaults
    {
        std::uint8_t present;
        std::int16_t number;
        char text[4];
        std::int32_t* pointed;
        Node<std::int32_t>* list;
        Node<Counted<char>>* segments;
        std::int32_t zero;
    };
    // The table is expected to lead to these very objects, not to copies. An object whose address
    // is given as a default must therefore live as long as the table is read.
    static std::int32_t seven = 7;
    static Node<std::int32_t> node{nullptr, 8};
    static char letters[] = {'x', 'y'};
    static Node<Counted<char>> segment{nullptr, {2, letters}};

    TableBuilder t;
    t.automaticTags();
    // number, text and zero lie in the structure itself and get a presence bit; the three pointers
    // do without one. text is the only unnamed component, which makes slot() below take its other
    // path.
    const Type type = t.sequence<Defaults>("Defaults")
                          .fields({
                              t.field("number", t.integer(), &Defaults::number).defaultsTo(-3).present(0x80),
                              t.field("text", t.ia5String(), &Defaults::text).defaultsTo({"abc"}).present(0x40).unnamed(),
                              t.field("pointed", t.integer(), &Defaults::pointed).defaultsTo(&seven),
                              t.field("list", t.sequenceOf(t.integer()), &Defaults::list).defaultsTo(&node),
                              t.field("segments", t.ia5String(), &Defaults::segments).defaultsTo(&segment),
                              t.field("zero", t.integer(), &Defaults::zero).defaultsToZero().present(0x20),
                          });
    const VyrTypeEntry& entry = t.entry(type);
    const VyrControlTable& table = t.table();
    // Finds the default of a component: a name takes the first value slot and moves the default to
    // the second. EXPECT_EQ is needed here, as ASSERT_EQ returns without a value and would not
    // compile in a lambda that returns one.
    const auto slot = [&](int component) {
        const VyrFieldEntry& field = table.fields[entry.index + component];
        EXPECT_EQ(field.flags & 5, 5);
        return table.values[field.valueSlot + (field.flags & VYR_FIELD_NAMED ? 1 : 0)];
    };
    EXPECT_EQ(*reinterpret_cast<std::int16_t*>(slot(0)), -3);
    EXPECT_STREQ(reinterpret_cast<char*>(slot(1)), "abc");
    EXPECT_EQ(reinterpret_cast<std::int32_t*>(slot(2)), &seven) << "the slot is the pointer";
    EXPECT_EQ(reinterpret_cast<Node<std::int32_t>*>(slot(3)), &node);
    EXPECT_EQ(*reinterpret_cast<Node<Counted<char>>**>(slot(4)), &segment) << "the slot points to the pointer";
    // Zero needs no stored value, so the slot itself is 0 and not an address.
    EXPECT_EQ(slot(5), 0u);
}

TEST(TableBuilder, listsEnumeratorsByValue)
{
    TableBuilder t;
    // The enumerators are given out of order and must come back sorted by value, with the names in
    // step with the numbers.
    const VyrTypeEntry& entry = t.entry(t.enumerated({{"two", 2}, {"one", 1}}, {{"nine", 9}}).as<std::int8_t>());
    const std::uintptr_t* slot = t.table().values + entry.index;
    EXPECT_EQ(slot[0], 2u);
    const auto* numbers = reinterpret_cast<const std::int32_t*>(slot[1]);
    EXPECT_EQ((std::vector<std::int32_t>{numbers, numbers + 2}), (std::vector<std::int32_t>{1, 2}));
    EXPECT_STREQ(reinterpret_cast<const char*>(slot[2]), "one");

    // Skips the root's list: the count, the address of the numbers and two names make four slots.
    // The additions follow in the same form.
    slot += 4;
    EXPECT_TRUE(entry.flags & VYR_TYPE_EXTENSION_ENUM);
    EXPECT_EQ(slot[0], 2u) << "the last one stands for all others";
    numbers = reinterpret_cast<const std::int32_t*>(slot[1]);
    EXPECT_EQ(numbers[0], 9);
    // 127 is the greatest std::int8_t, the type that the enumeration was given above.
    EXPECT_EQ(numbers[1], 127) << "it must fit the value";
}

// ---- Types of types ----

TEST(TableBuilder, describesContainedTypes)
{
    TableBuilder t;
    const Type inner = t.integer().as<std::int16_t>();
    // The tag is that of the container, 3 for BIT STRING. bound and lenWidth have other uses in
    // this kind: they hold the encoding rules and the PDU number of the contained type, although
    // pdu() was not called for it.
    const VyrTypeEntry& entry = t.entry(t.containing(t.bitString(), inner, VYR_DER).as<Contained<std::int16_t>>());
    const VyrControlTable& table = t.table();
    EXPECT_EQ(entry.kind, VYR_KIND_CONTAINING);
    EXPECT_EQ(entry.bound, VYR_DER);
    EXPECT_EQ(entry.lenWidth, t.pduNumber(inner));
    EXPECT_EQ(tagList(table, entry.tagIndex), Tags{3});
    // Must stop the test on failure, since the second part is read below and exists only if the
    // count is 2.
    ASSERT_EQ(entry.count, 2u);

    const VyrFieldEntry* const parts = table.fields + entry.index;
    EXPECT_EQ(table.types[parts[0].type].kind, VYR_KIND_BIT_STRING_UNBND);
    EXPECT_EQ(parts[1].offset, offsetof(Contained<std::int16_t>, decoded));
    EXPECT_EQ(&table.types[parts[1].type], &t.entry(inner)) << "the pointer leads to a value like that of a PDU";

    // Counted has no place for a decoded value, so only the encoded part is described.
    EXPECT_EQ(t.entry(t.containing(t.octetString(), inner).as<Counted<std::uint8_t>>()).count, 1u) << "no decoded form";
}

// ---- Mistakes in a description ----

TEST(TableBuilder, refusesWhatNoTableCanSay)
{
    // Runs a description on a fresh builder and returns the message of the std::logic_error it
    // ends in. describe() is called inside the try block, so a refusal counts whether it comes
    // while describing or from entry(). If nothing is thrown, the result is "accepted", which
    // matches none of the expected messages.
    const auto reason = [](auto describe) -> std::string {
        TableBuilder t;
        try {
            t.entry(describe(t));
        } catch (const std::logic_error& error) {
            return error.what();
        }
        return "accepted";
    };
    using ::testing::HasSubstr;
    EXPECT_THAT(reason([](TableBuilder& t) { return t.boolean().as<int>(); }), HasSubstr("no kind"));
    // 300 takes two octets, 01 2C, and one unsigned octet ends at 255.
    EXPECT_THAT(reason([](TableBuilder& t) { return t.integer().range(0, 300).as<std::uint8_t>(); }),
                HasSubstr("does not fit"));
    // optional() is given no mask here, and a std::int32_t held in the structure has no null state
    // that could say it is absent.
    EXPECT_THAT(
        reason([](TableBuilder& t) { return t.sequence<Numbers>("N", {t.field("a", t.integer(), &Numbers::a).optional()}); }),
        HasSubstr("N.a may be absent"));
    // Components of a SET may arrive in any order and are told apart by their tags, which two
    // INTEGERs with universal tag 2 don't allow.
    EXPECT_THAT(
        reason([](TableBuilder& t) {
            return t.set<Numbers>("N", {t.field("a", t.integer(), &Numbers::a), t.field("b", t.integer(), &Numbers::b)});
        }),
        HasSubstr("same tag"));
    // The tags differ this time, but tag 1 is described ahead of tag 0.
    EXPECT_THAT(reason([](TableBuilder& t) {
                    return t.set<Numbers>("N", {t.field("a", t.integer().implicitTag(1), &Numbers::a),
                                                t.field("b", t.integer().implicitTag(0), &Numbers::b)});
                }),
                HasSubstr("order of tags"));
}

} // namespace
} // namespace vyr::test

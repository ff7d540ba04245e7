#include "tests/support/table_builder.hpp"

#include <gtest/gtest.h>

#include <span>

namespace vyr::test {
namespace {

struct Person
{
    static constexpr std::uint8_t agePresent = 0x80;
    static constexpr std::uint8_t nickPresent = 0x40;

    std::uint8_t present;
    Counted<char> name;
    std::int32_t age;
    char nick[9];
    Node<Person>* children;
};

using Tags = std::vector<std::uint16_t>;

// A list in the tag table: its length, then the tags.
Tags tagList(const VyrControlTable& table, std::size_t index)
{
    const std::uint16_t* const list = table.tags + index;
    return {list + 1, list + 1 + list[0]};
}

using Pairs = std::vector<std::pair<int, int>>;

Pairs lookupList(const VyrControlTable& table, std::size_t index)
{
    Pairs pairs;
    if (index == 0) return pairs;
    const std::uint16_t* const list = table.tags + index;
    for (int i = 0; i < list[0]; ++i) pairs.emplace_back(list[1 + 2 * i], list[2 + 2 * i]);
    return pairs;
}

std::string_view nameAt(const VyrControlTable& table, const VyrFieldEntry& field)
{
    return reinterpret_cast<const char*>(table.values[field.valueSlot]);
}

TEST(TableBuilder, placesComponentsWhereTheStructHasThem)
{
    TableBuilder t;
    const Type person = t.sequence<Person>("Person");
    person.fields({
        t.field("name", t.utf8String(), &Person::name),
        t.field("age", t.integer().range(0, 120), &Person::age).optional(Person::agePresent),
        t.field("nick", t.ia5String().size(1, 8), &Person::nick).optional(Person::nickPresent),
        t.field("children", t.sequenceOf(person), &Person::children).optional(),
    });
    const VyrTypeEntry& type = t.entry(person);
    const VyrControlTable& table = t.pdu(person).table();

    EXPECT_EQ(type.kind, VYR_KIND_SEQUENCE);
    EXPECT_EQ(type.size, sizeof(Person));
    EXPECT_EQ(type.lenWidth, 1);
    EXPECT_EQ(type.count, 4u);
    EXPECT_STREQ(type.name, "Person");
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
    const std::uint16_t* const positions = table.tags + entry.subKind;
    constexpr int a = 0x8000, b = 0x8001, e = 0x8002, c = 0x8003, d = 0x8004; // additions are numbered last

    EXPECT_EQ(lookupList(table, positions[0]), (Pairs{{a, 1}, {b, 2}}));
    EXPECT_EQ(lookupList(table, positions[1]), (Pairs{{b, 2}}));
    EXPECT_EQ(lookupList(table, positions[2]), (Pairs{{e, 5}, {c, 3}})) << "an older version sends no additions at all";
    EXPECT_EQ(lookupList(table, positions[3]), (Pairs{{e, 5}, {d, 4}}));
    EXPECT_EQ(lookupList(table, positions[4]), (Pairs{{e, 5}}));
    EXPECT_EQ(positions[5], 5) << "newer additions come before e";
    EXPECT_NE(positions[0], entry.subKind + entry.count) << "so decoders know that the insertion point is there";
}

} // namespace
} // namespace vyr::test

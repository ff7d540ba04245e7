// Absent components get their DEFAULT values and stay absent.
#include <gtest/gtest.h>

#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// Every way in which a DEFAULT value lies in the table and in the value.
struct Record
{
    // Nine components have a presence bit here, numbered 0 to 8. The members pointer, list and
    // segments have none: for them a null pointer means absent.
    std::uint32_t present;
    std::int32_t number;
    Varying<std::uint8_t, 8, std::uint16_t> octets;
    Varying<std::uint8_t, 3> bits;
    char text[8];
    Counted<char> pointed;
    Varying<std::int16_t, 3> elements;
    Varying<std::uint32_t, 3, std::uint16_t> arcs;
    std::int32_t* pointer;
    Node<std::int32_t>* list;
    Node<Counted<char>>* segments;
    std::int32_t zero;
    char empty[4];
};

// The members of expected supply the DEFAULT values for the table, and the tests then compare the
// filled records with the same members.
class Defaults : public ::testing::Test
{
protected:
    Defaults()
    {
        world.mmPlainHandles = 1;
        expected.number = -5;
        // The five octets behind the three used ones are marked as well, so that a comparison
        // shows whether the whole array was copied.
        expected.octets = {3, {1, 2, 3, 0xEE, 0xEE, 0xEE, 0xEE, 0xEE}};
        expected.bits = {9, {0xA5, 0x80}};
        std::strcpy(expected.text, "text");
        expected.pointed = {4, characters};
        expected.elements = {2, {1, 2}};
        expected.arcs = {2, {2, 5}};
        expected.pointer = &node.element;
        expected.list = &node;
        expected.segments = &segment;

        types.automaticTags();
        // The order of this list matters: the tests reach a component as type->index plus its
        // position, for example 0 for number, 7 for pointer and 10 for zero.
        type = &types.entry(types.sequence<Record>("Record").fields({
            types.field("number", types.integer(), &Record::number).defaultsTo(expected.number).optional(Presence::bit(0)),
            types.field("octets", types.octetString(), &Record::octets).defaultsTo(expected.octets).optional(Presence::bit(1)),
            types.field("bits", types.bitString(), &Record::bits).defaultsTo(expected.bits).optional(Presence::bit(2)),
            types.field("text", types.ia5String(), &Record::text).defaultsTo(expected.text).optional(Presence::bit(3)),
            types.field("pointed", types.ia5String(), &Record::pointed).defaultsTo(expected.pointed).optional(Presence::bit(4)),
            types.field("elements", types.sequenceOf(types.integer()), &Record::elements)
                .defaultsTo(expected.elements)
                .optional(Presence::bit(5)),
            types.field("arcs", types.objectIdentifier(), &Record::arcs).defaultsTo(expected.arcs).optional(Presence::bit(6)),
            types.field("pointer", types.integer(), &Record::pointer).defaultsTo(expected.pointer),
            types.field("list", types.sequenceOf(types.integer()), &Record::list).defaultsTo(expected.list),
            types.field("segments", types.ia5String(), &Record::segments).defaultsTo(expected.segments),
            types.field("zero", types.integer(), &Record::zero).defaultsToZero().optional(Presence::bit(7)),
            types.field("empty", types.ia5String(), &Record::empty).defaultsToZero().optional(Presence::bit(8)),
        }));
        world.walkTable = &types.table();
    }

    // No NUL ends this array, so the length 4 in Counted is what limits it. Filled records point
    // to it and to the nodes below, so all of them must outlive those records.
    char characters[4] = {'a', 'b', 'c', 'd'};
    Node<std::int32_t> node{nullptr, 7};
    Node<Counted<char>> segment{nullptr, {4, characters}};
    Record expected{};
    TableBuilder types;
    const VyrTypeEntry* type;
    VyrGlobal world{};
};

TEST_F(Defaults, FillEveryForm)
{
    Record value;
    // The pattern makes an octet that was never written stand out from one that was set to zero.
    std::memset(&value, 0x77, sizeof value);
    value.present = 0;
    // With the pattern left in them, these three would look present and keep their garbage.
    value.pointer = nullptr, value.list = nullptr, value.segments = nullptr;
    vyr_setDEFAULT(&world, type, &value, 0);

    EXPECT_EQ(value.present, 0U) << "they stay absent";
    EXPECT_EQ(value.number, -5);
    // The 2 octets of the length and all 8 of the array are compared, including the unused ones
    // marked 0xEE.
    EXPECT_EQ(std::memcmp(&value.octets, &expected.octets, 10), 0);
    // This covers 4 octets of length and 3 of data. The size of the struct would also take in its
    // padding, where the pattern may remain.
    EXPECT_EQ(std::memcmp(&value.bits, &expected.bits, 7), 0);
    EXPECT_STREQ(value.text, "text");
    // The text and its NUL take the octets 0 to 4, so 5 is the first that must keep the pattern.
    EXPECT_EQ(value.text[5], 0x77) << "nothing behind the text is written";
    // The record shares the characters of the DEFAULT value; they are not duplicated. The same
    // holds for the pointer and the two lists below.
    EXPECT_EQ(value.pointed.elements, characters);
    EXPECT_EQ(std::memcmp(&value.elements, &expected.elements, 10), 0);
    EXPECT_EQ(value.arcs.elements[1], 5U);
    EXPECT_EQ(value.pointer, &node.element);
    EXPECT_EQ(value.list, &node);
    EXPECT_EQ(value.segments, &segment);
    EXPECT_EQ(value.zero, 0);
    EXPECT_STREQ(value.empty, "");
}

TEST_F(Defaults, LeavePresentComponentsAlone)
{
    std::int32_t own = 1;
    Record value{};
    value.present = 0x80000000; // bit 0 of the integer
    value.pointer = &own;
    vyr_setDEFAULT(&world, type, &value, 0);
    // The zero from the initialization survives; a component treated as absent would now hold -5.
    EXPECT_EQ(value.number, 0);
    EXPECT_EQ(value.pointer, &own);
    EXPECT_STREQ(value.text, "text");

    value = {};
    // This relies on a little-endian machine, where 0x80 lands in the first octet. Counted from
    // the top of the integer it would be bit 24, which belongs to no component.
    value.present = 0x80; // bit 0 of the first octet
    vyr_setDEFAULT(&world, type, &value, 1);
    EXPECT_EQ(value.number, 0);
    EXPECT_STREQ(value.text, "text");
}

TEST_F(Defaults, AreSetOutsideOfCallsToo)
{
    // The exchange hands the table to the root context and clears walkTable in one step, so the
    // table can then be found through the context alone.
    vyrInitRootContext(&world, std::exchange(world.walkTable, nullptr));
    Record value{};
    vyr_setDEFAULT(&world, type, &value, 0);
    EXPECT_EQ(value.number, -5);
}

TEST_F(Defaults, Address)
{
    vyrInitRootContext(&world, &types.table());
    const VyrControlTable& table = types.table();
    const auto at = [&](int component) {
        return vyrGetDefaultValue(&world, type->index + static_cast<std::uint32_t>(component));
    };
    // Gives the address of the table cell itself, not what the cell holds. The DEFAULT value
    // stands one cell behind valueSlot.
    const auto slot = [&](int component) { return &table.values[table.fields[type->index + component].valueSlot + 1]; };
    EXPECT_EQ(*static_cast<const std::int32_t*>(at(0)), -5);
    EXPECT_EQ(at(7), slot(7)) << "a pointer stands in its slot";
    EXPECT_EQ(at(8), slot(8)) << "and so does the head of a list";
    // For a pointer component the result is the address of a pointer, hence one more level to
    // follow than for number.
    EXPECT_EQ(*static_cast<Node<Counted<char>>* const*>(at(9)), &segment);
    // A component declared with defaultsToZero has no stored value to point to, although
    // vyr_setDEFAULT still clears it.
    EXPECT_EQ(at(10), nullptr);
    EXPECT_EQ(vyrGetDefaultValue(nullptr, 0), nullptr);
    const VyrFieldEntry optional{0, 0, 0, 0, VYR_FIELD_OPTIONAL, 0};
    // The copy shares everything with the real table except the fields, which are now a single
    // OPTIONAL one without a DEFAULT value, at index 0.
    VyrControlTable other = table;
    other.fields = &optional;
    vyrInitRootContext(&world, &other);
    EXPECT_EQ(vyrGetDefaultValue(&world, 0), nullptr);
}

} // namespace
} // namespace vyr::test

/*
 * Builds types with TableBuilder and reads the finished table back, so the tests compare raw
 * entries and nodes and not the builder's own view. A test describes a type, lets t.entry place
 * it, then follows the entry's constraint or index into the arrays of t.table(). Constraint nodes
 * stand in lists whose operators join neighbours until one says last, and their data is an address
 * or an index into another array. Numbers behind an address have the width of the C++ type named
 * in as<>, so a read must use that same type.
 */
#include "tests/support/table_constraints.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

#include "tests/support/table_builder.hpp"

namespace vyr::test {
namespace {

// Copies two neighbouring values from the address in the node. T must be the type that the values
// were stored as: with another width the second bound would come from the wrong place.
template <class T>
std::pair<T, T> boundsAt(const VyrConstraintNode& node)
{
    T bounds[2];
    std::memcpy(bounds, addressIn(node), sizeof bounds);
    return {bounds[0], bounds[1]};
}

TEST(TableConstraints, givesCodersTheBoundsBeforeTheConstraint)
{
    TableBuilder t;
    const VyrTypeEntry& entry = t.entry(t.integer().constrained(range(-5, 5) | value(9)).extensible().as<std::int16_t>());
    const VyrConstraintNode* const list = t.table().constraints + entry.constraint;
    EXPECT_EQ(entry.flags & (VYR_TYPE_PER_BOUNDS | VYR_TYPE_TRUNCATE | VYR_TYPE_EXTENSIBLE),
              VYR_TYPE_PER_BOUNDS | VYR_TYPE_TRUNCATE | VYR_TYPE_EXTENSIBLE);

    // The marker is put ahead of the constraint's own nodes. Its bounds span the whole root: the
    // least of -5 and 9, and the greatest of 5 and 9. That 6 to 8 are not allowed shows only in
    // the nodes of the union below.
    EXPECT_EQ(operatorOf(list[0]), ConstraintOperator::marker);
    EXPECT_EQ(kindOf(list[0]), ConstraintKind::bounds);
    EXPECT_EQ(boundsAt<std::int16_t>(list[0]), (std::pair<std::int16_t, std::int16_t>{-5, 9}));

    // ASSERT, because the index taken from this node is used to find the root's list.
    ASSERT_EQ(kindOf(list[1]), ConstraintKind::extensible);
    EXPECT_EQ(operatorOf(list[1]), ConstraintOperator::last);
    const VyrConstraintNode* const root = t.table().constraints + indexIn(list[1]);
    EXPECT_EQ(kindOf(root[0]), ConstraintKind::range);
    // A node's operator says how it joins the node behind it, so the first of two carries the
    // union and the second ends the list.
    EXPECT_EQ(operatorOf(root[0]), ConstraintOperator::unionWith);
    EXPECT_EQ(boundsAt<std::int16_t>(root[0]), (std::pair<std::int16_t, std::int16_t>{-5, 5}));
    EXPECT_EQ(kindOf(root[1]), ConstraintKind::singleValue);
    EXPECT_EQ(operatorOf(root[1]), ConstraintOperator::last);
}

TEST(TableConstraints, takesValuesOfAnyType)
{
    TableBuilder t;
    // These bounds come as raw doubles, and no marker goes ahead of them: list[0] is already the
    // range and list[1] the single value.
    const VyrTypeEntry& entry = t.entry(t.real().constrained(between(0.5, 1.5) | equalTo(2.0)).as<double>());
    const VyrConstraintNode* const list = t.table().constraints + entry.constraint;
    EXPECT_EQ(boundsAt<double>(list[0]), (std::pair{0.5, 1.5}));
    EXPECT_EQ(load<double>(addressIn(list[1])), 2.0);
}

TEST(TableConstraints, limitsSizesToRoomAndConstraint)
{
    struct Case
    {
        const char* what;
        Type type;
        // In the unit that the entry counts in: octets, characters with their NUL, elements or
        // bits. -1 stands for no bound.
        std::int32_t bound;
        int flags; // of those below
    };
    // root joins two flags that are expected together. all masks the entry's flags, so that
    // others, such as the one for a missing name, don't disturb the comparison.
    constexpr int bounded = VYR_TYPE_SIZE_BOUNDED, visible = VYR_TYPE_PER_BOUNDS, fixed = VYR_TYPE_FIXED_SIZE,
                  root = VYR_TYPE_ROOT_SIZE | VYR_TYPE_EXTENSIBLE, all = bounded | visible | fixed | root;
    TableBuilder t;
    const Type octets = t.octetString();
    const Type text = t.ia5String();
    using Pointed = Counted<std::uint8_t>;
    using InPlace = Varying<std::uint8_t, 8>;
    // The smaller of room and constraint wins: 8 octets of room and SIZE (1..4) give 4, and
    // char[9] gives 4 + 1 for the NUL. An extensible size doesn't cut the room, since longer
    // values may come, so there 8 stays. SIZE of a UTF8String counts characters, which may take
    // several octets each, so it bounds nothing here. Three bits in a std::uint8_t lower the 8
    // that the integer has room for.
    const Case cases[] = {
        {"no constraint", octets.as<Pointed>(), -1, 0},
        {"room in place", octets.as<InPlace>(), 8, bounded},
        {"range", octets.size(1, 4).as<Pointed>(), 4, bounded | visible},
        {"lower bound only", octets.size(1, {}).as<Pointed>(), -1, visible},
        {"less than the room", octets.size(1, 4).as<InPlace>(), 4, bounded | visible},
        {"fixed", octets.size(4).as<Pointed>(), 4, bounded | visible | fixed},
        {"extensible", octets.size(1, 4).extensible().as<Pointed>(), 4, bounded | visible | root},
        {"extensible, room in place", octets.size(1, 4).extensible().as<InPlace>(), 8, bounded | visible | root},
        {"text counts its NUL", text.size(1, 4).as<char*>(), 5, bounded | visible},
        {"text in place too", text.size(1, 4).as<char[9]>(), 5, bounded | visible},
        {"UTF-8 characters are no octets", t.utf8String().size(1, 4).as<Counted<char>>(), -1, 0},
        {"elements", t.setOf(t.integer()).size(1, 4).as<Node<int>*>(), 4, bounded | visible},
        {"bits", t.bitString().size(3).as<std::uint8_t>(), 3, bounded | visible | fixed},
    };
    for (const Case& one : cases) {
        const VyrTypeEntry& entry = t.entry(one.type);
        EXPECT_EQ(entry.bound, one.bound) << one.what;
        EXPECT_EQ(entry.flags & all, one.flags) << one.what;
    }
}

// What PER and OER read of an INTEGER in count: huge ones the bits of an offset, all the octets of a fixed size.
TEST(TableConstraints, tellsCodersTheFormatOfNumbers)
{
    struct Case
    {
        Type type;
        // octets is the upper half of count, bits the lower half.
        std::uint32_t octets, bits;
    };
    using Huge = Counted<std::uint8_t>;
    TableBuilder t;
    // Two to the power of 64: a one with eight zero octets behind it, the least number that needs
    // 65 bits.
    const Number above64Bits{{1, 0, 0, 0, 0, 0, 0, 0, 0}};
    // A lower bound below zero makes the format signed, so -1..255 needs two octets where 0..255
    // needs one. Bits are those of the greatest offset from the lower bound: -3..3 has offsets 0
    // to 6 and needs 3, while 5..5 has only offset 0 and needs none. An open or extensible range
    // fixes no size.
    const Case cases[] = {
        {t.integer().as<int>(), 0, 0},
        {t.integer().range(0, 255).as<unsigned>(), 1, 0},
        {t.integer().range(-1, 255).as<int>(), 2, 0},
        {t.integer().range(0, UINT32_MAX).as<unsigned>(), 4, 0},
        {t.integer().range(0, {}).as<unsigned>(), 0, 0},
        {t.integer().range(0, 255).extensible().as<unsigned>(), 0, 0},
        {t.integer().range(1, 256).as<Huge>(), 2, 256}, // 256 values: PER's special case
        {t.integer().range(-3, 3).as<Huge>(), 1, 3},
        {t.integer().range(5, 5).as<Huge>(), 1, 0},
        {t.integer().range(0, above64Bits).as<Huge>(), 0, 65},
    };
    for (const Case& one : cases) {
        const VyrTypeEntry& entry = t.entry(one.type);
        // The rows have no names, so a failure prints the row's position.
        EXPECT_EQ(entry.count >> 16, one.octets) << &one - cases;
        EXPECT_EQ(entry.count & 0xFFFF, one.bits) << &one - cases;
    }
}

TEST(TableConstraints, writesPermittedAlphabets)
{
    TableBuilder t;
    const auto tables = [&t](const VyrTypeEntry& type) { return t.table().values + type.index; };

    // The alphabet is sorted and loses the "!", which leaves "aeiou". Five characters need 3 bits,
    // as 2 bits tell only four apart.
    const VyrTypeEntry& vowels = t.entry(t.printableString().from("eioua!").as<Counted<char>>());
    EXPECT_EQ(vowels.count, 3u) << "bits";
    EXPECT_EQ(tables(vowels)[0], 5u) << "no PrintableString has the mark";
    EXPECT_EQ(std::memcmp(reinterpret_cast<const char*>(tables(vowels)[1]), "aeiou", 5), 0);

    // Given in the wrong order on purpose: the table must hold alpha before beta. Two characters
    // need one bit.
    const VyrTypeEntry& greek = t.entry(t.bmpString().constrained(from(U"\u03B2\u03B1")).as<Counted<char16_t>>());
    EXPECT_EQ(greek.count, 1u);
    EXPECT_EQ(std::memcmp(reinterpret_cast<const char*>(tables(greek)[1]), "\0\1", 2), 0);
    EXPECT_EQ(*reinterpret_cast<const std::uint32_t*>(tables(greek)[2]), 0x3B1u) << "characters count from the first";

    // The middle range first, what is below it right behind, then what is above.
    const VyrTypeEntry& wide =
        t.entry(t.universalString().constrained(from(U"abc\u0400\u0401\U00010000")).as<Counted<char32_t>>());
    EXPECT_EQ(tables(wide)[0], 0x1000u);
    const auto* const tree = reinterpret_cast<const std::uint32_t*>(tables(wide)[1]);
    EXPECT_THAT(std::vector(tree, tree + 11), ::testing::ElementsAre(3, 1u << 30 | 1u << 25 | 8, 0x400, 0x401, //
                                                                     0, 1u << 30, 'a', 'c',                    //
                                                                     5, 0, 0x10000));
}

// ---- Constraints that refer to other types ----

TEST(TableConstraints, relatesOpenTypesToObjects)
{
    struct Message
    {
        std::int32_t code;
        VyrOpenTypeValue content;
    };
    struct Entry
    {
        std::int32_t code;
        std::uint16_t type;
    };
    // The table refers to these very objects by address, as the checks of the object set show, so
    // they must live as long as it is read.
    static Entry ping{1, 2}, pong{2, 3};

    TableBuilder t;
    const Type entryClass = t.objectClass<Entry>("ENTRY").fields({
        t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
        t.field("Type", t.typeField(), &Entry::type),
    });
    const ObjectSet entries = t.objectSet(entryClass, {&ping, &pong});
    // Made before its fields, because the constraint of one field names the message itself as the
    // place where the reference starts.
    const Type message = t.sequence<Message>("Message");
    message.fields({
        t.field("code", t.integer().constrained(memberOf(entries, "code")), &Message::code),
        t.field("content", t.openType().constrained(selectedBy(entries, "Type", {{message, "code", "code"}})),
                &Message::content),
    });
    t.pdu(message);
    const VyrControlTable& table = t.table();
    const VyrTypeEntry& type = t.entry(message);
    const VyrFieldEntry* const fields = table.fields + type.index;
    const std::uint16_t classFields = t.entry(entryClass).index;

    ASSERT_EQ(table.objectSetCount, 1);
    EXPECT_EQ(table.objectSets[0].first->object, &ping);
    EXPECT_EQ(table.objectSets[0].first->next->object, &pong);
    EXPECT_EQ(table.objectSets[0].first->next->next, nullptr);

    EXPECT_TRUE(type.flags & VYR_TYPE_SCOPE);
    EXPECT_TRUE(fields[0].flags & VYR_FIELD_REFERENCED);
    // The constraint belongs to the field's type, so the way leads from the field to its type and
    // from there to the node.
    const VyrConstraintNode& relation = table.constraints[table.types[fields[1].type].constraint];
    EXPECT_EQ(kindOf(relation), ConstraintKind::relation);
    // A relation holds two indices: the first leads to the reference that finds "code" in the
    // message, the second to a node for the column that is looked up. "code" is the first field of
    // the class and "Type" the second, hence classFields and classFields + 1.
    const VyrConstraintNode& reference = table.constraints[indexIn(relation)];
    EXPECT_EQ(kindOf(reference), ConstraintKind::reference);
    EXPECT_EQ(indexIn(reference), type.index);
    EXPECT_EQ(secondIndexIn(reference), classFields);
    EXPECT_EQ(indexIn(table.constraints[secondIndexIn(relation)]), classFields + 1) << "of set 0";
}

TEST(TableConstraints, constrainsComponents)
{
    struct Pair
    {
        std::uint8_t present;
        std::int32_t a, b;
    };
    TableBuilder t;
    const Type type = t.sequence<Pair>("Pair").fields({
        t.field("a", t.integer().implicitTag(0), &Pair::a).optional(0x80),
        t.field("b", t.integer().implicitTag(1), &Pair::b),
    });
    const VyrTypeEntry& entry =
        t.entry(type.constrained(withSomeComponents({{"a", Rule::present}, {"b", Rule::none, range(1, 2)}})));
    const VyrControlTable& table = t.table();
    const VyrConstraintNode& node = table.constraints[entry.constraint];
    EXPECT_EQ(kindOf(node), ConstraintKind::componentsPartial);
    // Here data is no address but an index into componentConstraints, where the rules stand one
    // behind the other up to the one flagged as last.
    const VyrComponentConstraint* const rules = table.componentConstraints + node.data;
    EXPECT_EQ(rules[0].presence, 2);
    EXPECT_EQ(rules[0].field, entry.index);
    // Compared as a whole: Rule::none must leave no other flag behind, though the component has a
    // constraint of its own.
    EXPECT_EQ(rules[1].flags, VYR_COMPONENT_LAST | VYR_COMPONENT_CONSTRAINED);
    EXPECT_EQ(boundsAt<std::int32_t>(table.constraints[rules[1].constraint]), (std::pair{1, 2}));
}

} // namespace
} // namespace vyr::test

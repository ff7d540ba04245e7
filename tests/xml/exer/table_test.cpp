// What the table builder works out for the E-XER decoder, which no encoding shows.
#include <gtest/gtest.h>

#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"
#include "xml/exer/name_tables.hpp"

namespace vyr::test {
namespace {

using exer::none;

struct Pair
{
    int* a;
    int b;
};

struct Outer
{
    Pair* pair;
    Node<int>* items;
    int b;
    int* c;
};

TEST(ExerTable, SaysWhichComponentsAnElementMayBegin)
{
    TableBuilder t;
    t.automaticTags().exer().lookups = ExerOptions::Lookups::sorted;
    const Type pair =
        t.sequence<Pair>("Pair", {t.field("a", t.integer(), &Pair::a).optional(), t.field("b", t.integer(), &Pair::b)});
    t.pdu(t.sequence<Outer>("Outer", {t.field("pair", pair.untagged(), &Outer::pair).optional(),
                                      t.field("items", t.sequenceOf(t.integer(), "item").untagged(), &Outer::items),
                                      t.field("b", t.integer(), &Outer::b), t.field("c", t.integer(), &Outer::c).optional()}));
    // BOOLEAN is added as a second PDU, after Outer. This gives the records expected below: Outer
    // at 1 and BOOLEAN at 2.
    World world(t.pdu(t.boolean().as<bool>()), linkOf(rulesNamed("E-XER"), t));
    const VyrControlTable& types = *world.controlTable;
    const VyrExerTable& table = *exer::exerTableOf(world);

    EXPECT_STREQ(table.records[1].name, "Outer");
    EXPECT_STREQ(table.records[2].name, "BOOLEAN");
    const auto fields = fieldsOf(types, types.types[types.pduMap[0]]);
    EXPECT_TRUE(exer::infoOf(table, fields[0].type).is(VYR_EXER_UNTAGGED));
    // The pair has a mandatory b, so it always contributes an element. The list below may have no
    // items and thus leave no trace in the document.
    EXPECT_FALSE(exer::infoOf(table, fields[0].type).has(VYR_EXER_MAY_BE_EMPTY));
    EXPECT_TRUE(exer::infoOf(table, fields[1].type).has(VYR_EXER_MAY_BE_EMPTY));

    const VyrExerPosition* const positions = exer::infoOf(table, 1).sequenceInfo()->positions;
    // Before the first component, <b> has two readings: the b of a pair whose optional a is
    // absent, or the b of Outer itself when the pair is absent and the list is empty.
    EXPECT_EQ(positions[0].flags, VYR_EXER_AMBIGUOUS); // <b> may begin the pair
    ASSERT_TRUE(positions[1].names);
    // Behind the pair, "item" leads to component 1. "b" leads to 2 because the list may be empty,
    // but "c" leads nowhere since the mandatory b must come first.
    EXPECT_EQ(exer::lookUp(*positions[1].names, {}, "item"), 1);
    EXPECT_EQ(exer::lookUp(*positions[1].names, {}, "b"), 2);
    EXPECT_EQ(exer::lookUp(*positions[1].names, {}, "c"), none);
}

} // namespace
} // namespace vyr::test

// The plan of a control table: its size, its life, and walks that must do without it.
#include "core/table/plan.hpp"

#include <gtest/gtest.h>

#include "tests/support/all_kinds.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// The layout in memory that belongs to the sequence built by pairIn; the fields are tied to it by
// their member pointers.
struct Pair
{
    std::int32_t number;
    Counted<char> text;
};

Type pairIn(TableBuilder& t)
{
    return t.sequence<Pair>("Pair",
                            {t.field("number", t.integer(), &Pair::number), t.field("text", t.ia5String(), &Pair::text)});
}

TEST(Plan, typesWithTheSameFieldsShareTheirComponents)
{
    TableBuilder t;
    World model(t.pdu(pairIn(t)), vyrLinkBer);
    // The table is copied so that its types can be swapped for the longer list, which must outlive
    // the world.
    VyrControlTable table = *model.controlTable;
    std::vector<VyrTypeEntry> types(table.types, table.types + table.typeCount);
    types.resize(types.size() + 1000, types[table.pduMap[0]]);
    table.types = types.data();
    table.typeCount = static_cast<std::uint16_t>(types.size());

    VyrGlobal world;
    ASSERT_EQ(vyrinit(&world, &table), 0);
    // The pair has two fields, number and text. A thousand more types like it must not add to
    // them.
    EXPECT_EQ(findPlan(world, table)->components.size(), 2u);
    vyrterm(&world);
}

TEST(Plan, followsAWorldToAnotherTable)
{
    TableBuilder numbers, pairs;
    World world(numbers.pdu(numbers.integer().as<std::int32_t>()), vyrLinkBer);
    World other(pairs.pdu(pairIn(pairs)), vyrLinkBer);
    const VyrControlTable* const own = world.controlTable;
    ASSERT_TRUE(world.decode<std::int32_t>(VYR_BER, hex("02 01 05")));

    vyrInitRootContext(&world, other.controlTable);
    {
        // The octets hold a sequence of six: the integer 5, then the one-letter string a. The
        // block ends the value before the old table is set again.
        const auto pair = world.decode<Pair>(VYR_BER, hex("30 06 02 01 05 16 01 61"), 1);
        ASSERT_TRUE(pair) << world.message();
        EXPECT_EQ(textOf(pair->text), "a");
    }
    vyrInitRootContext(&world, own);
    EXPECT_TRUE(world.decode<std::int32_t>(VYR_BER, hex("02 01 05")));
}

TEST(Plan, theFreeingWalkFindsTheSameBlocksWithout)
{
    // Static, because the callback handed to the walk has no captures.
    static std::vector<void*> visited;
    TableBuilder t;
    const AllKinds kinds{t};
    World world(t);
    // Same contents at another address, so the world's plan does not belong to it.
    const VyrControlTable foreign = *world.controlTable;
    const auto blocksOf = [&](const KindSample& sample, const VyrControlTable& table) {
        void* copy = nullptr;
        EXPECT_EQ(vyrCpyValue(&world, sample.pdu, sample.value, &copy), 0);
        visited.clear();
        EXPECT_EQ(dpduWalk(&world, sample.pdu, copy, &table, [](VyrGlobal*, void* block) { visited.push_back(block); }), 0);
        // Freed only after the walk, which may still need a block to find the others.
        for (void* const block : visited) vyrFreeBuf(&world, block);
        return visited.size();
    };
    for (const KindSample& sample : kinds.samples())
        EXPECT_EQ(blocksOf(sample, foreign), blocksOf(sample, *world.controlTable)) << sample.name;
}

} // namespace
} // namespace vyr::test

// Under all rules, values that hold the position of an enumerator in place of its number.
#include <cstdint>
#include <iterator>
#include <string_view>

#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

struct Signal
{
    std::uint8_t colour; // without a sign, although a number has one
};

struct NumberedSignal
{
    std::int32_t colour;
};

class EnumeratorPositions : public UnderRules
{
protected:
    // The root takes the positions 0 to 2 for the numbers -1, 5 and 9, and the additions go on
    // from 3. T decides whether the field holds a position in one octet or a number in four.
    template <class T>
    static TableBuilder& describe(TableBuilder& t, const std::vector<NamedNumber>& additions)
    {
        const Type colour = t.enumerated({{"none", -1}, {"green", 5}, {"blue", 9}}, additions);
        return t.pdu(t.sequence<T>("Signal", {t.field("colour", colour, &T::colour)}));
    }
};

TEST_P(EnumeratorPositions, runThroughTheRootAndTheAdditions)
{
    // Ours stores positions and knows two additions. Theirs stores numbers and knows a third,
    // mauve, so it can send what ours has never heard of.
    TableBuilder ours, theirs;
    describe<Signal>(ours.flags(VYR_TABLE_ENUM_INDEXES), {{"pink", 20}, {"grey", 30}});
    describe<NumberedSignal>(theirs, {{"pink", 20}, {"grey", 30}, {"mauve", 40}});
    World world{ours, linkOf(rules(), ours)}, newer{theirs, linkOf(rules(), theirs)};
    vyrSetEncodingFlags(&world, rules().flags);
    vyrSetEncodingFlags(&newer, rules().flags);

    constexpr std::int32_t numbers[] = {-1, 5, 9, 20, 30, 40};
    // Ours lists 3 + 2 enumerators at the positions 0 to 4, so 5 is the first position past its
    // list. The number 40 is expected to decode to it.
    constexpr std::uint8_t unknown = 5; // what the table does not list
    for (std::uint8_t position = 0; position < std::size(numbers); ++position) {
        SCOPED_TRACE(numbers[position]);
        const Octets octets = newer.encode(rules().number, NumberedSignal{numbers[position]});
        ASSERT_EQ(newer.code(), 0) << newer.message();
        // The position for unknown has no number that could be sent, so it is tried in decoding
        // only.
        if (position != unknown) {
            EXPECT_EQ(world.encode(rules().number, Signal{position}), octets) << world.message();
        }
        if (rules().has(Rules::encodesOnly)) continue;
        const auto value = world.decode<Signal>(rules().number, octets);
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(value->colour, position);
    }
}

INSTANTIATE_TEST_SUITE_P(, EnumeratorPositions, testing::ValuesIn(allRules()), nameOfRules);

// Its positions are indexes into that list, also under PER, which takes all of it for the root.
TEST(EnumeratorsInOneList, AreReadAsEver)
{
    TableBuilder t;
    t.flags(VYR_TABLE_ENUM_INDEXES);
    const Type colour = t.enumerated({{"green", 5}, {"blue", 9}, {"pink", 20}, {"unknown", 127}}).with(VYR_TYPE_EXTENSIBLE);
    t.pdu(colour.as<std::uint8_t>());
    World world{t, linkOf(rulesNamed("UPER"), t)};
    const auto read = [&](std::uint32_t rules, const char* octets) {
        const auto value = world.decode<std::uint8_t>(rules, hex(octets));
        return value ? *value : -1;
    };
    // Position 2 is pink, whose number 20 is 14 in hexadecimal.
    EXPECT_EQ(world.encode(VYR_BER, std::uint8_t{2}), hex("0A 01 14"));
    // 1E is 30, which isn't in the list, and is read as position 3, the enumerator named unknown.
    EXPECT_EQ(read(VYR_BER, "0A 01 1E"), 3);
    // An extension bit of 0 and then the index 2 in two bits, enough for four enumerators, make
    // 010, padded to 40.
    EXPECT_EQ(world.encode(VYR_PER_UNALIGNED, std::uint8_t{2}), hex("40"));
    // Here the extension bit is 1, which announces an addition. The table has none, so this too is
    // read as unknown.
    EXPECT_EQ(read(VYR_PER_UNALIGNED, "80"), 3);
}

} // namespace
} // namespace vyr::test

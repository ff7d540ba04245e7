#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

struct Pair
{
    static constexpr std::uint8_t hasB = 0x80;

    std::uint8_t present;
    Int a;
    Int b;
};

TEST(SingleValue, OfSimpleTypes)
{
    Judge judge;
    TableBuilder& t = judge.types;
    const Type integer = t.integer();
    EXPECT_EQ(judge(integer.constrained(value(1) | value(3)), Int{3}), "ok");
    EXPECT_EQ(judge(integer.constrained(value(1) | value(3)), Int{2}), "82: value = 2");
    EXPECT_EQ(judge(integer.constrained(value(1)), std::uint8_t{2}), "81: value = 2");
    EXPECT_EQ(judge(integer.constrained(range(0, 9).except(value(3))), Int{3}), "82: value = 3");
    EXPECT_EQ(judge(t.boolean().constrained(equalTo(std::uint8_t{1})), std::uint8_t{1}), "ok");
    EXPECT_EQ(judge(t.boolean().constrained(equalTo(std::uint8_t{1})), std::uint8_t{0}), "82: value = 0");
    EXPECT_EQ(judge(t.real().constrained(equalTo(0.5)), 0.5), "ok");
    EXPECT_EQ(judge(t.real().constrained(equalTo(0.5)), 0.25), "80: value = 0.250000");
}

TEST(SingleValue, OfStrings)
{
    Judge judge;
    TableBuilder& t = judge.types;
    char yes[] = "yes";
    char no[] = "no, and the rest of it is longer";
    const Counted<char> constant{3, yes};
    const Type answer = t.ia5String().constrained(equalTo(constant));
    EXPECT_EQ(judge(answer, constant), "ok");
    EXPECT_EQ(judge(answer, Counted<char>{32, no}), "79: value = 'no, and the rest of ...'");

    std::uint16_t wide[] = {'y', 'e', 's'};
    const Type wideAnswer = t.bmpString().as<Counted<std::uint16_t>>().constrained(equalTo(Counted<std::uint16_t>{3, wide}));
    EXPECT_EQ(judge(t.ia5String().constrained(included(wideAnswer)), constant), "ok");
    EXPECT_EQ(judge(t.ia5String().constrained(included(wideAnswer)), Counted<char>{2, no}), "79: value = 'no'");
}

TEST(SingleValue, OfAnotherTypeIsReadAsThatTypeHoldsIt)
{
    Judge judge;
    const Type integer = judge.types.integer();
    const Type octet = integer.as<std::uint8_t>().constrained(value(200));
    EXPECT_EQ(judge(integer.constrained(included(octet)), Int{200}), "ok");
    EXPECT_EQ(judge(integer.constrained(included(octet)), Int{-56}), "82: value = -56");
}

TEST(SingleValue, OfComponents)
{
    Judge judge;
    TableBuilder& t = judge.types;
    const Type plain =
        t.sequence<Pair>("Pair", {t.field("a", t.integer(), &Pair::a),
                                  t.field("b", t.integer().implicitTag(0), &Pair::b).defaultsTo(7).present(Pair::hasB)});
    const Type pair = plain.constrained(equalTo(Pair{Pair::hasB, 1, 7}));
    EXPECT_EQ(judge(pair, Pair{Pair::hasB, 1, 7}), "ok");
    EXPECT_EQ(judge(pair, Pair{0, 1, 99}), "ok"); // 99 is not there, the DEFAULT value is
    EXPECT_EQ(judge(pair, Pair{Pair::hasB, 1, 8}), "78: ");
    EXPECT_EQ(judge(pair, Pair{0, 2, 7}), "78: ");
}

TEST(SingleValue, OfElements)
{
    Judge judge;
    TableBuilder& t = judge.types;
    Int numbers[] = {1, 2, 3};
    Int others[] = {1, 2, 4};
    const Counted<Int> three{3, numbers};
    const Type list = t.sequenceOf(t.integer()).constrained(equalTo(three));
    EXPECT_EQ(judge(list, three), "ok");
    EXPECT_EQ(judge(list, Counted<Int>{2, numbers}), "78: ");
    EXPECT_EQ(judge(list, Counted<Int>{3, others}), "78: ");

    // Sets are not compared, also not behind EXCEPT.
    const Type set = t.setOf(t.integer()).constrained(sizeIs(range(0, 9)).except(equalTo(three)));
    EXPECT_EQ(judge(set, three), "ok");
}

} // namespace
} // namespace vyr::test

/*
 * Judges values against ranges and sizes and compares the verdict text with the exact text
 * expected. Most tests make a type in judge.types, hand it to the Judge with a value, and read
 * back "ok" or a number followed by the value or its count. Two tests build their own table and
 * call vyrCheckConstraints on a World, to see the return code itself. Types made in one table stay
 * usable there, so a type made first can be included in a later constraint.
 */
#include <cmath>
#include <limits>

#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

TEST(ValueRange, OfIntegers)
{
    Judge judge;
    const Type integer = judge.types.integer();
    EXPECT_EQ(judge(integer.range(0, 10), Int{10}), "ok");
    EXPECT_EQ(judge(integer.range(0, 10), Int{-1}), "77: value = -1");
    // The number depends on how the value is held: signed holders give 77, an unsigned one gives
    // 76.
    EXPECT_EQ(judge(integer.range(0, 10), std::uint8_t{11}), "76: value = 11");
    EXPECT_EQ(judge(integer.range(-5, 200), std::int16_t{-6}), "77: value = -6");
    EXPECT_EQ(judge(integer.range(1, 5).constrained(range(1, 5) | range(8, 9)), Int{7}), "77: value = 7");
    // EXCEPT cuts a hole into 0..10: 4 lies in 3..5 and fails, 6 lies beyond the hole and passes.
    EXPECT_EQ(judge(integer.constrained(range(0, 10).except(range(3, 5))), Int{4}), "77: value = 4");
    EXPECT_EQ(judge(integer.constrained(range(0, 10).except(range(3, 5))), Int{6}), "ok");
}

TEST(ValueRange, EndsCallsInAnyMemory)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.integer().range(0, 10).as<Int>());
    // The table is built once outside, but the World is made within the callback, so no code from
    // an earlier run can satisfy the checks below.
    inAnyMemory([&] {
        World world(t, vyrLinkBer, vyrLinkConstraint);
        const Int eleven = 11;
        EXPECT_EQ(vyrCheckConstraints(&world, 1, &eleven), VYR_RC_RANGE_SIGNED);
        // These octets are a well-formed INTEGER 11, one above the bound. Decoding reports the
        // general code, while the direct check above names the range.
        EXPECT_FALSE(world.decode<Int>(VYR_BER, hex("02 01 0B")));
        EXPECT_EQ(world.code(), VYR_RC_CONSTRAINT_VIOLATED);
    });
}

// The bounds are held as the included type holds its values.
TEST(ValueRange, OfAnotherType)
{
    Judge judge;
    const Type integer = judge.types.integer();
    const Type small = integer.as<std::uint8_t>().range(0, 200);
    const Type negative = integer.as<std::int8_t>().range(-100, -1);
    // The octet 200 would be -56 if read as signed, and -1 in the negative type would be 255 if
    // read as unsigned, so both width and signedness must come from the included type.
    EXPECT_EQ(judge(integer.constrained(included(small)), Int{200}), "ok");
    EXPECT_EQ(judge(integer.constrained(included(small)), Int{201}), "77: value = 201");
    EXPECT_EQ(judge(integer.constrained(included(small)), Int{-1}), "77: value = -1");
    // The value has the same 32 bits as -1, which lies in -100..-1. It must be compared as
    // 4294967295 and fail.
    EXPECT_EQ(judge(integer.constrained(included(negative)), std::uint32_t{0xFFFFFFFF}), "76: value = 4294967295");
    // A type without a constraint of its own restricts nothing when included.
    EXPECT_EQ(judge(integer.constrained(included(integer.as<Int>())), Int{7}), "ok");
}

TEST(ValueRange, OfRealNumbers)
{
    Judge judge;
    const Type real = judge.types.real();
    const double infinity = std::numeric_limits<double>::infinity();
    EXPECT_EQ(judge(real.constrained(between(0.0, 1.0)), 0.5), "ok");
    EXPECT_EQ(judge(real.constrained(between(0.0, 1.0)), 1.5), "75: value = 1.500000");
    // C++ finds -0.0 equal to 0.0, but here minus zero lies below zero: it is outside 0..1 and
    // inside -1..0.
    EXPECT_EQ(judge(real.constrained(between(0.0, 1.0)), -0.0), "75: value = -0.000000");
    EXPECT_EQ(judge(real.constrained(between(-1.0, 0.0)), -0.0), "ok");
    EXPECT_EQ(judge(real.constrained(between(0.0, 1.0)), infinity), "75: value = inf");
    // NaN is neither below nor above any bound, so a check that only looks for values beyond the
    // ends would let it pass.
    EXPECT_EQ(judge(real.constrained(between(0.0, infinity)), std::numeric_limits<double>::quiet_NaN()), "75: value = nan");
    // Compared as plain doubles, the value of about 1.8E308 would exceed the bound of about
    // 3.4E38.
    const Type asFloat = real.as<float>().constrained(between(0.0f, std::numeric_limits<float>::max()));
    EXPECT_EQ(judge(real.constrained(included(asFloat)), std::numeric_limits<double>::max()), "ok"); // both are PLUS-INFINITY
}

TEST(ValueRange, OfRealNumbersNeedsItsPartOfTheChecker)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.real().as<double>().constrained(between(0.0, 1.0)));
    // Only vyrLinkConstraint is linked. The value 0.5 is within 0..1, so the error tells that
    // reals cannot be checked here, not that the value is wrong.
    World world(t, vyrLinkConstraint);
    const double half = 0.5;
    EXPECT_EQ(vyrCheckConstraints(&world, 1, &half), VYR_RC_RANGE_REAL);
}

TEST(Size, OfStrings)
{
    Judge judge;
    TableBuilder& t = judge.types;
    // Four octets hold three characters, because C3 A9 is one character in UTF-8; sizes count
    // characters. The literal is split since B would otherwise be read as part of the hex escape.
    char text[] =
        "A\xC3\xA9"
        "B";
    EXPECT_EQ(judge(t.utf8String().size(3), Counted<char>{4, text}), "ok");
    EXPECT_EQ(judge(t.utf8String().size(4), Counted<char>{4, text}), "74: length of value = 3");
    EXPECT_EQ(judge(t.ia5String().size(3), Varying<char, 8>{3, "abc"}), "ok");

    std::uint16_t wide[] = {'a', 'b', 'c'};
    EXPECT_EQ(judge(t.bmpString().size(3), Counted<std::uint16_t>{3, wide}), "ok");

    std::uint8_t octets[10] = {};
    const Type someOctets = t.octetString().constrained(sizeIs(range(1, 4) | value(10)));
    EXPECT_EQ(judge(someOctets, Counted<std::uint8_t>{10, octets}), "ok");
    EXPECT_EQ(judge(someOctets, Counted<std::uint8_t>{7, octets}), "74: length of value = 7");
    // EXCEPT applies to 1..4 only, and the union then adds 7, so the allowed lengths are 1, 2, 4
    // and 7.
    const Type fewButThree = t.octetString().constrained(sizeIs(range(1, 4).except(value(3)) | value(7)));
    EXPECT_EQ(judge(fewButThree, Counted<std::uint8_t>{7, octets}), "ok");
    EXPECT_EQ(judge(fewButThree, Counted<std::uint8_t>{3, octets}), "74: length of value = 3");
}

TEST(Size, OfLists)
{
    Judge judge;
    TableBuilder& t = judge.types;
    // One array serves every counted list below, so it must hold as many elements as the largest
    // count, 261.
    Int numbers[261] = {};
    const Type list = t.sequenceOf(t.integer());
    EXPECT_EQ(judge(list.size(1, 4), Counted<Int>{5, numbers}), "73: number of SET OF/SEQUENCE OF components = 5");

    Node<Int> last{nullptr, 1};
    Node<Int> first{&last, 1};
    // A linked list has no stored count; its two nodes are counted by following the links.
    EXPECT_EQ(judge(list.size(1, 2), &first), "ok");
    EXPECT_EQ(judge(list.size(1, 1), &first), "73: number of SET OF/SEQUENCE OF components = 2");

    // Without the strict flag an extensible size lets 6 pass. With the flag the addition 5 still
    // counts, but 6 is refused.
    const Type extensible = list.constrained(sizeIs(range(1, 4).extensible(value(5))));
    EXPECT_EQ(judge(extensible, Counted<Int>{6, numbers}), "ok");
    EXPECT_EQ(judge(extensible, Counted<Int>{5, numbers}, STRICT_CONSTRAINT_CHECKING), "ok");
    EXPECT_EQ(judge(extensible, Counted<Int>{6, numbers}, STRICT_CONSTRAINT_CHECKING),
              "73: number of SET OF/SEQUENCE OF components = 6");

    // 261 has 5 in its low octet.
    const Type small = t.integer().as<std::uint8_t>().range(1, 9);
    EXPECT_EQ(judge(list.constrained(sizeIs(included(small))), Counted<Int>{5, numbers}), "ok");
    // 261 is 0x105; cut to the octet that holds the bounds 1..9 it would become 5 and pass.
    EXPECT_EQ(judge(list.constrained(sizeIs(included(small))), Counted<Int>{261, numbers}),
              "73: number of SET OF/SEQUENCE OF components = 261");
}

// An included type brings neither its extension marker nor its additions (X.680 51.3).
TEST(Size, IsClosedWhereItsTypeIsIncluded)
{
    Judge judge;
    TableBuilder& t = judge.types;
    std::uint8_t octets[9] = {};
    const auto string = [&](std::uint32_t length) { return Counted<std::uint8_t>{length, octets}; };
    const Type few = t.octetString().constrained(sizeIs(range(1, 3).extensible(value(9)))).as<Counted<std::uint8_t>>();
    const Type small = t.integer().constrained(range(1, 3).extensible(value(9))).as<Int>();
    // The size comes in by two ways: with a whole string type, and as an integer type that gives
    // the lengths. Either way only the root 1..3 is taken over, so 9 fails with and without the
    // flag.
    for (const Constraint& closed : {included(few), sizeIs(included(small))}) {
        for (const std::uint32_t flags : {std::uint32_t{0}, std::uint32_t{STRICT_CONSTRAINT_CHECKING}}) {
            EXPECT_EQ(judge(t.octetString().constrained(closed), string(3), flags), "ok");
            EXPECT_EQ(judge(t.octetString().constrained(closed), string(9), flags), "74: length of value = 9");
        }
    }
    // Judged by its own type, 9 is a valid addition, so the refusals above come from the inclusion
    // alone.
    EXPECT_EQ(judge(few, string(9), STRICT_CONSTRAINT_CHECKING), "ok");
}

TEST(Size, ThatIsNotCheckedExcludesNothing)
{
    Judge judge;
    TableBuilder& t = judge.types;
    std::uint8_t octets[8] = {};
    // Without the strict flag the extensible inner size is not checked. If that counted as a
    // match, EXCEPT would take every length away, even 5. With the flag only 3 is excluded.
    const Type butThree = t.octetString().constrained(sizeIs(range(1, 8)).except(sizeIs(value(3).extensible())));
    EXPECT_EQ(judge(butThree, Counted<std::uint8_t>{5, octets}), "ok");
    EXPECT_EQ(judge(butThree, Counted<std::uint8_t>{5, octets}, STRICT_CONSTRAINT_CHECKING), "ok");
    EXPECT_EQ(judge(butThree, Counted<std::uint8_t>{3, octets}, STRICT_CONSTRAINT_CHECKING), "74: length of value = 3");

    const char name[8] = {'a', 'b', ' ', ' ', ' ', ' ', ' ', ' '};
    // Up to the last letter the name has two characters, and up to its last one bit 0xA0 has three
    // bits. Neither holder states a length, so the exclusion of 3 must not touch them.
    const Constraint notThree = sizeIs(range(1, 8)).except(sizeIs(value(3)));
    EXPECT_EQ(judge(t.ia5String().padded().constrained(notThree), name), "ok");
    EXPECT_EQ(judge(t.bitString().constrained(notThree), std::uint8_t{0xA0}), "ok");
}

TEST(Size, OfSeveralPartsLeavesNoElementUnchecked)
{
    Judge judge;
    TableBuilder& t = judge.types;
    // Five elements fail the first size and meet the second. The elements must still be checked
    // whichever part decides, so the 99 is found.
    const Type list = t.sequenceOf(t.integer().range(0, 10)).constrained(sizeIs(range(1, 2)) | sizeIs(value(5)));
    EXPECT_EQ(judge(list, Varying<Int, 5>{5, {1, 2, 3, 4, 5}}), "ok");
    EXPECT_EQ(judge(list, Varying<Int, 5>{5, {1, 2, 99, 4, 5}}), "77: value = 99");
}

} // namespace
} // namespace vyr::test

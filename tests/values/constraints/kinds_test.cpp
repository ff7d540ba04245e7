// Kinds of values that have rules of their own.
#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

using Octet = std::uint8_t;
using Bytes = Counted<Octet>;

template <std::size_t size>
Bytes bytes(Octet (&octets)[size])
{
    // Unlike text(), this counts the whole array, as there is no terminating null to leave out.
    return {size, octets};
}

TEST(HugeIntegers, AreComparedByWhatTheyMean)
{
    Judge judge;
    const Type integer = judge.types.integer();
    // Two's complement, highest octet first: FF FB is -5, 00 7F is 127 with a zero octet it could
    // do without, and 00 80 is 128, which needs its zero to stay positive.
    Octet minusFive[] = {0xFF, 0xFB}, eleven[] = {11}, sevenBits[] = {0, 0x7F}, above[] = {0, 0x80};
    Octet twelve[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    EXPECT_EQ(judge(integer.range(-10, 10), bytes(minusFive)), "ok");
    EXPECT_EQ(judge(integer.range(-10, 10), bytes(eleven)), "75: value = '0x0B'");
    // The message drops the leading FF, which adds nothing to the sign of FB.
    EXPECT_EQ(judge(integer.range(0, std::nullopt), bytes(minusFive)), "75: value = '0xFB'");
    EXPECT_EQ(judge(integer.range(std::nullopt, 10), bytes(minusFive)), "ok");
    // Twelve octets exceed a 64-bit integer, so the range has to be judged without converting the
    // value. The message shows the first eight octets.
    EXPECT_EQ(judge(integer.range(0, 10), bytes(twelve)), "75: value = '0x0102030405060708...'");
    EXPECT_EQ(judge(integer.constrained(value(127)), bytes(sevenBits)), "ok");
    EXPECT_EQ(judge(integer.constrained(value(127)), bytes(above)), "123: value = '0x0080'");
    EXPECT_EQ(judge(integer.magnitude().constrained(value(127)), bytes(above)), "123: value = '0x080'");

    // There is no way to compare them with numbers that are held otherwise.
    const Type small = integer.as<Int>().range(0, 10);
    EXPECT_EQ(judge(integer.constrained(included(small)), bytes(eleven)), "ok");
    // 11 is outside small, yet it passes both here and above. A comparison that cannot be made
    // does not count against the value, neither as a demand nor behind EXCEPT.
    EXPECT_EQ(judge(integer.constrained(included(integer.as<Bytes>()).except(included(small))), bytes(eleven)), "ok");
}

TEST(BitStrings, WithNamesMayLeaveOutZerosAtTheEnd)
{
    Judge judge;
    const Type plain = judge.types.bitString();
    const Type named = plain.names({{"first", 0}});
    Octet bits[] = {0xA0, 0};
    // Five bits pass for a size of 8, because the missing three can be taken as zeros. Bits beyond
    // the size are refused even if they are zeros, as the ninth is here.
    EXPECT_EQ(judge(named.size(8), Bytes{5, bits}), "ok");
    EXPECT_EQ(judge(named.size(8), Bytes{9, bits}), "74: length of value = 9");
    EXPECT_EQ(judge(plain.size(8), Bytes{5, bits}), "74: length of value = 5");
    // The bits are 101000 and 1010. They differ by two zeros at the end, which matter only in the
    // type without names.
    EXPECT_EQ(judge(named.constrained(equalTo(Bytes{6, bits})), Bytes{4, bits}), "ok");
    EXPECT_EQ(judge(plain.constrained(equalTo(Bytes{6, bits})), Bytes{4, bits}), "78: ");
}

TEST(ObjectIdentifiers, AreComparedArcByArc)
{
    Judge judge;
    const Type type = judge.types.objectIdentifier();
    using Arcs = Varying<std::uint32_t, 4, std::uint16_t>;
    // The first octet joins two arcs: 0x2B is 43 = 40 * 1 + 3, so this is 1.3.6.1. The tests
    // compare it with arcs held as separate numbers.
    Octet encoded[] = {0x2B, 6, 1};
    const Type iso = type.as<Bytes>().constrained(equalTo(bytes(encoded)));
    EXPECT_EQ(judge(type.constrained(included(iso)), Arcs{4, {1, 3, 6, 1}}), "ok");
    EXPECT_EQ(judge(type.constrained(included(iso)), Arcs{4, {1, 3, 6, 2}}), "123: value = '1.3.6.2'");
    EXPECT_EQ(judge(type.constrained(included(iso)), Arcs{3, {1, 3, 6}}), "123: value = '1.3.6'");
}

TEST(ObjectIdentifiers, MustBeWhole)
{
    Judge judge;
    const Type type = judge.types.objectIdentifier();
    // The top bit of 0x86 announces another octet of the same arc. With 0x48 it ends as 6 * 128 +
    // 72 = 840; without it the arc stays open.
    Octet open[] = {0x2A, 0x86}, whole[] = {0x2A, 0x86, 0x48};
    EXPECT_EQ(judge(type, bytes(whole)), "ok");
    EXPECT_TRUE(judge(type, bytes(open)).starts_with("10: "));
    EXPECT_TRUE(judge(type, Bytes{0, whole}).starts_with("10: "));
    // The count of 3 exceeds the room for 2 octets and has an error code of its own.
    EXPECT_TRUE(judge(type, Varying<Octet, 2>{3, {0x2A, 3}}).starts_with("17: "));

    EXPECT_EQ(judge(judge.types.string(35), pointingTo("/1/3")), "ok");
    // In this textual form the leading slash is required.
    EXPECT_TRUE(judge(judge.types.string(35), pointingTo("1/3")).starts_with("122: "));
}

TEST(Enumerated, MustBeListedUnlessThereMayBeOthers)
{
    Judge judge;
    TableBuilder& t = judge.types;
    const Type closed = t.enumerated({{"red", 0}, {"green", 7}});
    // green is an addition behind the extension marker. An unknown 3 is accepted here because a
    // later addition may define it, but strict checking insists on a listed number, and 7 is one.
    const Type open = t.enumerated({{"red", 0}}, {{"green", 7}});
    EXPECT_EQ(judge(closed, Int{7}), "ok");
    EXPECT_TRUE(judge(closed, Int{3}).starts_with("67: "));
    EXPECT_EQ(judge(open, Int{3}), "ok");
    EXPECT_EQ(judge(open, Int{7}, STRICT_CONSTRAINT_CHECKING), "ok");
    EXPECT_TRUE(judge(open, Int{3}, STRICT_CONSTRAINT_CHECKING).starts_with("67: "));
}

} // namespace
} // namespace vyr::test

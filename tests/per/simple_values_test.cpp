// Numbers, strings and identifiers: their fields, their padding, and what is refused.
#include <gmock/gmock.h>

#include <bitset>
#include <deque>

#include "tests/per/fields.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;
using std::int32_t, std::int64_t, std::uint64_t, std::uint8_t;

Bytes bytes(std::string_view text) { return pointingTo<uint8_t>(text); }
Bytes bitsOf(std::string_view text, std::uint32_t count) { return {count, bytes(text).elements}; }

TEST(PerNumbers, takeTheFieldOfTheirRange)
{
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    const Type integer = t.integer();
    addBetween(cases, "one value", integer.range(5, 5), 5, "");
    addBetween(cases, "255 values", integer.range(0, 254), 7, "x07");
    addBetween(cases, "256 values", integer.range(0, 255), 7, "| x07");
    addBetween(cases, "64K values", integer.range(-1, 65534), 7, "| x0008");
    addBetween(cases, "a lower bound", integer.range(-1, {}), 255, "| x02 x0100");
    addBetween(cases, "no bounds", integer, -129, "| x02 xFF7F");
    addBetween(cases, "unsigned with its top bit", integer, uint8_t{200}, "| x02 x00C8");
    addBetween(cases, "nine octets", integer, UINT64_MAX, "| x09 x00FFFFFFFFFFFFFFFF");
    addBetween(cases, "in the root", integer.range(0, 7).extensible(), 3, "0 011");
    addBetween(cases, "shorter than the root's field", integer.range(0, int64_t{1} << 50).extensible(), int64_t{-1},
               "1 | x01 xFF");
    addBetween(cases, "in a gap of the root", integer.constrained(range(0, 1) | range(6, 7)).extensible(), 3, "1 | x01 x03");
    cases.add("more than 64K values", integer.range(0, 65536), 5, {aligned("00 | x05"), unaligned("0 x0005")});
    cases.add("all of 64 bits", integer.range(INT64_MIN, INT64_MAX), INT64_MAX,
              {aligned("111 | xFFFFFFFFFFFFFFFF"), unaligned("xFFFFFFFFFFFFFFFF")});

    const Type wide = integer.range(-1, 0xFFFFFF - 1);
    cases.add("three octets of three", between<int32_t>(t, wide), Between<int32_t>{.value = 0xABCDEF - 1},
              {aligned("1 10 | xABCDEF 1"), unaligned("1 xABCDEF 1")});
    cases.add("outside a wide root", wide.extensible(), -2, both("1 | x01 xFE"));

    cases.refuseValue("above its range", between<int32_t>(t, integer.range(0, 10)), Between<int32_t>{.value = 11},
                      VYR_RC_CONSTRAINT_VIOLATED, "'value'");
    cases.refuse<int32_t>("a field beyond the range", integer.range(0, 5), "E0", VYR_RC_CONSTRAINT_VIOLATED, "value = 7");
    cases.refuse<int32_t>("a needless zero", integer, "02 00 7F", "D0037");
    cases.refuse<uint8_t>("too large for its place", integer, "02 01 00", VYR_RC_LIMIT_EXCEEDED, "256");
    cases.refuse<uint64_t>("negative for an unsigned place", integer, "01 FF", VYR_RC_LIMIT_EXCEEDED, "D0023");
    cases.refuse<int64_t>("an offset that wraps", integer.range(1, {}), "08 FFFFFFFFFFFFFFFF", VYR_RC_CONSTRAINT_VIOLATED,
                          "D0062");
    cases.refuse<int64_t>("nine octets, signed", integer, "09 00FFFFFFFFFFFFFFFF", VYR_RC_LIMIT_EXCEEDED, "length = 9");
    cases.run();
}

TEST(PerNumbers, areOutsideTheRootWhereItHasAGap)
{
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    const Type gaps = t.integer().constrained(((range(0, 1) | value(3)) | (range(5, 9) & range(6, 7))).extensible());
    cases.add("in a part of a union", gaps, 3, both("0 011"));
    cases.add("in an intersection", gaps, 6, both("0 110"));
    cases.add("between the parts", gaps, 2, both("1 | x01 x02"));
    cases.add("in half of the intersection", gaps, 5, both("1 | x01 x05"));
    cases.run();
}

TEST(PerNumbers, inAWideAlignedRangeTakeTheirShortestForm)
{
    CoderCases cases{"PER"};
    const Type wide = cases.types.integer().range(0, 0x800000);
    cases.refuse<int32_t>("a needless zero", wide, aligned("01 | x007F"), "D0037");
    cases.refuse<int32_t>("beyond the range", wide, aligned("10 | x800001"), VYR_RC_CONSTRAINT_VIOLATED, "8388609");
    cases.refuse<int32_t>("more octets than the range has", wide, aligned("11 | x01000000"), VYR_RC_CONSTRAINT_VIOLATED,
                          "16777216");
    cases.run();
}

TEST(PerNumbers, mayBeHuge)
{
    CoderCases cases{"PER", "UPER"};
    const Type integer = cases.types.integer();
    addBetween(cases, "unsigned 255", integer.magnitude(), bytes("\xFF"), "| x02 x00FF");
    addBetween(cases, "256 values", integer.range(-1, 254), bytes("\x05"), "| x06");
    addBetween(cases, "a bound longer than the offset", integer.range(INT64_MIN, {}), bytes({"\x80\0\0\0\0\0\0\x01", 8}),
               "| x01 x01");
    addBetween(cases, "outside the root", integer.range(0, 7).extensible(), bytes("\x09"), "1 | x01 x09");
    cases.add("a wide range", integer.range(0, int64_t{1} << 40), bytes("\x05"),
              {aligned("000 | x05"), unaligned("0 x0000000005")});
    const auto upTo = [&](std::size_t octets) {
        Octets allOnes(1 + octets, 0xFF);
        allOnes[0] = 0;
        return integer.range(0, Number{allOnes});
    };
    cases.add("256 bits, not 256 values", upTo(32), bytes("\x01\x05"),
              {aligned("00001 | x0105"), unaligned(repeated(30, "00") + "x0105")});
    cases.add("more octets than one octet counts", upTo(256), bytes("\x05"),
              {aligned("x00 x05"), unaligned(repeated(255, "00") + "x05")});
    cases.accept("unsigned 255 from older versions", integer.magnitude(), bytes("\xFF"), "01 FF");
    cases.refuse<Bytes>("beyond the range", integer.range(0, 5), "E0", VYR_RC_CONSTRAINT_VIOLATED, "0x07");
    cases.refuse<Bytes>("needlessly long", integer, "02 FF 80", "D0022");
    cases.refuse<Bytes>("no octets", integer, "00", "D0037");
    cases.refuse<Bytes>("4097 octets", integer, both("x9001" + repeated(4097)), VYR_RC_LIMIT_EXCEEDED, "length = 4097");
    cases.run();
}

TEST(PerNumbers, enumeratorsGoByIndex)
{
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    const Type open = t.enumerated({{"a", 1}, {"b", 5}, {"c", 9}}, {{"d", 20}});
    cases.add("of the root", open, 9, both("0 10"));
    cases.add("an addition", open, 20, both("1 0000000"));
    cases.add("of a newer version", open, INT32_MAX - 70, both("1 1 | x01 x46"));
    cases.add("the same, unsigned", open, std::uint32_t{INT32_MAX - 5}, both("1 0000101"));
    const Type crowded = t.enumerated({{"stop", 0}, {"go", 5}}, {{"wait", 125}});
    cases.add("of a newer version, not taken for an addition", crowded, std::int8_t{-128}, both("1 0000010"));
    cases.add("nor for one of the root", crowded, INT32_MIN + 1, both("1 1 | x04 x7FFFFFFA"));
    cases.add("the same, unsigned", crowded, std::uint32_t{0x80000001}, both("1 1 | x04 x7FFFFFFA"));
    cases.refuseValue("none", t.enumerated({{"a", 0}, {"b", 1}}), 2, VYR_RC_CONSTRAINT_VIOLATED, "ENUMERATED: 2");
    cases.refuse<int32_t>("an index beyond the root", open, both("0 11"), VYR_RC_CONSTRAINT_VIOLATED, "ENUMERATED: 3");
    cases.refuse<int32_t>("an index that wraps", open, both("1 1 | x08 xFFFFFFFFFFFFFFFF"), VYR_RC_LIMIT_EXCEEDED, "D0023");
    cases.run();
}

TEST(PerStrings, arePaddedUnlessShortOrEmpty)
{
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    addBetween(cases, "two octets", t.octetString().size(2), bytes("ab"), "x6162");
    addBetween(cases, "three octets", t.octetString().size(3), bytes("abc"), "| x616263");
    addBetween(cases, "one of up to two", t.octetString().size(0, 2), bytes("a"), "01 | x61");
    addBetween(cases, "none of up to two", t.octetString().size(0, 2), bytes(""), "00");
    addBetween(cases, "no bits, in place", t.bitString().size(0, 8), Varying<uint8_t, 1>{}, "0000");
    addBetween(cases, "16 bits", t.bitString().size(16), bitsOf("ab", 16), "x6162");
    addBetween(cases, "10 bits in an integer", t.bitString().size(10), std::uint16_t{0xA5C0}, "xA5 11");
    addBetween(cases, "28 bits in an integer", t.bitString().size(28), std::uint32_t{0x12345670}, "| x123456 0111");
    addBetween(cases, "all bits of an integer, extensible", t.bitString().size(32).extensible(), std::uint32_t{0x12345678},
               "0 | x12345678");
    addBetween(cases, "17 bits", t.bitString().size(17), bitsOf("ab\x80", 17), "| x6162 1");
    addBetween(cases, "outside the root", t.octetString().size(1, 2).extensible(), bytes("abc"), "1 | x03 x616263");
    addBetween(cases, "digits of 12 bits at most", t.numericString().size(0, 3), pointingTo(" 0"), "10 0000 0001");
    addBetween(cases, "digits of 16 bits at most", t.numericString().size(1, 4), pointingTo("9"), "00 | 1010");

    cases.refuseValue("too short", t.octetString().size(2, {}), bytes("a"), VYR_RC_CONSTRAINT_VIOLATED, "length of value = 1");
    cases.refuse<Bytes>("a length beyond the range", t.octetString().size(1, 5), "E0 00", VYR_RC_CONSTRAINT_VIOLATED,
                        "length of value = 8");
    cases.refuse<Varying<uint8_t, 4>>("no room", t.octetString().size(1, 4).extensible(), both("1 | x05"),
                                      VYR_RC_CONSTRAINT_VIOLATED, "value = 5");
    cases.refuse<Varying<uint8_t, 4>>("no room for an ANY", t.any(), "05 0102030405", VYR_RC_CONSTRAINT_VIOLATED, "value = 5");
    cases.refuse<Bytes>("a long length for a short string", t.octetString(), "80 01 61", "D0037");
    cases.refuse<Bytes>("a fragment of 80K", t.octetString(), "C5", "D0037");
    cases.run();
}

TEST(PerStrings, inAPaddedArrayBehindAPointerAreFilledUp)
{
    using Room = char[5];
    CoderCases cases{"PER", "UPER"};
    Room padded = "ab  ";
    cases.accept("two of four", cases.types.ia5String().size(1, 4).padded(), &padded,
                 {aligned("01 | x6162"), unaligned("01 1100001 1100010")});
    cases.run();
}

TEST(PerStrings, loseBlanksThatTheirAlphabetLacks)
{
    using Array = char[4];
    const Array two{'A', 'B', ' ', ' '}, none{' ', ' ', ' ', ' '};
    CoderCases cases{"PER", "UPER"};
    const Type letters = cases.types.printableString().from("AB").padded(),
               withBlank = cases.types.ia5String().from(" AB").padded();
    cases.add("two of four", letters.size(1, 4), two, both("01 01"));
    cases.add("none", letters.size(0, 4), none, both("000"));
    cases.add("blanks of the alphabet", withBlank.size(1, 4), two, both("11 01 10 00 00"));
    cases.refuseValue("fewer than there must be", letters.size(3, 4), two, VYR_RC_CONSTRAINT_VIOLATED, "bad character: ' '");
    cases.run();
}

TEST(PerStrings, namedBitsLoseTheirTrailingZeros)
{
    TableBuilder t;
    const Type flags = t.bitString().names({{"a", 0}, {"b", 1}});
    PerWorld world{t.pdu(flags.as<Bytes>()).pdu(flags.size(4, 8).as<Bytes>())};
    EXPECT_EQ(world.encode(VYR_PER_ALIGNED, bitsOf("\x40", 8), 1), hex("02 40"));
    EXPECT_EQ(world.encode(VYR_PER_ALIGNED, bitsOf("\xFF", 1), 2), aligned("000 | 1000"));
    vyrSetCompatibilityFlags(&world, 0x20000);
    EXPECT_EQ(world.encode(VYR_PER_ALIGNED, bitsOf("\x40", 8), 1), hex("08 40"));
}

TEST(PerStrings, charactersGoByTheirAlphabet)
{
    using Wide = Counted<const char32_t>;
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    const Type greek = t.universalString().constrained(from(U"αβγ")),
               scattered = t.universalString().constrained(from(U"a中😀"));
    cases.add("in one row", greek, Wide{2, U"γα"}, both("x02 10 00"));
    cases.add("across rows", scattered, Wide{2, U"😀中"}, both("x02 10 01"));
    cases.add("without an alphabet", t.universalString(), Wide{1, U"😀"}, "01 0001F600");
    cases.add("wide, as UTF-8", t.utf8String(), Wide{2, U"aα"}, "03 61 CEB1");
    cases.add("by position, or by value where that fits", t.ia5String().from("ABCDEFGHIJKLMNOPQ"), pointingTo("B"),
              {aligned("x01 x42"), unaligned("x01 00001")});
    cases.add("no bits for the only letter", t.ia5String().from("a"), pointingTo("aaa"), "03");
    cases.refuseValue("not permitted", t.numericString(), pointingTo("12x"), VYR_RC_CONSTRAINT_VIOLATED, "E0064");
    cases.refuseValue("not in the row", greek, Wide{1, U"δ"}, VYR_RC_CONSTRAINT_VIOLATED, "E0064");
    cases.refuseValue("no UTF-8", t.utf8String(), pointingTo("\xC3"), "E0120");
    cases.refuse<Counted<char>>("a position beyond the alphabet", t.numericString(), "01 F0", VYR_RC_CONSTRAINT_VIOLATED,
                                "D0064");
    cases.refuse<Wide>("the same across rows", scattered, "01 C0", VYR_RC_CONSTRAINT_VIOLATED, "D0064");
    cases.refuse<Counted<char>>("no UTF-8", t.utf8String(), "01 C0", "D0120");
    cases.refuse<char*>("a NUL in a text", t.ia5String(), "01 00", "D0046");
    cases.run();
}

// The characters of a VisibleString are checked eight at a time.
TEST(PerStrings, everyCharacterOfARangeIsChecked)
{
    const auto encodings = [](std::string_view text) {
        std::string eight = std::bitset<8>(text.size()).to_string(), seven = eight;
        for (const char character : text) {
            eight += std::bitset<8>(static_cast<uint8_t>(character)).to_string();
            seven += std::bitset<7>(static_cast<uint8_t>(character)).to_string();
        }
        return Encodings{aligned(eight + " xFF"), unaligned(seven + " xFF")};
    };
    struct Followed
    {
        Counted<char> text;
        uint8_t ones;
    };
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    const Type type = t.sequence<Followed>("Followed", {t.field("text", t.visibleString(), &Followed::text),
                                                        t.field("ones", t.integer().range(0, 255), &Followed::ones)});
    std::deque<std::string> kept;
    constexpr std::string_view longest = " ~a!}Z 0~ bcdefg~";
    for (std::size_t length = 1; length <= longest.size(); ++length) {
        const std::string_view text = longest.substr(0, length);
        cases.add(std::string{text}, type, Followed{pointingTo(text), 255}, encodings(text));
        for (const std::size_t position : {std::size_t{0}, length / 2, length - 1}) {
            for (const char outside : {'\x1F', '\x7F', '\x80', '\xFF'}) {
                std::string& wrong = kept.emplace_back(text);
                wrong[position] = outside;
                const std::string what = std::to_string(position) + " of " + std::to_string(length);
                cases.refuse<Followed>(what, type, encodings(wrong), VYR_RC_CONSTRAINT_VIOLATED, "D0064");
                cases.refuseValue(what, type, Followed{pointingTo(wrong), 255}, VYR_RC_CONSTRAINT_VIOLATED, "E0064");
            }
        }
    }
    cases.run();
}

// A table may give the characters 8 bits in the unaligned variant too, where they begin at any bit.
TEST(PerStrings, eightBitCharactersNeedNoOctetBoundary)
{
    struct Preceded
    {
        uint8_t bit;
        Counted<char> text;
    };
    TableBuilder t;
    const Type text = t.ia5String().as<Counted<char>>();
    t.pdu(t.sequence<Preceded>(
        "Preceded", {t.field("bit", t.integer().range(0, 1), &Preceded::bit), t.field("text", text, &Preceded::text)}));
    const VyrControlTable& table = t.table();
    const_cast<VyrTypeEntry&>(table.types[table.fields[1].type]).count = 8;
    World world{t, vyrLinkPer};

    // 1, the length 8, and "aaaaaaaa".
    const auto value = world.decode<Preceded>(VYR_PER_UNALIGNED, hex("84 30 B0 B0 B0 B0 B0 B0 B0 80"));
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(std::string_view(value->text.elements, value->text.count), "aaaaaaaa");
}

TEST(PerStrings, olderVersionsIgnoreTheAlphabetOutsideTheRoot)
{
    CoderCases cases{"PER", "UPER"};
    const Type digits = cases.types.numericString().size(1).extensible();
    cases.add("inside", digits, pointingTo("1"), both("0 0010"));
    cases.add("outside", digits, pointingTo("12"), both("1 | x02 x3132"));
    cases.run(0, 0, [](World& world) { vyrSetCompatibilityFlags(&world, 0x1000); });
}

TEST(PerIdentifiersAndReals, areTheContentsOctetsOfBer)
{
    using Arcs = Varying<uint64_t, 3, std::uint16_t>;
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    addBetween(cases, "arcs", t.objectIdentifier(), Arcs{3, {1, 2, 840}}, "| x03 x2A8648");
    using Arcs32 = Varying<std::uint32_t, 12, std::uint16_t>;
    addBetween(cases, "a second arc above 39", t.objectIdentifier(), Arcs32{3, {2, 999, 127}}, "| x03 x88377F");
    addBetween(cases, "28 and 29 bits", t.objectIdentifier(), Arcs32{4, {0, 39, 0xFFFFFFF, 0x10000000}},
               "| x0A x27 xFFFFFF7F x8180808000");
    cases.refuse<Varying<std::uint16_t, 4, std::uint16_t>>("an arc beyond its field", t.objectIdentifier(), "04 2A 848000",
                                                           VYR_RC_LIMIT_EXCEEDED, "65536");
    addBetween(cases, "a half", t.real(), 0.5, "| x03 x80FF01");
    cases.add("a decimal text", t.real(), static_cast<const char*>("15.E-1"), "07 03 31352E452D31");
    cases.refuseValue("an arc of 33 bits", t.objectIdentifier(), Arcs{3, {1, 2, uint64_t{1} << 32}}, VYR_RC_LIMIT_EXCEEDED,
                      "IDENTIFIER: 3");
    cases.refuseValue("contents without octets", t.objectIdentifier(), Bytes{}, "E0037");
    cases.refuse<Arcs>("one arc too many", t.objectIdentifier(), "03 2A0304", VYR_RC_CONSTRAINT_VIOLATED, "value = 4");
    cases.refuse<Arcs>("an arc of 35 bits", t.objectIdentifier(), "06 2A FFFFFFFF7F", VYR_RC_LIMIT_EXCEEDED, "too long: 35");
    cases.refuse<Arcs>("an arc without end", t.objectIdentifier(), "02 2A 86", "D0037");
    cases.refuse<double>("an even mantissa", t.real(), "03 800002", "D0037");
    cases.refuse<double>("zero with a vast exponent", t.real(), "0D 03 304532303030303030303030", "D0043");
    cases.refuse<double>("beyond the largest", t.real(), "04 81 03FF 03", "D0099");
    cases.refuse<double>("fragments", t.real(), "C1 80", "D0037");
    cases.run();
}

TEST(PerDecoder, isStrictOnRequest)
{
    TableBuilder t;
    t.pdu(between<int32_t>(t, t.integer().range(0, 255))).pdu(t.octetString().size(0, 3).as<Bytes>());
    t.pdu(t.integer().range(0, 7).extensible().as<int32_t>()).pdu(t.octetString().as<Bytes>());
    t.pdu(t.octetString().size(1, 2).extensible().as<Bytes>());
    const std::tuple<int, Octets, const char*> cases[] = {
        {1, hex("81 07 80"), "padding bits are not zero"},
        {1, hex("80 07 81"), "after the PDU"},
        {2, hex("41 61"), "after the length"},
        {3, aligned("1 | x01 x03"), "D0062"},
        {4, aligned("xC1" + repeated(16384) + "xC1" + repeated(16384) + "x00"), "not grouped correctly"},
        {5, aligned("1 | x01 x61"), "D0063"},
    };
    PerWorld lenient{t}, strict{t, STRICT_ENCODING_DECODING_RULES};
    for (const auto& [pdu, input, message] : cases) {
        EXPECT_TRUE(lenient.decode<uint8_t>(VYR_PER_ALIGNED, input, pdu)) << lenient.message();
        EXPECT_FALSE(strict.decode<uint8_t>(VYR_PER_ALIGNED, input, pdu)) << message;
        EXPECT_THAT(strict.message(), testing::HasSubstr(message));
    }
}

TEST(PerDecoder, acceptsLongFormsWhenRelaxed)
{
    CoderCases cases{"PER", "UPER"};
    cases.accept("a number", cases.types.integer(), 127, "02 00 7F");
    cases.accept("a length", cases.types.octetString(), bytes("a"), "80 01 61");
    cases.run(0, VYR_RELAXED);
}

} // namespace
} // namespace vyr::test

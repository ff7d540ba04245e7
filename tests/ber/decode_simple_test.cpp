// Numbers, truth values and identifiers as the BER decoder reads them. Octets with a clause are examples of X.690.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

using testing::ElementsAre;
using Octets8 = Counted<std::uint8_t>;

// Both texts stop at "check", before the part that names the place, so that one constant serves
// for types of every kind.
constexpr char needlesslyLong[] = "D0022E: Integer or enumerated value needlessly long; check";
constexpr char misencoded[] = "D0037E: Value misencoded or length wrong for value; check";

// 8.3
TEST(BerDecoder, readsIntegers)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type type = t.integer();
    // The pointer is null and only carries the type from which Number is deduced; nothing reads
    // through it. The same checks can thus run for each way of storing the number.
    const auto addNumber = [&]<class Number>(const char* name, const Number*) {
        cases.add<Number>(name, type, "02 01 7F");
        cases.refuse<Number>(std::string{name} + ", a zero too many", type, "02 02 00 7F", needlesslyLong);
        cases.refuse<Number>(std::string{name} + ", empty", type, "02 00", misencoded);
        cases.refuse<Number>(std::string{name} + ", constructed", type, "22 03 02 01 05",
                             "D0053S: Expected primitive type but found constructed; check");
    };
    addNumber("1 octet", static_cast<std::int8_t*>(nullptr));
    addNumber("8 octets", static_cast<std::int64_t*>(nullptr));
    addNumber("unsigned", static_cast<std::uint32_t*>(nullptr));
    // One asterisk belongs to the parameter, so Number is std::int32_t* here, a number that the
    // decoder has to put in a block of its own.
    addNumber("behind a pointer", static_cast<std::int32_t**>(nullptr));
    addNumber("of any length", static_cast<Octets8*>(nullptr));

    cases.add<std::int64_t>("the least", type, "02 08 80 00 00 00 00 00 00 00");
    // The contents are signed, so 2^64 - 1 needs a zero octet in front. For an unsigned number of
    // 8 octets, 9 octets of contents are therefore not yet too many.
    cases.add<std::uint64_t>("the greatest", type, "02 09 00 FF FF FF FF FF FF FF FF");
    cases.add<Octets8>("a greater one", type, "02 0A 7F 00 00 00 00 00 00 00 00 01");
    // The number in this message is the length, 9 octets. In the next case the value can still be
    // read, and the message gives it instead: 01 2C is 300.
    cases.refuse<std::int64_t>("9 octets", type, "02 09 01 00 00 00 00 00 00 00 00", VYR_RC_LIMIT_EXCEEDED,
                               "D0023E: Integer or enumerated value too long: 9; check");
    cases.refuse<std::int8_t>("300 in an octet", type, "02 02 01 2C", VYR_RC_LIMIT_EXCEEDED,
                              "D0023E: Integer or enumerated value too long: 300; check");
    // FF FF is -1, which FF alone says too. Sign bits that only repeat are needless just like the
    // leading zeros above.
    cases.refuse<std::int64_t>("-1 with two octets", type, "02 02 FF FF", needlesslyLong);
    cases.refuse<std::uint32_t>("a negative one", type, "02 01 80", VYR_RC_NEGATIVE_UNSIGNED,
                                "D0076S: A negative unsigned integer encountered; check");
    cases.refuse<Octets8>("a negative one of any length", type.magnitude(), "02 01 80", VYR_RC_NEGATIVE_UNSIGNED,
                          "D0076S: A negative unsigned integer");
    // 82 10 01 announces 4097 octets: the 01 and the 4096 zeros, each written as two digits.
    cases.refuse<Octets8>("4097 octets", type, "02 82 10 01 01" + std::string(2 * 4096, '0'), VYR_RC_LIMIT_EXCEEDED,
                          "D0144E: Integer or enumerated value too long: length = 4097; check");
    cases.run();
}

// 8.2, 8.8, 8.4
TEST(BerDecoder, readsSimpleValues)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    cases.add<std::uint8_t>("FALSE", t.boolean(), "01 01 00");
    // BER takes any octet but zero for TRUE, while DER has FF only, so 01 comes back as FF.
    cases.add<std::uint8_t>("any TRUE", t.boolean(), "01 01 01", "01 01 FF");
    cases.refuse<std::uint8_t>("half a BOOLEAN", t.boolean(), "01 00", misencoded);
    cases.refuse<std::uint8_t>("two BOOLEANs", t.boolean(), "01 02 FF 00", misencoded);
    cases.add<std::uint8_t>("NULL", t.null(), "05 00");
    const Type nothing = t.null().implicitTag(0).as<std::uint8_t>();
    cases.add<std::uint8_t>("NULL that takes no room", nothing, "80 00");
    // The size is set to 0 in the type's record itself, after the case was added and before run().
    // No call on the type does this here, so the index is needed to find the record.
    t.records().types[t.index(nothing)].size = 0;
    cases.refuse<std::uint8_t>("NULL with something in it", t.null(), "05 01 00", misencoded);
    cases.add<std::int32_t>("ENUMERATED", t.enumerated({{"a", 0}, {"b", 5}}), "0A 01 05");
    // ENUMERATED is encoded like a signed INTEGER, so 200 takes two octets, 00 C8, although the
    // value then fits into one unsigned octet.
    cases.add<std::uint8_t*>("unsigned ENUMERATED", t.enumerated({{"a", 0}, {"b", 200}}), "0A 02 00 C8");
    cases.run();
}

TEST(BerDecoder, findsEnumeratorsInTheirTable)
{
    DecodingCases cases;
    TableBuilder& t = cases.types.flags(VYR_TABLE_ENUM_INDEXES);
    const Type closed = t.enumerated({{"a", 0}, {"b", 1}, {"c", 5}});
    // The second, empty list makes this type extensible: a value that is not listed is accepted
    // here, while closed refuses it.
    const Type open = t.enumerated({{"a", 0}, {"b", 1}, {"c", 5}}, {});
    cases.add<std::int32_t>("the third", closed, "0A 01 05");
    cases.add<std::uint8_t>("the third, unsigned", closed, "0A 01 05");
    cases.refuse<std::int32_t>("not listed", closed, "0A 01 07", VYR_RC_CONSTRAINT_VIOLATED,
                               "D0071S: Value not among the ENUMERATED: 7; check");
    cases.run();

    World world(t.pdu(open.as<std::int16_t>()), vyrLinkBer);
    const auto value = world.decode<std::int16_t>(VYR_BER, hex("0A 01 07"));
    ASSERT_TRUE(value) << world.message();
    // The input says 7, but an index is stored: 3 lies behind the places 0 to 2 of the three
    // listed enumerators.
    EXPECT_EQ(*value, 3); // the place of all that are not listed
}

// 8.5, 11.3
TEST(BerDecoder, readsReals)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type type = t.real();
    cases.add<double>("1", type, "09 03 80 00 01");
    // The mantissa 01 02 is 258 = 129 * 2. DER wants an odd mantissa, so the factor moves into the
    // exponent: 81 is 129, with exponent 1.
    cases.add<double>("258", type, "09 04 80 00 01 02", "09 03 80 01 81");
    // 90 selects base 8, and FE is the exponent -2. 8^-2 equals 2^-6, hence FA to base 2 in the
    // expected octets.
    cases.add<double>("1/64 to base 8", type, "09 03 90 FE 01", "09 03 80 FA 01");
    cases.add<double>("0", type, "09 00");
    cases.add<float>("PLUS-INFINITY", type, "09 01 40");
    // The first octet 02 announces decimal text, here "1.5". As a double it is written back in
    // binary, as 3 * 2^-1.
    cases.add<double>("1.5 as text", type, "09 04 02 31 2E 35", "09 03 80 FF 03");
    // As text the value is written back in the normal decimal form, here "15.E-1" behind the octet
    // 03. The next case reads a binary number into the same kind of member and gets "258.E+0".
    cases.add<char*>("1.5 kept as text", type, "09 04 02 31 2E 35", "09 07 03 31 35 2E 45 2D 31");
    cases.add<char*>("258 as text", type, "09 04 80 00 01 02", "09 08 03 32 35 38 2E 45 2B 30");
    // MixedReal keeps the kind that came: decimal text is written as text again, and the binary 1
    // below as binary.
    cases.add<MixedReal>("text stays text", type, "09 04 02 31 2E 35", "09 07 03 31 35 2E 45 2D 31");
    cases.add<MixedReal>("a number stays a number", type, "09 03 80 00 01");
    cases.add<MixedReal>("MINUS-INFINITY", type, "09 01 41");
    // 81 announces two octets of exponent, but 00 01 would fit into one. In the float case below,
    // 00 FF needs both, because FF alone would be -1; 2^255 is beyond what a float can hold.
    cases.refuse<double>("an exponent too long", type, "09 04 81 00 01 01", "D0020E: Exponent needlessly long; check");
    cases.refuse<double>("no digits", type, "09 02 01 2B", "D0038E: Expected digits in mantissa; check");
    cases.refuse<float>("too large for a float", type, "09 04 81 00 FF 01",
                        "D0099E: Real value too large for local representation; check");
    cases.refuse<double>("constructed", type, "29 00", "D0053S: Expected primitive type but found constructed; check");
    // Encoders rewrite texts: these come from arrays of the same size.
    cases.add<char[11]>("1343893580", type, "09 0D 03 31 33 34 33 38 39 33 35 38 2E 45 31");
    // The input "25.E-2" has six characters, yet the array has room for three and the terminator.
    // The decoder has to shorten the text to ".25" instead of copying it.
    cases.add<char[4]>(".25", type, "09 07 03 32 35 2E 45 2D 32");
    cases.add<char[6]>("3E-10", type, "09 07 03 33 2E 45 2D 31 30");
    // "1.25" has four characters and cannot be shortened, so there is no room left for the
    // terminator.
    cases.refuse<char[4]>("a text without room", type, "09 05 02 31 2E 32 35", VYR_RC_CONSTRAINT_VIOLATED,
                          "D0063S: Size constraint violated, length of value = 4; check");
    cases.run();

    TableBuilder unlinked;
    World world(unlinked.pdu(unlinked.real().as<double>()), vyrLinkBer);
    // The table is shared by all tests, so the entry is kept and put back at the end. EXPECT does
    // not leave the function on failure, so the last line is reached either way; with ASSERT,
    // later tests could find no decoder for REAL.
    const auto linked = pointerTbl.berRealDecode;
    pointerTbl.berRealDecode = nullptr;
    EXPECT_FALSE(world.decode<double>(VYR_BER, hex("09 00")));
    EXPECT_EQ(world.code(), 32);
    pointerTbl.berRealDecode = linked;
}

// 8.19
TEST(BerDecoder, readsObjectIdentifiers)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type type = t.objectIdentifier();
    const auto add = [&]<class Arcs>(const std::string& name, const Arcs*) {
        // 81 34 is 1 * 128 + 52 = 180, which stands for the first two arcs, 2 and 100. The
        // identifier is 2.100.3.
        cases.add<Arcs>(name + ", 8.19.5", type, "06 03 81 34 03");
        cases.add<Arcs>(name + ", 2.47.840", type, "06 04 7F 86 48 01");
        // 8F FF FF FF 7F is 2^32 - 1. The case with 33 bits has the next number, 2^32, as 90 80 80
        // 80 00.
        cases.add<Arcs>(name + ", greatest arc", type, "06 06 2A 8F FF FF FF 7F");
        cases.refuse<Arcs>(name + ", empty", type, "06 00", misencoded);
        cases.refuse<Arcs>(name + ", needless octet", type, "06 03 2A 80 01", "D0024E: Sub-identifier needlessly long; check");
        cases.refuse<Arcs>(name + ", 33 bits", type, "06 06 2A 90 80 80 80 00", VYR_RC_LIMIT_EXCEEDED,
                           "D0025E: Sub-identifier too long: 33; check");
        // C8 has its highest bit set, so another octet of the arc would have to follow, but the
        // contents end there.
        cases.refuse<Arcs>(name + ", ends in an arc", type, "06 03 2A 86 C8", misencoded);
        cases.refuse<Arcs>(name + ", constructed", type, "26 00", "D0053S: Expected primitive type but found constructed");
    };
    // The same identifiers go through four ways of storing arcs: an array in place, one behind a
    // pointer, a block with count and arcs together, and a linked list.
    add("in place", static_cast<Varying<std::uint32_t, 4, std::uint16_t>*>(nullptr));
    add("behind a pointer", static_cast<Counted<std::uint32_t, std::uint16_t>*>(nullptr));
    add("in a block of its own", static_cast<Trailing<std::uint32_t, std::uint16_t>**>(nullptr));
    add("linked", static_cast<Node<std::uint32_t>**>(nullptr));
    // Four octets hold five arcs, since 2A alone stands for 1 and 2. The array has to be checked
    // against the arcs and not against the octets.
    cases.refuse<Varying<std::uint32_t, 4, std::uint16_t>>("5 arcs for 4", type, "06 04 2A 03 04 05",
                                                           VYR_RC_CONSTRAINT_VIOLATED,
                                                           "D0063S: Size constraint violated, length of value = 5; check");
    // 84 A2 70 is 4 * 16384 + 34 * 128 + 112 = 70000, more than the 65535 that fit into 16 bits.
    // This message gives the value, the one for 33 bits gives the width.
    cases.refuse<Counted<std::uint16_t, std::uint16_t>>("70000 in two octets", type, "06 04 2A 84 A2 70", VYR_RC_LIMIT_EXCEEDED,
                                                        "D0025E: Sub-identifier too long: 70000; check");

    // Kept as contents octets.
    cases.add<Octets8>("encoded", type, "06 03 81 34 03");
    cases.add<Varying<std::uint8_t, 250>>("encoded in place", type, "06 03 81 34 03");
    cases.add<Octets8>("8.20.5", t.relativeOid(), "0D 04 C2 7B 03 02");
    cases.refuse<Octets8>("encoded, empty", type, "06 00", misencoded);
    cases.refuse<Octets8>("encoded, constructed", type, "26 00",
                          "D0137E: Encoding of an object identifier must be primitive: ");
    // The array would have room for 250 octets, so the refusal comes from a limit of the decoder's
    // own. 81 E2 is the length 226.
    cases.refuse<Varying<std::uint8_t, 250>>("226 octets in place", type, "06 81 E2" + std::string(2 * 226, '1'),
                                             VYR_RC_LIMIT_EXCEEDED,
                                             "D0015E: Object identifier has too many subidentifiers: 226; check");
    cases.run();
}

// Arcs may lie further apart than they are wide.
TEST(BerDecoder, makesRoomForTheGapsBetweenArcs)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type type = t.objectIdentifier().as<Varying<std::uint32_t, 4, std::uint16_t>*>();
    const Octets arcs = hex("06 04 2A 86 48 01");
    cases.add("two octets in four", t.requirePdu(type), arcs, arcs);
    t.records().types[t.index(type)].lenWidth = 2;
    cases.run();
}

TEST(BerDecoder, splitsTheFirstNumberOfAnObjectIdentifier)
{
    inAnyMemory([] {
        using Arcs = Varying<std::uint32_t, 4, std::uint16_t>;
        TableBuilder t;
        World world(t.pdu(t.objectIdentifier().as<Arcs>()), vyrLinkBer);
        const auto first = [&world](const char* input) {
            const auto arcs = world.decode<Arcs>(VYR_BER, hex(input));
            // A failed decoding gives an empty list, so the comparison below fails with a message
            // instead of reading through a null result.
            return arcs ? std::vector(arcs->elements, arcs->elements + arcs->count) : std::vector<std::uint32_t>{};
        };
        // The first number is 40 times the first arc plus the second. As only the arc 2 may have a
        // second one above 39, everything from 80 on belongs to it: 39 gives 0.39, 40 gives 1.0,
        // 80 gives 2.0, and 81 00, which is 128, gives 2.48.
        EXPECT_THAT(first("06 01 00"), ElementsAre(0, 0));
        EXPECT_THAT(first("06 01 27"), ElementsAre(0, 39));
        EXPECT_THAT(first("06 01 28"), ElementsAre(1, 0));
        EXPECT_THAT(first("06 01 50"), ElementsAre(2, 0));
        EXPECT_THAT(first("06 02 81 00"), ElementsAre(2, 48));
    });
}

} // namespace
} // namespace vyr::test

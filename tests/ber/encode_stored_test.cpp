// What holds encodings: ANY, open types, contained values.
#include <gtest/gtest.h>

#include "tests/ber/encoding_cases.hpp"

namespace vyr::test {
namespace {

std::uint8_t five[] = {0x02, 0x01, 0x05};
std::uint8_t text[] = {0x04, 0x02, 0x41, 0x42};
std::uint8_t list[] = {0x30, 0x03, 0x02, 0x01, 0x01};

template <std::size_t N>
VyrOpenTypeValue holding(std::uint8_t (&encoding)[N])
{
    return {0, N, encoding, nullptr};
}

TEST(BerEncoder, copiesStoredEncodings)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    cases.add("ANY", t.any(), Counted<std::uint8_t>{3, five}, "02 01 05");
    cases.add("ANY in place", t.any(), Varying<std::uint8_t, 4>{3, {0x02, 0x01, 0x05}}, "02 01 05");
    cases.add("tagged ANY", t.any().explicitTag(0), Counted<std::uint8_t>{3, five}, {"A0 03 02 01 05", "A0 80 02 01 05 00 00"});
    static Node<Counted<std::uint8_t>> second{nullptr, {4, text}}, first{&second, {3, five}};
    cases.add("ANY in nodes", t.any(), &first, "02 01 05 04 02 41 42");
    static std::string xml = "<b>2</b>"; // what an XML decoder kept
    cases.refuse("XML in ANY", t.any(), pointingTo<std::uint8_t>(xml), "E0037E");
    cases.refuse("XML in an open type", t.openType(), VyrOpenTypeValue{0, 8, pointingTo<std::uint8_t>(xml).elements, nullptr},
                 "E0037E");
    // Of this length, "<t" is also a tag and a length. Few values begin with that tag, and none with such contents.
    static std::string longXml = "<text>" + std::string(105, 'a') + "</text>";
    cases.refuse("XML that is as long as it says in BER", t.any(), pointingTo<std::uint8_t>(longXml), "E0037E");
    static std::uint8_t segments[] = {0x3C, 0x06, 0x04, 0x04, 0x00, 0x00, 0x00, 0x41};
    cases.add("a UniversalString in segments", t.any(), Counted<std::uint8_t>{8, segments}, "3C 06 04 04 00 00 00 41");
    cases.refuse("empty ANY", t.any(), Counted<std::uint8_t>{}, "E0089E: Length of encoded data of ANY is 0");

    cases.add("open type", t.openType(), holding(five), "02 01 05");
    cases.add("tagged open type", t.openType().explicitTag(1), holding(five), {"A1 03 02 01 05", "A1 80 02 01 05 00 00"});
    cases.add("of another layout", t.openType(), DescribedOpenType<>{0, {3, five}, nullptr}, "02 01 05");
    static std::uint8_t two[] = {0x05, 0x00, 0x01, 0x01, 0xFF}, end[] = {0x05, 0x00, 0x00, 0x00}, cut[] = {0x04, 0x02, 0x41};
    for (const VyrOpenTypeValue& value : {holding(two), holding(end), holding(cut)})
        for (const Type& type : {t.openType(), t.openType().explicitTag(1)})
            cases.refuse("not one value in an open type", type, value, "E0037E");
    cases.refuse("empty open type", t.openType(), VyrOpenTypeValue{}, "E0090E: Length of encoded data of OpenType is 0");
    static std::int32_t number = 5;
    cases.refuse("only decoded", t.openType(), VyrOpenTypeValue{1, 0, nullptr, &number}, "E0141E: The 'decoded' field");
    cases.run();
}

// A program may fill several components with one ANY, so nobody counts the values in it.
TEST(BerEncoder, takesSeveralValuesInOneAny)
{
    TableBuilder t;
    World world(t.pdu(t.any().as<Counted<std::uint8_t>>()), vyrLinkBer, vyrLinkDer);
    std::uint8_t two[] = {0x05, 0x00, 0x01, 0x01, 0xFF};
    EXPECT_EQ(world.encode(VYR_DER, Counted<std::uint8_t>{5, two}), hex("05 00 01 01 FF"));
}

TEST(BerEncoder, encodesOpenTypesAlongWithTheirValue)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    const int integer = t.requirePdu(t.integer().as<std::int32_t>());
    const int pointed = t.requirePdu(t.visibleString().as<Counted<char>*>());
    static std::int32_t number = 5;
    static Counted<char> ab = pointingTo("ab"), broken{1, nullptr};
    static Counted<char>*pointer = &ab, *toBroken = &broken;
    cases.add("a number", t.openType(), VyrOpenTypeValue{integer, 0, nullptr, &number}, "02 01 05");
    cases.add("tagged", t.openType().explicitTag(1), VyrOpenTypeValue{integer, 0, nullptr, &number},
              {"A1 03 02 01 05", "A1 80 02 01 05 00 00"});
    cases.add("held through a pointer", t.openType(), VyrOpenTypeValue{pointed, 0, nullptr, &pointer}, "1A 02 61 62");
    cases.add("both forms: the encoding counts", t.openType(), VyrOpenTypeValue{integer, 4, text, &number}, "04 02 41 42");
    cases.refuse("no PDU number", t.openType(), VyrOpenTypeValue{0, 0, nullptr, &number}, "E0142E: The 'decoded' field");
    cases.refuse("a number too large", t.openType(), VyrOpenTypeValue{999, 0, nullptr, &number}, VYR_RC_OPEN_TYPE_AUTO,
                 "E0003S: PDU number not in range for an open type: 999");
    cases.refuse("a fault inside", t.openType(), VyrOpenTypeValue{pointed, 0, nullptr, &toBroken}, VYR_RC_NULL_IN_INPUT,
                 "E0011S: Unexpected NULL");
    cases.refuse("neither form", t.openType(), VyrOpenTypeValue{}, "E0090E");
    cases.run(AUTOMATIC_ENCDEC);
}

// An open type for one type only. An implicit tag takes the place of the first tag of its encoding.
TEST(BerEncoder, tagsStoredEncodingsAnew)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type octets = t.octetString().as<Counted<std::uint8_t>>();
    const Type numbers = t.sequenceOf(t.integer()).as<Counted<std::int8_t>>();
    cases.add("as it is", t.deferred(octets), holding(text), "04 02 41 42");
    cases.add("implicit", t.deferred(octets).implicitTag(2), holding(text), "82 02 41 42");
    cases.add("implicit, constructed", t.deferred(numbers).implicitTag(2), holding(list), "A2 03 02 01 01");
    cases.add("explicit", t.deferred(octets).explicitTag(2), holding(text), {"A2 04 04 02 41 42", "A2 80 04 02 41 42 00 00"});
    static std::uint8_t high[] = {0x9F, 0x81, 0x48, 0x01, 0x00};
    cases.add("a long tag before", t.deferred(octets).implicitTag(40), holding(high), "9F 28 01 00");
    static std::uint8_t cut[] = {0x9F, 0x81};
    cases.refuse("half a tag", t.deferred(octets).implicitTag(2), holding(cut), "E0037E");
    for (const auto& [rules, message] : {std::pair{VYR_DER, "E0143E"}, std::pair{VYR_CER, "E0090E"}})
        cases.refuse("no tag", t.deferred(octets).implicitTag(2), VyrOpenTypeValue{}, message, rules);
    cases.refuse("nothing", t.deferred(octets), VyrOpenTypeValue{}, "E0143E: The DeferDecoding directive");
    cases.run();
}

TEST(BerEncoder, encodesWhatWasToBeDeferred)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type octets = t.octetString().as<Counted<std::uint8_t>>();
    static Counted<std::uint8_t> ab{2, text + 2};
    const VyrOpenTypeValue decoded{0, 0, nullptr, &ab};
    cases.add("decoded", t.deferred(octets), decoded, "04 02 41 42");
    cases.add("decoded, implicit tag", t.deferred(octets).implicitTag(2), decoded, "82 02 41 42");
    cases.add("decoded, explicit tag", t.deferred(octets).explicitTag(2), decoded,
              {"A2 04 04 02 41 42", "A2 80 04 02 41 42 00 00"});
    cases.add("encoded", t.deferred(octets).implicitTag(2), holding(text), "82 02 41 42");
    cases.refuse("neither", t.deferred(octets), VyrOpenTypeValue{}, VYR_RC_NULL_IN_INPUT,
                 "E0011S: Unexpected NULL pointer in input");
    cases.run(DEFER);
}

TEST(BerEncoder, encodesContainedValues)
{
    using Octets = Counted<std::uint8_t>;
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type integer = t.integer().as<std::int32_t>();
    static std::int32_t number = 5;
    static std::uint8_t stored[] = {0x02, 0x01, 0x07};
    const Type inOctets = t.containing(t.octetString(), integer);
    const Type inBits = t.containing(t.bitString(), integer);
    cases.add("decoded", inOctets, Contained<std::int32_t, Octets>{{}, &number}, "04 03 02 01 05");
    cases.add("decoded, tagged", inOctets.implicitTag(1), Contained<std::int32_t, Octets>{{}, &number}, "81 03 02 01 05");
    cases.add("in a BIT STRING", inBits, Contained<std::int32_t, Octets>{{}, &number}, "03 04 00 02 01 05");
    cases.add("encoded", inOctets, Contained<std::int32_t, Octets>{{3, stored}, &number}, "04 03 02 01 07");
    cases.add("encoded bits", inBits, Contained<std::int32_t, Octets>{{24, stored}, nullptr}, "03 04 00 02 01 07");
    cases.run();
    EXPECT_EQ(number, 5);
}

// ---- What is said of them ----

template <class Held>
struct BetweenLists
{
    Counted<std::int8_t> numbers;
    Held held;
    Counted<std::int8_t> more;
};

template <class Held>
Type betweenLists(TableBuilder& t, const Type& held)
{
    using Record = BetweenLists<Held>;
    const Type numbers = t.sequenceOf(t.integer());
    return t.sequence<Record>("Record", {t.field("numbers", numbers, &Record::numbers), t.field("held", held, &Record::held),
                                         t.field("more", numbers, &Record::more)});
}

TEST(BerEncoder, namesNoElementOfANeighbourForAFaultInAHeldValue)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    const Type string = t.visibleString().as<Counted<char>>();
    static Counted<char> broken{1, nullptr};
    static std::int8_t one = 1;
    const Counted<std::int8_t> numbers{1, &one};
    const BetweenLists<VyrOpenTypeValue> open{numbers, {t.requirePdu(string), 0, nullptr, &broken}, numbers};
    cases.refuse("open type", betweenLists<VyrOpenTypeValue>(t, t.openType().explicitTag(0)), open, VYR_RC_NULL_IN_INPUT,
                 "; check field 'held'");
    cases.refuse("of one type", betweenLists<VyrOpenTypeValue>(t, t.deferred(string)), open, VYR_RC_NULL_IN_INPUT,
                 "; check field 'held'");
    using Container = Contained<Counted<char>>;
    cases.refuse("contained", betweenLists<Container>(t, t.containing(t.octetString(), string)),
                 BetweenLists<Container>{numbers, {{}, &broken}, numbers}, VYR_RC_NULL_IN_INPUT, "; check field 'held'");
    cases.run(AUTOMATIC_ENCDEC | DEFER);
}

// Neither the frame of an open type nor the top one of a nested call has a component to name.
TEST(BerEncoder, namesTheWayToAFaultInsideAHeldValue)
{
    struct Inner
    {
        Counted<Counted<char>> strings;
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    const Type inner = t.sequence<Inner>("Inner", {t.field("strings", t.sequenceOf(t.visibleString()), &Inner::strings)});
    static Counted<char> broken{1, nullptr};
    static Inner held{{1, &broken}};
    const BetweenLists<VyrOpenTypeValue> open{{}, {t.requirePdu(inner), 0, nullptr, &held}, {}};
    const BetweenLists<Contained<Inner>> contained{{}, {{}, &held}, {}};
    const std::string way = "; check element #1 (type: VisibleString) of field 'strings' (type: SEQUENCE OF) of field 'held'";
    cases.refuse("open type", betweenLists<VyrOpenTypeValue>(t, t.openType().explicitTag(0)), open, VYR_RC_NULL_IN_INPUT, way);
    cases.refuse("contained", betweenLists<Contained<Inner>>(t, t.containing(t.octetString(), inner)), contained,
                 VYR_RC_NULL_IN_INPUT, way);
    cases.run(AUTOMATIC_ENCDEC);
}

// The table names contained types by PDU numbers, whatever the caller's numbers are.
TEST(BerEncoder, findsTheContainedTypeForCallersOfTypeIndexes)
{
    inAnyMemory([] {
        TableBuilder t;
        for (int tag = 0; tag < 3; ++tag) t.index(t.boolean().implicitTag(tag).as<bool>());
        const int index = t.index(t.containing(t.octetString(), t.integer().as<std::int32_t>()).as<Contained<std::int32_t>>());
        World world(t, vyrLinkBer);
        vyrSetInternalFlags(&world, VYR_API_TYPE_INDEXES);
        std::int32_t number = 5;
        EXPECT_EQ(world.encode(VYR_BER, Contained<std::int32_t>{{}, &number}, index), hex("04 03 02 01 05"));
    });
}

} // namespace
} // namespace vyr::test

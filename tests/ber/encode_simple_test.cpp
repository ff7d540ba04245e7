// Simple values and tags. The octets come from X.690: its examples are named by their clause.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>

#include "tests/ber/encoding_cases.hpp"

namespace vyr::test {
namespace {

TEST(BerEncoder, writesSimpleValues)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    cases.add("8.2 TRUE", t.boolean(), true, "01 01 FF");
    // Whatever is not 0 counts as TRUE and is written as FF, the value held in memory is not
    // copied.
    cases.add("TRUE in another octet", t.boolean(), std::uint8_t{2}, "01 01 FF");
    cases.add("FALSE", t.boolean(), false, "01 01 00");
    cases.add("8.8 NULL", t.null(), char{}, "05 00");

    const Type integer = t.integer();
    cases.add("0", integer, std::int32_t{0}, "02 01 00");
    cases.add("127", integer, std::int8_t{127}, "02 01 7F");
    // The sign needs the leading 00: 80 alone is -128, as the next case shows.
    cases.add("128", integer, std::int16_t{128}, "02 02 00 80");
    cases.add("-128", integer, std::int32_t{-128}, "02 01 80");
    // 7F alone would be 127, so the FF in front has to stay.
    cases.add("-129", integer, std::int64_t{-129}, "02 02 FF 7F");
    cases.add("-1", integer, std::int64_t{-1}, "02 01 FF");
    cases.add("least", integer, std::numeric_limits<std::int64_t>::min(), "02 08 80 00 00 00 00 00 00 00");
    // An unsigned type must not be taken for a signed one, where the same octet is -1. The top bit
    // is set, hence the 00, and for 2^63 that makes nine octets out of eight.
    cases.add("unsigned 255", integer, std::uint8_t{255}, "02 02 00 FF");
    cases.add("unsigned 2^31", integer, std::uint32_t{1} << 31, "02 05 00 80 00 00 00");
    cases.add("unsigned 2^63", integer, std::uint64_t{1} << 63, "02 09 00 80 00 00 00 00 00 00 00");
    cases.add("ENUMERATED", t.enumerated({{"off", -1}, {"on", 300}}), std::int16_t{300}, "0A 02 01 2C");
    cases.add("unsigned ENUMERATED", t.enumerated({{"high", 200}}), std::uint8_t{200}, "0A 02 00 C8");
    cases.run();
}

TEST(BerEncoder, writesHugeIntegersInTheirShortestForm)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    // Gives a value that points into static storage, because the cases are encoded later, in run.
    const auto huge = [](const char* digits) {
        static std::vector<Octets> octets;
        // Growing the vector would move its elements, and pointers handed out earlier could
        // dangle. The eight calls below stay within the room for 20.
        octets.reserve(20); // they stay where they are
        octets.push_back(hex(digits));
        return Counted<std::uint8_t>{static_cast<std::uint32_t>(octets.back().size()), octets.back().data()};
    };
    cases.add("2^64", t.integer(), huge("01 00 00 00 00 00 00 00 00"), "02 09 01 00 00 00 00 00 00 00 00");
    // An FF can go as long as the octet behind it has its top bit set: FF FF 80 is -128, and so is
    // 80.
    cases.add("signs too many", t.integer(), huge("FF FF 80"), "02 01 80");
    cases.add("zeros too many", t.integer(), huge("00 00 7F"), "02 01 7F");
    // Here the 00 is not superfluous, as 80 without it would be negative.
    cases.add("a zero that says plus", t.integer(), huge("00 80"), "02 02 00 80");
    cases.add("0", t.integer(), huge("00"), "02 01 00");
    cases.add("-1", t.integer(), huge("FF"), "02 01 FF");
    // A magnitude has no sign, so 80 00 is 32,768 and gets a 00 in front. The next case already
    // has one and must not get a second.
    cases.add("unsigned", t.integer().magnitude(), huge("80 00"), "02 03 00 80 00");
    cases.add("unsigned with a zero", t.integer().magnitude(), huge("00 80"), "02 02 00 80");
    cases.refuse("no octets", t.integer(), Counted<std::uint8_t>{}, "E0037E: Value misencoded or length wrong for value");
    // A count with a null pointer is another failure than a count of 0, with a code of its own.
    cases.refuse("missing", t.integer(), Counted<std::uint8_t>{3, nullptr}, VYR_RC_NULL_IN_INPUT, "E0011S: Unexpected NULL");
    cases.run();
}

TEST(BerEncoder, looksUpEnumeratorsThatAreHeldByIndex)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    // With this flag a value is the place of the enumerator in its list, not its number: 2 is
    // "high" in the first type and is written as 5.
    t.flags(VYR_TABLE_ENUM_INDEXES);
    const Type fixed = t.enumerated({{"off", 0}, {"low", 1}, {"high", 5}});
    const Type open = t.enumerated({{"red", 0}, {"blue", 1}}, {{"green", 7}});
    cases.add("the third", fixed, std::int32_t{2}, "0A 01 05");
    // Places go on counting through the additions: red is 0, blue is 1 and green is 2, whose
    // number is 7.
    cases.add("an addition", open, std::uint8_t{2}, "0A 01 07");
    cases.refuse("behind the last", fixed, std::int32_t{3}, VYR_RC_CONSTRAINT_VIOLATED,
                 "E0071S: Value not among the ENUMERATED: 3");
    cases.refuse("before the first", fixed, std::int32_t{-1}, VYR_RC_CONSTRAINT_VIOLATED,
                 "E0071S: Value not among the ENUMERATED: -1");
    // Being extensible does not help here, since a place behind the last has no number that could
    // be written.
    cases.refuse("unknown", open, std::uint8_t{3}, VYR_RC_CONSTRAINT_VIOLATED, "E0071S: Value not among the ENUMERATED: 3");
    cases.run();
}

// 8.5 and 11.3
TEST(BerEncoder, writesRealValues)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    constexpr double infinity = std::numeric_limits<double>::infinity();
    cases.add("0", t.real(), 0.0, "09 00");
    // The octets are 80 for a positive binary number, the exponent 0 and the mantissa 1. For 1/2
    // the exponent is -1, thus FF.
    cases.add("1", t.real(), 1.0, "09 03 80 00 01");
    cases.add("1/2", t.real(), 0.5, "09 03 80 FF 01");
    cases.add("-3 as a float", t.real(), -3.0F, "09 03 C0 00 03");
    // An exponent of 200 needs two octets, 00 C8, because C8 alone is negative. The first octet
    // says so by 81 instead of 80.
    cases.add("2^200", t.real(), std::ldexp(1, 200), "09 04 81 00 C8 01");
    cases.add("PLUS-INFINITY", t.real(), infinity, "09 01 40");
    cases.add("MINUS-INFINITY", t.real(), -infinity, "09 01 41");
    cases.add("NOT-A-NUMBER", t.real(), std::nan(""), "09 01 42");
    cases.add("minus zero", t.real(), -0.0, "09 01 43");

    const auto text = [](const char* digits) { return const_cast<char*>(digits); };
    // DER and CER want an integral mantissa with an exponent: 1.5 is 15 times 10^-1. The text goes
    // behind 03, whereas BER keeps "1.5" as it is behind 02.
    const char* const canonical = "09 07 03 31 35 2E 45 2D 31"; // 15.E-1
    cases.add("decimal 1.5", t.real(), text("1.5"), {"09 04 02 31 2E 35", "09 04 02 31 2E 35", canonical, canonical});
    cases.add("decimal 0", t.real(), text("0.0"), "09 00");
    cases.add("decimal infinity", t.real(), text("MINUS_INFINITY"), "09 01 41");
    // The first member says which of the two the union holds, 0 for the number and 1 for the text.
    // Another value is refused below.
    cases.add("either, a number", t.real(), MixedReal{0, {.number = 1}}, "09 03 80 00 01");
    cases.add("either, a text", t.real(), MixedReal{1, {.text = text("PLUS_INFINITY")}}, "09 01 40");
    cases.refuse("no number", t.real(), text("1.5x"), "E0091E: Invalid decimal REAL");
    cases.refuse("neither", t.real(), MixedReal{2, {.number = 1}}, "E0092E: Invalid MixedReal, kind = 2");
    cases.run();
}

// 8.19 and 8.20
TEST(BerEncoder, writesObjectIdentifiers)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type oid = t.objectIdentifier();
    using Arcs = Varying<std::uint32_t, 8, std::uint16_t>;
    // The first two arcs share one number, 2 * 40 + 999 = 1079. That is 8 * 128 + 55, written in
    // groups of seven bits as 88 37.
    cases.add("{2 999 3}", oid, Arcs{3, {2, 999, 3}}, "06 03 88 37 03");
    cases.add("{2 100 3}", oid, Arcs{3, {2, 100, 3}}, "06 03 81 34 03");
    cases.add("{0 0}", oid, Arcs{2, {0, 0}}, "06 01 00");
    // 28 bits fill four groups of seven exactly, and 32 bits need a fifth whose first octet holds
    // just four of them, 8F.
    cases.add("arcs of 28 and 32 bits", oid, Arcs{4, {1, 3, 0xFFFFFFF, 0xFFFFFFFF}}, "06 0A 2B FF FF FF 7F 8F FF FF FF 7F");

    static std::uint16_t arcs[] = {1, 2, 840, 113};
    cases.add("behind a pointer", oid, Counted<std::uint16_t, std::uint16_t>{4, arcs}, "06 04 2A 86 48 71");
    static std::array<std::uint32_t, 30> many;
    many.fill(0xFFFFFFFF);
    many[0] = 2;
    many[1] = 5;
    // 2 * 40 + 5 is 85, or 55, in one octet. The other 28 arcs take five each, so there are 141
    // octets, 8D, and the length needs its long form.
    std::string octets = "06 81 8D 55";
    for (std::size_t i = 2; i < many.size(); ++i) octets += " 8F FF FF FF 7F";
    cases.add("many arcs", oid, Counted<std::uint32_t, std::uint16_t>{many.size(), many.data()}, octets);
    // Declared from the last to the first, as each node points to the next. The arcs 1 and 39 join
    // to 79, 4F, the largest for a first arc of 1.
    static Node<std::uint16_t> third{nullptr, 5}, second{&third, 39}, first{&second, 1};
    cases.add("in a list", oid, &first, "06 02 4F 05");
    static std::array<Node<std::uint32_t>, 21> nodes;
    octets = "29";
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        nodes[i] = {i + 1 < nodes.size() ? &nodes[i + 1] : nullptr, 1};
        // Of the 20 arcs from the second node on, the first two join to 29, which leaves eighteen
        // octets of 01. The list from the first node has one more, added below.
        if (i >= 3) octets += " 01";
    }
    cases.add("20 arcs in a list", oid, &nodes[1], "06 13 " + octets);
    cases.add("21 arcs in a list", oid, &nodes[0], "06 14 " + octets + " 01");
    static std::uint8_t contents[] = {0x88, 0x37, 0x03};
    // Arcs held as single octets are taken for contents that are encoded already, and go out
    // unchanged behind tag and length.
    cases.add("encoded", oid, Counted<std::uint8_t, std::uint16_t>{3, contents}, "06 03 88 37 03");
    cases.add("encoded, in place", oid, Varying<std::uint8_t, 4, std::uint16_t>{2, {0x2A, 0x03}}, "06 02 2A 03");
    static std::uint8_t relative[] = {0xC2, 0x7B, 0x03, 0x02};
    cases.add("8.20.5 RELATIVE-OID", t.relativeOid(), Counted<std::uint8_t, std::uint16_t>{4, relative}, "0D 04 C2 7B 03 02");

    cases.refuse("encoded, without octets", oid, Counted<std::uint8_t, std::uint16_t>{},
                 "E0037E: Value misencoded or length wrong for value");
    const auto refuse = [&](const char* what, const Arcs& value, const char* message) {
        cases.refuse(what, oid, value, VYR_RC_LIMIT_EXCEEDED, message);
    };
    refuse("one arc", {1, {1}}, "E0010S: Bad OBJECT IDENTIFIER: 1");
    refuse("{3 1}", {2, {3, 1}}, "E0010S: Bad OBJECT IDENTIFIER: 0");
    // Below a first arc of 2 the second must be less than 40, or {1 40} would read back as {2 0}.
    refuse("{1 40}", {2, {1, 40}}, "E0010S: Bad OBJECT IDENTIFIER: 1");
    refuse("{0 0 27}", {3, {0, 0, 27}}, "E0010S: Bad OBJECT IDENTIFIER: 2");
    // 80 + 0xFFFFFFF0 is 0x100000040, which would wrap to 40 in 32 bits and pass for a small
    // number.
    refuse("a sum of 33 bits", {2, {2, 0xFFFFFFF0}}, "E0010S: Bad OBJECT IDENTIFIER: 3");
    // Arcs has room for 8. A count of 9 has to be refused before the array is read beyond its end.
    cases.refuse("more than there is room for", oid, Arcs{9, {1, 2}}, VYR_RC_SIZE_EXCEEDED,
                 "E0016S: Size constraint exceeded, length of value = 9");
    cases.refuse("an arc of 33 bits", oid, Varying<std::uint64_t, 2, std::uint16_t>{2, {2, std::uint64_t{1} << 32}},
                 VYR_RC_LIMIT_EXCEEDED, "E0010S: Bad OBJECT IDENTIFIER: 3");
    cases.run();
}

// 8.14: Type1 to Type5, all of them "Jones".
TEST(BerEncoder, writesTags)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type type1 = t.visibleString();
    const Type type2 = type1.implicitTag(Tag::application(3));
    // An explicit tag wraps the encoding, so A2 is constructed and its length of 7 covers the 43
    // 05 of Type2 too. An implicit tag on top replaces just the outermost: A2 becomes 67, and 43
    // remains.
    const Type type3 = type2.explicitTag(2);
    const Type type4 = type3.implicitTag(Tag::application(7));
    const Type type5 = type2.implicitTag(2);
    const auto jones = pointingTo("Jones");
    cases.add("Type1", type1, jones, "1A 05 4A 6F 6E 65 73");
    cases.add("Type2", type2, jones, "43 05 4A 6F 6E 65 73");
    cases.add("Type3", type3, jones, {"A2 07 43 05 4A 6F 6E 65 73", "A2 80 43 05 4A 6F 6E 65 73 00 00"});
    cases.add("Type4", type4, jones, {"67 07 43 05 4A 6F 6E 65 73", "67 80 43 05 4A 6F 6E 65 73 00 00"});
    cases.add("Type5", type5, jones, "82 05 4A 6F 6E 65 73");

    const Type integer = t.integer();
    // 30 is the last number that fits into the first octet. From 31 on that octet ends in 1F and
    // the number follows in groups of seven bits: 200 is 81 48.
    cases.add("number 30", integer.implicitTag(30), std::int8_t{1}, "9E 01 01");
    cases.add("number 31", integer.implicitTag(31), std::int8_t{1}, "9F 1F 01 01");
    cases.add("number 127", integer.implicitTag(Tag::privateUse(127)), std::int8_t{1}, "DF 7F 01 01");
    cases.add("number 200", integer.explicitTag(Tag::application(200)), std::int8_t{1},
              {"7F 81 48 03 02 01 01", "7F 81 48 80 02 01 01 00 00"});
    cases.run();
}

// The headers of all tags of a type are written as one word while they fit into it and each length takes one octet.
TEST(BerEncoder, writesSeveralTagsAtTheLimitsOfShortHeaders)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    // Four tags with a length of one octet each make 8 octets, as many as a word of 64 bits holds.
    // The tag number 31 in the next case takes an octet more and goes beyond it.
    const Type four = t.boolean().explicitTag(1).explicitTag(2).explicitTag(3);
    cases.add("8 octets of headers", four, true,
              {"A3 07 A2 05 A1 03 01 01 FF", "A3 80 A2 80 A1 80 01 01 FF 00 00 00 00 00 00"});
    cases.add("9 octets of headers", t.boolean().explicitTag(31).explicitTag(2).explicitTag(3), true,
              {"A3 08 A2 06 BF 1F 03 01 01 FF", "A3 80 A2 80 BF 1F 80 01 01 FF 00 00 00 00 00 00"});

    // The text serves both cases. Without its first character it has 125 octets, and with the
    // header 04 7D that gives 127, the longest that a single length octet can tell. All 126 give
    // 128, hence 81 80.
    static const std::string text(126, 'x');
    std::string contents;
    for (std::size_t i = 0; i < 125; ++i) contents += " 78";
    const Type tagged = t.octetString().explicitTag(0);
    cases.add("an outer length of 127", tagged, pointingTo<std::uint8_t>(std::string_view{text}.substr(1)),
              {"A0 7F 04 7D" + contents, "A0 80 04 7D" + contents + " 00 00"});
    cases.add("an outer length of 128", tagged, pointingTo<std::uint8_t>(text),
              {"A0 81 80 04 7E 78" + contents, "A0 80 04 7E 78" + contents + " 00 00"});
    cases.run();
}

// 80 and the second arc are more than 64 bits can hold.
TEST(BerEncoder, refusesASecondArcWhoseSumWraps)
{
    EncodingCases cases;
    // The sum is exactly 2^64 and would wrap to 0. A check made after the addition would find
    // nothing wrong and write the octet of {0 0}.
    cases.refuse("2 and 2^64 - 80", cases.types.objectIdentifier(),
                 Varying<std::uint64_t, 2, std::uint16_t>{2, {2, UINT64_MAX - 79}}, VYR_RC_LIMIT_EXCEEDED,
                 "E0010S: Bad OBJECT IDENTIFIER: 3");
    cases.run();
}

} // namespace
} // namespace vyr::test

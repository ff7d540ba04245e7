// Numbers, strings, times and identifiers.
#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

#include "tests/support/rules.hpp"
#include "tests/xml/xer/encode_cases.hpp"

namespace vyr::test {
namespace {

using namespace std::literals;
using Bytes = Counted<std::uint8_t>;

Bytes bytes(std::string_view text) { return pointingTo<std::uint8_t>(text); }
char* text(const char* constant) { return const_cast<char*>(constant); }

TEST(XerEncoder, writesIntegersAndEnumerators)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    cases.add(t.null(), char{}, "<NULL/>");
    cases.add(t.boolean(), std::uint8_t{7}, "<BOOLEAN><true/></BOOLEAN>");
    const Type n = t.integer().named("N");
    cases.add(n, std::int16_t{-1}, "<N>-1</N>");
    cases.add(n, std::int64_t{INT64_MIN}, "<N>-9223372036854775808</N>");
    cases.add(n, std::uint64_t{UINT64_MAX}, "<N>18446744073709551615</N>");
    cases.add(n, bytes("\0\0\0"sv), "<N>0</N>");
    cases.add(n, bytes("\xFF\xFF\x7F"), "<N>-129</N>");
    cases.add(n, bytes("\x80\0\0\0\0\0\0\0\0"sv), "<N>-2361183241434822606848</N>");
    cases.add(n, bytes("\x0D\xE0\xB6\xB3\xA7\x64\x00\x01"sv), "<N>1000000000000000001</N>");
    cases.add(n.magnitude(), bytes("\x80"), "<N>128</N>");
    cases.refuse(n, Bytes{}, "E0037E");
    static const std::string tooLong(4097, '\x01');
    cases.refuse(n, bytes(tooLong), VYR_RC_LIMIT_EXCEEDED, "length = 4097");

    const Type color = t.enumerated({{"red", -1}, {"green", 5}}, {{"blue", 9}}).named("C");
    cases.add(color, std::int8_t{-1}, "<C><red/></C>");
    cases.add(color, std::int8_t{9}, "<C><blue/></C>");
    cases.add(color, std::int8_t{7}, "<C><unknown/></C>"); // the name that the table has for all others
    cases.refuse(t.enumerated({{"red", 1}}), std::int8_t{7}, VYR_RC_CONSTRAINT_VIOLATED,
                 "E0071S: Value not among the ENUMERATED: 7");
    cases.run();
}

TEST(XerEncoder, writesTheLongestHugeInteger)
{
    TableBuilder t;
    World world{t.pdu(t.integer().magnitude().named("N").as<Bytes>()), linkOf(rulesNamed("XER"), t)};
    const std::string octets = '\0' + std::string(4096, '\xFF');
    const Bytes number = bytes(octets);
    const std::string digits = xerText(world, VYR_CXER, 1, &number); // 2^32768 - 1
    EXPECT_EQ(digits.size(), 9865 + 7);
    EXPECT_TRUE(digits.starts_with("<N>14154610310449547890") && digits.ends_with("7855</N>")) << digits.substr(0, 80);
}

// They are divided by 10^9 eight times in a row.
TEST(XerEncoder, writesTheZerosOfHugeIntegers)
{
    XerCases cases;
    const Type number = cases.types.integer().magnitude().named("N");
    const std::string power72 = "\x90\xE4\x0F\xBE\xEA\x1D\x3A\x4A\xBC\x89\x55\xE9\x46\xFE\x31\xCD\xCF\x66\xF6\x34\xE1" +
                                std::string(9, '\0'); // 5^72, and 72 bits
    const std::string power64 =
        "\x18\x4F\x03\xE9\x3F\xF9\xF4\xDA\xA7\x97\xED\x6E\x38\xED\x64\xBF\x6A\x1F\x01" + std::string(8, '\0');
    const auto text = [](std::size_t zeros) { return "<N>1" + std::string(zeros, '0') + "</N>"; };
    cases.add(number, bytes(power72), text(72));
    cases.add(number, bytes(power64), text(64));
    cases.run();
}

TEST(XerEncoder, takesEnumeratorsByPositionWhereTheTableSaysSo)
{
    XerCases cases;
    const Type color = cases.types.flags(VYR_TABLE_ENUM_INDEXES).enumerated({{"red", 1}, {"green", 5}}).named("C");
    cases.add(color, std::int32_t{1}, "<C><green/></C>");
    cases.refuse(color, std::int32_t{5}, VYR_RC_CONSTRAINT_VIOLATED, "E0071S");
    cases.run();
}

TEST(XerEncoder, writesReals)
{
    XerCases cases;
    const Type r = cases.types.real().named("R");
    cases.add(r, 123.45, "<R>1.2345E2</R>");
    cases.add(r, -0.5, "<R>-5.0E-1</R>");
    cases.add(r, 0.1 + 0.2, "<R>3.0000000000000004E-1</R>");
    cases.add(r, 0.1F, "<R>1.0E-1</R>");
    cases.add(r, 16777215.F, "<R>1.6777215E7</R>");
    cases.add(r, 0.0, "<R>0</R>");
    cases.add(r, -0.0, "<R>-0</R>");
    cases.add(r, DBL_MAX, "<R><PLUS-INFINITY/></R>");
    cases.add(r, -FLT_MAX, "<R><MINUS-INFINITY/></R>");
    cases.add(r, std::nan(""), "<R><NOT-A-NUMBER/></R>");

    cases.add(r, text("12.50"), "<R>12.50</R>", "<R>1.25E1</R>");
    cases.add(r, text("+1e3"), "<R>1.0E3</R>");
    cases.add(r, text("MINUS_INFINITY"), "<R><MINUS-INFINITY/></R>");
    static const std::string many = "1." + std::string(99, '7') + "E-3";
    cases.add(r, text(many.c_str()), "<R>" + many + "</R>");
    cases.refuse(r, text("PLUS"), "E0091E");
    cases.refuse(r, text("1<a/>"), "E0091E");
    cases.refuse(r, text("1E"), "E0039E");
    cases.add(r, MixedReal{.selector = 0, .number = 2}, "<R>2.0E0</R>");
    cases.refuse(r, MixedReal{.selector = 1, .text = nullptr}, "E0091E");
    cases.refuse(r, MixedReal{.selector = 2}, "kind = 2");
    cases.run();
}

TEST(XerEncoder, writesBitsAndOctetsInGroups)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    const Type b = t.bitString().named("B");
    static std::uint8_t bits[] = {0xAF, 0x0F}, sparse[] = {0xA0, 0x0F},
                        ones[10] = {255, 255, 255, 255, 255, 255, 255, 255, 255, 0};
    cases.add(b, Bytes{12, bits}, "<B>10101111 0000</B>", "<B>101011110000</B>");
    cases.add(b.size(34), std::uint64_t{0x8000'0001'4000'0000}, "<B>10000000 00000000 00000000 00000001 01</B>",
              "<B>1000000000000000000000000000000101</B>");
    cases.add(b.names({{"first", 0}}), Bytes{12, sparse}, "<B>101</B>");
    cases.add(b.names({{"first", 0}}), Bytes{4, sparse + 1}, "<B/>");
    cases.add(b.names({{"first", 0}}).size(10, 12), Bytes{12, sparse}, "<B>10100000 00</B>", "<B>101</B>");
    cases.add(b.names({{"first", 0}}).size(4, 12), Bytes{4, sparse + 1}, "<B>0000</B>", "<B/>");
    const std::string four = "11111111 11111111 11111111 11111111";
    cases.add(b, Bytes{73, ones}, "<B>\n  " + four + " " + four + "\n  11111111 0\n</B>",
              "<B>" + std::string(72, '1') + "0</B>");

    const Type o = t.octetString().named("O");
    cases.add(o, bytes("\x01\x02\x03\x04\xAB"), "<O>01020304 AB</O>", "<O>01020304AB</O>");
    cases.add(o, Bytes{}, "<O/>");
    static const std::string many(37, '\x11');
    cases.add(o, bytes(many), "<O>\n  " + four + " " + four + "\n  11111111 11\n</O>", "<O>" + std::string(74, '1') + "</O>");
    cases.run();
}

TEST(XerEncoder, escapesCharacters)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    const Type s = t.ia5String().named("S"), u = t.utf8String().named("S");
    cases.add(s, pointingTo("a<b&c>\"d'"), "<S>a&lt;b&amp;c&gt;\"d'</S>");
    cases.add(s, pointingTo("\a\t\n\r\0\x1F\x7F"sv), "<S><bel/>\t\n&#xD;<nul/><is1/>\x7F</S>",
              "<S><bel/>\t\n\r<nul/><is1/>\x7F</S>");
    cases.add(s, text("caf\xE9"), "<S>caf&#xE9;</S>", "<S>caf\xC3\xA9</S>");
    cases.add(s, text(""), "<S/>");
    cases.add(u, pointingTo("\xC3\xA9<\xF0\x9F\x98\x80"), "<S>\xC3\xA9&lt;\xF0\x9F\x98\x80</S>");
    for (const char* bad : {"\x80", "\xE2\x82", "\xED\xA0\x80", "\xEF\xBF\xBE", "\xF4\x90\x80\x80", "\xFE"})
        cases.refuse(u, pointingTo(bad), "E0175E");
    for (const char* bad : {"\xC3<", "\xC0\xBC", "\xE0\x80\xBC"}) cases.refuse(u, pointingTo(bad), "E0120S");

    static std::uint16_t euro[] = {0x20AC, '<', 0x7F, 1};
    cases.add(t.bmpString().named("S"), Counted<std::uint16_t>{4, euro}, "<S>&#x20AC;&lt;&#x7F;<soh/></S>",
              "<S>\xE2\x82\xAC&lt;\x7F<soh/></S>");
    static std::uint32_t wide[] = {0x1F600, 0x110000};
    cases.add(u, Counted<std::uint32_t>{1, wide}, "<S>&#x01F600;</S>", "<S>\xF0\x9F\x98\x80</S>");
    cases.refuse(u, Counted<std::uint32_t>{2, wide}, "E0175E");

    cases.add(t.utf8String(), Counted<std::uint32_t>{}, "<UTF8String/>");
    cases.add(t.string(35), pointingTo("/ISO"), "<OID_IRI>/ISO</OID_IRI>");
    cases.refuse(t.string(35), pointingTo("ISO"), "ISO");
    cases.run();
}

TEST(XerEncoder, dropsThePaddingOfFixedArrays)
{
    XerCases cases;
    const Type s = cases.types.ia5String().padded().named("S");
    const char words[6] = "a b ", blanks[6] = "   ";
    cases.add(s, words, "<S>a b</S>");
    cases.add(s, blanks, "<S/>");
    cases.run();
}

// What the memory cannot hold is never read, whatever the flags.
TEST(XerEncoder, checksLengths)
{
    for (const std::uint32_t flags : {0, NOCONSTRAIN}) {
        XerCases cases;
        TableBuilder& t = cases.types;
        const XerCases::Outcome tooLong{16, "length of value = 3"};
        const auto unlessLifted = [&](const char* text) { return flags ? XerCases::Outcome{text} : tooLong; };
        const auto enforced = [](const Type& type) { return type.size(0, 2).with(VYR_TYPE_TRUNCATE).named("T"); };
        cases.add(enforced(t.octetString()), bytes("abc"), unlessLifted("<T>616263</T>"));
        cases.add(enforced(t.ia5String()), text("abc"), unlessLifted("<T>abc</T>"));
        cases.add(enforced(t.ia5String()), text("ab"), "<T>ab</T>");
        cases.add(t.octetString(), Varying<std::uint8_t, 2>{3}, tooLong);
        cases.add(t.ia5String().size(0, 2).extensible(), Varying<char, 2>{3}, tooLong);
        cases.add(t.sequenceOf(t.integer()), Varying<std::int32_t, 2>{3}, tooLong);
        cases.add(t.objectIdentifier(), Varying<std::uint16_t, 2, std::uint16_t>{3, {1, 2}}, tooLong);
        static Node<char> third{}, second{&third}, first{&second};
        cases.add(enforced(t.sequenceOf(t.null())), &first, unlessLifted("<T><NULL/><NULL/><NULL/></T>"));
        cases.add(enforced(t.sequenceOf(t.null())).extensible(), &first, "<T><NULL/><NULL/><NULL/></T>");
        cases.run(flags | COMPACT_XER_ENCODING);
    }
}

TEST(XerEncoder, writesTimes)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    const Type g = t.generalizedTime().named("T"), u = t.utcTime().named("T");
    const XerCases::Outcome notUtc{12, "E0013S"};
    cases.add(g, VyrTimeStruct{2024, 3, 5, 14, 7, 9, 120, 0, 1}, "<T>20240305140709.12Z</T>");
    cases.add(g, VyrTimeStruct{2024, 3, 5, 14, 7, 0, 0, -90, 0}, "<T>20240305140700-0130</T>", notUtc);
    cases.add(u, VyrTimeStruct{1999, 12, 31, 23, 59, 0, 0, 0, 0}, "<T>991231235900Z</T>", notUtc);
    cases.refuse(u, VyrTimeStruct{1999, 12, 31, 23, 59, 59, 5, 0, 1}, VYR_RC_TIME_RANGE, "Millisecond = 5");
    cases.refuse(g, VyrTimeStruct{2024, 13, 5, 14, 7, 9, 0, 0, 1}, VYR_RC_TIME_RANGE, "Month = 13");
    cases.add(g, text("2024030514,5Z"), "<T>20240305143000Z</T>");
    cases.add(g, text("20240305140759.999990Z"), "<T>20240305140759.99999Z</T>");
    cases.add(g, text("2024030514.1234Z"), "<T>20240305140724.24Z</T>");
    cases.add(g, text("2024030514.33333333Z"), "<T>2024030514.33333333Z</T>", "<T>20240305141959.999988Z</T>");
    cases.add(g, text("202403051407+0000"), "<T>20240305140700Z</T>");
    cases.add(g, text("2024030514-01"), "<T>20240305140000-0100</T>", notUtc);
    cases.add(g, pointingTo("2024030514-01"), "<T>2024030514-01</T>", notUtc);
    cases.add(u, text("2403051407+0100"), "<T>240305140700+0100</T>", notUtc);
    for (const char* const noTime : {"", "20240305140709Z<"}) cases.refuse(g, text(noTime), VYR_RC_TIME_RANGE, "E0012S");
    cases.add(t.timeOfDay(), text("10:00:00"), "<TIME_OF_DAY>10:00:00</TIME_OF_DAY>");
    cases.add(t.time().named("T"), text("10:00:00,5+01:00"), "<T>10:00:00,5+01:00</T>", "<T>10:00:00.5+01</T>");
    cases.add(t.time().named("T"), text("+2024"), "<T>+2024</T>", "<T>2024</T>");
    cases.add(t.time().named("T"), text("12024"), "<T>12024</T>", "<T>+12024</T>");
    cases.add(t.time().named("T"), text("25:00"), "<T>25:00</T>", XerCases::Outcome{VYR_RC_TIME_RANGE, "E0012S"});
    cases.run(0, [](World& world) { vyrSetCompatibilityFlags(&world, 0x6); }); // short times, for the binary rules only
}

TEST(XerEncoder, writesIdentifiers)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    using Arcs = Varying<std::uint64_t, 3, std::uint16_t>;
    const Type o = t.objectIdentifier().named("O");
    cases.add(o, Arcs{3, {2, 999, 1ULL << 32}}, "<O>2.999.4294967296</O>");
    cases.refuse(o, Arcs{2, {3, 1}}, VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 0");
    cases.refuse(o, Arcs{2, {1, 40}}, VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 1");
    cases.refuse(o, Arcs{3, {0, 0, 27}}, VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 2");
    static Node<std::uint32_t> second{nullptr, 2}, first{&second, 1};
    cases.add(o, &first, "<O>1.2</O>");
    cases.refuse(o, &second, VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 1");
    using Encoded = Counted<std::uint8_t, std::uint16_t>;
    const auto encoded = [](std::string_view octets) { return pointingTo<std::uint8_t, std::uint16_t>(octets); };
    cases.add(o, encoded("\x2A\x86\x48"), "<O>1.2.840</O>");
    cases.add(t.relativeOid(), encoded("\x2A\x86\x48"), "<RELATIVE_OID>42.840</RELATIVE_OID>");
    cases.refuse(o, encoded("\x2A\x86"), VYR_RC_LIMIT_EXCEEDED, "E0025E");
    cases.refuse(o, Encoded{}, VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 0");
    cases.run();
}

} // namespace
} // namespace vyr::test

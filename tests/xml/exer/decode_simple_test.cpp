// Simple values as other senders may write them, and what the decoder refuses.
#include <gtest/gtest.h>

#include <cfloat>

#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

TEST(ExerDecodeSimple, Integers)
{
    DecodeCases c;
    TableBuilder& t = c.types;
    const Type number = t.integer(), modified = number.modifiedEncodings(), named = number.names({{"five", 5}});
    c.accept("white space and a comment", number, -12, " -1<!-- -->2\n");
    c.accept("the least", number, std::int64_t{INT64_MIN}, "-9223372036854775808");
    c.accept("the greatest", number, std::uint64_t{UINT64_MAX}, "18446744073709551615");
    c.accept("sign and zeros", modified, 7, "+007");
    c.accept("minus zero", modified, 0, "-0");
    c.accept("also without sign", modified, 0u, "-0");
    c.accept("also when huge", modified.magnitude(), octets("\0", 1), "-00");
    c.accept("a name as an element", named, 5, " <five></five> ");
    c.accept("a name as text", named.text(), 5, "five");
    c.accept("a number in its place", named.text(), 6, " +6 ");
    c.refuse<int>("leading zeros", number, "007", "0221S");
    c.refuse<int>("minus zero", number, "-0", "0220S");
    c.refuse<int>("a plus", number, "+5", "0219S");
    c.refuse<int>("nothing", number, "", "0155E: Expecting XML value of type 'V'");
    c.refuse<int>("a letter behind", number, "5x", "0250S: Illegal character in the encoding: 'x'");
    c.refuse<int>("two numbers", number, "5 6", "0154E");
    c.refuse<std::int64_t>("2^63", number, "9223372036854775808", VYR_RC_LIMIT_EXCEEDED, "0023E");
    c.refuse<std::uint64_t>("2^64", number, "18446744073709551616", VYR_RC_LIMIT_EXCEEDED, "0023E");
    c.refuse<std::uint8_t>("negative", number, "-1", VYR_RC_NEGATIVE_UNSIGNED, "0076S");
    c.refuse<std::int8_t>("beyond the field", number, "300", VYR_RC_LIMIT_EXCEEDED, "too long: 300");
    c.refuse<std::int8_t>("also as text", named.text(), "300", VYR_RC_LIMIT_EXCEEDED, "too long: 300");
    c.refuse<int>("an unknown name", named.text(), "six", "0215S: The named value is not recognized : 'six'");

    c.accept("room for the sign", number, octets("\x00\xFF", 2), "255");
    c.accept("also when negative", number, octets("\xFF\x80", 2), "-128");
    c.accept("several limbs", number, octets("\x01\0\0\0\0\0\0\0\0\0\0\0\0", 13), "79228162514264337593543950336");
    c.refuse<OctetString>("huge and negative", number.magnitude(), "-1", VYR_RC_NEGATIVE_UNSIGNED, "0076S");
    c.refuse<OctetString>("huge, and only a sign", modified, "+x", "0155E");
    c.refuse<OctetString>("too huge", number, std::string(9866, '9'), VYR_RC_LIMIT_EXCEEDED, "0144E");
    c.run();
}

TEST(ExerDecodeSimple, EnumeratedBooleanAndNull)
{
    DecodeCases c;
    TableBuilder& t = c.types;
    const Type closed = t.enumerated({{"red", 0}, {"green", 4}}), open = t.enumerated({{"red", 0}}, {{"blue", 9}});
    c.accept("a newer version's identifier", open, INT32_MAX, "<violet/>");
    c.accept("as text", open.text(), INT32_MAX, "violet");
    c.refuse<int>("no value to stand for it", closed.with(VYR_TYPE_EXTENSIBLE), "<violet/>", "0215S");
    c.refuse<int>("not extensible", closed, "<violet/>", "0215S");
    c.refuse<int>("a number without USE-NUMBER", closed, "4", "0155E");
    c.refuse<int>("no such number", closed.useNumber(), "3", VYR_RC_CONSTRAINT_VIOLATED, "0071S");
    c.refuse<std::int64_t>("equal only in 32 bits", closed.useNumber(), "4294967300", VYR_RC_CONSTRAINT_VIOLATED, "0071S");

    c.accept("two tags", t.boolean(), std::uint8_t{1}, "<true> </true>");
    c.accept("a digit", t.boolean().modifiedEncodings(), std::uint8_t{1}, " 1 ");
    using Named = documents::Pair<std::uint8_t, int>;
    c.accept("words in attributes", documents::pair<std::uint8_t, int>(t, t.boolean().attribute(), closed.attribute()),
             Named{1, 4}, "<V a='true' b=' green '/>");
    c.accept("words in a list", t.sequenceOf(t.boolean()).list(), c.list<std::uint8_t>({1, 0}), "true false");
    c.accept("identifiers in a list", t.sequenceOf(closed).list(), c.list<int>({4, 4}), "green green");
    c.refuse<std::uint8_t>("another word", t.boolean().text(), "yes", "0217S");
    c.refuse<std::uint8_t>("text for an element", t.boolean(), "true", "0155E");
    c.refuse<std::uint8_t>("content in the element", t.boolean(), "<true>1</true>", "0154E");
    c.refuse<std::uint8_t>("NULL with text", t.null(), "0", "0155E");
    c.run();
}

TEST(ExerDecodeSimple, Reals)
{
    DecodeCases c;
    TableBuilder& t = c.types;
    const Type basic = t.real(), modified = basic.modifiedEncodings(), decimal = basic.decimal();
    c.accept("an exponent", basic, 1500.0, " 1.5E3 ");
    c.accept("an infinity", basic, -DBL_MAX, "<MINUS-INFINITY></MINUS-INFINITY>");
    c.accept("no whole digits", modified, 0.5, "+.5");
    c.accept("a padded exponent", modified, 1e5, "1e05");
    c.accept("rounded only once", basic, 7.038531e-26F, "7.038531e-26");
    c.accept("text stays as it is", basic, text("2.50"), "2.50");
    c.accept("zero loses its minus", decimal, text("0.0"), "-0.0");
    c.accept("a plus", decimal, 0.5, "+.5");
    c.accept("a name for an infinity", modified, text("PLUS_INFINITY"), "INF");
    c.accept("either form: zero is a number", basic, MixedReal{}, "0");
    c.refuse<double>("no whole digits", basic, ".5", "0155E");
    c.refuse<double>("a plus", basic, "+1", "0219S");
    c.refuse<double>("a padded exponent", basic, "1e05", "0245S");
    c.refuse<double>("a word", basic, "INF", "0244S: INF");
    c.refuse<double>("an element", modified, "<PLUS-INFINITY/>", "0241S");
    c.refuse<double>("half an exponent", basic, "1e-", "0155E");
    c.refuse<double>("too many digits", basic, std::string(256, '1'), "0155E");
    c.refuse<float>("beyond a float", basic, "1E39", "0099E");
    c.refuse<char*>("an exponent", decimal, "1E2", "0242S");
    c.refuse<double>("an infinity", decimal, "<PLUS-INFINITY/>", "0244S: Plus/minus");
    c.refuse<MixedReal>("in either form", decimal.modifiedEncodings(), "INF", "0244S: Plus/minus");
    c.refuse<char*>("no number", decimal, "NaN", "0244S: Plus/minus");

    // A table need not give a REAL a lenWidth.
    t.records().types[t.index(basic.named("V").as<double>())].lenWidth = 0;
    c.run();
}

TEST(ExerDecodeSimple, CharacterStrings)
{
    DecodeCases c;
    TableBuilder& t = c.types;
    using Four = Varying<char, 4>;
    const Type utf8 = t.utf8String(), ia5 = t.ia5String();
    c.accept("references and CDATA", utf8, pointingTo("<a&b>\xC4\x80"), "&lt;a<![CDATA[&b>]]>&#x100;");
    c.accept("a control character", ia5, pointingTo("a\ab"), "a<bel> </bel>b");
    c.accept("collapsed", utf8.whitespaceCollapse(), pointingTo("a b"), "  a \n b\t ");
    c.accept("replaced", utf8.whitespaceReplace(), pointingTo(" a  b "), "\ta\n b ");
    c.accept("a space beyond the room is collapsed", ia5.whitespaceCollapse(), Four{4, {'a', 'b', 'c', 'd'}}, "abcd ");
    c.accept("white space is no empty content", utf8.defaultForEmpty(pointingTo("x")), pointingTo(" "), " ");
    c.accept("an extensible type is cut between characters", utf8.size(0, 4).extensible(), Four{3, {'a', 'b', 'c'}},
             "abc\xC3\xA9z");
    c.accept("BASE64 in lines", utf8.base64(), pointingTo("ABC\xC3\xA9"), " QUJD\n w6k= ");
    c.refuse<Four>("beyond the room", ia5, "abcde", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 5");
    c.refuse<Text>("beyond an octet", ia5, "&#x100;", "0175E");
    c.refuse<Counted<std::uint16_t>>("beyond the BMP", t.bmpString(), "&#x10000;", "0175E");
    c.refuse<char*>("a NUL that would end it", ia5, "a<nul/>b", "0175E");
    c.refuse<char*>("also in BASE64", utf8.base64(), "QQBC", "0175E");
    c.refuse<Text>("an overlong character in BASE64", utf8.base64(), "wIA=", "0120S");
    c.refuse<Text>("an escape in a namespace", ia5, "<bel xmlns='urn:x'/>", "0154E");
    c.refuse<Text>("no IRI", t.string(35), "ISO", "0334E");
    c.run();
}

// The size of the array limits it also where no flag of the type or the call asks for a check.
TEST(ExerDecodeSimple, AFixedArrayIsNeverOverrun)
{
    struct Padded
    {
        char text[4];
        int behind;
    };
    DecodeCases c;
    TableBuilder& t = c.types;
    const Type type = t.sequence<Padded>("V", {t.field("text", t.ia5String().padded(), &Padded::text)});
    c.accept("filled with spaces", type, Padded{{'a', 'b', ' ', ' '}}, "<text>ab</text>");
    c.refuse<Padded>("too long", type, "<text>abcdefgh</text>", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 8");
    c.run(NOCONSTRAIN);
}

TEST(ExerDecodeSimple, BitsAndOctets)
{
    DecodeCases c;
    TableBuilder& t = c.types;
    const Type named = t.bitString().names({{"a", 0}, {"b", 3}}), base64 = t.octetString().base64();
    const auto bits = [](const char* data, std::uint32_t count) { return OctetString{count, octets(data, 1).elements}; };
    c.accept("bits apart", t.bitString(), bits("\xB0", 4), " 10\n11 ");
    c.accept("names, one of them twice", named, bits("\x90", 4), "<b/> <a></a><b/>");
    c.accept("names as words", named.text(), bits("\x90", 4), "b a");
    c.accept("filled up to the least size", named.size(8, 16), bits("\x80", 8), "<a/>");
    c.accept("zeros beyond the room", named, std::uint8_t{0x90}, "1001000000");
    c.refuse<std::uint8_t>("a one beyond the room", named, "1001000001", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 10");
    c.refuse<Varying<std::uint8_t, 2>>("beyond a size inside an octet", named.size(0, 10), "00000000001",
                                       VYR_RC_CONSTRAINT_VIOLATED, "length of value = 11");
    c.refuse<OctetString>("an unknown name", named, "<c/>", "0215S");
    c.refuse<OctetString>("names without a table", t.bitString(), "<a/>", "0216S");
    c.refuse<OctetString>("no bit", t.bitString(), "102", "0250S");

    c.accept("digits of both cases, apart", t.octetString(), octets("\x0A\x1B", 2), "0a 1\nB");
    c.refuse<OctetString>("half an octet", t.octetString(), "0A1", "0037E");
    c.refuse<Varying<std::uint8_t, 2>>("beyond the room", t.octetString(), "0102030", VYR_RC_CONSTRAINT_VIOLATED,
                                       "length of value = 4");
    c.refuse<OctetString>("text behind the pad marks", base64, "QQ==QkM=", "0250S");
    for (const char* const broken : {"QQ=A", "=QUJ", "Q", "QU:D"}) c.refuse<OctetString>(broken, base64, broken, "0224S");
    c.refuse<Counted<OctetString>>("a space in an item", t.sequenceOf(base64).list(), "QU JD", "0222S");
    c.run();
}

TEST(ExerDecodeSimple, IdentifiersAndTimes)
{
    DecodeCases c;
    TableBuilder& t = c.types;
    using Arcs = Varying<std::uint16_t, 4, std::uint16_t>;
    const Type oid = t.objectIdentifier();
    c.accept("names", oid, Arcs{3, {1, 2, 840}}, " iso.member-body.us(840) ");
    c.accept("a letter", oid, Arcs{4, {0, 0, 20, 35}}, "itu-t.recommendation.t.35");
    c.accept("a great second arc", oid, octets("\x88\x37", 2), "2.999");
    c.accept("no letter, held encoded", oid, octets("\0\x1B", 2), "0.0.27");
    c.refuse<Arcs>("one arc", oid, "1", VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 0");
    c.refuse<Arcs>("a second arc of 40", oid, "1.40", VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 1");
    c.refuse<Arcs>("no letter", oid, "0.0.0", VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 2");
    c.refuse<Arcs>("two hyphens", oid, "itu--t.1", VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 0");
    c.refuse<Arcs>("an unknown name", oid, "1.nobody", "0155E");
    c.refuse<Arcs>("a full stop at the end", oid, "1.2.", "0155E");
    c.refuse<Arcs>("too many", oid, "1.2.3.4.5", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 5");
    c.refuse<Arcs>("too wide", oid, "1.2.65536", VYR_RC_LIMIT_EXCEEDED, "0025E");
    c.refuse<OctetString>("the first two would wrap", oid, "2.18446744073709551615", VYR_RC_LIMIT_EXCEEDED, "0023E");

    c.refuse<VyrTimeStruct>("a month", t.generalizedTime(), "20241301000000Z", VYR_RC_TIME_RANGE, "Month = 13");
    c.refuse<VyrTimeStruct>("more behind it", t.utcTime(), "2402291030Zx", "0155E");
    c.refuse<VyrTimeStruct>("too long", t.generalizedTime(), std::string(65, '1'), VYR_RC_LIMIT_EXCEEDED, "0227S");
    c.refuse<char*>("as text", t.generalizedTime(), "20241301000000Z", VYR_RC_TIME_RANGE, "Month = 13");
    c.accept("without the white space", t.date(), text("2024-02-29"), "\n 2024-02-29\n");
    c.run();
}

} // namespace
} // namespace vyr::test

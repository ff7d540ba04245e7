// What the XER decoder makes of numbers, strings, times and identifiers.
#include <gtest/gtest.h>

#include <cfloat>

#include "tests/xml/xer/decode_cases.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;
using Text = Counted<char>;

// Feeds short pieces of XML content to the XER decoder for simple types and compares either the
// decoded value or a fragment of the error. A DecodeCases object supplies the type builder, takes
// accept and refuse cases, and decodes them under one set of rules when run is called, so flags
// handed to run hold for the whole object. The expected C++ value also selects the representation
// under test: the same INTEGER is read into an int8_t, a uint64_t or a string of octets. The last
// test repeats many of these types under CXER, where the freedoms of XER become errors.
Bytes bytes(std::string_view octets) { return pointingTo<std::uint8_t>(octets); }
// The count is in bits, not octets, so 9 bits go with two octets.
Bytes bits(std::uint32_t count, std::string_view octets) { return {count, bytes(octets).elements}; }

// Covers both ways of storing an INTEGER: machine integers up to their limits, then octets in
// two's complement, whose limit is a length.
TEST(XerDecoder, readsIntegersToTheEdgeOfTheirFields)
{
    DecodeCases cases{"XER"};
    const Type integer = cases.types.integer();
    cases.accept(integer, "\n<!-- 1 < 2 --> 007 <?pi a > b?>", std::int8_t{7});
    cases.accept(integer, "18446744073709551615", UINT64_MAX);
    cases.accept(integer, "-9223372036854775808", INT64_MIN);
    // The message quotes the digits that still fit 64 unsigned bits. Here the last 6 overflows and
    // is left out, whereas 9223372036854775808 in the next case fits unsigned and is quoted whole,
    // although the signed field refuses it.
    cases.refuse<std::uint64_t>(integer, "18446744073709551616", VYR_RC_LIMIT_EXCEEDED, "too long: 1844674407370955161;");
    cases.refuse<std::int64_t>(integer, "9223372036854775808", VYR_RC_LIMIT_EXCEEDED, "too long: 9223372036854775808;");
    cases.refuse<std::int8_t>(integer, "-129", VYR_RC_LIMIT_EXCEEDED, "too long: -129;");
    cases.refuse<std::uint8_t>(integer, "-1", VYR_RC_NEGATIVE_UNSIGNED, "D0076S");
    for (const char* const content : {"", "+1", "- 1", "<one/>"}) cases.refuse<std::int8_t>(integer, content, "D0155E");
    for (const char* const content : {"1<!---->2", "1 2", "1x"}) cases.refuse<std::int8_t>(integer, content, "D0154E");
    cases.refuse<std::int8_t>(integer, cases.emptyTag, "D0149E");

    // Octets hold the shortest two's complement form, highest octet first. 128 is 80 in
    // hexadecimal and needs a leading 00 to stay positive; -129 is FF7F. The explicit lengths are
    // needed because a literal would otherwise end at its first zero octet.
    cases.accept(integer, "0", bytes({"\0", 1}));
    cases.accept(integer, "128", bytes({"\0\x80", 2}));
    cases.accept(integer, "-129", bytes("\xFF\x7F"));
    cases.accept(integer, "-0000000000018446744073709551616", bytes({"\xFF\0\0\0\0\0\0\0\0", 9}));
    cases.refuse<Bytes>(integer.magnitude(), "-1", VYR_RC_NEGATIVE_UNSIGNED, "D0076S");
    // 8e9863 lies between 2^32767 (about 7.1e9863) and 2^32768 (about 1.4e9864), so the magnitude
    // fills exactly 4096 octets with its top bit set. The 9900 nines below are too long even
    // without a sign octet.
    cases.refuse<Bytes>(integer, "8" + std::string(9863, '0'), VYR_RC_LIMIT_EXCEEDED,
                        "D0027S"); // 4096 octets, and one for the sign
    cases.refuse<Bytes>(integer, std::string(9900, '9'), VYR_RC_LIMIT_EXCEEDED, "D0027S");
    cases.run();
}

TEST(XerDecoder, readsValuesThatAreElements)
{
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    // One name begins with the other, so a comparison that stops at the shorter length would take
    // reddish for red. The same holds for 're' below, which must match neither.
    const Type colour = t.enumerated({{"red", -1}, {"reddish", 300}});
    cases.accept(colour, " <reddish /> ", std::int16_t{300});
    const Type extensible = t.enumerated({{"red", 0}}, {{"blue", 4}});
    cases.accept(extensible, "<blue/>", std::int16_t{4});
    // An unknown name is an error in a closed enumeration, but an extensible one yields the
    // largest value of the field's type.
    cases.accept(extensible, "<newer/>", std::int16_t{INT16_MAX});
    cases.refuse<std::int8_t>(colour, "<reddish/>", VYR_RC_LIMIT_EXCEEDED, "too long: 300");
    cases.refuse<std::int16_t>(colour, "<re/>", "named value: 're'");
    cases.refuse<std::int16_t>(colour, "<red></red>", "D0155E");
    cases.refuse<bool>(t.boolean(), "true", "D0155E");
    cases.refuse<bool>(t.boolean(), "<yes/>", "D0156E");
    cases.refuse<bool>(t.boolean(), "<true/><true/>", "D0154E");
    cases.accept(t.null(), " ", char{});
    cases.refuse<char>(t.null(), "0", "D0154E");
    cases.run();
}

TEST(XerDecoder, givesThePositionOfAnEnumeratorWhereTheTableSaysSo)
{
    DecodeCases cases{"XER"};
    cases.types.flags(VYR_TABLE_ENUM_INDEXES);
    cases.accept(cases.types.enumerated({{"low", 10}, {"high", 20}}), "<high/>", std::int32_t{1});
    // Positions count from 0 through the root and the additions together: low is 0, high is 1, and
    // an unknown name gets 2, the number of known ones.
    cases.accept(cases.types.enumerated({{"low", 10}}, {{"high", 20}}), "<newer/>", std::int32_t{2});
    cases.run();
}

TEST(XerDecoder, readsReals)
{
    DecodeCases cases{"XER"};
    const Type real = cases.types.real();
    cases.accept(real, " -1.5e-3 ", -0.0015);
    cases.accept(real, "1.", 1.0);
    cases.accept(real, "15E+2", 1500.0);
    // Too small a number quietly becomes zero, while too large a one, as 1e400 below, is an error.
    cases.accept(real, "1e-400", 0.0);
    // A float stands for minus infinity by its lowest finite value, and a text field gets a name
    // with an underscore instead of the hyphen of the tag.
    cases.accept(real, "<MINUS-INFINITY/>", -FLT_MAX);
    cases.accept(real, "7.038531e-26", 7.038531e-26F); // by way of a double it becomes the next float
    cases.accept(real, "<PLUS-INFINITY/>", const_cast<char*>("PLUS_INFINITY"));
    cases.accept(real, "0", MixedReal{0, {0.0}});
    cases.refuse<double>(real, "1e400", "D0099E");
    cases.refuse<float>(real, "3.5E38", "D0099E");
    // This is the largest double, so the digits convert without overflow and it is the narrower
    // float that has to refuse them.
    cases.refuse<float>(real, "1.7976931348623157E308", "D0099E");
    for (const char* const content : {"", "+1.5", "1.5x", ".5", "-", "1e", "1e+", "1e5.", "<INFINITY/>"})
        cases.refuse<double>(real, content, "D0155E");
    // The value is about 1.1e255 and would fit a double, so it is the length of the number that is
    // refused.
    cases.refuse<double>(real, std::string(256, '1'), "D0155E");
    cases.run();
}

TEST(XerDecoder, readsBitsAndOctets)
{
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    const Type named = t.bitString().names({{"first", 0}});
    // White space and comments between the digits do not count: 1010 0000 1 gives A0 80, with the
    // last bit at the top of the second octet.
    cases.accept(t.bitString(), "1010 <!-- -->\n0000 1", bits(9, "\xA0\x80"));
    cases.accept(t.bitString(), "", Bytes{});
    // With named bits, trailing zeroes carry no meaning, so the decoder may add or drop them to
    // meet the size. 101 is filled up to 12 bits, and the 11 digits of the next case are cut to 8.
    // The refused 100000001 ends in a one, which cannot be dropped.
    cases.accept(named.size(12, 16), "101", bits(12, {"\xA0\0", 2}));
    cases.accept(named.size(0, 8), "10000000000", Varying<std::uint8_t, 1>{8, {0x80}});
    // The first digit becomes the highest bit of the integer: 01 at the front gives the leading 4,
    // and the final 1 gives the lowest bit.
    cases.accept(t.bitString().size(64), "01" + std::string(61, '0') + "1", std::uint64_t{0x4000000000000001});
    cases.refuse<Varying<std::uint8_t, 1>>(named.size(0, 8), "100000001", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 9");
    cases.refuse<Bytes>(t.bitString(), "102", "D0155E");
    cases.refuse<Bytes>(named, "<first/>", "D0155E");

    cases.accept(t.octetString(), "0a B\n1", bytes("\x0A\xB1"));
    cases.refuse<Bytes>(t.octetString(), "0A1", "D0037E");
    cases.refuse<Bytes>(t.octetString(), "0AG", "D0155E");
    cases.refuse<Bytes>(t.octetString(), "0A<![CDATA[0B]]>0C", "D0170E");
    // Five digits begin a third octet, so the size error, with length 3, comes before the
    // complaint about an odd number of digits.
    cases.refuse<Varying<std::uint8_t, 2>>(t.octetString().size(0, 2), "01020", VYR_RC_CONSTRAINT_VIOLATED,
                                           "length of value = 3");
    cases.run();
}

TEST(XerDecoder, readsCharacters)
{
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    const Type latin = t.string(27), utf8 = t.utf8String();
    // White space is content here, so the blanks at both ends and the carriage return stay. The
    // letter U+00E9 arrives once as a reference and once as the UTF-8 pair C3 A9, and both become
    // the single octet E9.
    cases.accept(latin, " a\r\n&lt;&amp;&gt;&#65;&#xe9;\xC3\xA9<bel /> ", pointingTo(" a\r\n<&>A\xE9\xE9\a "));
    cases.accept(latin, "<nul/>", pointingTo({"\0", 1}));
    cases.accept(utf8, "\xF0\x9F\x98\x80&#x20AC;", pointingTo("\xF0\x9F\x98\x80\xE2\x82\xAC"));
    static char16_t wide[] = u"a\u20AC\x1B";
    cases.accept(t.bmpString(), "a\xE2\x82\xAC<esc/>", Counted<char16_t>{3, wide});

    // A pointer to characters has no count, so a NUL inside the text would cut it short; the
    // counted form above can hold one.
    cases.refuse<char*>(latin, "a<nul/>b", "D0046E");
    cases.refuse<Text>(latin, "\xC4\x80", "D0120S");
    cases.refuse<Text>(latin, "&#x100;", "D0175E");
    cases.refuse<Counted<char16_t>>(t.bmpString(), "\xF0\x9F\x98\x80", "D0175E");
    // In turn: a continuation octet alone, a sequence that breaks off, the character < in two and
    // in three octets where one is enough, and an octet that UTF-8 does not use.
    for (const char* const content : {"\x80", "\xC3", "\xC0\xBC", "\xE0\x80\xBC", "\xFF"})
        cases.refuse<Text>(utf8, content, "D0120S");
    // These are well formed, but XML does not admit the characters: two control characters, a
    // surrogate, a noncharacter and a number past 10FFFF.
    for (const char* const content : {"\a", "&#0;", "&#xD800;", "&#xFFFE;", "&#x110000;"})
        cases.refuse<Text>(utf8, content, "D0175E");
    for (const char* const content : {"&quot;", "&lmp;", "&#;", "&#x41 ", "&#4A;", "&"})
        cases.refuse<Text>(utf8, content, "D0171E");
    cases.refuse<Text>(utf8, "&#4294967296;", VYR_RC_LIMIT_EXCEEDED, "too long: 429496729;");
    cases.refuse<Text>(utf8, "a<!-- -->", "D0172E");
    cases.refuse<Text>(utf8, "a<tab/>", "D0154E");
    cases.refuse<Text>(t.string(35), "no-slash", "D0334E");
    cases.refuse<char*>(t.utcTime(), "991331235959Z", VYR_RC_TIME_RANGE, "Month = 13");
    cases.run();
}

struct Guarded
{
    Varying<char, 4> text;
    // Lies after the text's array, so that a write past its four characters would show up here.
    std::uint8_t behind;
};

TEST(XerDecoder, writesNoMoreThanAValueHasRoomFor)
{
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    const auto holding = [&](const Type& text) { return t.sequence<Guarded>("T", {t.field("s", text, &Guarded::text)}); };
    // Four characters meet the size constraint, but they take six octets and the array has four.
    // That is why it is refused although NOCONSTRAIN is set.
    cases.refuse<Guarded>(holding(t.utf8String().size(0, 4)), "<s>ab\xC3\xA9\xC3\xA9</s>", VYR_RC_CONSTRAINT_VIOLATED,
                          "length of value = 4");
    // An extensible type lets the decoder cut the text, but at a character boundary. After abc one
    // octet is free, too few for the two-octet letter, and the x behind it is not moved up to fill
    // the gap.
    cases.accept(holding(t.utf8String().size(0, 4).extensible()), "<s>abc\xC3\xA9x</s>", Guarded{{3, {'a', 'b', 'c'}}});
    cases.run(0, NOCONSTRAIN);

    // Without the check, a block of its own grows with the data.
    TableBuilder other;
    World world{other.pdu(other.octetString().size(0, 2).as<Varying<std::uint8_t, 2>*>()), linkOf(rulesNamed("XER"), other)};
    vyrSetDecodingFlags(&world, NOCONSTRAIN);
    const auto value =
        world.decode<Varying<std::uint8_t, 2>*>(VYR_XER, xml("<OCTET_STRING>" + std::string(80, 'F') + "</OCTET_STRING>"));
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ((*value)->count, 40u);
}

TEST(XerDecoder, readsTimesAndIdentifiers)
{
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    // The fraction is stored in milliseconds and the difference from UTC in minutes: .5 becomes
    // 500 and +0130 becomes 90. Of the three cases, the one with a zero difference has 1 in the
    // last member.
    cases.accept(t.generalizedTime(), " 20240229103000.5+0130\n", VyrTimeStruct{2024, 2, 29, 10, 30, 0, 500, 90, 0});
    cases.accept(t.generalizedTime(), "20240229103000+01", VyrTimeStruct{2024, 2, 29, 10, 30, 0, 0, 60, 0});
    cases.accept(t.generalizedTime(), "20240229103000+0000", VyrTimeStruct{2024, 2, 29, 10, 30, 0, 0, 0, 1});
    cases.refuse<VyrTimeStruct>(t.generalizedTime(), "20240229103000+2400", "D0155E");
    cases.refuse<VyrTimeStruct>(t.utcTime(), "991331235959Z", VYR_RC_TIME_RANGE, "Month = 13");
    cases.accept(t.time(), "\n  10:30\n", const_cast<char*>("10:30"));
    cases.accept(t.date(), " 2024-02-29", const_cast<char*>("2024-02-29"));
    for (const char* const content : {"", cases.emptyTag, "991231235959Zx"})
        cases.refuse<VyrTimeStruct>(t.utcTime(), content, "D0155E");

    using Arcs = Counted<std::uint32_t, std::uint16_t>;
    const Type oid = t.objectIdentifier();
    // Under ccitt.recommendation a single letter stands for its place in the alphabet, so e is 5.
    static std::uint32_t letter[] = {0, 0, 5, 7};
    cases.accept(oid, " ccitt.recommendation.e.7 ", Arcs{4, letter});
    // The octet form joins the first two arcs as 40 * first + second: 1.2 gives 42, or 2A, and
    // 2.999 gives 1079, or 88 37 in groups of seven bits. A relative identifier has no such pair,
    // so 8571 is encoded by itself as C2 7B.
    cases.accept(oid, "iso.member-body.us-1(840)", bytes("\x2A\x86\x48"));
    cases.accept(oid, "2.999", bytes("\x88\x37"));
    cases.accept(oid, "0.0.27", bytes({"\0\x1B", 2}));
    cases.accept(t.relativeOid(), "8571.3", bytes("\xC2\x7B\x03"));
    const std::pair<const char*, const char*> wrong[] = {
        {"3.1", "0"}, {"1.40", "1"}, {"0.0.0", "2"}, {"1", "0"}, {"osi.3", "0"}};
    for (const auto& [content, rule] : wrong)
        cases.refuse<Arcs>(oid, content, VYR_RC_OID_TOO_LARGE, std::string{"IDENTIFIER: "} + rule);
    for (const char* const content : {"", "1.2.", "1.2.us", "1.2.us(840", "1.nobody"})
        cases.refuse<Arcs>(oid, content, "D0155E");
    cases.refuse<Arcs>(oid, "1.2.4294967296", VYR_RC_LIMIT_EXCEEDED, "D0025E");
    // The second arc fits 64 bits alone, but adding the 80 for the leading 2 overflows them.
    cases.refuse<Bytes>(oid, "2.18446744073709551615", VYR_RC_LIMIT_EXCEEDED, "D0025E");
    cases.refuse<Varying<std::uint32_t, 3, std::uint16_t>>(oid, "1.2.3.4", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 4");
    std::string many = "1.2";
    // Together with 1.2 this makes 65538 arcs. A 16-bit count would wrap to 2 and pass for a short
    // identifier.
    for (int arc = 0; arc < 65536; ++arc) many += ".1";
    cases.CoderCases::refuse<Arcs>("65538 arcs", oid.named("T"), cases.document(many), VYR_RC_LIMIT_EXCEEDED, "D0027S");
    cases.run();
}

TEST(XerDecoder, holdsCxerToItsOneForm)
{
    DecodeCases cases{"CXER"};
    TableBuilder& t = cases.types;
    // Each entry pairs a number with the part of the message that names the broken rule. Most of
    // these contents differ from the canonical 1.5E3 in one detail.
    const std::pair<const char*, const char*> reals[] = {
        {"1.50E3", "trailing zeroes"}, {"15.0E0", "integer part"}, {"1.5", "uppercase E"},     {"1E3", "fractional part"},
        {"1.5e3", "uppercase E"},      {"0.0E0", "REAL zero"},     {"1.5E+3", "plus sign(s)"}, {"1.5E3 ", "whitespace"}};
    for (const auto& [content, rule] : reals) cases.refuse<double>(t.real(), content, rule);
    cases.accept(t.real(), "-15.0E-1", -1.5);

    const std::pair<const char*, const char*> times[] = {{"20240229103000", "end with Z"},
                                                         {"202402291030Z", "seconds should"},
                                                         {"20240229240000Z", "midnight"},
                                                         {"20240229103000,5Z", "decimal point"},
                                                         {"20240229103000.50Z", "trailing zeroes"}};
    // The rules concern the written form, so they must hold whether the time is split into members
    // or kept as text.
    for (const auto& [content, rule] : times) {
        cases.refuse<VyrTimeStruct>(t.generalizedTime(), content, rule);
        cases.refuse<Text>(t.generalizedTime(), content, rule);
    }
    cases.refuse<char*>(t.generalizedTime(), "20240229103000+01", "end with Z");
    cases.refuse<char*>(t.time(), "10:30 ", VYR_RC_TIME_RANGE, "D0012S");

    for (const char* const content : {" 1", "1\n"}) cases.refuse<std::int8_t>(t.integer(), content, "whitespace not allowed");
    cases.refuse<std::int8_t>(t.integer(), "<!---->1", "XML prolog not allowed");
    cases.refuse<bool>(t.boolean(), "<true />", "D0167E");
    cases.refuse<Bytes>(t.octetString(), "0a", "uppercase hexadecimal");
    // Plain XER adds or drops such zeroes to fit the size, but here they would give one value two
    // encodings.
    cases.refuse<Bytes>(t.bitString().names({{"first", 0}}), "10", "no trailing zeroes");
    cases.refuse<Bytes>(t.objectIdentifier(), "iso.3", "number form");
    cases.refuse<Text>(t.ia5String(), "&#65;", "invalid escape sequence");
    // The three predefined names remain usable while numeric references do not, and white space in
    // a string is still content rather than an error.
    cases.accept(t.ia5String(), " &lt;\n", pointingTo(" <\n"));
    cases.refuse<Text>(t.ia5String(), "", "empty-element tag expected");
    cases.refuse<Bytes>(t.octetString(), "", "empty-element tag expected");
    cases.refuse<char>(t.null(), "", "empty-element tag expected");
    cases.refuse<Counted<bool>>(t.sequenceOf(t.boolean()), "", "empty-element tag expected");
    cases.refuse<Bytes>(t.any(), "0500", "OpenTypes in HEX");
    cases.run();
}

} // namespace
} // namespace vyr::test

// ANY, open types, deferred values and CONTAINING.
#include <gtest/gtest.h>

#include <cstdio>
#include <deque>
#include <fstream>
#include <utility>

#include "tests/support/rules.hpp"
#include "tests/xml/xer/encode_cases.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;
using Outcome = XerCases::Outcome;

Bytes bytes(std::string_view text) { return pointingTo<std::uint8_t>(text); }
VyrOpenTypeValue holding(std::string_view text) { return {0, bytes(text).count, bytes(text).elements, nullptr}; }

std::int32_t five = 5;

TEST(XerEncoder, copiesStoredEncodingsFromFiles)
{
    const std::string file = testing::TempDir() + "/stored_xml";
    std::ofstream{file} << "<a/>";
    TableBuilder t;
    t.withoutPduTags().pdu(t.any().named("O").with(VYR_TYPE_OBJECT_HANDLE).as<Bytes>());
    t.pdu(t.openType().named("O").with(VYR_TYPE_OBJECT_HANDLE).as<VyrOpenTypeValue>());
    inAnyMemory([&] {
        World world(t, linkOf(rulesNamed("CXER"), t));
        auto* const object = static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_FILE, const_cast<char*>(file.c_str())));
        const std::string_view document = "<O><a/></O>";
        const Octets expected(document.begin(), document.end());
        EXPECT_EQ(world.encode(VYR_CXER, Bytes{4, object}), expected);
        EXPECT_EQ(world.encode(VYR_CXER, VyrOpenTypeValue{0, 4, object}), expected);
        vyrUnmarkObj(&world, object);
    });
    std::remove(file.c_str());
}

TEST(XerEncoder, letsNoStoredEncodingBreakOut)
{
    for (const std::uint32_t flags : {0, VYR_CHECK_STORED_XML}) {
        XerCases cases;
        const Type o = cases.types.openType().named("O"), any = cases.types.any().named("O");
        const Outcome noHex{VYR_RC_INVALID_ENCODING, "OpenTypes in HEX are not allowed"};
        cases.add(o, holding("<a b='>'>1</a>"), "<O><a b='>'>1</a></O>");
        cases.add(o, holding("<?xml version=\"1.0\"?>\n<a/>"), "<O><a/></O>");
        cases.add(o, holding("\x02\x01\x05"), "<O>020105</O>", noHex);
        cases.add(o, holding("</O><O>"), "<O>3C2F4F3E 3C4F3E</O>", noHex);
        cases.add(o, holding("0A"), flags ? "<O>3041</O>" : "<O>0A</O>", noHex);
        cases.add(any, bytes("<a/>"), "<O><a/></O>");
        cases.add(any, bytes("<a>"), "<O>3C613E</O>", noHex);
        cases.refuse(any, bytes(""), "E0089E");
        cases.refuse(o, VyrOpenTypeValue{}, "E0090E");
        cases.run(flags);
    }
}

// X.693 9. XER lays its documents out, so what was kept of one has white space beside its tags.
TEST(XerEncoder, putsNoLayoutIntoCanonicalDocuments)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    const Type o = t.openType().named("O"), d = t.deferred(t.integer().named("R").as<std::int32_t>()).named("D");
    const std::string_view laidOut = "<a>\n  <b> </b>\n  <c>x y</c>\n</a>";
    cases.add(o, holding(laidOut), "<O>" + std::string{laidOut} + "</O>", "<O><a><b> </b><c>x y</c></a></O>");
    cases.add(d, holding("<R> <n>1</n> </R>"), "<D> <n>1</n> </D>", "<D><n>1</n></D>");
    cases.add(o, holding("<a><!-- 1 --></a>"), "<O><a><!-- 1 --></a></O>", Outcome{VYR_RC_INVALID_ENCODING, "0174E"});
    // <ack/> is a component here, and a control character below.
    cases.add(o, holding("<a>\n  <ack/>\n</a>\n"), "<O><a>\n  <ack/>\n</a>\n</O>", "<O><a><ack/></a></O>");
    cases.add(o, holding("<ack/>\n"), "<O><ack/>\n</O>", "<O><ack/></O>");
    for (const char* const string : {"\n<ff/>\n", " <bel/>", "<ack/>\n", "\n"}) {
        static std::deque<std::string> stored;
        const std::string_view document = stored.emplace_back("<R>" + std::string{string} + "</R>");
        cases.add(o, holding(document), "<O>" + std::string{document} + "</O>");
        cases.add(d, holding(document), "<D>" + std::string{string} + "</D>");
    }
    cases.run();
}

// XML of one element each. But for a decoder of XER a tag ends at the first "/" or ">", and so do those in quotes: </b> closes
// <p>, and <z c='> stays open.
TEST(XerEncoder, letsNoQuotesHideTags)
{
    using C = Contained<std::int32_t>;
    XerCases cases;
    TableBuilder& t = cases.types;
    const Type n = t.integer().named("N").as<std::int32_t>();
    const Type o = t.openType().named("O"), any = t.any().named("O"), d = t.deferred(n).named("D");
    const Outcome noHex{VYR_RC_INVALID_ENCODING, "OpenTypes in HEX are not allowed"};
    const Outcome noXml{VYR_RC_INVALID_ENCODING, "XML encoding for contained type should have been used"};
    const std::pair<const char*, const char*> texts[] = {
        {"<p><b c='/>'>x</b></p>", "3C703E3C 6220633D 272F3E27 3E783C2F 623E3C2F 703E"},
        {"<y><z c='>'/></y>", "3C793E3C 7A20633D 273E272F 3E3C2F79 3E"},
    };
    for (const auto& [text, digits] : texts) {
        const std::string inHex = "<O>" + std::string{digits} + "</O>";
        cases.add(o, holding(text), inHex, noHex);
        cases.add(any, bytes(text), inHex, noHex);
        cases.refuse(d, holding(text), "E0167E");
        cases.add(t.containing(t.octetString(), n).named("O"), C{bytes(text), nullptr}, inHex, noXml);
    }
    // These two even out, so <d> must keep its end tag.
    const std::string_view both = "<p><b c='>'/><d c='/>'></d></p>";
    cases.add(o, holding(both), "<O>" + std::string{both} + "</O>");
    cases.run();
}

// A decoder of E-XER keeps an element with all namespaces that were in force.
TEST(XerEncoder, dropsPrefixesThatAnOpenTypeDoesNotUse)
{
    XerCases cases;
    const Type o = cases.types.openType().named("O");
    const auto add = [&](std::string_view stored, const std::string& sent) {
        cases.add(o, holding(stored), "<O>" + sent + "</O>");
    };
    add("<a xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\"><b>1</b></a>", "<a><b>1</b></a>");
    add("<a xmlns:n='urn:n'  xmlns:m='urn:m' x='1' xmlns:o='urn:o'/>", "<a x='1'/>");
    add("<a xmlns='urn:d' xmlns:n='urn:n' xmlns:m='urn:m' xmlns:s='urn:s'><n:b c='m:x'>(s:y)</n:b></a>",
        "<a xmlns='urn:d' xmlns:n='urn:n' xmlns:m='urn:m' xmlns:s='urn:s'><n:b c='m:x'>(s:y)</n:b></a>");
    add("<a b='1'xmlns:n='urn:n'/>", "<a b='1'/>");
    // Prefixes need no colon in an attribute (exclude-result-prefixes). In a text they would be words.
    add("<a xmlns:m='urn:m' xmlns:n='urn:n' xmlns:o='urn:o'><b c='n m'>o</b></a>",
        "<a xmlns:m='urn:m' xmlns:n='urn:n'><b c='n m'>o</b></a>");
    // But such a name may be a word, too. For the decoder a tag ends at the first "/", so it couldn't read the declaration.
    add("<a xmlns:m='http://example.com/m'><b unit='m'>1</b></a>", "<a><b unit='m'>1</b></a>");
    cases.run();
}

// E-XER writes names for quotes, which no decoder of XER knows.
TEST(XerEncoder, spellsOutQuotes)
{
    XerCases cases;
    const Type o = cases.types.openType().named("O"), d = cases.types.deferred(cases.types.ia5String().named("S").as<char*>());
    cases.add(o, holding("<a><b>&quot;&amp;quot;</b><c>&apos;</c></a>"), "<O><a><b>\"&amp;quot;</b><c>'</c></a></O>");
    cases.add(d.named("D"), holding("<S>&quot;</S>"), "<D>\"</D>");
    cases.run();
}

// Other spellings of the same element, which the receiver of a canonical document would refuse.
TEST(XerEncoder, spellsStoredElementsCanonically)
{
    XerCases cases;
    const Type o = cases.types.openType().named("O");
    const auto add = [&](std::string_view stored, const std::string& canonical) {
        cases.add(o, holding(stored), "<O>" + std::string{stored} + "</O>", "<O>" + canonical + "</O>");
    };
    add("<a></a>", "<a/>");
    add("<a >1</a >", "<a>1</a>");
    add("<a><b />\n<c></c>\n</a>", "<a><b/><c/></a>");
    add("<a>&#xE9;&#65;&#60;&#13;&lt;</a>", "<a>\xC3\xA9\x41&lt;\r&lt;</a>");
    add("<a> <bel/> x <nul/> </a>", "<a> <bel/> x <nul/> </a>");
    for (const char* const stored : {"<a>&#x;</a>", "<a>&#xFFFFFFFF;</a>", "<a>&#65</a>"})
        cases.add(o, holding(stored), "<O>" + std::string{stored} + "</O>", Outcome{VYR_RC_INVALID_ENCODING, "0174E"});
    cases.run();
}

TEST(XerEncoder, encodesOpenTypesAlongWithTheirValue)
{
    for (const bool isAutomatic : {false, true}) {
        XerCases cases;
        TableBuilder& t = cases.types.flags(VYR_TABLE_AUTO_OPEN_TYPES);
        const int number = t.requirePdu(t.integer().named("N").as<std::int32_t*>());
        const Type o = t.openType().named("O");
        static std::int32_t *pointer = &five, *none = nullptr;
        const auto automatic = [&](const Outcome& outcome) {
            return isAutomatic ? outcome : Outcome{VYR_RC_INVALID_ENCODING, "E0141E"};
        };
        cases.add(o, VyrOpenTypeValue{number, 0, nullptr, &pointer}, automatic("<O>\n  <N>5</N>\n</O>"),
                  automatic("<O><N>5</N></O>"));
        cases.add(o, DescribedOpenType<>{99, {}, &pointer}, automatic({44, "open type: 99"}));
        cases.add(o, VyrOpenTypeValue{number, 0, nullptr, &none}, automatic({11, "(type: N) of PDU"}));
        cases.refuse(o, VyrOpenTypeValue{0, 0, nullptr, &pointer}, isAutomatic ? "E0142E" : "E0090E");
        cases.run(isAutomatic ? AUTOMATIC_ENCDEC : 0);
    }
}

TEST(XerEncoder, putsDeferredValuesUnderTheirOwnName)
{
    for (const bool encodesDecoded : {false, true}) {
        XerCases cases;
        TableBuilder& t = cases.types;
        const Type d = t.deferred(t.integer().named("R").as<std::int32_t>()).named("D");
        cases.add(d, holding("<?xml version=\"1.0\"?>\n<!DOCTYPE R [<!-- > -->]><R>7</R><!-- </x> -->\n"), "<D>7</D>");
        cases.add(d, holding("<R></R>"), "<D/>");
        cases.add(d, holding("<D >7</D>"), "<D>7</D>");
        cases.add(d, holding("<b:D.1 xmlns:b='urn:b'>7</b:D.1>"), "<D>7</D>");
        // A decoder of E-XER keeps the element with the document's namespaces and its attributes, for which XER has no place.
        cases.add(d, holding("<D xmlns = 'urn:a' xmlns:b=\"urn:b='\">7</D>"), "<D>7</D>");
        cases.add(d, holding("<b:D xmlns:b='urn:b'><b:n>b:7</b:n><n xmlns='urn:a'/></b:D>"), "<D><n>b:7</n><n/></D>");
        for (const char* bad : {"\x02\x01\x05", "<R>", "<R>7</R></D><D>", "<?", "x<R/>", "<D xmlns='urn:a' a='1'>7</D>"})
            cases.refuse(d, holding(bad), "E0037E");
        const auto decoded = [&](const Outcome& outcome) {
            return encodesDecoded ? outcome : Outcome{VYR_RC_INVALID_ENCODING, "E0143E"};
        };
        cases.add(d, VyrOpenTypeValue{0, 0, nullptr, &five}, decoded("<D>5</D>"));
        cases.add(d, VyrOpenTypeValue{}, decoded({11, "E0011S"}));

        static std::uint8_t no = 0;
        static VyrOpenTypeValue flags[] = {holding("<B><true/></B>"), {0, 0, nullptr, &no}}, nothing = holding("<Nil/>");
        const Type ofFlags = t.sequenceOf(t.deferred(t.boolean().named("B").as<std::uint8_t>())).named("L");
        cases.add(ofFlags, Counted<VyrOpenTypeValue>{2, flags}, decoded("<L>\n<true/>\n<false/>\n</L>"),
                  decoded("<L><true/><false/></L>"));
        // An item without an element of its own must be one element, or it would become another number of items.
        static VyrOpenTypeValue others[] = {holding("<B><true/><false/></B>"), holding("<B/>")};
        for (VyrOpenTypeValue& other : others) cases.refuse(ofFlags, Counted<VyrOpenTypeValue>{1, &other}, "E0037E");
        cases.add(t.sequenceOf(t.deferred(t.null().named("Nil").as<char>())).named("L"), Counted<VyrOpenTypeValue>{1, &nothing},
                  "<L>\n<Nil/>\n</L>", "<L><Nil/></L>");
        cases.run(encodesDecoded ? DEFER : 0);
    }
}

TEST(XerEncoder, writesContainedValues)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    using C = Contained<std::int32_t>;
    const Type n = t.integer().named("N").as<std::int32_t>();
    const Type same = t.containing(t.octetString(), n).named("C");
    cases.add(same, C{{}, &five}, "<C>\n  <N>5</N>\n</C>", "<C><N>5</N></C>");
    cases.add(same, C{}, "<C/>");
    cases.add(same, C{bytes("<N/>"), &five}, "<C>3C4E2F3E</C>", "<C><N/></C>");
    cases.add(same, C{bytes("<n:N/>"), nullptr}, "<C>3C6E3A4E 2F3E</C>", "<C><N/></C>");
    cases.add(same, C{bytes("\x01\x02"), &five}, "<C>0102</C>", "<C><N>5</N></C>");
    cases.add(same, C{bytes("\x01\x02"), nullptr}, "<C>0102</C>",
              {VYR_RC_INVALID_ENCODING, "XML encoding for contained type should have been used"});
    cases.add(t.containing(t.octetString(), n, VYR_DER), C{{}, &five}, "<OCTET_STRING>020105</OCTET_STRING>");
    cases.add(t.containing(t.bitString(), n, VYR_DER).named("C"), C{{}, &five}, "<C>00000010 00000001 00000101</C>",
              "<C>000000100000000100000101</C>");
    cases.add(t.containing(t.octetString(), n, VYR_XER).named("C"), C{{}, &five}, "<C>3C4E3E35 3C2F4E3E</C>",
              "<C>3C4E3E353C2F4E3E</C>");

    // The size constraint counts the contained element, not the layout around it.
    const auto atMost = [&](int octets) {
        return t.containing(t.octetString().size(0, octets).with(VYR_TYPE_TRUNCATE), n).named("C");
    };
    cases.add(atMost(8), C{{}, &five}, "<C>\n  <N>5</N>\n</C>", "<C><N>5</N></C>");
    cases.refuse(atMost(7), C{{}, &five}, VYR_RC_SIZE_EXCEEDED, "length of value = 8");
    cases.run();
}

} // namespace
} // namespace vyr::test

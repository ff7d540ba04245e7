// The XML declaration, the DTD, and the entities that it declares.
#include "tests/xml/scanner/scanner_cases.hpp"

namespace vyr::test {
namespace {

using xml::Options;

std::string withSubset(const std::string& subset, const std::string& root = "<a/>")
{
    return "<!DOCTYPE a [" + subset + "]>" + root;
}

TEST(XmlProlog, ReadsUpToTheRootElement)
{
    expectScans(
        transcript,
        {
            {"\xEF\xBB\xBF<a/>", "<a/>"},
            {" \n<?xml version = \"1.1\" encoding='us-ascii' standalone='yes' ?>\n<!--c--><?xml-stylesheet x?> <a/>", "<a/>"},
            {"<?xmlx?><!DOCTYPE b SYSTEM 'x>y'><!--c--><a/>", "<a/>"},
            {"", "!0081S"},
            {"\xEF\xBB<a/>", "!0202S"},
            {"x<a/>", "!0202S"},
            {"</a>", "!0150E"},
            {"<![CDATA[]]><a/>", "!0167E"},
            {"<?xml?><a/>", "!0282S"},
            {"<?xml version=''?><a/>", "!0282S"},
            {"<?xml version='1.0\"?><a/>", "!0282S"},
            {"<?xml versions='1.0'?><a/>", "!0282S"},
            {"<?xml version='1.0' encoding='8'?><a/>", "!0282S"},
            {"<?xml version='1.0' standalone='maybe'?><a/>", "!0282S"},
            {"<?xml version='1.0' standalone='no' encoding='UTF-8'?><a/>", "!0282S"},
            {"<?xml version='1.0' encoding='ISO-8859-1'?><a/>", "!'ISO-8859-1'"},
            {"<!--c--><?xml version='1.0' encoding='ISO-8859-1'?><a/>", "!'ISO-8859-1'"},
            {"\xFE\xFF", "!0333E"},
            {"\xFF\xFE<", "!'UTF-16'"},
            {"<!DOCTYPE a><!DOCTYPE a><a/>", "!0204S"},
        });
}

TEST(XmlProlog, FlagsAndOptionsChangeWhatIsAccepted)
{
    expectScans(transcript, {{"<!DOCTYPE a><a/>", "<a/>"}, {"<!DOCTYPE ab><a/>", "!in the DTD: 'a'"}},
                {.flags = STRICT_ENCODING_DECODING_RULES});
    expectScans(transcript, {{"<!DOCTYPE a><a/>", "!0266E"}}, {.options = Options::refusesDoctype});
    expectScans(transcript, {{"<!DOCTYPE a><a/>", "!0167E"}},
                {.options = Options::doctypeIsBadSyntax | Options::refusesDoctype});
    expectScans(transcript, {{"\xEF\xBB\xBF<a/>", "!0202S"}}, {.options = Options::noByteOrderMark});

    const auto relaxed = [](xml::Scanner& scanner) {
        const Restore flags{scanner.world().internalFlags, scanner.world().internalFlags | VYR_IF_RELAXED};
        return transcript(scanner);
    };
    expectScans(relaxed, {{"<?xml version='1.0' encoding='ISO-8859-1'?><a/>", "<a/>"}});
}

TEST(XmlDtd, ReadsOverAllButEntities)
{
    expectScans(transcript,
                {
                    {withSubset(" <!ELEMENT a (b|c)*> <!ATTLIST a b CDATA 'x>y' c CDATA \"'>\"> <!--]>--> <?p ]>?> "), "<a/>"},
                    {withSubset("<!NOTATION n SYSTEM 's'><!NOTATION n PUBLIC 'p' ><!NOTATION n PUBLIC 'p' 's'>"), "<a/>"},
                    {"<!DOCTYPE a PUBLIC 'p' 's'[] ><a/>", "<a/>"},
                    {"<!DOCTYPE a PUBLIC 'p'><a/>", "!0203S"},
                    {"<!DOCTYPE a SYSTEM's'><a/>", "!0203S"},
                    {"<!DOCTYPEa><a/>", "!0203S"},
                    {withSubset("x"), "!0203S"},
                    {withSubset("<![INCLUDE[]]>"), "!0203S"},
                    {withSubset("<!ENTITY e 'x'><!ELEMENTS a ANY>"), "!0203S"},
                    {withSubset("<!NOTATION n 's'>"), "!0205S"},
                    {withSubset("<!ENTITY e x>"), "!0200S: Ill formed entity: 'e'"},
                    {withSubset("<!ENTITY e'x'>"), "!0200S"},
                    {withSubset("<!ENTITY e 'x' y>"), "!0200S"},
                    {withSubset("<!ENTITY p:e 'x'>"), "!0206S"},
                    {withSubset("<!ENTITY e '&#0;'>"), "!0190S"},
                    {withSubset("<!ENTITY % p 'x'>"), "!0198S"},
                    {withSubset("%p;"), "!0198S"},
                    {withSubset("<!ENTITY e SYSTEM 'file:///etc/passwd'>", "<a>&e;</a>"), "!0198S"},
                    {withSubset("<!ENTITY e PUBLIC 'p' 's'>"), "!0198S"},
                });
    const std::string external = "<!ENTITY e SYSTEM 'file:///etc/passwd'>";
    expectScans(transcript,
                {{withSubset(external, "<a>1&e;2</a>"), "<a>12</>"}, {withSubset(external, "<a b='&e;'/>"), "!0192S"}},
                {.options = Options::reportsExternalEntities});
}

TEST(XmlEntities, StandForTheirText)
{
    expectScans(transcript,
                {
                    {withSubset("<!ENTITY e '1'><!ENTITY e '2'><!ENTITY n ''>", "<a>&e;&n;&e;</a>"), "<a>22</>"},
                    {withSubset("<!ENTITY e '<b c=\"&f;\">&f;</b><d/>'><!ENTITY f 'x&amp;'>", "<a>&e;y</a>"),
                     "<a><b c='x&'>x&</><d/>y</>"},
                    {withSubset("<!ENTITY e '&#60;b/>&#38;#60;'>", "<a>&e;</a>"), "<a><b/><</>"},
                    {withSubset("<!ENTITY e '1\r\n2\r3&#13;&#10;'>", "<a b='&e;'>&e;</a>"), "<a b='1 2 3  '>1\n2\n3\r\n</>"},
                    {withSubset("<!ENTITY e \"'&#38;#9;\">", "<a b='&e;&#9;'/>"), "<a b='' \t'/>"},
                    {withSubset("<!ENTITY e '\n'>", "<a b='\r&e;'/>"), "<a b='  '/>"},
                    {withSubset("<!ENTITY e 'x'>", "<a b='\r\r&e;'/>"), "<a b='  x'/>"},
                    {withSubset("<!ENTITY lt 'x'>", "<a>&lt;</a>"), "<a><</>"},
                    {withSubset("<!ENTITY e 'urn:1'>", "<a xmlns='&e;'/>"), "<{urn:1}a/>"},
                    {withSubset("<!ENTITY e '<b>'>", "<a>&e;</b></a>"), "!0201S"},
                    {withSubset("<!ENTITY e '</a>'>", "<a>&e;"), "!0201S"},
                    {withSubset("<!ENTITY e '<b'>", "<a>&e;/></a>"), "!0201S"},
                    {withSubset("<!ENTITY e '<!--'>", "<a>&e;--></a>"), "!0201S"},
                    {withSubset("<!ENTITY e '<![CDATA['>", "<a>&e;]]></a>"), "!0201S"},
                    {withSubset("<!ENTITY e '<'>", "<a b='&e;'/>"), "!0187E"},
                    {withSubset("<!ENTITY e '&e;'>", "<a>&e;</a>"), "!0197S"},
                });
}

TEST(XmlEntities, NestEightDeep)
{
    std::string subset = "<!ENTITY e1 'x'>";
    for (int level = 2; level <= 9; ++level)
        subset += "<!ENTITY e" + std::to_string(level) + " '&e" + std::to_string(level - 1) + ";'>";
    expectScans(transcript, {{withSubset(subset, "<a>&e8;</a>"), "<a>x</>"}, {withSubset(subset, "<a>&e9;</a>"), "!0197S"}});
}

} // namespace
} // namespace vyr::test

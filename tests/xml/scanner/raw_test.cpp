// Skipped and captured content, verbatim text, and QNames.
#include "tests/support/block_manager.hpp"
#include "tests/xml/scanner/scanner_cases.hpp"

namespace vyr::test {
namespace {

using xml::Scanner;

std::string skipping(Scanner& scanner)
{
    scanner.readProlog();
    scanner.next();
    scanner.discardElement(scanner.tag());
    scanner.next();
    return rest(scanner);
}

ScannerWork capturing(std::size_t limit = SIZE_MAX)
{
    return [limit](Scanner& scanner) {
        xml::Tag& root = scanner.readProlog();
        const std::string content{scanner.captureContent(limit)};
        scanner.closeElement(root);
        return content;
    };
}

TEST(XmlRaw, FindsTheElementsOwnEnd)
{
    for (const std::string content : {"", "<b><b/></b >x", "<c d='>' e=\"'/>\"/>", "<!-- - </b> -->", "<![CDATA[</b>]>]]]>",
                                      "<?p </b> ?"
                                      "?>x",
                                      "&lt;&#x41;&#66;\n", "<p:c></d>"}) {
        expectScans(skipping, {{"<a><b x='1'>" + content + "</b>y</a>", "y</>"}});
        expectScans(capturing(), {{"<b>" + content + "</b>", content}});
    }
}

TEST(XmlRaw, RefusesBrokenMarkup)
{
    const ScannerCase cases[] = {
        {"&#xZZ;", "!0189S"},
        {"&#/5;", "!0189S"},
        {"&#x;", "!0190S"},
        {"&#0;", "!0190S"},
        {"<c d='&#x110000;'/>", "!0190S"},
        {"<!x>", "!0167E"},
        {"<c/ >", "!0167E"},
        {"<c d='<'/>", "!0187E"},
        {"<!-x", "!0170E"},
        {"<!-- -- -->", "!0170E"},
        {"<![X", "!0195S"},
        {"<c><c>", "!0081S"},
        {"</c>", "!0153E"},
    };
    for (const auto& [content, message] : cases) {
        expectScans(skipping, {{"<a><b>" + content + "</b></a>", message}});
        expectScans(capturing(), {{"<b>" + content + "</b>", message}});
    }
}

TEST(XmlRaw, ACaptureHoldsTheTextOfEntities)
{
    const std::string dtd = "<!DOCTYPE a [<!ENTITY q \"&#34;'\"><!ENTITY e '<c d=\"&q;\">&amp;</c>'><!ENTITY end '</a>'>]>";
    expectScans(capturing(), {
                                 {dtd + "<a>1&e;<b c='&q;'/>&q;</a>", "1<c d=\"&quot;'\">&amp;</c><b c='\"&apos;'/>\"'"},
                                 {dtd + "<a>&end;", "!0201S"},
                                 {"<a>&e;</a>", "!0191S"},
                                 {"<a>&a b;</a>", "!0192S"},
                                 {"<a>&;</a>", "!0192S"},
                             });
    expectScans(capturing(4), {{"<a><b/></a>", "<b/>"},
                               {"<a>1234567</a>", "!value; check PDU at line 1 position 8"},
                               {dtd + "<a>123&q;</a>", "!0199S"}});
    expectScans(skipping, {{"<a><b>&undeclared;</b></a>", "</>"}});
}

// Whoever reads the text must find the characters that the document had.
TEST(XmlRaw, ACaptureKeepsLineEndsApart)
{
    const std::string dtd = "<!DOCTYPE a [<!ENTITY cr '1&#13;'><!ENTITY lf '&#10;2'><!ENTITY cdata '<![CDATA[1&#13;]]>'>]>";
    expectScans(capturing(), {
                                 {dtd + "<a>&cr;\n&cr;&lf;</a>", "1&#13;\n1&#13;\n2"},
                                 {dtd + "<a>1\r&lf;\r\n</a>", "1\n\n2\n"},
                                 {dtd + "<a><b c='&cr;\n\r&lf;'/></a>", "<b c='1 \n\n\n2'/>"},
                                 {dtd + "<a>&cdata;<![CDATA[\r]]></a>", "<![CDATA[1]]>&#13;<![CDATA[]]><![CDATA[\n]]>"},
                             });
}

TEST(XmlRaw, VerbatimTextIsOnlyThatOfTheCurrentBlock)
{
    const auto work = inContent([](Scanner& scanner) {
        const xml::Tag& tag = scanner.tag();
        const std::string start{scanner.verbatimTag(tag).value_or("-")};
        scanner.skipContent();
        return start + " " + std::string{scanner.verbatimElement(tag).value_or("-")};
    });
    const std::string document = "<a><b  c = '1' >x</b ></a>";
    {
        ScannerWorld world;
        expectScan(world, {document, "<b  c = '1' > <b  c = '1' >x</b >"}, work);
        expectScan(world, {"<!DOCTYPE a [<!ENTITY e '<b></b>'>]><a>&e;</a>", "- -"}, work);
        expectScan(world, {"<!DOCTYPE a [<!ENTITY e 'x'>]><a><b>&e;</b></a>", "- -"}, work);
    }
    const BlockManager::InUse manager;
    ScannerWorld world;
    BlockManager::inputBlock = 18;
    expectScan(world, {document, "<b  c = '1' > -"}, work);
    BlockManager::inputBlock = 4;
    expectScan(world, {document, "- -"}, work);
}

TEST(XmlRaw, ListsTheDeclarationsInForce)
{
    const auto work = inContent([](Scanner& scanner) {
        std::string text;
        const auto add = [&](const xml::Declaration& one) {
            text += std::string{one.prefix()} + "=" + (one.namespaceName ? one.namespaceName : "") + " ";
        };
        scanner.forEachDeclaration(add);
        text += "| ";
        for (const xml::Declaration* own = scanner.tag().declarations; own; own = own->nextInTag) add(*own);
        return text;
    });
    expectScans(work,
                {{"<a xmlns='u:1' xmlns:p='u:2' xmlns:q='u:3'><b xmlns:p='u:4' xmlns=''/></a>", "= p=u:4 q=u:3 | p=u:4 = "}});
}

TEST(XmlRaw, FindsPrefixesThatAreDeclaredOutside)
{
    const auto work = inContent([](Scanner& scanner) {
        const xml::Tag& tag = scanner.tag();
        const std::string content{scanner.captureContent()};
        return std::string{scanner.usesOuterPrefix(tag, content) ? "used" : "not used"};
    });
    const std::pair<std::string, std::string> contents[] = {{"<p:c/>", "used"},
                                                            {"<c p:d=''/>", "used"},
                                                            {"p:c", "used"},
                                                            {"<c d='/p:e'/>", "used"},
                                                            {"<c d='x p'/>", "not used"},
                                                            {"<p p='x'>p</p>", "not used"},
                                                            {"<c xmlns='p'/>", "not used"},
                                                            {"<q:c/>", "not used"}};
    for (const auto& [content, result] : contents)
        expectScans(work, {{"<a xmlns:p='urn:1'><b xmlns:q='urn:2'>" + content + "</b></a>", result}});
}

TEST(XmlRaw, AQNameIsResolvedWhereItStands)
{
    const auto work = inContent([](Scanner& scanner) {
        const std::string name = expandedName(scanner.readQName());
        return name + "|" + rest(scanner);
    });
    expectScans(work, {
                          {"<a xmlns:p='urn:1'>p:xy z</a>", "{urn:1}xy| z</>"},
                          {"<a xmlns='urn:1'>\xC3\xA9x<b xmlns='urn:2'/></a>", "{urn:1}\xC3\xA9x|<{urn:2}b/></>"},
                          {"<!DOCTYPE a [<!ENTITY e 'p:'>]><a xmlns:pp='urn:1'>p&e;x&#121;</a>", "{urn:1}xy|</>"},
                          {"<a><![CDATA[x&lt;]]></a>", "x|&lt;</>"},
                          {"<a xmlns:p='urn:1'>p<?pi?>:x<!-- -->y<![CDATA[z]]></a>", "{urn:1}xyz|</>"},
                          {"<a>x&#32;y</a>", "x| y</>"},
                          {"<a>:x</a>", ":x|</>"},
                          {"<a></a>", "|</>"},
                          {"<a>\n</a>", "\n|</>"},
                          {"<a>q:x</a>", "!'q:x'; check PDU at line 1 position 4"},
                      });
}

} // namespace
} // namespace vyr::test

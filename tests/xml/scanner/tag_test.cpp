// Tags, attributes, namespaces, and the checks at the end of an element.
#include "tests/xml/scanner/scanner_cases.hpp"

namespace vyr::test {
namespace {

using xml::Options;
using xml::Scanner;

const std::string xmlNamespace = "http://www.w3.org/XML/1998/namespace";

TEST(XmlTags, ReadsNamesAndAttributes)
{
    expectScans(transcript, {
                                {"<a/>", "<a/>"},
                                {"<a.b-c_\xC3\xA9 \n/>", "<a.b-c_\xC3\xA9/>"},
                                {"<a ><ab></ab\n></a>", "<a><ab></></>"},
                                {"<a b = \"'>\"\tc='\"' d=''/>", "<a b=''>' c='\"' d=''/>"},
                                {"<a b='1\t2\r\n3&#9;4&#13;&lt;&#x20AC;'/>", "<a b='1 2 3\t4\r<\xE2\x82\xAC'/>"},
                                {"<a b='1' b='2'/>", "<a b='1' b='2'/>"},
                                {"<a b='" + repeated("x", 5000) + "' c='y'/>", "<a b='" + repeated("x", 5000) + "' c='y'/>"},
                                {"<>", "!0248S"},
                                {"< a/>", "!0248S"},
                                {"<a/ >", "!0167E"},
                                {"<a></a b='1'>", "!0167E"},
                                {"<a b='1'c='2'/>", "!0187E"},
                                {"<a b=1/>", "!0187E"},
                                {"<a b='<'/>", "!0187E"},
                                {"<a b/>", "!0188E"},
                                {"<a b='&amp'/>", "!0192S"},
                                {"<a b='&;'/>", "!0192S"},
                                {"<a b='&a&amp;'/>", "!0192S"},
                                {"<a b='&x;'/>", "!0191S"},
                                {"<a></ab>", "!0153E: XML end-tag name does not match XML start-tag name: 'ab'"},
                                {"<ab></a>", "!0153E"},
                                {"<a></1>", "!0206S: Invalid character in a name: '1'"},
                                {"<a>x", "!0154E"},
                            });
}

TEST(XmlTags, ResolvesPrefixesInTheirScopes)
{
    expectScans(transcript,
                {
                    {"<a xmlns='urn:1' b='1'><c xmlns=''><d/></c><e/></a>", "<{urn:1}a b='1'><c><d/></><{urn:1}e/></>"},
                    {"<p:a p:b='' xmlns:p='urn:1'><p:c xmlns:p='urn:2'/><p:d/></p:a>",
                     "<{urn:1}a {urn:1}b=''><{urn:2}c/><{urn:1}d/></>"},
                    {"<a xmlns='u&#114;n:a&amp;b'/>", "<{urn:a&b}a/>"},
                    {"<a xml:lang='en' xmlnsx='1'/>", "<a {" + xmlNamespace + "}lang='en' xmlnsx='1'/>"},
                    {"<xml:a xmlns:xml='" + xmlNamespace + "'/>", "<{" + xmlNamespace + "}a/>"},
                    {"<a><b xmlns:p='urn:1'/><p:c/></a>", "!0193S: Undefined namespace prefix encountered: 'p:c'"},
                    {"<a q:b=''/>", "!0193S"},
                    {"<a xmlns:p='urn:1' xmlns:p='urn:1'/>", "!0212S: Namespace prefix defined twice: 'p'"},
                    {"<a xmlns='urn:1' xmlns=''/>", "!0213S"},
                    {"<a xmlns:p=''/>", "!0231S"},
                    {"<a xmlns='a b'/>", "!0231S: Wrong URI value encountered : 'a b'"},
                    {"<a xmlns:1='urn:1'/>", "!0206S: Invalid character in a name: 'xmlns:1'"},
                    {"<a xmlns:p:q='urn:1'/>", "!0206S"},
                    {"<a xmlns:xml='urn:1'/>", "!this namespace:'urn:1'"},
                    {"<a xmlns:p='" + xmlNamespace + "'/>", "!this namespace:'p'"},
                    {"<a xmlns='" + xmlNamespace + "'/>", "!0253S"},
                });
    expectScans(transcript, {{"<a xmlns='urn:1' xmlns:p='urn:2'/>", "<{urn:1}a xmlns='urn:1' p='urn:2'/>"}},
                {.options = Options::keepsDeclarations});
}

TEST(XmlTags, ANamespaceHasOneAddressAndThatIsTheTables)
{
    static const char first[] = "no URI", second[] = "no URI";
    static const VyrExerNamespace known[] = {{.name = first}, {.name = second}, {.name = nullptr}};
    const auto work = [](Scanner& scanner) {
        const xml::Tag& root = scanner.readProlog();
        EXPECT_EQ(static_cast<const void*>(root.name.namespaceName), second);
        scanner.next();
        const void* const other = scanner.tag().name.namespaceName;
        step(scanner);
        EXPECT_EQ(static_cast<const void*>(scanner.tag().name.namespaceName), other);
        return rest(scanner);
    };
    expectScans(work, {{"<a xmlns='no URI'><b xmlns='urn:1'/><p:c xmlns:p='urn:1'/></a>", "<{urn:1}c/></>"}},
                {.namespaces = known});
}

TEST(XmlTags, AnElementsEndReportsAttributesThatNobodyUsed)
{
    static const VyrExerNamespace control[] = {{.name = "urn:c"}};
    xml::ScannerSettings settings{.namespaces = control, .controlNamespace = control[0].name};
    const auto ending = [](Scanner& scanner) {
        xml::Tag& root = scanner.readProlog();
        for (xml::Attribute& attribute : root.attributes) {
            if (attribute.value.text == "used") attribute.state = xml::Attribute::State::used;
            if (attribute.value.text == "removed") attribute.state = xml::Attribute::State::removed;
        }
        scanner.endElement(root);
        return "ended";
    };
    const std::string start = "<a xmlns:c='urn:c' xmlns:d='urn:c' ";
    std::string many;
    for (int index = 0; index < 20; ++index) many += "c:x" + std::to_string(index) + "='' ";

    expectScans(ending,
                {
                    {start + "b='used' c:type='' type='used'/>", "ended"},
                    {start + "b='' e=''/>", "!0229S: Unknown attribute : 'e'"},
                    {start + "c:nil=''/>", "!0251S: A nil identification attribute is not allowed for this type: 'a'"},
                    {start + "c:nil='removed' d:nil='used'/>", "ended"},
                    {start + "c:type='used' d:type='used'/>", "!0218S: The name of attribute is repeated : 'd:type'"},
                    {start + many + "x7='used'/>", "ended"},
                    {start + many + "d:x7=''/>", "!repeated : 'd:x7'"},
                },
                settings);

    const auto discarding = [](Scanner& scanner) { return scanner.discardElement(scanner.readProlog()), "ended"; };
    expectScans(discarding, {{start + "b='' c:nil=''>x</a>", "ended"}, {start + "c:t='' c:t=''/>", "!0218S"}}, settings);

    settings.flags = VYR_SKIP_UNKNOWN_XML;
    expectScans(ending, {{start + "b=''/>", "ended"}, {start + "c:nil=''/>", "!0251S"}}, settings);
}

TEST(XmlTags, AttributeValuesAsTextAgain)
{
    const auto forms = [](Scanner& scanner) {
        const xml::Attribute& attribute = scanner.readProlog().attributes[0];
        std::string quoted(Scanner::quotedSize(attribute), '?');
        EXPECT_EQ(scanner.writeQuoted(attribute, quoted.data()), quoted.data() + quoted.size());
        return quoted + " " + std::string{scanner.expandedValue(attribute)};
    };
    expectScans(forms, {
                           {"<a b='1'/>", "\"1\" 1"},
                           {"<a b='\"\t'/>", "'\"\t' \"\t"},
                           {"<a b='&amp;&#x41;x'/>", "\"&amp;&#x41;x\" &Ax"},
                           {"<!DOCTYPE a [<!ENTITY e \"''\">]><a b='\"&e;'/>", "'\"&apos;&apos;' \"''"},
                           {"<a b='&#xZ;'/>", "!0189S"},
                       });
    expectScans([](Scanner& scanner) { return std::string{scanner.expandedValue(scanner.readProlog().attributes[0])}; },
                {{"<a b='&amp;lt;&#x41;'/>", "&lt;A"}}, {.options = Options::replacesReferences});
}

TEST(XmlTags, TheScopeMayOutlastTheElement)
{
    const auto work = [](Scanner& scanner) {
        xml::Tag& root = scanner.readProlog();
        std::string text;
        const auto list = [&] { scanner.forEachDeclaration([&](const xml::Declaration& one) { text += one.prefix(); }); };
        scanner.endElement(root);
        list();
        scanner.closeScope(root);
        list();
        return text;
    };
    expectScans(work, {{"<a xmlns:p='urn:1'/>", "p"}}, {.options = Options::keepsScope});
}

} // namespace
} // namespace vyr::test

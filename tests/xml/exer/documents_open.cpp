// Namespaces, and values that hold names, XML or other PDUs.
#include <gtest/gtest.h>

#include "tests/xml/exer/documents.hpp"

namespace vyr::test::documents {
namespace {

using Numbers = Pair<int, int>;
using QName = Pair<const char*, const char*>;

// The namespace is optional: a null uri stands for a name without one, while an empty uri is an
// error (see qnames).
Type qname(TableBuilder& t)
{
    return t
        .sequence<QName>("Q", {t.field("uri", t.utf8String().implicitTag(0), &QName::a).optional(),
                               t.field("name", t.utf8String(), &QName::b)})
        .useQName();
}

// An element and an attribute of urn:a in a root element of urn:a.
Type qualified(TableBuilder& t)
{
    // One type serves as attribute and as element, so that the tests can show where the two need
    // different prefixes.
    const Type number = t.integer().inNamespace("urn:a", "a");
    return pair<int, int>(t, number.attribute(), number).inNamespace("urn:a");
}

// An open type value that is encoded already: the length and the octets are set, the decoded value
// is null and the PDU number is 0.
VyrOpenTypeValue stored(std::string_view text)
{
    return {0, static_cast<std::uint32_t>(text.size()), pointingTo<std::uint8_t>(text).elements, nullptr};
}

} // namespace

void namespaces(Documents& d)
{
    TableBuilder& t = d.types;
    // The order matters for the declarations below. The second URI needs escaping, and the third
    // takes ns1 away from the generated prefixes.
    t.exer().namespaces = {{"urn:a", "a"}, {"urn:b?x&y", "b"}, {"urn:unused", "ns1"}};
    const Type inA = t.integer().inNamespace("urn:a"), inB = t.integer().inNamespace("urn:b?x&y");
    d.add("qualified names", qualified(t), Numbers{1, 2}, R"(<a:P xmlns:a="urn:a" a:a="1"><a:b>2</a:b></a:P>)");
    const Type choice = either<int, int>(t, inA, inB);
    d.add("only what the value uses", choice, firstOf<int, int>(1), R"(<E xmlns:a="urn:a"><a:x>1</a:x></E>)");
    // The first item is of urn:b, yet a is declared first: the order is that of the table, not of
    // use.
    d.add("in the order of the table, escaped", t.sequenceOf(choice), d.list({secondOf<int>(1), firstOf<int, int>(2)}),
          R"(<V xmlns:a="urn:a" xmlns:b="urn:b?x&amp;y"><b:y>1</b:y><a:x>2</a:x></V>)");
    // The count claims INT32_MAX items where one is kept. A search that walked them before the
    // bound of 2 was checked would read far beyond that one.
    d.refuse("the search for namespaces does not trust a count", t.sequenceOf(inA).size(0, 2),
             Counted<int*>{INT32_MAX, d.keep(d.keep(1))}, VYR_RC_SIZE_EXCEEDED, "length of value = 2147483647");
    // The node is its own successor, so a walk without a bound would never end. The length in the
    // message is 3, the first count above the bound of 2.
    auto* const circle = d.keep(Node<int>{});
    circle->next = circle;
    d.refuse("nor nodes", t.sequenceOf(inA).size(0, 2), circle, VYR_RC_SIZE_EXCEEDED, "length of value = 3");
    // ns0 is free, ns1 is in the table and is skipped although nothing here uses urn:unused, so
    // the second namespace gets ns2.
    d.add("generated prefixes are none of the table's", t.sequenceOf(qname(t)).list(),
          d.list<QName>({{"urn:x", "n"}, {"urn:y", "n"}}), R"(<V xmlns:ns0="urn:x" xmlns:ns2="urn:y">ns0:n ns2:n</V>)");
    // The prefix xml is bound by the XML namespaces standard itself.
    d.addPair("xml needs no declaration", t.utf8String().attribute().xmlName("lang").inNamespace(xmlNamespace), +"de",
              t.integer(), 1, R"(<P xml:lang="de"><b>1</b></P>)");
}

void defaultNamespace(Documents& d)
{
    TableBuilder& t = d.types;
    t.exer().flags = VYR_EXER_DEFAULT_ALLOWED;
    const Type inA = t.integer().inNamespace("urn:a", "a");
    // The root's namespace becomes the default one, so its prefix a disappears, while urn:b keeps
    // its own.
    d.add("that of the root", pair<int, int>(t, inA, t.integer().inNamespace("urn:b", "b")).inNamespace("urn:a"), Numbers{1, 2},
          R"(<P xmlns="urn:a" xmlns:b="urn:b"><a>1</a><b:b>2</b:b></P>)");
    // In XML a default namespace doesn't apply to attributes without a prefix. So urn:a is
    // declared twice, once as the default for the elements and once as a for the attribute.
    d.add("attributes still need the prefix", qualified(t), Numbers{1, 2},
          R"(<P xmlns="urn:a" xmlns:a="urn:a" a:a="1"><b>2</b></P>)");
    // The plus turns the literal into a pointer, as add() would otherwise take T for an array. The
    // element bel has no namespace, so it must undo the default with an empty xmlns.
    d.add("control characters are outside", t.ia5String().inNamespace("urn:a"), +"\a",
          R"(<V xmlns="urn:a"><bel xmlns=""/></V>)");
    // The value of xsi:type is a qualified name, and for those the default namespace does count.
    // So y without a prefix is that of urn:a.
    d.add("a type's name", either<int, int>(t, inA, inA).useType().inNamespace("urn:a"), secondOf<int>(1),
          R"(<E xmlns="urn:a")" + declaresXsi + R"( xsi:type="y">1</E>)");
    d.add("a QName", qname(t).inNamespace("urn:a"), QName{"urn:a", "n"}, R"(<Q xmlns="urn:a" xmlns:a="urn:a">a:n</Q>)");
    // The name n without a prefix would fall into a default namespace if there were one. So the
    // root does without it and the elements get the prefix a.
    d.add("none where a QName has no namespace", pair<QName, int>(t, qname(t).attribute(), inA).inNamespace("urn:a"),
          Pair<QName, int>{{nullptr, "n"}, 1}, R"(<a:P xmlns:a="urn:a" a="n"><a:b>1</a:b></a:P>)");

    using Holder = Pair<const char*, int>;
    const Type any = t.utf8String().anyElement();
    const Type holder = pair<const char*, int>(t, any, inA).inNamespace("urn:a");
    // Builds the document as it looks when the root declares no default namespace: the elements of
    // urn:a have prefixes.
    const auto below = [](const std::string& xml) { return R"(<a:P xmlns:a="urn:a">)" + xml + "<a:b>1</a:b></a:P>"; };
    // Each text has an element that is in no namespace and that a default one around it would
    // capture. In the second, the empty xmlns is on p:y only and doesn't reach its sibling y. In
    // the third, the xmlns is mere text in an attribute's value.
    for (const char* const xml :
         {"<x/>", R"(<p:x xmlns:p="urn:p"><p:y xmlns = ''/><y/></p:x>)", R"(<p:x a="xmlns='u'" xmlns:p="u"><y/></p:x>)"})
        d.addOneWay("nor where a stored element has none", holder, Holder{xml, 1}, below(xml));
    // Here the root may use the default namespace. In the first text y inherits that of x; in the
    // second, y occurs only in escaped text and in a comment, so it is no element.
    for (const char* const xml : {"<x xmlns='urn:x'><y/></x>", R"(<p:x xmlns:p="urn:p">&lt;y/&gt;<!--<y/>--></p:x>)"})
        d.addOneWay("stored elements with a namespace", holder, Holder{xml, 1},
                    R"(<P xmlns="urn:a">)" + std::string{xml} + "<b>1</b></P>");
    // With this flag the stored element has no say: the same text that ruled out the default
    // namespace above leaves it in place here.
    d.addOneWay("elements that are kept as they stand",
                pair<const char*, int>(t, any.withExerFlags(0, VYR_EXER_RAW_COPY), inA).inNamespace("urn:a"), Holder{"<x/>", 1},
                R"(<P xmlns="urn:a"><x/><b>1</b></P>)");
    using Open = Pair<VyrOpenTypeValue, int>;
    // What an open type stores counts like a stored element: x has no namespace, so the root gets
    // a prefix.
    d.addOneWay("an open type", pair<VyrOpenTypeValue, int>(t, t.openType().inNamespace("urn:a"), inA).inNamespace("urn:a"),
                Open{stored("<x/>"), 1}, below("<a:a><x/></a:a>"));
}

void chosenDefaultNamespace(Documents& d)
{
    TableBuilder& t = d.types;
    t.exer().flags = VYR_EXER_DEFAULT_ALLOWED;
    // A null prefix makes urn:a the default namespace. Both calls are checked, as the documents
    // below depend on them.
    d.setUp = [](World& world) {
        EXPECT_EQ(vyrSetNamespacePrefix(&world, "urn:a", nullptr), 0);
        EXPECT_EQ(vyrSetNamespacePrefix(&world, "urn:b", "ns0"), 0);
    };
    // The attribute needs a prefix even though urn:a is the default. ns0 belongs to urn:b here,
    // and the generated one is nt0.
    d.add("attributes get a generated prefix", qualified(t), Numbers{1, 2},
          R"(<P xmlns="urn:a" xmlns:nt0="urn:a" nt0:a="1"><b>2</b></P>)");
    // The default is declared on the root although the root itself is in urn:b and needs ns0.
    d.add("below a root of another namespace", t.sequenceOf(t.ia5String().inNamespace("urn:a"), "s").inNamespace("urn:b"),
          d.texts({"\a"}), R"(<ns0:V xmlns="urn:a" xmlns:ns0="urn:b"><s><bel xmlns=""/></s></ns0:V>)");
    // The choice gives way where it would change a value: n must stay without a namespace, so
    // urn:a gets a generated prefix instead.
    d.add("not where a QName has no namespace", qname(t).inNamespace("urn:a"), QName{nullptr, "n"},
          R"(<nt0:Q xmlns:nt0="urn:a">n</nt0:Q>)");
}

void allNamespaces(Documents& d)
{
    TableBuilder& t = d.types;
    // The root declares the namespaces of the table whether the value uses them or not. Exceptions
    // are a rare one and that of xml, which needs no declaration.
    d.encodingFlags = VYR_DECLARE_ALL_NAMESPACES;
    t.exer().namespaces = {{"urn:a", "a"}, {"urn:rare", "r", VYR_EXER_NS_RARE}, {xmlNamespace}};
    t.exer().controlCharacters = {"urn:oid:2.1.5.2.0.1", "asn1", VYR_EXER_NS_RARE}; // declared all the same
    // The declarations that the roots below share. That of the control characters comes after
    // those of the table.
    const std::string all = R"( xmlns:a="urn:a" xmlns:asn1="urn:oid:2.1.5.2.0.1")";
    d.add("qualified control characters", t.ia5String(), +"\a", "<V" + all + "><asn1:bel/></V>");
    d.add("a rare one is declared where it is used", t.sequenceOf(t.integer().inNamespace("urn:rare"), "i"), d.list({1}),
          "<V" + all + R"(><r:i xmlns:r="urn:rare">1</r:i></V>)");
    // The prefix is a generated one here, not the table's r, and it is declared on the element
    // that holds the name.
    d.add("also for a QName", qname(t), QName{"urn:rare", "n"}, "<Q" + all + R"( xmlns:ns0="urn:rare">ns0:n</Q>)");
}

void qnames(Documents& d)
{
    TableBuilder& t = d.types;
    const Type name = qname(t);
    // The URI of x has an ampersand, which has to be escaped in the declaration but not in the
    // value.
    const QName x{"urn:x?a&b", "n"}, y{"urn:y", "m"};
    d.add("without a namespace", name, QName{nullptr, "n"}, "<Q>n</Q>");
    d.add("with one", name, x, R"(<Q xmlns:ns0="urn:x?a&amp;b">ns0:n</Q>)");
    d.add("one that the root declares", name.inNamespace("urn:a", "a"), QName{"urn:a", "n"},
          R"(<a:Q xmlns:a="urn:a">a:n</a:Q>)");
    d.add("that of xml", name, QName{xmlNamespace, "lang"}, "<Q>xml:lang</Q>");
    // The attribute puts the declaration on P, where it is also in scope for b, so b doesn't
    // repeat it.
    d.addPair("in scope below its element", name.attribute(), y, name, y, R"(<P xmlns:ns0="urn:y" a="ns0:m"><b>ns0:m</b></P>)");
    // A declaration on a ends with a. So b needs its own, and ns0 is free to be used again.
    d.addPair("but not beside it", name, d.keep(y), name, y,
              R"(<P><a xmlns:ns0="urn:y">ns0:m</a><b xmlns:ns0="urn:y">ns0:m</b></P>)");
    // An untagged component has no element to carry the declaration, so P carries it.
    d.addPair("as content", t.integer().attribute(), 1, name.untagged(), y, R"(<P xmlns:ns0="urn:y" a="1">ns0:m</P>)");
    // All items share one text, so their namespaces are declared together on V. The third item
    // finds urn:y declared and reuses ns0.
    d.add("a LIST", t.sequenceOf(name).list(), Varying<QName, 3>{3, {y, {"urn:z", "k"}, y}},
          R"(<V xmlns:ns0="urn:y" xmlns:ns1="urn:z">ns0:m ns1:k ns0:m</V>)");
    d.add("a union", either<int, QName>(t, t.integer(), name).useUnion(), secondOf<int>(y),
          R"(<E xmlns:ns0="urn:y">ns0:m</E>)");
    // As in namespaces(): only one item is kept, so the bound has to be checked before the items
    // are searched for names.
    d.refuse("a count above the bound", t.sequenceOf(name).size(0, 2).list(), Counted<QName>{INT32_MAX, d.keep(y)},
             VYR_RC_SIZE_EXCEEDED, "length of value = 2147483647");
    // None of these can be declared: a URI has no blanks or quotes, and the last one is reserved
    // for xmlns itself. The third would also end the attribute and the tag if it were written as
    // it is.
    for (const char* const uri : {"", "a b", "\"><x", "http://www.w3.org/2000/xmlns/"})
        d.refuse(uri, name, QName{uri, "n"}, "0231S");
    // With a colon the name would be read as prefix a and name b.
    d.refuse("a bad name", name, QName{nullptr, "a:b"}, "0233S: Wrong unprefixed name encountered : 'a:b'; check field 'name'");
}

void anyAttributes(Documents& d)
{
    TableBuilder& t = d.types;
    using Open = Pair<int, Counted<Text>>;
    // Without an argument the namespaces are not restricted. The attribute a is there so that
    // others can clash with it.
    const auto open = [&t](Namespaces allowed = {}) {
        return pair<int, Counted<Text>>(t, t.integer().attribute(),
                                        t.sequenceOf(t.utf8String()).anyAttributes(std::move(allowed)));
    };
    const auto with = [&d](std::initializer_list<std::string_view> texts) { return Open{1, d.texts(texts)}; };
    d.add("none", open(), with({}), R"(<P a="1"/>)");
    d.add("as they are", open(), with({R"(b="x&amp;y")"}), R"(<P a="1" b="x&amp;y"/>)");
    // An item is an optional URI, a blank, and then a name with its quoted value. The blanks
    // around these are dropped, so the same text can't be read back. The single quotes stay,
    // because the value holds double ones.
    d.addOneWay("a namespace is declared once", open(), with({R"( urn:x?q=1  a = 'say "x"' )", R"(urn:x?q=1 b="")"}),
                R"(<P a="1" xmlns:ns0="urn:x?q=1" ns0:a='say "x"' ns0:b=""/>)");
    d.add("that of xml never", open(), with({R"(http://www.w3.org/XML/1998/namespace lang="de")"}),
          R"(<P a="1" xml:lang="de"/>)");
    // This holds for the rest of the function: from here on urn:a has the prefix p.
    t.exer().namespaces = {{"urn:a", "p"}};
    d.add("a prefix of the table", open(Namespaces::from({"urn:a", ""})), with({R"(urn:a b="2")"}),
          R"(<P a="1" xmlns:p="urn:a" p:b="2"/>)");
    d.refuse("not FROM", open(Namespaces::from({"urn:a"})), with({R"(b="2")"}), "0230S");
    d.refuse("EXCEPT", open(Namespaces::except({"urn:a"})), with({R"(urn:a b="2")"}),
             "0230S: Invalid URI value encountered : 'urn:a'");
    // The percent sign isn't followed by two hexadecimal digits. That is refused before or without
    // any restriction, as the next case shows.
    d.refuse("no URI", open(Namespaces::except({"urn:a"})), with({R"(%zz b="2")"}), "0231S");
    d.refuse("no URI, without a restriction", open(), with({R"(%zz b="2")"}), "0231S");
    // Two attributes are the same if both namespace and name are: the differing values don't
    // matter.
    d.refuse("twice", open(), with({R"(urn:x b="2")", R"(urn:x b="3")"}), "0218S: The name of attribute is repeated : 'b'");
    d.refuse("the name of a component", open(), with({R"(a="2")"}), "0218S");
    using Maybe = Pair<int*, Counted<Text>>;
    const Type texts = t.sequenceOf(t.utf8String()).anyAttributes();
    // The name id stays reserved when the component is absent, since a decoder would take the
    // attribute for it. Both orders are tried, as the clash must be found whether id comes before
    // or after the others.
    for (const bool isFirst : {true, false}) {
        const Type maybe = t.sequence<Maybe>("M");
        const Field id = t.field("id", t.integer().attribute(), &Maybe::a).optional(), any = t.field("any", texts, &Maybe::b);
        isFirst ? maybe.fields({id, any}) : maybe.fields({any, id});
        d.refuse("that of one that is absent", maybe, Maybe{nullptr, d.texts({R"(id="2")"})}, "0218S");
    }
    d.refuse("a declaration", open(), with({R"(xmlns="urn:x")"}), "0233S");
    d.refuse("a prefix", open(), with({R"(p:b="2")"}), "0233S");
    // Malformed items: no name, no value, a missing quote, something after the value, one word too
    // many, and characters that a value can't hold unescaped.
    for (const char* const text :
         {"", "b", "b=2", "=\"2\"", "b=\"2", "b=\"2\" c", "b='2' c='3'", "u v b=\"2\"", "b=\"<\"", "b=\"a&b\"", "b=\"\a\""})
        d.refuse(text, open(), with({text}), "0247S");

    // References are checked but written as they are, not resolved. 10FFFF is the highest code
    // point there is.
    d.add("references and UTF-8", open(), with({"b=\"&#9;&#x10FFFF;\xC3\xA9\""}), "<P a=\"1\" b=\"&#9;&#x10FFFF;\xC3\xA9\"/>");
    // In order: an apostrophe in overlong UTF-8, a surrogate, U+FFFF, a reference without digits,
    // one to a control character, and one with a wrong digit. 4294967361 is 2^32 + 65, which would
    // pass for the letter A if the sum wrapped at 32 bits. The last ampersand starts no reference.
    for (const char* const text : {"b='\xC0\xA7'", "b='\xED\xA0\x80'", "b='\xEF\xBF\xBF'", "b='&#;'", "b='&#1;'", "b='&#x4G;'",
                                   "b='&#4294967361;'", "b='&\";'"})
        d.refuse(text, open(), with({text}), "0247S");

    using Wide = Counted<char16_t>;
    // The characters would make a well-formed item, a blank and x=''. They are refused for their
    // width, not for what they say.
    d.refusePair("wide characters are not let into the tag", t.integer().attribute(), 1,
                 t.sequenceOf(t.bmpString()).anyAttributes(), d.list({Wide{d.list<char16_t>({' ', 'x', '=', '\'', '\''})}}),
                 VYR_RC_BAD_REPRESENTATION, "0002S");
    // The table still has p for urn:a, but with this flag a generated prefix is used.
    d.add("not the table's prefix",
          pair<int, Counted<Text>>(t, t.integer().attribute(),
                                   t.sequenceOf(t.utf8String()).anyAttributes().withExerFlags(0, VYR_EXER_FRESH_PREFIXES)),
          with({R"(urn:a b="2")"}), R"(<P a="1" xmlns:ns0="urn:a" ns0:b="2"/>)");
}

void anyElements(Documents& d)
{
    TableBuilder& t = d.types;
    const Type any = t.utf8String().anyElement();
    // The stored element takes the place of the component's own, so there is no element a.
    d.addPair("in place of a component", any, +R"(<p:x xmlns:p="urn:x"><y/>&lt;</p:x>)", t.integer(), 1,
              R"(<P><p:x xmlns:p="urn:x"><y/>&lt;</p:x><b>1</b></P>)");
    d.add("items", t.sequenceOf(any), d.texts({"<x/>", "<y>1</y>"}), "<V><x/><y>1</y></V>");
    d.add("the root", any, +"<x/>", "<x/>");
    // The text must be exactly one element with nothing around it, not even a blank. The end tag
    // is compared in full, as x and xy differ, and the text can't close the element that surrounds
    // it.
    for (const char* const text : {"", "x", "<x>", "<x></y>", "<x></xy>", "<x/><y/>", "</V><V>", "<x/> "})
        d.refuse(text, any, text, "0256S");
    // Prefixes that begin with xml are reserved, in capitals too.
    d.refuse("a reserved prefix", any, +"<XMLa:x/>", "0232S: Wrong prefix value encountered : 'XMLa'");
    d.refuse("no name", any, +"<1/>", "0233S");
}

namespace {

// The additions b, c and d are pointers, and null means absent.
struct Growing
{
    int a;
    int *b, *c, *d;
    UnknownAdditions* unknown;
};

struct Ordered
{
    Counted<std::uint8_t> order;
    int a, b;
    UnknownAdditions* unknown;
};

// The choice is 1 for x and 2 for an alternative that the type doesn't know.
struct GrowingChoice
{
    std::uint16_t choice;
    union
    {
        int x;
        UnknownAlternative unknown;
    };
};

} // namespace

void extensions(Documents& d)
{
    TableBuilder& t = d.types;
    t.automaticTags();
    const Type number = t.integer();
    // The root has a only. The additions are b, then the group of c and d, in which c is
    // mandatory, and at last whatever a later version may have added.
    const Type growing =
        t.sequence<Growing>("G", {t.field("a", number.attribute(), &Growing::a), t.more(), t.field("b", number, &Growing::b),
                                  t.group({t.field("c", number, &Growing::c), t.field("d", number, &Growing::d).optional()}),
                                  t.unknown(&Growing::unknown)});
    int* const two = d.keep(2);
    d.add("the first version", growing, Growing{1}, R"(<G a="1"/>)");
    d.add("the third", growing, Growing{1, two, two}, R"(<G a="1"><b>2</b><c>2</c></G>)");
    // Versions build on each other: if c is there, b of the version before it must be too.
    d.refuse("without the second", growing, Growing{1, nullptr, two}, "0088E: Mandatory extension field is not present: b");
    // d alone makes the group present, and then c can't be absent.
    d.refuse("half a group", growing, Growing{1, two, nullptr, two},
             "0095E: Mandatory field is not present in extension group: c");
    d.refusePair("also when UNTAGGED", growing.untagged(), Growing{1, nullptr, two}, number, 1, "0088E");

    // Makes a value with kept additions, in which b and c are present because additions of later
    // versions require them. The one octet of presence bits is enough for eight texts.
    const auto kept = [&](std::initializer_list<std::string_view> texts) {
        const Counted<Text> list = d.texts(texts);
        const OctetString presence{list.count, d.keep(std::uint8_t{0xFF})};
        return Growing{1, two, two, nullptr,
                       d.keep(UnknownAdditions{presence, {list.count, reinterpret_cast<OctetString*>(list.elements)}})};
    };
    // A kept text that is an element follows the known components; one that has the form of an
    // attribute goes into the start tag.
    d.addOneWay("kept attributes and elements", growing, kept({R"(urn:x n="3")", "<e>4</e>"}),
                R"(<G a="1" xmlns:ns0="urn:x" ns0:n="3"><b>2</b><c>2</c><e>4</e></G>)");
    d.refuse("a kept attribute that repeats one", growing, kept({R"(a="3")"}), "0218S");
    // These octets aren't XML, and they get the error of a malformed attribute.
    d.refuse("kept octets of other rules", growing, kept({"\x80\x01\x05"}), "0247S");

    const Type choice =
        t.choice<GrowingChoice>("C", {t.field("x", number, &GrowingChoice::x), t.more(), t.unknown(&GrowingChoice::unknown)});
    const auto unknown = [](std::string_view text) {
        return GrowingChoice{.choice = 2, .unknown = {0, pointingTo<std::uint8_t>(text)}};
    };
    d.add("a kept alternative", choice, unknown("<z>1</z>"), "<C><z>1</z></C>");
    const Type qualified = t.choice<GrowingChoice>(
        "Q", {t.field("x", number.inNamespace("urn:k", "k"), &GrowingChoice::x), t.more(), t.unknown(&GrowingChoice::unknown)});
    d.add("a kept one with the name of another, but no namespace", qualified, unknown("<x>1</x>"), "<Q><x>1</x></Q>");
    d.add("or another namespace", qualified, unknown(R"(<x xmlns="urn:a&amp;b">1</x>)"),
          R"(<Q><x xmlns="urn:a&amp;b">1</x></Q>)");
    // Three ways to write x of urn:k, the name of the known alternative: by a default namespace,
    // by the prefix that the type gives, and by a prefix of its own. In the last, &#58; is a colon
    // and the > in a value doesn't end the tag.
    for (const char* const text : {R"(<x xmlns="urn:k">1</x>)", "<k:x>1</k:x>", "<q:x a='>' xmlns:q = 'urn&#58;k'>1</q:x>"})
        d.refuse("a known one", qualified, unknown(text), "0037E");

    // Only what has an element has a name that a kept one can't have.
    const char *const ofNewType = R"(<x xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xsi:type="y">1</x>)",
                      *const ofKnownType = R"(<x xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xsi:type="x">1</x>)";
    // With useType the alternatives share the element x and differ in xsi:type. So y is a new one,
    // and the name of the element is no clash.
    d.add("a kept type of an element named like an alternative", choice.named("x").useType(), unknown(ofNewType), ofNewType);
    d.refuse("a known type", choice.named("x").useType(), unknown(ofKnownType), "0037E");
    // Without xsi:type the element means the first alternative. A type attribute of another
    // namespace doesn't change that.
    for (const char* const text : {"<x>1</x>", "<x xmlns:q='urn:q' q:type='y'>1</x>"})
        d.refuse("the first type, which needs no attribute", choice.named("x").useType(), unknown(text), "0037E");
    const Type order = t.sequenceOf(t.enumerated({{"a", 0}, {"b", 1}}));
    const Type ordered = t.sequence<Ordered>("O", {t.field("order", order, &Ordered::order), t.field("a", number, &Ordered::a),
                                                   t.field("b", number, &Ordered::b), t.more(), t.unknown(&Ordered::unknown)})
                             .useOrder();
    // The order {1, 0} puts b before a. Of the value that kept() makes only the additions are
    // used.
    const auto withKept = [&](std::string_view text) {
        return Ordered{d.list<std::uint8_t>({1, 0}), 1, 2, kept({text}).unknown};
    };
    // The order shows in the sequence of the elements and has none itself, so a kept element may
    // have its name.
    d.add("a kept element named like the order", ordered, withKept("<order>5</order>"),
          "<O><b>2</b><a>1</a><order>5</order></O>");
    d.refuse("or like a component in it", ordered, withKept("<a>5</a>"), "0037E");
}

void openTypes(Documents& d)
{
    TableBuilder& t = d.types;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    d.encodingFlags = AUTOMATIC_ENCDEC | VYR_CHECK_STORED_XML;
    // One PDU has a namespace and the other none, which keeps the expected BASE64 and the sizes
    // further down simple.
    const Type inner = t.integer().named("Inner").inNamespace("urn:i", "i").as<int>(),
               plain = t.integer().named("Plain").as<int>();
    const int pdu = t.requirePdu(inner);
    int* const five = d.keep(5);

    d.add("stored XML", t.openType(), stored("<x>1</x>"), "<V><x>1</x></V>");
    // An end tag alone is no element, so the octets are written in hexadecimal: 3C 2F 56 3E.
    d.add("stored octets", t.openType(), stored("</V>"), "<V>3C2F563E</V>");
    d.add("BASE64", t.openType().base64(), stored("<x/>"), "<V>PHgvPg==</V>");
    d.add("ANY", t.any(), pointingTo<std::uint8_t>("<x/>"), "<V><x/></V>");
    d.add("ANY in BASE64", t.any().base64(), pointingTo<std::uint8_t>("</V>"), "<V>PC9WPg==</V>");
    // A length of 0 with a pointer is an empty value. Without a pointer there is no value, which
    // is refused below.
    d.addOneWay("ANY of no length", t.any(), OctetString{0, pointingTo<std::uint8_t>("<x/>").elements}, "<V></V>");
    d.addOneWay("a decoded value", t.openType(), VyrOpenTypeValue{pdu, 0, nullptr, five},
                R"(<V xmlns:i="urn:i"><i:Inner>5</i:Inner></V>)");
    // The BASE64 is that of the encoded PDU, <Plain>5</Plain>. As it has no markup, the next case
    // can put it into an attribute.
    d.addOneWay("in BASE64", t.openType().base64(), VyrOpenTypeValue{t.requirePdu(plain), 0, nullptr, five},
                "<V>PFBsYWluPjU8L1BsYWluPg==</V>");
    d.addOneWay("even in an attribute", pair<VyrOpenTypeValue, int>(t, t.openType().base64().attribute(), t.integer()),
                Pair<VyrOpenTypeValue, int>{{t.requirePdu(plain), 0, nullptr, five}, 1},
                R"(<P a="PFBsYWluPjU8L1BsYWluPg=="><b>1</b></P>)");
    d.refuse("neither", t.openType(), VyrOpenTypeValue{}, "0090E");
    d.refuse("no ANY", t.any(), OctetString{}, "0089E");
    // A decoded value alone doesn't tell its type, so the open type needs the PDU number.
    d.refuse("no PDU number", t.openType(), VyrOpenTypeValue{0, 0, nullptr, five}, "0142E");
    d.refuse("a wrong one", t.openType(), VyrOpenTypeValue{999, 0, nullptr, five}, VYR_RC_BAD_PDU_NUMBER, "0003S");
    d.refusePair("XML in an attribute", t.openType().attribute(), stored("<x a=\"1\"/>"), t.integer(), 1, "0175E");

    using Deferring = Pair<VyrOpenTypeValue, int>;
    const Type deferring = pair<VyrOpenTypeValue, int>(t, t.deferred(plain), t.integer());
    // What is stored for a deferred component includes the element a, so none is written around
    // it.
    d.addOneWay("deferred and stored", deferring, Deferring{stored("<a>5</a>"), 1}, "<P><a>5</a><b>1</b></P>");
    // QUJD is ABC in BASE64 already, and it isn't encoded a second time.
    const Type photo = t.deferred(t.octetString().base64().named("Photo").as<OctetString>()).base64();
    d.addOneWay("the BASE64 of a deferred value is stored with it", pair<VyrOpenTypeValue, int>(t, photo, t.integer()),
                Deferring{stored("<a>QUJD</a>"), 1}, "<P><a>QUJD</a><b>1</b></P>");
    // Unlike with an open type, a PDU number of 0 will do here, since the definition names the
    // type.
    d.addOneWay("deferred and decoded", deferring, Deferring{{0, 0, nullptr, five}, 1}, "<P><a>5</a><b>1</b></P>");

    // Some have no element of their own.
    const Type later = t.deferred(plain), words = t.utf8String().named("Words").as<Text>();
    VyrOpenTypeValue* const number = d.keep(VyrOpenTypeValue{t.requirePdu(plain), 0, nullptr, five});
    // The element N belongs to the type around the value, so only the content 5 is written,
    // without Plain.
    d.add("deferred content", nillable<VyrOpenTypeValue>(t, later), Nillable<VyrOpenTypeValue>{1, number}, R"(<N a="1">5</N>)");
    VyrOpenTypeValue* const spaced = d.keep(VyrOpenTypeValue{t.requirePdu(words), 0, nullptr, d.keep(pointingTo(" x "))});
    d.add("deferred words", nillable<VyrOpenTypeValue>(t, t.deferred(words)), Nillable<VyrOpenTypeValue>{1, spaced},
          R"(<N a="1"> x </N>)");
    d.addPair("a deferred attribute", later.attribute(), *number, t.integer(), 1, R"(<P a="5"><b>1</b></P>)");
    const Type typed = either<VyrOpenTypeValue, int>(t, later, t.integer()).useType();
    d.add("a deferred alternative is the whole element", typed, firstOf<VyrOpenTypeValue, int>(stored("<E>5</E>")), "<E>5</E>");
    d.refuse("and no other one", typed, firstOf<VyrOpenTypeValue, int>(stored("<F>5</F>")), "0037E");
    // Where the value has no element of its own, a stored one is refused, be it bare content or a
    // whole element. Only a decoded value can be written there.
    for (const char* const text : {"5", "<Plain>5</Plain>"}) {
        VyrOpenTypeValue* const held = d.keep(stored(text));
        d.refuse("content that is stored", nillable<VyrOpenTypeValue>(t, later), Nillable<VyrOpenTypeValue>{1, held}, "0037E");
        d.refusePair("an attribute that is", later.attribute(), *held, t.integer(), 1, "0037E");
    }

    const Type point = pair<int, int>(t, t.integer(), t.integer()).named("Point").as<Pair<int, int>>();
    const VyrOpenTypeValue two{t.requirePdu(point), 0, nullptr, d.keep(Pair<int, int>{1, 2})};
    // Untagged, the components a and b of Point stand directly in P. The other component is
    // renamed to c, as it would be a second b.
    d.addPair("a deferred value among others", t.deferred(point).untagged(), two, t.integer().xmlName("c"), 3,
              "<P><a>1</a><b>2</b><c>3</c></P>");
    const Type unnamed = t.openType().untagged();
    d.addPair("so is an open type", unnamed, stored("<x>1</x>"), t.integer(), 3, "<P><x>1</x><b>3</b></P>");
    // Without an element around them, octets can't fall back to hexadecimal: exactly one element
    // is required.
    for (const char* const text : {"\x02\x01\x05", "5", "<x/><y/>"})
        d.refusePair("which needs an element there", unnamed, stored(text), t.integer(), 3, "0037E");

    const Type octets = t.octetString();
    // The encoding is empty and the decoded value is set, so the encoder has to encode the
    // contents itself.
    const Contained<int> decoded{{}, five};
    d.addOneWay("CONTAINING", t.containing(octets, inner), decoded, R"(<V xmlns:i="urn:i"><i:Inner>5</i:Inner></V>)");
    // The items of a LIST are separated by blanks in one text, which has no room for elements.
    d.refuse("no item of a LIST", t.sequenceOf(t.containing(octets, inner)).list(), d.list({decoded}), "0175E");
    d.refuse("nor an open type", t.sequenceOf(t.openType()).list(), d.list({VyrOpenTypeValue{pdu, 0, nullptr, five}}), "0175E");
    // The contents are DER, 02 01 05 for the INTEGER 5, and these octets are written in
    // hexadecimal.
    d.addOneWay("ENCODED BY", t.containing(octets, plain, VYR_DER), decoded, "<V>020105</V>");
    d.addOneWay("in BASE64", t.containing(octets.base64(), plain, VYR_DER), decoded, "<V>AgEF</V>");
    d.addOneWay("encoded already", t.containing(octets, plain, VYR_DER),
                Contained<int>{pointingTo<std::uint8_t>("\x02\x01\x07")}, "<V>020107</V>");
    // The default is given as an encoding and the value as a decoded 5. They are equal only once
    // the value is encoded, and then the element is empty; 6 gives 02 01 06 and is written.
    const Type withDefault =
        t.containing(octets, plain, VYR_DER).defaultForEmpty(Contained<int>{pointingTo<std::uint8_t>("\x02\x01\x05")});
    d.addOneWay("the default is compared as an encoding", withDefault, decoded, "<V></V>");
    d.addOneWay("another value", withDefault, Contained<int>{{}, d.keep(6)}, "<V>020106</V>");
    // The bound applies to the encoded contents: <Plain>5</Plain> has 16 octets, which 0..16
    // admits and 0..15 doesn't.
    d.addOneWay("contents that just fit", t.containing(octets.size(0, 16), plain), decoded, "<V><Plain>5</Plain></V>");
    d.refuse("contents that don't", t.containing(octets.size(0, 15), plain), decoded, VYR_RC_SIZE_EXCEEDED,
             "length of value = 16");
    // The three octets of DER count, not the six digits that would be written.
    d.refuse("an encoding that doesn't", t.containing(octets.size(0, 2), plain, VYR_DER), decoded, VYR_RC_SIZE_EXCEEDED,
             "length of value = 3");
}

} // namespace vyr::test::documents

// Instructions that arrange the components of a value.
#include <cmath>

#include "tests/xml/exer/documents.hpp"

namespace vyr::test::documents {
namespace {

// For ANY-ATTRIBUTES.
std::string controlAttribute(const std::string& name, const std::string& value)
{
    // The form is the namespace, a space, the name and the quoted value. The value is not escaped
    // here, so it must hold no quote or markup.
    return "http://www.w3.org/2001/XMLSchema-instance " + name + "=\"" + value + '"';
}

} // namespace

// Pairs make up most of these documents: the components are called a and b, and those that are
// attributes go into the start tag of P.
void attributes(Documents& d)
{
    TableBuilder& t = d.types;
    const Type number = t.integer(), text = t.utf8String();
    d.addPair("before the content, wherever it stands", number, 1, number.attribute(), 2, R"(<P b="2"><a>1</a></P>)");
    // The BOOLEAN needs text() here. Without it the value would be an empty element, which can't
    // stand in an attribute.
    d.addPair("only attributes", number.attribute().xmlName("A"), 1, t.boolean().attribute().text(), true,
              R"(<P A="1" b="true"/>)");
    // A parser turns a bare tab or line end in an attribute into a space, so all three need
    // character references. In element content the tab and the line feed stay as they are.
    d.addPair("escapes", text.attribute(), +"<&\"'\t\n\r", text.attribute(), +"",
              R"(<P a="&lt;&amp;&quot;'&#x9;&#xA;&#xD;" b=""/>)");
    d.addPair("a LIST and octets", t.sequenceOf(number).list().attribute(), d.list({1, 2}), t.octetString().attribute(),
              pointingTo<std::uint8_t>("12345"), R"(<P a="1 2" b="3132333435"/>)");
    // Element content would hold the element for this character, but an attribute has no place for
    // one. The message gives the character 7 as four octets.
    d.refusePair("a control character", number, 1, text.attribute(), +"\a",
                 "0175E: Illegal character in XML character string: {0,0,0,7}; check field 'b'");
    // Infinity is written as an element, so this REAL has no attribute form. Zero in the next
    // document is plain text and has one.
    d.refusePair("a value that is an element", number, 1, t.real().attribute(), HUGE_VAL, "0175E");
    d.addPair("a REAL that is none", number, 1, t.real().attribute(), 0.0, R"(<P b="0"><a>1</a></P>)");
    d.refusePair("a NULL pointer", number.attribute(), static_cast<int*>(nullptr), number, 1, VYR_RC_NULL_IN_INPUT,
                 "check field 'a'");

    using Maybe = Pair<int*, int*>;
    // Both components are INTEGERs, and a SET needs distinct tags for them. A null pointer means
    // that the component is absent, which is no error because both are optional.
    const Type maybe = t.set<Maybe>("M", {t.field("a", number.attribute().implicitTag(0), &Maybe::a).optional(),
                                          t.field("b", number.implicitTag(1), &Maybe::b).optional()});
    d.add("nothing is present", maybe, Maybe{}, "<M/>");
    d.add("only the attribute", maybe, Maybe{d.keep(1), nullptr}, R"(<M a="1"/>)");
    d.add("only the element", maybe, Maybe{nullptr, d.keep(2)}, "<M><b>2</b></M>");
}

void lists(Documents& d)
{
    TableBuilder& t = d.types;
    const Type number = t.integer(), numbers = t.sequenceOf(number);
    // The nodes are made from the last to the first, because the first needs the address of the
    // second. The link back is set afterwards.
    auto* const second = d.keep(DoubleNode<int>{nullptr, nullptr, 2});
    auto* const first = second->previous = d.keep(DoubleNode<int>{second, nullptr, 1});
    // Writes the numbers 1 and 2 from five C++ forms of a list. The text must be the same for each
    // of them, so a difference shows which form is walked wrongly.
    const auto inEachForm = [&](const std::string& what, const Type& type, const std::string& text) {
        d.add(what + ", pointed to", type, d.list({1, 2}), text);
        d.add(what + ", in place", type, Varying<int, 3>{2, {1, 2}}, text);
        d.add(what + ", linked", type, d.keep(Node<int>{d.keep(Node<int>{nullptr, 2}), 1}), text);
        d.add(what + ", doubly linked", type, first, text);
        d.add(what + ", with a header", type, ListHeader<int>{first, second, 2}, text);
    };
    inEachForm("elements", numbers, "<V><INTEGER>1</INTEGER><INTEGER>2</INTEGER></V>");
    inEachForm("LIST", t.setOf(number).list(), "<V>1 2</V>");
    d.add("no items", numbers, Counted<int>{}, "<V/>");
    // The identifier given to the list wins over the name of the item's type, and in the next
    // document NAME wins over the identifier.
    d.add("an identifier", t.sequenceOf(number.named("Age"), "n"), d.list({1}), "<V><n>1</n></V>");
    d.add("NAME", t.sequenceOf(number.xmlName("N"), "n"), d.list({1}), "<V><N>1</N></V>");
    // The items are elements by themselves and need no tags around them. In modified encodings
    // they are text, so the type's name has to enclose them.
    d.add("a value list", t.sequenceOf(t.boolean()), d.list({true, false}), "<V><true/><false/></V>");
    d.add("not in modified encodings", t.sequenceOf(t.boolean().modifiedEncodings()), d.list({true}),
          "<V><BOOLEAN>true</BOOLEAN></V>");
    d.add("NULL items", t.sequenceOf(t.null()), d.list<char>({0, 0}), "<V><NULL/><NULL/></V>");
    // The flag leaves out the tags around items that are text. A space then keeps them apart, as
    // in a LIST.
    d.add("bare items that are text", t.sequenceOf(t.boolean().text().withExerFlags(0, VYR_EXER_BARE_ITEM)),
          d.list({true, false}), "<V>true false</V>");
    // The element of the chosen alternative serves as the item's element, so there is no further
    // tag around it.
    d.add("CHOICE items", t.sequenceOf(either<int, bool>(t, number, t.boolean())),
          d.list({firstOf<int, bool>(1), secondOf<int, bool>(true)}), "<V><x>1</x><y><true/></y></V>");

    // Spaces separate the items of a LIST. An item that contains one would read as two, and an
    // empty item would vanish, so both are refused.
    const Type words = t.sequenceOf(t.utf8String()).list();
    d.add("words", words, d.texts({"a", "<b>"}), "<V>a &lt;b&gt;</V>");
    d.refuse("a word with a space", words, d.texts({"a", "b c"}),
             "0238S: Whitespaces are not allowed in LIST value encoding; check element #2");
    d.refuse("an empty word", words, d.texts({""}), "0237S");
    d.add("identifiers", t.sequenceOf(t.boolean()).list(), d.list<std::uint8_t>({1, 0}), "<V>true false</V>");
    d.refuse("an identifier whose text has a space", t.sequenceOf(t.boolean().text({{"true", "it is"}})).list(), d.list({true}),
             "0238S");
    // One bit of each octet counts, the highest: 0x80 sets it, 0x7F doesn't. Named bits would lose
    // their last zeros, but an empty item can't stand in a LIST, so the second is written as 0.
    d.add("named bits of which none is set", t.sequenceOf(t.bitString().names({{"a", 0}})).list(),
          d.list<OctetString>({{1, pointingTo<std::uint8_t>("\x80").elements}, {1, pointingTo<std::uint8_t>("\x7F").elements}}),
          "<V>1 0</V>");
    // An INTEGER equal to its default is otherwise left empty. As an item of a LIST it has to be
    // written out.
    const Type five = either<int, const char*>(t, number.defaultForEmpty(5), t.utf8String()).useUnion();
    d.add("no default for what can't be empty", t.sequenceOf(five).list(), d.list({firstOf<int, const char*>(5)}), "<V>5</V>");
    d.refuse("an element", t.sequenceOf(t.real()).list(), d.list({1.5, -HUGE_VAL}), "0175E");
    d.refuse("stored XML", t.sequenceOf(t.any()).list(), d.list({pointingTo<std::uint8_t>("<x/>")}), "0175E");
    d.refuse("a count without elements", numbers, Counted<int>{2, nullptr}, VYR_RC_NULL_IN_INPUT, "0011S");
    d.refuse("more than fit", numbers, Varying<int, 3>{4}, VYR_RC_SIZE_EXCEEDED, "length of value = 4");
    // Linked nodes carry no count, so the number is found by walking them. It is 2, one more than
    // SIZE allows.
    d.refuse("more nodes than SIZE", numbers.size(0, 1), first, VYR_RC_SIZE_EXCEEDED, "length of value = 2");
}

void untagged(Documents& d)
{
    TableBuilder& t = d.types;
    const Type number = t.integer(), text = t.utf8String();
    // Without its own tags, the text becomes the content of P. The other component is an
    // attribute, so no element stands beside the text.
    d.addPair("character content", number.attribute(), 1, text.untagged(), +"a<", R"(<P a="1">a&lt;</P>)");
    d.addPair("that is empty", number.attribute(), 1, text.untagged(), +"", R"(<P a="1"/>)");
    d.refusePair("without control characters", number.attribute(), 1, text.untagged(), +"\a", "0175E");
    d.refusePair("an identifier can't be", number.attribute(), 1, t.objectIdentifier().untagged(), OctetString{},
                 VYR_RC_OID_TOO_LARGE, "0010S");

    // UNTAGGED removes the tags of the list, but not those of its items. An empty list therefore
    // leaves no trace in P.
    const Type items = t.sequenceOf(number, "i").untagged();
    d.addPair("a list", items, d.list({1, 2}), number, 3, "<P><i>1</i><i>2</i><b>3</b></P>");
    d.addPair("an empty one", number.attribute(), 1, items, Counted<int>{}, R"(<P a="1"/>)");

    const Type choice = either<int, Counted<int>>(t, number, items);
    // An UNTAGGED CHOICE loses its own element b and keeps that of the alternative, x.
    d.addPair("a CHOICE", choice.untagged(), firstOf<int, Counted<int>>(1), number, 2, "<P><x>1</x><b>2</b></P>");
    // The alternative is itself an UNTAGGED list, so no element y is written. With no items the
    // CHOICE is just an empty element.
    d.add("an alternative", choice, secondOf<int>(d.list({1})), "<E><i>1</i></E>");
    d.add("an alternative that is nothing", choice, secondOf<int>(Counted<int>{}), "<E/>");
    // There are two alternatives, and 3 selects neither of them. The message leads to the
    // component that holds the selector.
    d.refusePair("no alternative", number, 1, choice, Either<int, Counted<int>>{3}, VYR_RC_BAD_CHOICE_OR_TAG,
                 "0009S: Out-of-range CHOICE selector: 3; check field 'b'");

    using Point = Pair<int, int>;
    // Nothing marks where one group ends. The order of the elements a, b, a, b tells the groups
    // apart.
    d.add("repeated groups", t.sequenceOf(pair<int, int>(t, number, number).untagged()), d.list<Point>({{1, 2}, {3, 4}}),
          "<V><a>1</a><b>2</b><a>3</a><b>4</b></V>");
}

void defaultForEmpty(Documents& d)
{
    TableBuilder& t = d.types;
    const Type five = t.integer().defaultForEmpty(5), text = t.utf8String();
    d.add("the default", five, 5, "<V/>");
    d.add("another value", five, 6, "<V>6</V>");
    d.add("behind a pointer", text.defaultForEmpty(+"x"), +"x", "<V/>");
    // Written as it is, the value would give an empty element, and a reader would take that for
    // "x".
    d.refuse("an empty string would read as the default", text.defaultForEmpty(+"x"), +"", "0236S");
    // Where white space means nothing, one space keeps the element from being empty and still
    // reads as the empty value. The same holds for the hexadecimal digits of an OCTET STRING.
    d.add("but a space collapses", text.whitespaceCollapse().defaultForEmpty(+"x"), +"", "<V> </V>");
    d.add("and is no octet", t.octetString().defaultForEmpty(pointingTo<std::uint8_t>("x")), OctetString{}, "<V> </V>");
    auto* const one = d.keep(Node<int>{nullptr, 1});
    // The value is a second node with the same content, so the comparison must follow the list and
    // not just compare addresses.
    d.add("a linked LIST", t.sequenceOf(t.integer()).list().defaultForEmpty(one), d.keep(*one), "<V/>");

    using Priced = Pair<int, const char*>;
    // The default belongs to the content of the whole SEQUENCE, which is its one UNTAGGED
    // component. The attribute takes no part in the comparison.
    const auto priced = [&](const Type& content) {
        return pair<int, const char*>(t, t.integer().attribute(), content.untagged()).defaultForEmpty(+"x");
    };
    d.add("the content of a SEQUENCE", priced(text), Priced{1, "x"}, R"(<P a="1"/>)");
    d.add("other content", priced(text), Priced{1, "y"}, R"(<P a="1">y</P>)");
    d.add("blank content", priced(text.whitespaceCollapse()), Priced{1, ""}, R"(<P a="1"> </P>)");
    d.refuse("empty content", priced(text), Priced{1, ""}, "0236S");

    // The variable hides the function of the same name even within its own initializer, so the
    // call needs the namespace.
    const Type either = documents::either<int, OctetString>(t, t.integer(), t.octetString())
                            .useUnion()
                            .defaultForEmpty(firstOf<int, OctetString>(5));
    d.add("a union", either, firstOf<int, OctetString>(5), "<E/>");
    // The empty octets become a space. With no content at all, the element would mean the default
    // 5.
    d.addOneWay("a blank alternative", either, secondOf<int>(OctetString{}), "<E> </E>");
}

void nil(Documents& d)
{
    TableBuilder& t = d.types;
    const Type number = t.integer();
    // The first member is the attribute a and the second points to the content. A null pointer
    // means nil, while a pointer to an empty text is content that happens to be empty.
    const Type simple = nillable<const char>(t, t.utf8String());
    d.add("nil", simple, Nillable<const char>{1, nullptr}, "<N" + declaresXsi + R"( a="1" xsi:nil="true"/>)");
    d.add("content", simple, Nillable<const char>{1, "x"}, R"(<N a="1">x</N>)");
    d.add("empty content", simple, Nillable<const char>{1, ""}, R"(<N a="1"/>)");
    d.add("the default", simple.defaultForEmpty(+"x"), Nillable<const char>{1, "x"}, R"(<N a="1"/>)");
    d.refuse("empty, with a default", simple.defaultForEmpty(+"x"), Nillable<const char>{1, ""}, "0236S");

    using Open = Pair<Counted<Text>, int*>;
    // The strings of a go into the start tag as attributes of their own, so a value can bring its
    // own nil attribute.
    const Type open = t.sequence<Open>(
        "O", {t.field("a", t.sequenceOf(t.utf8String()).anyAttributes(), &Open::a), t.field("b", number, &Open::b).optional()});
    // The attribute says that there is no content, but b is present. With USE-NIL the two
    // contradict each other. Without it the attribute is written like any other.
    const Open claimsNil{d.texts({controlAttribute("nil", "true")}), d.keep(1)};
    d.refuse("an attribute that contradicts the content", open.useNil(), claimsNil, "0218S");
    d.addOneWay("where it has no meaning", open, claimsNil, "<O" + declaresXsi + R"( xsi:nil="true"><b>1</b></O>)");

    using Point = Pair<int, int>;
    // The components of the content stand directly in N, since USE-NIL leaves out the element of
    // the content itself.
    d.add("elements", nillable<Point>(t, pair<int, int>(t, number, number)), Nillable<Point>{1, d.keep(Point{2, 3})},
          R"(<N a="1"><a>2</a><b>3</b></N>)");
    // Just the second item is nil, but the root already declares the prefix, so the items don't
    // have to repeat it.
    d.add("the root declares the namespace", t.sequenceOf(simple), d.list<Nillable<const char>>({{1, "x"}, {2, nullptr}}),
          "<V" + declaresXsi + R"(><N a="1">x</N><N a="2" xsi:nil="true"/></V>)");
}

void typesAndUnions(Documents& d)
{
    TableBuilder& t = d.types;
    const Type number = t.integer(), text = t.utf8String();
    using Point = Pair<int, int>;
    // The second alternative has a name and a namespace of its own, so the type attribute must
    // show t:point and not the identifier y.
    const Type typed =
        either<int, Point>(t, number, pair<int, int>(t, number.attribute(), number).xmlName("point").inNamespace("urn:t", "t"))
            .useType();
    d.add("the first type needs no attribute", typed, firstOf<int, Point>(1), "<E>1</E>");
    d.add("another one does", typed, secondOf<int>(Point{1, 2}),
          R"(<E xmlns:t="urn:t")" + declaresXsi + R"( a="1" xsi:type="t:point"><b>2</b></E>)");
    // The alternative that is tried first is the one that can do without the attribute. The order
    // {1, 0} gives that place to the second.
    d.add("unless it is tried first", typed.alternativeOrder({1, 0}), secondOf<int>(Point{1, 2}),
          R"(<E xmlns:t="urn:t" a="1"><b>2</b></E>)");

    using Open = Pair<Counted<Text>, int>;
    const Open claimsType{d.texts({controlAttribute("type", "y")}), 1};
    const Type open = pair<Counted<Text>, int>(t, t.sequenceOf(text).anyAttributes(), number);
    // For the first alternative the attribute would name y, the other one. For the second it would
    // stand beside the one that USE-TYPE writes.
    for (const bool isFirst : {true, false})
        d.refuse("an attribute that names another type", either<Open, Open>(t, open, open).useType(),
                 isFirst ? firstOf<Open, Open>(claimsType) : secondOf<Open>(claimsType), "0218S");
    d.addOneWay("where it has no meaning", open, claimsType, "<P" + declaresXsi + R"( xsi:type="y"><b>1</b></P>)");

    using Word = Either<int, const char*>;
    const Type plain = either<int, const char*>(t, number, text).useUnion();
    // The union tries the number first, so the text "1" would come back as a number. The attribute
    // says that it is the alternative y.
    const Type identified = either<int, const char*>(t, number, text.withTypeAttribute()).useUnion();
    const Word word = secondOf<int>(+"one"), digits = secondOf<int>(+"1");
    d.add("a union", plain, word, "<E>one</E>");
    d.add("with a type attribute", identified, digits, "<E" + declaresXsi + R"( xsi:type="y">1</E>)");
    // An attribute can't carry attributes, and neither can an item of a LIST, so the union is
    // written there without naming its alternative.
    d.addPair("an attribute has none", identified.attribute(), word, t.sequenceOf(plain).list(),
              d.list({firstOf<int, const char*>(1), word}), R"(<P a="one"><b>1 one</b></P>)");
    d.refuse("no control characters", plain, secondOf<int>(+"\a"), "0175E");
    d.add("on the element of USE-NIL", nillable<Word>(t, identified), Nillable<Word>{1, d.keep(digits)},
          "<N" + declaresXsi + R"( xsi:type="y" a="1">1</N>)");

    // A union that is itself an alternative under USE-TYPE. An element has room for one type
    // attribute, and it must tell which type is meant and, if need be, which alternative of the
    // union.
    const auto nested = [&](const char* first) {
        return either<bool, Word>(t, t.boolean().text().xmlName(first), identified.xmlName("word")).useType();
    };
    // The number needs no attribute within the union, so the attribute is free to name the union
    // itself.
    d.add("a union among types", nested("flag"), secondOf<bool>(firstOf<int, const char*>(1)),
          "<E" + declaresXsi + R"( xsi:type="word">1</E>)");
    // The attribute names the inner alternative y. That implies the outer one, as long as no other
    // type there is called y.
    d.add("one attribute names both", nested("flag"), secondOf<bool>(digits), "<E" + declaresXsi + R"( xsi:type="y">1</E>)");
    d.refuse("but not with another type's name", nested("y"), secondOf<bool>(digits), "0235S");

    // The flag stands for the promise that no names clash, so the check that refused the document
    // before is left out.
    d.addOneWay("unless the table vouches for the names",
                either<bool, Word>(t, t.boolean().text().xmlName("y"), identified.withExerFlags(0, VYR_EXER_NO_NAME_CONFLICT))
                    .useType(),
                secondOf<bool>(digits), "<E" + declaresXsi + R"( xsi:type="y">1</E>)");

    // A union that contains itself comes before the one whose name is looked for.
    struct Endless
    {
        // Tells which member of the union below is in use.
        std::uint16_t choice;
        union
        {
            Endless* again;
            int number;
        };
    };
    // The type refers to itself, so it has to exist before its fields can be given. The CHOICE
    // inside it gets an explicit tag because ASN.1 allows no implicit one on a CHOICE.
    const Type endless = t.choice<Endless>("Endless").useUnion();
    endless.fields({t.field("again", endless.explicitTag(0), &Endless::again),
                    t.field("number", number.implicitTag(1), &Endless::number)});
    // The order puts the endless union first, so a search for the name y enters it before it
    // reaches the union that has y. It must notice the repetition, or it would go round without
    // end.
    const Type both = either<Endless, Word>(t, endless, identified.xmlName("word")).useType().alternativeOrder({0, 1});
    d.addOneWay("the search for the name ends", both, secondOf<Endless>(digits), "<E" + declaresXsi + R"( xsi:type="y">1</E>)");
}

namespace {

// The texts come first and stand around the elements of the others: n elements need n + 1 texts.
// An item of the last list counts as an element of its own.
struct Mixed
{
    Counted<Text> texts;
    int* a;
    Counted<int> items;
};

// The order names the components that are elements. The attribute id is not among them, and
// neither is b when its pointer is null.
struct Ordered
{
    Counted<int> order;
    int id;
    int a;
    int* b;
};

// The middle component holds either stored XML or a pointer to a value that is written by its own
// type.
struct MixedXml
{
    Counted<Text> texts;
    VyrOpenTypeValue a;
    int b;
};

struct MixedFlags
{
    Counted<Text> texts;
    bool one;
    Counted<bool> more;
};

// The enumerators take one octet here, so a negative one must keep its sign when it is looked up.
struct OrderedItems
{
    Counted<std::int8_t> order;
    int a;
    Counted<int> items;
};

// A null content means nil. The texts and the order then have nothing to describe and must be
// empty.
struct NillableOrdered
{
    Counted<Text> texts;
    Counted<int> order;
    Pair<int, int>* content;
};

} // namespace

void embeddedAndOrdered(Documents& d)
{
    TableBuilder& t = d.types;
    // Gives the components distinct tags, since several of the types below have components of the
    // same type.
    t.automaticTags();
    const Type number = t.integer(), texts = t.sequenceOf(t.utf8String());
    const Type mixed =
        t.sequence<Mixed>("M", {t.field("texts", texts, &Mixed::texts), t.field("a", number, &Mixed::a).optional(),
                                t.field("items", t.sequenceOf(number, "i").untagged(), &Mixed::items)})
            .embedValues();
    int* const one = d.keep(1);
    // There are three elements, a and two items, so four texts are needed. The empty one stands
    // between a and the first item and leaves nothing to see.
    d.add("texts around the elements", mixed, Mixed{d.texts({" <", "", "b", "c"}), one, d.list({2, 3})},
          "<M> &lt;<a>1</a><i>2</i>b<i>3</i>c</M>");
    d.add("one text", mixed, Mixed{d.texts({"x"})}, "<M>x</M>");
    d.add("one empty text", mixed, Mixed{d.texts({""})}, "<M/>");
    d.add("empty texts around an element", mixed, Mixed{d.texts({"", ""}), one}, "<M><a>1</a></M>");
    d.add("the default text", mixed.defaultForEmpty(pointingTo("x")), Mixed{d.texts({"x"})}, "<M/>");
    // Even without elements there must be one text, if only an empty one.
    d.refuse("no text", mixed, Mixed{}, VYR_RC_CONSTRAINT_VIOLATED,
             "0234S: Size constraint on sequence of embedded values violated; number of components =0");
    // One element needs two texts. With one text or four the document is refused, as there would
    // be a gap or a text without a place.
    d.refuse("too few", mixed, Mixed{d.texts({""}), one}, VYR_RC_CONSTRAINT_VIOLATED, "components =1; check field 'texts'");
    d.refuse("too many", mixed, Mixed{d.texts({"a", "b", "c", "d"}), one}, VYR_RC_CONSTRAINT_VIOLATED, "components =4");
    // The character would be written as an element, and a reader could not tell it from those
    // between the texts.
    d.refuse("a control character", mixed, Mixed{d.texts({"", "\a"}), one},
             "check element #2 (type: UTF8String) of field 'texts'");

    using Inner = Either<int, int>;
    using Outer = Either<Inner, int>;
    const Type outer = either<Inner, int>(t, either<int, int>(t, number, number).untagged(), number).untagged();
    // The number of texts is right for one element, so it is the selector that fails. The message
    // follows the path through both CHOICEs.
    d.refuse("no alternative", pair<Counted<Text>, Outer>(t, texts, outer).embedValues(),
             Pair<Counted<Text>, Outer>{d.texts({"", ""}), firstOf<Inner, int>(Inner{3})}, VYR_RC_BAD_CHOICE_OR_TAG,
             "selector: 3; check field 'x' (type: E) of field 'b'");

    const Type mixedXml =
        t.sequence<MixedXml>("M", {t.field("texts", texts, &MixedXml::texts),
                                   t.field("a", t.openType().untagged(), &MixedXml::a), t.field("b", number, &MixedXml::b)})
            .embedValues();
    // The four stored octets count as one element. With b there are two, which three texts
    // surround.
    d.add("a text after stored XML", mixedXml,
          MixedXml{d.texts({"x", "y", "z"}), {0, 4, pointingTo<std::uint8_t>("<k/>").elements}, 3}, "<M>x<k/>y<b>3</b>z</M>");

    const Type point = pair<int, int>(t, number, number).named("Point").as<Pair<int, int>>();
    // The value is UNTAGGED, so its components a and b stand among the elements of M. With c they
    // are three and take four texts from the one list.
    const Type mixedPoint = t.sequence<MixedXml>(
        "M", {t.field("texts", texts, &MixedXml::texts), t.field("point", t.deferred(point).untagged(), &MixedXml::a),
              t.field("c", number, &MixedXml::b)});
    d.add("texts within a deferred value", mixedPoint.embedValues(),
          MixedXml{d.texts({"w", "x", "y", "z"}), {t.requirePdu(point), 0, nullptr, d.keep(Pair<int, int>{1, 2})}, 3},
          "<M>w<a>1</a>x<b>2</b>y<c>3</c>z</M>");

    const Type flags = t.sequence<MixedFlags>(
        "M", {t.field("texts", texts, &MixedFlags::texts), t.field("one", t.boolean().untagged(), &MixedFlags::one),
              t.field("more", t.sequenceOf(t.boolean()).untagged(), &MixedFlags::more)});
    // An identifier is an element too: the first component and the two items make three, and a
    // text follows each of them.
    d.add("a text after an identifier", flags.embedValues(),
          MixedFlags{d.texts({"w", "x", "y", "z"}), true, d.list({false, true})}, "<M>w<true/>x<false/>y<true/>z</M>");

    const Type order = t.sequenceOf(t.enumerated({{"a", 0}, {"b", 1}}));
    const Type ordered =
        t.sequence<Ordered>("O", {t.field("order", order, &Ordered::order), t.field("id", number.attribute(), &Ordered::id),
                                  t.field("a", number, &Ordered::a), t.field("b", number, &Ordered::b).optional()})
            .useOrder();
    // The list {1, 0} means b, then a. The attribute is not affected by it.
    d.add("backwards", ordered, Ordered{d.list({1, 0}), 7, 2, one}, R"(<O id="7"><b>1</b><a>2</a></O>)");
    d.add("without the absent one", ordered, Ordered{d.list({0}), 7, 2}, R"(<O id="7"><a>2</a></O>)");
    // The list must name each element that is present just once. The refused ones name a twice,
    // leave it out, name the absent b, or use a number that has no enumerator.
    d.refuse("twice", ordered, Ordered{d.list({0, 0}), 7, 2, one},
             "0246S: Duplicate values are present in the sequence of ordered values : 'a'");
    d.refuse("one is left out", ordered, Ordered{d.list({1}), 7, 2, one}, VYR_RC_CONSTRAINT_VIOLATED, "0240S");
    d.refuse("one is absent", ordered, Ordered{d.list({1, 0}), 7, 2}, "0239S");
    d.refuse("one is unknown", ordered, Ordered{d.list({9}), 7, 2}, "0239S");

    // The enumerators belong to the components by name. Here neither their numbers nor their
    // positions agree with the order of the fields.
    const Type renumbered =
        t.sequence<Ordered>("O", {t.field("order", t.sequenceOf(t.enumerated({{"b", -1}, {"a", 8}})), &Ordered::order),
                                  t.field("id", number.attribute(), &Ordered::id), t.field("a", number, &Ordered::a),
                                  t.field("b", number, &Ordered::b).optional()})
            .useOrder();
    d.add("enumerators with numbers of their own", renumbered, Ordered{d.list({-1, 8}), 7, 2, one},
          R"(<O id="7"><b>1</b><a>2</a></O>)");

    const Type small = t.sequenceOf(t.enumerated({{"a", -2}, {"items", 1}}));
    const Type items =
        t.sequence<OrderedItems>("O", {t.field("order", small, &OrderedItems::order), t.field("a", number, &OrderedItems::a),
                                       t.field("items", t.sequenceOf(number, "i").untagged(), &OrderedItems::items)})
            .useOrder();
    // The items share one place in the order and stay together: 1 stands for both of them, then -2
    // for a.
    d.add("negative enumerators in one octet", items, OrderedItems{d.list<std::int8_t>({1, -2}), 1, d.list({3, 4})},
          "<O><i>3</i><i>4</i><a>1</a></O>");
    // The list has no items and so no element, and the order must not have to mention it.
    d.add("what writes nothing has no place", items, OrderedItems{d.list<std::int8_t>({-2}), 1}, "<O><a>1</a></O>");

    using Few = Pair<Varying<Text, 2>, int>;
    // The count claims 200 texts where the array has room for two. It must be refused before a
    // third text is looked at.
    d.refuse("more texts than there is room for", pair<Varying<Text, 2>, int>(t, texts, number).embedValues(),
             Few{{200, {pointingTo("x"), pointingTo("y")}}, 1}, VYR_RC_SIZE_EXCEEDED, "length of value = 200; check field 'a'");
    // The same list also contains a duplicate, but the size is what gets reported.
    d.refuse("a longer order than its SIZE", pair<Counted<int>, int>(t, order.size(0, 1), number).useOrder(),
             Pair<Counted<int>, int>{d.list({0, 0}), 1}, VYR_RC_SIZE_EXCEEDED, "length of value = 2");

    using All = NillableOrdered;
    // The content has no element of its own, so the order and the texts apply to its components a
    // and b as if they stood directly in A.
    const Type all = t.sequence<All>("A", {t.field("texts", texts, &All::texts), t.field("order", order, &All::order),
                                           t.field("content", pair<int, int>(t, number, number), &All::content).optional()})
                         .embedValues()
                         .useOrder()
                         .useNil();
    d.add("all three", all, All{d.texts({"x", "y", "z"}), d.list({1, 0}), d.keep(Pair<int, int>{1, 2})},
          "<A>x<b>2</b>y<a>1</a>z</A>");
    d.add("all three, nil", all, All{}, "<A" + declaresXsi + R"( xsi:nil="true"/>)");
    // A nil element has no content at all. Other mixed content needs at least one text, but here
    // even one is too many.
    d.refuse("a text in a nil element", all, All{d.texts({"x"})}, VYR_RC_CONSTRAINT_VIOLATED, "0234S");
    d.refuse("an order in a nil element", all, All{{}, d.list({0})}, VYR_RC_CONSTRAINT_VIOLATED, "0240S");
}

void layout(Documents& d)
{
    // From here on line breaks and indentation may be written, two spaces for each level.
    d.isCompact = false;
    TableBuilder& t = d.types;
    t.automaticTags();
    const Type number = t.integer(), point = pair<int, int>(t, number.attribute(), number);
    using Point = Pair<int, int>;
    d.addPair("a line for each element", point, Point{1, 2}, t.sequenceOf(number, "i"), d.list({3, 4}),
              "<P>\n  <a a=\"1\">\n    <b>2</b>\n  </a>\n  <b>\n    <i>3</i>\n    <i>4</i>\n  </b>\n</P>");
    // White space beside character content would become part of it, so the whole element stays on
    // one line.
    d.addPair("character content", number.attribute(), 1, number.untagged(), 2, "<P a=\"1\">2</P>");
    // White space around a LIST means nothing, so the content can have a line of its own. The
    // attribute stays within the tag.
    d.addPair("LIST", t.sequenceOf(number).list().attribute(), d.list({1, 2}), t.sequenceOf(number).list(), d.list({3, 4}),
              "<P a=\"1 2\">\n  <b>\n    3 4\n  </b>\n</P>");
    // The value lies above the greatest signed number of 64 bits and takes 20 digits, which fill
    // lines quickly.
    constexpr std::uint64_t wide = 10'000'000'000'000'000'000u;
    const std::string digits = "10000000000000000000";
    // Four numbers and their spaces take 83 columns behind the indentation. The line break before
    // the fifth replaces the space that separates it.
    d.add("a LIST that fills lines", t.sequenceOf(number).list(), d.list({wide, wide, wide, wide, wide}),
          "<V>\n  " + digits + " " + digits + " " + digits + " " + digits + "\n  " + digits + "\n</V>");
    d.add("a value list", t.sequenceOf(t.boolean()), d.list({true, false}), "<V>\n  <true/><false/>\n</V>");

    const Type choice = either<int, Point>(t, number, point);
    const auto one = firstOf<int, Point>(1), two = secondOf<int>(Point{1, 2});
    d.add("CHOICE", choice, one, "<E>\n  <x>1</x>\n</E>");
    d.add("CHOICE items", t.sequenceOf(choice), d.list({one, two}),
          "<V>\n  <x>1</x>\n  <y a=\"1\">\n    <b>2</b>\n  </y>\n</V>");
    // Neither the CHOICE nor the list has an element, so both values appear at the same depth.
    d.addPair("UNTAGGED", choice.untagged(), one, t.sequenceOf(choice.untagged()).untagged(), d.list({one}),
              "<P>\n  <x>1</x>\n  <x>1</x>\n</P>");
    d.add("USE-TYPE", choice.useType(), two, "<E" + declaresXsi + " a=\"1\" xsi:type=\"y\">\n  <b>2</b>\n</E>");

    using Paragraph = Pair<Counted<Text>, Counted<int>>;
    // Added white space would read as part of the texts. This holds for the element b as well,
    // whose items are therefore not put on lines of their own.
    d.add("no white space in mixed content",
          pair<Counted<Text>, Counted<int>>(t, t.sequenceOf(t.utf8String()), t.sequenceOf(number, "i")).embedValues(),
          Paragraph{d.texts({"x", "y"}), d.list({1})}, "<P>x<b><i>1</i></b>y</P>");
    const Type paragraph =
        pair<Counted<Text>, Counted<int>>(t, t.sequenceOf(t.utf8String()), t.sequenceOf(number, "i")).embedValues();
    // The type's content moves into E, and the ban on white space has to move with it.
    d.add("nor under USE-TYPE", either<Paragraph, int>(t, paragraph, number).useType(),
          firstOf<Paragraph, int>({d.texts({"x", "y"}), d.list({1})}), "<E>x<b><i>1</i></b>y</E>");

    const OctetString five = pointingTo<std::uint8_t>("12345");
    // The digits stand in groups of eight. The bits are the octet 0x31 and the first two bits of
    // 0x32, so the last group has just two.
    d.addPair("groups of digits", t.octetString(), five, t.bitString(), OctetString{10, five.elements},
              "<P>\n  <a>31323334 35</a>\n  <b>00110001 00</b>\n</P>");
    // In modified encodings the digits are not split up. The wide character shows as a reference
    // here, while the compact form wrote it in UTF-8.
    d.addPair("not in modified encodings", t.octetString().modifiedEncodings(), five, t.bmpString(), d.list<char16_t>({0x20AC}),
              "<P>\n  <a>3132333435</a>\n  <b>&#x20AC;</b>\n</P>");
    const std::string name(38, 'n');
    // On one line the two tags and the digit would take 82 columns, so the digit moves to a line
    // between them.
    d.add("a number that does not fit its line", number.xmlName(name), 1, "<" + name + ">\n  1\n</" + name + ">");
    // Each name has 39 characters. The second one goes to a new line and is indented by three
    // columns, one more than the first.
    d.add("names of bits that don't", t.bitString().names({{name + "a", 0}, {name + "b", 1}}).modifiedEncodings(),
          OctetString{2, pointingTo<std::uint8_t>("\xC0").elements}, "<V>\n  " + name + "a\n   " + name + "b\n</V>");
}

} // namespace vyr::test::documents

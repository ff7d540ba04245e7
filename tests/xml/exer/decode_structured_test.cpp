// Structured values as other senders may write them, and what the decoder refuses. Components are looked for by comparing names
// and in both kinds of name tables.
#include <gtest/gtest.h>

#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using Lookups = ExerOptions::Lookups;

class ExerDecodeStructured : public testing::TestWithParam<Lookups>
{
protected:
    ExerDecodeStructured() { t.automaticTags().exer().lookups = GetParam(); }

    DecodeCases c;
    TableBuilder& t = c.types;
    const Type number = t.integer(), utf8 = t.utf8String();
    const std::string withXsi = "<V" + declaresXsi;
};

using Two = Pair<int, int>;

struct Growing
{
    int a;
    int* b;
    int* c;
    int* d;
    UnknownAdditions* unknown;
};

struct Open
{
    std::uint16_t choice;
    union
    {
        int x;
        UnknownAlternative unknown;
    };
};

struct QName
{
    char* uri;
    char* name;
};

Type qname(TableBuilder& t)
{
    return t
        .sequence<QName>(
            "Q", {t.field("uri", t.utf8String(), &QName::uri).optional(), t.field("name", t.utf8String(), &QName::name)})
        .useQName();
}

TEST_P(ExerDecodeStructured, SequenceAndSet)
{
    const Type sequence = pair<int, int>(t, number, number);
    const Type set = t.set<Two>("S", {t.field("a", number, &Two::a), t.field("b", number, &Two::b)});
    c.accept("any order in a SET", set, Two{1, 2}, "<b>2</b> <a>1</a>");
    c.refuse<Two>("not in a SEQUENCE", sequence, "<b>2</b><a>1</a>", "any component identifier: 'b'");
    c.refuse<Two>("one is missing", sequence, "<a>1</a>", "0049E: Field omitted: b; check PDU");
    c.refuse<Two>("one comes twice", sequence, "<a>1</a><a>1</a>", "0048E: Field repeated: a");
    c.refuse<Two>("also in a SET", set, "<b>1</b><b>1</b>", "0048E: Field repeated: b");
    c.refuse<Two>("one too many", sequence, "<a>1</a><b>2</b><c/>", "'c'; check the data after field 'b'");
    c.refuse<Two>("also in a SET", set, "<a>1</a><b>2</b><c/>", "0154E");
    c.refuse<Two>("text between them", sequence, "<a>1</a>x<b>2</b>", "0214S");
    c.refuse<Two>("another namespace", sequence, "<a xmlns='urn:x'>1</a><b>2</b>", "0157E");
    c.refuse<Two>("a wrong end tag", sequence, "<a>1</b>", "0153E");
    c.refuse<Two>("where it is", sequence, "<a>1</a>\n<b>x</b>",
                  "field 'b' (type: INTEGER) of PDU #2 'V' at line 2 position 4");
    c.refuse<Two>("another root", sequence, "<Value/>", "0151E");
    c.run();
}

TEST_P(ExerDecodeStructured, Attributes)
{
    const Type both = pair<int, int>(t, number.attribute(), number.attribute().inNamespace("urn:n", "n"));
    c.accept("any order, any prefix", both, Two{1, 2}, "<V x:b=' 2 ' xmlns:x='urn:n' a='&#49;'/>");
    c.accept("a hint for validators", both, Two{1, 2}, withXsi + " xsi:schemaLocation='a b' xmlns:x='urn:n' x:b='2' a='1'/>");
    c.refuse<Two>("without its namespace", both, "<V a='1' b='2'/>", "0229S: Unknown attribute : 'b'");
    c.refuse<Two>("twice", both, "<V xmlns:x='urn:n' xmlns:y='urn:n' x:b='1' y:b='2'/>", "0218S");
    c.refuse<Two>("more in the value", both, "<V a='5 x'/>", "0225S");
    c.refuse<int>("on a simple value", number, "<V a='1'>5</V>", "0229S");

    using Named = Pair<QName, int>;
    c.accept("a QName has the prefixes of its own tag, not of the first child",
             pair<QName, int>(t, qname(t).attribute(), number), Named{{text("urn:outer"), text("x")}, 1},
             "<V a='p:x' xmlns:p='urn:outer'><b xmlns:p='urn:inner'>1</b></V>");
    c.refuse<QName>("an undeclared prefix", qname(t), "p:x", "0193S");
    c.refuse<QName>("two names", qname(t), "x y", "0250S");
    c.refuse<QName>("no name", qname(t), "", "0049E: Field omitted: name");

    using Others = Pair<int, Counted<Text>>;
    const Type others =
        pair<int, Counted<Text>>(t, number.attribute(), t.sequenceOf(utf8).anyAttributes(Namespaces::except({"urn:n"})));
    c.accept("ANY-ATTRIBUTES", others, Others{1, c.list({pointingTo("urn:x p=\"&lt;\""), pointingTo("q='\"'")})},
             "<V xmlns:x='urn:x' x:p='&lt;' a='1' q='\"'/>");
    c.refuse<Others>("of an excluded namespace", others, "<V a='1' xmlns:n='urn:n' n:p=''/>", "0229S");
    c.refuse<Others>("repeated", others, "<V a='1' q='1' q='2'/>", "0218S");

    const Type nil = nillable<int>(t, number);
    c.accept("nil with an end tag", nil, Nillable<int>{1}, withXsi + " a='1' xsi:nil=' 1 '></V>");
    c.accept("not nil", nil, Nillable<int>{1, c.keep(5)}, withXsi + " a='1' xsi:nil='false'>5</V>");
    c.refuse<Nillable<int>>("nil with content", nil, withXsi + " a='1' xsi:nil='true'>5</V>", "0154E");
    c.refuse<Nillable<int>>("neither", nil, withXsi + " a='1' xsi:nil='yes'/>", "0228S");
    c.refuse<int>("nil without USE-NIL", number, withXsi + " xsi:nil='true'>5</V>", "0251S");
    c.run();
}

TEST_P(ExerDecodeStructured, NewerVersionsAreKept)
{
    const Type growing = t.sequence<Growing>(
        "G", {t.field("a", number, &Growing::a), t.more(), t.field("b", number, &Growing::b),
              t.group({t.field("c", number, &Growing::c), t.field("d", number, &Growing::d)}), t.unknown(&Growing::unknown)});
    int* const two = c.keep(2);
    const auto kept = c.list({pointingTo<std::uint8_t>("urn:x?a&b n=\"3\""),
                              pointingTo<std::uint8_t>(R"(<e xmlns:x="urn:x?a&amp;b" g="2" f="1"><x:y/></e>)")});
    c.accept("with the namespaces in use", growing,
             Growing{1, two, two, two, c.keep(UnknownAdditions{{2, c.keep<std::uint8_t>(0xFF)}, kept})},
             "<V xmlns:x='urn:x?a&amp;b' x:n='3'><a>1</a><b>2</b><c>2</c><d>2</d><e f='1' g='2'><x:y/></e></V>");
    const auto byName = c.list({pointingTo<std::uint8_t>(
        R"(<e xmlns:own="urn:own" xmlns="urn:d" xmlns:é="urn:e" xmlns:z="urn:z" xmlns:y="urn:y" xmlns:x="urn:x")"
        R"( g="w y" f="x:n">../z:a/é:b<c/></e>)")});
    c.accept("also where only a value names them", growing.inNamespace("urn:d", "d"),
             Growing{1, two, two, two, c.keep(UnknownAdditions{{1, c.keep<std::uint8_t>(0x80)}, byName})},
             "<V xmlns:x='urn:x' xmlns:u='urn:u' xmlns:y='urn:y' xmlns:z='urn:z' xmlns:é='urn:e' xmlns='urn:d'>"
             "<a xmlns=''>1</a><b xmlns=''>2</b><c xmlns=''>2</c><d xmlns=''>2</d>"
             "<e xmlns:own='urn:own' f='x:n' g='w y'>../z:a/é:b<c/></e></V>");
    c.refuse<Growing>("before a component of the root", growing, "<e/><a>1</a>", "0157E");
    c.refuse<Growing>("an addition is missing", growing, "<a>1</a><c>2</c><d>2</d>", "0088E");
    c.refuse<Growing>("half a group", growing, "<a>1</a><b>2</b><c>2</c>", "0095E");

    const Type open = t.choice<Open>("O", {t.field("x", number, &Open::x), t.more(), t.unknown(&Open::unknown)});
    c.accept("an alternative", open, Open{.choice = 2, .unknown = {0, pointingTo<std::uint8_t>("<y>1</y>")}}, " <y>1</y> ");
    c.run();
}

// X.680 25: components come in their order, and additions at the insertion point.
TEST_P(ExerDecodeStructured, AComponentInAnotherPlaceIsNoAddition)
{
    using Both = Pair<int*, int*>;
    const std::initializer_list<Field> fields = {t.field("a", number, &Both::a).optional(),
                                                 t.field("b", number, &Both::b).optional()};
    const Type growing = t.sequence<Both>("G").fields(fields).with(VYR_TYPE_EXTENSIBLE);
    c.accept("additions", growing, Both{c.keep(1), c.keep(2)}, "<a>1</a><b>2</b><new><a/></new><new/>");
    for (const char* const late : {"<b>2</b><a>1</a>", "<new/><a>1</a>", "<a>1</a><new/><b>2</b>", "<b>2</b><new/><a>1</a>"})
        c.refuse<Both>(late, growing, late, "0157E");
    c.refuse<Both>("again", growing, "<a>1</a><a>9</a>", "0048E: Field repeated: a");
    c.refuse<Both>("again at the end", growing, "<a>1</a><b>2</b><a>9</a>", "0048E: Field repeated: a");

    using Items = Pair<Counted<int>, int*>;
    const Type items = t.sequence<Items>("I", {t.field("a", t.sequenceOf(number, "n").untagged(), &Items::a),
                                               t.field("b", number, &Items::b).optional(), t.more()});
    c.refuse<Items>("an item of an UNTAGGED list", items, "<n>1</n><b>2</b><n>3</n>", "0157E: ");

    using Choice = Either<int, int>;
    const Type open = t.choice<Choice>("C", {t.field("x", number, &Choice::x), t.field("y", number, &Choice::y), t.more()});
    c.refuse<Choice>("an alternative behind an unknown one", open, "<new/><x>1</x>", "0154E");
    c.run();
}

TEST_P(ExerDecodeStructured, UnknownXmlIsSkippedOnRequest)
{
    c.refuse<Two>("no component", pair<int, int>(t, number, number), "<a>1</a><z/><b>2</b><a>9</a>", "0048E");
    c.accept("anywhere", pair<int, int>(t, number, number), Two{1, 2},
             "<V z='1'><z/><a y='2'>1</a><z><b>9</b></z>text<b>2</b><z/></V>");
    c.run(VYR_SKIP_UNKNOWN_XML);
}

TEST_P(ExerDecodeStructured, Lists)
{
    using Numbers = Counted<int>;
    using Room = Varying<int, 2>;
    const Type numbers = t.sequenceOf(number, "n");
    c.accept("words", t.sequenceOf(number).list(), c.list({1, 2, 3}), "\n1 2  3\t");
    c.accept("bare items", t.sequenceOf(t.boolean()), c.list<std::uint8_t>({1, 0}), " <true/> <false></false> ");
    c.refuse<Numbers>("another name", numbers, "<n>1</n><m>2</m>", "identifier: 'm'; check the data after element 'n'");
    c.refuse<Counted<std::uint8_t>>("also of a later NULL", t.sequenceOf(t.null()), "<NULL/><m/>", "0157E");
    c.refuse<Room>("beyond the room", numbers, "<n>1</n><n>2</n><n>3</n>", VYR_RC_CONSTRAINT_VIOLATED, "components = 3");
    c.accept("an UNTAGGED list that is full leaves the rest", pair<Room, int>(t, numbers.untagged(), number.xmlName("n")),
             Pair<Room, int>{{2, {1, 2}}, 3}, "<n>1</n><n>2</n><n>3</n>");

    using Maybe = Pair<int*, int*>;
    const Type maybe =
        t.sequence<Maybe>("M", {t.field("a", number, &Maybe::a).optional(), t.field("b", number, &Maybe::b).optional()});
    c.refuse<Counted<Maybe>>("items that take nothing would never end", t.sequenceOf(maybe.untagged()), "<a>1</a><z/>",
                             "0157E");
    c.run();
}

TEST_P(ExerDecodeStructured, Choices)
{
    using Choice = Either<int, Text>;
    const auto of = [](const char* words) { return secondOf<int>(pointingTo(words)); };
    const Type choice = either<int, Text>(t, number, utf8);
    c.refuse<Choice>("nothing", choice, " ", "0149E");
    c.refuse<Choice>("text", choice, "5", "0214S");
    c.refuse<Choice>("no such alternative", choice, "<z/>", "0157E");

    c.accept("by type", choice.useType(), of("5"), withXsi + " xsi:type=' y '>5</V>");
    c.accept("an unknown type is the first, and may have more", choice.useType(), firstOf<int, Text>(5),
             withXsi + " xsi:type='z' more='1'>5<more/></V>");
    c.refuse<Choice>("two type names", choice.useType(), withXsi + " xsi:type='x y'>5</V>", "0225S");

    c.accept("the first that fits", choice.useUnion(), firstOf<int, Text>(5), " 5 ");
    c.accept("all of the text", choice.useUnion(), of("5 6"), "5 6");
    c.accept("in a LIST", t.sequenceOf(choice.useUnion()).list(), c.list({of("5x"), firstOf<int, Text>(6)}), "5x 6");
    c.refuse<Choice>("an unknown type in a union", choice.useUnion(), withXsi + " xsi:type='z'>5</V>", "0252S");
    c.refuse<Either<int, double>>("none fits", either<int, double>(t, number, t.real()).useUnion(), "5x", "0325E");
    c.run();
}

TEST_P(ExerDecodeStructured, TheTypeTakenForAnUnknownOneMayHaveMore)
{
    using Inner = Either<Two, int>;
    const Type inner = either<Two, int>(t, pair<int, int>(t, number, number).untagged(), number);
    c.accept("an UNTAGGED alternative", either<Inner, int>(t, inner, number).useType(),
             firstOf<Inner, int>(firstOf<Two, int>({1, 2})), withXsi + " xsi:type='z'><a>1</a><b>2</b><y>3</y></V>");
    c.run();
    c.run(VYR_SKIP_UNKNOWN_XML);
}

// The scanner has read the first child's start tag by the time that the CHOICE looks at the attribute.
TEST_P(ExerDecodeStructured, ATypeNameIsResolvedInItsOwnElement)
{
    using Choice = Either<int, Two>;
    const Type choice = either<int, Two>(t, number, pair<int, int>(t, number, number).inNamespace("urn:y", "y")).useType();
    const Type nil = nillable<Choice>(t, choice);
    const Nillable<Choice> value{1, c.keep(secondOf<int, Two>({2, 3}))};
    const std::string start = withXsi + " a='1' xsi:type='p:y'";
    c.accept("the child has the prefix for another namespace", nil, value,
             start + " xmlns:p='urn:y'><a xmlns:p='urn:other'>2</a><b>3</b></V>");
    c.refuse<Nillable<Choice>>("only the child has the prefix", nil, start + "><a xmlns:p='urn:y'>2</a><b>3</b></V>", "'p:y'");
    c.run();
}

TEST_P(ExerDecodeStructured, ConstraintsTellAlternativesApart)
{
    t.flags(VYR_TABLE_CONSTRAINTS);
    const Type byRange = either<int, int>(t, number.range(0, 9), number).useUnion();
    c.accept("inside", byRange, firstOf<int, int>(9), "9");
    c.accept("outside", byRange, secondOf<int, int>(10), "10");
    c.run(NOCONSTRAIN, [](World& world) { vyrLinkConstraint(&world); });
}

// Both components begin with <a>. The sweeps find the blocks that an attempt would leave behind.
TEST_P(ExerDecodeStructured, AFailedAttemptLeavesNothing)
{
    using First = Pair<Text, int>;
    using Second = Pair<Text, Text>;
    const Type first = pair<Text, int>(t, utf8, number).untagged(), second = pair<Text, Text>(t, utf8, utf8).untagged();
    struct Mixed
    {
        Counted<Text> texts;
        First* first;
        Second* second;
    };
    const Type mixed = t.sequence<Mixed>("M", {t.field("texts", t.sequenceOf(utf8), &Mixed::texts),
                                               t.field("first", first, &Mixed::first).optional(),
                                               t.field("second", second, &Mixed::second).optional()})
                           .embedValues();
    const Counted<Text> texts = c.list({pointingTo("one"), pointingTo("two"), pointingTo("three")});
    c.accept("the first fits", mixed, Mixed{texts, c.keep(First{pointingTo("x"), 5})}, "one<a>x</a>two<b>5</b>three");
    c.accept("the second", mixed, Mixed{texts, nullptr, c.keep(Second{pointingTo("x"), pointingTo("y")})},
             "one<a>x</a>two<b>y</b>three");
    c.refuse<Mixed>("the last one's fault is told", mixed, "<a>x</a>", "Field omitted: b; check field 'second'");

    // The contents are decoded by a call of their own, which fails after it has allocated.
    const Type contents = t.sequenceOf(utf8).named("Texts").as<Counted<Text>>();
    using Holder = Contained<Counted<Text>>;
    const Type either = documents::either<Holder, Text>(t, t.containing(t.octetString(), contents, VYR_BER), utf8).useUnion();
    c.accept("contents that are no BER", pair<Either<Holder, Text>, int>(t, either, number),
             Pair<Either<Holder, Text>, int>{secondOf<Holder>(pointingTo("30060C0161020105")), 1},
             "<a>30060C0161020105</a><b>1</b>");
    c.run();
}

TEST_P(ExerDecodeStructured, AnyElement)
{
    using Holder = Pair<int, Text>;
    using Room = Varying<char, 10>;
    const Type any = utf8.anyElement(Namespaces::from({"urn:x"}));
    const std::string element = "<x:e  b='2' a='1' xmlns:x='urn:x' >t</x:e >";
    const std::string document = "<V xmlns:o='urn:o'><a>1</a>" + element + "</V>";
    c.accept("rebuilt", pair<int, Text>(t, number, any),
             Holder{1, pointingTo(R"(<x:e xmlns:x="urn:x" xmlns:o="urn:o" a="1" b="2">t</x:e>)")}, document);
    c.refuse<Holder>("of another namespace", pair<int, Text>(t, number, any), "<a>1</a><e/>", "0157E");
    c.refuse<Pair<int, Room>>("no room for the tags", pair<int, Room>(t, number, utf8.anyElement()), "<a>1</a><long></long>",
                              VYR_RC_CONSTRAINT_VIOLATED, "value = 13");
    c.refuse<Pair<int, Room>>("none for the content", pair<int, Room>(t, number, utf8.anyElement()), "<a>1</a><e>1234</e>",
                              VYR_RC_BUFFER_TOO_SMALL, "0199S");
    c.refuse<Pair<int, char*>>("a NUL in it", pair<int, char*>(t, number, utf8.anyElement()),
                               std::string{"<a>1</a><e>\0</e>", 16}, "0175E");
    c.run();
}

TEST_P(ExerDecodeStructured, OpenTypesAndContaining)
{
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    const Type inner = utf8.named("Inner").inNamespace("urn:i", "i").as<Text>();
    const int pdu = t.requirePdu(inner);
    const ObjectSet set = keyedTypes(t, {c.keep(KeyedType{7, static_cast<std::uint16_t>(pdu)})});

    using Keyed = Pair<int, VyrOpenTypeValue>;
    const auto keyed = [&](const Type& open, bool isKeyFirst) {
        const Type type = t.sequence<Keyed>("V");
        const Field key = t.field("a", number, &Keyed::a),
                    value = t.field("b", open.constrained(selectedBy(set, "Type", {{type, "a", "key"}})), &Keyed::b);
        return type.fields(isKeyFirst ? std::vector{key, value} : std::vector{value, key});
    };
    const Keyed decoded{7, {pdu, 0, nullptr, c.keep(pointingTo("hi"))}};
    c.accept("the key comes first", keyed(t.openType(), true), decoded, "<a>7</a><b> <Inner xmlns='urn:i'>hi</Inner> </b>");
    c.accept("it comes later, and the prefix from outside", keyed(t.openType(), false), decoded,
             "<V xmlns:p='urn:i'><b><p:Inner>hi</p:Inner></b><a>7</a></V>");
    c.accept("in BASE64", keyed(t.openType().base64(), true), decoded,
             "<a>7</a><b>PElubmVyIHhtbG5zPSd1cm46aSc+aGk8L0lubmVyPg==</b>");
    c.refuse<Keyed>("another PDU", keyed(t.openType(), true), "<a>7</a><b><Other/></b>", "0151E");
    c.refuse<Keyed>("nothing", keyed(t.openType(), false), "<b/><a>7</a>", "0090E");

    const Contained<Text> contained{{}, c.keep(pointingTo("hi"))};
    c.accept("contents as XML", t.containing(t.octetString(), inner), contained, "\n<Inner xmlns='urn:i'>hi</Inner>\n");
    c.accept("contents in BER", t.containing(t.octetString(), inner, VYR_BER), contained, "0C026869");
    c.accept("contents in an attribute",
             pair<Contained<Text>, int>(t, t.containing(t.octetString(), inner, VYR_BER).attribute(), number),
             Pair<Contained<Text>, int>{contained, 1}, "<V a='0C026869'><b>1</b></V>");
    using Tried = Either<Pair<Contained<Text>, int>, Pair<Contained<Text>, Text>>;
    const Type ber = t.containing(t.octetString(), inner, VYR_BER);
    c.accept("contents that are read twice",
             either<decltype(Tried::x), decltype(Tried::y)>(t, pair<Contained<Text>, int>(t, ber, number).xmlName("i"),
                                                            pair<Contained<Text>, Text>(t, ber, utf8).xmlName("i")),
             Tried{.choice = 2, .y = {contained, pointingTo("x")}}, "<i><a>0C026869</a><b>x</b></i>");
    c.refuse<Contained<Text>>("contents in XML where BER is due", ber, "<Inner xmlns='urn:i'/>",
                              "0155E: Expecting XML value of type 'OCTET_STRING'");
    c.refuse<Contained<Text>>("too long for the string", t.containing(t.bitString().size(0, 64).with(VYR_TYPE_TRUNCATE), inner),
                              "<Inner xmlns='urn:i'/>", VYR_RC_SIZE_EXCEEDED, "length of value = 176");
    c.run(AUTOMATIC_ENCDEC);
}

// As where the contents are decoded late.
TEST_P(ExerDecodeStructured, StrictDecodingRefusesWhatFollowsThePduInBase64)
{
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    const Type small = number.named("N").as<int>(), open = t.openType().base64().constrained(holds(small));
    c.accept("white space", open, VyrOpenTypeValue{t.requirePdu(small), 0, nullptr, c.keep(5)}, "PE4+NTwvTj4KIA==");
    c.refuse<VyrOpenTypeValue>("text", open, "PE4+NTwvTj5tb3Jl", "0355S");
    c.run(AUTOMATIC_ENCDEC | STRICT_ENCODING_DECODING_RULES);
}

INSTANTIATE_TEST_SUITE_P(Lookups, ExerDecodeStructured, testing::Values(Lookups::compared, Lookups::sorted, Lookups::hashed));

} // namespace
} // namespace vyr::test

// The E-XER encoder as a call: its head, its flags, what is linked, and values of a size that documents.hpp can't spell out.
#include <gmock/gmock.h>

#include "tests/xml/exer/documents.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using testing::HasSubstr;

// A test adds its types to t, calls start() to link them into a world, and then compares what
// written() returns. PDU numbers count from 1 in the order in which the types were added, so
// inserting a pdu() call shifts the numbers that a test passes to written().
struct ExerCall : testing::Test
{
    // Replaces the world of an earlier call, so one test can encode the same table under other
    // flags. A reference from the earlier call dangles from then on. The function in more runs
    // while the world is being made, and a test uses it to link further routines.
    World& start(
        std::uint32_t flags = COMPACT_XER_ENCODING | NO_XML_DECLARATION, LinkFunction more = [](VyrGlobal*) {})
    {
        world.emplace(t, linkOf(rulesNamed("E-XER"), t), more);
        vyrSetEncodingFlags(&*world, flags);
        return *world;
    }

    // The document, or the code and the message.
    template <class T>
    std::string written(const T& value, int pdu = 1)
    {
        // The failure text stands before the octets, so an EXPECT_EQ with a plain document also
        // fails when the encoder reports an error. Tests of failures search the same string for
        // the code or message.
        const Octets octets = world->encode(VYR_EXER, value, pdu);
        return octets.failure + std::string(octets.begin(), octets.end());
    }

    // Declared before world, so that the table is destroyed after the world that was made from it.
    TableBuilder t;
    std::optional<World> world;
};

TEST_F(ExerCall, EachDocumentHasItsHeadAndALengthThatCanBeCounted)
{
    t.pdu(t.sequenceOf(t.integer(), "i").named("L").inNamespace("urn:a", "a").as<Varying<int, 1>>());
    // With no flags the encoder writes the XML declaration and an indented layout. The stylesheet
    // instruction goes between the declaration and the root element.
    vyrSetXmlStylesheet(&start(0), "s.xsl");
    const std::string document =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<?xml-stylesheet type=\"text/xsl\" href=\"s.xsl\"?>\n"
        "<a:L xmlns:a=\"urn:a\">\n  <i>7</i>\n</a:L>";
    const Varying<int, 1> value{1, {7}};
    EXPECT_EQ(written(value), document);
    // The second call must give the same document, so encoding may not use up the stylesheet or
    // leave anything behind that changes the next head.
    EXPECT_EQ(written(value), document);

    // Now the encoder only counts. The length covers the whole document, with head, line ends and
    // indentation, and the buffer's pointer stays null because no output is handed over.
    vyrSetEncodingFlags(&*world, DETERMINE_ENC_LENGTH);
    VyrBuf counted{};
    EXPECT_EQ(vyrEncode(&*world, 1, &value, &counted), 0);
    EXPECT_EQ(counted.length, document.size());
    EXPECT_EQ(counted.value, nullptr);
}

TEST_F(ExerCall, ChecksConstraintsWhereTheRecordSaysSo)
{
    // Both PDUs have the range 0 to 9, but the second lacks VYR_EXER_CHECKED. The value 10
    // therefore fails as PDU 1 and is written as PDU 2, although the table's flag and the linked
    // checker are the same for both.
    const Type small = t.integer().range(0, 9).as<int>();
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(small).pdu(small.withoutExerFlags(VYR_EXER_CHECKED));
    start(NO_XML_DECLARATION, vyrLinkConstraint);
    EXPECT_THAT(written(10, 1), HasSubstr("code 17"));
    EXPECT_EQ(written(10, 2), "<INTEGER>10</INTEGER>");
}

TEST_F(ExerCall, WithoutChecksOnlyMemoryBoundsAValue)
{
    t.pdu(t.ia5String().size(0, 1).as<Text>()).pdu(t.sequenceOf(t.integer()).list().as<Varying<int, 1>>());
    t.pdu(t.enumerated({{"a", 0}}).useNumber().as<int>());
    // NOCONSTRAIN lets through a string of two characters where the size allows one, and the
    // number 5 where the enumeration has only 0. A count of 2 in a Varying<int, 1> still fails,
    // because the second element would be read from behind the array.
    start(COMPACT_XER_ENCODING | NO_XML_DECLARATION | NOCONSTRAIN);
    EXPECT_EQ(written(pointingTo("ab"), 1), "<IA5String>ab</IA5String>");
    EXPECT_THAT(written(Varying<int, 1>{2}, 2), HasSubstr("0016S"));
    EXPECT_EQ(written(5, 3), "<ENUMERATED>5</ENUMERATED>");
}

TEST_F(ExerCall, FailsAtAKindOrVariantThatIsNotLinked)
{
    t.pdu(t.integer().as<int>()).pdu(t.boolean().as<bool>()).pdu(t.real().as<double>());
    // Links the kinds INTEGER and BOOLEAN, and no variants: that is the zero with the two null
    // pointers. INTEGER fails although its kind is there, BOOLEAN needs no more than its kind, and
    // REAL fails for want of the kind itself.
    start(NO_XML_DECLARATION, [](VyrGlobal* starting) {
        // The two arrays run in parallel, a kind and its routine at the same index, and their
        // common length is the 2 passed below.
        const std::uint32_t kinds[] = {VYR_KIND_INTEGER, VYR_KIND_BOOLEAN};
        const VyrRoutine routines[] = {reinterpret_cast<VyrRoutine>(_vyr_eex_int), reinterpret_cast<VyrRoutine>(_vyr_eex_bool)};
        vyrLink_EExer(starting, static_cast<const VyrExerTable*>(starting->block->exerTable), 2, kinds, routines, 0, nullptr,
                      nullptr);
    });
    EXPECT_THAT(written(1, 1), HasSubstr("code 25: E0002S"));
    EXPECT_EQ(written(true, 2), "<BOOLEAN><true/></BOOLEAN>");
    EXPECT_THAT(written(1.0, 3), HasSubstr("code 25: E0002S"));
}

TEST_F(ExerCall, OpenTypesAreEncodedOnlyOnRequestAndStandOnTheirOwnLines)
{
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES).pdu(t.openType().named("O").as<VyrOpenTypeValue>());
    t.pdu(pair<int, int>(t, t.integer().attribute(), t.integer()).xmlName("inner"));
    Pair<int, int> inner{1, 2};
    // The value names PDU 2 and has a decoded value but no stored encoding. Without
    // AUTOMATIC_ENCDEC there is nothing to write, hence 0141E. With it, the encoder encodes inner
    // as PDU 2 inside the open type's element.
    const VyrOpenTypeValue value{2, 0, nullptr, &inner};
    start(NO_XML_DECLARATION);
    EXPECT_THAT(written(value), HasSubstr("0141E"));
    start(NO_XML_DECLARATION | AUTOMATIC_ENCDEC);
    EXPECT_EQ(written(value), "<O>\n  <inner a=\"1\">\n    <b>2</b>\n  </inner>\n</O>");
}

TEST_F(ExerCall, StoredContentIsCheckedOnlyOnRequest)
{
    using Holder = Nillable<VyrOpenTypeValue>;
    const int pdu = t.requirePdu(nillable<VyrOpenTypeValue>(t, t.deferred(t.integer().as<int>())).as<Holder>());
    std::uint8_t digit = '5';
    // Only stored octets are given, no decoded value. By default the digit is copied between the
    // tags as it stands, and with VYR_CHECK_STORED_XML the same octet is refused.
    VyrOpenTypeValue content{.length = 1, .encoding = &digit};
    start();
    EXPECT_EQ(written(Holder{1, &content}, pdu), R"(<N a="1">5</N>)");
    vyrSetEncodingFlags(&*world, VYR_CHECK_STORED_XML);
    EXPECT_THAT(written(Holder{1, &content}, pdu), HasSubstr("0037E"));
}

// As a program may have put it together, in each place that a peer finds it in.
TEST_F(ExerCall, DeferredValuesTakeStoredElementsWhereTheirsWouldStand)
{
    using Holder = Pair<VyrOpenTypeValue, int>;
    const auto stored = [](std::string_view text) {
        const auto octets = pointingTo<std::uint8_t>(text);
        return VyrOpenTypeValue{.length = octets.count, .encoding = octets.elements};
    };
    // One deferred type is put in four places: a component with a tag, one without, the content of
    // a nillable element, and an alternative chosen by type. They differ in how much of the
    // element the stored octets have to bring along.
    const Type point = pair<int, int>(t, t.integer(), t.integer()).named("Point").as<Pair<int, int>>(),
               later = t.deferred(point);
    const Type c = t.integer().xmlName("c");
    const int tagged = t.requirePdu(pair<VyrOpenTypeValue, int>(t, later, c).as<Holder>());
    const int untagged = t.requirePdu(pair<VyrOpenTypeValue, int>(t, later.untagged(), c).as<Holder>());
    const int nillablePdu = t.requirePdu(nillable<VyrOpenTypeValue>(t, later).as<Nillable<VyrOpenTypeValue>>());
    using Choice = Either<VyrOpenTypeValue, bool>;
    const int byType = t.requirePdu(either<VyrOpenTypeValue, bool>(t, later, t.boolean()).useType().as<Choice>());

    const std::string content = "<a>1</a><b>2</b>";
    start();
    // The tagged component brings its own <a> tags, and the comment and white space around them
    // are kept. In the other three places the encoder writes the surrounding element, or there is
    // none, so only the content is stored.
    EXPECT_EQ(written(Holder{stored("<!-- 1 --> <a>" + content + "</a>\n"), 3}, tagged),
              "<P><!-- 1 --> <a>" + content + "</a>\n<c>3</c></P>");
    EXPECT_EQ(written(Holder{stored(content), 3}, untagged), "<P>" + content + "<c>3</c></P>");
    VyrOpenTypeValue held = stored(content);
    EXPECT_EQ(written(Nillable<VyrOpenTypeValue>{1, &held}, nillablePdu), "<N a=\"1\">" + content + "</N>");
    EXPECT_EQ(written(firstOf<VyrOpenTypeValue, bool>(held), byType), "<E>" + content + "</E>");

    // What a decoder of XER keeps, and what would end the element around.
    const std::string document = "<Point>" + content + "</Point>";
    // In turn: an element with the type's name in place of the component's, an end tag that would
    // close the element around, and a start tag that is never closed. These are refused even
    // without VYR_CHECK_STORED_XML.
    for (const std::string& bad : {document, "</P>" + content, content + "<P>"}) {
        held = stored(bad);
        EXPECT_THAT(written(Holder{held, 3}, tagged), HasSubstr("0037E")) << bad;
        EXPECT_THAT(written(Holder{held, 3}, untagged), HasSubstr("0037E")) << bad;
        EXPECT_THAT(written(Nillable<VyrOpenTypeValue>{1, &held}, nillablePdu), HasSubstr("0037E")) << bad;
        EXPECT_THAT(written(firstOf<VyrOpenTypeValue, bool>(held), byType), HasSubstr("0037E")) << bad;
    }

    vyrSetEncodingFlags(&*world, COMPACT_XER_ENCODING | NO_XML_DECLARATION | VYR_CHECK_STORED_XML);
    // With the check on, the untagged component takes one element a. The loop below tries two
    // elements, a and b, and then an element that belongs to the next component.
    EXPECT_EQ(written(Holder{stored("<a>1</a>"), 3}, untagged), "<P><a>1</a><c>3</c></P>");
    for (const std::string& bad : {content, std::string{"<c>1</c>"}}) // c is another component
        EXPECT_THAT(written(Holder{stored(bad), 3}, untagged), HasSubstr("0037E")) << bad;
}

TEST_F(ExerCall, StoredMarkupIsCheckedOnlyOnRequest)
{
    const int pdu = t.requirePdu(t.openType().named("O").as<VyrOpenTypeValue>());
    const auto stored = [](std::string_view text) {
        const auto octets = pointingTo<std::uint8_t>(text);
        return VyrOpenTypeValue{.length = octets.count, .encoding = octets.elements};
    };
    start(NO_XML_DECLARATION | COMPACT_XER_ENCODING);
    // Octets that look like markup are copied, even with y left open, while other octets are
    // written as hexadecimal digits.
    EXPECT_EQ(written(stored("<x/><y>"), pdu), "<O><x/><y></O>");
    EXPECT_EQ(written(stored("\x02\x01\x05"), pdu), "<O>020105</O>");
    vyrSetEncodingFlags(&*world, NO_XML_DECLARATION | COMPACT_XER_ENCODING | VYR_CHECK_STORED_XML);
    // The check doesn't fail here as it does for deferred types. The unbalanced text falls back to
    // digits: 3C is "<", 78 is "x", 2F is "/", 3E is ">".
    EXPECT_EQ(written(stored("<x/><y>"), pdu), "<O>3C782F3E3C793E</O>");
}

// A few octets of BER can nest open types as deep as the limit allows.
TEST_F(ExerCall, NestedBase64EndsBeforeItGrowsOutOfProportion)
{
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES).pdu(t.openType().base64().named("O").as<VyrOpenTypeValue>());
    t.pdu(t.integer().named("N").as<int>());
    start(COMPACT_XER_ENCODING | NO_XML_DECLARATION | AUTOMATIC_ENCDEC);
    int number = 5;
    std::vector<VyrOpenTypeValue> levels{{2, 0, nullptr, &number}};
    // Each item points at the one before it, so the vector must never reallocate. Sixteen levels
    // and the one added at the end make 17. The next test reserves 18 for the same reason.
    levels.reserve(17);
    while (levels.size() < 16) levels.push_back({1, 0, nullptr, &levels.back()});
    // Base64 writes four characters for three octets, so sixteen levels alone multiply the size by
    // about a hundred. That many still pass, and the seventeenth fails.
    EXPECT_LT(written(levels.back()).size(), 5000u);
    // An error message would also be shorter than 5000 characters, so the size proves nothing
    // without this.
    EXPECT_EQ(world->code(), 0) << world->message();
    levels.push_back({1, 0, nullptr, &levels.back()});
    EXPECT_THAT(written(levels.back()), HasSubstr("0185E"));
}

// And each level of digits doubles the layout that a received document didn't have.
TEST_F(ExerCall, NestedDigitsEndBeforeTheyGrowOutOfProportion)
{
    struct Level
    {
        std::uint8_t present;
        Contained<Level> inner;
    };
    // The sequence is declared first and gets its fields afterwards, because its only field
    // contains the sequence itself.
    const Type level = t.sequence<Level>("L");
    t.pdu(level.fields({t.field("i", t.containing(t.octetString(), level, VYR_EXER), &Level::inner).optional(0x80)}));
    start();
    // The innermost level has present at 0 and so ends the chain. The 16 levels added to it pass,
    // and one more is refused.
    std::vector<Level> levels(1);
    levels.reserve(18);
    while (levels.size() < 17) levels.push_back({0x80, {{}, &levels.back()}});
    // Hexadecimal writes two digits for each octet. 3C4C3E is "<L>", 3C693E is "<i>", and 3343 is
    // "3C", the first digits of the level below, written as digits again.
    EXPECT_TRUE(written(levels.back()).starts_with("<L><i>3C4C3E3C693E3343")) << world->message();
    levels.push_back({0x80, {{}, &levels.back()}});
    EXPECT_THAT(written(levels.back()), HasSubstr("0185E"));
}

TEST_F(ExerCall, ContainingLeavesTheValueAlone)
{
    using Holder = Pair<Contained<int>, int*>;
    t.pdu(
        pair<Contained<int>, int*>(t, t.containing(t.octetString(), t.integer().as<int>(), VYR_EXER).attribute(), t.integer()));
    int number = 1;
    Holder holder{{{}, &number}, nullptr};
    start(COMPACT_XER_ENCODING);
    // The mandatory b is null, so encoding fails. The contained encoding that the encoder makes
    // for a must not be left in the caller's holder, which the next line checks.
    EXPECT_THAT(written(holder), HasSubstr("0011S"));
    EXPECT_EQ(holder.a.encoded.elements, nullptr);
    holder.b = &number;
    // This document has an XML declaration, as the flag against it isn't set, but the contained
    // one doesn't: its digits begin with 3C49, "<I".
    EXPECT_THAT(written(holder), HasSubstr(R"(<P a="3C494E54454745523E313C2F494E54454745523E">)")); // <INTEGER>1</INTEGER>
}

TEST_F(ExerCall, TakesATypeIndexForThePduNumberOfTheRootOnly)
{
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES).pdu(t.integer().named("N").as<int>());
    t.pdu(t.openType().named("O").inNamespace("urn:a", "a").as<VyrOpenTypeValue>());
    vyrSetInternalFlags(&start(COMPACT_XER_ENCODING | NO_XML_DECLARATION | AUTOMATIC_ENCDEC), VYR_API_TYPE_INDEXES);
    int five = 5;
    const VyrOpenTypeValue value{1, 0, nullptr, &five};
    // With VYR_API_TYPE_INDEXES the argument is a type index, here that of the second PDU, O. The
    // 1 inside the value is still a PDU number and selects N. An index equal to typeCount is
    // refused.
    EXPECT_EQ(written(value, world->controlTable->pduMap[1]), R"(<a:O xmlns:a="urn:a"><N>5</N></a:O>)");
    EXPECT_THAT(written(value, world->controlTable->typeCount), HasSubstr("code 3"));
}

TEST_F(ExerCall, TheProgramMayNameTheItemsOfAList)
{
    t.pdu(t.sequenceOf(t.integer().named("\x10\x10\x01N")).named("L").as<Varying<int, 1>>());
    // The table of user functions also serves for names: the entry at index 1 is a string cast to
    // VyrRoutine, and it replaces the item's name. It is static, so it outlives the world, which
    // is destroyed after the test body.
    static const VyrRoutine names[] = {nullptr, reinterpret_cast<VyrRoutine>("Other")};
    vyrInitUserFunctions(&start(), names);
    EXPECT_EQ(written(Varying<int, 1>{1, {7}}), "<L><Other>7</Other></L>");
}

TEST_F(ExerCall, IdentifiesAnUntaggedUnionOnlyForCompatibility)
{
    using Word = Either<int, const char*>;
    const Type word = either<int, const char*>(t, t.integer(), t.utf8String().withTypeAttribute()).useUnion();
    t.pdu(pair<int, Word>(t, t.integer().attribute(), word.untagged()));
    // The plus turns the literal into a const char*, the type of the second alternative.
    const Pair<int, Word> value{1, secondOf<int>(+"2")};
    start();
    EXPECT_EQ(written(value), R"(<P a="1">2</P>)");
    // The untagged union has no element of its own, so its xsi:type goes on the enclosing P, ahead
    // of the attribute a.
    vyrSetCompatibilityFlags(&*world, 0x200000);
    EXPECT_EQ(written(value), "<P" + declaresXsi + R"( xsi:type="y" a="1">2</P>)");
}

TEST_F(ExerCall, AnOrderNeedNotNameADefaultThatTheDecoderFilledIn)
{
    struct Ordered
    {
        Counted<int> order;
        int a;
        int* b;
    };
    static int five = 5;
    t.automaticTags().pdu(
        t.sequence<Ordered>("O",
                            {t.field("order", t.sequenceOf(t.enumerated({{"a", 0}, {"b", 1}})), &Ordered::order),
                             t.field("a", t.integer(), &Ordered::a), t.field("b", t.integer(), &Ordered::b).defaultsTo(&five)})
            .useOrder());
    std::string document = "<O><a>1</a></O>";
    vyrSetEncodingRules(&start(), VYR_EXER);
    VyrBuf input{static_cast<std::uint32_t>(document.size()), reinterpret_cast<unsigned char*>(document.data())};
    int pdu = 1;
    void* decoded = nullptr;
    ASSERT_EQ(vyrDecode(&*world, &pdu, &input, &decoded), 0) << world->message();
    // This refers to memory that the decoder allocated, and value.order is used again in the
    // copies below, so vyrFreePDU has to come last.
    const Ordered& value = *static_cast<Ordered*>(decoded);
    EXPECT_NE(value.b, nullptr);
    // The order names only a, yet the decoder has set b to its default of 5. The encoder must
    // leave b out instead of reporting a component that the order lacks.
    EXPECT_EQ(written(value), document);

    // Canonical XER has all DEFAULT values, so its decoder makes copies.
    int copy = 5;
    // A default is recognised by its value, not its address. With 6, leaving b out would lose a
    // value, so the encoder fails.
    EXPECT_EQ(written(Ordered{value.order, 1, &copy}), document);
    copy = 6;
    EXPECT_THAT(written(Ordered{value.order, 1, &copy}), HasSubstr("0240S"));
    vyrFreePDU(&*world, pdu, decoded);
}

TEST_F(ExerCall, AnOrderMayNameADefaultThatBinaryRulesLeaveOut)
{
    struct Ordered
    {
        std::uint8_t present;
        Counted<int> order;
        int a, b;
    };
    t.automaticTags().pdu(
        t.sequence<Ordered>(
             "O", {t.field("order", t.sequenceOf(t.enumerated({{"a", 0}, {"b", 1}})), &Ordered::order),
                   t.field("a", t.integer(), &Ordered::a), t.field("b", t.integer(), &Ordered::b).defaultsTo(5).present(0x80)})
            .useOrder());
    start();
    const std::string document = "<O><b>5</b><a>1</a></O>";
    const auto sent = world->decode<Ordered>(VYR_EXER, {document.data(), document.size()});
    ASSERT_TRUE(sent) << world->message();
    const auto relayed = world->decode<Ordered>(VYR_DER, world->encode(VYR_DER, *sent));
    ASSERT_TRUE(relayed) << world->message();
    EXPECT_EQ(relayed->present, 0);
    // The order is b, a. DER drops b because it equals its default, and the decoder leaves its
    // presence bit clear. The order still names b, so the encoder writes it in spite of the bit.
    EXPECT_EQ(written(*relayed), document);
}

// Binary rules leave DEFAULT values out, and decoders fill them in.
TEST_F(ExerCall, EmbeddedTextsTellHowManyDefaultsAreWritten)
{
    struct Inner
    {
        std::uint8_t present;
        int c, d;
    };
    struct Mixed
    {
        std::uint8_t present;
        Counted<Text> texts;
        int a;
        int* b;
        Inner inner;
        Counted<std::uint8_t> flags;
        UnknownAdditions* unknown;
    };
    static int five = 5;
    t.automaticTags();
    const Type number = t.integer();
    const Type inner =
        t.sequence<Inner>("I", {t.field("c", number, &Inner::c).defaultsTo(5).present(0x80), t.field("d", number, &Inner::d)});
    t.pdu(
        t.sequence<Mixed>(
             "M", {t.field("texts", t.sequenceOf(t.utf8String()), &Mixed::texts),
                   t.field("a", number, &Mixed::a).defaultsTo(5).present(0x80),
                   t.field("b", number, &Mixed::b).defaultsTo(&five), t.field("inner", inner.untagged(), &Mixed::inner),
                   t.field("flags", t.sequenceOf(t.boolean()).untagged(), &Mixed::flags), t.more(), t.unknown(&Mixed::unknown)})
            .embedValues());
    start();
    struct Case
    {
        std::string document, relayed; // by DER, which does not tell which components had their DEFAULT values
    };
    // The number of texts tells how many elements there were. In the second case x, y and z leave
    // room for two, d is one, so one default is added. It is b ahead of a, and in the fifth case a
    // ahead of c. In the fourth each item of flags counts as an element, which leaves no room for
    // a default.
    for (const auto& [document, relayed] : {
             Case{"<M>x<d>1</d>y</M>", "<M>x<d>1</d>y</M>"},
             Case{"<M>x<a>5</a>y<d>1</d>z</M>", "<M>x<b>5</b>y<d>1</d>z</M>"},
             Case{"<M>x<b>5</b>y<d>1</d>z</M>", "<M>x<b>5</b>y<d>1</d>z</M>"},
             Case{"<M>x<d>1</d>y<true/>z<false/></M>", "<M>x<d>1</d>y<true/>z<false/></M>"},
             Case{"<M>x<b>6</b>y<c>5</c>z<d>1</d></M>", "<M>x<a>5</a>y<b>6</b>z<d>1</d></M>"},
             Case{"<M>w<a>5</a>x<b>5</b>y<c>5</c>z<d>1</d></M>", "<M>w<a>5</a>x<b>5</b>y<c>5</c>z<d>1</d></M>"},
         }) {
        const auto sent = world->decode<Mixed>(VYR_EXER, {document.data(), document.size()});
        ASSERT_TRUE(sent) << world->message();
        EXPECT_EQ(written(*sent), document);
        const auto received = world->decode<Mixed>(VYR_DER, world->encode(VYR_DER, *sent));
        ASSERT_TRUE(received) << world->message();
        EXPECT_EQ(written(*received), relayed);
    }
    const std::string newer = "<M>x<d>1</d>y<new/>z</M>";
    const auto kept = world->decode<Mixed>(VYR_EXER, {newer.data(), newer.size()});
    ASSERT_TRUE(kept) << world->message();
    // The unknown element counts too. With d it accounts for the three texts, so no default may be
    // added.
    EXPECT_EQ(written(*kept), newer);
}

// A sender of the first version has no additions, so the second element was the DEFAULT component behind them.
TEST_F(ExerCall, EmbeddedTextsAddNoDefaultToALaterVersion)
{
    struct Mixed
    {
        std::uint8_t present;
        Counted<Text> texts;
        int a, b, c, d;
    };
    const Type number = t.automaticTags().integer();
    t.pdu(t.sequence<Mixed>(
               "M", {t.field("texts", t.sequenceOf(t.utf8String()), &Mixed::texts), t.field("a", number, &Mixed::a), t.more(),
                     t.field("b", number, &Mixed::b).present(0x80), t.field("c", number, &Mixed::c).defaultsTo(5).present(0x40),
                     t.more(), t.field("d", number, &Mixed::d).defaultsTo(5).present(0x20)})
              .embedValues());
    start();
    const std::string document = "<M>x<a>1</a>y<d>5</d>z</M>";
    const auto sent = world->decode<Mixed>(VYR_EXER, {document.data(), document.size()});
    ASSERT_TRUE(sent) << world->message();
    const auto received = world->decode<Mixed>(VYR_DER, world->encode(VYR_DER, *sent));
    ASSERT_TRUE(received) << world->message();
    // Three texts mean two elements, and a is one of them. After DER both c and d look like
    // defaults that were left out. The absent b, which has no default, shows that the sender knew
    // no additions, so the element was d and not c.
    EXPECT_EQ(written(*received), document);
}

TEST_F(ExerCall, ANamespaceNameStaysBetweenItsQuotes)
{
    t.pdu(t.null().inNamespace("\"<&\n", "p").as<char>());
    start();
    // The line end is written as a character reference, because an XML parser would turn a raw one
    // in an attribute into a space.
    EXPECT_EQ(written(char{}), R"(<p:NULL xmlns:p="&quot;&lt;&amp;&#xA;"/>)");
}

TEST_F(ExerCall, DeclaresAControlNamespaceThatTheRootMustNot)
{
    t.exer().control.flags = VYR_EXER_NS_RARE;
    t.pdu(t.sequenceOf(nillable<int>(t, t.integer())).as<Varying<Nillable<int>, 1>>());
    start();
    // The one item is zero-initialised, so its pointer is null and it is written as nil. The root
    // carries no declaration of the xsi namespace, so the element that needs it declares it.
    EXPECT_EQ(written(Varying<Nillable<int>, 1>{1}),
              "<SEQUENCE_OF><N a=\"0\"" + declaresXsi + " xsi:nil=\"true\"/></SEQUENCE_OF>");
}

TEST_F(ExerCall, ServesATableOfManyNamespaces)
{
    for (int i = 0; i < 300; ++i) t.exer().namespaces.push_back({"urn:" + std::to_string(i)});
    t.pdu(t.null().inNamespace("urn:299").as<char>());
    start();
    // The namespace was given no prefix, so one is made from its index. The number 299 doesn't fit
    // in a single octet.
    EXPECT_EQ(written(char{}), R"(<p299:NULL xmlns:p299="urn:299"/>)");
}

// A sender decides how many there are. Compared one by one they would take minutes.
TEST_F(ExerCall, TakesManyAttributesInManyNamespaces)
{
    using Open = Pair<int, Counted<Text>>;
    const Type open = pair<int, Counted<Text>>(t, t.integer().attribute(), t.sequenceOf(t.utf8String()).anyAttributes());
    t.pdu(t.sequenceOf(open).as<Varying<Open, 2>>());
    constexpr std::uint32_t count = 50'000;
    std::vector<std::string> texts;
    for (std::uint32_t i = 0; i < count; ++i) texts.push_back("urn:" + std::to_string(i) + " n=''");
    // Item 50000 reuses a namespace with a new name, and item 50001 repeats the attribute of item
    // 7.
    texts.insert(texts.end(), {"urn:7 m=''", "urn:7 n=''"});
    std::vector<Text> items;
    for (const std::string& text : texts) items.push_back(pointingTo(text));

    start();
    // The first element takes 50001 items and so stops just before the duplicate. The second has
    // the attribute of item 7 again, which is no duplicate in another element, and its prefixes
    // start over at ns0.
    Varying<Open, 2> value{2, {{1, {count + 1, items.data()}}, {2, {1, &items[7]}}}};
    EXPECT_THAT(written(value),
                testing::EndsWith(R"( ns49999:n='' ns7:m=''/><P a="2" xmlns:ns0="urn:7" ns0:n=''/></SEQUENCE_OF>)"));
    // One more item brings in the second n of urn:7, and the encoder must find it among the 50000
    // others.
    ++value.elements[0].b.count;
    EXPECT_THAT(written(value), HasSubstr("0218S"));
}

} // namespace
} // namespace vyr::test

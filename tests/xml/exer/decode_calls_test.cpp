// What a call of the E-XER decoder does with its arguments and flags, and with documents that are made to do harm.
#include <gmock/gmock.h>

#include "tests/support/heap_use.hpp"
#include "tests/support/stack_use.hpp"
#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using testing::HasSubstr;

// The count is tested before it is lowered, so zero gives an empty string.
std::string repeated(std::string_view text, std::size_t count)
{
    std::string all;
    while (count-- != 0) all += text;
    return all;
}

// With the number of each repetition between its two parts.
std::string numbered(std::string_view before, std::string_view after, std::size_t count)
{
    // The numbers run downwards: numbered(" a", "=''", 3) gives " a2='' a1='' a0=''". Since no
    // number comes twice, the results can stand as attributes or declarations of one start tag,
    // where XML allows no duplicates.
    std::string all;
    while (count-- != 0) all.append(before).append(std::to_string(count)).append(after);
    return all;
}

// A test describes its types with t, calls start() and only then decodes. decode() and refusal()
// dereference world, which is empty until start() has filled it, and use the pdu that start() has
// set.
class ExerDecodeCall : public testing::Test
{
protected:
    ExerDecodeCall() { t.automaticTags(); }

    // Types must be complete in t before this call, as the World is built from t here. A second
    // call destroys the World of the first, so references and heap meters that were taken from the
    // old one must not be used any longer.
    World& start(const Type& type)
    {
        pdu = t.requirePdu(type);
        return world.emplace(t, linkOf(rulesNamed("E-XER"), t), vyrLinkConstraint);
    }

    template <class T>
    Decoded<T> decode(const std::string& document)
    {
        return world->decode<T>(VYR_EXER, Octets{document.data(), document.size()}, pdu);
    }

    // Gives the text "accepted" on success, so that a HasSubstr for an error code fails with a
    // readable reason. T must be the C++ form of the type given to start(), because nothing here
    // checks it.
    template <class T>
    std::string refusal(const std::string& document)
    {
        return decode<T>(document) ? "accepted" : world->message();
    }

    TableBuilder t;
    // These must be declared after t, since their initialisers call it.
    const Type number = t.integer(), utf8 = t.utf8String();
    // Declared after t and so destroyed before it.
    std::optional<World> world;
    int pdu = 0;
};

TEST_F(ExerDecodeCall, FindsThePduByItsRootElementAndLeavesWhatFollows)
{
    // Two integers called N that differ only in their namespace. The expectations below rely on
    // their numbers, 1 and 2, which follow the order in which they are added.
    t.pdu(number.named("N").as<int>()).pdu(number.named("N").inNamespace("urn:n", "n").as<int>());
    t.exer().flags = VYR_EXER_SEARCH_ROOT_NAMES;
    World& w = start(utf8.named("S").as<Text>());
    vyrSetEncodingRules(&w, VYR_EXER);
    // Returns the number of the PDU that was found, or -1 on failure. The document is taken by
    // value because VyrBuf needs a pointer to octets that aren't const. A decoded value is freed
    // under the number found, not the one passed in.
    const auto identify = [&](std::string document) {
        VyrBuf input{static_cast<std::uint32_t>(document.size()), reinterpret_cast<unsigned char*>(document.data())};
        void* value = nullptr;
        int found = 0;
        if (vyrDecode(&w, &found, &input, &value) != 0) return -1;
        vyrFreePDU(&w, found, value);
        return found;
    };
    // The document uses the prefix x where the table has n, so only the URI can make the match.
    EXPECT_EQ(identify("<x:N xmlns:x='urn:n'>5</x:N>"), 2);
    // "<N>5</N>" has 8 octets. The unfinished tag behind it would be an error if it were read. The
    // count must be asked for before the next decode.
    EXPECT_EQ(identify("<N>5</N><next"), 1);
    EXPECT_EQ(vyrGetBytesReadByDecoder(&w), 8u);
    EXPECT_EQ(identify("<M/>"), -1);
    EXPECT_THAT(w.message(), HasSubstr("0152E: Unrecognized or ambiguous PDU name: 'M'"));
}

TEST_F(ExerDecodeCall, AKindWithoutRoutineIsNotSupported)
{
    World& w = start(number.named("N").as<int>());
    // Links the same table again, but with null for the routines.
    vyrLink_DExer(&w, static_cast<const VyrExerTable*>(w.block->exerTable), 0, nullptr, nullptr, 0, nullptr, nullptr);
    EXPECT_THAT(refusal<int>("<N>5</N>"), HasSubstr("0002S"));
    EXPECT_EQ(w.code(), 25);
}

TEST_F(ExerDecodeCall, KeepsContentsEncodedOnRequest)
{
    World& w = start(t.containing(t.bitString(), number.named("N").as<int>()).named("V").as<Contained<int>>());
    vyrSetInternalFlags(&w, VYR_API_KEEP_CONTAINED);
    // White space before the inner element must not become part of the kept encoding, so both
    // rounds expect the same octets.
    for (const std::string space : {"", "\n"}) {
        const auto value = decode<Contained<int>>("<V>" + space + "<N>5</N></V>");
        ASSERT_TRUE(value) << w.message();
        // The outer type is a bit string, so the count is in bits: 8 characters of 8 bits are 64.
        EXPECT_EQ(value->encoded.count, 64u);
        EXPECT_EQ(std::string_view(reinterpret_cast<char*>(value->encoded.elements), 8), "<N>5</N>");
        EXPECT_EQ(value->decoded, nullptr);
    }
}

TEST_F(ExerDecodeCall, CopiesAnElementAsItStandsWhereTheTableAllows)
{
    using Holder = Pair<int, Text>;
    start(pair<int, Text>(t, number, utf8.anyElement().withExerFlags(0, VYR_EXER_RAW_COPY)));
    // The two spaces, the single quotes and the space before each closing bracket show whether the
    // element was copied or written anew.
    const std::string element = "<e  b='2' a='&x;' >t</e >";
    // The declaration of o on P isn't added, since nothing in the element uses that prefix. The
    // octets stay as they are.
    EXPECT_EQ(textOf(decode<Holder>("<P xmlns:o='urn:o'><a>1</a><e  b='2' >t</e ></P>")->b), "<e  b='2' >t</e >");
    // The reference &x; means nothing outside this document, so a plain copy won't do. The element
    // is written anew with the reference resolved to 1, double quotes and single spaces.
    EXPECT_EQ(textOf(decode<Holder>("<!DOCTYPE P [<!ENTITY x '1'>]><P><a>1</a>" + element + "</P>")->b),
              R"(<e b="2" a="1">t</e>)");

    // A prefix from outside needs its declaration. The default namespace doesn't: nearly every document has one.
    const std::string start = "<P xmlns:o='urn:o'><a>1</a>";
    // From here to the end of the test, start is the string above and hides the method of the
    // fixture.
    const auto kept = [&](const std::string& element) {
        return std::string{textOf(decode<Holder>(start + element + "</P>")->b)};
    };
    EXPECT_EQ(kept("<o:e  b='2'/>"), R"(<o:e xmlns:o="urn:o" b="2"/>)");
    // The prefix is used only by a child. The outer tags are written anew to hold the declaration,
    // while the child between them keeps its single quotes.
    EXPECT_EQ(kept("<e  b='2'><f o:c=''/></e >"), R"(<e xmlns:o="urn:o" b="2"><f o:c=''/></e>)");
    // A prefix in an attribute value counts as used too, because the value may be a qualified
    // name.
    EXPECT_EQ(kept("<e  b='o:name'/>"), R"(<e xmlns:o="urn:o" b="o:name"/>)");
    // The element declares o itself, so it needs nothing from outside and is copied unchanged,
    // although P binds the same prefix to another URI.
    EXPECT_EQ(kept("<o:e  xmlns:o='urn:x'>http://o</o:e >"), "<o:e  xmlns:o='urn:x'>http://o</o:e >");
}

// Nearly every document that has a schema says where it is.
TEST_F(ExerDecodeCall, AnyElementMayNameItsSchema)
{
    const std::string hint =
        " xmlns:i='http://www.w3.org/2001/XMLSchema-instance' i:schemaLocation='urn:x x.xsd'"
        " i:noNamespaceSchemaLocation='x.xsd'";
    start(pair<int, int>(t, number, number));
    EXPECT_TRUE((decode<Pair<int, int>>("<P" + hint + "><a" + hint + ">1</a><b>2</b></P>"))) << world->message();
    // Without the schema instance namespace this is an attribute like any other, and the type has
    // none of that name.
    EXPECT_THAT((refusal<Pair<int, int>>("<P schemaLocation='x'/>")), HasSubstr("0229S"));

    // Kept as an addition, it would go by no other rules.
    struct Growing
    {
        std::uint8_t present;
        int a;
        UnknownAdditions unknown;
    };
    start(t.sequence<Growing>("G", {t.field("a", number, &Growing::a), t.more(), t.unknown(&Growing::unknown).optional(0x80)}));
    const auto growing = decode<Growing>("<G" + hint + "><a>1</a></G>");
    ASSERT_TRUE(growing) << world->message();
    // The bit 0x80 stands for the unknown additions. It would be set if the hint had been stored
    // as one.
    EXPECT_EQ(growing->present, 0);
}

TEST_F(ExerDecodeCall, ADeferredValueKeepsItsOwnElement)
{
    using Deferring = Pair<VyrOpenTypeValue, int>;
    // The type is called N on its own, but as a field its element is called a. The kept encoding
    // must have the name from the document.
    start(pair<VyrOpenTypeValue, int>(t, t.deferred(number.named("N").as<int>()), number));
    const auto value = decode<Deferring>("<P><a>5</a><b>1</b></P>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(std::string_view(static_cast<const char*>(static_cast<const void*>(value->a.encoding)), value->a.length),
              "<a>5</a>");

    // The same World and document now give a decoded value in place of the encoding.
    vyrSetDecodingFlags(&*world, IGNORE_DEFER_DECODING);
    const auto atOnce = decode<Deferring>("<P><a>5</a><b>1</b></P>");
    ASSERT_TRUE(atOnce) << world->message();
    EXPECT_EQ(*static_cast<const int*>(atOnce->a.decoded), 5);
}

TEST_F(ExerDecodeCall, AnUnknownAlternativeInAListTakesOnlyItsOwnElement)
{
    using Item = Either<int, int>;
    start(t.sequenceOf(t.choice<Item>("E", {t.field("x", number, &Item::x), t.more()})).named("L").as<Counted<Item>>());
    const auto value = decode<Counted<Item>>("<L><new>1</new><x>2</x></L>");
    ASSERT_TRUE(value) << world->message();
    // Two items show that the unknown element ended at its own end tag. Had it taken more, <x>
    // would be missing. The choice 0 marks the alternative that isn't known.
    ASSERT_EQ(value->count, 2u);
    EXPECT_EQ(value->elements[0].choice, 0);
    EXPECT_EQ(value->elements[1].x, 2);
}

TEST_F(ExerDecodeCall, FailedAttemptsLeaveNoTraceInTheWorld)
{
    using Union = Either<int, Text>;
    // "5x" begins like an integer but isn't one, so each item fails in the first alternative and
    // is then accepted as text. That makes 200 failed attempts in one decode.
    World& w = start(t.sequenceOf(either<int, Text>(t, number, utf8).useUnion()).list().named("L").as<Counted<Union>>());
    vyrSetDecodingFlags(&w, NOCONSTRAIN);
    // Copies the VyrGlobal part of the World, to compare its flags and memory manager after the
    // decode.
    const VyrGlobal before = w;
    const auto value = decode<Counted<Union>>("<L>" + repeated("5x ", 200) + "</L>"); // more than the nesting limit
    ASSERT_TRUE(value) << w.message();
    EXPECT_EQ(value->count, 200u);
    EXPECT_EQ(w.message(), "");
    EXPECT_EQ(w.decFlags, before.decFlags);
    EXPECT_EQ(w.memMgr, before.memMgr);
}

TEST_F(ExerDecodeCall, FailedAttemptsTakeNoRoomInTheCallersArea)
{
    using Union = Either<Text, Text>;
    t.flags(VYR_TABLE_CONSTRAINTS);
    // "aaaaaaab" meets a forbidden letter only at its end, after seven that fit, so the first
    // alternative fails late and the second takes it. "aaaaaaaa" stays with the first.
    World& w = start(
        t.sequenceOf(either<Text, Text>(t, t.ia5String().from("a"), utf8).useUnion()).list().named("L").as<Counted<Union>>());
    std::string document = "<L>" + repeated("aaaaaaab aaaaaaaa ", 50) + "</L>";
    ASSERT_TRUE(decode<Counted<Union>>(document)) << w.message();

    // The size comes from the decode just done, so that one must succeed first.
    const std::uint32_t needed = w.decLength;
    // The division rounds down, hence the one element more. The element type gives the area an
    // alignment that suits any scalar type.
    std::vector<std::max_align_t> area(needed / sizeof(std::max_align_t) + 1);
    VyrBuf input{static_cast<std::uint32_t>(document.size()), reinterpret_cast<unsigned char*>(document.data())};
    void* value = area.data();
    // The limit is the exact need, not the rounded size of the area. If a failed attempt kept even
    // a little room, the last items would no longer fit.
    vyrSetDecodingLength(&w, needed);
    ASSERT_EQ(vyrDecode(&w, &pdu, &input, &value), 0) << w.message();
    ASSERT_EQ(value, area.data());
    const Union* const items = static_cast<const Counted<Union>*>(value)->elements;
    // The words alternate from index 0, so the even index 98 holds "aaaaaaab" and the odd index 99
    // holds "aaaaaaaa".
    EXPECT_EQ(items[98].choice, 2);
    EXPECT_EQ(items[99].choice, 1);
    EXPECT_EQ(textOf(items[99].x), "aaaaaaaa");
    // The characters too must lie inside the area, not only the items that point to them.
    EXPECT_LT(static_cast<const void*>(items[99].x.elements), area.data() + area.size());
    EXPECT_GT(static_cast<const void*>(items[99].x.elements), value);
}

// In an area the right candidate is decoded twice. The second time, too, it leaves unknown elements to what is around it.
TEST_F(ExerDecodeCall, TheCallersAreaTakesNoOtherDocuments)
{
    struct Extensible
    {
        std::uint8_t present;
        Text text;
    };
    using Choice = Either<Extensible, int>;
    // Both alternatives start with an element called same, so the name can't decide between them.
    // The content x is no integer, which leaves only this one.
    const Type extensible =
        t.sequence<Extensible>("E", {t.field("a", utf8.xmlName("same"), &Extensible::text), t.more()}).untagged();
    World& w = start(pair<Choice, int>(t, either<Extensible, int>(t, extensible, number.xmlName("same")).untagged(), number));
    for (const std::string element : {"", "<new/>"}) {
        std::string document = "<P><same>x</same>" + element + "<b>5</b></P>";
        // The decode without an area sets the expected result, be it success or an error code. The
        // one with an area must agree with it for both documents.
        const int code = decode<Pair<Choice, int>>(document) ? 0 : w.code();

        std::vector<std::max_align_t> area(100);
        VyrBuf input{static_cast<std::uint32_t>(document.size()), reinterpret_cast<unsigned char*>(document.data())};
        void* value = area.data();
        vyrSetDecodingLength(&w, static_cast<std::uint32_t>(area.size() * sizeof(std::max_align_t)));
        EXPECT_EQ(vyrDecode(&w, &pdu, &input, &value), code) << document << w.message();
    }
}

// The contents are decoded, and their encoding is held for the checker, before the candidate fails.
TEST_F(ExerDecodeCall, FailedAttemptsGiveTheirShareOfTheMemoryLimitBack)
{
    using First = Pair<Contained<OctetString>, int>;
    using Second = Pair<Varying<std::uint8_t, 1>, Text>;
    using Item = Either<First, Second>;
    t.flags(VYR_TABLE_CONSTRAINTS);
    // The contents are BER inside an octet string: 04 is the tag, 82 announces two octets of
    // length, and 1000 in hexadecimal is 4096 octets of value.
    const Type contained = t.containing(t.octetString(), t.octetString().named("O").as<OctetString>(), VYR_BER);
    const Type first = pair<Contained<OctetString>, int>(t, contained, number);
    const Type second = pair<Varying<std::uint8_t, 1>, Text>(t, t.octetString().size(0, 1).extensible(), utf8);
    World& w =
        start(t.sequenceOf(either<First, Second>(t, first.xmlName("i"), second.xmlName("i"))).named("L").as<Counted<Item>>());
    vyrSetDecodingFlags(&w, RESTRAIN);
    // One item carries 4100 octets of encoding, so 40 of them come to 164,000. The limit of 20,000
    // holds only if each failed attempt gives back what it was charged.
    vyrSetDecodingLength(&w, 20'000);
    const auto value =
        decode<Counted<Item>>("<L>" + repeated("<i><a>04821000" + repeated("00", 0x1000) + "</a><b>x</b></i>", 40) + "</L>");
    ASSERT_TRUE(value) << w.message();
    EXPECT_EQ(value->elements[39].choice, 2);
}

// The first alternative has no room for the element. The second has, and the value takes far less than the limit.
TEST_F(ExerDecodeCall, AMemoryLimitDoesNotEndTheSearchForAnAlternative)
{
    using Room = Varying<char, 12>;
    using Choice = Either<Room, Text>;
    // Both alternatives accept the element e. The first would keep it with its tags, which makes
    // 17 characters for a room of 12. The second needs only the 10 characters inside.
    World& w = start(either<Room, Text>(t, utf8.anyElement(), utf8.xmlName("e")));
    vyrSetDecodingFlags(&w, RESTRAIN);
    vyrSetDecodingLength(&w, 100'000);
    const auto value = decode<Choice>("<E><e>0123456789</e></E>");
    ASSERT_TRUE(value) << w.message();
    EXPECT_EQ(value->choice, 2);

    // Now the text itself is ten times the limit, so no alternative can help and the error about
    // memory must come through.
    vyrSetDecodingLength(&w, 1000);
    EXPECT_THAT(refusal<Choice>("<E><e>" + std::string(10'000, 'a') + "</e></E>"), HasSubstr("0001S"));
}

// ---- Hostile documents ----

TEST_F(ExerDecodeCall, EntitiesEndAtTheBudget)
{
    start(utf8.named("S").as<Text>());
    // Each level repeats the one below ten times. With 1000 octets in e0, e6 stands for 1000 *
    // 10^6, a thousand million octets.
    std::string laughs = "<!DOCTYPE S [<!ENTITY e0 '" + std::string(1000, 'a') + "'>";
    for (int level = 1; level <= 6; ++level)
        laughs += "<!ENTITY e" + std::to_string(level) + " '" + repeated("&e" + std::to_string(level - 1) + ";", 10) + "'>";
    EXPECT_THAT(refusal<Text>(laughs + "]><S>&e6;</S>"), HasSubstr("0197S"));
    // The same without nesting: 20,000 octets referred to 100,000 times make two thousand million.
    // A limit on the depth of entities alone would let this pass.
    EXPECT_THAT(
        refusal<Text>("<!DOCTYPE S [<!ENTITY e '" + std::string(20'000, 'a') + "'>]><S>" + repeated("&e;", 100'000) + "</S>"),
        HasSubstr("0197S"));
    EXPECT_THAT(refusal<Text>("<!DOCTYPE S [<!ENTITY e SYSTEM 'file:///etc/passwd'>]><S>&e;</S>"), HasSubstr("0198S"));
}

// The table describes only the number. The room makes each record large, so that an element of
// four characters, <r/>, costs well over 240 octets of memory.
struct Record
{
    std::uint8_t present;
    int number;
    char room[240];
};

// Some hundred octets that stand for millions of elements.
TEST_F(ExerDecodeCall, EntitiesBuyLittleMemory)
{
    using Records = Counted<Record>;
    using Words = Counted<Varying<char, 240>>;
    const Type record = t.sequence<Record>("r", {t.field("n", number, &Record::number).optional(0x80)});
    const Type records = t.sequenceOf(record).named("L").as<Records>();
    const Type words = t.sequenceOf(t.ia5String()).list().named("L").as<Words>();
    // The entity e0 holds ten items and each further level multiplies by ten, so the list has
    // 10^levels items: a million for 6 and 1000 for 3.
    const auto document = [](std::string_view item, int levels) {
        std::string entities = "<!DOCTYPE L [<!ENTITY e0 '" + repeated(item, 10) + "'>";
        for (int level = 1; level < levels; ++level)
            entities +=
                "<!ENTITY e" + std::to_string(level) + " '" + repeated("&e" + std::to_string(level - 1) + ";", 10) + "'>";
        return entities + "]><L>&e" + std::to_string(levels - 1) + ";</L>";
    };
    for (const auto& [type, item] : {std::pair{records, "<r/>"}, {words, "a "}}) {
        // The meter belongs to the World that start() has just built, and ends with this round
        // before the next start() replaces that World.
        const HeapUse heap{start(type)};
        EXPECT_THAT(refusal<Records>(document(item, 6)), HasSubstr("0197S"));
        // A million items would need more than 240 million octets, so the refusal has to come long
        // before the list is complete.
        EXPECT_LT(heap.most(), 8'000'000u);
        const auto few = decode<Records>(document(item, 3));
        ASSERT_TRUE(few) << world->message();
        EXPECT_EQ(few->count, 1000u);
    }

    // What is not made of entities is not counted.
    start(records);
    EXPECT_TRUE(decode<Records>("<!DOCTYPE L [<!ENTITY e ' '>]><L>&e;" + repeated("<r/>", 20'000) + "</L>"))
        << world->message();
}

TEST_F(ExerDecodeCall, ARestrainedDecodeDoesNotGatherALongText)
{
    World& w = start(utf8.named("S").as<Text>());
    // The text is 30 million octets long after expansion, from a document of about 19,000.
    const std::string document =
        "<!DOCTYPE S [<!ENTITY e '" + std::string(10'000, 'a') + "'>]><S>" + repeated("&e;", 3000) + "</S>";
    vyrSetDecodingFlags(&w, RESTRAIN);
    vyrSetDecodingLength(&w, 1000);
    const HeapUse heap{w};
    EXPECT_THAT(refusal<Text>(document), HasSubstr("0001S"));
    // The error alone would also appear if the whole text were collected first and measured
    // afterwards. The peak of the heap shows that the decode stops early.
    EXPECT_LT(heap.most(), 500'000u);
}

TEST_F(ExerDecodeCall, ManyAttributesDeclarationsAndOpenTags)
{
    using Wild = Pair<Counted<Text>, Counted<Text>>;
    start(
        pair<Counted<Text>, Counted<Text>>(t, t.sequenceOf(utf8).anyAttributes(), t.sequenceOf(utf8.anyElement()).untagged()));
    // All names differ, so a check for duplicates has to look at each of them. Comparing every
    // pair would take some five thousand million steps.
    const auto value = decode<Wild>("<P" + numbered(" a", "=''", 100'000) + "/>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->a.count, 100'000u);

    const std::string declarations = "<P" + numbered(" xmlns:p", "='urn:x'", 100'000) + ">";
    EXPECT_TRUE(decode<Wild>(declarations + "<e/></P>")) << world->message();
    // If each of the 100,000 elements took a copy of the declaration with its 100,000 octets, the
    // result would have ten thousand million octets.
    EXPECT_THAT(refusal<Wild>("<P xmlns:p='urn:" + std::string(100'000, 'x') + "'>" + repeated("<e/>", 100'000) + "</P>"),
                HasSubstr("0197S"));
    // Here the attributes repeat the long namespace instead, 10,000 times for one declaration.
    EXPECT_THAT(refusal<Wild>("<P xmlns:p='urn:" + std::string(100'000, 'x') + "'" + numbered(" p:a", "=''", 10'000) + "/>"),
                HasSubstr("0197S"));
    EXPECT_THAT(refusal<Wild>("<P>" + repeated("<e>", 1'000'000)), HasSubstr("0081S"));
}

// Each unknown element must be able to stand alone, so it takes the declarations that it uses.
TEST_F(ExerDecodeCall, NamespacesOfWhatIsUnknownBuyLittleMemory)
{
    struct Order
    {
        int number;
        UnknownAdditions* more;
    };
    start(t.sequence<Order>("O", {t.field("n", number, &Order::number), t.more(), t.unknown(&Order::more)}));
    const std::string longName = "='urn:" + std::string(10'000, 'x') + "'";
    // In the first document 4000 elements could each take 1000 declarations, though they use none.
    // In the second and third, 3000 elements and 2000 attributes could each take a namespace of
    // 10,000 octets.
    const std::string documents[] = {
        "<O" + numbered(" xmlns:p", "='u'", 1000) + "><n>1</n>" + repeated("<a/>", 4000) + "</O>",
        "<O xmlns:p" + longName + "><n>1</n>" + repeated("<p:a/>", 3000) + "</O>",
        "<O xmlns:p" + longName + numbered(" p:a", "=''", 2000) + "><n>1</n></O>",
    };
    for (const std::string& document : documents) {
        const HeapUse heap{*world};
        // The result is ignored, since the bound on memory holds for accepted and refused
        // documents alike.
        decode<Order>(document);
        // The second document has about 28,000 octets, which allows some 5.2 million. A copy of
        // the namespace for each element would take 30 million.
        EXPECT_LT(heap.most(), (1 << 20) + 150 * document.size()) << document.substr(0, 20);
    }
    EXPECT_TRUE(decode<Order>(documents[0])) << world->message();

    // Short elements with the longest names that are common.
    const std::string common = "<O xmlns:p='urn:" + std::string(96, 'x') + "'><n>1</n>" + repeated("<p:a/>", 50'000) + "</O>";
    // A namespace of 100 characters for 50,000 elements makes five million octets from a document
    // of about 300,000. That is still ordinary use and must pass.
    EXPECT_TRUE(decode<Order>(common)) << world->message();
}

TEST_F(ExerDecodeCall, QNamesDoNotMultiplyALongNamespace)
{
    using Name = Pair<char*, char*>;
    const Type qname = t.sequence<Name>("Q", {t.field("uri", utf8, &Name::a).optional(), t.field("name", utf8, &Name::b)});
    // Each name has a URI string of its own, so 2000 items with a namespace of 100,000 octets
    // would take 200 million.
    start(t.sequenceOf(qname.useQName()).list().named("L").as<Counted<Name>>());
    const std::string document = "<L xmlns:p='urn:" + std::string(100'000, 'x') + "'>" + repeated("p:a ", 2000) + "</L>";
    EXPECT_THAT(refusal<Counted<Name>>(document), HasSubstr("0197S"));
}

// The union holds a pointer for a branch, so the type can contain itself. The choice is 1 for
// left, 2 for right and 3 for leaf.
struct Tree
{
    std::uint16_t choice;
    union
    {
        Tree* left;
        Tree* right;
        int leaf;
    };
};

TEST_F(ExerDecodeCall, AmbiguousNestingEndsAtTheBudget)
{
    // The choice must exist before its fields, because two of them refer to it.
    const Type tree = t.choice<Tree>("Tree");
    // Both branches are called n, so each <n> can be read in two ways and a document with n levels
    // has 2^n readings.
    tree.fields({t.field("left", tree.xmlName("n"), &Tree::left), t.field("right", tree.xmlName("n"), &Tree::right),
                 t.field("leaf", number, &Tree::leaf)});
    start(tree);
    const auto nested = [](std::size_t depth, const std::string& leaf) {
        return "<Tree>" + repeated("<n>", depth) + "<leaf>" + leaf + "</leaf>" + repeated("</n>", depth) + "</Tree>";
    };
    // With a valid leaf the first reading succeeds at every level. A depth of 63 is the last that
    // passes, so the stack is measured there.
    EXPECT_LT(stackUsedBy([&] { EXPECT_TRUE(decode<Tree>(nested(63, "1"))) << world->message(); }), stackBudget);
    EXPECT_THAT(refusal<Tree>(nested(64, "1")), HasSubstr("0185E"));
    // The wrong leaf makes every reading fail, and 2^60 of them could never be tried. The error of
    // the leaf itself comes back because a failure at the same place is remembered and not
    // repeated.
    EXPECT_THAT(refusal<Tree>(nested(60, "x")), HasSubstr("0155E"));
    // What failed inside of an entity is not remembered.
    const std::string inEntity = repeated("<n>", 60) + "<leaf>x</leaf>" + repeated("</n>", 60);
    EXPECT_THAT(refusal<Tree>("<!DOCTYPE Tree [<!ENTITY e '" + inEntity + "'>]><Tree>&e;</Tree>"), HasSubstr("0197S"));
}

// Each reading allocates a block before it fails. In an entity there are 2^n of them.
TEST_F(ExerDecodeCall, ASmallDocumentBuysFewFailedAttempts)
{
    const Type tree = t.choice<Tree>("Tree");
    tree.fields({t.field("left", tree.xmlName("n"), &Tree::left), t.field("right", tree.xmlName("n"), &Tree::right),
                 t.field("leaf", number, &Tree::leaf)});
    World& w = start(tree);
    // Static, because a lambda that captures nothing can still reach it, and only such a lambda
    // converts to the function pointer wanted here.
    static long blocks;
    vyrSetUserMallocFreeRealloc(
        &w, [](VyrGlobal*, std::size_t size) { return ++blocks, std::malloc(size); },
        [](VyrGlobal*, void* block) { std::free(block); }, nullptr);
    const auto nested = [](std::size_t depth, const std::string& leaf) {
        return repeated("<n>", depth) + "<leaf>" + leaf + "x</leaf>" + repeated("</n>", depth);
    };
    // The second leaf has 5000 spaces before its x, so each attempt reads far more octets. Fewer
    // attempts may then be made, hence the lower bound. Without a budget there would be 2^20,
    // about a million.
    for (const auto& [leaf, most] : {std::pair{std::string{}, 20'000}, {std::string(5000, ' '), 2000}}) {
        blocks = 0;
        EXPECT_THAT(refusal<Tree>("<!DOCTYPE Tree [<!ENTITY e '" + nested(20, leaf) + "'>]><Tree>&e;</Tree>"),
                    HasSubstr("0197S"));
        EXPECT_LT(blocks, most);
        blocks = 0;
        // The same nesting outside of an entity: failures are remembered, so the true error is
        // reported after few allocations.
        EXPECT_THAT(refusal<Tree>("<Tree>" + nested(20, leaf) + "</Tree>"), HasSubstr("0155E"));
        EXPECT_LT(blocks, 1000);
    }
}

// Here the attempts that fail are many, but each has octets of its own.
TEST_F(ExerDecodeCall, TheBudgetOfAttemptsGrowsWithTheDocument)
{
    using Union = Either<int, Text>;
    using List = Counted<Union>;
    // Both alternatives of the outer choice are this list under the same name, so the attempts for
    // the items run inside an attempt for the list.
    const Type list = t.sequenceOf(either<int, Text>(t, number, utf8).useUnion()).list().xmlName("l");
    start(either<List, List>(t, list, list));
    const auto value = decode<Either<List, List>>("<E><l>" + repeated("5x ", 30'000) + "</l></E>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 1);
    // The 30,000 failed attempts at an integer have three octets each in the document, and must
    // not use up the budget.
    EXPECT_EQ(value->x.count, 30'000u);
}

// No attempt stands inside another one here, but a million items come from some hundred octets. A word in BASE64 that stands
// for no UTF-8 takes an attempt to refuse.
TEST_F(ExerDecodeCall, EntitiesBuyNoFailedAttempts)
{
    using List = Counted<Either<Text, Text>>;
    // "true" is valid BASE64 for the octets B6 BB 9E. B6 can't begin a character in UTF-8, so the
    // first alternative fails only after decoding, and the second takes the word as it stands.
    const Type word = either<Text, Text>(t, utf8.base64(), utf8).useUnion();
    World& w = start(t.sequenceOf(word).list().named("L").as<List>());
    static long blocks;
    vyrSetUserMallocFreeRealloc(
        &w, [](VyrGlobal*, std::size_t size) { return ++blocks, std::malloc(size); },
        [](VyrGlobal*, void* block) { std::free(block); }, nullptr);
    // There are 100 words in e0 and ten times as many at each level: 1000 in e1, which is
    // accepted, and a million in e4.
    std::string entities = "<!DOCTYPE L [<!ENTITY e0 '" + repeated("true ", 100) + "'>";
    for (int level = 1; level <= 4; ++level)
        entities += "<!ENTITY e" + std::to_string(level) + " '" + repeated("&e" + std::to_string(level - 1) + ";", 10) + "'>";

    const auto few = decode<List>(entities + "]><L>&e1;</L>");
    ASSERT_TRUE(few) << w.message();
    EXPECT_EQ(few->count, 1000u);
    EXPECT_THAT(refusal<List>(entities + "]><L>&e4;</L>"), HasSubstr("0197S"));
    // The count covers both decodes, since it isn't set back between them.
    EXPECT_LT(blocks, 20'000);
}

// Each attempt meets open types whose key comes behind them.
TEST_F(ExerDecodeCall, FailedAttemptsLeaveNoOpenTypesWaiting)
{
    using Keyed = Pair<VyrOpenTypeValue, int>;
    using Leaf = Pair<Counted<Keyed>, int>;
    using Word = Pair<Counted<Keyed>, Text>;
    struct Node
    {
        std::uint16_t choice;
        union
        {
            Node* left;
            Node* right;
            Leaf leaf;
            Word word;
        };
    };
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    const KeyedType object{7, static_cast<std::uint16_t>(t.requirePdu(number.named("N").as<int>()))};
    const ObjectSet set = keyedTypes(t, {&object});
    const Type keyed = t.sequence<Keyed>("K"), node = t.choice<Node>("Node");
    // The type of a is selected by the key in b, which comes later in the document. Until b is
    // read, a has to wait undecoded.
    keyed.fields({t.field("a", t.openType().constrained(selectedBy(set, "Type", {{keyed, "b", "key"}})), &Keyed::a),
                  t.field("b", number, &Keyed::b)});
    const Type items = t.sequenceOf(keyed);
    // Leaf and word share the element name leaf and differ only in their last field. The 100 keyed
    // items are therefore read in full before the first of the two can fail.
    node.fields({t.field("left", node.xmlName("n"), &Node::left), t.field("right", node.xmlName("n"), &Node::right),
                 t.field("leaf", pair<Counted<Keyed>, int>(t, items, number), &Node::leaf),
                 t.field("word", pair<Counted<Keyed>, Text>(t, items, utf8).xmlName("leaf"), &Node::word)});
    World& w = start(node);
    static constexpr std::uint16_t closed[1] = {};
    vyrInitObjectSetInfo(&w, closed);
    vyrSetDecodingFlags(&w, AUTOMATIC_ENCDEC);
    const auto document = [](std::size_t depth, const std::string& last) {
        return "<Node>" + repeated("<n>", depth) + "<leaf><a>" + repeated("<K><a><N>5</N></a><b>7</b></K>", 100) + "</a>" +
               last + "</leaf>" + repeated("</n>", depth) + "</Node>";
    };
    {
        // The x is no integer, so leaf fails at its end and word, the fourth alternative, reads
        // the items again. Each open type must then be resolved in the value that is returned.
        const auto value = decode<Node>(document(0, "<b>x</b>"));
        ASSERT_TRUE(value) << w.message();
        ASSERT_EQ(value->choice, 4);
        for (const Keyed& item : std::span{value->word.a.elements, value->word.a.count}) {
            ASSERT_NE(item.a.decoded, nullptr);
            EXPECT_EQ(*static_cast<const int*>(item.a.decoded), 5);
        }
    }
    const HeapUse heap{w};
    // Without the last element neither leaf nor word can succeed. Seven levels allow 2^7 = 128
    // readings, each with two alternatives of 100 open types, so entries left behind by failures
    // would soon show in the heap.
    EXPECT_THAT(refusal<Node>(document(7, "")), HasSubstr("0049E"));
    EXPECT_LT(heap.most(), 500'000u);
}

TEST_F(ExerDecodeCall, TypesThatBeginWithThemselvesEndAtTheNestingLimit)
{
    // Neither branch has a tag of its own, so trying one starts the same type again at the same
    // octet. No input is used up, and only the nesting limit can end this.
    const Type untagged = t.choice<Tree>("Untagged"), ofUnions = t.choice<Tree>("Union");
    untagged.fields({t.field("left", untagged.untagged(), &Tree::left), t.field("right", untagged.untagged(), &Tree::right),
                     t.field("leaf", number, &Tree::leaf)});
    ofUnions.fields({t.field("left", ofUnions.useUnion(), &Tree::left), t.field("right", ofUnions.useUnion(), &Tree::right),
                     t.field("leaf", number, &Tree::leaf)});
    // Added before start(), because the World is built from the finished table.
    const int unionPdu = t.requirePdu(ofUnions.useUnion());
    start(untagged);
    // No alternative can begin with this element, so it is refused without going down.
    EXPECT_THAT(refusal<Tree>("<Untagged><other/></Untagged>"), HasSubstr("0157E"));
    // The leaf would fit, but the branches come first and lead to the limit. That error ends the
    // decode, and the stack must suffice for the full depth.
    EXPECT_LT(stackUsedBy([&] { EXPECT_THAT(refusal<Tree>("<Untagged><leaf>1</leaf></Untagged>"), HasSubstr("0185E")); }),
              stackBudget);
    // Switches to the other type in the same World.
    pdu = unionPdu;
    EXPECT_LT(stackUsedBy([&] { EXPECT_THAT(refusal<Tree>("<Union>1</Union>"), HasSubstr("0185E")); }), stackBudget);
}

} // namespace
} // namespace vyr::test

// What a call of the E-XER decoder does with its arguments and flags, and with documents that are made to do harm.
#include <gmock/gmock.h>

#include "tests/support/heap_use.hpp"
#include "tests/support/stack_use.hpp"
#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using testing::HasSubstr;

std::string repeated(std::string_view text, std::size_t count)
{
    std::string all;
    while (count-- != 0) all += text;
    return all;
}

// With the number of each repetition between its two parts.
std::string numbered(std::string_view before, std::string_view after, std::size_t count)
{
    std::string all;
    while (count-- != 0) all.append(before).append(std::to_string(count)).append(after);
    return all;
}

class ExerDecodeCall : public testing::Test
{
protected:
    ExerDecodeCall() { t.automaticTags(); }

    World& start(const Type& type)
    {
        pdu = t.requirePdu(type);
        return world.emplace(t, linkOf(rulesNamed("E-XER"), t));
    }

    template <class T>
    Decoded<T> decode(const std::string& document)
    {
        return world->decode<T>(VYR_EXER, Octets{document.data(), document.size()}, pdu);
    }

    template <class T>
    std::string refusal(const std::string& document)
    {
        return decode<T>(document) ? "accepted" : world->message();
    }

    TableBuilder t;
    const Type number = t.integer(), utf8 = t.utf8String();
    std::optional<World> world;
    int pdu = 0;
};

TEST_F(ExerDecodeCall, FindsThePduByItsRootElementAndLeavesWhatFollows)
{
    t.pdu(number.named("N").as<int>()).pdu(number.named("N").inNamespace("urn:n", "n").as<int>());
    t.exer().flags = VYR_EXER_SEARCH_ROOT_NAMES;
    World& w = start(utf8.named("S").as<Text>());
    vyrSetEncodingRules(&w, VYR_EXER);
    const auto identify = [&](std::string document) {
        VyrBuf input{static_cast<std::uint32_t>(document.size()), reinterpret_cast<unsigned char*>(document.data())};
        void* value = nullptr;
        int found = 0;
        if (vyrDecode(&w, &found, &input, &value) != 0) return -1;
        vyrFreePDU(&w, found, value);
        return found;
    };
    EXPECT_EQ(identify("<x:N xmlns:x='urn:n'>5</x:N>"), 2);
    EXPECT_EQ(identify("<N>5</N><next"), 1);
    EXPECT_EQ(vyrGetBytesReadByDecoder(&w), 8u);
    EXPECT_EQ(identify("<M/>"), -1);
    EXPECT_THAT(w.message(), HasSubstr("0152E: Unrecognized or ambiguous PDU name: 'M'"));
}

TEST_F(ExerDecodeCall, AKindWithoutRoutineIsNotSupported)
{
    World& w = start(number.named("N").as<int>());
    vyrLink_DExer(&w, static_cast<const VyrExerTable*>(w.block->exerTable), 0, nullptr, nullptr, 0, nullptr, nullptr);
    EXPECT_THAT(refusal<int>("<N>5</N>"), HasSubstr("0002S"));
    EXPECT_EQ(w.code(), 25);
}

TEST_F(ExerDecodeCall, KeepsContentsEncodedOnRequest)
{
    World& w = start(t.containing(t.bitString(), number.named("N").as<int>()).named("V").as<Contained<int>>());
    vyrSetInternalFlags(&w, VYR_API_KEEP_CONTAINED);
    for (const std::string space : {"", "\n"}) {
        const auto value = decode<Contained<int>>("<V>" + space + "<N>5</N></V>");
        ASSERT_TRUE(value) << w.message();
        EXPECT_EQ(value->encoded.count, 64u);
        EXPECT_EQ(std::string_view(reinterpret_cast<char*>(value->encoded.elements), 8), "<N>5</N>");
        EXPECT_EQ(value->decoded, nullptr);
    }
}

TEST_F(ExerDecodeCall, CopiesAnElementAsItStandsWhereTheTableAllows)
{
    using Holder = Pair<int, Text>;
    start(pair<int, Text>(t, number, utf8.anyElement().withExerFlags(0, VYR_EXER_RAW_COPY)));
    const std::string element = "<e  b='2' a='&x;' >t</e >";
    EXPECT_EQ(textOf(decode<Holder>("<P xmlns:o='urn:o'><a>1</a><e  b='2' >t</e ></P>")->b), "<e  b='2' >t</e >");
    EXPECT_EQ(textOf(decode<Holder>("<!DOCTYPE P [<!ENTITY x '1'>]><P><a>1</a>" + element + "</P>")->b),
              R"(<e b="2" a="1">t</e>)");
}

TEST_F(ExerDecodeCall, ADeferredValueKeepsItsOwnElement)
{
    using Deferring = Pair<VyrOpenTypeValue, int>;
    start(pair<VyrOpenTypeValue, int>(t, t.deferred(number.named("N").as<int>()), number));
    const auto value = decode<Deferring>("<P><a>5</a><b>1</b></P>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(std::string_view(static_cast<const char*>(static_cast<const void*>(value->a.encoding)), value->a.length),
              "<a>5</a>");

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
    ASSERT_EQ(value->count, 2u);
    EXPECT_EQ(value->elements[0].choice, 0);
    EXPECT_EQ(value->elements[1].x, 2);
}

TEST_F(ExerDecodeCall, FailedAttemptsLeaveNoTraceInTheWorld)
{
    using Union = Either<int, Text>;
    World& w = start(t.sequenceOf(either<int, Text>(t, number, utf8).useUnion()).list().named("L").as<Counted<Union>>());
    vyrSetDecodingFlags(&w, NOCONSTRAIN);
    const VyrGlobal before = w;
    const auto value = decode<Counted<Union>>("<L>" + repeated("5x ", 200) + "</L>"); // more than the nesting limit
    ASSERT_TRUE(value) << w.message();
    EXPECT_EQ(value->count, 200u);
    EXPECT_EQ(w.message(), "");
    EXPECT_EQ(w.decFlags, before.decFlags);
    EXPECT_EQ(w.memMgr, before.memMgr);
}

// ---- Hostile documents ----

TEST_F(ExerDecodeCall, EntitiesEndAtTheBudget)
{
    start(utf8.named("S").as<Text>());
    std::string laughs = "<!DOCTYPE S [<!ENTITY e0 '" + std::string(1000, 'a') + "'>";
    for (int level = 1; level <= 6; ++level)
        laughs += "<!ENTITY e" + std::to_string(level) + " '" + repeated("&e" + std::to_string(level - 1) + ";", 10) + "'>";
    EXPECT_THAT(refusal<Text>(laughs + "]><S>&e6;</S>"), HasSubstr("0197S"));
    EXPECT_THAT(
        refusal<Text>("<!DOCTYPE S [<!ENTITY e '" + std::string(20'000, 'a') + "'>]><S>" + repeated("&e;", 100'000) + "</S>"),
        HasSubstr("0197S"));
    EXPECT_THAT(refusal<Text>("<!DOCTYPE S [<!ENTITY e SYSTEM 'file:///etc/passwd'>]><S>&e;</S>"), HasSubstr("0198S"));
}

TEST_F(ExerDecodeCall, ARestrainedDecodeDoesNotGatherALongText)
{
    World& w = start(utf8.named("S").as<Text>());
    const std::string document =
        "<!DOCTYPE S [<!ENTITY e '" + std::string(10'000, 'a') + "'>]><S>" + repeated("&e;", 3000) + "</S>";
    vyrSetDecodingFlags(&w, RESTRAIN);
    vyrSetDecodingLength(&w, 1000);
    const HeapUse heap{w};
    EXPECT_THAT(refusal<Text>(document), HasSubstr("0001S"));
    EXPECT_LT(heap.most(), 500'000u);
}

TEST_F(ExerDecodeCall, ManyAttributesDeclarationsAndOpenTags)
{
    using Wild = Pair<Counted<Text>, Counted<Text>>;
    start(
        pair<Counted<Text>, Counted<Text>>(t, t.sequenceOf(utf8).anyAttributes(), t.sequenceOf(utf8.anyElement()).untagged()));
    const auto value = decode<Wild>("<P" + numbered(" a", "=''", 100'000) + "/>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->a.count, 100'000u);

    const std::string declarations = "<P" + numbered(" xmlns:p", "='urn:x'", 100'000) + ">";
    EXPECT_TRUE(decode<Wild>(declarations + "<e/></P>")) << world->message();
    EXPECT_THAT(refusal<Wild>("<P xmlns:p='urn:" + std::string(100'000, 'x') + "'>" + repeated("<e/>", 100'000) + "</P>"),
                HasSubstr("0197S"));
    EXPECT_THAT(refusal<Wild>("<P xmlns:p='urn:" + std::string(100'000, 'x') + "'" + numbered(" p:a", "=''", 10'000) + "/>"),
                HasSubstr("0197S"));
    EXPECT_THAT(refusal<Wild>("<P>" + repeated("<e>", 1'000'000)), HasSubstr("0081S"));
}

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
    const Type tree = t.choice<Tree>("Tree");
    tree.fields({t.field("left", tree.xmlName("n"), &Tree::left), t.field("right", tree.xmlName("n"), &Tree::right),
                 t.field("leaf", number, &Tree::leaf)});
    start(tree);
    const auto nested = [](std::size_t depth, const std::string& leaf) {
        return "<Tree>" + repeated("<n>", depth) + "<leaf>" + leaf + "</leaf>" + repeated("</n>", depth) + "</Tree>";
    };
    EXPECT_LT(stackUsedBy([&] { EXPECT_TRUE(decode<Tree>(nested(63, "1"))) << world->message(); }), stackBudget);
    EXPECT_THAT(refusal<Tree>(nested(64, "1")), HasSubstr("0185E"));
    EXPECT_THAT(refusal<Tree>(nested(60, "x")), HasSubstr("0197S"));
}

TEST_F(ExerDecodeCall, TypesThatBeginWithThemselvesEndAtTheNestingLimit)
{
    const Type untagged = t.choice<Tree>("Untagged"), ofUnions = t.choice<Tree>("Union");
    untagged.fields({t.field("left", untagged.untagged(), &Tree::left), t.field("right", untagged.untagged(), &Tree::right),
                     t.field("leaf", number, &Tree::leaf)});
    ofUnions.fields({t.field("left", ofUnions.useUnion(), &Tree::left), t.field("right", ofUnions.useUnion(), &Tree::right),
                     t.field("leaf", number, &Tree::leaf)});
    const int unionPdu = t.requirePdu(ofUnions.useUnion());
    start(untagged);
    EXPECT_THAT(refusal<Tree>("<Untagged><other/></Untagged>"), HasSubstr("0157E"));
    EXPECT_LT(stackUsedBy([&] { EXPECT_THAT(refusal<Tree>("<Untagged><leaf>1</leaf></Untagged>"), HasSubstr("0185E")); }),
              stackBudget);
    pdu = unionPdu;
    EXPECT_LT(stackUsedBy([&] { EXPECT_THAT(refusal<Tree>("<Union>1</Union>"), HasSubstr("0185E")); }), stackBudget);
}

} // namespace
} // namespace vyr::test

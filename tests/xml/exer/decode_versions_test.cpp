// What an older version of a schema makes of the elements that a newer one has added, where UNTAGGED values share an element.
#include <gtest/gtest.h>

#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using Open = Either<int, int>;
using Opens = Counted<Open>;

class ExerVersions : public testing::Test
{
protected:
    // CHOICE {first INTEGER, second INTEGER, ...}
    Type tagged(const char* first, const char* second)
    {
        return t.choice<Open>(first, {t.field(first, number, &Open::x), t.field(second, number, &Open::y), t.more()});
    }
    Type growing(const char* first, const char* second) { return tagged(first, second).untagged(); }

    DecodeCases c;
    TableBuilder& t = c.types;
    const Type number = (t.automaticTags(), t.integer());
    const Type open = growing("x", "y");
    const Open one = firstOf<int, int>(1), unknown{};
};

// XML's repeated choice.
TEST_F(ExerVersions, AnItemOfAnUntaggedListMayBeANewAlternative)
{
    using Items = Pair<Opens, int*>;
    const Type list = t.sequenceOf(open).untagged();
    const auto items = [&](std::initializer_list<Field> fields) { return t.sequence<Items>("S").fields(fields); };
    const Field a = t.field("a", list, &Items::a), b = t.field("b", number, &Items::b).optional();
    const Type plain = items({a, b}), growing = items({a, b, t.more()});
    for (const Type& whole : {plain, growing, items({a, t.more(), t.more(), b})}) {
        c.accept("between others", whole, Items{c.list({one, unknown, one})}, "<x>1</x><new/><x>1</x>");
        c.accept("the first", whole, Items{c.list({unknown, one})}, "<new/><x>1</x>");
    }
    for (const Type& whole : {plain, growing})
        c.accept("the last", whole, Items{c.list({one, unknown}), c.keep(2)}, "<x>1</x><new/><b>2</b>");
    c.accept("alone", plain, Items{c.list({unknown})}, "<new/>");
    c.accept("what may be an addition is one", growing, Items{c.list({one})}, "<x>1</x><new/>");
    c.accept("also before the first item", growing, Items{}, "<new/>");
    const Type atLeastOne = pair<Opens, int>(t, t.sequenceOf(open).untagged().size(1, std::nullopt), number);
    c.accept("the only one", atLeastOne, Pair<Opens, int>{c.list({unknown}), 2}, "<new/><b>2</b>");

    const Type colours = t.sequenceOf(t.enumerated({{"red", 3}}, {{"green", 4}}).as<int>()).untagged();
    c.accept("an identifier", pair<Counted<int>, int>(t, colours, number),
             Pair<Counted<int>, int>{c.list({3, INT32_MAX, 4}), 2}, "<red/><blue/><green/><b>2</b>");
    c.accept("of bare items", pair<Opens, int>(t, t.sequenceOf(tagged("x", "y")).untagged(), number),
             Pair<Opens, int>{c.list({one, unknown}), 2}, "<x>1</x><new/><b>2</b>");
    c.run();
}

// Wherever a newer version may put additions, and whichever OPTIONAL components have come.
TEST_F(ExerVersions, AComponentThatMustComeMayBeANewAlternative)
{
    using Last = Pair<int, Open>;
    const std::initializer_list<Field> fields = {t.field("a", number, &Last::a), t.field("c", open, &Last::b)};
    const Type behindMarkers = t.sequence<Last>("M");
    behindMarkers.fields({t.more(), t.more(), *fields.begin(), *(fields.begin() + 1)});
    for (const Type& last : {t.sequence<Last>("S").fields(fields), behindMarkers})
        c.accept("behind another", last, Last{2, unknown}, "<a>2</a><new/>");

    // Without an element, the CHOICE is the empty list.
    using Empty = Either<Counted<int>, int>;
    struct Owner
    {
        Empty choice;
    };
    const Type list = t.sequenceOf(number, "n").untagged();
    const Type empty = t.choice<Empty>("E", {t.field("l", list, &Empty::x), t.field("z", number, &Empty::y), t.more()});
    c.accept("additions, if nothing must come",
             t.sequence<Owner>("O", {t.more(), t.more(), t.field("c", empty.untagged(), &Owner::choice)}),
             Owner{firstOf<Counted<int>, int>({})}, "<new/><newer/>");

    using Inner = Pair<int, int*>;
    using Outer = Pair<Inner, Open>;
    for (const Type& inner : {t.sequence<Inner>("I"), t.set<Inner>("J")}) {
        inner.fields({t.field("a", number, &Inner::a), t.field("b", number, &Inner::b).optional(), t.more()});
        const Type outer = pair<Inner, Open>(t, inner.untagged(), open);
        for (int* const b : {static_cast<int*>(nullptr), c.keep(3)}) {
            const std::string begin = b ? "<a>2</a><b>3</b>" : "<a>2</a>";
            c.accept("an addition before it", outer, Outer{{2, b}, one}, begin + "<new/><x>1</x>");
            c.accept("two", outer, Outer{{2, b}, one}, begin + "<new/><newer/><x>1</x>");
            c.accept("the alternative", outer, Outer{{2, b}, unknown}, begin + "<new/>");
        }
    }
    const Type set = t.set<Last>("T", {t.field("a", number, &Last::a), t.field("c", open, &Last::b), t.more()});
    c.refuse<Last>("an addition to a SET", set, "<a>2</a><new/>", "0149E");
    c.run();
}

// Of several possible places, the unknown element has one where the next known element may follow.
TEST_F(ExerVersions, TheNextKnownElementTellsThePlace)
{
    using Item = Pair<Open, int>;
    const Type item = t.sequence<Item>("I", {t.field("c", open, &Item::a), t.field("a", number, &Item::b), t.more()});
    const Type items = t.sequenceOf(item.untagged());
    c.accept("an item must begin with it", items, c.list<Item>({{one, 2}, {unknown, 3}}), "<x>1</x><a>2</a><new/><a>3</a>");
    c.accept("none can", items, c.list<Item>({{one, 2}}), "<x>1</x><a>2</a><new/>");

    using Maybe = Pair<int*, int*>;
    const Type maybe = t.sequence<Maybe>(
        "M", {t.field("a", number, &Maybe::a).optional(), t.field("b", number, &Maybe::b).optional(), t.more()});
    c.accept("an item must end with it", t.sequenceOf(maybe.untagged()), c.list<Maybe>({{c.keep(1)}, {nullptr, c.keep(2)}}),
             "<a>1</a><new/><b>2</b>");

    using Late = Pair<int, Open>;
    using Two = Pair<Late*, Open*>;
    const Type late = t.sequence<Late>("L", {t.field("a", number, &Late::a), t.field("p", growing("p", "q"), &Late::b)});
    const Type two =
        t.sequence<Two>("T", {t.field("l", late.untagged(), &Two::a).optional(), t.field("c", open, &Two::b).optional()});
    c.accept("a component that can't begin with it", two, Two{nullptr, c.keep(unknown)}, "<new/>");

    using Both = Pair<Open*, Open>;
    const Type both =
        t.sequence<Both>("B", {t.field("c", open, &Both::a).optional(), t.field("p", growing("p", "q"), &Both::b)});
    c.accept("the component before the one that must come", both, Both{c.keep(unknown), one}, "<new/><p>1</p>");
    c.accept("the one that must come", both, Both{nullptr, unknown}, "<new/>");

    using Groups = Pair<Item*, Maybe>;
    const Type rest = t.sequence<Maybe>("R", {t.field("d", number, &Maybe::a).optional(), t.more()});
    const Type groups = t.sequence<Groups>(
        "G", {t.field("i", item.untagged(), &Groups::a).optional(), t.field("r", rest.untagged(), &Groups::b)});
    c.accept("an extension, though a group may begin with it", groups, Groups{}, "<new/>");

    // Chapter ::= CHOICE {blocks SEQUENCE OF Block, summary INTEGER, ...}
    using Chapter = Either<Opens, int>;
    using Book = Pair<Chapter, int>;
    const Type chapter = t.choice<Chapter>("Chapter", {t.field("blocks", t.sequenceOf(open).untagged(), &Chapter::x),
                                                       t.field("z", number, &Chapter::y), t.more()});
    const Type book = pair<Chapter, int>(t, chapter.untagged(), number);
    const Chapter blocks = firstOf<Opens, int>(c.list({unknown, one}));
    c.accept("an extensible CHOICE has an alternative that may begin with it", book, Book{blocks, 2}, "<new/><x>1</x><b>2</b>");
    c.accept("also with an element of its own", chapter, blocks, "<new/><x>1</x>");
    c.accept("it is a new alternative", book, Book{{}, 2}, "<new/><b>2</b>");
    c.accept("the next item begins with the known one", t.sequenceOf(chapter.untagged()),
             c.list<Chapter>({{}, firstOf<Opens, int>(c.list({one}))}), "<new/><x>1</x>");

    using Payload = Pair<Open, char*>;
    const Type payload = pair<Open, char*>(t, growing("p", "q"), t.utf8String().anyElement()).untagged();
    using Last = Pair<Open, int>;
    c.accept("the alternative that knows it, though another has a wildcard",
             either<Payload, Last>(t, payload, pair<Open, int>(t, open, number).untagged()),
             secondOf<Payload>(Last{unknown, 2}), "<new/><b>2</b>");
    c.run();
}

// Not for those that the one before it knows.
TEST_F(ExerVersions, EachAlternativeLooksForItsOwnElements)
{
    struct Grown
    {
        int x;
        Open* open;
        int last;
    };
    const auto grown = [&](const Type& choice, const char* last) {
        return t
            .sequence<Grown>(last, {t.field("x", number, &Grown::x), t.field("o", choice, &Grown::open).optional(), t.more(),
                                    t.more(), t.field(last, number, &Grown::last)})
            .untagged();
    };
    c.accept("the second", either<Grown, Grown>(t, grown(growing("p", "q"), "w"), grown(growing("r", "s"), "y")),
             secondOf<Grown>(Grown{1, nullptr, 3}), "<x>1</x><new/><w>two</w><y>3</y>");
    c.run();
}

// An alternative may have grown by an element that another one has.
TEST_F(ExerVersions, AKnownElementIsNotDropped)
{
    using Inner = Pair<int, int*>;
    using Choice = Either<Inner, int>;
    const Type inner =
        t.sequence<Inner>("I", {t.field("x", number, &Inner::a), t.field("z", number, &Inner::b).optional(), t.more()});
    const Type choice = either<Inner, int>(t, inner.untagged(), number);
    using Owner = Pair<int, Choice*>;
    const Type owner =
        t.sequence<Owner>("S", {t.field("a", number, &Owner::a), t.field("c", choice.untagged(), &Owner::b).optional()});
    c.refuse<Owner>("of another alternative", owner, "<a>1</a><x>1</x><y>2</y>", "'y'");
    c.accept("unless it is an addition to the alternative", choice, firstOf<Inner, int>(Inner{1}), "<x>1</x><y>2</y>");
    c.run();
}

TEST_F(ExerVersions, SkippedXmlMayBeWhatMustCome)
{
    using Outer = Either<Open, int>;
    using Owner = Pair<Outer, int*>;
    const Type outer = either<Open, int>(t, open, number.xmlName("z")).untagged();
    const Type owner = t.sequence<Owner>("S", {t.field("a", outer, &Owner::a), t.field("b", number, &Owner::b).optional()});
    const Outer nested = firstOf<Open, int>(unknown);
    c.accept("an alternative further in", owner, Owner{nested, c.keep(2)}, "<new/><b>2</b>");
    c.accept("unless a known one follows", owner, Owner{firstOf<Open, int>(one), c.keep(2)}, "<new/><x>1</x><new/><b>2</b>");
    c.accept("at the end", pair<int, Outer>(t, number, outer), Pair<int, Outer>{1, nested}, "<a>1</a><new/>");

    using Items = Pair<Opens, int*>;
    const Type list = t.sequenceOf(open).untagged().size(1, std::nullopt);
    const Type items = t.sequence<Items>("I", {t.field("a", list, &Items::a), t.field("b", number, &Items::b).optional()});
    c.accept("all items", items, Items{}, "<new/><new/>");
    c.accept("before a known component", items, Items{{}, c.keep(2)}, "<new/><b>2</b>");
    c.accept("some items", items, Items{c.list({one, one}), c.keep(2)}, "<new/><x>1</x><new/><x>1</x><new/><b>2</b>");
    c.refuse<Items>("none", items, "<b>2</b>", "0157E");
    for (const Type& item : {open, tagged("x", "y")})
        c.accept("in a list with its own element", t.sequenceOf(item), c.list({unknown, one}), "<new/><x>1</x>");
    c.accept("in a CHOICE that is an alternative of its items", t.sequenceOf(either<Open, int>(t, growing("p", "q"), number)),
             c.list({firstOf<Open, int>(unknown), secondOf<Open>(2)}), "<new/><y>2</y>");

    using Set = Pair<Open, int*>;
    const Type set = t.set<Set>("T", {t.field("c", open, &Set::a), t.field("a", number, &Set::b).optional()});
    c.accept("in an UNTAGGED SET", pair<Set, int>(t, set.untagged(), number), Pair<Set, int>{{unknown, c.keep(1)}, 2},
             "<a>1</a><new/><b>2</b>");

    c.accept("in a CHOICE that is not extensible", either<int, int>(t, number, number), unknown, "<new/>");

    using Grown = Pair<int, Open*>;
    const Type grown = t.sequence<Grown>("G", {t.field("a", number, &Grown::a), t.more(), t.field("c", open, &Grown::b)});
    c.accept("but no addition", grown, Grown{1}, "<a>1</a><new/>");
    struct Three
    {
        int a;
        Open* c;
        int* b;
    };
    const Type three = t.sequence<Three>(
        "H", {t.field("a", number, &Three::a), t.more(), t.field("c", open, &Three::c), t.field("b", number, &Three::b)});
    c.accept("unless another one follows", three, Three{1, c.keep(unknown), c.keep(2)}, "<a>1</a><new/><b>2</b>");
    using Inner = Pair<int, int*>;
    const Type inner =
        t.sequence<Inner>("J", {t.field("x", number, &Inner::a), t.field("z", number, &Inner::b).optional(), t.more()});
    const Type choice = either<Inner, int>(t, inner.untagged(), number);
    c.refuse<Either<Inner, int>>("nor another alternative", choice, "<x>1</x><y>2</y>", "0154E");
    const Type growingSet = t.set<Inner>("K", {t.field("x", number, &Inner::a), t.more()});
    c.accept("nor one that lacks something", either<Inner, int>(t, growingSet.untagged(), number), Either<Inner, int>{},
             "<new/>");
    c.run(VYR_SKIP_UNKNOWN_XML);
}

// Else that would be dropped as well.
TEST_F(ExerVersions, SkippedXmlLeavesTheNextElementToAWildcard)
{
    // Body ::= [UNTAGGED] CHOICE {x INTEGER, other [ANY-ELEMENT EXCEPT ABSENT] UTF8String, ...}
    using Body = Either<int, char*>;
    using Bodies = Counted<Body>;
    const Type utf8 = t.utf8String(), other = utf8.anyElement(Namespaces::except({""}));
    const Type body =
        t.choice<Body>("Body", {t.field("x", number, &Body::x), t.field("other", other, &Body::y), t.more()}).untagged();
    const std::string element = R"(<o:y xmlns:o="urn:o">1</o:y>)";
    const Body known = secondOf<int>(text(element.c_str()));
    c.accept("the component that must come", pair<int, Body>(t, number, body), Pair<int, Body>{1, known},
             "<a>1</a><new/>" + element);

    struct Header
    {
        int a;
        Open open;
        char* any;
    };
    const Type header = t.sequence<Header>("H", {t.field("a", number, &Header::a), t.field("o", open, &Header::open),
                                                 t.field("any", other, &Header::any).optional()});
    c.accept("unless something must come before it", header, Header{1, one, nullptr}, "<a>1</a><new/>" + element + "<x>1</x>");

    struct Envelope
    {
        Counted<char*> headers;
        Open body;
        Counted<char*> rest;
    };
    const Type others = t.sequenceOf(other).untagged();
    const Type envelope =
        t.sequence<Envelope>("E", {t.field("headers", others, &Envelope::headers), t.field("body", open, &Envelope::body),
                                   t.field("rest", others, &Envelope::rest)});
    c.accept("nor does one before what must come", envelope, Envelope{{}, unknown, c.list({text(element.c_str())})},
             "<new/>" + element);

    using Chapter = Either<Bodies, int>;
    const Type blocks = t.sequenceOf(body).untagged();
    const Type chapter =
        t.choice<Chapter>("Chapter", {t.field("blocks", blocks, &Chapter::x), t.field("z", number, &Chapter::y), t.more()});
    c.accept("an alternative", chapter, firstOf<Bodies, int>(c.list({known})), "<new/>" + element);

    using Group = Pair<Open, int>;
    struct Owner
    {
        Group* group;
        int z;
        char* any;
    };
    const Type owner =
        t.sequence<Owner>("O", {t.field("g", pair<Open, int>(t, open, number).untagged(), &Owner::group).optional(),
                                t.field("z", number, &Owner::z), t.field("any", utf8.anyElement(), &Owner::any)});
    c.accept("though it takes the new ones too", owner, Owner{nullptr, 1, text("<e>2</e>")}, "<new/><newer/><z>1</z><e>2</e>");
    c.run(VYR_SKIP_UNKNOWN_XML);
}

// To look ahead from each of them would take quadratic time, and exceed the scanner's budget.
TEST_F(ExerVersions, ManyUnknownElementsAreNotTooComplex)
{
    using Two = Pair<int, int>;
    using Inner = Either<Two, Open>;
    using Outer = Either<Two, Inner>;
    using Items = Pair<Counted<Outer>, int>;
    const auto set = [&](const char* a, const char* b) {
        return t.set<Two>(a, {t.field(a, number, &Two::a), t.field(b, number, &Two::b), t.more()}).untagged();
    };
    const Type inner = either<Two, Open>(t, set("c", "d"), open).untagged();
    const Type items = t.sequenceOf(either<Two, Inner>(t, set("e", "f"), inner).untagged());
    const int list = t.requirePdu(items.named("L").as<Counted<Outer>>());
    const int untagged = t.requirePdu(pair<Counted<Outer>, int>(t, items.untagged(), number).named("U").as<Items>());
    World world{t, linkOf(rulesNamed("E-XER"), t)};
    std::string unknown;
    for (int i = 0; i < 10'000; ++i) unknown += "<new/>";
    for (const std::uint32_t flags : {0, VYR_SKIP_UNKNOWN_XML}) {
        vyrSetDecodingFlags(&world, flags);
        const std::string inList = "<L>" + unknown + "</L>", inUntagged = "<U>" + unknown + "<b>2</b></U>";
        const auto all = world.decode<Counted<Outer>>(VYR_EXER, {inList.data(), inList.size()}, list);
        ASSERT_TRUE(all) << world.message();
        EXPECT_EQ(all->count, flags ? 0u : 10'000u);
        const auto before = world.decode<Items>(VYR_EXER, {inUntagged.data(), inUntagged.size()}, untagged);
        ASSERT_TRUE(before) << world.message();
        EXPECT_EQ(before->a.count, flags ? 0u : 10'000u);
        EXPECT_EQ(before->b, 2);
    }
}

// Dropped with the element, it would be lost.
TEST_F(ExerVersions, ATextIsNotInterruptedByUnknownElements)
{
    using Name = Pair<char*, char*>;
    const Type utf8 = t.utf8String();
    const Type name = t.sequence<Name>(
        "N", {t.field("country", utf8.attribute(), &Name::a).optional(), t.field("name", utf8.untagged(), &Name::b)});
    for (const Type& type : {name, name.with(VYR_TYPE_EXTENSIBLE)})
        for (const char* const content : {"Berg<b/> and Dahl", "<b/>Berg", "Berg<b/>"})
            c.refuse<Name>(content, type, content, "0154E");
    c.run();
    c.run(VYR_SKIP_UNKNOWN_XML);
}

} // namespace
} // namespace vyr::test

// Where the name of an element doesn't tell outright whose it is, and values that leave no trace in the document.
#include <gtest/gtest.h>

#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using Lookups = ExerOptions::Lookups;
using Two = Pair<int, int>;

// Decodes XML in which several values share one element, so that a child has to be assigned by
// what the surrounding types know, by what follows it, or by trying. Most tests build types with
// t, list documents with c.accept and the expected value or c.refuse and a part of the message,
// and end with c.run, whose flags hold for the cases before it. Two tests use a World of their own
// instead. Each runs with three ways of looking up names, which must not change the results.
class ExerDecodeUntagged : public testing::TestWithParam<Lookups>
{
protected:
    ExerDecodeUntagged() { t.automaticTags().exer().lookups = GetParam(); }

    template <class A, class B>
    Type set(const Type& a, const Type& b)
    {
        using P = Pair<A, B>;
        return t.set<P>("S", {t.field("a", a, &P::a), t.field("b", b, &P::b)});
    }

    DecodeCases c;
    // Members are initialized in the order of their declaration: t refers into c, and number and
    // utf8 are made with t, so the order of these three lines must stay.
    TableBuilder& t = c.types;
    const Type number = t.integer(), utf8 = t.utf8String();
};

TEST_P(ExerDecodeUntagged, ComponentsOfASetWithOneNameAreTriedInTurn)
{
    using Mixed = Pair<int, Text>;
    // Both components are called n, so the name can't assign an element, and whether its content
    // is a number has to.
    const Type mixed = set<int, Text>(number.xmlName("n"), utf8.xmlName("n"));
    c.accept("the first fits", mixed, Mixed{1, pointingTo("2")}, "<n>1</n><n>2</n>");
    // x is no number and goes to b, although a comes first in the type. That leaves a for the 2.
    c.accept("the second", mixed, Mixed{2, pointingTo("x")}, "<n>x</n><n>2</n>");
    // x takes b, so y can just be a, which needs a number. The error names the component that is
    // still open.
    c.refuse<Mixed>("the one that is left doesn't", mixed, "<n>x</n><n>y</n>", "field 'a'");
    c.run();
}

TEST_P(ExerDecodeUntagged, ASetEndsAtAnElementThatIsNotItsOwn)
{
    using Inner = Pair<int, int*>;
    const Type inner = t.set<Inner>("I", {t.field("x", number, &Inner::a), t.field("y", number, &Inner::b).optional()});
    // The set is untagged and has no end tag to stop at. It ends at <b>, which it doesn't know,
    // with its optional y absent.
    const Type outer = pair<Inner, int>(t, inner.untagged(), number);
    c.accept("UNTAGGED", outer, Pair<Inner, int>{{1}, 2}, "<x>1</x><b>2</b>");
    c.refuse<Two>("with an element of its own", set<int, int>(number, number), "<a>1</a><z/><b>2</b>", "identifier: 'z'");
    const Type growing = t.set<Two>("G", {t.field("a", number, &Two::a), t.field("b", number, &Two::b), t.more()});
    // What is inside a skipped element goes with it: the <a> within <z> must neither become
    // component a nor make the later <a> a duplicate.
    c.accept("unless it is extensible", growing, Two{1, 2}, "<z><a>9</a></z><b>2</b><a>1</a><z/>");
    c.run();
}

// Only the values around it know which of the elements behind it are theirs, and which are a newer version's.
TEST_P(ExerDecodeUntagged, AnExtensibleValueLeavesTheElementsOfOthers)
{
    using Inner = Pair<int, int*>;
    using Outer = Pair<Inner, int*>;
    using Wild = Pair<Inner, Text>;
    for (const Type& inner : {t.sequence<Inner>("I"), t.set<Inner>("J")}) {
        // y is an addition, so a value without it is complete, and elements unknown to this type
        // may follow. The loop gives the same components to a SEQUENCE and to a SET.
        inner.fields({t.field("x", number, &Inner::a), t.more(), t.field("y", number, &Inner::b)});
        const Type outer =
            t.sequence<Outer>("O", {t.field("a", inner.untagged(), &Outer::a), t.field("b", number, &Outer::b).optional()});
        c.accept("the next component", outer, Outer{{1}, c.keep(2)}, "<x>1</x><b>2</b>");
        // The inner value knows <y> as its own addition and takes it, but must stop before <b>,
        // which it could otherwise skip as an unknown one.
        c.accept("behind a newer version's", outer, Outer{{1, c.keep(3)}, c.keep(2)}, "<x>1</x><y>3</y><b>2</b>");
        // Neither of the two inner values knows <c>. Both have to end there, the outer one without
        // its optional b.
        c.accept("two levels up", pair<Outer, int>(t, outer.untagged(), number.xmlName("c")), Pair<Outer, int>{{{1}}, 2},
                 "<x>1</x><c>2</c>");
        c.accept("the next item", t.sequenceOf(inner.untagged()), c.list<Inner>({{1}, {2}, {3}}), "<x>1</x><x>2</x><x>3</x>");
        // A component for any element follows, so <z> is its content, not an addition to be
        // skipped.
        c.accept("any element", pair<Inner, Text>(t, inner.untagged(), utf8.anyElement()), Wild{{1}, pointingTo("<z></z>")},
                 "<x>1</x><z></z>");
        c.accept("an unknown one, since an addition is missing", outer.with(VYR_TYPE_EXTENSIBLE), Outer{{1}}, "<x>1</x><new/>");
        c.refuse<Outer>("no component comes twice", outer, "<x>1</x><b>2</b><x>3</x>", "");
        // The second <y> is known, so it can't pass for an unknown addition, and the place it
        // belongs to is filled. It can't begin another item either, as x is mandatory and missing.
        const std::string twice = "<x>1</x><y>3</y><y>3</y>";
        c.refuse<Outer>("nor as an addition", outer, twice, "");
        c.refuse<Either<Inner, int>>("to an alternative", either<Inner, int>(t, inner.untagged(), number), twice, "");
        c.refuse<Counted<Inner>>("or to an item", t.sequenceOf(inner.untagged()), twice, "");
    }
    c.run();
}

// Each of the values that share an element may have additions, at a place of its own.
TEST_P(ExerDecodeUntagged, AnExtensionComesWhereAnyOfTheValuesMayHaveOne)
{
    using Inner = Pair<int, int*>;
    using Outer = Pair<Inner, int*>;
    // Two markers with nothing between them put the place for additions before x. After x this
    // type has none, so an unknown element there must belong to a value around it.
    const Type inner = t.sequence<Inner>(
        "I", {t.more(), t.more(), t.field("x", number, &Inner::a), t.field("y", number, &Inner::b).optional()});
    for (const Type& outer : {t.sequence<Outer>("O"), t.set<Outer>("T")}) {
        outer.fields(
            {t.field("a", inner.untagged(), &Outer::a), t.more(), t.more(), t.field("b", number, &Outer::b).optional()});
        c.accept("behind the inner value", outer, Outer{{1}}, "<x>1</x><new/>");
        // The first <new/> is an addition to the inner value, before its x, and the second one to
        // the outer value, between its components a and b.
        c.accept("on both sides of it", outer, Outer{{1, c.keep(2)}, c.keep(3)}, "<new/><x>1</x><y>2</y><new/><b>3</b>");
        c.accept("two levels up", pair<Outer, int>(t, outer.untagged(), number.xmlName("c")).with(VYR_TYPE_EXTENSIBLE),
                 Pair<Outer, int>{{{1}}, 2}, "<x>1</x><new/><c>2</c><new/>");
        // Between x and y neither type has a place for additions: that of the inner one is over,
        // and that of the outer one begins when the inner value has ended.
        c.refuse<Outer>("not within it", outer, "<x>1</x><new/><y>2</y>", "");
    }
    // The element comes after the first item's x but belongs to the second item, whose place for
    // additions is at its beginning.
    c.accept("before the next item", t.sequenceOf(inner.untagged()), c.list<Inner>({{1}, {2}}), "<x>1</x><new/><x>2</x>");
    c.refuse<Pair<Inner, int>>("no value may have one there", pair<Inner, int>(t, inner.untagged(), number),
                               "<x>1</x><new/><b>2</b>", "'new'");
    c.run();
}

TEST_P(ExerDecodeUntagged, OnlyTheInnerValueMayBeExtensible)
{
    struct One
    {
        int x;
    };
    using Choice = Either<int, int>;
    // Four types that differ in where they allow an unknown element: before x, after it, anywhere,
    // or in place of an alternative. The values around them aren't extensible, so these alone have
    // to account for it.
    const Type atStart = t.sequence<One>("B", {t.more(), t.more(), t.field("x", number, &One::x)}).untagged();
    const Type atEnd = t.sequence<One>("E", {t.field("x", number, &One::x), t.more()}).untagged();
    const Type anywhere = t.set<One>("A", {t.field("x", number, &One::x), t.more()}).untagged();
    const Type choice =
        t.choice<Choice>("C", {t.field("x", number, &Choice::x), t.field("y", number, &Choice::y), t.more()}).untagged();
    const Pair<One, int> value{{1}, 2};
    c.accept("at its beginning", pair<One, int>(t, atStart, number), value, "<new/><x>1</x><b>2</b>");
    for (const Type& inner : {atEnd, anywhere}) {
        c.accept("at its end", pair<One, int>(t, inner, number), value, "<x>1</x><new/><new/> <b>2</b>");
        c.accept("at the end of all", pair<int, One>(t, number, inner), Pair<int, One>{2, {1}}, "<a>2</a><x>1</x><new/>");
        c.accept("items", t.sequenceOf(inner), c.list<One>({{1}, {2}}), "<x>1</x><new/><x>2</x><new/>");
    }
    // The unknown element itself is the value of the CHOICE. With no alternative to name, choice
    // stays 0.
    c.accept("an alternative", pair<Choice, int>(t, choice, number), Pair<Choice, int>{{}, 2}, "<new/><b>2</b>");

    using Maybe = Pair<int*, int*>;
    const Type empty = t.sequence<Maybe>(
        "Y", {t.field("x", number, &Maybe::a).optional(), t.field("y", number, &Maybe::b).optional(), t.more()});
    const Type first = pair<Maybe, int>(t, empty.untagged(), number.xmlName("c"));
    // The innermost value has no elements but can still own <new/> as an addition, two levels
    // below the pair that is being read.
    c.accept("one that may have no elements", pair<Pair<Maybe, int>, int>(t, first.untagged(), number),
             Pair<Pair<Maybe, int>, int>{{{}, 1}, 2}, "<new/><c>1</c><b>2</b>");

    using Outer = Either<Choice, int>;
    const Type outer = t.choice<Outer>("O", {t.field("x", choice, &Outer::x), t.field("z", number, &Outer::y)});
    // The outer CHOICE isn't extensible, but its first alternative is. The result is therefore
    // alternative 1 outside and an unknown one, 0, inside.
    c.accept("an alternative of an alternative", outer, Outer{1, {}}, "<new/>");
    c.accept("or of a component's", pair<Outer, int>(t, outer.untagged(), number), Pair<Outer, int>{{1, {}}, 2},
             "<new/><b>2</b>");

    using Optional = Pair<Choice, int*>;
    const Type optional =
        t.sequence<Optional>("P", {t.field("a", choice, &Optional::a), t.field("b", number, &Optional::b).optional()});
    // <b> is known to the value around the CHOICE, so it can't be taken for a new alternative, and
    // the mandatory component a is missing.
    c.refuse<Optional>("no component is one", optional, "<b>2</b>", "'b'");

    const Type color = t.enumerated({{"red", 0}}, {{"green", 9}}).untagged();
    const Type growing = t.sequence<Pair<One, int*>>(
        "G", {t.field("a", atEnd, &Pair<One, int*>::a), t.field("b", number, &Pair<One, int*>::b).optional(), t.more()});
    c.accept("or both, and something between", growing, Pair<One, int*>{{1}, c.keep(2)}, "<x>1</x><new/><b>2</b><new/>");
    // The value before it could take <blue/> as an addition, but the enumerator is mandatory and
    // nothing else follows. INT32_MAX stands for an identifier that isn't known.
    c.accept("an identifier behind it", pair<One, int>(t, atEnd, color.as<int>()), Pair<One, int>{{1}, INT32_MAX},
             "<x>1</x><blue/>");
    c.run();
}

// Whether the peer keeps what it doesn't know or not.
TEST_P(ExerDecodeUntagged, AnUnknownElementIsWhatMustComeNextUnlessThatFollows)
{
    struct Growing
    {
        int* x;
        int* y;
        UnknownAdditions* unknown;
    };
    struct Open
    {
        std::uint16_t choice;
        union
        {
            int z;
            UnknownAlternative unknown;
        };
    };
    using Both = Pair<Growing, Open>;
    using More = Pair<Both, int*>;
    const auto text = [](const char* xml) { return pointingTo<std::uint8_t>(xml); };
    // The octet of presence bits is local to this lambda, so a copy has to be kept for the value
    // that points to it.
    const auto kept = [&](std::initializer_list<OctetString> texts) {
        const std::uint8_t presence[] = {0xFF};
        return c.keep(UnknownAdditions{{static_cast<std::uint32_t>(texts.size()), c.keep(presence[0])}, c.list(texts)});
    };
    int* const one = c.keep(1);
    const Open unknown{.choice = 2, .unknown = {0, text("<new/>")}}, known{.choice = 1, .z = 3};
    // Completes the type it is given, so that the tests below run alike for a SEQUENCE and a SET.
    // Both x and y may be absent, and the CHOICE behind them is mandatory.
    const auto bothOf = [&](const Type& growing) {
        growing.fields({t.field("x", number, &Growing::x).optional(), t.field("y", number, &Growing::y).optional(), t.more(),
                        t.unknown(&Growing::unknown)});
        const Type open = t.choice<Open>("O", {t.field("z", number, &Open::z), t.more(), t.unknown(&Open::unknown)});
        return pair<Growing, Open>(t, growing.untagged(), open.untagged());
    };
    for (const Type& both : {bothOf(t.sequence<Growing>("G")), bothOf(t.set<Growing>("G"))}) {
        // Both values could keep the element, the first as an addition and the second as an
        // alternative. The CHOICE has to have one and nothing follows, so it gets it.
        c.accept("an alternative", both, Both{{one}, unknown}, "<x>1</x><new/>");
        c.accept("behind all components", both, Both{{one, one}, unknown}, "<x>1</x><y>1</y><new/>");
        // Here <z> follows and fills the CHOICE, which makes both elements before it additions,
        // kept with their texts.
        c.accept("additions", both, Both{{one, nullptr, kept({text("<a/>"), text("<b/>")})}, known},
                 "<x>1</x><a/><b/><z>3</z>");
        // What follows decides for each item: before the next <x> or the end of the list, <new/>
        // is the alternative, since nothing else would fill the CHOICE.
        c.accept("items", t.sequenceOf(both.untagged()), c.list<Both>({{{one}, unknown}, {{one}, known}, {{one}, unknown}}),
                 "<x>1</x><new/><x>1</x><z>3</z><x>1</x><new/>");
        const Type more =
            t.sequence<More>("M", {t.field("a", both.untagged(), &More::a), t.field("b", number, &More::b).optional()});
        c.accept("before a component of an outer value", more, More{{{one}, unknown}, one}, "<x>1</x><new/><b>1</b>");
    }
    // In a SEQUENCE x can't come after y, so <x> begins the second item. The first then has no
    // element but <new/> for its CHOICE.
    c.accept("an item whose first component can't follow", t.sequenceOf(bothOf(t.sequence<Growing>("G")).untagged()),
             c.list<Both>({{{nullptr, one}, unknown}, {{one}, known}}), "<y>1</y><new/><x>1</x><z>3</z>");
    c.run();
}

// In a SET the CHOICE may have come before.
TEST_P(ExerDecodeUntagged, AnUnknownElementIsNoAlternativeOfAChoiceThatHasCome)
{
    using Open = Either<int, int>;
    using Inner = Pair<int, int*>;
    const Type open =
        t.choice<Open>("O", {t.field("y", number, &Open::x), t.field("z", number, &Open::y), t.more()}).untagged();
    const Type inner =
        t.sequence<Inner>("I", {t.field("x", number, &Inner::a), t.field("w", number, &Inner::b).optional(), t.more()});
    // <y> has already filled the CHOICE, and the component can't come twice, so <new/> remains for
    // the extensible value that was read last.
    c.accept("an addition", set<Inner, Open>(inner.untagged(), open), Pair<Inner, Open>{{1}, {1, {3}}},
             "<y>3</y><x>1</x><new/>");
    c.run();
}

TEST_P(ExerDecodeUntagged, AnAdditionTakesAnUnknownAlternativeThatNoOtherValueCan)
{
    using Choice = Either<int, int>;
    using Inner = Pair<int, Choice*>;
    const Type choice =
        t.choice<Choice>("C", {t.field("y", number, &Choice::x), t.field("z", number, &Choice::y), t.more()}).untagged();
    const Type inner = t.sequence<Inner>("I", {t.field("x", number, &Inner::a), t.more(), t.field("c", choice, &Inner::b)});
    // The addition c is a CHOICE that may be unknown. It counts as present with choice 0, rather
    // than being absent with the element skipped, as no other value around it needs the element.
    c.accept("in an UNTAGGED value", pair<int, Inner>(t, number, inner.untagged()), Pair<int, Inner>{1, {2, c.keep(Choice{})}},
             "<a>1</a><x>2</x><new/>");
    c.run();
}

TEST_P(ExerDecodeUntagged, AnUnknownElementIsAnAdditionToAnAlternativeThatFollows)
{
    using Open = Either<int, int>;
    const Type growing = t.set<Two>("S", {t.field("a", number, &Two::a), t.field("b", number, &Two::b), t.more()}).untagged();
    const Type open =
        t.choice<Open>("O", {t.field("y", number, &Open::x), t.field("z", number, &Open::y), t.more()}).untagged();
    const Type choice = either<Two, Open>(t, growing, open);
    // The first element is unknown to both alternatives. Looking past it and the next one finds
    // <b>, which belongs to the SET.
    c.accept("the SET", choice, firstOf<Two, Open>({1, 2}), "<new/><new/><b>2</b><a>1</a>");
    c.accept("the CHOICE", choice, secondOf<Two>(Open{}), "<new/>");
    // After a complete SET the element could be one more addition to it or a new item. It becomes
    // the item, since the CHOICE can take it as an alternative.
    c.accept("items", t.sequenceOf(choice.untagged()),
             c.list<Either<Two, Open>>({firstOf<Two, Open>({1, 2}), secondOf<Two>(Open{})}), "<a>1</a><b>2</b><new/>");
    c.run();
}

// Two values of one type look past the same elements, but only the second one stands before <q>.
TEST_P(ExerDecodeUntagged, TheSecondOfTwoLikeValuesMayHaveAnAddition)
{
    using Open = Either<int, int>;
    using Growing = Pair<Open, int*>;
    using Inner = Pair<Growing, Open>;
    const Type open = t.choice<Open>("O", {t.field("y", number, &Open::x), t.field("z", number, &Open::y), t.more()});
    const Type last = t.choice<Open>("L", {t.field("q", number, &Open::x), t.field("r", number, &Open::y), t.more()});
    const Type growing = t.sequence<Growing>(
        "G", {t.field("c", open.untagged(), &Growing::a), t.more(), t.more(), t.field("d", number, &Growing::b).optional()});
    const Type inner = pair<Growing, Open>(t, growing.untagged(), last.untagged());
    // The first value takes <y>. The first <new/> is the CHOICE of the second value, which needs
    // one, and the next <new/> is that value's addition, since <q> fills the last CHOICE.
    // Remembering a result by type alone would mix up the two like values.
    c.accept("an alternative, then an addition", pair<Growing, Inner>(t, growing.untagged(), inner.untagged()),
             Pair<Growing, Inner>{{{1, {1}}}, {{}, {1, {3}}}}, "<y>1</y><new/><new/><q>3</q>");
    c.run();
}

// Looking ahead from each of them would take quadratic time, and exceed the scanner's budget.
TEST_P(ExerDecodeUntagged, ManyUnknownAlternativesAreNotTooComplex)
{
    using Open = Either<int, int>;
    using Items = Counted<Either<Two, Open>>;
    const Type growing = t.set<Two>("S", {t.field("a", number, &Two::a), t.field("b", number, &Two::b), t.more()});
    const Type open = t.choice<Open>("O", {t.field("y", number, &Open::x), t.field("z", number, &Open::y), t.more()});
    const Type choice = either<Two, Open>(t, growing.untagged(), open.untagged());
    World world(t.pdu(t.sequenceOf(choice.untagged()).named("V").as<Items>()), linkOf(rulesNamed("E-XER"), t));
    std::string document = "<V>";
    // Every one of these elements is an item by itself, an unknown alternative, and none is
    // followed by a known element that a search could stop at.
    for (int i = 0; i < 10'000; ++i) document += "<new/>";
    document += "</V>";
    const auto items = world.decode<Items>(VYR_EXER, {document.data(), document.size()});
    ASSERT_TRUE(items) << world.message();
    EXPECT_EQ(items->count, 10'000u);
}

// Another alternative may know the element.
TEST_P(ExerDecodeUntagged, AnAttemptTakesNoExtensions)
{
    using First = Pair<int, int*>;
    const Type second = t.sequence<Two>("S", {t.field("x", number, &Two::a), t.field("z", number, &Two::b)}).untagged();
    const Type first = t.sequence<First>("F", {t.more(), t.more(), t.field("x", number, &First::a),
                                               t.field("y", number, &First::b).optional()})
                           .untagged();
    // Both types begin with x, so the name of the first element doesn't choose between them. The
    // first one may have additions, but not behind x, and <z> is known to the second.
    c.accept("the second", either<First, Two>(t, first, second), secondOf<First>(Two{1, 2}), "<x>1</x><z>2</z>");
    c.run();
}

// An identifier has no other place, but a new alternative may be a known element to the other candidate.
TEST_P(ExerDecodeUntagged, AnAttemptTakesANewIdentifierThatMustCome)
{
    using Open = Either<int, int>;
    using Alternative = Pair<int, Open>;
    const Type second = t.sequence<Two>("S", {t.field("x", number, &Two::a), t.field("z", number, &Two::b)}).untagged();
    const Type colour = t.enumerated({{"red", 0}}, {{"green", 9}}).untagged().as<int>();
    const Type coloured = t.sequence<Two>("C", {t.field("x", number, &Two::a), t.field("c", colour, &Two::b)}).untagged();
    // Only a type with an enumerator can account for <blue/>: the other one needs z there. The
    // attempt must therefore accept an identifier that it doesn't know.
    c.accept("an identifier", either<Two, Two>(t, coloured, second), firstOf<Two, Two>({1, INT32_MAX}), "<x>1</x><blue/>");
    const Type open = t.choice<Open>("O", {t.field("y", number, &Open::x), t.field("w", number, &Open::y), t.more()});
    const Type alternative =
        t.sequence<Alternative>("A", {t.field("x", number, &Alternative::a), t.field("c", open.untagged(), &Alternative::b)});
    // To the first candidate <z> could be a new alternative, to the second it is a known
    // component. The one that knows it wins, even though it stands second.
    c.accept("an alternative", either<Alternative, Two>(t, alternative.untagged(), second), secondOf<Alternative>(Two{1, 2}),
             "<x>1</x><z>2</z>");
    c.run();
}

TEST_P(ExerDecodeUntagged, SkippingUnknownXmlLeavesTheEnclosingValuesElements)
{
    using Inner = Pair<int, int*>;
    for (const Type& inner : {t.set<Inner>("I"), t.sequence<Inner>("I")}) {
        inner.fields({t.field("x", number, &Inner::a), t.field("y", number, &Inner::b).optional()});
        // Neither type is extensible, and unknown elements are skipped by the flag alone. The
        // inner value doesn't know <b> but mustn't skip it, as the mandatory component of the pair
        // would then be missing.
        c.accept("behind the mandatory components", pair<Inner, int>(t, inner.untagged(), number), Pair<Inner, int>{{1}, 2},
                 "<x>1</x><b>2</b>");
    }
    // The nested <a> with 9 disappears together with its parent, so a gets the 1 that comes later.
    c.accept("in a SET", set<int, int>(number, number), Two{1, 2}, "<z/><b>2</b><z><a>9</a></z><a>1</a><z/>");
    c.run(VYR_SKIP_UNKNOWN_XML);
}

// As if it were not in the document: what comes behind it belongs to the same item.
TEST_P(ExerDecodeUntagged, SkippedXmlNeitherEndsAnItemNorIsOne)
{
    using Item = Pair<int, int*>;
    using Maybe = Pair<int*, int*>;
    for (const Type& item : {t.set<Item>("I"), t.sequence<Item>("J")}) {
        item.fields({t.field("a", number, &Item::a), t.field("b", number, &Item::b).optional()});
        const Type items = t.sequenceOf(item.untagged());
        const auto value = c.list<Item>({{1, c.keep(2)}, {3}});
        // <new/> must not end the first item: <b> would then begin an item of its own, which lacks
        // the mandatory a.
        c.accept("within an item", items, value, "<a>1</a><new/><b>2</b><a>3</a>");
        c.accept("around the items", items, value, "<new/><a>1</a><b>2</b><new/><a>3</a><new/><new/>");
    }
    struct One
    {
        int a;
    };
    const Type extensible = t.sequence<One>("X", {t.field("a", number, &One::a), t.more()});
    c.accept("which may have additions", t.sequenceOf(extensible.untagged()), c.list<One>({{1}, {2}}),
             "<a>1</a><new/><a>2</a><new/>");
    for (const Type& item : {t.set<Maybe>("M"), t.sequence<Maybe>("N")}) {
        item.fields({t.field("a", number, &Maybe::a).optional(), t.field("b", number, &Maybe::b).optional()});
        // With everything optional, an item may be without elements. A skipped element must still
        // not count as such an empty item, so the list stays empty.
        c.accept("and nothing else", t.sequenceOf(item.untagged()), Counted<Maybe>{}, "<new/>");
    }
    const Type list = t.sequenceOf(number, "n").untagged();
    const auto numbers = c.list({1, 2});
    // The inner list would end at an element it doesn't know and a second one would begin. As
    // <new/> is skipped, both numbers belong to one list.
    c.accept("nor an UNTAGGED list", t.sequenceOf(list), c.list<Counted<int>>({numbers}), "<n>1</n><new/><n>2</n><new/>");
    c.accept("which leaves what others know", pair<Counted<int>, int>(t, list, number), Pair<Counted<int>, int>{numbers, 3},
             "<n>1</n><new/><n>2</n><new/><b>3</b>");

    using Choice = Either<int, int>;
    // The same two alternatives serve a CHOICE that is not extensible and one that is, so just
    // that property makes the results differ.
    const std::initializer_list<Field> alternatives = {t.field("x", number, &Choice::x), t.field("y", number, &Choice::y)};
    const Type choice = t.choice<Choice>("C", alternatives).untagged();
    c.accept("alternatives", t.sequenceOf(choice), c.list<Choice>({firstOf<int, int>(1), secondOf<int>(2)}),
             "<x>1</x><new/><y>2</y>");
    const Type growing = t.choice<Choice>("G", alternatives).with(VYR_TYPE_EXTENSIBLE).untagged();
    // The extensible CHOICE takes the element as an item with choice 0, which the one above skips
    // without a trace.
    c.accept("unless it may be one", t.sequenceOf(growing), c.list<Choice>({firstOf<int, int>(1), {}}), "<x>1</x><new/>");
    using Optional = Pair<int, Choice*>;
    for (const Type& owner : {t.sequence<Optional>("O"), t.set<Optional>("P")}) {
        owner.fields({t.field("a", number, &Optional::a), t.field("b", growing, &Optional::b).optional()});
        // An unknown element could fill this CHOICE, but it need not come, so both are skipped and
        // the pointer stays null.
        c.accept("an absent CHOICE", owner, Optional{1}, "<new/><a>1</a><new/>");
        c.accept("in an UNTAGGED value", pair<Optional, int>(t, owner.untagged(), number.xmlName("c")),
                 Pair<Optional, int>{{1}, 2}, "<new/><a>1</a><new/><c>2</c>");
    }
    c.run(VYR_SKIP_UNKNOWN_XML);
}

// Only the elements behind it tell whether it was one.
TEST_P(ExerDecodeUntagged, SkippedXmlMayBeANewAlternative)
{
    using Open = Either<int, int>;
    using Inner = Pair<Open, int>;
    const Type open =
        t.choice<Open>("O", {t.field("x", number, &Open::x), t.field("y", number, &Open::y), t.more()}).untagged();
    // The CHOICE is mandatory here, unlike the optional one in the test before. A skipped element
    // may therefore have to be taken back as its value once it is clear that no known alternative
    // comes.
    const Type first = pair<Open, int>(t, open, number);
    c.accept("before a known element", first, Inner{{}, 2}, "<new/><b>2</b>");
    // One element is enough for the CHOICE. The other is merely skipped.
    c.accept("with others", first, Inner{{}, 2}, "<new/><other/><b>2</b>");
    // A known alternative takes precedence, wherever the unknown elements stand around it.
    c.accept("unless a known one follows", first, Inner{{1, {1}}, 2}, "<new/><x>1</x><new/><b>2</b>");
    c.refuse<Inner>("none at all", first, "<b>2</b>", "0157E");
    // In a SEQUENCE the CHOICE has to come before b, so an unknown element behind <b> is too late
    // for it. The next cases, where it is last, are the reverse.
    c.refuse<Inner>("behind the next component", first, "<b>2</b><new/>", "0157E");
    c.accept("at the end", pair<int, Open>(t, number, open), Pair<int, Open>{2, {}}, "<a>2</a><new/>");
    c.refuse<Pair<int, Open>>("one before the component", pair<int, Open>(t, number, open), "<new/><a>2</a>", "0149E");
    c.accept("in an UNTAGGED value", pair<Inner, int>(t, first.untagged(), number.xmlName("c")), Pair<Inner, int>{{{}, 2}, 3},
             "<new/><b>2</b><c>3</c>");
    c.accept("in a SET", set<Open, int>(open, number), Inner{{}, 2}, "<new/><b>2</b>");
    // In a SET it may still come after b. The unknown element in front must not settle the CHOICE
    // before <x> has been seen.
    c.accept("which has any order", set<Open, int>(open, number), Inner{{1, {1}}, 2}, "<new/><b>2</b><x>1</x>");
    const Type other =
        t.choice<Open>("P", {t.field("p", number, &Open::x), t.field("q", number, &Open::y), t.more()}).untagged();
    c.accept("two", pair<Open, Open>(t, open, other), Pair<Open, Open>{}, "<new/><new/>");
    // The first CHOICE uses up the one element, and the second is left with nothing. It must not
    // be counted for both.
    c.refuse<Pair<Open, Open>>("one for two", pair<Open, Open>(t, open, other), "<new/>", "0149E");
    // The CHOICE is expected inside the outer <b>, while <new/> stands before it, in another
    // element. What was skipped on one level can't fill a component on another.
    c.refuse<Pair<int, Inner>>("one before the element around it", pair<int, Inner>(t, number, first),
                               "<a>1</a><new/><b><b>2</b></b>", "0157E");
    using Item = Pair<int, Counted<Inner>>;
    const Type item = pair<int, Counted<Inner>>(t, number, t.sequenceOf(first.untagged()).xmlName("n"));
    c.refuse<Counted<Item>>("in a list", t.sequenceOf(item.untagged()), "<a>1</a><new/><n><b>2</b></n>", "0157E");
    c.run(VYR_SKIP_UNKNOWN_XML);
}

TEST_P(ExerDecodeUntagged, SkippingUnknownXmlPassesAdditionsToAnAlternative)
{
    using Inner = Pair<int, int*>;
    for (const Type& inner : {t.set<Inner>("I"), t.sequence<Inner>("J")}) {
        inner.fields({t.field("x", number, &Inner::a), t.more()});
        const Type choice = either<Inner, int>(t, inner.untagged(), number);
        c.accept("behind the last component", choice, firstOf<Inner, int>(Inner{1}), "<x>1</x> <new/> <new/> ");
        // After the SET or SEQUENCE, <y> would be a second alternative. It is known, so it is
        // neither an addition nor skipped, and the CHOICE already has its value.
        c.refuse<Either<Inner, int>>("but no second value", choice, "<x>1</x><new/><y>1</y><new/><y>2</y>", "0154E");
    }
    c.run(VYR_SKIP_UNKNOWN_XML);
}

// In an item of its own the element would lack the mandatory component.
TEST_P(ExerDecodeUntagged, AnAdditionToASetBeginsNoItem)
{
    using Inner = Pair<int, int*>;
    using Choice = Either<Inner, int>;
    const Type inner = t.set<Inner>("I").fields({t.field("x", number, &Inner::a), t.more()});
    const Type items = t.sequenceOf(either<Inner, int>(t, inner.untagged(), number.xmlName("z")).untagged());
    // This CHOICE isn't extensible, so <new/> can't be an item as an unknown alternative. It
    // remains with the SET before it.
    c.accept("behind each item", items,
             c.list<Choice>({firstOf<Inner, int>(Inner{1}), firstOf<Inner, int>(Inner{2}), secondOf<Inner>(3)}),
             "<x>1</x><new/><x>2</x><new/><z>3</z>");
    c.run();
}

TEST_P(ExerDecodeUntagged, SkippingUnknownXmlPassesWhatComesBeforeAnEnumerator)
{
    using Owner = Pair<int, int>;
    const Type color = t.enumerated({{"red", 0}}, {{"green", 9}}).untagged();
    for (const Type& owner : {t.sequence<Owner>("S"), t.set<Owner>("T")}) {
        owner.fields({t.field("a", number.attribute(), &Owner::a), t.field("b", color.as<int>(), &Owner::b)});
        // <red/> is known, so it is the enumerator and <new/> is passed over. Taking the first
        // element as the identifier of a newer version would leave <red/> without a place.
        c.accept("an unknown element", owner, Owner{7, 0}, "<V a='7'><new/><red/></V>");
    }
    c.run(VYR_SKIP_UNKNOWN_XML);
}

TEST_P(ExerDecodeUntagged, BareItemsAreFoundByTheirIdentifiers)
{
    using Flags = Counted<std::uint8_t>;
    // The items have no element around them: the tags <true/> and <false/> are the values. The
    // list has no end tag either and stops at <b>.
    c.accept("BOOLEAN", pair<Flags, int>(t, t.sequenceOf(t.boolean()).untagged(), number),
             Pair<Flags, int>{c.list<std::uint8_t>({1, 0}), 2}, "<true/><false/><b>2</b>");
    const Type colours = t.sequenceOf(t.enumerated({{"red", 3}, {"green", 4}})).untagged();
    c.accept("ENUMERATED", pair<Counted<int>, int>(t, colours, number), Pair<Counted<int>, int>{c.list({4, 3}), 2},
             "<green/><red/><b>2</b>");
    c.run();
}

TEST_P(ExerDecodeUntagged, ContentsAreFoundByTheirTypesName)
{
    using Holder = Contained<int>;
    const Type holder = t.containing(t.octetString(), number.named("Inner").as<int>()).untagged();
    // The untagged holder adds no element, so the contents appear under the name of their own
    // type. The expected value has no octets, just the pointer to the decoded number.
    c.accept("CONTAINING", pair<Holder, int>(t, holder, number), Pair<Holder, int>{{{}, c.keep(1)}, 2},
             "<Inner>1</Inner><b>2</b>");
    c.run(AUTOMATIC_ENCDEC);
}

TEST_P(ExerDecodeUntagged, EmptyItemsMakeUpTheLeastSize)
{
    struct Maybe
    {
        int* a;
    };
    const Type maybe = t.sequence<Maybe>("M", {t.field("a", number, &Maybe::a).optional()}).untagged();
    // Items without content leave nothing to count in the document. One is found and the size
    // begins at 3, so two empty ones are added.
    c.accept("one of three is written", t.sequenceOf(maybe).size(3, 5).with(VYR_TYPE_TRUNCATE),
             c.list<Maybe>({{c.keep(1)}, {}, {}}), "<a>1</a>");
    c.run();
}

TEST_P(ExerDecodeUntagged, DefaultsForEmptyAreCopiedWithWhatTheyPointTo)
{
    using QName = Pair<char*, char*>;
    const QName name{text("urn:x"), text("n")};
    // The default has pointers in both components, so copying the struct by itself would leave the
    // value pointing into the table's default.
    const Type qname = t.sequence<QName>("Q", {t.field("uri", utf8, &QName::a).optional(), t.field("name", utf8, &QName::b)});
    c.accept("a QName", qname.useQName().defaultForEmpty(name), name, "");

    // The same contents in two forms, decoded and as BER octets. Either may be the default, and
    // with the flag passed to run() both have to arrive decoded.
    const Contained<Text> decoded{{}, c.keep(pointingTo("hi"))}, encoded{octets("\x0C\x02hi", 4)};
    const Type holder = t.containing(t.octetString(), utf8.named("Inner").as<Text>(), VYR_BER);
    c.accept("decoded contents", holder.defaultForEmpty(decoded), decoded, "");
    c.accept("encoded contents", holder.defaultForEmpty(encoded), decoded, "");
    c.run(AUTOMATIC_ENCDEC);
}

TEST_P(ExerDecodeUntagged, AnUnknownTypeIsAnUnknownAlternative)
{
    using Choice = Either<int, Text>;
    const Type growing = t.choice<Choice>("C", {t.field("x", number, &Choice::x), t.field("y", utf8, &Choice::y), t.more()})
                             .useType()
                             .withExerFlags(0, VYR_EXER_KEEP_UNKNOWN_TYPE);
    World world(t.pdu(pair<Choice, int>(t, growing, number)), linkOf(rulesNamed("E-XER"), t));
    // The type z names no alternative, so the whole of <a> is passed over: its other attribute,
    // its text and its child. That child is also called b, and its 9 must not be taken for the
    // component outside.
    const std::string document = "<P" + declaresXsi + "><a xsi:type='z' more='1'>x<b>9</b></a><b>2</b></P>";
    const auto value = world.decode<Pair<Choice, int>>(VYR_EXER, Octets(document.begin(), document.end()));
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(value->a.choice, 0);
    EXPECT_EQ(value->b, 2);
}

// Its identifier stands where the element of a component would.
TEST_P(ExerDecodeUntagged, AnEnumeratorOfANewerVersionIsNoUnknownElement)
{
    using Owner = Pair<int, int>;
    // The identifier is a bare tag in the content of the value, so in the document an unknown
    // enumerator looks just like an unknown component. Whether it must come and where additions
    // are allowed tells which it is.
    const Type color = t.enumerated({{"red", 0}}, {{"green", 9}}).untagged();
    for (const Type& owner : {t.sequence<Owner>("S"), t.set<Owner>("T")}) {
        owner.fields({t.field("a", number.attribute(), &Owner::a), t.field("b", color.as<int>(), &Owner::b)});
        c.accept("a known one", owner, Owner{7, 0}, "<V a='7'><red/></V>");
        c.accept("an unknown one", owner, Owner{7, INT32_MAX}, "<V a='7'><blue/></V>");
        // The first one fills b, and a type without a place for additions has none for the other.
        c.refuse<Owner>("two of them", owner, "<V a='7'><blue/><pink/></V>", "");
        c.refuse<Owner>("none", owner, "<V a='7'/>", "");
    }

    // Where a newer version may add components, one of them may come first.
    const Type inSecondRoot = t.sequence<Owner>("R"), inSet = t.set<Owner>("E");
    inSecondRoot.fields(
        {t.field("a", number.attribute(), &Owner::a), t.more(), t.more(), t.field("b", color.as<int>(), &Owner::b)});
    inSet.fields({t.field("a", number.attribute(), &Owner::a), t.field("b", color.as<int>(), &Owner::b), t.more()});
    for (const Type& owner : {inSecondRoot, inSet})
        c.accept("an unknown component", owner, Owner{7, 0}, "<V a='7'><new>1</new><red/></V>");

    // One that need not come takes what can be no component.
    using Maybe = Pair<int, int*>;
    for (const Type& owner : {t.sequence<Maybe>("M"), t.set<Maybe>("N")}) {
        owner.fields({t.field("a", number, &Maybe::a), t.field("b", color.as<int>(), &Maybe::b).optional()});
        // Nothing here is extensible but the enumeration, so the optional component is the one
        // place for <blue/>. In the next two cases additions are allowed, in the value or around
        // it, and the element is one of them while b stays absent.
        c.accept("OPTIONAL", owner, Maybe{7, c.keep(INT32_MAX)}, "<a>7</a><blue/>");
        c.accept("an addition", owner.with(VYR_TYPE_EXTENSIBLE), Maybe{7}, "<a>7</a><new/>");
        c.accept("an addition around it", pair<int, Maybe>(t, number.xmlName("c"), owner.untagged()).with(VYR_TYPE_EXTENSIBLE),
                 Pair<int, Maybe>{2, {7}}, "<c>2</c><a>7</a><new/>");
    }

    const Type fixed = t.enumerated({{"red", 0}}).untagged();
    c.refuse<Owner>("not extensible", pair<int, int>(t, number.attribute(), fixed.as<int>()), "<V a='7'><blue/></V>", "'blue'");
    c.run();
}

TEST_P(ExerDecodeUntagged, AUnionTriesAlternativesOfEveryKind)
{
    using Flag = Either<std::uint8_t, Text>;
    const Type flag = either<std::uint8_t, Text>(t, t.boolean().modifiedEncodings().text(), utf8).useUnion();
    // The boolean takes its text without the string being considered, since it stands first, and
    // anything it refuses is still a string.
    c.accept("BOOLEAN", flag, firstOf<std::uint8_t, Text>(1), "true");
    c.accept("no BOOLEAN", flag, Flag{secondOf<std::uint8_t>(pointingTo("maybe"))}, "maybe");
    const Type huge = either<OctetString, Text>(t, number, utf8).useUnion();
    // -256 needs two octets in two's complement, FF 00. Its sign and length are handled by the
    // octets, not by a C++ integer.
    c.accept("a huge INTEGER", huge, firstOf<OctetString, Text>(octets("\xFF\x00", 2)), "-256");
    c.accept("no number", huge, secondOf<OctetString>(pointingTo("x")), "x");
    c.run();
}

// To XML, one tag and two are one element.
TEST_P(ExerDecodeUntagged, AnEmptyElementHasOneOrTwoTags)
{
    using Content = Pair<int, int*>;
    // The content is the optional number itself, without a tag. No text then means that it is
    // absent, not that a number is malformed.
    const Type content = t.sequence<Content>(
        "C", {t.field("a", number.attribute(), &Content::a), t.field("b", number.untagged(), &Content::b).optional()});
    const Contained<int> five{{}, c.keep(5)};
    const Type holder = t.containing(t.octetString(), number.named("Inner").as<int>());
    // The two endings give <V/> and <V></V>, which have to be decoded alike in each of the three
    // cases.
    for (const std::string end : {"/>", "></V>"}) {
        c.accept("OPTIONAL content", content, Content{7}, "<V a='7'" + end);
        c.accept("a DEFAULT-FOR-EMPTY", holder.defaultForEmpty(five), five, "<V" + end);
        // Without a default, an empty element leaves the holder with no contents, which is an
        // error and not an empty value.
        c.refuse<Contained<int>>("no contents", holder, "<V" + end, "");
    }
    c.run();
}

TEST_P(ExerDecodeUntagged, Base64IsPaddedLikeOtherText)
{
    struct Padded
    {
        // Four characters and the terminating zero.
        char text[5];
    };
    const Type padded = t.sequence<Padded>("P", {t.field("text", t.ia5String().size(4).padded().base64(), &Padded::text)});
    // The Base64 text decodes to "hi", two characters short of the size. The padding applies to
    // the decoded text, so two spaces are added to it.
    c.accept("two of four characters", padded, Padded{"hi  "}, "<text>aGk=</text>");
    c.run();
}

// The ways of finding a name in a type differ in speed at most, so the whole suite is repeated for
// each, with the same expectations.
INSTANTIATE_TEST_SUITE_P(Lookups, ExerDecodeUntagged, testing::Values(Lookups::compared, Lookups::sorted, Lookups::hashed));

} // namespace
} // namespace vyr::test

// Elements that several components or alternatives may stand for, within each other: what was tried in vain is remembered.
#include <gmock/gmock.h>

#include "tests/support/table_objects.hpp"
#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using Text = Counted<char>;

// A count of 0 gives an empty text. The counter wraps around as the loop ends, but nothing reads
// it afterwards.
std::string repeated(std::string_view text, std::size_t count)
{
    std::string all;
    while (count-- != 0) all += text;
    return all;
}

// The types of a test are built in the table first, and each decode then makes a new world from
// it. Charges and messages therefore belong to the latest decode, and a test that decodes several
// times has to check each result before the next call.
class ExerDecodeAttempts : public testing::Test
{
protected:
    ExerDecodeAttempts() { t.automaticTags(); }

    template <class T>
    Decoded<T> decode(const Type& type, const std::string& document, std::uint32_t flags = 0)
    {
        // The type gets its PDU number before the world is linked to the table, so everything the
        // type refers to must have its fields by now.
        const int pdu = t.requirePdu(type);
        world.emplace(t, linkOf(rulesNamed("E-XER"), t), vyrLinkConstraint);
        // Static, so that the array outlives this call whatever the world keeps of it.
        static constexpr std::uint16_t closed[1] = {};
        vyrInitObjectSetInfo(&*world, closed);
        vyrSetDecodingFlags(&*world, flags);
        return world->decode<T>(VYR_EXER, Octets{document.data(), document.size()}, pdu);
    }

    // The allowance grows by 100 with each octet, so what takes less is accepted at any length.
    double chargedForEachOctet(const std::string& document) const
    {
        // Needs a decode before it, as the world is empty until then. A charge of 1,000,000 for
        // 50,000 octets gives 20.
        return static_cast<double>(world->block->budgets.xmlCharged) / static_cast<double>(document.size());
    }

    // The order of these members matters: the two types below are made from the table as the
    // fixture is built, and the world, declared last, is destroyed before the table it was linked
    // to.
    TableBuilder t;
    const Type number = t.integer(), utf8 = t.utf8String();
    std::optional<World> world;
};

struct Tree;
struct Branch
{
    Tree* child;
    int mark;
};
// Choices count from 1 in the order of the fields, so 1 is left, 2 is right and 3 is the leaf.
// Left and right have the same layout, and the choice alone tells them apart. The child is a
// pointer because a tree holds trees.
struct Tree
{
    std::uint16_t choice;
    union
    {
        Branch left;
        Branch right;
        Counted<Either<int, Text>> leaf;
    };
};

// Each branch is taken for a left one until its end.
Type treeType(TableBuilder& t)
{
    // The tree is made without fields first, since left and right refer to it, and gets them once
    // those exist. Both branches are called <n> and differ in the element behind the nested tree,
    // <a> or <b>, so a whole subtree has to be read before a wrong guess shows.
    const Type tree = t.choice<Tree>("Tree"), number = t.integer();
    const Type left = t.sequence<Branch>("Left", {t.field("t", tree, &Branch::child), t.field("a", number, &Branch::mark)});
    const Type right = t.sequence<Branch>("Right", {t.field("t", tree, &Branch::child), t.field("b", number, &Branch::mark)});
    const Type words = t.sequenceOf(either<int, Text>(t, number, t.utf8String()).useUnion()).list();
    tree.fields({t.field("left", left.xmlName("n"), &Tree::left), t.field("right", right.xmlName("n"), &Tree::right),
                 t.field("leaf", words, &Tree::leaf)});
    return tree;
}

TEST_F(ExerDecodeAttempts, LevelsDoNotMultiply)
{
    const Type list = t.sequenceOf(treeType(t)).named("L").as<Counted<Tree>>();
    // If each wrong guess made the subtree be read again, every level would double the work, and
    // 30 levels would mean about a billion readings. The charge for each octet has to stay within
    // the same limit at all three depths.
    for (const std::size_t levels : {2, 8, 30}) {
        const std::string one =
            repeated("<n><t>", levels) + "<leaf>" + repeated("5x ", 20) + "</leaf>" + repeated("</t><b>1</b></n>", levels);
        // Keeps the documents at about 50,000 octets whatever the depth. One tree takes 22 octets
        // a level and 73 for its leaf: 117 for 2 levels, so 427 trees, and 733 for 30 levels, so
        // 68 trees.
        const std::string document = "<L>" + repeated(one, 50'000 / one.size()) + "</L>";
        const auto value = decode<Counted<Tree>>(list, document);
        ASSERT_TRUE(value) << levels << ' ' << world->message();
        // Every <n> ends with <b>, so the branch on the right is the answer.
        EXPECT_EQ(value->elements[0].choice, 2);
        EXPECT_LT(chargedForEachOctet(document), 100) << levels;
    }
}

// All alternatives of the text but the last fail at the last of its words, of which there are too many to look at first.
TEST_F(ExerDecodeAttempts, LevelsAroundLongListsOfWordsDoNotMultiply)
{
    // Three of the alternatives are lists of numbers and share a member. The fourth, a list of
    // texts, takes any word.
    struct Line
    {
        std::uint16_t choice;
        union
        {
            Counted<Either<int, int>> numbers;
            Counted<Text> texts;
        };
    };
    struct Tree
    {
        std::uint16_t choice;
        union
        {
            Pair<Tree*, int> left;
            Pair<Tree*, int> right;
            Line line;
        };
    };
    using Part = Pair<Tree*, int>;
    const Type numbers = t.sequenceOf(documents::either<int, int>(t, number, number).useUnion()).list();
    const Type line = t.choice<Line>("Line").fields(
        {t.field("a", numbers, &Line::numbers), t.field("b", numbers, &Line::numbers), t.field("c", numbers, &Line::numbers),
         t.field("d", t.sequenceOf(utf8).list(), &Line::texts)});
    const Type tree = t.choice<Tree>("Tree");
    const Type left = t.sequence<Part>("Left", {t.field("t", tree, &Part::a), t.field("a", number, &Part::b)});
    const Type right = t.sequence<Part>("Right", {t.field("t", tree, &Part::a), t.field("b", number, &Part::b)});
    tree.fields({t.field("left", left.xmlName("n"), &Tree::left), t.field("right", right.xmlName("n"), &Tree::right),
                 t.field("line", line.useUnion(), &Tree::line)});
    // The x behind 3,000 numbers makes a, b and c fail at the very end of about 9,000 octets. The
    // five levels around it could double that work five times, to 32 times as much, which the
    // limit of 20 below would not allow.
    const std::string document = "<Tree>" + repeated("<n><t>", 5) + "<line>" + repeated("25 ", 3'000) + "x</line>" +
                                 repeated("</t><b>1</b></n>", 5) + "</Tree>";
    const auto value = decode<Tree>(tree, document);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
    EXPECT_LT(chargedForEachOctet(document), 20);
}

// More of them than are remembered.
TEST_F(ExerDecodeAttempts, ManyFailuresInATextDoNotMakeLevelsMultiply)
{
    const Type tree = t.choice<Tree>("Tree");
    const Type left = t.sequence<Branch>("Left", {t.field("t", tree, &Branch::child), t.field("a", number, &Branch::mark)});
    const Type right = t.sequence<Branch>("Right", {t.field("t", tree, &Branch::child), t.field("b", number, &Branch::mark)});
    tree.fields({t.field("left", left.xmlName("n"), &Tree::left), t.field("right", right.xmlName("n"), &Tree::right),
                 t.field("leaf", t.sequenceOf(either<int, Text>(t, number, utf8).useUnion()).list(), &Tree::leaf)});
    // Each of the 3,000 words fails as a number before it is taken as text, and each failure is
    // one more thing to remember. Twenty levels around them would mean about a million readings if
    // the failures of the branches got lost among those of the words. Success alone is checked,
    // since the allowance would run out otherwise.
    const auto value = decode<Tree>(tree, "<Tree>" + repeated("<n><t>", 20) + "<leaf>" + repeated("5x ", 3000) + "</leaf>" +
                                              repeated("</t><b>1</b></n>", 20) + "</Tree>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
}

// The bits of present tell which optional part was found, 0x80 for the first and 0x40 for the
// second. Both have the same layout and begin with a nested tree.
struct OptionalTree
{
    std::uint8_t present;
    Pair<OptionalTree*, int> first, second;
    int leaf;
};

TEST_F(ExerDecodeAttempts, LevelsOfUntaggedComponentsDoNotMultiply)
{
    using Part = Pair<OptionalTree*, int>;
    const Type tree = t.sequence<OptionalTree>("T");
    // An untagged part has no element of its own, so its <n> and <a> or <b> stand directly in the
    // tree around it. Both parts begin with <n>, and what follows its end tag decides.
    const auto part = [&](std::string_view name) {
        return t.sequence<Part>("Part", {t.field("n", tree, &Part::a), t.field(std::string{name}, number, &Part::b)})
            .untagged();
    };
    tree.fields({t.field("first", part("a"), &OptionalTree::first).optional(0x80),
                 t.field("second", part("b"), &OptionalTree::second).optional(0x40),
                 t.field("leaf", number, &OptionalTree::leaf)});
    // Inside out: the innermost <n> holds just a leaf. Behind each </n> comes the <b> that makes
    // it the second part, and then the leaf of the tree around it, which is required at every
    // level.
    const std::string document =
        "<T>" + repeated("<n>", 30) + "<leaf>1</leaf>" + repeated("</n><b>1</b><leaf>2</leaf>", 30) + "</T>";
    const auto value = decode<OptionalTree>(tree, document);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->present, 0x40);
    EXPECT_LT(chargedForEachOctet(document), 100);
}

// Ten alternatives of one element, inside another ambiguous one: attempts that end with an exception would use up the
// allowance.
TEST_F(ExerDecodeAttempts, AlternativesWithOtherPartsCostLittle)
{
    struct Inner
    {
        int number;
        Text text;
    };
    // Has a member for every kind of component in the cases below. An alternative describes just
    // those members that it uses, so one struct serves all of them.
    struct Part
    {
        std::uint8_t present;
        bool truth;
        int number;
        Text text;
        Inner inner;
        Counted<int> numbers;
    };
    struct Item
    {
        std::uint16_t choice;
        Part part;
    };
    using Outer = Pair<Counted<Item>, int>;
    // These make components by name, all aimed at members of Part, so that a case can state its
    // alternatives in one line.
    const auto integer = [&](const std::string& name) { return t.field(name, number, &Part::number); };
    const auto attribute = [&](const std::string& name) { return t.field(name, number.attribute(), &Part::number); };
    const auto text = [&](const std::string& name) { return t.field(name, utf8, &Part::text); };
    const auto textAttribute = [&](const std::string& name) { return t.field(name, utf8.attribute(), &Part::text); };
    const auto inner = [&](const Field& field) { return t.field("i", t.sequence<Inner>("Inner", {field}), &Part::inner); };
    const auto identifier = [&](const char* name) { return t.field("x", t.enumerated({{name, 0}}), &Part::number); };
    const Type numbers = t.sequenceOf(number, "i");

    struct Case
    {
        const char* what;
        std::vector<Field> others, last; // the components of nine alternatives, and of the last one
        std::string element;
    };
    // In each case nine equal alternatives do not fit the element and the tenth does. The cases
    // differ in where this shows: in the name of an attribute or element, in the type of a value,
    // in a missing or surplus component, or one element further down.
    const Case cases[] = {
        {"another attribute", {attribute("y")}, {attribute("x")}, "<n x='1'/>"},
        {"another OPTIONAL attribute", {attribute("y").optional(0x80)}, {attribute("x")}, "<n x='1'/>"},
        {"an attribute of another type", {attribute("x")}, {textAttribute("x")}, "<n x='a'/>"},
        {"another first element", {integer("y"), text("t")}, {integer("x"), text("t")}, "<n><x>1</x><t/></n>"},
        {"another last element", {text("t"), integer("y")}, {text("t"), integer("x")}, "<n><t/><x>1</x></n>"},
        {"another OPTIONAL element",
         {text("t"), integer("y").optional(0x80)},
         {text("t"), integer("x")},
         "<n><t/><x>1</x></n>"},
        {"one more element", {text("t"), integer("x")}, {text("t")}, "<n><t/></n>"},
        {"an element of another type", {integer("x")}, {text("x")}, "<n><x>a</x></n>"},
        {"another element in an element",
         {inner(t.field("y", number, &Inner::number))},
         {inner(t.field("x", number, &Inner::number))},
         "<n><i><x>1</x></i></n>"},
        {"one of another type in an element",
         {inner(t.field("x", number, &Inner::number))},
         {inner(t.field("x", utf8, &Inner::text))},
         "<n><i><x>a</x></i></n>"},
        {"a text of another type beside attributes",
         {inner(t.field("x", number.untagged(), &Inner::number))},
         {inner(t.field("x", utf8.untagged(), &Inner::text))},
         "<n><i>a</i></n>"},
        {"an attribute of a text", {text("i")}, {inner(t.field("x", number.attribute(), &Inner::number))}, "<n><i x='1'/></n>"},
        {"an element for a text", {text("i")}, {inner(t.field("x", number, &Inner::number))}, "<n><i><x>1</x></i></n>"},
        {"another identifier", {identifier("b")}, {identifier("a")}, "<n><x><a/></x></n>"},
        {"an identifier for a number", {integer("x")}, {identifier("a")}, "<n><x><a/></x></n>"},
        {"an identifier for a BOOLEAN", {t.field("x", t.boolean(), &Part::truth)}, {identifier("a")}, "<n><x><a/></x></n>"},
        {"a word of another type", {t.field("x", numbers.list(), &Part::numbers)}, {text("x")}, "<n><x>1 a</x></n>"},
    };
    for (const Case& one : cases) {
        // The elements of a SET may come in any order, so an alternative that is a SET cannot be
        // ruled out by position as a SEQUENCE can. The costs have to stay low for both.
        for (const bool isSet : {false, true}) {
            SCOPED_TRACE(std::string{one.what} + (isSet ? " in a SET" : ""));
            const auto alternative = [&](const std::vector<Field>& fields) {
                return (isSet ? t.set<Part>("Part") : t.sequence<Part>("Part")).fields(fields).xmlName("n");
            };
            std::vector<Field> alternatives;
            // Gives a1 to a9 the same components. The tenth is added behind them, so that the
            // fitting one is the last to be tried.
            for (int index = 1; index < 10; ++index)
                alternatives.push_back(t.field("a" + std::to_string(index), alternative(one.others), &Item::part));
            alternatives.push_back(t.field("a10", alternative(one.last), &Item::part));

            const Type list = t.sequenceOf(t.choice<Item>("Item").fields(alternatives));
            // The list is read as part of First, which fails at <b> where it wants <a>, and is
            // then needed for Second. With 1,000 elements and ten alternatives, trying everything
            // both times would be 20,000 attempts.
            const Type first = t.sequence<Outer>("First", {t.field("l", list, &Outer::a), t.field("a", number, &Outer::b)});
            const Type second = t.sequence<Outer>("Second", {t.field("l", list, &Outer::a), t.field("b", number, &Outer::b)});
            // The local name hides the function even in its own initializer, hence the qualified
            // call.
            const Type either = documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o"));
            const std::string document = "<E><o><l>" + repeated(one.element, 1'000) + "</l><b>1</b></o></E>";
            const auto value = decode<Either<Outer, Outer>>(either, document);
            ASSERT_TRUE(value) << world->message();
            EXPECT_EQ(value->y.a.count, 1'000U);
            EXPECT_EQ(value->y.a.elements[0].choice, 10);
            // Far below the 100 that an octet adds to the allowance, so a case that still decodes
            // but has become costly shows up here.
            EXPECT_LT(chargedForEachOctet(document), 30);
        }
    }
}

// One by one, thirty alternatives of each element would take more memory than failed attempts may have.
TEST_F(ExerDecodeAttempts, AllAlternativesOfALongListAreRemembered)
{
    struct Part
    {
        int number;
        Text text;
    };
    struct Item
    {
        std::uint16_t choice;
        Part part;
    };
    // Declared ahead because a branch points to a level and a level contains a branch. Left and
    // right use the same member, and the choice tells which was meant.
    struct Level;
    struct Branch
    {
        Level* child;
        int mark;
    };
    struct Level
    {
        std::uint16_t choice;
        union
        {
            Branch branch;
            Counted<Item> items;
        };
    };
    std::vector<Field> alternatives;
    // Twenty-nine alternatives want a number in <x>, and the thirtieth takes a text. The document
    // has the letter a there, so every element goes through all of them.
    for (int index = 1; index < 30; ++index) {
        const Type numbered = t.sequence<Part>("Numbered", {t.field("x", number, &Part::number)});
        alternatives.push_back(t.field("a" + std::to_string(index), numbered.xmlName("n"), &Item::part));
    }
    const Type named = t.sequence<Part>("Named", {t.field("x", utf8, &Part::text)});
    alternatives.push_back(t.field("a30", named.xmlName("n"), &Item::part));

    const Type level = t.choice<Level>("Level"), items = t.sequenceOf(t.choice<Item>("Item").fields(alternatives));
    const Type left = t.sequence<Branch>("Left", {t.field("l", level, &Branch::child), t.field("a", number, &Branch::mark)});
    const Type right = t.sequence<Branch>("Right", {t.field("l", level, &Branch::child), t.field("b", number, &Branch::mark)});
    level.fields({t.field("left", left.xmlName("n"), &Level::branch), t.field("right", right.xmlName("n"), &Level::branch),
                  t.field("items", items, &Level::items)});
    // A thousand elements with thirty alternatives are 30,000 attempts for one reading of the
    // list. Five levels could double that to 32 readings, almost a million attempts, if the
    // outcome of each element were not kept.
    const std::string document = "<Level>" + repeated("<n><l>", 5) + "<items>" + repeated("<n><x>a</x></n>", 1'000) +
                                 "</items>" + repeated("</l><b>1</b></n>", 5) + "</Level>";
    const auto value = decode<Level>(level, document);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
    EXPECT_LT(chargedForEachOctet(document), 100);
}

// What fits is read once more, into the area. Each <o> and each <n> is taken for the first of its types at first.
TEST_F(ExerDecodeAttempts, ACallersAreaGetsTheAlternativeThatFits)
{
    using Inner = Either<Pair<Text, int>, Pair<Text, Text>>;
    using Outer = Pair<Inner, int>;
    const Type inner = documents::either<Pair<Text, int>, Pair<Text, Text>>(t, pair<Text, int>(t, utf8, number).xmlName("n"),
                                                                            pair<Text, Text>(t, utf8, utf8).xmlName("n"));
    const Type first = t.sequence<Outer>("First", {t.field("i", inner, &Outer::a), t.field("a", number, &Outer::b)});
    const Type second = t.sequence<Outer>("Second", {t.field("i", inner, &Outer::a), t.field("b", number, &Outer::b)});
    int pdu = t.requirePdu(documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o")));
    // Set up by hand, since the fixture's decode does not take an area from the caller.
    world.emplace(t, linkOf(rulesNamed("E-XER"), t), vyrLinkConstraint);
    ASSERT_EQ(vyrSetEncodingRules(&*world, VYR_EXER), 0);

    std::string document = "<E><o><i><n><a>text</a><b>x</b></n></i><b>1</b></o></E>";
    // The area is aligned for the pointers and counts that the value is made of, since the decoded
    // structs are laid out directly in it.
    alignas(8) unsigned char area[1000] = {};
    auto* encoding = reinterpret_cast<unsigned char*>(document.data());
    auto length = static_cast<std::uint32_t>(document.size());
    // With BUFFER_PROVIDED the pointer goes in as the start of the area and its size goes in as
    // the room. The call gets the addresses of these variables, so they cannot be constants.
    void* decoded = area;
    std::uint32_t room = sizeof area;
    char message[512] = "";
    // The global function has to be named with ::, as the fixture's own decode would hide it.
    ASSERT_EQ(::decode(&*world, &pdu, &encoding, &length, &decoded, &room, nullptr, BUFFER_PROVIDED, message), 0) << message;
    // Both levels have to hold their second alternative: <b>1</b> rules out First, and the x in
    // the inner <b> is no number. What a failed attempt had put in the same place must not show
    // through, so the text is compared as well.
    const auto& value = *static_cast<const Either<Outer, Outer>*>(decoded);
    EXPECT_EQ(value.choice, 2);
    EXPECT_EQ(value.y.a.choice, 2);
    EXPECT_EQ(value.y.b, 1);
    EXPECT_EQ(std::string_view(value.y.a.y.b.elements, value.y.a.y.b.count), "x");
}

// Only what may be ruled out by its text is read twice in an attempt.
TEST_F(ExerDecodeAttempts, ATextThatFitsAnywayIsNotLookedAtFirst)
{
    using Part = Pair<Text, int>;
    const Type first = t.sequence<Part>("First", {t.field("t", utf8, &Part::a), t.field("a", number, &Part::b)});
    const Type second = t.sequence<Part>("Second", {t.field("t", utf8, &Part::a), t.field("b", number, &Part::b)});
    const Type either = documents::either<Part, Part>(t, first.xmlName("n"), second.xmlName("n"));
    // The text takes 4,000 octets and stands in front of the element that tells the two types
    // apart.
    const std::string document = "<E><n><t>" + repeated("text ", 800) + "</t><b>1</b></n></E>";
    const auto value = decode<Either<Part, Part>>(either, document);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
    // At one unit for an octet, charging the text in both attempts would give about 2. The limit
    // of 1.2 leaves room for the tags and for little else.
    EXPECT_LT(chargedForEachOctet(document), 1.2);
}

// Only the value of the attribute tells the alternatives apart.
TEST_F(ExerDecodeAttempts, AnAttributeOfAnotherTypeCostsTheSameInALongList)
{
    struct Part
    {
        int number;
        Text text;
    };
    struct Item
    {
        std::uint16_t choice;
        Part part;
    };
    // Both types are called <n> and have an attribute x, so neither the names nor the content of
    // the element rule anything out. The value a is no number, which leaves the second.
    const Type numbered = t.sequence<Part>("Numbered", {t.field("x", number.attribute(), &Part::number)});
    const Type named = t.sequence<Part>("Named", {t.field("x", utf8.attribute(), &Part::text)});
    const Type item = t.choice<Item>("Item").fields(
        {t.field("a", numbered.xmlName("n"), &Item::part), t.field("b", named.xmlName("n"), &Item::part)});
    const Type list = t.sequenceOf(item).named("L").as<Counted<Item>>();
    const std::string document = "<L>" + repeated("<n x='a'></n>", 1'000) + "</L>";
    // The same limit holds with and without skipping of unknown XML, a mode in which a mismatch
    // must not be passed over as something unknown.
    for (const std::uint32_t flags : {std::uint32_t{0}, std::uint32_t{VYR_SKIP_UNKNOWN_XML}}) {
        const auto value = decode<Counted<Item>>(list, document, flags);
        ASSERT_TRUE(value) << world->message();
        EXPECT_EQ(value->elements[0].choice, 2);
        EXPECT_LT(chargedForEachOctet(document), 100);
    }
}

// The value stands in the element of its place, which is tried.
TEST_F(ExerDecodeAttempts, ADeferredValueMayNotFit)
{
    using Numbers = Pair<int, int>;
    // Two needs both <a> and <b>, while One is content with <a>. They share a struct, but in One
    // the second number is not described at all.
    const Type two = pair<int, int>(t, number, number).named("Two").as<Numbers>();
    const Type one = t.sequence<Numbers>("One", {t.field("a", number, &Numbers::a)}).as<Numbers>();
    const Type either =
        documents::either<VyrOpenTypeValue, VyrOpenTypeValue>(t, t.deferred(two).xmlName("n"), t.deferred(one).xmlName("n"));
    // The document has no <b>, so the contents do not fit Two. That has to be noticed while <n> is
    // being matched, because the second alternative could not be chosen later.
    const auto value =
        decode<Either<VyrOpenTypeValue, VyrOpenTypeValue>>(either, "<E><n><a>1</a></n></E>", IGNORE_DEFER_DECODING);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
}

// <i> is read twice, the second time without the check that had told its components apart: an OID-IRI begins with "/".
TEST_F(ExerDecodeAttempts, AConstraintMayCountInOneAttemptOnly)
{
    struct Inner
    {
        std::uint8_t present;
        char *iri, *text;
    };
    using Outer = Pair<Inner, int>;
    // Both components are called <n>. The check of the OID-IRI is what would send "ISO" to the
    // text, since it has no "/" in front.
    const Type inner = t.sequence<Inner>("Inner", {t.field("iri", t.string(35).xmlName("n"), &Inner::iri).optional(0x80),
                                                   t.field("text", utf8.xmlName("n"), &Inner::text).optional(0x40)});
    const Type first = t.sequence<Outer>("First", {t.field("i", inner, &Outer::a), t.field("a", number, &Outer::b)});
    const Type second = t.sequence<Outer>("Second", {t.field("i", inner, &Outer::a), t.field("b", number, &Outer::b)});
    const Type either = documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o"));
    const auto value = decode<Either<Outer, Outer>>(either, "<E><o><i><n>ISO</n></i><b>1</b></o></E>", NOCONSTRAIN);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
    // This is the bit of the IRI. Without the check the first component that is called <n> takes
    // the value, so what the checked attempt had found out about <n> must not decide here.
    EXPECT_EQ(value->y.a.present, 0x80);
}

// Within the first alternative <k> belongs to that, within the second it is an extension of the UNTAGGED value.
TEST_F(ExerDecodeAttempts, TheElementsAroundAnUntaggedValueMayDiffer)
{
    using Numbers = Pair<int, int>;
    struct Inner
    {
        std::uint8_t present;
        Numbers numbers;
        Pair<Text, Text> texts;
    };
    struct Outer
    {
        std::uint8_t present;
        Inner inner;
        int k, z;
    };
    // The two markers enclose a place for extensions between n and q, where elements unknown to
    // the type may stand.
    const Type numbers = t.sequence<Numbers>(
        "Numbers", {t.field("n", number, &Numbers::a), t.more(), t.more(), t.field("q", number, &Numbers::b)});
    // Numbers and texts both begin with <n> and neither has an element of its own, so the elements
    // behind <n> have to decide between them.
    const Type inner = t.sequence<Inner>(
        "Inner", {t.field("numbers", numbers.untagged(), &Inner::numbers).optional(0x80),
                  t.field("texts", pair<Text, Text>(t, utf8.xmlName("n"), utf8).untagged(), &Inner::texts).optional(0x40)});
    const Type first = t.sequence<Outer>(
        "First", {t.field("inner", inner.untagged(), &Outer::inner), t.field("k", number, &Outer::k).optional(0x80)});
    const Type second = t.sequence<Outer>(
        "Second", {t.field("inner", inner.untagged(), &Outer::inner), t.field("z", number, &Outer::z).optional(0x80)});
    const Type either = documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o"));
    // In First the numbers would end before <k>, which is a component there, and <q> is then left
    // over. In Second nothing is called k, so it is passed over as an extension, and <q> and <z>
    // find their places. An end of the numbers noted in the first attempt would be wrong in the
    // second.
    const auto value = decode<Either<Outer, Outer>>(either, "<E><o><n>1</n><k>5</k><q>2</q><z>3</z></o></E>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
    EXPECT_EQ(value->y.inner.present, 0x80);
    // Shows that reading went on behind the extension, since q is the second of the numbers.
    EXPECT_EQ(value->y.inner.numbers.b, 2);
}

// In the first alternative a component tells that the open type holds an INTEGER. In the second there is none.
TEST_F(ExerDecodeAttempts, AnOpenTypeMayDependOnAComponentOutside)
{
    struct Inner
    {
        std::uint8_t present;
        Pair<VyrOpenTypeValue, int> open;
        Pair<Text, Text> text;
    };
    struct Outer
    {
        int key;
        Inner inner;
        int last;
    };
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    // Ties the key 7 to the PDU of an INTEGER called N. An open type governed by this set takes
    // its type from the object whose key matches.
    const KeyedType object{7, static_cast<std::uint16_t>(t.requirePdu(number.named("N").as<int>()))};
    const ObjectSet set = keyedTypes(t, {&object});
    // Made without fields at first, because the constraint of the open type names First, and First
    // contains the inner type that holds this open type.
    const Type first = t.sequence<Outer>("First"), second = t.sequence<Outer>("Second");
    // The constraint looks for its key in First alone. Inside Second the same inner type finds no
    // key, so nothing says what the open type holds.
    const Type open = t.openType().constrained(selectedBy(set, "Type", {{first, "key", "key"}}));
    const Type inner = t.sequence<Inner>(
        "Inner", {t.field("open", pair<VyrOpenTypeValue, int>(t, open, number).xmlName("n"), &Inner::open).optional(0x80),
                  t.field("text", pair<Text, Text>(t, utf8, utf8).xmlName("n"), &Inner::text).optional(0x40)});
    first.fields(
        {t.field("key", number, &Outer::key), t.field("inner", inner, &Outer::inner), t.field("a", number, &Outer::last)});
    second.fields(
        {t.field("key", number, &Outer::key), t.field("inner", inner, &Outer::inner), t.field("b", number, &Outer::last)});
    const Type either = documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o"));
    // In First the key 7 demands an INTEGER in <N>, and x is none. In Second the contents stay
    // open and are accepted as they are. The failure depends on the type around the value, so it
    // must not be taken over from one attempt to the next.
    const auto value = decode<Either<Outer, Outer>>(
        either, "<E><o><key>7</key><inner><n><a><N>x</N></a><b>1</b></n></inner><b>1</b></o></E>", AUTOMATIC_ENCDEC);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
    EXPECT_EQ(value->y.inner.present, 0x80);
}

// In the first alternative a scope of component relations, with the violation, lies inside an element scope.
TEST_F(ExerDecodeAttempts, AViolationMayStandInsideScopesOfRelations)
{
    using Keyed = Pair<int, VyrOpenTypeValue>;
    using Element = Pair<Keyed, int>;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    const KeyedType object{7, static_cast<std::uint16_t>(t.requirePdu(number.named("N").as<int>()))};
    const ObjectSet set = keyedTypes(t, {&object});
    // Made before its fields, as the constraint of the open type in it refers back to it.
    const Type keyed = t.sequence<Keyed>("Keyed");
    const Type open = t.openType().constrained(selectedBy(set, "Type", {{keyed, "a", "key"}}));
    // The range ends at 6 but the only object has the key 7, so a value that selects a type also
    // violates the constraint.
    keyed.fields({t.field("a", number.range(0, 6), &Keyed::a), t.field("b", open, &Keyed::b)});
    const Type first = pair<Keyed, int>(t, keyed, number).with(VYR_TYPE_ELEMENT_SCOPE);
    // Reads the same elements without a range and without a relation, so the 7 that rules out the
    // first alternative is acceptable here.
    const Type second = pair<Keyed, int>(t, pair<int, VyrOpenTypeValue>(t, number, t.openType()), number);
    const Type either = documents::either<Element, Element>(t, first.xmlName("n"), second.xmlName("n"));
    // The violation comes up while the scopes of the first alternative are open. They have to be
    // closed properly before the second is tried, which then starts from the state in front of
    // <n>.
    const auto value =
        decode<Either<Element, Element>>(either, "<E><n><a><a>7</a><b><N>5</N></b></a><b>1</b></n></E>", AUTOMATIC_ENCDEC);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
}

// The path to an open type is noted before its contents are decoded, and goes on in all that they are tried as.
TEST_F(ExerDecodeAttempts, ContentsOfOpenTypesMayHoldOpenTypesInTheirTurn)
{
    using Keyed = Pair<VyrOpenTypeValue, int>;
    using Inner = Pair<Counted<Keyed>, int>;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    // The second object is not a constant, since its PDU does not exist yet: that type contains
    // lists of Keyed, and Keyed depends on the set that contains the object.
    KeyedType ofNumber{7, static_cast<std::uint16_t>(t.requirePdu(number.named("N").as<int>()))}, ofLists{8, 0};
    const Type keyed = t.sequence<Keyed>("Keyed");
    const ObjectSet set = keyedTypes(t, {&ofNumber, &ofLists});
    keyed.fields({t.field("a", t.openType().constrained(selectedBy(set, "Type", {{keyed, "b", "key"}})), &Keyed::a),
                  t.field("b", number, &Keyed::b)});
    const Type list = t.sequenceOf(keyed);
    const Type first = t.sequence<Inner>("First", {t.field("l", list, &Inner::a), t.field("a", number, &Inner::b)});
    const Type second = t.sequence<Inner>("Second", {t.field("l", list, &Inner::a), t.field("b", number, &Inner::b)});
    // Closes the circle. The set was given the address of this object, so the type filled in here
    // is seen through it, provided that it happens before the first decode links the table.
    ofLists.type =
        static_cast<std::uint16_t>(t.requirePdu(documents::either<Inner, Inner>(t, first.xmlName("o"), second.xmlName("o"))));
    // The outer element has the key 8 and so holds one of the two lists, and the three elements of
    // that list have the key 7 and hold numbers. The key stands behind the open type each time,
    // and the argument becomes the last number.
    const auto document = [](const char* last) {
        const std::string numbers = repeated("<Keyed><a><N>5</N></a><b>7</b></Keyed>", 2);
        return "<L><Keyed><a><E><o><l>" + numbers + "<Keyed><a><N>" + last +
               "</N></a><b>7</b></Keyed></l><b>1</b></o></E></a><b>8</b></Keyed></L>";
    };
    const Type whole = list.named("L").as<Counted<Keyed>>();
    const auto value = decode<Counted<Keyed>>(whole, document("5"), AUTOMATIC_ENCDEC);
    ASSERT_TRUE(value) << world->message();
    EXPECT_FALSE(decode<Counted<Keyed>>(whole, document("x"), AUTOMATIC_ENCDEC));
    // PDUs are numbered as they are made: the number is 1, the two lists are 2, and L is 3. The
    // path leads from the third element of the inner list out to the first element of L, although
    // the inner list was tried as part of two types.
    EXPECT_THAT(world->message(), testing::ContainsRegex("element #3 .* of PDU #2 .* of element #1 .* of PDU #3 'L'"));
}

// The two types of <w> share their alternatives, but a constraint takes the number out of the first.
TEST_F(ExerDecodeAttempts, TheTypesOfOneElementMayDifferInTheirConstraints)
{
    using Word = Either<int, Text>;
    using Outer = Pair<Word, int>;
    t.flags(VYR_TABLE_CONSTRAINTS);
    const Type word = documents::either<int, Text>(t, number, utf8);
    // Takes the number out while the alternatives and their names stay, so the element looks the
    // same for both types.
    const Type noNumber = word.constrained(withSomeComponents({{"x", Rule::absent}, {"y"}}));
    const Type first =
        t.sequence<Outer>("First", {t.field("w", noNumber.useUnion(), &Outer::a), t.field("a", number, &Outer::b)});
    const Type second =
        t.sequence<Outer>("Second", {t.field("w", word.useUnion(), &Outer::a), t.field("b", number, &Outer::b)});
    const Type either = documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o"));
    // In First the 5 can be nothing but a text, and First then fails at <b>. In Second it has to
    // be a number again, choice 1. If the refusal of the number were kept for <w> as such, the
    // result would be the text, choice 2.
    const auto value = decode<Either<Outer, Outer>>(either, "<E><o><w>5</w><b>1</b></o></E>");
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
    EXPECT_EQ(value->y.a.choice, 1);
}

// <n> is the key of the contents, or an OID-IRI where nothing checks that, so the type in <c> is another one the second time.
TEST_F(ExerDecodeAttempts, TheTypeOfContentsMayDependOnWhatPrecedesThem)
{
    struct Holder
    {
        VyrOpenTypeValue value;
    };
    struct Inner
    {
        std::uint8_t present;
        char* iri;
        int key;
        Either<Contained<Holder>, Text> body;
    };
    using Outer = Pair<Inner, int>;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    // The value in <c> is an open type, and its type depends on the key: 1 stands for a text and 7
    // for a number.
    const KeyedType ofText{1, static_cast<std::uint16_t>(t.requirePdu(utf8.as<Text>()))};
    const KeyedType ofNumber{7, static_cast<std::uint16_t>(t.requirePdu(number.as<int>()))};
    const ObjectSet set = keyedTypes(t, {&ofText, &ofNumber});

    // Without the flag the type itself does not ask for the check of an OID-IRI, so the 7 in <n>
    // may be taken for one.
    const Type inner = t.sequence<Inner>("Inner"), iri = t.string(35).withoutExerFlags(VYR_EXER_CHECKED);
    const Type open = t.openType().constrained(selectedBy(set, "Type", {{inner, "key", "key"}}));
    const Type holder = t.sequence<Holder>("Holder", {t.field("value", open, &Holder::value)});
    const Type contents = t.containing(t.octetString(), holder, VYR_BER);
    const Type body = documents::either<Contained<Holder>, Text>(t, contents.xmlName("c"), utf8.xmlName("c"));
    // The IRI and the key are both called <n>, and the document has one such element. If the IRI
    // takes it, the key is absent and counts as its default, 1. If the key takes it, the key is 7.
    // The contents in <c> are thus judged by different types.
    inner.fields({t.field("iri", iri.xmlName("n"), &Inner::iri).optional(0x80),
                  t.field("key", number.xmlName("n"), &Inner::key).defaultsTo(1).present(0x40),
                  t.field("body", body.untagged(), &Inner::body)});
    const Type first = t.sequence<Outer>("First", {t.field("i", inner, &Outer::a), t.field("a", number, &Outer::b)});
    const Type second = t.sequence<Outer>("Second", {t.field("i", inner, &Outer::a), t.field("b", number, &Outer::b)});
    const Type either = documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o"));
    const std::string document = "<E><o><i><n>7</n><c>3005A0030C0178</c></i><b>1</b></o></E>";
    const auto value = decode<Either<Outer, Outer>>(either, document, NOCONSTRAIN | AUTOMATIC_ENCDEC);
    ASSERT_TRUE(value) << world->message();
    // The bit of the IRI is set and that of the key is not, so the key is 1 and the contents are a
    // text.
    EXPECT_EQ(value->y.a.present, 0x80);
    // The contained value was accepted. A refusal noted while the key was 7 would have left the
    // plain text, choice 2.
    EXPECT_EQ(value->y.a.body.choice, 1);
}

// Many failures that lie close together leave room for those behind them.
TEST_F(ExerDecodeAttempts, LevelsBehindManyWordsDoNotMultiply)
{
    using Outer = Pair<Counted<Tree>, int>;
    const Type list = t.sequenceOf(treeType(t));
    const Type first = t.sequence<Outer>("First", {t.field("l", list, &Outer::a), t.field("a", number, &Outer::b)});
    const Type second = t.sequence<Outer>("Second", {t.field("l", list, &Outer::a), t.field("b", number, &Outer::b)});
    const Type either = documents::either<Outer, Outer>(t, first.xmlName("o"), second.xmlName("o"));
    // The 10,000 words each fail as a number before the nested levels begin. If they used up all
    // the room for failures, the 25 levels behind them would double the work each time, to some 33
    // million readings. The whole list stands in an ambiguous <o> besides, so it is needed twice.
    const std::string document = "<E><o><l><leaf>" + repeated("5x ", 10'000) + "</leaf>" + repeated("<n><t>", 25) +
                                 "<leaf>5x</leaf>" + repeated("</t><b>1</b></n>", 25) + "</l><b>1</b></o></E>";
    const auto value = decode<Either<Outer, Outer>>(either, document);
    ASSERT_TRUE(value) << world->message();
    EXPECT_EQ(value->choice, 2);
}

} // namespace
} // namespace vyr::test

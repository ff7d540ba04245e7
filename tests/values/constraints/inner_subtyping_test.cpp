/*
 * Checks constraints that reach into the parts of a value: components, alternatives, elements and
 * types that contain themselves. The fixture builds a Person or an Either around a given
 * constraint, and then a test takes one of two ways. The judge gives the error code with the value
 * at fault, while pathOf() has the value encoded and cuts the place of the fault out of the
 * encoder's message. Both work on the same table of types, to which types are added as a test goes
 * on.
 */
#include <vector>

#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

struct Person
{
    // The bits of present count from the top, one for each component that can be left out. id has
    // none, since it is mandatory.
    static constexpr std::uint8_t hasAge = 0x80;
    static constexpr std::uint8_t hasSize = 0x40;

    std::uint8_t present;
    Int id;
    Int age;
    Int size;
};

struct Either
{
    std::uint16_t choice;
    Int number; // both alternatives
};

struct Chain
{
    static constexpr std::uint8_t hasNext = 0x80;

    std::uint8_t present;
    Int id;
    Chain* next;
};

class InnerSubtyping : public testing::Test
{
protected:
    Type person(const Constraint& constraint)
    {
        const Type integer = t.integer();
        return t
            .sequence<Person>("Person", {t.field("id", integer, &Person::id),
                                         t.field("age", integer.implicitTag(0), &Person::age).optional(Person::hasAge),
                                         t.field("size", integer.implicitTag(1), &Person::size).optional(Person::hasSize)})
            .constrained(constraint);
    }
    Type either(const Constraint& constraint)
    {
        return t
            .choice<Either>("Either", {t.field("a", t.integer().implicitTag(0), &Either::number),
                                       t.field("b", t.integer().implicitTag(1), &Either::number)})
            .constrained(constraint);
    }

    // The path in the message of an encoder.
    template <class T>
    std::string pathOf(const Type& type, const T& value)
    {
        // The type registered last has the highest number, which is why pduCount() serves as its
        // PDU number below.
        t.pdu(type.as<T>());
        World world(t, vyrLinkBer, vyrLinkConstraint);
        world.encode(VYR_BER, value, t.pduCount());
        const std::string message = world.message();
        const std::size_t start = message.find("; check ");
        // The path stands between "; check ", which has 8 characters, and the last " of PDU".
        // Searching from the end matters because the parts of a path are themselves joined by " of
        // ". Without a check in the message the result is empty.
        return start == message.npos ? "" : message.substr(start + 8, message.rfind(" of PDU") - start - 8);
    }

    Judge judge;
    // Refers into judge, which therefore has to be declared first.
    TableBuilder& t = judge.types;
};

TEST_F(InnerSubtyping, OfComponents)
{
    // The partial form says nothing about components that it does not list, so size may come or
    // go. A missing age gives 70, and an age outside the range gives 77.
    const Constraint adult = withSomeComponents({{"age", Rule::present, range(18, 120)}});
    EXPECT_EQ(judge(person(adult), Person{Person::hasAge, 1, 18, 0}), "ok");
    EXPECT_EQ(judge(person(adult), Person{Person::hasAge | Person::hasSize, 1, 18, 0}), "ok");
    EXPECT_EQ(judge(person(adult), Person{0, 1, 18, 0}), "70: ");
    EXPECT_EQ(judge(person(adult), Person{Person::hasAge, 1, 17, 0}), "77: value = 17");

    const Constraint ageOnly = withComponents({{"age", Rule::present}});
    EXPECT_EQ(judge(person(ageOnly), Person{Person::hasAge, 1, 18, 0}), "ok"); // id can't be left out
    // The full form forbids the optional components that it does not list: size is there, hence
    // 71.
    EXPECT_EQ(judge(person(ageOnly), Person{Person::hasAge | Person::hasSize, 1, 18, 0}), "71: ");
    const Constraint idOnly = withComponents({{"id", Rule::none, range(1, 5)}});
    EXPECT_EQ(judge(person(idOnly), Person{0, 1, 0, 0}), "ok");
    EXPECT_EQ(judge(person(idOnly), Person{0, 6, 0, 0}), "77: value = 6");
    EXPECT_EQ(judge(person(idOnly), Person{Person::hasSize, 1, 0, 0}), "71: ");

    const Constraint noAge = withSomeComponents({{"age", Rule::absent}});
    EXPECT_EQ(judge(person(noAge), Person{0, 1, 0, 0}), "ok");
    EXPECT_EQ(judge(person(noAge), Person{Person::hasAge, 1, 0, 0}), "71: ");
    // The value fails the first constraint for want of an age but meets the second, and one is
    // enough in a union.
    EXPECT_EQ(judge(person(adult | noAge), Person{0, 1, 0, 0}), "ok");
}

// {id 1} and {id 1, age 7} are one value where 7 is the DEFAULT. Only OPTIONAL components can be made absent or present.
TEST_F(InnerSubtyping, OfComponentsWithDefaultValues)
{
    const auto seven = [&](const Constraint& constraint) {
        const Type age = t.integer().implicitTag(0), size = t.integer().implicitTag(1);
        return t
            .sequence<Person>("Person", {t.field("id", t.integer(), &Person::id),
                                         t.field("age", age, &Person::age).defaultsTo(7).present(Person::hasAge),
                                         t.field("size", size, &Person::size).defaultsTo(0).present(Person::hasSize)})
            .constrained(constraint);
    };
    const Type young = seven(withSomeComponents({{"age", Rule::none, range(1, 5)}}));
    EXPECT_EQ(judge(young, Person{Person::hasAge, 1, 5, 0}), "ok");
    EXPECT_EQ(judge(young, Person{Person::hasAge, 1, 7, 0}), "77: value = 7");
    // The age counts as 7 although the member holds 0, because its presence bit is not set.
    // Leaving the default out gives the same verdict as sending it.
    EXPECT_EQ(judge(young, Person{0, 1, 0, 0}), "77: value = 7");
    EXPECT_EQ(judge(seven(withSomeComponents({{"size", Rule::none, range(1, 5)}})), Person{0, 1, 0, 0}), "77: value = 0");
    // Rule::present asks nothing of a component with a default value. The absent age stands for 7,
    // which lies within 5 to 9.
    EXPECT_EQ(judge(seven(withComponents({{"age", Rule::present, range(5, 9)}})), Person{0, 1, 0, 0}), "ok");
    // Nor does the full form forbid such a component when it is not listed, whether it holds its
    // default of 7 or an 8.
    for (const Int age : {7, 8}) EXPECT_EQ(judge(seven(withComponents({{"id"}})), Person{Person::hasAge, 1, age, 0}), "ok");
}

TEST_F(InnerSubtyping, OfAlternatives)
{
    // The choice counts from 1, so 2 selects b. Rule::present on an alternative means that it has
    // to be the chosen one.
    const Constraint mustBeB = withSomeComponents({{"b", Rule::present, range(1, 5)}});
    EXPECT_EQ(judge(either(mustBeB), Either{2, 5}), "ok");
    EXPECT_EQ(judge(either(mustBeB), Either{1, 5}), "71: ");
    EXPECT_EQ(judge(either(mustBeB), Either{2, 6}), "77: value = 6");
    EXPECT_EQ(judge(either(withSomeComponents({{"a", Rule::absent}})), Either{1, 5}), "71: ");
    // As with components, the full form rules out what it does not list, here b.
    EXPECT_EQ(judge(either(withComponents({{"a", Rule::optional}})), Either{2, 5}), "71: ");
    EXPECT_EQ(judge(either(withComponents({{"a", Rule::optional}})), Either{1, 5}), "ok");
}

TEST_F(InnerSubtyping, OfElements)
{
    Int numbers[] = {1, 7, 8};
    const Type list = t.sequenceOf(t.integer()).constrained(withComponent(range(1, 5)));
    EXPECT_EQ(judge(list, Counted<Int>{1, numbers}), "ok");
    // 7 and 8 are both out of range, and the first of them is reported.
    EXPECT_EQ(judge(list, Counted<Int>{3, numbers}), "77: value = 7");
    // The same list type, this time held as linked nodes instead of an array with a count. The
    // fault is in the second node, so the links have to be followed.
    Node<Int> last{nullptr, 9};
    Node<Int> first{&last, 1};
    EXPECT_EQ(judge(list, &first), "77: value = 9");
}

TEST_F(InnerSubtyping, IsNamedInMessages)
{
    Int numbers[] = {1, 7, 8};
    const Type list = t.sequenceOf(t.integer()).constrained(withComponent(range(1, 5)));
    EXPECT_EQ(pathOf(list, Counted<Int>{3, numbers}), "element #2 (type: INTEGER)");
    // Elements are counted from 1. A missing component is named as well, although the value has no
    // such part: Person{} has no presence bit set.
    EXPECT_EQ(pathOf(person(withSomeComponents({{"age", Rule::present}})), Person{}), "field 'age' (type: INTEGER)");

    struct People
    {
        Counted<Person> all;
    };
    Person people[] = {{Person::hasAge, 1, 20, 0}, {Person::hasAge, 1, 7, 0}};
    // This constraint sits on the outermost type and reaches the age through the list. The
    // constraint on the element type below asks nothing of id, so the fault is found from outside,
    // and the path still has to name each level from the inside out.
    const Constraint adults =
        withSomeComponents({{"all", Rule::none, withComponent(withSomeComponents({{"age", Rule::present, range(18, 99)}}))}});
    const Type group =
        t.sequence<People>("People",
                           {t.field("all", t.sequenceOf(person(withSomeComponents({{"id", Rule::none}}))), &People::all)})
            .constrained(adults);
    EXPECT_EQ(pathOf(group, People{{2, people}}),
              "field 'age' (type: INTEGER) of element #2 (type: Person) of field 'all' (type: SEQUENCE OF)");
}

// A value may belong to the set behind EXCEPT for want of parts that could be outside. Then it is itself at fault.
TEST_F(InnerSubtyping, BlamesNoPartThatIsValid)
{
    struct Order
    {
        Counted<Int> items;
    };
    // An empty list has no element outside 1 to 2, so it belongs to the excluded set. No element
    // can be blamed, and the path ends at the list.
    const Type items = t.sequenceOf(t.integer()).constrained(sizeIs(range(0, 5)).except(withComponent(range(1, 2))));
    const Type order = t.sequence<Order>("Order", {t.field("items", items, &Order::items)});
    EXPECT_EQ(pathOf(order, Order{}), "field 'items' (type: SEQUENCE OF)");

    const Constraint anyId =
        withSomeComponents({{"id", Rule::none, range(1, 2)}}) | withSomeComponents({{"id", Rule::none, range(5, 9)}});
    // id 6 is in the second range of anyId. An age of 9 keeps the value out of the excluded set,
    // but without an age nothing contradicts 1 to 5, so the value is excluded.
    const Type ageless = person(anyId.except(withSomeComponents({{"age", Rule::none, range(1, 5)}})));
    EXPECT_EQ(judge(ageless, Person{Person::hasAge, 6, 9, 0}), "ok");
    EXPECT_EQ(judge(ageless, Person{0, 6, 0, 0}), "78: ");
    // While the union is tried, id 6 fails its first range. That must not show up in the message,
    // since id is valid by the second.
    EXPECT_EQ(pathOf(ageless, Person{0, 6, 0, 0}).find("field"), std::string::npos);
}

// Lists in lists, each of one element, with a number at the bottom.
template <int depth>
struct Nested
{
    using List = Counted<typename Nested<depth - 1>::List>;
    // One element, which is the list of the level below. Static storage lets each level point to
    // the next without anyone having to build the chain.
    static inline List list{1, &Nested<depth - 1>::list};
};
// Ends the recursion. The 9 lies outside the range of 1 to 5 that the test asks for.
template <>
struct Nested<0>
{
    using List = Int;
    static inline Int list = 9;
};

TEST_F(InnerSubtyping, IsNamedHoweverDeepItLies)
{
    constexpr int depth = 20;
    Type list = t.integer();
    Constraint constraint = range(1, 5);
    // Type and constraint are wrapped in step, so that after 20 rounds the range applies to the
    // integer at the bottom. One more layer on either side and they would no longer fit.
    for (int i = 0; i < depth; ++i) {
        list = t.sequenceOf(list);
        constraint = withComponent(constraint);
    }
    const std::string path = pathOf(list.constrained(constraint), Nested<depth>::list);
    EXPECT_TRUE(path.starts_with("element #1 (type: INTEGER) of element #1 (type: SEQUENCE OF) of")) << path;
}

// Small ::= Chain (WITH COMPONENTS {..., next (Small)}) (WITH COMPONENTS {..., id (0..9), next (Small)}): each mention of Small
// asks for a check of all that follows.
TEST_F(InnerSubtyping, OfATypeByItself)
{
    // Named before it has fields, because next is itself a Chain.
    const Type chain = t.sequence<Chain>("Chain");
    chain.fields({t.field("id", t.integer().implicitTag(0), &Chain::id),
                  t.field("next", chain.implicitTag(1), &Chain::next).optional(Chain::hasNext)});
    Type small = chain;
    // small is captured by reference: the index is that of whatever small is when the function
    // runs, not of the plain chain that it starts as. small therefore has to outlive the
    // constraint's use.
    const Constraint included{ConstraintKind::includedType, [&small](TableBuilder& table, const VyrTypeEntry&) {
                                  return std::uintptr_t{table.index(small)};
                              }};
    for (const bool isUnion : {false, true}) {
        const Constraint first = withSomeComponents({{"next", Rule::none, included}});
        // Both constraints follow next into Small. If each mention were checked anew, the
        // intersection could double the work at each link, up to 2^59 visits to the last of 60
        // links, and the test would not come to an end.
        const Constraint second = withSomeComponents({{"id", Rule::none, range(0, 9)}, {"next", Rule::none, included}});
        small = chain.constrained(isUnion ? first | second : first & second).as<Chain>();
        t.pdu(small);
        // The vector gets its full size at once, so the addresses stored in next stay valid.
        std::vector<Chain> links(60, {Chain::hasNext, 5, nullptr});
        for (std::size_t i = 1; i < links.size(); ++i) links[i - 1].next = &links[i];
        // The last link was made like the others, with its presence bit set but a null next. The
        // bit has to go, or the chain would claim another link.
        links.back().present = 0;
        EXPECT_EQ(judge.judge(t.pduCount(), links[0]), "ok");
        // Only the second constraint limits id to 9. The union is still met through the first,
        // which does not look at id, while the intersection fails at the far end of the chain.
        links.back().id = 10;
        EXPECT_EQ(judge.judge(t.pduCount(), links[0]), isUnion ? "ok" : "77: value = 10");
    }
}

} // namespace
} // namespace vyr::test

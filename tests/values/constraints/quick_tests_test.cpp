// The plan's quick tests against the evaluator. Each random constraint is put on two types; the second also has a user function
// that accepts everything, which sends all its values to the evaluator. Both must get the same verdicts.
#include <algorithm>
#include <array>
#include <cstring>
#include <limits>
#include <random>
#include <vector>

#include "tests/values/constraints/verdict.hpp"
#include "values/constraints/check_plan.hpp"

namespace vyr::test {
namespace {

// Adds no condition of its own, so a constraint combined with it by & allows the same values as
// before.
int acceptAll(VyrGlobal*, const void*, void**) { return 0; }

// The tests choose a type and a supply of values, the fixture makes the random constraints, and
// compare() judges each value both ways. The counters gather over a whole test and are judged in
// TearDown.
class RandomConstraints : public testing::Test
{
protected:
    static constexpr int rounds = 150;

    // The limit must not be 0, so oneOf needs a list that is not empty.
    std::size_t below(std::size_t limit) { return random_() % limit; }
    template <class Items>
    auto oneOf(const Items& items)
    {
        return items[below(std::size(items))];
    }

    // Builds a tree of at most four leaves at the default depth of 2, and one time in four stops
    // early with a single leaf. Unions get five of nine choices, intersections three and
    // exclusions one, since the latter two easily leave no value at all.
    template <class Leaf>
    Constraint combined(const Leaf& leaf, int depth = 2)
    {
        if (depth == 0 || below(4) == 0) return leaf();
        // Both sides are drawn in statements of their own. Inside one expression the order of the
        // two calls would be up to the compiler, and the same seed could give other constraints.
        const Constraint left = combined(leaf, depth - 1);
        const Constraint right = combined(leaf, depth - 1);
        const std::size_t choice = below(9);
        return choice < 5 ? left | right : choice < 8 ? left & right : left.except(right);
    }

    template <class Leaf>
    Constraint perhapsExtensible(const Leaf& leaf)
    {
        const Constraint root = combined(leaf);
        // One in six gets an extension marker alone and one in six a marker with additions. The
        // additions are drawn from the same leaves as the root, so the two may overlap.
        const std::size_t choice = below(6);
        return forCheckerOnly(choice == 0 ? root.extensible() : choice == 1 ? root.extensible(combined(leaf)) : root);
    }

    // Without the bounds and the alphabet that coders go by: a random constraint may well allow nothing.
    static Constraint forCheckerOnly(Constraint constraint)
    {
        constraint.lower = constraint.upper = std::nullopt;
        constraint.alphabet.reset();
        return constraint;
    }

    template <class T>
    static std::vector<T> edgesOf()
    {
        std::vector<T> edges;
        // Gives the numbers around powers of two and their negatives, where widths and signs
        // change. For 7 bits these are 126 to 129 and -130 to -127. The cast wraps what does not
        // fit, so as std::int8_t 128 becomes -128. Narrow types therefore get many values more
        // than once.
        for (const int bits : {0, 3, 7, 8, 15, 16, 31, 32, 63})
            for (const std::uint64_t power : {std::uint64_t{1} << bits, 0 - (std::uint64_t{1} << bits)})
                for (const int step : {-2, -1, 0, 1}) edges.push_back(static_cast<T>(power + static_cast<std::uint64_t>(step)));
        return edges;
    }

    template <class T>
    Constraint numbers(const std::vector<T>& edges)
    {
        const T a = oneOf(edges);
        const T b = oneOf(edges);
        // The smaller number must come first, as the two are drawn in no order. One time in four a
        // single value takes the place of the range.
        return below(4) == 0 ? value(a) : range(std::min(a, b), std::max(a, b));
    }

    template <class T>
    Constraint includedNumbers(TableBuilder& t)
    {
        // T may differ in width and sign from the type that the constraint ends up on, so bounds
        // have to be compared by value across the two.
        return included(t.integer().as<T>().constrained(perhapsExtensible([&] { return numbers(edgesOf<T>()); })));
    }

    Constraint sizes()
    {
        // Includes 0 and 20, the shortest and the longest text that text() makes, and sizes on
        // either side of 4 and 8.
        return sizeIs(perhapsExtensible([&] { return numbers(std::vector<int>{0, 1, 2, 3, 4, 7, 8, 9, 16, 20}); }));
    }

    Constraint alphabet(bool isWide)
    {
        std::u32string characters;
        for (std::size_t ranges = 1 + below(2); ranges != 0; --ranges) {
            const char32_t a = oneOf(characterEdges);
            const char32_t b = oneOf(characterEdges);
            // The end is included. It is at most 0xFF, so the counter cannot wrap. Two ranges may
            // overlap and then name a character twice.
            for (char32_t character = std::min(a, b); character <= std::max(a, b); ++character) characters += character;
        }
        // The low octet of 0x141 is 0x41, the letter A. A test that looked at only eight bits
        // would confuse the two.
        if (isWide && below(2) == 0) characters += U'\u0141';
        return from(characters);
    }

    // One character throughout, and another in one position.
    template <class Character>
    std::vector<Character> text()
    {
        // Steps one below or above an edge, or stays on it. From 1 this reaches NUL, and in a char
        // 0xFF + 1 wraps to NUL as well.
        const auto nearEdge = [&] { return static_cast<Character>(oneOf(characterEdges) + below(3) - 1); };
        std::vector<Character> characters(below(21), static_cast<Character>(oneOf(characterEdges)));
        // A single odd character at a random place shows whether a test skips a position, be it
        // the first, the last or one between. An empty text has no place for it.
        if (!characters.empty())
            characters[below(characters.size())] = below(8) == 0 ? static_cast<Character>(0x141) : nearEdge();
        return characters;
    }

    // The type alone and through a pointer. forEachValue hands values to the function that it is given.
    template <class T, class Values>
    void compare(TableBuilder& t, const Type& type, const Constraint& constraint, const Values& forEachValue)
    {
        // Neither type may differ from the other in anything but the user function, or a
        // difference in the verdicts would prove nothing.
        const Type quick = type.constrained(constraint);
        const Type evaluated = type.constrained(constraint & userConstraint(acceptAll));
        t.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags();
        // The order gives the numbers used below: 1 and 2 are the value itself, 3 and 4 a pointer
        // to it, with the quick type first in both pairs.
        t.pdu(quick.as<T>()).pdu(evaluated.as<T>()).pdu(quick.as<T*>()).pdu(evaluated.as<T*>());
        const std::uint16_t index = t.index(quick.as<T>());
        World world(t, vyrLinkConstraint);
        forEachValue([&](const T& value) {
            // Behind a pointer a value is as long as it says, also beyond its array.
            alignas(T) std::uint8_t block[sizeof value + 256] = {};
            // A Varying of 20 characters may claim 200. Behind a pointer the check may follow that
            // length 180 characters past the array, and the 256 zero octets after the copy leave
            // room for it.
            const void* const pointer = std::memcpy(block, &value, sizeof value);
            for (const std::uint32_t flags : {std::uint32_t{0}, std::uint32_t{STRICT_CONSTRAINT_CHECKING}}) {
                vyrSetEncodingFlags(&world, flags | TRAPPING);
                const int expected = vyrCheckConstraints(&world, 2, &value);
                // A failed assertion leaves only this lambda, not the test. The loops over the
                // rounds therefore ask HasFailure() before they go on.
                ASSERT_EQ(vyrCheckConstraints(&world, 1, &value), expected);
                ASSERT_EQ(vyrCheckConstraints(&world, 3, &pointer), vyrCheckConstraints(&world, 4, &pointer));
                ++(expected == 0 ? valid_ : invalid_);
            }
            const CheckedType& checked = checkPlanOf(world)[index];
            // A type may have no quick test, so the pointer is looked at first. This counts values
            // that the quick test lets through by itself. One that it does not pass can still be
            // valid, as it then goes to the evaluator.
            if (checked.passes && checked.passes(checked, reinterpret_cast<const std::uint8_t*>(&value))) ++passedQuickly_;
        });
    }

    template <class T>
    void compareNumbers()
    {
        // The values tried come from the same list as the bounds, so many of them fall exactly on
        // a bound or next to one.
        const std::vector<T> edges = edgesOf<T>();
        const auto eachEdge = [&](const auto& check) { std::ranges::for_each(edges, check); };
        for (int round = 0; round < rounds && !HasFailure(); ++round) {
            TableBuilder t;
            const Constraint constraint = perhapsExtensible([&] {
                // A quarter of the leaves come from a contained type of a fixed width and sign,
                // whatever T is. Those types are made in t, which therefore has to exist before
                // the constraint.
                switch (below(12)) {
                    case 0: return includedNumbers<std::int64_t>(t);
                    case 1: return includedNumbers<std::uint64_t>(t);
                    case 2: return includedNumbers<std::int8_t>(t);
                    default: return numbers(edges);
                }
            });
            compare<T>(t, t.integer(), constraint, eachEdge);
        }
    }

    // hold: makes a T of the characters.
    template <class T, class Character = char, class Hold>
    void compareStrings(std::vector<int> tags, const Hold& hold, bool isPadded = false)
    {
        for (int round = 0; round < rounds && !HasFailure(); ++round) {
            TableBuilder t;
            const Type string = t.string(oneOf(tags));
            const Constraint constraint =
                perhapsExtensible([&] { return below(2) ? sizes() : alphabet(sizeof(Character) > 1); });
            compare<T>(t, isPadded ? string.padded() : string, constraint, [&](const auto& check) {
                for (int i = 0; i < 60; ++i) {
                    // Has to be a variable: hold may return something that only points to these
                    // characters, and check reads them through it.
                    std::vector<Character> characters = text<Character>();
                    check(hold(characters));
                }
            });
        }
    }

    // Neither side of the comparison may be rare.
    void TearDown() override
    {
        // With 1000 valid verdicts, at least 51 invalid ones are needed. If nothing was compared
        // at all, 0 is not greater than 0 and the test fails too.
        EXPECT_GT(invalid_, valid_ / 20);
        EXPECT_GT(passedQuickly_, valid_ / 20);
    }

private:
    // NUL is not among them, so constraints do not name it, but text() can still produce it.
    static constexpr char32_t characterEdges[] = {1, ' ', '0', '9', 'A', 'Z', 'a', 'z', '~', 0x7F, 0x80, 0xC3, 0xFF};
    // The fixed seed gives the same draws in each run, so a failure can be repeated. Any added or
    // removed draw changes the constraints that follow it in the same test.
    std::mt19937 random_{1};
    int valid_ = 0;
    int invalid_ = 0;
    int passedQuickly_ = 0;
};

TEST_F(RandomConstraints, OfIntegers)
{
    compareNumbers<std::int8_t>();
    compareNumbers<std::uint8_t>();
    compareNumbers<std::int16_t>();
    compareNumbers<std::uint16_t>();
    compareNumbers<std::int32_t>();
    compareNumbers<std::uint32_t>();
    compareNumbers<std::int64_t>();
    compareNumbers<std::uint64_t>();
}

// Some have more gaps than a NumberSet holds.
TEST_F(RandomConstraints, OfEnumerators)
{
    for (int round = 0; round < rounds && !HasFailure(); ++round) {
        TableBuilder t;
        if (below(5) == 0) t.flags(VYR_TABLE_ENUM_INDEXES);
        std::vector<NamedNumber> root, additions;
        // A number gets a name with a chance of one in 2 to 21, so some enumerations are nearly
        // closed and others full of gaps.
        const std::size_t density = 2 + below(20);
        // Zero is always taken and is below 40, so root has at least one element and front() and
        // back() can be used. Numbers from 40 up go to the additions.
        for (int number = -60; number <= 60; ++number)
            if (number == 0 || below(density) == 0)
                (number < 40 ? root : additions).push_back({std::to_string(number), number});
        const Type type = below(2) ? t.enumerated(root) : t.enumerated(root, additions);
        // The two ends of the root and 41, which is an addition, or no enumerator at all if it was
        // not drawn.
        const Constraint some = equalTo(root.front().number) | equalTo(root.back().number) | equalTo(Int{41});
        compare<Int>(t, type, forCheckerOnly(below(4) == 0 ? some : included(type.as<Int>())), [](const auto& check) {
            // Goes two numbers beyond either end of the names. The largest Int follows as a value
            // far outside them.
            for (Int number = -62; number <= 62; ++number) check(number);
            check(std::numeric_limits<Int>::max());
        });
    }
}

TEST_F(RandomConstraints, OfCharacterStrings)
{
    const std::vector<int> tags = {12, 18, 19, 20, 22, 26};
    // One string in thirty has a null pointer while its size may say otherwise. Both ways of
    // checking have to treat it alike.
    const auto counted = [&]<class Character>(std::vector<Character>& characters) {
        return Counted<Character, std::uint16_t>{static_cast<std::uint16_t>(characters.size()),
                                                 below(30) == 0 ? nullptr : characters.data()};
    };
    compareStrings<Counted<char, std::uint16_t>>(tags, counted);
    compareStrings<Counted<std::uint16_t, std::uint16_t>, std::uint16_t>({30}, counted);
    compareStrings<Counted<std::uint32_t, std::uint16_t>, std::uint32_t>({28}, counted);
    compareStrings<Varying<char, 20, std::uint8_t>>(tags, [&](const std::vector<char>& characters) {
        // One length in thirty is 200, ten times what the array holds. The characters copied are
        // still at most 20, as text() makes no more.
        Varying<char, 20, std::uint8_t> string{static_cast<std::uint8_t>(below(30) == 0 ? 200 : characters.size()), {}};
        std::ranges::copy(characters, string.elements);
        return string;
    });

    // In an array, ended by a NUL or filled with spaces.
    for (const bool isPadded : {false, true}) {
        // One place more than the longest text, so at least one NUL or space follows it.
        char array[21];
        const auto inArray = [&](const std::vector<char>& characters) -> const char(&)[21] {
            // Must come before the copy, or the end of a longer text from the call before would
            // still be there. The array is shared by the calls, so a result is good only until the
            // next one.
            std::ranges::fill(array, isPadded ? ' ' : '\0');
            std::ranges::copy(characters, array);
            return array;
        };
        compareStrings<char[21]>(tags, inArray, isPadded);
    }
}

TEST_F(RandomConstraints, OfSizes)
{
    std::uint8_t octets[24] = {};
    Int numbers[24] = {};
    Node<Int> nodes[24] = {};
    // Each node leads to the one before it, so a list of any size from 1 up starts at nodes[size -
    // 1] and ends at nodes[0].
    for (std::size_t i = 1; i < std::size(nodes); ++i) nodes[i].next = &nodes[i - 1];
    // Outside 0..5, and at index 8 in both forms. Lists of up to 8 elements do not contain it and
    // longer ones do, so size and elements can fail separately.
    numbers[8] = nodes[8].element = -1;

    for (int round = 0; round < 4 * rounds && !HasFailure(); ++round) {
        TableBuilder t;
        const Constraint constraint = perhapsExtensible([&] {
            // Contained types occur only in the rounds for octet strings, because the type
            // included there is an octet string itself.
            if (round % 6 != 0 || below(4) != 0) return sizes();
            return included(t.octetString().constrained(sizes()).as<Counted<std::uint8_t>>());
        });
        // Half of the lists have elements without a constraint, where the size alone decides.
        const Type list = t.sequenceOf(below(2) ? t.integer() : t.integer().range(0, 5));
        const auto compareAs = [&]<class Make>(const Type& type, const Make& make) {
            compare<decltype(make(0))>(t, type, constraint, [&](const auto& check) {
                for (std::uint32_t size = 0; size < 24; ++size) check(make(size));
            });
        };
        const auto string = [&](std::uint32_t size) { return Counted<std::uint8_t>{size, octets}; };
        switch (round % 6) {
            case 0: compareAs(t.octetString(), string); break;
            case 1: compareAs(t.bitString(), string); break;
            case 2: compareAs(t.bitString().names({{"a", 0}}), string); break;
            case 3: compareAs(list, [&](std::uint32_t size) { return Counted<Int>{size, numbers}; }); break;
            // Sizes from 20 to 23 go up to and past the 20 places of the array. The -1 is the
            // sixth element, so it counts from size 6 on.
            case 4: compareAs(list, [&](std::uint32_t size) { return Varying<Int, 20>{size, {0, 0, 0, 0, 0, -1}}; }); break;
            // Size 0 is the null pointer, the empty list.
            default: compareAs(list, [&](std::uint32_t size) { return size == 0 ? nullptr : &nodes[size - 1]; });
        }
    }
}

// ---- What the walker passes over ----

struct Odd;
// Two types that contain each other, with a number in Odd alone. Whether Even needs checking can
// only be seen by following the circle.
struct Even
{
    Odd* next;
};
struct Odd
{
    Even* next;
    Int number;
};

TEST(CheckPlan, FindsConstraintsInRecursiveTypes)
{
    for (const bool isConstrained : {true, false}) {
        TableBuilder t;
        // Both types must exist before either gets its fields, since each names the other.
        const Type even = t.sequence<Even>("Even");
        const Type odd = t.sequence<Odd>("Odd");
        even.fields({t.field("next", odd, &Even::next).optional()});
        odd.fields({t.field("next", even, &Odd::next).optional(),
                    t.field("number", isConstrained ? t.integer().range(0, 5) : t.integer(), &Odd::number)});
        World world(t.flags(VYR_TABLE_CONSTRAINTS).pdu(even), vyrLinkConstraint);

        // The chain is built from its end. The 5 in second is still allowed, so the violation is
        // found only at the fourth link.
        Odd fourth{nullptr, 6};
        Even third{&fourth};
        Odd second{&third, 5};
        const Even first{&second};
        EXPECT_EQ(vyrCheckConstraints(&world, 1, &first), isConstrained ? VYR_RC_RANGE_SIGNED : 0);
        // Without a range the plan must find that the circle needs no work, and not take the
        // recursion itself as a reason to check.
        EXPECT_EQ(checkPlanOf(world)[t.index(even)].hasWork, isConstrained);
    }
}

// The walker makes frames only when it meets the violation.
TEST(CheckPlan, NamesAPartAtAnyDepth)
{
    struct Tree
    {
        Int number;
        Counted<Tree> array;
        Node<Tree>* list;
    };
    TableBuilder t;
    const Type tree = t.sequence<Tree>("Tree");
    tree.fields({t.field("number", t.integer().range(0, 5), &Tree::number), t.field("array", t.sequenceOf(tree), &Tree::array),
                 t.field("list", t.sequenceOf(tree), &Tree::list)});
    World world(t.flags(VYR_TABLE_CONSTRAINTS).pdu(tree), vyrLinkConstraint);
    world.apiFlags |= VYR_API_CONSTRAINT_PATHS;

    // The way leads through the second element of an array and the second node of a list in turn.
    std::array<std::array<Tree, 2>, 10> arrays{};
    std::array<std::array<Node<Tree>, 2>, 10> lists{};
    Tree root{};
    Tree* innermost = &root;
    std::string path = "1";
    for (std::size_t depth = 0; depth < 20; ++depth) {
        // Even depths go through an array, field 2, and odd ones through a list, field 3. Both use
        // the second element, so a step that counted from 0 or stayed on the first would show in
        // the path.
        if (depth % 2 == 0) {
            innermost->array = {2, arrays[depth / 2].data()};
            innermost = &arrays[depth / 2][1];
            path += ".2.2";
        } else {
            auto& [first, second] = lists[depth / 2];
            first.next = &second;
            innermost->list = &first;
            innermost = &second.element;
            path += ".3.2";
        }
        innermost->number = 6;
        EXPECT_EQ(vyrCheckConstraints(&world, 1, &root), VYR_RC_RANGE_SIGNED);
        EXPECT_EQ(vyrGetErrMsg(&world), path + ".1");
        innermost->number = 5;
        EXPECT_EQ(vyrCheckConstraints(&world, 1, &root), 0);
    }
}

TEST(CheckPlan, RefusesNullPointersToUnconstrainedStructures)
{
    struct Inner
    {
        Int number;
    };
    struct Outer
    {
        Inner* inner;
        Counted<Inner*> more;
    };
    Judge judge;
    TableBuilder& t = judge.types;
    const Type inner = t.sequence<Inner>("Inner", {t.field("number", t.integer(), &Inner::number)});
    const Type outer = t.sequence<Outer>(
        "Outer", {t.field("inner", inner, &Outer::inner), t.field("more", t.sequenceOf(inner), &Outer::more)});
    World world(t.pdu(outer), vyrLinkConstraint);
    Inner one{1};
    // The null is in second place. A count of 1 stops before it, and a count of 2 reaches it.
    Inner* pointers[] = {&one, nullptr};
    const auto check = [&](const Outer& value) { return vyrCheckConstraints(&world, 1, &value); };
    EXPECT_EQ(check({&one, {1, pointers}}), 0);
    EXPECT_EQ(check({nullptr, {1, pointers}}), VYR_RC_NULL_IN_INPUT);
    EXPECT_EQ(check({&one, {2, pointers}}), VYR_RC_NULL_IN_INPUT);
}

TEST(CheckPlan, LetsACoderNameTheStringThatFaults)
{
    struct Person
    {
        Counted<char> name;
    };
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.sequence<Person>("Person", {t.field("name", t.visibleString(), &Person::name)}));
    World world(t, vyrLinkBer, vyrLinkConstraint);
    vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    // The pointer is not null, but reading from it traps. The check meets it first, while
    // encoding, and the error must still tell which field it was.
    world.encode(VYR_BER, Person{{5, reinterpret_cast<char*>(16)}});
    EXPECT_EQ(world.code(), VYR_RC_ACCESS_VIOLATION);
    EXPECT_NE(world.message().find("field 'name'"), std::string::npos) << world.message();
}

// A user function checks the value by another table, while the world's plan is in use.
// The index 0 says that the table has no enumerators for the type; that slot holds something else.
TEST(CheckPlan, ReadsNoEnumeratorsOfATypeThatHasNone)
{
    TableBuilder t;
    const Type colour = t.enumerated({{"red", 0}, {"green", 1}}).extensible().as<Int>();
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(colour).pdu(t.integer().range(0, 5).as<Int>());
    const_cast<VyrTypeEntry&>(t.entry(colour)).index = 0;
    t.records().values[0] = reinterpret_cast<std::uintptr_t>("name");
    World world(t, vyrLinkConstraint);

    // Not a named colour, but the enumeration is extensible, so it passes. The same number then
    // fails the range of the second PDU, which shows that checking was not simply left out.
    const Int six = 6;
    EXPECT_EQ(vyrCheckConstraints(&world, 1, &six), 0);
    EXPECT_EQ(vyrCheckConstraints(&world, 2, &six), VYR_RC_RANGE_SIGNED);
}

TEST(CheckPlan, IsMadeForAForeignTable)
{
    // Static, because the lambda below has no capture and must still reach the table. The builder
    // other owns that table and stays alive until the checks are done.
    static const VyrControlTable* foreign;
    TableBuilder other;
    foreign = &other.flags(VYR_TABLE_CONSTRAINTS).pdu(other.integer().range(0, 5).as<Int>()).table();

    TableBuilder t;
    const UserConstraint byForeignTable = [](VyrGlobal* world, const void* number, void**) {
        return vyrConstrain(world, 1, number, foreign);
    };
    // Both ranges apply: 0..5 from the foreign table and 1..9 from this one, which leaves 1..5.
    const Type number = t.integer().constrained(userConstraint(byForeignTable) & range(1, 9));
    World world(t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.sequenceOf(number).as<Varying<Int, 3>>()), vyrLinkConstraint);
    const auto check = [&](const Varying<Int, 3>& list) { return vyrCheckConstraints(&world, 1, &list); };
    EXPECT_EQ(check({3, {1, 3, 5}}), 0);
    EXPECT_EQ(check({3, {1, 3, 6}}), VYR_RC_RANGE_SIGNED);
    EXPECT_EQ(check({3, {1, 3, 0}}), VYR_RC_RANGE_SIGNED);
}

} // namespace
} // namespace vyr::test

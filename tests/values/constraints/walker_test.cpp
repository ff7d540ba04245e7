// Which parts of a value are checked, how a list's operators work, and how a violation is reported. Constraint functions of the
// test stand for any other constraint.
#include <gtest/gtest.h>

#include "tests/support/world.hpp"
#include "vyr/constraints.h"

namespace vyr::test {
namespace {

using Int = std::int32_t;

// Any result but 0 is a refusal, and the number itself comes back in the message of a coder:
// "returns error 5". Zero passes, which lets the zeroed parts of a value count as good.
int refuseNegative(VyrGlobal*, const void* value, void**) { return load<Int>(value) < 0 ? 5 : 0; }
// For a field held by pointer the function gets the address of that pointer, not of the number,
// hence two dereferences. The pointer must not be NULL here; an absent optional field must not
// lead to a call.
int refuseNegativeBehind(VyrGlobal*, const void* value, void**) { return **static_cast<const Int* const*>(value) < 0 ? 5 : 0; }
// A negative result refuses as well as a positive one. The remainder is compared with 0 and not
// with 1, since in C++ -1 % 2 is -1.
int refuseOdd(VyrGlobal*, const void* value, void**) { return load<Int>(value) % 2 != 0 ? -3 : 0; }

const Constraint notNegative = userConstraint(refuseNegative);
const Constraint even = userConstraint(refuseOdd);

template <class T>
int check(World& world, const T& value, int pdu = 1)
{
    return vyrCheckConstraints(&world, pdu, &value);
}

// ---- Operators ----

// ALL EXCEPT: an empty node in front of what is taken away.
Constraint allExcept(const Constraint& excluded)
{
    // Work on a copy, so that the constraint passed in can still be used by itself.
    Constraint all = excluded;
    const auto noData = [](TableBuilder&, const VyrTypeEntry&) { return std::uintptr_t{0}; };
    // The new node has no kind and no data of its own; it carries just the operator, and the nodes
    // that follow it are what is excluded.
    all.nodes.insert(all.nodes.begin(), {ConstraintKind::none, noData, ConstraintOperator::allExcept});
    return all;
}

// Each case gets a table and a world of its own, with one INTEGER as PDU 1, and has to accept one
// number and refuse another. With both, neither a list that lets everything pass nor one that
// refuses everything can succeed.
TEST(ConstraintLists, CombineTheirNodes)
{
    // Read a case as sets. "taken away twice": the inner EXCEPT leaves 1, 3, 5 and so on; taking
    // these from the numbers that are not negative leaves 0, 2, 4, so 2 passes and 1 does not. In
    // "all except, as one of two", 2 is saved by the second operand, while -2 is even and negative
    // and fails both.
    const struct
    {
        const char* what;
        Constraint constraint;
        Int good;
        Int bad;
    } cases[] = {
        {"one", notNegative, 1, -1},
        {"both, the second broken", notNegative & even, 2, 1},
        {"both, the first broken", notNegative & even, 0, -2},
        {"either, the first met", notNegative | even, 1, -1},
        {"either, the second met", notNegative | even, -2, -3},
        {"except, in both", notNegative.except(even), 1, 2},
        {"except, in neither", notNegative.except(even), 3, -1},
        {"except, in the second only", notNegative.except(even), 3, -2},
        {"nested", (notNegative & even) | notNegative.except(even), 1, -1},
        {"taken away twice", notNegative.except(notNegative.except(even)), 2, 1},
        {"all except", allExcept(even), 1, 2},
        {"all except, as one of two", allExcept(even) | notNegative, 2, -2},
    };
    for (const auto& item : cases) {
        SCOPED_TRACE(item.what);
        TableBuilder t;
        t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.integer().as<Int>().constrained(item.constraint));
        World world(t, vyrLinkConstraint);
        EXPECT_EQ(check(world, item.good), 0);
        // The code is the same whether the function returned 5 or -3; the function's own number is
        // not what the caller gets.
        EXPECT_EQ(check(world, item.bad), VYR_RC_USER_CONSTRAINT);
    }
}

// An extensible constraint refuses nothing until strict checking is asked for. Then the root and
// the additions count: for PDU 2, -2 is negative but passes by the addition, being even, while -1
// meets neither.
TEST(ConstraintLists, AllowEverythingBehindAnExtensionMark)
{
    TableBuilder t;
    const Type integer = t.integer().as<Int>();
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(integer.constrained(notNegative.extensible()));
    t.pdu(integer.constrained(notNegative.extensible(even)));
    World world(t, vyrLinkConstraint);
    EXPECT_EQ(check(world, Int{-1}), 0);
    // The flag stays set in this world, so the three checks below are all strict.
    vyrSetEncodingFlags(&world, STRICT_CONSTRAINT_CHECKING);
    EXPECT_EQ(check(world, Int{-1}), VYR_RC_USER_CONSTRAINT);
    EXPECT_EQ(check(world, Int{-2}, 2), 0);
    EXPECT_EQ(check(world, Int{-1}, 2), VYR_RC_USER_CONSTRAINT);
}

// ---- Parts ----

struct Point
{
    // The bit in present that tells whether y is there. There is no bit for z, whose absence is a
    // NULL pointer.
    static constexpr std::uint8_t hasY = 0x80;

    std::uint8_t present;
    Int x;
    Int y;
    Int* z;
};

// The choice says which member of the union is in use: 1 for number, 2 for point. The other member
// must not be read.
struct Either
{
    std::uint16_t choice;
    union
    {
        Int number;
        Point point;
    };
};

// One field for each way of holding parts: directly, by pointer and count, in place with a count,
// linked, as a choice, and in an open type. Their order gives the second number of the paths
// expected below.
struct All
{
    Point point;
    Counted<Int> many;
    Varying<Point, 3> few;
    Node<Int>* linked;
    Either either;
    VyrOpenTypeValue open;
};

class ConstrainedParts : public testing::Test
{
protected:
    ConstrainedParts()
    {
        types_.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags().automaticTags();
        const Type natural = types_.integer().constrained(notNegative);
        const Type pointed = types_.integer().constrained(userConstraint(refuseNegativeBehind)); // gets the pointer's place
        const Type point = types_.sequence<Point>(
            "Point", {types_.field("x", natural, &Point::x), types_.field("y", natural, &Point::y).optional(Point::hasY),
                      types_.field("z", pointed, &Point::z).optional()});
        types_.pdu(types_.sequence<All>(
            "All", {types_.field("point", point, &All::point), types_.field("many", types_.sequenceOf(natural), &All::many),
                    types_.field("few", types_.setOf(point), &All::few),
                    types_.field("linked", types_.sequenceOf(natural), &All::linked),
                    types_.field("either",
                                 types_.choice<Either>("Either", {types_.field("number", natural, &Either::number),
                                                                  types_.field("point", point, &Either::point)}),
                                 &All::either),
                    types_.field("open", types_.openType(), &All::open)}));
        // PDU 2, so that the open type can name the type of its decoded value by number.
        types_.pdu(point);
    }

    All good()
    {
        // Everything not set below is zero, which the constraints accept; y and z are absent. The
        // result points into the fixture, so a change to many_, second_ or inOpenType_ also
        // changes values made earlier.
        All all{};
        all.many = {3, many_};
        all.few.count = 2;
        all.linked = &first_;
        all.either.choice = 1;
        all.open = {.pduNumber = 2, .decoded = &inOpenType_};
        return all;
    }

    Int many_[3] = {1, 2, 3};
    Node<Int> second_{nullptr, 2};
    Node<Int> first_{&second_, 1};
    Point inOpenType_{};
    Int negative_ = -1;
    TableBuilder types_;
};

TEST_F(ConstrainedParts, AreCheckedWhereverTheyLie)
{
    const struct
    {
        const char* path;
        std::function<void(All&)> spoil;
    } cases[] = {
        {"1.1.1", [](All& all) { all.point.x = -1; }},
        {"1.1.2", [](All& all) { all.point.present = Point::hasY, all.point.y = -1; }},
        {"1.1.3", [&](All& all) { all.point.z = &negative_; }},
        {"1.2.3", [&](All&) { many_[2] = -1; }},
        {"1.3.2.1", [](All& all) { all.few.elements[1].x = -1; }},
        {"1.4.2", [&](All&) { second_.element = -1; }},
        {"1.5.1", [](All& all) { all.either.number = -1; }},
        {"1.5.2.1", [](All& all) { all.either.choice = 2, all.either.point.x = -1; }},
        {"1.6.1", [&](All&) { inOpenType_.x = -1; }},
    };
    World world(types_, vyrLinkConstraint);
    EXPECT_EQ(check(world, good()), 0);
    for (const auto& item : cases) {
        SCOPED_TRACE(item.path);
        All all = good();
        item.spoil(all);
        // The flag for paths is set again by every round, so it has to be cleared first to check
        // the plain call too.
        vyrSetInternalFlags(&world, 0);
        EXPECT_EQ(check(world, all), VYR_RC_USER_CONSTRAINT);
        vyrSetInternalFlags(&world, VYR_API_CONSTRAINT_PATHS);
        EXPECT_EQ(check(world, all), VYR_RC_USER_CONSTRAINT);
        EXPECT_EQ(world.message(), item.path);
        // These three lie in the fixture, and good() does not renew them. Without the reset the
        // next case would find two violations and might report the wrong one.
        many_[2] = 3, second_.element = 2, inOpenType_.x = 0;
    }
}

// Each bad number lies where the value says there is nothing: y without its bit in present, a
// third element with a count of 2, and a choice of 9, which selects no alternative.
TEST_F(ConstrainedParts, AreNotReadWhereThereAreNone)
{
    World world(types_, vyrLinkConstraint);
    All all = good();
    all.point.y = -1;
    all.few.elements[2].x = -1;
    all.either = {9, {-1}};
    EXPECT_EQ(check(world, all), 0);

    // The third element still holds -1, but the result is not that of a user constraint: the
    // impossible count is reported before the elements are gone through.
    all.few.count = 200; // there is room for 3
    EXPECT_EQ(check(world, all), VYR_RC_CONSTRAINT_VIOLATED);
}

// A coder returns the general code for a violation and tells the rest in its message, from the
// innermost part outwards. Index 1 appears as element #2.
TEST_F(ConstrainedParts, AreNamedInTheMessagesOfCoders)
{
    World world(types_, vyrLinkBer, vyrLinkConstraint);
    All all = good();
    all.few.elements[1].x = -1;
    world.encode(VYR_BER, all);
    EXPECT_EQ(world.code(), VYR_RC_CONSTRAINT_VIOLATED);
    EXPECT_EQ(world.message(),
              "E0060S: User constraint function returns error 5; check field 'x' (type: INTEGER) of element #2 (type: Point) "
              "of field 'few' "
              "(type: SET OF) of PDU #1 'All'.\n");
    all = good();
    inOpenType_.x = -1;
    world.encode(VYR_BER, all);
    EXPECT_EQ(world.message(),
              "E0060S: User constraint function returns error 5; check field 'x' (type: INTEGER) of PDU #2 (type: Point) of "
              "field 'open' "
              "(type: OpenType) of PDU #1 'All'.\n");
    // With constraints off the encoder lets the negative x through, which gives the decoder an
    // encoding to refuse. inOpenType_ is still spoiled from the step above.
    vyrSetEncodingFlags(&world, NOCONSTRAIN);
    const Octets encoding = world.encode(VYR_BER, inOpenType_);
    EXPECT_FALSE(world.decode<Point>(VYR_BER, encoding));
    EXPECT_EQ(world.code(), VYR_RC_CONSTRAINT_VIOLATED);
    EXPECT_EQ(world.message(),
              "D0060S: User constraint function returns error 5; check field 'x' (type: INTEGER) of PDU #2 'Point'.\n");
}

// ---- Answers ----

TEST(ConstraintChecks, NeedAWorldATypeAndAValue)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.integer().as<Int>().constrained(notNegative));
    World world(t, vyrLinkConstraint);
    EXPECT_EQ(vyrCheckConstraints(nullptr, 1, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCheckConstraints(&world, 1, nullptr), VYR_RC_NULL_IN_INPUT);
    EXPECT_EQ(check(world, Int{1}, 2), VYR_RC_BAD_PDU_NUMBER);
    EXPECT_EQ(world.errorRoutine, nullptr);

    // Without the table flag nothing is checked: neither the refused number nor PDU 7, which the
    // table does not have, leads to an error.
    TableBuilder plain;
    plain.pdu(plain.integer().as<Int>().constrained(notNegative));
    World unchecked(plain, vyrLinkConstraint);
    EXPECT_EQ(check(unchecked, Int{-1}, 7), 0);
}

TEST_F(ConstrainedParts, MayFault)
{
    World world(types_, vyrLinkConstraint);
    vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    vyrSetDecodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    All all = good();
    // Address 16 cannot be read, so going through the elements faults. With the trap flags the
    // fault becomes a return code, and the world can be used for the next check.
    all.many.elements = reinterpret_cast<Int*>(16);
    EXPECT_EQ(check(world, all), VYR_RC_ACCESS_VIOLATION);
    EXPECT_EQ(check(world, good()), 0);
    EXPECT_EQ(vyrConstrain(&world, 1, &all, world.controlTable), VYR_RC_ACCESS_VIOLATION) << "outside of calls";
}

// Without the checker the coders call the application's own functions all the same.
TEST(ConstraintChecks, OfTheApplicationWorkAlone)
{
    // The pointer table is shared by all worlds of the process, so a new World does not undo what
    // an earlier one has linked.
    pointerTbl.constrain = nullptr; // another test may have linked the whole checker
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.integer().as<Int>().constrained(notNegative & even));
    World world(t, vyrLinkBer, vyrLinkUserConstraint);
    EXPECT_EQ(world.encode(VYR_BER, Int{2}), hex("02 01 02"));
    world.encode(VYR_BER, Int{3});
    EXPECT_EQ(world.message(), "E0060S: User constraint function returns error -3; check PDU #1 'INTEGER'.\n");
}

// A list in place of a length that its SIZE refuses has no elements that could be trusted.
TEST(ConstraintChecks, OfTheApplicationPassOverElementsOfAWrongNumber)
{
    pointerTbl.constrain = nullptr;
    TableBuilder t;
    const Type natural = t.integer().constrained(notNegative);
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.sequenceOf(natural).constrained(sizeIs(value(1) | value(3))).as<Varying<Int, 3>>());
    World world(t, vyrLinkBer, vyrLinkUserConstraint);
    // Three elements meet the SIZE, so they are checked and -1 is refused. Below, the count of 2
    // does not meet it: -1 is passed over, and the wrong size itself is no error, as the full
    // checker is not linked.
    world.encode(VYR_BER, Varying<Int, 3>{3, {1, -1, 1}});
    EXPECT_EQ(world.code(), VYR_RC_CONSTRAINT_VIOLATED);
    world.encode(VYR_BER, Varying<Int, 3>{2, {1, -1}});
    EXPECT_EQ(world.code(), 0) << world.message();
}

} // namespace
} // namespace vyr::test

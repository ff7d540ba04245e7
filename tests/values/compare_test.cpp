// What counts as the same value.
#include "values/compare/compare.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <numeric>
#include <string>
#include <vector>

#include "core/base/undo.hpp"
#include "core/model/held_data.hpp"
#include "core/model/pieces.hpp"
#include "tests/support/all_kinds.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/world.hpp"
#include "tests/values/real/real_world.hpp"
#include "values/compare/digest.hpp"
#include "vyr/compare_copy.h"
#include "vyr/memory.h"
#include "vyr/settings.h"

namespace vyr::test {
namespace {

// Both functions must give one answer for a sample, whichever way it is held. Values listed in
// equals have to compare as the same, those in others as different, and this is repeated in each
// setting that inAnyMemory runs the body in.
TEST(Compare, EveryKindInEveryForm)
{
    TableBuilder types;
    const AllKinds kinds(types);
    inAnyMemory([&] {
        World world(types);
        for (const KindSample& sample : kinds.samples()) {
            SCOPED_TRACE(sample.name);
            const VyrTypeEntry& type = types.entry(sample.type);
            // The two functions report in opposite senses: vyrCmpValue returns 0 for the same
            // value and 1 for different ones, vyrCmpObjects returns 1 for the same and 0
            // otherwise. vyrCmpValue is also called with its arguments swapped, so an answer that
            // depends on the order shows up.
            const auto expect = [&](const void* a, const void* b, bool same) {
                EXPECT_EQ(vyrCmpValue(&world, sample.pdu, a, b), same ? 0 : 1);
                EXPECT_EQ(vyrCmpValue(&world, sample.pdu, b, a), same ? 0 : 1);
                EXPECT_EQ(vyrCmpObjects(a, b, &type, &world, 1), same ? 1 : 0);
            };
            expect(sample.value, sample.value, true);
            for (const void* same : sample.equals) expect(sample.value, same, true);
            for (std::size_t i = 0; i < sample.others.size(); ++i) {
                // The alternatives have no names of their own, so a failure reports the index next
                // to the sample's name.
                SCOPED_TRACE(i);
                expect(sample.value, sample.others[i], false);
            }
        }
    });
}

// The one alternative, number, is selected by choice 1. Other values of choice select nothing, and
// the comparator test below uses them on purpose.
struct Choice
{
    std::uint16_t choice;
    std::int32_t number;
};

// The expected pairs hold the result of vyrCmpValue first and that of vyrCmpObjects second. As 0
// means the same for the first and 1 means the same for the second, {0, 0} is where they disagree:
// vyrCmpValue accepts the two as one value and vyrCmpObjects doesn't. {0, 1} and {1, 0} are
// agreement.
TEST(Compare, TheCodersOwnComparatorIsStricter)
{
    TableBuilder types;
    const Type real = types.real().as<double>();
    const Type choice = types.choice<Choice>("Choice", {types.field("number", types.integer(), &Choice::number)});
    types.withoutPduTags().pdu(real).pdu(types.real().as<float>()).pdu(choice);
    World world(types);
    const auto compare = [&](const auto& a, const auto& b) {
        // The PDU is found from the C++ type of the argument, so double, float and Choice can
        // share this helper. PDU numbers start at 1 and pduMap at 0, hence the pdu - 1 on the next
        // line.
        const int pdu = types.pduNumber(shapeOf<std::remove_cvref_t<decltype(a)>>);
        const int object = vyrCmpObjects(&a, &b, &world.controlTable->types[world.controlTable->pduMap[pdu - 1]], &world, 0);
        return std::pair{vyrCmpValue(&world, pdu, &a, &b), object};
    };
    using Limits = std::numeric_limits<double>;
    // The operator == of C++ calls these equal, but the two zeros are different values here, for
    // both functions.
    EXPECT_EQ(compare(0.0, -0.0), (std::pair{1, 0}));
    EXPECT_EQ(compare(Limits::quiet_NaN(), -Limits::quiet_NaN()), (std::pair{0, 0}));
    EXPECT_EQ(compare(Limits::infinity(), Limits::max()), (std::pair{0, 0})) << "both stand for PLUS-INFINITY";
    EXPECT_EQ(compare(0.1f, 0.1f), (std::pair{0, 1}));
    // With choice 0 no alternative is selected, so vyrCmpValue has no number to look at and 1
    // against 2 makes no difference.
    EXPECT_EQ(compare(Choice{0, 1}, Choice{0, 2}), (std::pair{0, 0}));
    EXPECT_EQ(compare(Choice{2, 1}, Choice{2, 2}), (std::pair{0, 0})) << "there is no second alternative";
    // The selector itself still counts when it names no alternative: 2 and 3 differ although the
    // numbers agree.
    EXPECT_EQ(compare(Choice{2, 1}, Choice{3, 1}), (std::pair{1, 0}));
}

// ---- SET OF ----

using Numbers = std::vector<std::int32_t>;

// Compares two vectors as SET OF INTEGER and passes on the result of vyrCmpValue: 0 for the same
// set, 1 for a different one, or an error code. The lists only point into the vectors, which
// therefore have to outlive the call.
int compareSets(const Numbers& a, const Numbers& b)
{
    TableBuilder types;
    using List = Counted<const std::int32_t>;
    types.pdu(types.setOf(types.integer()).as<List>());
    World world(types);
    const List x{static_cast<std::uint32_t>(a.size()), a.data()};
    const List y{static_cast<std::uint32_t>(b.size()), b.data()};
    return vyrCmpValue(&world, 1, &x, &y);
}

// Numbers in base 2 and in base 10 are different values; zeros and special values have no base.
TEST(Compare, MixedRealsWithoutABase)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    // On the left a value held as a number, on the right its text. These are the values for which
    // the two notations must meet.
    const std::pair<MixedReal, MixedReal> equal[] = {{mixed(0.0), mixed("0.0E5")},
                                                     {mixed(-0.0), mixed("-0")},
                                                     {mixed(infinity), mixed("PLUS_INFINITY")},
                                                     {mixed(-infinity), mixed("MINUS_INFINITY")},
                                                     {mixed(std::nan("")), mixed("NOT_A_NUMBER")}};
    TableBuilder types;
    const int real = types.requirePdu(types.real().as<MixedReal>());
    const int set = types.requirePdu(types.setOf(types.real().as<MixedReal>()).as<Counted<MixedReal>>());
    World world(types);
    for (const auto& [number, text] : equal) {
        SCOPED_TRACE(text.text);
        EXPECT_EQ(vyrCmpValue(&world, real, &number, &text), 0);
        // The element under test stands first in one set and last in the other, so number and text
        // have to be matched across positions, not just side by side.
        MixedReal one[] = {number, mixed(1.0)}, other[] = {mixed(1.0), text};
        const Counted<MixedReal> a{2, one}, b{2, other};
        EXPECT_EQ(vyrCmpValue(&world, set, &a, &b), 0);
        // Each number is held against each text, and only its own may match. This keeps 0 from
        // matching -0, and the infinities and NaN from matching each other.
        for (const auto& pair : equal)
            EXPECT_EQ(vyrCmpValue(&world, real, &pair.first, &text), pair.second.text == text.text ? 0 : 1);
    }
    // Both stand for one, but the first is held as a number and the second as decimal text. With a
    // finite value other than zero the base is part of the value, so they differ.
    const MixedReal two = mixed(1.0), ten = mixed("1");
    EXPECT_EQ(vyrCmpValue(&world, real, &two, &ten), 1);
}

// PDUs 1 and 2 take times as text, alone and within a set; PDUs 3 and 4 take a UTCTime and a
// GeneralizedTime as a structure. The numbers used below rely on this order.
TEST(Compare, TimesHeldInAnyWay)
{
    TableBuilder types;
    types.pdu(types.generalizedTime().as<const char*>())
        .pdu(types.setOf(types.generalizedTime()).as<Varying<const char*, 2>>())
        .pdu(types.utcTime().as<VyrTimeStruct>())
        .pdu(types.generalizedTime().as<VyrTimeStruct>());
    World world(types);
    // A fraction belongs to the last unit written. 2024010100.5Z is half an hour, so 00:30:00, and
    // 0.0001 hours are 0.36 seconds. 0.00000001 hours are 0.0000006 minutes, which must equal the
    // minute notation and yet not vanish against the full hour. The last two pairs are a
    // thousandth of a second apart and must not be merged by rounding, not even just below a full
    // second. A time without a zone differs from the same digits with Z.
    constexpr struct
    {
        const char* a;
        const char* b;
        bool same;
    } texts[] = {
        {"20240101000000Z", "20240101000000+0000", true},         {"20240101000000Z", "20240101000000", false},
        {"2024010100.5Z", "20240101003000,000Z", true},           {"2024010100.0001Z", "20240101000000.36Z", true},
        {"2024010100.00000001Z", "202401010000.00000060Z", true}, {"2024010100.00000001Z", "2024010100Z", false},
        {"20240101000000.1285Z", "20240101000000.1295Z", false},  {"20240101000000.9985Z", "20240101000000.9995Z", false},
    };
    for (const auto& [a, b, same] : texts) {
        // vyrCmpValue returns 0 or 1 here, which is what !same converts to.
        EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), !same) << a << ' ' << b;
        // By their digests.
        const Varying<const char*, 2> one{2, {a, "2024010112Z"}}, other{2, {"2024010112Z", b}};
        // Noon is in both sets, at opposite ends, so the sets are equal exactly when a and b are.
        EXPECT_EQ(vyrCmpValue(&world, 2, &one, &other), !same) << a << ' ' << b;
    }

    const auto areSame = [&world](int pdu, const VyrTimeStruct& a, const VyrTimeStruct& b) {
        return vyrCmpValue(&world, pdu, &a, &b) == 0;
    };
    // The last number says whether the time is in UTC. While it is 1, the 60 before it in leftover
    // is ignored; when it is 0, as in ahead, the same 60 makes a different time.
    const VyrTimeStruct utc{24, 2, 29, 10, 30, 0, 0, 0, 1}, withoutZone{24, 2, 29, 10, 30, 0, 0, 0, 0};
    const VyrTimeStruct leftover{24, 2, 29, 10, 30, 0, 0, 60, 1}, ahead{24, 2, 29, 10, 30, 0, 0, 60, 0};
    for (const int pdu : {3, 4}) {
        EXPECT_TRUE(areSame(pdu, utc, leftover));
        EXPECT_FALSE(areSame(pdu, utc, ahead));
    }
    // The same two structures are equal as UTCTime and different as GeneralizedTime, where a time
    // with neither mark nor difference is a local one.
    EXPECT_TRUE(areSame(3, utc, withoutZone)) << "a UTCTime is never in local time";
    EXPECT_FALSE(areSame(4, utc, withoutZone));
}

// It isn't enough that each element of one set occurs in the other and that the sizes agree: {1,
// 1, 2} and {1, 2, 2} pass both checks and still differ, since 1 is there twice on one side and
// once on the other.
TEST(Compare, SetsCountHowOftenAnElementIsThere)
{
    EXPECT_EQ(compareSets({1, 1, 2}, {1, 2, 2}), 1);
    EXPECT_EQ(compareSets({1, 2, 2}, {2, 1, 2}), 0);
    EXPECT_EQ(compareSets({3, 1, 2, 2}, {2, 3, 1, 1}), 1);
}

// Comparing each element with each other would take hours.
TEST(Compare, LargeSetsInAnyOrder)
{
    Numbers a(1'000'000);
    std::iota(a.begin(), a.end(), 0);
    Numbers b(a.rbegin(), a.rend());
    EXPECT_EQ(compareSets(a, b), 0);
    // This overwrites 499999, as b runs down from 999999. One element in a million is now without
    // a partner, and the sizes still agree.
    b[500'000] = -1;
    EXPECT_EQ(compareSets(a, b), 1);

    // The opposite extreme: 999,999 equal elements and a single 1, first in one set and last in
    // the other. Long runs of one value must not bring back the cost of comparing pairs.
    std::fill(a.begin(), a.end(), 7);
    a.front() = 1;
    b = a;
    std::swap(b.front(), b.back());
    EXPECT_EQ(compareSets(a, b), 0);
}

// Filter ::= CHOICE { and SET OF Filter, pair SEQUENCE OF IA5String }
struct Filter
{
    // Tells which member of the union holds the value: 1 is pair, 2 is all. Reading the other
    // member would take a list of one kind for the other.
    std::uint16_t choice;
    union
    {
        Counted<Filter> all;
        Counted<Counted<char>> pair;
    };
};

// Builds filters that contain sets of filters, to any depth, and keeps their storage until the
// test ends. PDU 1 is Filter, and derived tests that add types leave that number as it is.
class CompareFilters : public ::testing::Test
{
protected:
    CompareFilters()
    {
        // The type was created without fields because it contains itself: setOf(type) needs it to
        // exist already. The order here gives pair the number 1 and "and" the number 2, which leaf
        // and both() write into choice.
        type.fields({types.field("pair", types.sequenceOf(types.ia5String()), &Filter::pair),
                     types.field("and", types.setOf(type), &Filter::all)});
        types.pdu(type);
    }

    // Makes a filter whose set holds copies of the two given. The copies are shallow: sets further
    // down are shared with the originals, so a deep filter costs one array for each level.
    Filter both(const Filter& first, const Filter& second)
    {
        // The filter keeps a pointer into sets_. A deque leaves its elements where they are when
        // it grows at the end; a vector would move them and leave earlier filters dangling.
        return {.choice = 2, .all = {2, sets_.emplace_back(std::array{first, second}).data()}};
    }
    // Wraps the filter in the given number of sets, each with a leaf beside it: nested(one, 2) is
    // {{one, leaf}, leaf}. With 0 levels the filter comes back as it is.
    Filter nested(Filter filter, int levels)
    {
        while (levels-- > 0) filter = both(filter, leaf);
        return filter;
    }

    TableBuilder types;
    // Members are initialized in the order of their declaration, so this has to stand after types.
    const Type type = types.choice<Filter>("Filter");
    Counted<char> texts[4] = {pointingTo("ab"), pointingTo("c"), pointingTo("a"), pointingTo("bc")};
    const Filter leaf{.choice = 1, .pair = {1, texts}};
    // one is "ab", "c" and other is "a", "bc". Their characters run together to the same "abc" and
    // both have two strings, so only where the strings end tells them apart. A digest that left
    // out the lengths would confuse them.
    const Filter one{.choice = 1, .pair = {2, texts}};
    const Filter other{.choice = 1, .pair = {2, texts + 2}};

private:
    std::deque<std::array<Filter, 2>> sets_;
};

// Twice the work for each level would never end.
TEST_F(CompareFilters, SetsWithinSets)
{
    World world(types);
    // x and y have the same shape and differ only at the very bottom. If each of the 60 levels
    // doubled the work, that would be 2^60 steps, about 10^18.
    const Filter x = nested(one, 60), y = nested(other, 60);
    const Filter xy = both(x, y), yx = both(y, x), xx = both(x, x);
    EXPECT_EQ(vyrCmpValue(&world, 1, &xy, &yx), 0);
    // The x of the first set finds a partner, but y is left over against the second x.
    EXPECT_EQ(vyrCmpValue(&world, 1, &xy, &xx), 1);
}

// A world that counts how often a pointer in a value is followed, and the octets of working memory.
class CountingWorld : public World
{
public:
    // Starts from a copy of the manager in use and replaces single entries, so the rest of the
    // table works as before. The entries are plain function pointers, so the lambdas can't capture
    // anything, and what they count has to be static.
    explicit CountingWorld(TableBuilder& types) : World(types), manager_{*memMgr}
    {
        manager_.beginValueWalk = [](VyrGlobal*, const void* value, std::uint32_t) { return const_cast<void*>(value); };
        manager_.endValueWalk = [](VyrGlobal*, const void*) {};
        manager_.readHandlePart = [](VyrGlobal*, const void*, const void* part, std::uint32_t) {
            return ++reads, const_cast<void*>(part);
        };
        // Taken before the next line replaces the entry, or the wrapper would call itself. Being
        // static, it can be used in a lambda without captures; it is set once, when the first
        // CountingWorld is made.
        static const auto allocate = manager_.allocHandle;
        // Adds up the sizes asked for and subtracts nothing when memory is freed, so the limits in
        // the tests are on the total, not on the peak.
        manager_.allocHandle = [](VyrGlobal* world, std::size_t size) { return allocated += size, allocate(world, size); };
        memMgr = &manager_;
        mmPlainHandles = 0;
    }

    // Both counters are shared by all objects of this class and are not reset by the constructor.
    // A test sets the one it needs to 0 right before the call it measures.
    static inline int reads;
    static inline std::size_t allocated;

private:
    // The changes last as long as the object, so the old settings are kept in members. Members are
    // destroyed before the base class, which puts this ahead of World's own destructor.
    const Restore<const VyrMemMgrTable*> ownManager_{memMgr};
    const Restore<std::uintptr_t> plainHandles_{mmPlainHandles};
    VyrMemMgrTable manager_;
};

// Checks how the work grows, not how much it is. The deep filter is built twice and stands at
// opposite ends, so the sets can be matched only by looking into it.
TEST_F(CompareFilters, NoLevelReadsAllThatIsBelowItAgain)
{
    CountingWorld world(types);
    const auto readsFor = [&](int levels) {
        const Filter a = both(leaf, nested(one, levels)), b = both(nested(one, levels), leaf);
        CountingWorld::reads = 0;
        EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), 0);
        return CountingWorld::reads;
    };
    // Ten times the levels may cost about ten times the reads, with a little to spare. If each
    // level read again what lies below it, the factor would be near a hundred.
    EXPECT_LT(readsFor(200), 11 * readsFor(20));
}

// An element may take one bit of a message.
TEST(Compare, ASetOfFewValuesTakesLittleWorkingMemory)
{
    using List = Counted<std::uint8_t>;
    TableBuilder types;
    types.pdu(types.setOf(types.boolean()).as<List>());
    CountingWorld world(types);
    std::vector<std::uint8_t> a(100'000), b(a.size());
    for (std::size_t i = 0; i < a.size(); ++i) a[i] = i % 3 == 0;
    std::ranges::reverse_copy(a, b.begin());
    const List x{100'000, a.data()}, y{100'000, b.data()};
    CountingWorld::allocated = 0;
    EXPECT_EQ(vyrCmpValue(&world, 1, &x, &y), 0);
    // This is 500,000 octets for 200,000 elements in the two sets, or two and a half for each.
    // Storing a digest of eight octets for every element would take 1,600,000.
    EXPECT_LT(CountingWorld::allocated, 5 * a.size());
}

// Each takes no more than two bits of a message.
TEST(Compare, SmallSetsTakeLittleWorkingMemory)
{
    using Pair = Varying<std::uint8_t, 2, std::uint8_t>;
    TableBuilder types;
    // Three sets within each other: the pairs are the innermost, 10,000 of them make a middle set,
    // and two of those make the value.
    types.pdu(
        types.setOf(types.setOf(types.setOf(types.boolean()).as<Pair>()).as<Counted<Pair>>()).as<Counted<Counted<Pair>>>());
    CountingWorld world(types);
    std::vector<Pair> pairs(10'000, Pair{2, {0, 1}}), others(10'000, Pair{2, {1, 0}});
    // {0, 1} and {1, 0} are one set, so without this line the two middle sets would be equal and
    // any assignment would do. The last pair makes each of them match only its own counterpart in
    // the other value.
    others.back() = {2, {1, 1}};
    Counted<Pair> a[] = {{10'000, pairs.data()}, {10'000, others.data()}}, b[] = {a[1], a[0]};
    const Counted<Counted<Pair>> x{2, a}, y{2, b};
    CountingWorld::allocated = 0;
    EXPECT_EQ(vyrCmpValue(&world, 1, &x, &y), 0);
    // The two values hold 40,000 pairs together, so the limit of 1,000,000 octets leaves 25 for
    // each pair.
    EXPECT_LT(CountingWorld::allocated, 100 * pairs.size());
}

struct WithTexts
{
    // The bit 0x80 says that text is there. Without it the pointer is not looked at and the
    // default value stands for the component.
    std::uint8_t present;
    Node<Counted<char>>* text;
    std::int32_t number;
};

// An element without it takes few bits of a message.
TEST(Compare, ALongDefaultValueIsReadOnce)
{
    Node<Counted<char>> segments[50];
    // One string in 50 linked segments. Following it costs many reads, which makes it visible how
    // often it is read.
    for (std::size_t i = 0; i < 50; ++i) segments[i] = {i < 49 ? &segments[i + 1] : nullptr, pointingTo("segment")};
    TableBuilder types;
    const Type text = types.octetString().as<Node<Counted<char>>*>();
    const Type element = types.sequence<WithTexts>(
        "WithTexts", {types.field("text", text, &WithTexts::text).defaultsTo(&segments[0]).present(0x80),
                      types.field("number", types.integer(), &WithTexts::number)});
    using List = Varying<WithTexts, 20>;
    types.pdu(types.setOf(element).as<List>());
    CountingWorld world(types);
    List a{20, {}}, b{20, {}};
    // The same numbers in opposite order, with the text absent from all 40 elements. Reading the
    // 50 segments anew for each element would take at least 2000 reads, well above the limit of
    // 500.
    for (int i = 0; i < 20; ++i) a.elements[i] = {0, nullptr, i}, b.elements[i] = {0, nullptr, 19 - i};
    CountingWorld::reads = 0;
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), 0);
    EXPECT_LT(CountingWorld::reads, 500);
    // The number stays 12, which is 19 - 7. Only the text is now written out, and as it equals the
    // default value the sets are still the same.
    b.elements[7] = {0x80, &segments[0], 12};
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), 0);
    // Starting at the second segment makes the string one "segment" shorter, so it is no longer
    // the default value.
    b.elements[7].text = &segments[1];
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), 1);
}

struct WithFilters
{
    std::uint8_t present;
    Counted<Filter> all;
};

// An encoder asks this at each level of a type that has such a component within itself.
TEST_F(CompareFilters, ADefaultValueIsTooShortForLargeElements)
{
    // few is the default value and same is its reverse. twice has the right count but no one in
    // it, and large has an element of 200 levels in place of one.
    Filter few[] = {one, leaf}, same[] = {leaf, one}, large[] = {leaf, nested(one, 200)}, twice[] = {leaf, leaf};
    const Type holder = types.sequence<WithFilters>(
        "WithFilters",
        {types.field("all", types.setOf(type), &WithFilters::all).defaultsTo(Counted<Filter>{2, few}).present(0x80)});
    types.pdu(holder);
    CountingWorld world(types);
    // isDefault is called directly and not through vyrCmpValue, so the test itself has to make
    // walkTable point to the table in use.
    const Restore table{world.walkTable, world.controlTable};
    const VyrFieldEntry& field = world.controlTable->fields[types.entry(holder).index];
    const auto isDefaultOf = [&](std::uint32_t count, Filter* all) {
        const Counted<Filter> value{count, all};
        return isDefault(world, field, &value);
    };
    EXPECT_TRUE(isDefaultOf(2, same));
    EXPECT_FALSE(isDefaultOf(2, twice));
    EXPECT_FALSE(isDefaultOf(1, same));
    CountingWorld::reads = 0;
    // Count and first element fit, so the count alone can't decide. The answer must come within 30
    // reads, long before the 200 levels are through. Otherwise a type nested in itself would have
    // its lower levels read again from each level above.
    EXPECT_FALSE(isDefaultOf(2, large));
    EXPECT_LT(CountingWorld::reads, 30);
}

// The application's function runs in the middle of a comparison, starts another one in the same
// world and then changes the value it compared. Nothing learned about b in the first run may be
// used in the second.
TEST_F(CompareFilters, TheApplicationsPartMayComeAndGo)
{
    using List = Varying<VyrOpenTypeValue, 2>;
    types.pdu(types.setOf(types.openType()).as<List>());
    World world(types);
    // Static because the function is passed as a plain pointer and can't capture. For the same
    // reason results is cleared below: it would keep its entries if the test ran again.
    static Filter a, b;
    static const VyrTypeEntry* entry;
    static std::vector<int> results;
    entry = &world.controlTable->types[world.controlTable->pduMap[0]];
    a = nested(one, 3);
    b = nested(other, 3);
    results.clear();
    vyrSetUserFieldCpyCmp(&world, nullptr, reinterpret_cast<VyrRoutine>(+[](VyrGlobal* running, const void*, const void*) {
        results.push_back(vyrCmpObjects(&a, &b, entry, running, 0));
        // Three steps down is the filter that nested() started from, so this replaces other by one
        // and makes b equal to a. The first run therefore records 0, different, and the second 1,
        // the same.
        b.all.elements[0].all.elements[0].all.elements[0] = a.all.elements[0].all.elements[0].all.elements[0];
        return 0;
    }));
    char x[] = "x", y[] = "y";
    const List xy{2, {{0, 1, x, nullptr}, {0, 1, y, nullptr}}}, yx{2, {{0, 1, y, nullptr}, {0, 1, x, nullptr}}};
    EXPECT_EQ(vyrCmpValue(&world, types.pduNumber(shapeOf<List>), &xy, &yx), 0);
    // Two entries also show that the function was called once for each of the two matching
    // elements, and no more.
    EXPECT_EQ(results, (std::vector{0, 1}));
}

// Values with one digest are compared each with each, so a sender must not be able to make any.
TEST(Compare, ValuesThatDifferHaveDigestsThatDiffer)
{
    TableBuilder types;
    World world(types.withoutPduTags().pdu(types.null().as<char>()));
    // Takes the digests of two values of one type directly and tells whether they differ, without
    // the comparison that would otherwise settle a clash.
    const auto differ = [&]<class T>(const Type& type, const T& a, const T& b) {
        const VyrTypeEntry& entry = types.entry(type.as<T>());
        // The types are added after the world was made, so walkTable has to be set to the
        // builder's present table while digests are taken.
        const Restore table{world.walkTable, &types.table()};
        Digests digests{world};
        return digests.of(valueIn(world, entry, &a)) != digests.of(valueIn(world, entry, &b));
    };
    using Texts = Varying<Counted<char>, 2>;
    EXPECT_TRUE(differ(types.sequenceOf(types.ia5String()), Texts{2, {pointingTo("ab"), pointingTo("c")}},
                       Texts{2, {pointingTo("a"), pointingTo("bc")}}));
    using Bits = Varying<std::uint8_t, 2>;
    // The octet is the same, but 100 and 1000 are different bit strings, so the number of bits has
    // to go into the digest.
    EXPECT_TRUE(differ(types.bitString(), Bits{3, {0x80}}, Bits{4, {0x80}}));
    // The plus turns the literals into pointers. Without it T would be an array of characters and
    // not the const char* that holds a time.
    EXPECT_TRUE(differ(types.time(), +"10:00+01", +"10:00+02"));
    std::int32_t five = 5, six = 6;
    using Number = Contained<std::int32_t>;
    const Type number = types.containing(types.octetString(), types.integer().as<std::int32_t>());
    // There is no encoding on either side, so the digest has to cover the decoded value.
    EXPECT_TRUE(differ(number, Number{{}, &five}, Number{{}, &six}));
}

// The digest of a string doesn't tell how it is held.
TEST(Compare, SetsOfStringsInAnySegments)
{
    TableBuilder types;
    using Octets = Node<Varying<char, 40>>*;
    const int octets = types.requirePdu(types.setOf(types.octetString()).as<Varying<Octets, 2>>());
    const int bits = types.requirePdu(types.setOf(types.bitString()).as<Varying<Octets, 2>>());
    const int named = types.requirePdu(types.setOf(types.bitString().names({{"a", 0}})).as<Varying<Octets, 2>>());
    World world(types);
    // 37 octets, so four full words and five octets left over, and 296 when counted in bits.
    const std::string text = "more than three words of eight octets";
    using Segment = Node<Varying<char, 40>>;
    // Octets or bits of the text, as a segment.
    const auto segment = [&](Segment* next, std::size_t from, std::size_t count, bool isBits) {
        // The count is in bits for bit strings and in octets otherwise. The elements start as
        // zeros, which the loop relies on: it only sets bits that are 1.
        Segment made{next, {static_cast<std::uint32_t>(count), {}}};
        for (std::size_t i = 0; i < count; ++i) {
            if (!isBits)
                made.element.elements[i] = text[from + i];
            else if (text[(from + i) / 8] << (from + i) % 8 & 0x80)
                made.element.elements[i / 8] |= static_cast<char>(0x80 >> i % 8);
        }
        return made;
    };
    Segment other{nullptr, {3, {}}};
    for (const int pdu : {octets, bits, named}) {
        const bool isBits = pdu != octets;
        const std::size_t count = isBits ? 8 * text.size() : text.size();
        Segment whole = segment(nullptr, 0, count, isBits);
        for (std::size_t first = 0; first < count; ++first) {
            // The cut moves through the whole string, so segments end at every offset within a
            // word or an octet. With first = 5 in 37 octets, second is 21 and the parts have 5, 16
            // and 16. begin is empty at the start of the loop and middle at its end, but last
            // always has at least one element.
            const std::size_t second = first + (count - first) / 2;
            // The same string in three segments. Zeros behind named bits make no difference.
            Segment zeros{nullptr, {pdu == named ? 9U : 0U, {}}};
            // Made from the back to the front, since each segment needs the address of the one
            // after it.
            Segment last = segment(&zeros, second, count - second, isBits),
                    middle = segment(&last, first, second - first, isBits), begin = segment(&middle, 0, first, isBits);
            const Varying<Octets, 2> a{2, {&whole, &other}}, b{2, {&other, &begin}};
            EXPECT_EQ(vyrCmpValue(&world, pdu, &a, &b), 0) << pdu << ' ' << first;
            // Flips the first bit of the last part, which is never empty, so a bit that counts
            // changes. b holds a pointer to these segments and sees the change.
            last.element.elements[0] ^= 1 << 7;
            EXPECT_EQ(vyrCmpValue(&world, pdu, &a, &b), 1) << pdu << ' ' << first;
        }
    }
}

TEST(Compare, SetsOfRealsInAnyNotation)
{
    TableBuilder types;
    using List = Varying<const char*, 3>;
    types.pdu(types.setOf(types.real()).as<List>());
    World world(types);
    // b writes -12.5, 12.5 and 1.25 in other ways, so it equals a. c has 12.5 twice and no 1.25.
    const List a{3, {"12.5", "1.25", "-12.5"}}, b{3, {"-125E-1", "0.125E+2", "1.250"}}, c{3, {"-125E-1", "0.125E+2", "12.5"}};
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), 0);
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &c), 1);
}

TEST(Compare, LinkedSetsInAnyOrder)
{
    TableBuilder types;
    using List = Node<std::int32_t>*;
    types.pdu(types.setOf(types.integer()).as<List>());
    World world(types);
    Node<std::int32_t> a[5], b[5];
    // Fills and links the five nodes in place. Calling it again for b changes the list that y
    // already points to.
    const auto link = [](Node<std::int32_t>(&nodes)[5], std::array<std::int32_t, 5> numbers) {
        for (std::size_t i = 0; i < 5; ++i) nodes[i] = {i < 4 ? &nodes[i + 1] : nullptr, numbers[i]};
        return &nodes[0];
    };
    const List x = link(a, {1, 2, 1, 3, 1}), y = link(b, {3, 1, 1, 1, 2});
    EXPECT_EQ(vyrCmpValue(&world, 1, &x, &y), 0);
    // Still five elements with the same three values, but 1 is now there twice instead of three
    // times, and 2 twice instead of once.
    link(b, {3, 1, 2, 1, 2});
    EXPECT_EQ(vyrCmpValue(&world, 1, &x, &y), 1);
}

// A contained value may have its encoding, its decoded value or both, and two elements can be
// compared only by a form that they share. So the form has to suit both sets: both equals encoded
// by the octets and decoded by the values, while encoded and decoded have nothing in common and
// count as different.
TEST(Compare, SetsOfContainedValuesInEitherForm)
{
    TableBuilder types;
    using List = Varying<Contained<std::int32_t>, 2>;
    types.pdu(types.setOf(types.containing(types.octetString(), types.integer().as<std::int32_t>())).as<List>());
    World world(types);
    std::int32_t five = 5, six = 6;
    const auto x = pointingTo<std::uint8_t>("x"), y = pointingTo<std::uint8_t>("y");
    const List both{2, {{x, &five}, {y, &six}}};
    const List encoded{2, {{y, nullptr}, {x, nullptr}}};
    const List decoded{2, {{{}, &six}, {{}, &five}}};
    const List oneDecoded{2, {{x, &five}, {y, nullptr}}};
    const int pdu = types.pduNumber(shapeOf<List>);
    EXPECT_EQ(vyrCmpValue(&world, pdu, &both, &encoded), 0);
    EXPECT_EQ(vyrCmpValue(&world, pdu, &both, &oneDecoded), 0);
    EXPECT_EQ(vyrCmpValue(&world, pdu, &oneDecoded, &both), 0);
    EXPECT_EQ(vyrCmpValue(&world, pdu, &both, &decoded), 0);
    EXPECT_EQ(vyrCmpValue(&world, pdu, &encoded, &decoded), 1);
}

TEST(Compare, SetsWithZerosHeldInTwoWays)
{
    TableBuilder types;
    using Integer = Counted<const std::uint8_t>;
    using List = Varying<Integer, 2>;
    types.pdu(types.setOf(types.integer()).as<List>());
    World world(types);
    const Integer five = pointingTo<const std::uint8_t>("\5");
    // A zero may have no octets at all or one octet of 0. The length is given for the second
    // because a C string would end at that character.
    const List a{2, {{0, nullptr}, five}};
    const List b{2, {five, pointingTo<const std::uint8_t>({"\0", 1})}};
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), 0);
}

TEST(Compare, NoMemoryForALargeSet)
{
    const BlockManager::InUse manager;
    TableBuilder types;
    using List = Varying<std::int32_t, 3>;
    types.pdu(types.setOf(types.integer()).as<List>());
    World world(types);
    const List a{3, {1, 2, 3}}, b{3, {3, 2, 1}};
    // Lets one allocation fail. The next comparison succeeds without a reset, so the failure is
    // used up and the world is still usable after it.
    BlockManager::failAt = 1;
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), VYR_RC_OUT_OF_MEMORY);
    EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), 0);
    BlockManager::failAt = 1;
    // vyrCmpObjects has no code for a lack of memory. It answers 0, different, although the sets
    // are equal.
    EXPECT_EQ(vyrCmpObjects(&a, &b, world.controlTable->types, &world, 0), 0);
}

// ---- DEFAULT values ----

struct Defaults
{
    // The four bits of the components together: 0x80, 0x40, 0x20 and 0x10.
    static constexpr std::uint8_t allPresent = 0xF0;
    std::uint8_t present;
    std::int32_t zero;
    std::int32_t* pointed;
    Node<std::int32_t>* list;
    Counted<char> text;
};

TEST(Compare, AbsentComponentsEqualTheirDefaults)
{
    TableBuilder types;
    // Two neighbouring components are INTEGERs and either may be absent. Automatic tags keep them
    // apart.
    const Type integer = types.automaticTags().integer();
    const Type type =
        types.sequence<Defaults>("Defaults")
            .fields({
                types.field("zero", integer, &Defaults::zero).defaultsToZero().present(0x80),
                types.field("pointed", integer, &Defaults::pointed).defaultsToZero().present(0x40),
                types.field("list", types.sequenceOf(integer), &Defaults::list).defaultsToZero().present(0x20),
                types.field("text", types.ia5String(), &Defaults::text).defaultsTo(pointingTo("ab")).present(0x10),
            });
    types.pdu(type);
    inAnyMemory([&] {
        World world(types);
        std::int32_t zero = 0;
        std::int32_t one = 1;
        // No bit is set, so the 5 must be ignored and the default of 0 used in its place.
        const Defaults absent{0, 5, nullptr, nullptr, {}};
        // The same value with everything written out. For list the null pointer is a value, the
        // empty list.
        const Defaults present{Defaults::allPresent, 0, &zero, nullptr, pointingTo("ab")};
        EXPECT_EQ(vyrCmpValue(&world, 1, &absent, &present), 0);
        EXPECT_EQ(vyrCmpValue(&world, 1, &present, &absent), 0);
        EXPECT_EQ(vyrCmpObjects(&absent, &present, &types.entry(type), &world, 0), 1);
        Defaults other = present;
        other.pointed = &one;
        EXPECT_EQ(vyrCmpValue(&world, 1, &absent, &other), 1);

        world.walkTable = world.controlTable;
        // The index of a type leads to its first field, and the others follow in the order in
        // which they were declared above.
        const VyrFieldEntry* const fields = world.controlTable->fields + types.entry(type).index;
        EXPECT_TRUE(isDefault(world, fields[0], &present.zero));
        EXPECT_TRUE(isDefault(world, fields[1], &present.pointed));
        EXPECT_FALSE(isDefault(world, fields[1], &other.pointed));
        EXPECT_FALSE(isDefault(world, fields[1], &absent.pointed)) << "a NULL pointer is no value";
        // A null pointer is an empty list here and so equals the default, whereas for pointed, two
        // lines up, it means that there is no number to compare.
        EXPECT_TRUE(isDefault(world, fields[2], &present.list));
        EXPECT_TRUE(isDefault(world, fields[3], &present.text));
    });
}

// ---- Open and contained types ----

class CompareEncodings : public ::testing::Test
{
protected:
    // Gives the integer PDU 1, the open type PDU 2 and the contained value PDU 3; the tests use
    // these numbers directly.
    CompareEncodings()
    {
        types.withoutPduTags()
            .pdu(integer)
            .pdu(types.openType().as<VyrOpenTypeValue>())
            .pdu(types.containing(types.octetString(), integer).as<Contained<std::int32_t>>());
    }

    TableBuilder types;
    const Type integer = types.integer().as<std::int32_t>();
    std::int32_t five = 5;
    std::int32_t six = 6;
    char x[1] = {'x'};
    char y[1] = {'y'};
};

// Each row gives the result when only the encoding differs and when only the decoded value does.
// Without flags the decoded values decide and the encodings are not looked at; with
// DONT_DO_DECODED it is the other way round. With both flags nothing is left to compare, and any
// two count as the same.
TEST_F(CompareEncodings, FormsThatAreLeftOut)
{
    World world(types);
    // The second entry differs from the first in its encoding alone and the third in its value
    // alone. The octets need not be real encodings of 5 or 6, as they are only compared.
    const VyrOpenTypeValue open[] = {{1, 1, x, &five}, {1, 1, y, &five}, {1, 1, x, &six}};
    const Contained<std::int32_t> contained[] = {
        {pointingTo<std::uint8_t>("x"), &five}, {pointingTo<std::uint8_t>("y"), &five}, {pointingTo<std::uint8_t>("x"), &six}};
    const struct
    {
        std::uint32_t flags;
        int otherEncoding, otherValue;
    } cases[] = {{0, 0, 1}, {DONT_DO_ENCODED, 0, 1}, {DONT_DO_DECODED, 1, 0}, {DONT_DO_ENCODED | DONT_DO_DECODED, 0, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.flags);
        vyrSetDecodingFlags(&world, c.flags);
        EXPECT_EQ(vyrCmpValue(&world, 2, &open[0], &open[1]), c.otherEncoding);
        EXPECT_EQ(vyrCmpValue(&world, 2, &open[0], &open[2]), c.otherValue);
        EXPECT_EQ(vyrCmpValue(&world, 3, &contained[0], &contained[1]), c.otherEncoding);
        EXPECT_EQ(vyrCmpValue(&world, 3, &contained[0], &contained[2]), c.otherValue);
        EXPECT_EQ(vyrCmpObjects(&open[0], &open[2], &world.controlTable->types[world.controlTable->pduMap[1]], &world, 0), 0)
            << "the coders always compare both forms";
    }
}

TEST_F(CompareEncodings, AContainedValueThatOnlyOneSideHasDecoded)
{
    World world(types);
    const Contained<std::int32_t> both{pointingTo<std::uint8_t>("x"), &five};
    const Contained<std::int32_t> encoded{pointingTo<std::uint8_t>("x"), nullptr};
    const Contained<std::int32_t> decoded{{0, nullptr}, &five};
    const VyrTypeEntry& type = world.controlTable->types[world.controlTable->pduMap[2]];
    EXPECT_EQ(vyrCmpValue(&world, 3, &both, &encoded), 0) << "their encodings tell";
    EXPECT_EQ(vyrCmpObjects(&both, &encoded, &type, &world, 0), 0) << "the coders don't rely on these";
    // One side has only the value and the other only the octets. With no form in common, they
    // count as different.
    EXPECT_EQ(vyrCmpValue(&world, 3, &decoded, &encoded), 1);
    EXPECT_EQ(vyrCmpValue(&world, 3, &decoded, &both), 0);
}

TEST_F(CompareEncodings, TheApplicationsPart)
{
    World world(types);
    const VyrOpenTypeValue value{1, 0, nullptr, &five};
    static const void* seen;
    // The function gets the addresses of the open type values themselves, not of what they
    // contain, and here it accepts only one and the same object.
    vyrSetUserFieldCpyCmp(&world, nullptr, reinterpret_cast<VyrRoutine>(+[](VyrGlobal*, const void* a, const void* b) {
        seen = a;
        return a == b ? 0 : 1;
    }));
    const VyrOpenTypeValue other = value;
    EXPECT_EQ(vyrCmpValue(&world, 2, &value, &value), 0);
    EXPECT_EQ(seen, &value);
    // other is an exact copy, so only the function's answer can tell them apart. Its nonzero
    // result comes back as an error code and not as the 1 for different values.
    EXPECT_EQ(vyrCmpValue(&world, 2, &value, &other), VYR_RC_USER_FIELD_FUNCTION);
    EXPECT_EQ(vyrCmpObjects(&value, &other, &world.controlTable->types[world.controlTable->pduMap[1]], &world, 0), 0);
}

// ---- Marked objects ----

TEST(Compare, MarkedObjects)
{
    TableBuilder types;
    using Octets8 = Counted<std::uint8_t>;
    const Type type = types.octetString().with(VYR_TYPE_OBJECT_HANDLE);
    types.withoutPduTags()
        .pdu(type.as<Octets8>())
        .pdu(type.as<Node<Octets8>*>())
        .pdu(types.openType().with(VYR_TYPE_OBJECT_HANDLE).as<VyrOpenTypeValue>());
    inAnyMemory([&] {
        World world(types);
        char octets[] = "abc";
        char same[] = "abc";
        char other[] = "abd";
        char name[] = "some.file";
        const auto mark = [&](int kind, char* what) { return static_cast<std::uint8_t*>(vyrMarkObj(&world, kind, what)); };
        std::uint8_t* const memory = mark(VYR_MEMORY, octets);
        std::uint8_t* const file = mark(VYR_FILE, name);
        const struct
        {
            const char* what;
            const void *a, *b;
            int result;
        } cases[] = {
            {"memory and its own copy", memory, mark(VYR_MEMORY, same), 0},
            {"memory and plain octets", memory, same, 0},
            {"memory with other octets", memory, mark(VYR_MEMORY, other), 1},
            {"one file, marked twice", file, mark(VYR_FILE, name), 0},
            {"two files", file, mark(VYR_FILE, other), 1},
            {"a file and memory", file, memory, 1},
            {"a file and octets", file, octets, 1},
        };
        for (const auto& c : cases) {
            SCOPED_TRACE(c.what);
            // The length is 3 in every case, so it can't give the answer away.
            const Octets8 a{3, static_cast<std::uint8_t*>(const_cast<void*>(c.a))};
            const Octets8 b{3, static_cast<std::uint8_t*>(const_cast<void*>(c.b))};
            EXPECT_EQ(vyrCmpValue(&world, 1, &a, &b), c.result);
            EXPECT_EQ(vyrCmpValue(&world, 1, &b, &a), c.result);

            // The same pair again as a list of one segment and, below, as an open type's encoding,
            // since a token may stand in any of these places.
            Node<Octets8> nodeA{nullptr, a};
            Node<Octets8> nodeB{nullptr, b};
            const Node<Octets8>*listA = &nodeA, *listB = &nodeB;
            EXPECT_EQ(vyrCmpValue(&world, 2, &listA, &listB), c.result);
            const VyrOpenTypeValue openA{0, 3, a.elements, nullptr}, openB{0, 3, b.elements, nullptr};
            EXPECT_EQ(vyrCmpValue(&world, 3, &openA, &openB), c.result);
        }
        vyrFreeObjectStack(&world);
    });
}

TEST(Compare, TokensOfMarkedObjectsAreNeverReadAsData)
{
    TableBuilder types;
    using String = Counted<std::uint8_t>;
    World world(types.pdu(types.octetString().with(VYR_TYPE_OBJECT_HANDLE).as<String>()), vyrLinkBer);
    char octets[] = "abc";
    const String marked{3, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_MEMORY, octets))};
    const String plain = pointingTo<std::uint8_t>("abc");
    vyrSetDecodingFlags(&world, COMPRESS);
    EXPECT_EQ(world.encode(VYR_BER, marked), hex("04 03 61 62 63"));
    EXPECT_EQ(vyrCmpValue(&world, 1, &marked, &plain), 0);

    vyrSetEncodingRules(&world, VYR_OER); // which serves no objects
    // The token must still lead to its octets under rules that have no objects, so the answer
    // can't depend on the encoding rules in use.
    EXPECT_EQ(vyrCmpValue(&world, 1, &marked, &plain), 0);
    const String file{3, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_FILE, octets))};
    // A file has no octets in memory to point to. The piece has to say so with a null pointer, not
    // hand out the address of the token.
    EXPECT_EQ(onlyPiece(valueAt(world, world.controlTable->types[0], &file), vyr::Form::pointer).data, nullptr);
}

// A memory manager of the application's may have objects that ours has not.
TEST(Compare, ObjectsInChainsOfBlocks)
{
    TableBuilder types;
    using Octets8 = Counted<std::uint8_t>;
    types.pdu(types.octetString().with(VYR_TYPE_OBJECT_HANDLE).as<Octets8>());
    World world(types);
    VyrMemMgrTable manager = *world.memMgr;
    // Every pointer now counts as a chain, and getObj returns it unchanged, so the address of an
    // ObjectChain can be put straight into the string.
    manager.testObj = [](VyrGlobal*, const void*) -> int { return VYR_OBJECT_CHAIN; };
    manager.getObj = [](VyrGlobal*, void* object) { return object; };
    const Restore restored{world.memMgr, &manager};

    const auto block = [](const char* octets, ObjectChain* next = nullptr) {
        return ObjectChain{next, {}, reinterpret_cast<const std::uint8_t*>(octets), static_cast<std::uint32_t>(strlen(octets))};
    };
    ObjectChain tail = block("cd");
    // An empty block in the middle must not be taken for the end: "ab", "" and "cd" make "abcd".
    ObjectChain empty = block("", &tail);
    ObjectChain chain = block("ab", &empty);
    ObjectChain whole = block("abcd");
    ObjectChain other = block("abce");
    ObjectChain shorter = block("abc");
    const auto compare = [&](ObjectChain& a, ObjectChain& b) {
        // The string says 4 for each chain, also for the one that holds only 3 octets. The
        // difference to shorter has to be found in the blocks.
        const Octets8 x{4, reinterpret_cast<std::uint8_t*>(&a)}, y{4, reinterpret_cast<std::uint8_t*>(&b)};
        return vyrCmpValue(&world, 1, &x, &y);
    };
    EXPECT_EQ(compare(chain, whole), 0);
    EXPECT_EQ(compare(whole, chain), 0);
    EXPECT_EQ(compare(chain, other), 1);
    EXPECT_EQ(compare(chain, shorter), 1);
}

// ---- Failures ----

TEST_F(CompareEncodings, ReturnCodes)
{
    World world(types);
    // Passes one address for both values, so a result other than 0 is an error and not a
    // difference. It also shows that equal addresses don't skip the checks.
    const auto compare = [&](int pdu, const void* a) { return vyrCmpValue(&world, pdu, a, a); };
    EXPECT_EQ(vyrCmpValue(nullptr, 1, &five, &five), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCmpValue(&world, 1, &five, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(compare(0, &five), VYR_RC_BAD_PDU_NUMBER);
    EXPECT_EQ(compare(-1, &five), VYR_RC_BAD_PDU_NUMBER);
    // The fixture has three PDUs, so 4 is the first number past the end.
    EXPECT_EQ(compare(4, &five), VYR_RC_BAD_PDU_NUMBER);
    const VyrOpenTypeValue unknown{99, 0, nullptr, &five};
    EXPECT_EQ(compare(2, &unknown), VYR_RC_OPEN_TYPE_AUTO);
    VyrGlobal notSetUp{};
    EXPECT_EQ(vyrCmpValue(&notSetUp, 1, &five, &five), VYR_RC_NO_CONTROL_TABLE);

    VyrTypeEntry type{};
    // vyrCmpObjects can't report errors: two null pointers are the same, and whatever it can't
    // compare is different. That holds below even where both addresses are equal.
    EXPECT_EQ(vyrCmpObjects(nullptr, nullptr, nullptr, nullptr, 0), 1);
    EXPECT_EQ(vyrCmpObjects(nullptr, &five, &type, &world, 0), 0);
    EXPECT_EQ(vyrCmpObjects(&five, &five, &type, &notSetUp, 0), 0);
    type.kind = 82;
    EXPECT_EQ(vyrCmpObjects(&five, &five, &type, &world, 0), 0);
}

TEST_F(CompareEncodings, FaultsEndTheCallAlone)
{
    inAnyMemory([&] {
        World world(types);
        // Nothing can be read at address 8, so following this pointer faults. With the trap flag
        // set, the fault has to come back as a return code and not end the process.
        const VyrOpenTypeValue bad{1, 0, nullptr, reinterpret_cast<void*>(8)};
        const VyrOpenTypeValue good{1, 0, nullptr, &five};
        vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
        vyrSetDecodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
        EXPECT_EQ(vyrCmpValue(&world, 2, &good, &bad), VYR_RC_ACCESS_VIOLATION);
        // A comparison after the fault must work as usual, and the fields checked below must not
        // keep anything from the call that was cut short.
        EXPECT_EQ(vyrCmpValue(&world, 2, &good, &good), 0);
        EXPECT_EQ(world.callerIsDecoder, 0u);
        EXPECT_EQ(world.errorRoutine, nullptr);
    });
}

} // namespace
} // namespace vyr::test

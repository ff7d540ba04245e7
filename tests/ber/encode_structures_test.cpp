// SEQUENCE, SET, CHOICE and lists. The octets come from X.690: its examples are named by their clause.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <limits>
#include <string>
#include <vector>

#include "tests/ber/encoding_cases.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/values/real/real_world.hpp"
#include "vyr/link.h"

namespace vyr::test {
namespace {

using Text = Counted<char>;

struct Pair
{
    Text name;
    bool ok;
};

// 8.9
TEST(BerEncoder, writesComponents)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type pair =
        t.sequence<Pair>("Pair", {t.field("name", t.ia5String(), &Pair::name), t.field("ok", t.boolean(), &Pair::ok)});
    const Pair smith{pointingTo("Smith"), true};
    cases.add("8.9.3", pair, smith, {"30 0A 16 05 53 6D 69 74 68 01 01 FF", "30 80 16 05 53 6D 69 74 68 01 01 FF 00 00"});

    struct Outer
    {
        std::uint8_t present;
        std::int16_t number;
        const Pair* pair;
        std::int8_t gone;
    };
    const Type outer = t.sequence<Outer>("Outer", {t.field("number", t.integer().implicitTag(0), &Outer::number).optional(0x80),
                                                   t.field("pair", pair.implicitTag(1), &Outer::pair).optional(),
                                                   t.field("gone", t.integer().implicitTag(2), &Outer::gone).removed()});
    cases.add("no component", outer, Outer{}, {"30 00", "30 80 00 00"});
    cases.add("one component", outer, Outer{0x80, 258, nullptr, 1}, {"30 04 80 02 01 02", "30 80 80 02 01 02 00 00"});
    cases.add("the other", outer, Outer{0, 0, &smith, 1},
              {"30 0C A1 0A 16 05 53 6D 69 74 68 01 01 FF", "30 80 A1 80 16 05 53 6D 69 74 68 01 01 FF 00 00 00 00"});

    static const Pair nameless{{5, nullptr}, true};
    cases.refuse("a string without data", outer, Outer{0, 0, &nameless, 1}, VYR_RC_NULL_IN_INPUT,
                 "E0011S: Unexpected NULL pointer in input; check field 'name' (type: IA5String) of field 'pair' (type: Pair) "
                 "of PDU #2 'Outer'.");
    cases.run();
}

// X.680 lets encoders write DEFAULT values or leave them out. DER and CER leave them out (11.5).
TEST(BerEncoder, leavesDefaultValuesOutUnderDerAndCer)
{
    struct Options
    {
        std::uint8_t present;
        std::int32_t level;
        Counted<std::uint8_t> list;
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type options = t.sequence<Options>(
        "Options", {t.field("level", t.integer(), &Options::level).defaultsTo(5).optional(0x80),
                    t.field("list", t.sequenceOf(t.boolean()), &Options::list).defaultsToZero().optional(0x40)});
    constexpr std::uint8_t both = 0xC0;
    cases.add("the same", options, Options{both, 5, {}},
              {"30 05 02 01 05 30 00", "30 80 02 01 05 30 80 00 00 00 00", "30 00", "30 80 00 00"});
    cases.add("another", options, Options{both, 6, {}},
              {"30 05 02 01 06 30 00", "30 80 02 01 06 30 80 00 00 00 00", "30 03 02 01 06", "30 80 02 01 06 00 00"});
    cases.run();
}

template <class Real>
Octets derOfMeasure(const Real& real, const Real& byDefault)
{
    struct Measure
    {
        std::uint8_t present;
        Real real;
    };
    TableBuilder t;
    t.pdu(t.sequence<Measure>("Measure", {t.field("real", t.real(), &Measure::real).defaultsTo(byDefault).optional(0x80)}));
    World world(t, vyrLinkBer, vyrLinkDer, vyrLinkBerReal);
    return world.encode(VYR_DER, Measure{0x80, real});
}

// Decoders give NOT-A-NUMBER a sign, and special values and zero as text where a type holds both.
TEST(BerEncoder, knowsDefaultRealsHoweverTheyAreHeld)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const double notANumber = std::nan("");
    const Octets empty = hex("30 00");
    EXPECT_EQ(derOfMeasure(infinity, DBL_MAX), empty);
    EXPECT_EQ(derOfMeasure(-notANumber, notANumber), empty);
    EXPECT_EQ(derOfMeasure<const char*>("1.50", "15E-1"), empty);
    EXPECT_EQ(derOfMeasure(mixed("0"), mixed(0.0)), empty);
    EXPECT_EQ(derOfMeasure(mixed("PLUS_INFINITY"), mixed(DBL_MAX)), empty);
    EXPECT_EQ(derOfMeasure(-0.0, 0.0), hex("30 03 09 01 43"));
    EXPECT_EQ(derOfMeasure(mixed("1"), mixed(1.0)), hex("30 08 09 06 03 31 2E 45 2B 30"));
}

TEST(BerEncoder, writesListsOfEveryForm)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    static std::int16_t numbers[] = {3, 1, 2};
    static DoubleNode<std::int16_t> last{nullptr, nullptr, 2}, middle{&last, nullptr, 1}, first{&middle, nullptr, 3};
    static Node<std::int16_t> three{nullptr, 2}, two{&three, 1}, one{&two, 3};
    const Type sequence = t.sequenceOf(t.integer());
    const Expected inOrder{"30 09 02 01 03 02 01 01 02 01 02", "30 80 02 01 03 02 01 01 02 01 02 00 00"};
    const Type set = t.setOf(t.integer());
    const Expected sorted{"31 09 02 01 03 02 01 01 02 01 02", "31 80 02 01 03 02 01 01 02 01 02 00 00",
                          "31 09 02 01 01 02 01 02 02 01 03", "31 80 02 01 01 02 01 02 02 01 03 00 00"}; // 11.6
    for (const auto& [type, expected] : {std::pair{sequence, inOrder}, std::pair{set, sorted}}) {
        cases.add("in place", type, Varying<std::int16_t, 4>{3, {3, 1, 2}}, expected);
        cases.add("behind a pointer", type, Counted<std::int16_t>{3, numbers}, expected);
        cases.add("linked", type, &one, expected);
        cases.add("linked both ways", type, &first, expected);
        cases.add("with a header", type, ListHeader<std::int16_t>{&first, &last, 3}, expected);
    }
    cases.add("empty", sequence, Counted<std::int16_t>{}, {"30 00", "30 80 00 00"});
    cases.add("empty list", set, static_cast<Node<std::int16_t>*>(nullptr), {"31 00", "31 80 00 00"});

    // As octet strings, the shorter one padded with zeros: the lengths count as well.
    static Text texts[] = {pointingTo("b"), pointingTo("aa"), pointingTo(""), pointingTo("a")};
    cases.add("11.6", t.setOf(t.visibleString()), Counted<Text>{4, texts},
              {"31 0C 1A 01 62 1A 02 61 61 1A 00 1A 01 61", "31 80 1A 01 62 1A 02 61 61 1A 00 1A 01 61 00 00",
               "31 0C 1A 00 1A 01 61 1A 01 62 1A 02 61 61", "31 80 1A 00 1A 01 61 1A 01 62 1A 02 61 61 00 00"});

    const Type two12 = t.sequenceOf(t.integer()).size(0, 2);
    for (const Type& type : {two12.as<Counted<std::int16_t>>()})
        cases.refuse("too many", type, Counted<std::int16_t>{3, numbers}, VYR_RC_SIZE_EXCEEDED,
                     "E0016S: Size constraint exceeded, length of value = 3");
    cases.refuse("too many in a list", two12, &one, VYR_RC_SIZE_EXCEEDED, "length of value = 3");
    cases.refuse("more than there is room for", sequence, Varying<std::int16_t, 4>{5, {}}, VYR_RC_SIZE_EXCEEDED,
                 "length of value = 5");
    cases.refuse("missing", sequence, Counted<std::int16_t>{1, nullptr}, VYR_RC_NULL_IN_INPUT, "E0011S: Unexpected NULL");
    static Text bad[] = {pointingTo("a"), {1, nullptr}};
    cases.refuse("a bad element", t.sequenceOf(t.visibleString()), Counted<Text>{2, bad}, VYR_RC_NULL_IN_INPUT,
                 "; check element #2 (type: VisibleString) of PDU #");
    cases.run();
}

// 10.3: by tag. CER relies on the order of the table.
TEST(BerEncoder, ordersSetsUnderDer)
{
    struct Number
    {
        std::uint16_t choice;
        std::int8_t value;
    };
    struct Set
    {
        std::int8_t last;
        Number number;
        bool first;
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    t.anyOrder();
    const Type number = t.choice<Number>("Number", {t.field("small", t.integer().implicitTag(1), &Number::value),
                                                    t.field("large", t.integer().implicitTag(40), &Number::value)});
    const Type set = t.set<Set>("Set", {t.field("last", t.integer().explicitTag(30), &Set::last),
                                        t.field("number", number, &Set::number), t.field("first", t.boolean(), &Set::first)});
    cases.add("a CHOICE counts by its alternative", set, Set{7, {1, 5}, true},
              {"31 0B BE 03 02 01 07 81 01 05 01 01 FF", "31 80 BE 80 02 01 07 00 00 81 01 05 01 01 FF 00 00",
               "31 0B 01 01 FF 81 01 05 BE 03 02 01 07"});
    cases.add("a tag of two octets", set, Set{7, {2, 5}, true},
              {"31 0C BE 03 02 01 07 9F 28 01 05 01 01 FF", "31 80 BE 80 02 01 07 00 00 9F 28 01 05 01 01 FF 00 00",
               "31 0C 01 01 FF BE 03 02 01 07 9F 28 01 05"});
    cases.refuse("no alternative", set, Set{7, {0, 5}, true}, VYR_RC_BAD_CHOICE_OR_TAG,
                 "E0009S: Out-of-range CHOICE selector: 0; check field 'number' (type: Number) of PDU #1 'Set'.");
    cases.refuse("an unknown alternative", set, Set{7, {3, 5}, true}, VYR_RC_BAD_CHOICE_OR_TAG, "selector: 3");
    cases.run();
}

// Only the components that are out of order are sorted, so each order of the table takes another run of them.
TEST(BerEncoder, keepsNoMemoryOfALargeSet)
{
    std::vector<std::int32_t> numbers(300'000, 70'000);
    TableBuilder t;
    World world{t.pdu(t.setOf(t.integer()).as<Counted<std::int32_t>>()), vyrLinkBer, vyrLinkDer};
    for (const bool isInOrder : {true, false}) {
        if (!isInOrder) numbers.back() = 65'536;
        const HeapUse heap{world};
        world.encode(VYR_DER, Counted<std::int32_t>{static_cast<std::uint32_t>(numbers.size()), numbers.data()});
        EXPECT_EQ(world.code(), 0) << world.message();
        EXPECT_LT(heap.now(), 100'000);
    }
}

TEST(BerEncoder, ordersASetWhateverTheOrderOfItsTable)
{
    struct Four
    {
        std::uint8_t a, b, c, d;
    };
    std::array<std::uint8_t, 4> tags = {0, 1, 2, 3};
    do {
        TableBuilder t;
        t.anyOrder();
        const auto number = [&](std::size_t index) { return t.integer().implicitTag(tags[index]); };
        t.pdu(t.set<Four>("Four", {t.field("a", number(0), &Four::a), t.field("b", number(1), &Four::b),
                                   t.field("c", number(2), &Four::c), t.field("d", number(3), &Four::d)}));
        World world(t, vyrLinkBer, vyrLinkDer);
        EXPECT_EQ(world.encode(VYR_DER, Four{tags[0], tags[1], tags[2], tags[3]}),
                  hex("31 0C 80 01 00 81 01 01 82 01 02 83 01 03"))
            << testing::PrintToString(tags);
    } while (std::ranges::next_permutation(tags).found);
}

// Written backward, the first 32 nodes of a list are noted in another place than the rest.
TEST(BerEncoder, writesLongLinkedListsInOneAnother)
{
    using Inner = Node<std::uint8_t>;
    std::vector<Inner> inner(34);
    std::vector<Node<Inner*>> outer(34);
    std::string definite, indefinite;
    for (std::size_t i = 0; i < inner.size(); ++i) {
        const bool isLast = i + 1 == inner.size();
        inner[i] = {isLast ? nullptr : &inner[i + 1], static_cast<std::uint8_t>(i)};
        outer[i] = {isLast ? nullptr : &outer[i + 1], &inner[inner.size() - 1 - i]};
    }
    const auto octet = [](std::size_t number) {
        return std::string{' ', "0123456789ABCDEF"[number / 16], "0123456789ABCDEF"[number % 16]};
    };
    for (std::size_t count = 1; count <= inner.size(); ++count) {
        std::string elements;
        for (std::size_t i = inner.size() - count; i < inner.size(); ++i) elements += " 02 01" + octet(i);
        definite += " 30" + octet(3 * count) + elements;
        indefinite += " 30 80" + elements + " 00 00";
    }
    TableBuilder t;
    t.pdu(t.sequenceOf(t.sequenceOf(t.integer())).as<Node<Inner*>*>());
    World world(t, vyrLinkBer, vyrLinkDer, vyrLinkCer);
    EXPECT_EQ(world.encode(VYR_DER, outer.data()), hex("30 82 07 3D" + definite));
    EXPECT_EQ(world.encode(VYR_CER, outer.data()), hex("30 80" + indefinite + " 00 00"));
}

// Annex A.3
TEST(BerEncoder, writesThePersonnelRecord)
{
    struct Name
    {
        Text given, initial, family;
    };
    struct Child
    {
        Name name;
        Text dateOfBirth;
    };
    struct Record
    {
        std::uint8_t present;
        Name name;
        Text title;
        std::int32_t number;
        Text dateOfHire;
        Name spouse;
        Counted<Child> children;
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    t.anyOrder();
    const Type name = t.sequence<Name>("Name", {t.field("givenName", t.visibleString(), &Name::given),
                                                t.field("initial", t.visibleString(), &Name::initial),
                                                t.field("familyName", t.visibleString(), &Name::family)})
                          .implicitTag(Tag::application(1));
    const Type date = t.visibleString().implicitTag(Tag::application(3));
    const Type child = t.set<Child>("ChildInformation", {t.field("name", name, &Child::name),
                                                         t.field("dateOfBirth", date.explicitTag(0), &Child::dateOfBirth)});
    const Type record =
        t.set<Record>(
             "PersonnelRecord",
             {t.field("name", name, &Record::name), t.field("title", t.visibleString().explicitTag(0), &Record::title),
              t.field("number", t.integer().implicitTag(Tag::application(2)), &Record::number),
              t.field("dateOfHire", date.explicitTag(1), &Record::dateOfHire),
              t.field("nameOfSpouse", name.explicitTag(2), &Record::spouse),
              t.field("children", t.sequenceOf(child).implicitTag(3), &Record::children).defaultsToZero().optional(0x80)})
            .implicitTag(Tag::application(0));

    const auto named = [](const char* given, const char* initial, const char* family) {
        return Name{pointingTo(given), pointingTo(initial), pointingTo(family)};
    };
    static Child children[] = {{named("Ralph", "T", "Smith"), pointingTo("19571111")},
                               {named("Susan", "B", "Jones"), pointingTo("19590717")}};
    const Record john{0x80,         named("John", "P", "Smith"), pointingTo("Director"),
                      51,           pointingTo("19710917"),      named("Mary", "T", "Smith"),
                      {2, children}};

    const std::string start = "60 81 85 61 10 1A 04 4A 6F 68 6E 1A 01 50 1A 05 53 6D 69 74 68";
    const std::string title = "A0 0A 1A 08 44 69 72 65 63 74 6F 72";
    const std::string number = "42 01 33";
    const std::string rest =
        "A1 0A 43 08 31 39 37 31 30 39 31 37"
        "A2 12 61 10 1A 04 4D 61 72 79 1A 01 54 1A 05 53 6D 69 74 68"
        "A3 42"
        "31 1F 61 11 1A 05 52 61 6C 70 68 1A 01 54 1A 05 53 6D 69 74 68 A0 0A 43 08 31 39 35 37 31 31 31 31"
        "31 1F 61 11 1A 05 53 75 73 61 6E 1A 01 42 1A 05 4A 6F 6E 65 73 A0 0A 43 08 31 39 35 39 30 37 31 37";
    const std::string indefinite =
        "60 80 61 80 1A 04 4A 6F 68 6E 1A 01 50 1A 05 53 6D 69 74 68 00 00"
        "A0 80 1A 08 44 69 72 65 63 74 6F 72 00 00"
        "42 01 33"
        "A1 80 43 08 31 39 37 31 30 39 31 37 00 00"
        "A2 80 61 80 1A 04 4D 61 72 79 1A 01 54 1A 05 53 6D 69 74 68 00 00 00 00"
        "A3 80"
        "31 80 61 80 1A 05 52 61 6C 70 68 1A 01 54 1A 05 53 6D 69 74 68 00 00 A0 80 43 08 31 39 35 37 31 31 31 31 00 00 00 00"
        "31 80 61 80 1A 05 53 75 73 61 6E 1A 01 42 1A 05 4A 6F 6E 65 73 00 00 A0 80 43 08 31 39 35 39 30 37 31 37 00 00 00 00"
        "00 00 00 00";
    cases.add("John P Smith", record, john, {start + title + number + rest, indefinite, start + number + title + rest});
    cases.run();
}

// ---- Extensible types ----

struct Extended
{
    static constexpr std::uint8_t first = 0x80, second = 0x40, third = 0x20;
    std::uint8_t present;
    bool root;
    std::int8_t a, b, c;
};

TEST(BerEncoder, wantsAllAdditionsBeforeTheLast)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    t.automaticTags();
    const Type single = t.sequence<Extended>("Single", {t.field("root", t.boolean(), &Extended::root), t.more(),
                                                        t.field("a", t.integer(), &Extended::a).present(Extended::first),
                                                        t.field("b", t.integer(), &Extended::b).optional(Extended::second),
                                                        t.field("c", t.integer(), &Extended::c).present(Extended::third)});
    const Type group =
        t.sequence<Extended>("Group", {t.field("root", t.boolean(), &Extended::root), t.more(),
                                       t.group({t.field("a", t.integer(), &Extended::a).present(Extended::first),
                                                t.field("b", t.integer(), &Extended::b).present(Extended::second)}),
                                       t.field("c", t.integer(), &Extended::c).present(Extended::third)});
    cases.add("an old version", single, Extended{0, true}, {"30 03 80 01 FF", "30 80 80 01 FF 00 00"});
    cases.add("without b", single, Extended{Extended::first | Extended::third, true, 1, 2, 3},
              {"30 09 80 01 FF 81 01 01 83 01 03", "30 80 80 01 FF 81 01 01 83 01 03 00 00"});
    cases.refuse("without a", single, Extended{Extended::third, true, 1, 2, 3},
                 "E0088E: Mandatory extension field is not present: a; check PDU");
    cases.refuse("without half a group", group, Extended{Extended::second, true, 1, 2, 3},
                 "E0095E: Mandatory field is not present in extension group: a; check PDU");
    cases.refuse("without the other half", group, Extended{Extended::first, true, 1, 2, 3},
                 "E0095E: Mandatory field is not present in extension group: b; check PDU");
    cases.refuse("without a group", group, Extended{Extended::third, true, 1, 2, 3},
                 "E0088E: Mandatory extension field is not present: a; check PDU");
    cases.run();
}

TEST(BerEncoder, writesWhatADecoderDidNotKnow)
{
    struct Open
    {
        bool root;
        UnknownAdditions* more;
    };
    struct Choice
    {
        std::uint16_t choice;
        union
        {
            std::int8_t number;
            UnknownAlternative unknown;
        };
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type open = t.sequence<Open>("Open", {t.field("root", t.boolean(), &Open::root), t.more(), t.unknown(&Open::more)});
    static std::uint8_t one[] = {0x81, 0x01, 0x05}, two[] = {0x82, 0x00};
    static Counted<std::uint8_t> encodings[] = {{3, one}, {2, two}};
    static UnknownAdditions more{{}, {2, encodings}}, none{};
    cases.add("two additions", open, Open{true, &more},
              {"30 08 01 01 FF 81 01 05 82 00", "30 80 01 01 FF 81 01 05 82 00 00 00"});
    cases.add("none", open, Open{true, nullptr}, {"30 03 01 01 FF", "30 80 01 01 FF 00 00"});
    static std::uint8_t oer[] = {0x07, 0x08};
    static Counted<std::uint8_t> foreign[] = {{3, one}, {2, oer}};
    static UnknownAdditions received{{}, {2, foreign}};
    cases.refuse("an addition that came by OER", open, Open{true, &received}, "E0037E");
    cases.refuse("nothing in the holder", open, Open{true, &none},
                 "E0072E: Length of encoded component unexpectedly 0, field 2");

    const Type choice =
        t.choice<Choice>("Choice", {t.field("number", t.integer(), &Choice::number), t.more(), t.unknown(&Choice::unknown)});
    cases.add("an alternative", choice, Choice{2, {.unknown = {0x82, {3, one}}}}, "81 01 05");
    cases.add("a known one", choice, Choice{1, {.number = 5}}, "02 01 05");
    cases.run();
}

// Without its octets a component would be missing, or a tag would stand around nothing.
TEST(BerEncoder, refusesAnUnknownAlternativeWithoutOctets)
{
    struct Choice
    {
        std::uint16_t choice;
        union
        {
            std::int8_t number;
            UnknownAlternative unknown;
        };
    };
    struct Holder
    {
        bool flag;
        std::uint8_t nothing;
        Choice what;
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type choice =
        t.choice<Choice>("Choice", {t.field("number", t.integer(), &Choice::number), t.more(), t.unknown(&Choice::unknown)});
    const Choice empty{2, {.unknown = {}}};
    for (const Type& type : {choice, choice.explicitTag(0)}) {
        const Type holder = t.sequence<Holder>(
            "Holder", {t.field("flag", t.boolean(), &Holder::flag), t.field("nothing", t.null(), &Holder::nothing),
                       t.field("what", type, &Holder::what)});
        cases.refuse("a component", holder, Holder{true, 0, empty},
                     "E0072E: Length of encoded component unexpectedly 0, field 3; check PDU");
    }
    cases.refuse("alone", choice, empty, "E0072E");
    cases.run();
}

// Setting ::= SEQUENCE { note NULL OPTIONAL, ..., ..., level INTEGER, isFinal BOOLEAN }
TEST(BerEncoder, refusesAnAdditionOnlyWhereItWouldBecomeAComponent)
{
    struct Setting
    {
        std::uint8_t present, note;
        UnknownAdditions* more;
        std::int8_t level;
        bool isFinal;
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type setting = t.sequence<Setting>(
        "Setting", {t.field("note", t.null(), &Setting::note).optional(0x80), t.more(), t.unknown(&Setting::more), t.more(),
                    t.field("level", t.integer(), &Setting::level), t.field("isFinal", t.boolean(), &Setting::isFinal)});
    // PER and OER bring additions without octets. They stand between nothing.
    static std::uint8_t flag[] = {0x01, 0x01, 0xFF}, null[] = {0x05, 0x00};
    static Counted<std::uint8_t> flags[] = {{0, flag}, {3, flag}}, nulls[] = {{0, null}, {2, null}};
    static UnknownAdditions likeIsFinal{{}, {2, flags}}, likeNote{{}, {2, nulls}};
    cases.add("level comes first", setting, Setting{0, 0, &likeIsFinal, 5, true},
              {"30 09 01 01 FF 02 01 05 01 01 FF", "30 80 01 01 FF 02 01 05 01 01 FF 00 00"});
    cases.refuse("note may come here", setting, Setting{0, 0, &likeNote, 5, true}, "E0037E");
    cases.run();
}

// 10.3. A sender of BER may have had them in any order.
TEST(BerEncoder, ordersUnknownAdditionsOfASetUnderDer)
{
    struct Open
    {
        bool root;
        UnknownAdditions* more;
    };
    EncodingCases cases;
    TableBuilder& t = cases.types;
    t.anyOrder();
    const Type open =
        t.set<Open>("Open", {t.field("root", t.boolean().implicitTag(5), &Open::root), t.more(), t.unknown(&Open::more)});
    static std::uint8_t seven[] = {0x87, 0x00}, one[] = {0xA1, 0x00};
    static Counted<std::uint8_t> encodings[] = {{2, seven}, {2, one}};
    static UnknownAdditions more{{}, {2, encodings}};
    cases.add("around a known one", open, Open{true, &more},
              {"31 07 85 01 FF 87 00 A1 00", "31 80 85 01 FF 87 00 A1 00 00 00", "31 07 A1 00 85 01 FF 87 00"});
    cases.run();

    // [16384] comes behind [16383], though its octets are the smaller ones.
    static std::uint8_t longer[] = {0x9F, 0x81, 0x80, 0x00, 0x00}, shorter[] = {0x9F, 0xFF, 0x7F, 0x00};
    Counted<std::uint8_t> highTags[] = {{5, longer}, {4, shorter}};
    UnknownAdditions high{{}, {2, highTags}};
    World world(t, vyrLinkBer, vyrLinkDer);
    EXPECT_EQ(world.encode(VYR_DER, Open{true, &high}), hex("31 0C 85 01 FF 9F FF 7F 00 9F 81 80 00 00"));

    // No specification has a tag twice, but a stranger may send it so. Encoding what was decoded must still come to rest.
    static std::uint8_t constructedSeven[] = {0xA7, 0x00};
    for (const auto& [first, second] : {std::pair{seven, constructedSeven}, std::pair{constructedSeven, seven}}) {
        Counted<std::uint8_t> sameTags[] = {{2, first}, {2, second}};
        UnknownAdditions same{{}, {2, sameTags}};
        EXPECT_EQ(world.encode(VYR_DER, Open{true, &same}), hex("31 07 85 01 FF 87 00 A7 00"));
    }
}

} // namespace
} // namespace vyr::test

// Components and values whose encoding depends on more than their own type: flags of the call or of the table, and removed
// parts.
#include <gmock/gmock.h>

#include <bitset>
#include <set>

#include "core/table/plan.hpp"
#include "tests/per/fields.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;
using std::int32_t, std::uint8_t;
using testing::HasSubstr;

TEST(PerSequences, defaultsAreSentUnlessTheFlagSaysOtherwise)
{
    struct Setting
    {
        uint8_t present;
        int32_t level;
        int32_t added;
    };
    TableBuilder t;
    const Type level = t.automaticTags().integer().range(0, 7);
    t.pdu(t.sequence<Setting>("Setting", {t.field("level", level, &Setting::level).defaultsTo(5).present(0x80), t.more(),
                                          t.group({t.field("added", level, &Setting::added).defaultsTo(6).present(0x40)})}));
    const Setting defaults{0xC0, 5, 6};
    EXPECT_EQ(PerWorld{t}.encode(VYR_PER_UNALIGNED, defaults), unaligned("1 1 101 0000000 1 x01 1110 0000"));
    PerWorld world{t, STRICT_PER_ENCODING_OF_DEFAULT_VALUES};
    EXPECT_EQ(world.encode(VYR_PER_UNALIGNED, defaults), unaligned("1 0 0000000 1 x01 1110 0000"));

    const auto filledIn = world.decode<Setting>(VYR_PER_UNALIGNED, hex("00"));
    ASSERT_TRUE(filledIn) << world.message();
    EXPECT_EQ(std::tuple(filledIn->present, filledIn->level, filledIn->added), std::tuple(0, 5, 6));
}

TEST(PerSequences, removedPartsKeepTheirBitAndTheirIndex)
{
    struct Record
    {
        bool gone;
        bool kept;
    };
    struct Either
    {
        std::uint16_t choice;
        union
        {
            bool one, gone, other;
        };
    };
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types.automaticTags();
    const Type record = t.sequence<Record>(
        "Record", {t.field("gone", t.boolean(), &Record::gone).removed(), t.field("kept", t.boolean(), &Record::kept)});
    const Type either = t.choice<Either>(
        "Either", {t.field("one", t.boolean(), &Either::one), t.field("gone", t.boolean(), &Either::gone).removed(),
                   t.field("other", t.boolean(), &Either::other)});
    cases.add("a component", record, Record{false, true}, both("0 1"));
    cases.add("an alternative", either, Either{3, {true}}, both("10 1"));
    cases.refuse<Record>("a value for the component", record, both("1 1 1"), "D0121");
    cases.refuse<Either>("a value for the alternative", either, both("01 1"), "D0121");
    cases.refuse<Either>("an index beyond the root", either, both("11 1"), VYR_RC_BAD_CHOICE_OR_TAG, "selector: 4");
    for (const std::uint16_t selector : {0, 2, 4})
        cases.refuseValue("no alternative", either, Either{selector}, VYR_RC_BAD_CHOICE_OR_TAG, "E0009");
    cases.run();
}

TEST(PerSequences, aNullNeedsNoMemory)
{
    TableBuilder t;
    PerWorld world{t.pdu(between<uint8_t*>(t, t.null()))};
    EXPECT_EQ(world.encode(VYR_PER_ALIGNED, Between<uint8_t*>{}), aligned("1 1")) << world.message();
}

TEST(PerSequences, aFixedIdentificationIsNotSent)
{
    struct Syntaxes
    {
        Bytes abstract;
        Bytes transfer;
    };
    struct Identification
    {
        std::uint16_t choice;
        Syntaxes syntaxes;
    };
    struct Pdv
    {
        uint8_t present;
        Identification identification;
        Bytes data;
    };
    static const Identification fixed{1, {pointingTo<uint8_t>("\x2A\x03"), pointingTo<uint8_t>("\x51\x01")}};
    inAnyMemory([] {
        TableBuilder t;
        const Type syntaxes =
            t.automaticTags().sequence<Syntaxes>("Syntaxes", {t.field("abstract", t.objectIdentifier(), &Syntaxes::abstract),
                                                              t.field("transfer", t.objectIdentifier(), &Syntaxes::transfer)});
        const Type identification =
            t.choice<Identification>("Identification", {t.field("syntaxes", syntaxes, &Identification::syntaxes)});
        const Type pdv =
            t.embeddedPdv<Pdv>("Pdv")
                .fields({t.field("identification", identification, &Pdv::identification).defaultsTo(fixed).present(0x80),
                         t.field("data-value", t.octetString(), &Pdv::data)})
                .with(VYR_TYPE_FIXED_SYNTAX);
        // The value stands where a DEFAULT would, but the component is mandatory.
        t.records().fields[t.entry(pdv).index].flags = VYR_FIELD_NAMED;
        PerWorld world{t.pdu(pdv)};

        const auto value = world.decode<Pdv>(VYR_PER_ALIGNED, hex("01 61"));
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(value->identification.choice, 1);
        EXPECT_EQ(textOf(value->identification.syntaxes.abstract), "\x2A\x03");
        EXPECT_EQ(textOf(value->identification.syntaxes.transfer), "\x51\x01");
        EXPECT_EQ(world.encode(VYR_PER_ALIGNED, *value), hex("01 61"));
    });
}

TEST(PerEnumerators, positionsRunOnThroughTheAdditions)
{
    TableBuilder t;
    PerWorld world{t.pdu(t.enumerated({{"a", 1}, {"b", 5}}, {{"c", 20}}).as<int32_t>())};
    const_cast<VyrControlTable*>(world.controlTable)->flags |= VYR_TABLE_ENUM_INDEXES;
    releasePlan(world);

    const std::pair<int32_t, const char*> cases[] = {{0, "0 0"}, {1, "0 1"}, {2, "1 0000000"}, {3, "1 0000101"}};
    for (const auto& [position, fields] : cases) {
        const auto decoded = world.decode<int32_t>(VYR_PER_UNALIGNED, unaligned(fields));
        ASSERT_TRUE(decoded) << world.message();
        EXPECT_EQ(*decoded, position);
        if (position == 3) continue; // an unknown enumerator: its index is lost
        EXPECT_EQ(world.encode(VYR_PER_UNALIGNED, position), unaligned(fields));
    }
    world.encode(VYR_PER_UNALIGNED, int32_t{3});
    EXPECT_THAT(world.message(), HasSubstr("ENUMERATED: 3"));
}

// A relay knows fewer enumerators than the sender and the receiver, and holds them in one octet.
template <class Number>
void expectNewerEnumeratorsToComeBack()
{
    using List = std::vector<NamedNumber>;
    for (const List& root : {List{{"a", 0}}, {{"a", 0}, {"b", 1}, {"c", 2}}, {{"a", 1}, {"b", 77}, {"c", 125}}}) {
        for (const List& additions : {List{}, {{"x", 120}, {"y", 126}}}) {
            TableBuilder t;
            PerWorld world{t.pdu(t.enumerated(root, additions).template as<Number>())};
            std::set<Number> held;
            for (const NamedNumber& one : root) held.insert(static_cast<Number>(one.number));
            for (unsigned index = 0; index < 300; ++index) {
                const std::string small = "1 0" + std::bitset<6>(index).to_string();
                const std::string large = (index < 256 ? "1 1 x01 " : "1 1 x02 00000001 ") + std::bitset<8>(index).to_string();
                const Octets message = unaligned(index < 64 ? small : large);
                if (const auto value = world.decode<Number>(VYR_PER_UNALIGNED, message)) {
                    EXPECT_TRUE(held.insert(*value).second) << index << " is taken for another one: " << int{*value};
                    EXPECT_EQ(world.encode(VYR_PER_UNALIGNED, *value), message) << index;
                } else {
                    EXPECT_EQ(world.code(), VYR_RC_LIMIT_EXCEEDED) << index << ": " << world.message();
                }
            }
            EXPECT_GE(held.size(), 256 - additions.size());
        }
    }
}

TEST(PerEnumerators, ofNewerVersionsComeBackAsTheyWent)
{
    expectNewerEnumeratorsToComeBack<std::int8_t>();
    expectNewerEnumeratorsToComeBack<std::uint8_t>();
}

TEST(PerEnumerators, anAdditionNeedsATableOfThem)
{
    TableBuilder t;
    const Type type = t.enumerated({{"a", 1}, {"b", 5}}, {}).as<int32_t>();
    const_cast<VyrTypeEntry&>(t.entry(type)).flags &= ~VYR_TYPE_EXTENSION_ENUM;
    PerWorld world{t.pdu(type)};
    EXPECT_FALSE(world.decode<int32_t>(VYR_PER_UNALIGNED, unaligned("1 0000000")));
    EXPECT_THAT(world.message(), HasSubstr("D0071"));
}

// ---- UTCTime and GeneralizedTime ----

// X.691 30.5.3: seven bits for each character, eight in the aligned variant.
Encodings visible(std::string_view text)
{
    const Octets length{static_cast<uint8_t>(text.size())};
    std::string fields;
    for (const char character : text) fields += std::bitset<7>(character).to_string();
    return {length + Octets{text.data(), text.size()}, length + unaligned(fields)};
}

TEST(PerClockTimes, areVisibleStrings)
{
    CoderCases cases{"PER", "UPER"};
    const Type utc = cases.types.utcTime(), generalized = cases.types.generalizedTime();
    cases.add("behind UTC", utc, VyrTimeStruct{99, 1, 2, 10, 30, 5, 0, -90}, visible("990102103005-0130"));
    cases.add("a fraction", generalized, VyrTimeStruct{2024, 1, 2, 10, 30, 0, 250, 0, 1}, visible("20240102103000.25Z"));
    cases.add("held as text", utc, static_cast<const char*>("2401021030Z"), visible("2401021030Z"));
    cases.accept("a date alone", generalized, VyrTimeStruct{2024, 1, 2}, visible("20240102"));
    cases.accept("half an hour", generalized, VyrTimeStruct{2024, 1, 2, 10, 30, 0, 0, -60}, visible("2024010210.5-01"));
    cases.refuse<VyrTimeStruct>("no minutes", utc, visible("240102Z"), "D0037");
    cases.refuse<VyrTimeStruct>("a day ahead", generalized, visible("20240102103000+2400"), "D0037");
    cases.refuse<VyrTimeStruct>("32 characters", generalized, visible("20240102103000.0000000000000001Z"), "D0037");
    cases.refuse<VyrTimeStruct>("no month", generalized, visible("20241302103000Z"), VYR_RC_TIME_RANGE, "Month = 13");
    cases.run();
}

TEST(PerClockTimes, textsAreNotHeldAgainstTheBoundOfTheirEntry)
{
    TableBuilder t;
    const Type utc = t.utcTime().as<const char*>();
    auto& entry = const_cast<VyrTypeEntry&>(t.entry(utc));
    entry.flags |= VYR_TYPE_SIZE_BOUNDED;
    entry.bound = 11;
    PerWorld world{t.pdu(utc)};
    EXPECT_EQ(world.encode(VYR_PER_ALIGNED, static_cast<const char*>("240102103005Z")), hex("0D 3234303130323130333030355A"));
}

TEST(PerClockTimes, olderVersionsBoundTheirLength)
{
    CoderCases cases{"PER", "UPER"};
    cases.add("13 of 11 to 22", cases.types.utcTime(), VyrTimeStruct{24, 1, 2, 10, 30, 5, 0, 0, 1},
              both("0010 | x3234303130323130333030355A"));
    cases.run(0, 0, [](World& world) { vyrSetCompatibilityFlags(&world, 0x1); });
}

// ---- What older versions sent ----

TEST(PerCompatibility, eachFlagChangesBothDirections)
{
    struct Marked
    {
        uint8_t present;
        uint8_t mark;
    };
    using Wide = Counted<const char32_t>;
    const auto run = [](std::uint32_t flag, const std::function<void(CoderCases&, TableBuilder&)>& addCase) {
        SCOPED_TRACE(flag);
        CoderCases cases{"PER", "UPER"};
        addCase(cases, cases.types);
        cases.run(0, 0, [flag](World& world) { vyrSetCompatibilityFlags(&world, flag); });
    };
    run(0x8, [](CoderCases& cases, TableBuilder& t) {
        cases.add("a visible size", t.string(25).size(1, 4), pointingTo("ab"), both("01 | x6162"));
    });
    run(0x10, [](CoderCases& cases, TableBuilder& t) {
        const Type marked = t.sequence<Marked>("Marked", {t.more(), t.field("mark", t.null(), &Marked::mark).optional(0x80)});
        cases.add("an empty open type", marked, Marked{0x80}, both("1 0000000 1 | x00"));
    });
    run(0x40, [](CoderCases& cases, TableBuilder& t) {
        cases.add("counted from the base", t.universalString().constrained(from(U"αβδ")), Wide{1, U"δ"}, both("x01 11"));
    });
    run(0x2000, [](CoderCases& cases, TableBuilder& t) {
        cases.add("a time as octets", t.utcTime(), static_cast<const char*>("2401021030Z"), "0B 32343031303231303330 5A");
    });
}

} // namespace
} // namespace vyr::test

// Under all rules, what a decoder makes is good for the encoder and for vyrFreePDU, and keeps within RESTRAIN.
#include <deque>
#include <string>

#include "tests/support/coder_cases.hpp"
#include "tests/support/for_all_rules.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/sweep.hpp"

namespace vyr::test {
namespace {

class DecodedValues : public UnderRules
{
protected:
    DecodedValues() { t.automaticTags().flags(VYR_TABLE_PDU_BEFORE_TAG); }
    void SetUp() override
    {
        if (rules().has(Rules::encodesOnly)) GTEST_SKIP();
    }

    TableBuilder t;
    const Sweep sweep{t, rules()};
};

TEST_P(DecodedValues, goByTypeIndexesOnRequest)
{
    const Type text = t.ia5String().named("Text").as<const char*>();
    const Type number = t.integer().named("Number").as<std::int32_t>();
    t.index(number);
    t.pdu(number).pdu(text);
    ASSERT_EQ(t.index(text), t.pduNumber(number)) << "one number, two types";

    SweepWorld world{sweep};
    const int index = world.controlTable->pduMap[t.pduNumber(text) - 1]; // a table for E-XER has its types renumbered
    const char* const value = "abc";
    const Octets octets = world.encoded(t.pduNumber(text), &value);
    vyrSetInternalFlags(&world, VYR_API_TYPE_INDEXES);
    void* decoded = nullptr;
    ASSERT_EQ(world.decodeInto(index, octets, decoded), 0) << world.message();
    EXPECT_STREQ(*static_cast<const char**>(decoded), "abc");
    EXPECT_EQ(vyrFreePDU(&world, index, decoded), 0);
    EXPECT_EQ(world.decodeInto(world.controlTable->typeCount, octets, decoded = nullptr), VYR_RC_BAD_PDU_NUMBER);
}

struct Grown
{
    std::int32_t a;
    std::int32_t* b;
    std::int32_t* c;
};

// Without a presence bit, the DEFAULT value that a decoder fills in looks like an addition that came.
TEST_P(DecodedValues, ofAnOlderVersionAreEncodedAsTheyCame)
{
    static std::int32_t five = 5;
    const Field a = t.field("a", t.integer(), &Grown::a);
    const Field b = t.field("b", t.integer(), &Grown::b).defaultsTo(&five);
    const Field c = t.field("c", t.integer(), &Grown::c);
    t.pdu(t.sequence<Grown>("Grouped", {a, t.more(), t.group({b, c})})).pdu(t.sequence<Grown>("Later", {a, t.more(), c, b}));
    SweepWorld world{sweep};
    for (const int pdu : {1, 2}) {
        const Grown older{1, nullptr, nullptr};
        const Octets octets = world.encoded(pdu, &older);
        void* decoded = nullptr;
        ASSERT_EQ(world.decodeInto(pdu, octets, decoded), 0) << world.message();
        const Octets again = world.encoded(pdu, decoded);
        ASSERT_EQ(again.failure, "") << pdu;
        void* copy = nullptr; // has a DEFAULT value of its own
        ASSERT_EQ(vyrCpyValue(&world, pdu, decoded, &copy), 0);
        const Octets ofCopy = world.encoded(pdu, copy);
        EXPECT_EQ(ofCopy.failure, "") << pdu;
        EXPECT_EQ(ofCopy, again) << pdu;
        vyrFreePDU(&world, pdu, copy);
        vyrFreePDU(&world, pdu, decoded);
        if (!rules().has(Rules::isXml)) {
            EXPECT_EQ(again, octets) << pdu;
        }
        EXPECT_EQ(world.decodeInto(pdu, again, decoded = nullptr), 0) << pdu << ": " << world.message();
        vyrFreePDU(&world, pdu, decoded);
    }
}

struct Item
{
    std::int32_t* number;
    Counted<Item> items;
};

// Arrays of unknown length pass their working memory on. Nothing of one list may show in the next.
TEST_P(DecodedValues, holdNothingOfEarlierLists)
{
    const Type item = t.sequence<Item>("Item");
    t.pdu(item.fields(
        {t.field("number", t.integer(), &Item::number).optional(), t.field("items", t.sequenceOf(item), &Item::items)}));
    std::int32_t seven = 7;
    std::deque<std::vector<Item>> lists;
    const auto listOf = [&](std::uint32_t count, const Item& each) {
        return Item{nullptr, {count, lists.emplace_back(count, each).data()}};
    };
    std::vector<Item> parts;
    for (const std::uint32_t count : {1, 2, 9, 40, 3, 600, 2}) {
        parts.push_back(listOf(count, {&seven, listOf(2, {&seven}).items}));
        parts.push_back(listOf(count + 1, {}));
    }
    const Item value{nullptr, {static_cast<std::uint32_t>(parts.size()), parts.data()}};
    SweepWorld world{sweep};
    const Octets octets = world.encoded(1, &value);
    ASSERT_EQ(octets.failure, "");

    for (const std::uint32_t flags : {0u, std::uint32_t{RESTRAIN}}) {
        vyrSetDecodingFlags(&world, vyrGetDecodingFlags(&world) | flags);
        vyrSetDecodingLength(&world, 1 << 20);
        void* decoded = nullptr;
        ASSERT_EQ(world.decodeInto(1, octets, decoded), 0) << world.message();
        EXPECT_TRUE(world.encoded(1, decoded) == octets);
        vyrFreePDU(&world, 1, decoded);
    }
}

// A memory manager may fail to close the input of a decode that has failed already. The decoder's working memory must still be
// freed before the manager's call ends, and the partial value with it.
TEST_P(DecodedValues, areCleanedUpWhenTheInputFailsToClose)
{
    const Type item = t.sequence<Item>("Item");
    t.pdu(item.fields(
        {t.field("number", t.integer(), &Item::number).optional(), t.field("items", t.sequenceOf(item), &Item::items)}));
    std::int32_t seven = 7;
    Item leaf{&seven};
    std::vector<Item> parts(9, Item{&seven, {1, &leaf}});
    const Item value{&seven, {9, parts.data()}};
    SweepWorld world{sweep};
    Octets octets = world.encoded(1, &value);
    octets.resize(octets.size() / 2);

    static const VyrMemMgrTable* usual;
    static std::string calls;
    usual = world.memMgr;
    calls.clear();
    VyrMemMgrTable failing = *usual;
    failing.closeDecoderInput = [](VyrGlobal* inner, void** handle, std::uint32_t position) {
        constexpr int otherFailure = 50;
        const std::int64_t detail = usual->closeDecoderInput(inner, handle, position);
        return inner->errorRoutine(inner, otherFailure, &detail);
    };
    failing.releaseHandle = [](VyrGlobal* inner, void* handle, int freeIt) {
        if (calls.ends_with("endCall")) calls += ", then releaseHandle";
        if (calls.find("endCall") == calls.npos) usual->releaseHandle(inner, handle, freeIt);
    };
    failing.freePartial = [](VyrGlobal* inner, int pdu, void* partial, const VyrControlTable* table) {
        calls += "freePartial, ";
        usual->freePartial(inner, pdu, partial, table);
    };
    failing.endCall = [](VyrGlobal* inner) {
        calls += "endCall";
        usual->endCall(inner);
    };

    world.memMgr = &failing;
    void* decoded = nullptr;
    EXPECT_EQ(world.decodeInto(1, octets, decoded), VYR_RC_SERIOUS_ERROR);
    world.memMgr = usual;
    EXPECT_EQ(calls, "freePartial, endCall");
    EXPECT_EQ(decoded, nullptr);
}

struct Wrapped
{
    std::uint16_t choice;
    union
    {
        Counted<std::uint8_t> octets;
        Contained<Wrapped> contained;
    };
};

TEST_P(DecodedValues, holdNoMoreEncodingsThanTheirLimit)
{
    const Type wrapped = t.choice<Wrapped>("Wrapped");
    t.pdu(wrapped.fields({t.field("octets", t.octetString(), &Wrapped::octets),
                          t.field("contained", t.containing(t.octetString(), wrapped), &Wrapped::contained)}));
    Octets innermost(100'000, 'x');
    std::deque<Wrapped> values{{.choice = 1, .octets = {100'000, innermost.data()}}};
    while (values.size() < 30) values.push_back({.choice = 2, .contained = {{}, &values.back()}});
    SweepWorld world{sweep};
    const Octets octets = world.encoded(1, &values.back());
    ASSERT_EQ(octets.failure, "");

    const HeapUse heap{world};
    vyrSetDecodingFlags(&world, vyrGetDecodingFlags(&world) | RESTRAIN);
    vyrSetDecodingLength(&world, 64 * 1024);
    void* decoded = nullptr;
    EXPECT_EQ(world.decodeInto(1, octets, decoded), VYR_RC_BUFFER_TOO_SMALL) << world.message();
    EXPECT_LT(heap.most(), 8 * octets.size());

    for (int round = 0; round < 2; ++round) {
        vyrSetDecodingLength(&world, static_cast<std::uint32_t>(30 * octets.size()));
        ASSERT_EQ(world.decodeInto(1, octets, decoded = nullptr), 0) << world.message();
        vyrFreePDU(&world, 1, decoded);
    }
}

// Peers send an identifier without octets for one that they have not set.
TEST(DecodedIdentifiers, mayBeEmptyWhenRelaxed)
{
    CoderCases cases{"BER", "PER", "UPER"};
    cases.add("OBJECT IDENTIFIER", cases.types.objectIdentifier(), Counted<std::uint8_t>{}, {"06 00", "00", "00"});
    cases.add("RELATIVE-OID", cases.types.relativeOid(), Counted<std::uint8_t>{}, {"0D 00", "00", "00"});
    cases.run(0, VYR_RELAXED);
}

INSTANTIATE_TEST_SUITE_P(, DecodedValues, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

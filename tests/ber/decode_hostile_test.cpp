// Encodings that are made to cost much, or to mean two things.
#include <gmock/gmock.h>

#include "core/table/plan.hpp"
#include "tests/ber/decoding_cases.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/heap_use.hpp"

namespace vyr::test {
namespace {

Octets repeated(const Octets& element, std::size_t count)
{
    Octets all;
    while (count-- != 0) all.insert(all.end(), element.begin(), element.end());
    return all;
}

struct Line
{
    Varying<char, 1000> text;
};

TEST(BerDecoderHostile, takesNoMemoryForElementsThatAreNone)
{
    TableBuilder t;
    const Type line = t.sequence<Line>("Line", {t.field("text", t.ia5String(), &Line::text)});
    t.withoutPduTags().pdu(t.sequenceOf(t.ia5String()).as<Counted<Varying<char, 1000>>>());
    World world(t.pdu(t.sequenceOf(line).as<Counted<Line>>()), vyrLinkBer);
    const Octets header = hex("30 83 01 86 A0");
    const HeapUse heap{world};
    EXPECT_FALSE(world.decode<char>(VYR_BER, header + repeated(hex("05 00"), 50'000), 1)) << "of another type";
    EXPECT_FALSE(world.decode<char>(VYR_BER, header + repeated(hex("30 00"), 50'000), 2)) << "without their component";
    EXPECT_LT(heap.most(), 1'000'000u);
}

TEST(BerDecoderHostile, keepsListsOfUnknownLengthWithinTheLimit)
{
    TableBuilder t;
    World world(t.pdu(t.sequenceOf(t.ia5String()).as<Counted<Varying<char, 1000>>>()), vyrLinkBer);
    const Octets input = hex("30 80") + repeated(hex("16 00"), 50'000) + hex("00 00");
    const HeapUse heap{world};
    vyrSetDecodingFlags(&world, RESTRAIN);
    vyrSetDecodingLength(&world, 64 * 1024);
    EXPECT_FALSE(world.decode<char>(VYR_BER, input, 1));
    EXPECT_EQ(world.code(), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_LT(heap.most(), 1'000'000u);
}

TEST(BerDecoderHostile, collectsNoStringFarBeyondTheLimit)
{
    const Octets primitive = hex("04 83 40 00 00") + Octets(0x400000, 7);
    const Octets segmented = hex("24 80") + repeated(hex("04 82 04 00") + Octets(0x400, 7), 0x1000) + hex("00 00");
    const BlockManager::InUse manager;
    TableBuilder t;
    t.withoutPduTags().pdu(t.octetString().as<Counted<std::uint8_t>>()).pdu(t.any().as<Counted<std::uint8_t>>());
    World world(t, vyrLinkBer);
    vyrSetDecodingFlags(&world, RESTRAIN);
    BlockManager::inputBlock = 4096;
    for (const int pdu : {1, 2}) {
        for (const Octets* const input : {&primitive, &segmented}) {
            vyrSetDecodingLength(&world, 1000);
            EXPECT_FALSE(world.decode<char>(VYR_BER, *input, pdu));
            EXPECT_EQ(world.code(), VYR_RC_BUFFER_TOO_SMALL) << world.message();
            EXPECT_LT(world.bytesRead, 100'000u) << pdu;
        }
    }
}

struct Keeping
{
    std::uint8_t present;
    std::int8_t first, a, b;
    UnknownAdditions* unknown;
};

// Kept, it would be that component to whoever decodes the DER encoding.
TEST(BerDecoderHostile, keepsNoAdditionThatPassesForAComponent)
{
    for (const bool hasTagLists : {true, false}) {
        DecodingCases cases;
        TableBuilder& t = cases.types;
        if (!hasTagLists) t.componentTagsInExtParms();
        const Type type = t.sequence<Keeping>("Keeping").fields({
            t.field("first", t.integer().implicitTag(7), &Keeping::first),
            t.field("a", t.integer().implicitTag(0), &Keeping::a).defaultsTo(1).present(0x80),
            t.more(),
            t.field("b", t.integer().implicitTag(1), &Keeping::b).optional(0x40),
            t.unknown(&Keeping::unknown),
        });
        cases.refuse<Keeping>("a DEFAULT twice", type, "30 09 87 01 00 80 01 01 80 01 09", 5,
                              "D0047E: Tag not recognized: [0]");
        cases.refuse<Keeping>("behind the next one", type, "30 09 87 01 00 81 01 01 80 01 09", 5,
                              "D0047E: Tag not recognized: [0]");
        cases.refuse<Keeping>("behind an unknown one", type, "30 09 87 01 00 85 01 01 81 01 09", 5,
                              "D0047E: Tag not recognized: [1]");
        cases.add<Keeping>("the tag of a mandatory component", type, "30 06 87 01 00 87 01 09");
        cases.run();
    }
}

struct Listed
{
    std::uint8_t present;
    Node<std::int32_t>* list;
    std::int32_t z;
};

// Without a presence bit both are NULL, until the DEFAULT value is filled in.
TEST(BerDecoderHostile, tellsAnEmptyListFromAnAbsentOne)
{
    static Node<std::int32_t> seven{nullptr, 7};
    TableBuilder t;
    const Field list = t.field("list", t.sequenceOf(t.integer()).implicitTag(1), &Listed::list).defaultsTo(&seven);
    auto z = t.field("z", t.integer(), &Listed::z).present(0x80);
    t.withoutPduTags().pdu(t.sequence<Listed>("Optional", {list, z.optional()}));
    t.pdu(t.sequence<Listed>("Default", {list, z.defaultsTo(3)})).pdu(t.set<Listed>("Set", {z, list}));
    inAnyMemory([&] {
        World world(t, vyrLinkBer);
        for (const int pdu : {1, 2, 3}) {
            const Octets tag{static_cast<std::uint8_t>(pdu == 3 ? 0x31 : 0x30)};
            for (const char* const rest : {"02 A1 00", "80 A1 00 00 00", "04 A1 80 00 00", "00", "80 00 00"}) {
                SCOPED_TRACE(testing::Message() << "PDU " << pdu << ", " << rest);
                const auto value = world.decode<Listed>(VYR_BER, tag + hex(rest), pdu);
                ASSERT_TRUE(value) << world.message();
                EXPECT_EQ(value->list, std::strstr(rest, "A1") ? nullptr : &seven);
                EXPECT_EQ(value->z, pdu == 1 ? 0 : 3);
            }
        }
    });
}

TEST(BerDecoderHostile, servesNoKindBeyondTheLast)
{
    struct Pair
    {
        std::int32_t a;
    };
    TableBuilder t;
    const Type number = t.integer().as<std::int32_t>();
    t.pdu(number).pdu(t.sequence<Pair>("Pair", {t.field("a", number, &Pair::a)}));
    World world(t, vyrLinkBer);
    t.records().types[t.index(number)].kind += 256;
    releasePlan(world);
    EXPECT_FALSE(world.decode<std::int32_t>(VYR_BER, hex("02 01 05")));
    EXPECT_FALSE(world.decode<Pair>(VYR_BER, hex("30 03 02 01 05")));
}

} // namespace
} // namespace vyr::test

// Traces of BER, DER and CER calls. Expected lines are worked out by hand from the values.
#include <gtest/gtest.h>

#include "tests/support/all_kinds.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

struct Point
{
    std::int32_t x;
    Counted<char> label;
};

struct Record
{
    static constexpr std::uint8_t flagPresent = 0x80;
    std::uint8_t present;
    std::int32_t number; // [3] EXPLICIT
    std::uint8_t flag;
    Counted<Point> points;
};

class BerTraces : public testing::Test
{
protected:
    BerTraces()
    {
        const Type point = types.sequence<Point>(
            "Point", {types.field("x", types.integer(), &Point::x), types.field("label", types.ia5String(), &Point::label)});
        types.pdu(
            types.sequence<Record>("Record", {types.field("number", types.integer().explicitTag(3), &Record::number),
                                              types.field("flag", types.boolean(), &Record::flag).optional(Record::flagPresent),
                                              types.field("points", types.sequenceOf(point), &Record::points)}));
    }

    TableBuilder types;
    char label[3] = {'a', '\n', 'c'};
    Point points[2] = {{-1, {3, label}}, {300, {0, label}}};
    Record record{0, 5, 0, {2, points}};
};

constexpr const char* definite = R"(Record SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 25
  number : tag = [3] constructed; length = 3
    INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
      5
  points SEQUENCE OF: tag = [UNIVERSAL 16] constructed; length = 18
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 8
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
        -1
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 3
        "a?c"
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 6
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 2
        300
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 0
        ""
)";

constexpr const char* indefinite = R"(Record SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
  number : tag = [3] constructed; length = indef
    INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
      5
  EOC
  points SEQUENCE OF: tag = [UNIVERSAL 16] constructed; length = indef
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
        -1
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 3
        "a?c"
    EOC
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 2
        300
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 0
        ""
    EOC
  EOC
EOC
)";

TEST_F(BerTraces, showWhatIsEncodedAndDecoded)
{
    struct
    {
        std::uint32_t rules, flags;
        const char* expected;
    } constexpr cases[] = {
        {VYR_BER, DEFINITE, definite}, {VYR_BER, INDEFINITE, indefinite}, {VYR_DER, 0, definite}, {VYR_CER, 0, indefinite}};
    inAnyMemory([&] {
        World world(types, vyrLinkBer, vyrLinkDer, vyrLinkCer);
        for (const auto& c : cases) {
            SCOPED_TRACE(c.rules);
            vyrSetDecodingFlags(&world, DEBUGPDU);
            vyrSetEncodingFlags(&world, DEBUGPDU | c.flags);
            Octets octets;
            EXPECT_EQ(printedBy(world, [&] { octets = world.encode(c.rules, record); }), c.expected);
            EXPECT_EQ(printedBy(world, [&] { EXPECT_TRUE(world.decode<Record>(c.rules, octets)); }), c.expected);
            vyrSetEncodingFlags(&world, c.flags);
            vyrSetDecodingFlags(&world, 0);
            EXPECT_EQ(printedBy(world, [&] { EXPECT_TRUE(world.decode<Record>(c.rules, world.encode(c.rules, record))); }), "");
        }
    });
}

struct Letter
{
    std::uint16_t choice;
    union
    {
        std::int32_t number;
        Counted<std::uint8_t> text;
    };
};

struct Envelope
{
    Letter letter;             // [1]
    VyrOpenTypeValue deferred; // [2] IMPLICIT
    Contained<std::int32_t> contained;
    Counted<std::uint8_t> any;
};

TEST(BerTracesOfHolders, showWhatTheyHold)
{
    TableBuilder t;
    const Type letter = t.choice<Letter>(
        "Letter", {t.field("number", t.integer(), &Letter::number), t.field("text", t.octetString(), &Letter::text)});
    const Type integer = t.integer().as<std::int32_t>();
    t.pdu(t.sequence<Envelope>("Envelope", {t.field("letter", letter.explicitTag(1), &Envelope::letter),
                                            t.field("deferred", t.deferred(integer).implicitTag(2), &Envelope::deferred),
                                            t.field("contained", t.containing(t.octetString(), integer), &Envelope::contained),
                                            t.field("any", t.any(), &Envelope::any)}));
    World world(t, vyrLinkBer, vyrLinkDer);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    std::string encoding;
    const Octets input = hex("30 10  A1 04 04 02 01 02  82 01 07  04 03 02 01 08  05 00");
    const std::string decoding = printedBy(world, [&] {
        const auto envelope = world.decode<Envelope>(VYR_DER, input);
        ASSERT_TRUE(envelope) << world.message();
        // The encoder writes definite lengths from the end, and contained values before what holds them.
        vyrSetEncodingFlags(&world, DEBUGPDU);
        encoding = printedBy(world, [&] { EXPECT_EQ(world.encode(VYR_DER, *envelope), input); });
    });
    EXPECT_EQ(encoding, decoding);
    EXPECT_EQ(decoding, R"(Envelope SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 16
  letter : tag = [1] constructed; length = 4
    Letter CHOICE
      text OCTET STRING: tag = [UNIVERSAL 4] primitive; length = 2
        0x0102
  deferred : tag = [2] IMPLICIT primitive; length = 1
    OpenType
      0x020107
  contained Contents Constraint: tag = [UNIVERSAL 4] primitive; length = 3
    INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
      8
  any ANY
    0x0500
)");
}

// Newer versions send more than there is a place for.
struct Small
{
    Varying<std::uint8_t, 4> octets;
};

TEST(BerTracesOfNewerVersions, showWhatIsSkipped)
{
    TableBuilder t;
    t.pdu(t.sequence<Small>("Small", {t.field("octets", t.octetString().size(0, 4).extensible(), &Small::octets), t.more()}));
    World world(t, vyrLinkBer);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    EXPECT_EQ(printedBy(world,
                        [&] {
                            const Octets input = hex("30 80  04 06 01 02 03 04 05 06  85 01 00  00 00");
                            EXPECT_TRUE(world.decode<Small>(VYR_BER, input)) << world.message();
                        }),
              R"(Small SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
  octets OCTET STRING: tag = [UNIVERSAL 4] primitive; length = 6
    0x01020304  <2 elements are skipped>
  *SKIPPED*: tag = [5] primitive; length = 1
    <skipped>
EOC
)");
}

TEST(BerTracesOfNewerVersions, showWhatIsKept)
{
    struct Growing
    {
        std::int32_t number;
        UnknownAdditions* unknown;
    };
    TableBuilder t;
    t.pdu(t.sequence<Growing>("Growing",
                              {t.field("number", t.integer(), &Growing::number), t.more(), t.unknown(&Growing::unknown)}));
    World world(t, vyrLinkBer);
    vyrSetFlags(&world, DEBUGPDU);
    const Octets input = hex("30 80  02 01 05  9F 81 00 01 07  00 00");
    const std::string trace = R"(Growing SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
  number INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
    5
  #2 OCTET STRING: tag = [128] primitive; length = 1
    0x9f81000107
EOC
)";
    EXPECT_EQ(printedBy(world,
                        [&] {
                            const auto value = world.decode<Growing>(VYR_BER, input);
                            ASSERT_TRUE(value) << world.message();
                            EXPECT_EQ(world.encode(VYR_BER, *value), input);
                        }),
              trace + trace);
}

// CER cuts long strings into segments.
TEST(BerTracesOfLongStrings, showTheirForm)
{
    TableBuilder t;
    t.pdu(t.octetString().as<Counted<std::uint8_t>>());
    World world(t, vyrLinkBer, vyrLinkCer);
    world.traceLimit = 6;
    vyrSetEncodingFlags(&world, DEBUGPDU);
    std::uint8_t octets[1001] = {1, 2, 3, 4};
    const auto trace = [&](std::uint32_t count) {
        return printedBy(world, [&] { world.encode(VYR_CER, Counted<std::uint8_t>{count, octets}); });
    };
    EXPECT_EQ(trace(1000), "OCTET STRING: tag = [UNIVERSAL 4] primitive; length = 1000\n  0x010203 ...\n");
    EXPECT_EQ(trace(1001), "OCTET STRING: tag = [UNIVERSAL 4] constructed; length = indef\n  0x010203 ...\nEOC\n");
}

// The trace of a failed call shows how far it came. The encoder begins at the end when lengths are definite.
TEST_F(BerTraces, endWhereTheCallFails)
{
    World world(types, vyrLinkBer);
    vyrSetEncodingFlags(&world, DEBUGPDU | DEFINITE);
    points[0].label = {1, nullptr};
    const std::string trace = printedBy(world, [&] { world.encode(VYR_BER, record); });
    EXPECT_EQ(world.code(), VYR_RC_NULL_IN_INPUT) << world.message();
    EXPECT_TRUE(
        trace.ends_with("    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 6\n"
                        "      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 2\n"
                        "        300\n"
                        "      label IA5String: tag = [UNIVERSAL 22] primitive; length = 0\n"
                        "        \"\"\n"))
        << trace;
}

// The encoder tells of lengths that it has worked out, the decoder of those that it has read.
TEST(BerTracesOfAllKinds, areTheSameForEncodingAndDecoding)
{
    TableBuilder types;
    const AllKinds kinds(types);
    inAnyMemory([&] {
        World world(types, vyrLinkBer, vyrLinkBerReal);
        vyrSetDecodingFlags(&world, DEBUGPDU);
        std::size_t compared = 0;
        for (const std::uint32_t form : {DEFINITE, INDEFINITE}) {
            vyrSetEncodingFlags(&world, DEBUGPDU | form);
            for (const KindSample& sample : kinds.samples()) {
                SCOPED_TRACE(sample.name);
                VyrBuf encoding{};
                int code = 0;
                const std::string encoded =
                    printedBy(world, [&] { code = vyrEncode(&world, sample.pdu, sample.value, &encoding); });
                // Encodings in a value may be decoded, and no decoder makes an ANY in place.
                const auto has = [&](const char* text) { return encoded.find(text) != std::string::npos; };
                if (code == 0 && !has("OpenType") && !has("Contents") && !has("ANY")) {
                    VyrBuf input = encoding;
                    int pdu = sample.pdu;
                    void* value = nullptr;
                    EXPECT_EQ(printedBy(world, [&] { code = vyrDecode(&world, &pdu, &input, &value); }), encoded);
                    EXPECT_EQ(code, 0) << world.message();
                    freeValue(world, pdu, value);
                    ++compared;
                }
                vyrFreeBuf(&world, encoding.value);
            }
        }
        EXPECT_GT(compared, kinds.samples().size());
    });
}

// DER and CER leave out the zeros behind the last bit that is set.
TEST(BerTracesOfBits, showOnlyWhatIsSent)
{
    using Bits = Counted<std::uint8_t>;
    TableBuilder types;
    World world(types.pdu(types.bitString().names({{"a", 0}, {"c", 2}}).as<Bits>()), vyrLinkBer, vyrLinkDer, vyrLinkCer);
    vyrSetEncodingFlags(&world, DEBUGPDU);
    std::uint8_t octets[] = {0xA0, 0x00};
    for (const std::uint32_t rules : {VYR_DER, VYR_CER})
        EXPECT_THAT(printedBy(world, [&] { world.encode(rules, Bits{12, octets}); }), testing::HasSubstr("0x05a0\n"));
    EXPECT_THAT(printedBy(world, [&] { world.encode(VYR_BER, Bits{12, octets}); }), testing::HasSubstr("0x04a000\n"));
}

// BlockManager sees what a trace that failed has left open.
TEST_F(BerTraces, leaveNothingBehindWhenMemoryIsShort)
{
    const BlockManager::InUse manager;
    World world(types, vyrLinkBer);
    world.printStream = nullptr;
    vyrSetDecodingFlags(&world, DEBUGPDU);
    const Octets encoding = world.encode(VYR_BER, record);
    bool wasReached = true;
    for (long n = 1; wasReached; ++n) {
        BlockManager::failAt = n;
        const auto decoded = world.decode<Record>(VYR_BER, encoding);
        wasReached = BlockManager::failAt == 0;
        BlockManager::failAt = 0;
        ASSERT_EQ(world.code(), wasReached ? VYR_RC_OUT_OF_MEMORY : 0) << n << ": " << world.message();
    }
}

// While it prints its messages a decoder goes on after errors. What it has then of a value can be shown.
TEST(BerTracesOfAllKinds, showWhatIsLeftOfDamagedValues)
{
    TableBuilder types;
    const AllKinds kinds(types);
    World world(types, vyrLinkBer, vyrLinkBerReal);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    for (const KindSample& sample : kinds.samples()) {
        VyrBuf encoding{};
        if (vyrEncode(&world, sample.pdu, sample.value, &encoding) != 0) continue;
        for (std::uint32_t i = 0; i < encoding.length; ++i) {
            for (const std::uint8_t change : {0x01, 0x20, 0x80, 0xFF}) {
                encoding.value[i] ^= change;
                VyrBuf input = encoding;
                int pdu = sample.pdu;
                void* value = nullptr;
                int code = 0;
                const std::string trace = printedBy(world, [&] { code = vyrDecode(&world, &pdu, &input, &value); });
                EXPECT_NE(trace, "") << sample.name;
                if (code == 0) freeValue(world, pdu, value);
                encoding.value[i] ^= change;
            }
        }
        vyrFreeBuf(&world, encoding.value);
    }
}

} // namespace
} // namespace vyr::test

// Calls of the BER decoder: which PDU it takes an encoding for, what it leaves behind, and how it ends whatever comes.
#include <gtest/gtest.h>

#include <cstdarg>
#include <cstdio>

#include "tests/ber/decoding_cases.hpp"
#include "tests/support/block_manager.hpp"

namespace vyr::test {
namespace {

struct Pair
{
    std::int32_t a, b;
};

class BerDecoderCalls : public testing::Test
{
protected:
    BerDecoderCalls() { pair_.fields({t.field("a", t.integer(), &Pair::a), t.field("b", t.integer(), &Pair::b)}); }

    TableBuilder t;
    const Type pair_ = t.sequence<Pair>("Pair");
};

// What one call of decode left. value has been freed by then: it may be compared with null, but
// not followed.
struct Result
{
    int code;
    int pdu;
    void* value;
};

Result decode(World& world, int pdu, const Octets& input, std::uint32_t rules = VYR_BER)
{
    Octets octets = input;
    VyrBuf buffer{static_cast<std::uint32_t>(octets.size()), octets.data()};
    vyrSetEncodingRules(&world, rules);
    void* value = nullptr;
    // pdu goes in as the caller's number and comes back as the one the decoder settled on, which
    // vyrFreePDU needs.
    const int code = vyrDecode(&world, &pdu, &buffer, &value);
    if (value) {
        EXPECT_EQ(vyrFreePDU(&world, pdu, value), 0);
    }
    return {code, pdu, value};
}

// A SEQUENCE of six octets with two INTEGERs: a = 1, b = 2.
const char* const onePair = "30 06 02 01 01 02 01 02";

TEST_F(BerDecoderCalls, takeTheOnlyPduWhateverTheNumber)
{
    World world(t.pdu(pair_), vyrLinkBer);
    EXPECT_EQ(decode(world, 7, hex(onePair)).pdu, 1);
    EXPECT_EQ(decode(world, 0, hex(onePair)).code, 0);
}

TEST_F(BerDecoderCalls, tellThePduFromItsTag)
{
    // INTEGER becomes PDU 1 and Pair PDU 2, and noPdu() takes the place of number 3. The tag 30
    // therefore means PDU 2.
    t.pdu(t.integer().as<std::int32_t>()).pdu(pair_).noPdu();
    {
        World world(t, vyrLinkBer);
        EXPECT_EQ(decode(world, 0, hex(onePair)).pdu, 2);
        EXPECT_EQ(decode(world, 1, hex(onePair)).pdu, 2); // the tag knows better
        EXPECT_EQ(decode(world, 0, hex("04 00")).code, 5);
        EXPECT_EQ(world.message(), "D0054S: PDU tag not recognized: [UNIVERSAL 4].\n");
        // Below the range, the place without a PDU, and behind the table. The tag does not help
        // here, and pdu keeps what the caller gave.
        for (const int none : {-1, 3, 4}) {
            const Result result = decode(world, none, hex(onePair));
            EXPECT_EQ(result.code, 3);
            EXPECT_EQ(result.pdu, none);
            EXPECT_EQ(world.message(), "D0003S: PDU number not in range: " + std::to_string(none) + ".\n");
        }
    }
    // With this flag the tag still decides for number 0, but number 1 binds the decoder to
    // INTEGER, whose tag 2 is not the 16 that comes.
    World believing(t.flags(VYR_TABLE_PDU_BEFORE_TAG), vyrLinkBer);
    EXPECT_EQ(decode(believing, 0, hex(onePair)).pdu, 2);
    EXPECT_EQ(decode(believing, 1, hex(onePair)).code, 9);
    EXPECT_EQ(believing.message(),
              "D0034E: PDU number and input tags do not match: [UNIVERSAL 16] (expected tag [UNIVERSAL 2]); check "
              "PDU #1 'INTEGER'.\n");
}

TEST_F(BerDecoderCalls, passOverTheTagOnRequest)
{
    // A7 is the context tag 7 where Pair has that of a SEQUENCE. 87 lacks the constructed bit as
    // well; with IGNORE_PDU_TAG neither difference matters.
    World world(t.withoutPduTags().pdu(pair_), vyrLinkBer);
    EXPECT_EQ(decode(world, 1, hex("A7 06 02 01 01 02 01 02")).code, 9);
    vyrSetDecodingFlags(&world, IGNORE_PDU_TAG);
    EXPECT_EQ(decode(world, 1, hex("A7 06 02 01 01 02 01 02")).code, 0);
    EXPECT_EQ(decode(world, 1, hex("87 06 02 01 01 02 01 02")).code, 0);
}

TEST_F(BerDecoderCalls, tellWhatFollowsInTheInput)
{
    t.pdu(pair_);
    inAnyMemory([&] {
        World world(t, vyrLinkBer);
        vyrSetPresetDecFlags(&world, VYR_PRESET_UPDATE_INPUT);
        // Two encodings in a row, 8 octets with definite and 10 with indefinite length, and a
        // single 05 behind them.
        Octets octets = hex("30 06 02 01 01 02 01 02 30 80 02 01 03 02 01 04 00 00 05");
        VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()};
        // Nothing sets input anew between the rounds: the second decode starts where the first one
        // has moved it.
        for (const std::uint32_t length : {8, 10}) {
            const unsigned char* const before = input.value;
            int pdu = 1;
            void* value = nullptr;
            ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message();
            EXPECT_EQ(vyrGetBytesReadByDecoder(&world), length);
            EXPECT_EQ(input.value, before + length);
            EXPECT_EQ(vyrFreePDU(&world, pdu, value), 0);
        }
        EXPECT_EQ(input.length, 1u);
    });
}

TEST_F(BerDecoderCalls, fillTheCallersArea)
{
    World world(t.pdu(pair_), vyrLinkBer);
    Octets octets = hex(onePair);
    VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()};
    alignas(8) unsigned char area[sizeof(Pair)];
    // 8 octets are just enough for a Pair, 7 are one too few. The pointer has to stay the caller's
    // in either case.
    for (const std::uint32_t size : {sizeof area, sizeof area - 1}) {
        void* value = area;
        int pdu = 1;
        // decLength goes in as the room there is and comes back as the size of the value, so each
        // round sets it anew.
        world.decLength = size;
        const int code = vyrDecode(&world, &pdu, &input, &value);
        EXPECT_EQ(value, area);
        if (size == sizeof area) {
            EXPECT_EQ(code, 0) << world.message();
            EXPECT_EQ(reinterpret_cast<const Pair*>(area)->b, 2);
            EXPECT_EQ(world.decLength, sizeof area);
        } else {
            EXPECT_EQ(code, VYR_RC_BUFFER_TOO_SMALL);
        }
    }
}

// In a receive loop the pointer may still name the last value, which has been freed. What the last decode reported is no size
// of an area.
TEST_F(BerDecoderCalls, writeIntoNoValueThatWasFreed)
{
    World world(t.pdu(pair_), vyrLinkBer);
    Octets octets = hex(onePair);
    VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()};
    alignas(8) unsigned char area[256] = {}; // stands for the freed block
    const Pair pair{3, 4};
    const auto decodeInto = [&](void* value) {
        int pdu = 1;
        const int code = vyrDecode(&world, &pdu, &input, &value);
        // area belongs to the test; vyrFreePDU gets just what the decoder has allocated.
        if (value && value != area) vyrFreePDU(&world, pdu, value);
        return code;
    };
    // Allocates and leaves the size of the value in world. The next call must not take that size
    // for the room in area.
    ASSERT_EQ(decodeInto(nullptr), 0);
    EXPECT_EQ(decodeInto(area), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 0u);
    void* copy = area;
    EXPECT_EQ(vyrCpyValue(&world, 1, &pair, &copy), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_EQ(copy, area);
    // Neither of the refused calls may have touched one of the 256 octets.
    EXPECT_EQ(std::ranges::count(area, 0), std::ssize(area));

    // The same number counts once the application sets it itself, and then for more than one call.
    vyrSetDecodingLength(&world, vyrGetDecodingLength(&world));
    EXPECT_EQ(decodeInto(area), 0) << world.message();
    EXPECT_EQ(decodeInto(area), 0) << "one area serves again and again";
    EXPECT_EQ(vyrCpyValue(&world, 1, &pair, &copy), 0);
    ASSERT_EQ(decodeInto(nullptr), 0);
    // After another decode that allocates, writing decLength directly serves as well as
    // vyrSetDecodingLength.
    world.decLength = sizeof area;
    EXPECT_EQ(decodeInto(area), 0);
}

TEST_F(BerDecoderCalls, clearTheCallersArea)
{
    struct Sparse
    {
        std::uint8_t present;
        std::int32_t number;
        Counted<std::uint8_t> octets;
        std::int32_t* pointed;
    };
    // number has the bit 0x80 in present; pointed has no bit, and a null pointer says that it is
    // absent. Neither is in the input, which holds an empty octets.
    t.pdu(t.sequence<Sparse>("Sparse", {t.field("number", t.integer(), &Sparse::number).optional(0x80),
                                        t.field("octets", t.octetString(), &Sparse::octets),
                                        t.field("pointed", t.integer(), &Sparse::pointed).optional()}));
    World world(t, vyrLinkBer);
    for (Octets octets : {hex("30 02 04 00"), hex("30 80 04 00 00 00")}) {
        VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()};
        // Filled with EE, so that any byte of Sparse left unwritten shows up, padding between the
        // members included.
        Octets area(2 * sizeof(Sparse), 0xEE);
        void* value = area.data();
        int pdu = 1;
        vyrSetDecodingLength(&world, static_cast<std::uint32_t>(area.size()));
        ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message();
        EXPECT_EQ(Octets(area.data(), sizeof(Sparse)), Octets(sizeof(Sparse), 0));
    }
}

TEST_F(BerDecoderCalls, refuseArgumentsThatCannotBe)
{
    World world(t.pdu(pair_), vyrLinkBer);
    Octets octets = hex(onePair);
    int pdu = 1;
    void* value = nullptr;
    // One more than INT32_MAX, which reads as -2147483648 in 32 signed bits.
    VyrBuf input{0x80000000, octets.data()};
    EXPECT_EQ(vyrDecode(&world, &pdu, &input, &value), 6);
    EXPECT_EQ(world.message(), "D0057S: Decoder argument for length is negative; length = -2147483648.\n");
    // The limit lies between the two sizes: 39 is refused, 40 is enough.
    world.blockSize = 39;
    EXPECT_EQ(decode(world, 1, octets).code, 18);
    world.blockSize = 40;
    EXPECT_EQ(decode(world, 1, octets).code, 0);
}

// ---- Messages that don't end the call ----

std::string printed;
// Gathers messages in printed, which outlives a test and so has to be emptied before use. A
// message is cut after 999 characters.
int keepPrinted(VyrGlobal*, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    char text[1000];
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    printed += text;
    return 0;
}

TEST_F(BerDecoderCalls, goOnWhileTheyPrintMessages)
{
    World world(t.pdu(pair_), vyrLinkBer);
    vyrSetUserPrint(&world, stdout, keepPrinted);
    vyrSetDecodingFlags(&world, VYR_PRINT_MESSAGES);
    printed.clear();
    // a is 1 in two octets; b has the five octets 01 02 03 04 05, too many for 32 bits; and a
    // third INTEGER follows, which Pair does not have. Decoding goes on after each, so one call
    // reports three errors.
    EXPECT_EQ(decode(world, 1, hex("30 0D 02 02 00 01 02 05 01 02 03 04 05 02 00")).code, 5); // that of the first message
    EXPECT_EQ(printed,
              "D0022E: Integer or enumerated value needlessly long; check field 'a' (type: INTEGER) of PDU #1 'Pair'.\n"
              "D0023E: Integer or enumerated value too long: 4328719365; check field 'b' (type: INTEGER) of PDU #1 'Pair'.\n"
              "D0047E: Tag not recognized: [UNIVERSAL 2]; check PDU #1 'Pair'.\n");
}

TEST_F(BerDecoderCalls, acceptFormsLongerThanNeedBeUnderBerAlone)
{
    World world(t.pdu(pair_), vyrLinkBer, vyrLinkDer, vyrLinkCer);
    const Octets input = hex("30 07 02 02 00 01 02 01 02");
    for (const std::uint32_t rules : {VYR_BER, VYR_DER, VYR_CER}) {
        // The rounds share one world, where VYR_RELAXED would still be set from the round before.
        vyrSetDecodingFlags(&world, 0);
        EXPECT_EQ(decode(world, 1, input, rules).code, 5);
        vyrSetDecodingFlags(&world, VYR_RELAXED);
        EXPECT_EQ(decode(world, 1, input, rules).code, rules == VYR_BER ? 0 : 5);
    }
}

// ---- Whatever comes ----

TEST_F(BerDecoderCalls, endCleanlyWhereverMemoryEnds)
{
    struct Row
    {
        // An array and a linked list of pointers, so that more than one kind of allocation gets
        // its turn to fail.
        Counted<Pair> pairs;
        Node<Pair*>* more;
    };
    t.pdu(t.sequence<Row>("Row",
                          {t.field("pairs", t.sequenceOf(pair_), &Row::pairs), t.field("more", t.setOf(pair_), &Row::more)}));
    const Octets input =
        hex("30 80 30 80 30 06 02 01 01 02 01 02 30 06 02 01 03 02 01 04 00 00 31 08 30 06 02 01 05 02 01 06 00 00");
    const BlockManager::InUse manager;
    World world(t, vyrLinkBer);
    BlockManager::inputBlock = 3;
    ASSERT_EQ(decode(world, 1, input).code, 0); // the first call makes the decoder's plan, which stays
    // Counted after the first call, so that the plan is included and any block beyond this number
    // is one that a failed call has left behind.
    const std::size_t blocks = BlockManager::liveBlocks();
    int failures = 0;
    // Round n lets the n-th allocation fail. The loop ends with the first decode that needs fewer
    // than n, which shows in a failAt that is still positive.
    for (long n = 1;; ++n) {
        BlockManager::failAt = n;
        const Result result = decode(world, 1, input);
        EXPECT_EQ(BlockManager::liveBlocks(), blocks);
        if (BlockManager::failAt > 0) break; // there were not so many allocations
        BlockManager::failAt = 0;
        EXPECT_EQ(result.code, VYR_RC_OUT_OF_MEMORY) << n << ": " << world.message();
        ++failures;
    }
    // Without this the loop could end in its first round and prove nothing.
    EXPECT_GT(failures, 3);
    // failAt is static and still positive here: it would strike an allocation after this test.
    BlockManager::failAt = 0;
}

struct Tree
{
    Counted<Tree> branches;
};

TEST_F(BerDecoderCalls, nestNoDeeperThanTheLimit)
{
    const Type tree = t.sequence<Tree>("Tree");
    tree.fields({t.field("branches", t.sequenceOf(tree), &Tree::branches)});
    World world(t.pdu(tree), vyrLinkBer);
    // Each Tree takes two levels, its own SEQUENCE and that of its branches, so the counts are
    // even and 66 is the next after 64. Two zero octets for each level end the indefinite lengths.
    const auto nested = [](int levels) {
        Octets octets;
        for (int i = 0; i < levels; ++i) octets.insert(octets.end(), {0x30, 0x80});
        return octets + (levels % 2 == 0 ? Octets(2 * levels, 0) : Octets());
    };
    EXPECT_EQ(decode(world, 1, nested(64)).code, 0) << world.message();
    EXPECT_EQ(decode(world, 1, nested(66)).code, 109);
    // A decoder that recursed without a limit would run out of stack here.
    EXPECT_EQ(decode(world, 1, nested(1'000'000)).code, 109);
}

TEST_F(BerDecoderCalls, endSoonWithHugeNumbers)
{
    t.pdu(t.sequenceOf(t.null()).as<Counted<std::uint8_t>>()).pdu(t.any().explicitTag(1).as<Counted<std::uint8_t>>());
    World world(t, vyrLinkBer);
    // The length claims 2147483647 octets, and ten come.
    EXPECT_EQ(decode(world, 1, hex("30 84 7F FF FF FF 05 00 05 00 05 00 05 00 05 00")).code, 4);
    // The inner length agrees with the outer one: 7FFFFFFF less the six octets of the inner header
    // is 7FFFFFF9. That the input ends is the one sign that both are too great.
    EXPECT_EQ(decode(world, 2, hex("A1 84 7F FF FF FF 04 84 7F FF FF F9 01 02 03 04")).code, 4);

    Octets elements;
    for (int i = 0; i < 1'000'000; ++i) elements.insert(elements.end(), {5, 0});
    // 1E 84 80 is 2,000,000: a million NULLs of two octets.
    EXPECT_EQ(decode(world, 1, hex("30 83 1E 84 80") + elements).code, 0) << world.message();
    EXPECT_EQ(decode(world, 1, hex("30 80") + elements + hex("00 00")).code, 0) << world.message();
    // Turns each 05 into 04, so that the first element already has a wrong tag.
    for (std::size_t i = 0; i < elements.size(); i += 2) elements[i] = 4;
    EXPECT_EQ(decode(world, 1, hex("30 83 1E 84 80") + elements).code, 5);
}

} // namespace
} // namespace vyr::test

// What is printed around calls of vyrEncode and vyrDecode, and hexadecimal dumps.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <numeric>
#include <utility>
#include <vector>

#include "core/base/errors.hpp"
#include "core/model/held_data.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/small_coder.hpp"
#include "tests/support/world.hpp"
#include "vyr/memory.h"

namespace vyr::test {
namespace {

class DebugFlags : public ::testing::Test
{
protected:
    DebugFlags() : world{types.pdu(types.integer().named("Age").as<std::int32_t>()), SmallCoder::link} {}

    std::string encoding(std::uint32_t flags)
    {
        vyrSetDebugFlags(&world, flags);
        return printedBy(world, [&] { EXPECT_EQ(world.encode(VYR_BER, 5), encoded); });
    }
    std::string decoding(std::uint32_t flags, const Octets& input)
    {
        vyrSetDebugFlags(&world, flags);
        return printedBy(world, [&] { world.decode<std::int32_t>(VYR_BER, input); });
    }

    const Octets encoded = hex("00 00 00 00 00 00 00 05");
    const SmallCoder::Hooks hooks;
    TableBuilder types;
    World world;
};

TEST_F(DebugFlags, Encoding)
{
    EXPECT_EQ(encoding(0), "");
    EXPECT_EQ(encoding(VYR_DEBUG_ENCODED_VALUE), "The input to the encoder:\n\nvalue Age ::= 5\n");
    EXPECT_EQ(encoding(VYR_DEBUG_ENCODER_OUTPUT), "The encoder output:\n\n00000000 00000005 \n");
    EXPECT_EQ(encoding(VYR_DEBUG_ENCODED_VALUE | VYR_DEBUG_ENCODER_TRACE | VYR_DEBUG_ENCODER_OUTPUT | VYR_DEBUG_OFFSETS),
              "The input to the encoder:\n\nvalue Age ::= 5\n"
              "\nThe encoder trace messages:\n\n"
              "\nThe encoder output:\n\n"
              "#   Offset    Stream of Octets Written in Hexadecimal    Character Format\n"
              "#   ======    =======================================    ================\n"
              "#   000000:   0000 0000 0000 0005                        ........\n"
              "#   ======    =======================================    ================\n");
    EXPECT_EQ(encoding(VYR_DEBUG_MESSAGES), "");

    const std::int32_t five = 5;
    vyrSetDebugFlags(&world, 0xFF);
    EXPECT_EQ(printedBy(world, [&] { vyrDetermineEncodingLength(&world, 1, &five); }), "");
}

TEST_F(DebugFlags, Decoding)
{
    EXPECT_EQ(decoding(VYR_DEBUG_DECODER_INPUT | VYR_DEBUG_DECODER_TRACE | VYR_DEBUG_DECODED_VALUE, encoded),
              "The input to the decoder:\n\n00000000 00000005 \n"
              "\nThe decoder trace messages:\n\n"
              "\nThe decoder output:\n\nvalue Age ::= 5\n");
    const std::string message = decoding(VYR_DEBUG_DECODED_VALUE | VYR_DEBUG_MESSAGES, hex("00"));
    EXPECT_EQ(message, "The decoder error message:\n\n" + world.message());
}

// The trace is on for the length of the call; what the application set stays.
TEST_F(DebugFlags, Trace)
{
    std::uint32_t during = 0;
    SmallCoder::atValue = [&](VyrGlobal& running) { during = running.encFlags | running.decFlags; };
    for (const std::uint32_t own : {0, DEBUGPDU}) {
        vyrSetEncodingFlags(&world, TRAPPING | own);
        vyrSetDecodingFlags(&world, TRAPPING | own);
        encoding(VYR_DEBUG_ENCODER_TRACE);
        EXPECT_TRUE(during & DEBUGPDU);
        decoding(VYR_DEBUG_DECODER_TRACE, encoded);
        EXPECT_TRUE(during & DEBUGPDU);
        EXPECT_EQ(vyrGetEncodingFlags(&world), TRAPPING | own);
        EXPECT_EQ(vyrGetDecodingFlags(&world), TRAPPING | own);
    }
}

// What then lies behind the buffer is none of the log's business.
TEST(DebugOutput, ShowsNoBufferWhileAFileStandsInForIt)
{
    TableBuilder types;
    World world(types.pdu(types.integer().as<std::int32_t>()), vyrLinkBer);
    const std::string path = testing::TempDir() + "debug-" + std::to_string(::getpid());
    vyrSetDebugFlags(&world, VYR_DEBUG_ENCODER_OUTPUT | VYR_DEBUG_DECODER_INPUT);
    const std::int32_t five = 5;
    std::uint8_t buffer[2] = {};
    EXPECT_EQ(vyrOpenEncoderOutputFile(&world, path.c_str()), 0);
    EXPECT_EQ(printedBy(world,
                        [&] {
                            VyrBuf output{sizeof buffer, buffer};
                            EXPECT_EQ(vyrEncode(&world, 1, &five, &output), 0);
                        }),
              "");
    EXPECT_EQ(vyrCloseEncoderOutputFile(&world), 0);

    EXPECT_EQ(vyrOpenDecoderInputFile(&world, path.c_str()), 0);
    EXPECT_EQ(printedBy(world, [&] { EXPECT_TRUE(world.decode<std::int32_t>(VYR_BER, hex("00"))); }), "");
    EXPECT_EQ(vyrCloseDecoderInputFile(&world), 0);
    std::filesystem::remove(path);
}

// To learn whether a file is open, the log asks to open one. While a call runs, a manager may refuse that by an error.
TEST_F(DebugFlags, EndNoCallWhenNoFileIsOpen)
{
    VyrMemMgrTable manager = *world.memMgr;
    manager.openEncoderOutputFile = manager.openDecoderInputFile = [](VyrGlobal* own, const char*) -> int {
        if (own->errorRoutine) own->errorRoutine(own, static_cast<int>(Row::outputFileNotOpened), nullptr);
        return VYR_RC_OUTPUT_FILE_OPEN;
    };
    const auto* const before = std::exchange(world.memMgr, &manager);
    EXPECT_EQ(encoding(VYR_DEBUG_ENCODER_OUTPUT), "The encoder output:\n\n00000000 00000005 \n");
    EXPECT_EQ(decoding(VYR_DEBUG_DECODER_INPUT, encoded), "The input to the decoder:\n\n00000000 00000005 \n");
    world.memMgr = before;
}

// PDU numbers of the coders may be type indexes.
TEST_F(DebugFlags, TypeIndexes)
{
    const std::uint16_t index = types.index(types.integer().named("Age").as<std::int32_t>());
    const std::int32_t five = 5;
    vyrSetInternalFlags(&world, VYR_API_TYPE_INDEXES);
    vyrSetEncodingRules(&world, VYR_BER);
    vyrSetDebugFlags(&world, VYR_DEBUG_ENCODED_VALUE);
    VyrBuf output{};
    EXPECT_EQ(printedBy(world, [&] { vyrEncode(&world, index, &five, &output); }),
              "The input to the encoder:\n\nvalue Age ::= 5\n");
    vyrFreeBuf(&world, output.value);
}

TEST(DebugFlagsOfNoWorld, AreAllSet)
{
    VyrGlobal notSetUp{};
    for (VyrGlobal* const world : {static_cast<VyrGlobal*>(nullptr), &notSetUp}) {
        EXPECT_EQ(vyrSetDebugFlags(world, 1), VYR_RC_BAD_ARGUMENT);
        EXPECT_EQ(vyrGetDebugFlags(world), ~0u);
    }
}

// ---- Dumps ----

class HexDump : public ::testing::Test
{
protected:
    HexDump() { std::iota(octets.begin(), octets.end(), std::uint8_t{0x1E}); }
    std::string dump(std::uint32_t count, std::uint32_t flags = 0)
    {
        vyrSetDebugFlags(&world, flags);
        return printedBy(world, [&] { vyrPrintHex(&world, octets.data(), count); });
    }

    std::vector<std::uint8_t> octets = std::vector<std::uint8_t>(64);
    TableBuilder types;
    World world{types.pdu(types.null().as<std::uint8_t>())};
};

TEST_F(HexDump, Plain)
{
    EXPECT_EQ(dump(0), "");
    EXPECT_EQ(dump(3), "1E1F20\n");
    EXPECT_EQ(dump(5), "1E1F2021 22\n");
    const std::string row = "1E1F2021 22232425 26272829 2A2B2C2D 2E2F3031 32333435 36373839 3A3B3C3D\n";
    EXPECT_EQ(dump(32), row);
    EXPECT_EQ(dump(33), row + "3E\n");
    vyrPrintHex(nullptr, octets.data(), 1);
    vyrPrintHex(&world, nullptr, 1);
}

TEST_F(HexDump, WithOffsets)
{
    const std::string row = "#   000000:   1E1F 2021 2223 2425 2627 2829 2A2B 2C2D    .. !\"#$%&'()*+,-\n";
    EXPECT_EQ(dump(0, VYR_DEBUG_OFFSETS), "");
    EXPECT_EQ(dump(16, VYR_DEBUG_OFFSETS), row);
    EXPECT_EQ(dump(19, VYR_DEBUG_OFFSETS), row + "#   000010:   2E2F 30" + std::string(36, ' ') + "./0\n");
}

TEST_F(HexDump, MarkedObjects)
{
    const auto dumpOf = [&](int kind, void* what, std::uint32_t count) {
        auto* const object = static_cast<unsigned char*>(vyrMarkObj(&world, kind, what));
        return printedBy(world, [&] { vyrPrintHex(&world, object, count); });
    };
    char name[] = "/tmp/large";
    EXPECT_EQ(dumpOf(VYR_MEMORY, octets.data(), 2), "1E1F\n");
    EXPECT_EQ(dumpOf(VYR_FILE, name, 2), "");
    vyrFreeObjectStack(&world);
}

// Memory managers may hold an encoding in a chain of blocks.
TEST_F(HexDump, Chains)
{
    static ObjectChain second{nullptr, {}, octets.data() + 2, 5};
    static ObjectChain first{&second, {}, octets.data(), 2};
    VyrMemMgrTable manager = *world.memMgr;
    manager.testObj = [](VyrGlobal*, const void*) -> int { return VYR_OBJECT_CHAIN; };
    manager.getObj = [](VyrGlobal*, void* object) { return object; };
    const auto* const before = std::exchange(world.memMgr, &manager);
    const auto dumpOf = [&](const ObjectChain& chain, std::uint32_t count) {
        return printedBy(world, [&] { vyrPrintHex(&world, reinterpret_cast<const unsigned char*>(&chain), count); });
    };
    EXPECT_EQ(dumpOf(first, 4), "Chain block #1:  2 bytes:\n1E1F\nChain block #2:  2 bytes:\n2021\n");
    EXPECT_EQ(dumpOf(first, 2), "Chain block #1:  2 bytes:\n1E1F\n");
    EXPECT_EQ(dumpOf(second, 1), "20212223 24\n");
    world.memMgr = before;
}

} // namespace
} // namespace vyr::test

// Compression by zlib, and compressed encodings as applications handle them.
#include "streams/compression/zlib.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include "tests/support/empty_table.hpp"
#include "tests/support/hex.hpp"
#include "vyrapi.h"

using namespace vyr;
using namespace vyr::test;

namespace {

VyrBuf bufferOf(const Octets& octets)
{
    return {static_cast<std::uint32_t>(octets.size()), const_cast<unsigned char*>(octets.data())};
}

class Zlib : public testing::Test
{
protected:
    Zlib()
    {
        EXPECT_EQ(vyrinit(&world_, &emptyTable), 0);
        vyrLinkZlib(&world_);
    }
    ~Zlib() override { vyrterm(&world_); }

    using Direction = int (*)(VyrGlobal*, VyrBuf*, VyrBuf*, int);
    Octets run(Direction direction, const Octets& octets)
    {
        VyrBuf input = bufferOf(octets), output{};
        const int code = direction(&world_, &input, &output, 0);
        Octets result{output.value, output.length};
        if (code != 0) {
            EXPECT_TRUE(result.empty() && !output.value);
            result.failure = std::to_string(code) + ' ' + vyrGetErrMsg(&world_);
        }
        vyrFreeBuf(&world_, output.value);
        return result;
    }

    VyrGlobal world_{};
};

TEST_F(Zlib, WhatWasCompressedExpandsAgain)
{
    Octets octets;
    octets.reserve(1); // an address, also for none
    for (std::uint32_t size : {0, 1, 2, 127, 128, 1000, 100000}) {
        while (octets.size() < size) octets.push_back(static_cast<std::uint8_t>(octets.size() % 50));
        for (const std::uint32_t blockSize : {0, 40}) {
            world_.blockSize = blockSize;
            for (const std::uintptr_t level : {0, 1, 9}) {
                vyrSetCompressDecompressInfo(&world_, level);
                const Octets compressed = run(vyrCompress, octets);
                EXPECT_TRUE(size < 1000 || compressed.size() < size / 2) << compressed.size() << " at level " << level;
                EXPECT_EQ(run(vyrUnCompress, compressed), octets);

                VyrBuf rest = bufferOf(compressed);
                std::uint32_t plainLength, length;
                ASSERT_EQ(vyrSkipCompressionPrefix(&world_, &rest, &plainLength, &length), 0);
                EXPECT_TRUE(plainLength == size && length == rest.length);
            }
        }
        EXPECT_EQ(world_.blockSize, 40u);
    }
}

TEST_F(Zlib, AMemoryFaultLeavesNothingBehind)
{
    static int blocks = 0;
    vyrSetUserMallocFreeRealloc(
        &world_, [](VyrGlobal*, std::size_t size) { return ++blocks, std::malloc(size); },
        [](VyrGlobal*, void* block) { blocks -= block != nullptr, std::free(block); }, nullptr);
    vyrSetFlags(&world_, VYR_TRAP_ACCESS_VIOLATIONS);
    VyrBuf input{300, reinterpret_cast<std::uint8_t*>(16)};
    VyrBuf output{};
    EXPECT_EQ(vyrCompress(&world_, &input, &output, 0), VYR_RC_ACCESS_VIOLATION);
    EXPECT_EQ(blocks, 0); // the leak checker sees other memory
}

// The octets in the middle are what any program gets from zlib.
TEST_F(Zlib, ReadsWhatOthersWrote)
{
    const Octets stream = hex("78 9C 4B 4C 84 01 00 14 E1 03 CB");
    EXPECT_EQ(run(vyrUnCompress, hex("0A 0B") + stream), Octets(10, 'a'));
}

TEST_F(Zlib, DamagedInputIsRefused)
{
    const Octets whole = run(vyrCompress, Octets(1000, 'a') + hex("00 01 02 03 04 05 06 07 08"));
    for (std::size_t length = 0; length < whole.size(); ++length) {
        const Octets cut = run(vyrUnCompress, Octets{whole.data(), length});
        EXPECT_TRUE(cut.failure.starts_with("4 D0081S: End of input reached")) << length << ": " << cut.failure;
    }
    for (std::size_t place = 0; place < whole.size(); ++place) {
        Octets changed = whole;
        changed[place] ^= 0x11;
        const Octets result = run(vyrUnCompress, changed);
        EXPECT_FALSE(result.failure.empty()) << "octet " << place;
    }
}

// A few octets that claim, truly or not, to stand for very many.
TEST_F(Zlib, TheDecodingLengthBoundsWhatIsExpanded)
{
    const Octets bomb = run(vyrCompress, Octets(10000000, 0));
    EXPECT_LT(bomb.size(), 20000u);
    vyrSetDecodingFlags(&world_, RESTRAIN);
    vyrSetDecodingLength(&world_, 9999999);
    EXPECT_EQ(run(vyrUnCompress, bomb).failure, "1 D0001S: Output buffer too small; total buffer size: 9999999.\n");
    vyrSetDecodingLength(&world_, 10000000);
    EXPECT_EQ(run(vyrUnCompress, bomb).size(), 10000000u);
}

// The first octets claim four gigabytes.
TEST_F(Zlib, AClaimedLengthTakesNoMemory)
{
    static std::uint32_t mostRoom;
    mostRoom = 0;
    vyrSetCompressDecompressFunctions(&world_, zlibCompress,
                                      [](VyrGlobal* world, unsigned char* output, std::uint32_t* length,
                                         const unsigned char* input, std::uint32_t size, std::uintptr_t* information) {
                                          mostRoom = std::max(mostRoom, *length);
                                          return zlibExpand(world, output, length, input, size, information);
                                      });
    for (const char* const stream : {"02 78 9C", "0B 78 9C 4B 4C 84 01 00 14 E1 03 CA", "04 12 34 56 78"})
        EXPECT_TRUE(run(vyrUnCompress, hex("8F FF FF FF 7F") + hex(stream)).failure.starts_with("115 D0255S")) << stream;
    EXPECT_LE(mostRoom, 65536u);

    const Octets large(10'000'000, 'a');
    EXPECT_EQ(run(vyrUnCompress, run(vyrCompress, large)), large);
}

// A program whose older peers mark their messages as compressed, but send them as they are.
TEST_F(Zlib, AFunctionAroundItLearnsOfItsFailure)
{
    vyrSetCompressDecompressFunctions(&world_, nullptr,
                                      [](VyrGlobal* world, unsigned char* output, std::uint32_t* length,
                                         const unsigned char* input, std::uint32_t size, std::uintptr_t* information) {
                                          static unsigned char room[65536];
                                          std::uint32_t made = sizeof room;
                                          if (zlibExpand(world, room, &made, input, size, information) != 0)
                                              std::memcpy(room, input, made = size);
                                          if (made > *length) return -5;
                                          std::memcpy(output, room, *length = made);
                                          return 0;
                                      });
    const Octets plain = hex("02 01 05");
    const auto load = loadZlib;
    EXPECT_EQ(run(vyrUnCompress, hex("03 03") + plain), plain);
    loadZlib = [] { return static_cast<void*>(nullptr); };
    EXPECT_EQ(run(vyrUnCompress, hex("03 03") + plain), plain);
    loadZlib = load;
}

TEST_F(Zlib, ABufferOfTheCallerIsNotLeft)
{
    const Octets plain(100, 'x');
    const Octets compressed = run(vyrCompress, plain);
    Octets room(compressed.size() + 1, '.');
    VyrBuf input = bufferOf(plain), output{static_cast<std::uint32_t>(compressed.size() - 1), room.data()};
    EXPECT_EQ(vyrCompress(&world_, &input, &output, 0), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_EQ(room.back(), '.');
    ++output.length;
    EXPECT_EQ(vyrCompress(&world_, &input, &output, 0), 0);
    EXPECT_TRUE(output.value == room.data() && output.length == compressed.size() && room.back() == '.');

    unsigned char small[2];
    std::uint32_t length = sizeof small;
    EXPECT_EQ(zlibCompress(&world_, small, &length, plain.data(), 10, nullptr), -5);
    EXPECT_EQ(zlibCompress(&world_, nullptr, &length, plain.data(), 10, nullptr), VYR_RC_BAD_ARGUMENT);
}

TEST_F(Zlib, ArgumentsThatAreNotServed)
{
    const Octets octets = hex("01");
    VyrBuf input = bufferOf(octets), output{};
    EXPECT_EQ(vyrCompress(&world_, &input, &output, 1), VYR_RC_BAD_REPRESENTATION);
    EXPECT_EQ(vyrCompress(&world_, &input, &output, -1), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrUnCompress(&world_, &input, &output, -1), VYR_RC_BAD_REPRESENTATION);
    EXPECT_EQ(vyrUnCompress(&world_, &input, &output, 256), VYR_RC_INPUT_TOO_SHORT) << "goes ahead";
    VyrBuf nowhere{5, nullptr};
    EXPECT_EQ(vyrUnCompress(&world_, &nowhere, &output, 0), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCompress(&world_, &nowhere, &output, 0), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCompress(nullptr, &input, &output, 0), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCompress(&world_, nullptr, &output, 0), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrUnCompress(&world_, &input, nullptr, 0), VYR_RC_BAD_ARGUMENT);

    VyrBuf object{1, static_cast<unsigned char*>(vyrMarkObj(&world_, VYR_MEMORY, input.value))};
    EXPECT_EQ(vyrCompress(&world_, &object, &output, 0), VYR_RC_BAD_REPRESENTATION);
    EXPECT_EQ(vyrCompress(&world_, &input, &object, 0), VYR_RC_BAD_REPRESENTATION);
    EXPECT_EQ(vyrSkipCompressionPrefix(&world_, &object, nullptr, nullptr), VYR_RC_BAD_REPRESENTATION);
    vyrFreeObjectStack(&world_);

    vyrSetCompressDecompressFunctions(&world_, nullptr, nullptr);
    EXPECT_EQ(run(vyrCompress, hex("01")).failure, "115 E0254S: Compression/decompression code not linked or initialized.\n");
}

TEST_F(Zlib, ACodeOfItsOwnTellsThatItIsMissing)
{
    const auto load = std::exchange(loadZlib, [] { return static_cast<void*>(nullptr); });
    constexpr std::string_view message = "121 E0255S: Encoding compression/decompression error, code 121.\n";
    EXPECT_EQ(run(vyrCompress, hex("01")).failure, message);
    EXPECT_TRUE(run(vyrUnCompress, hex("01 01 00")).failure.starts_with("121 D"));
    unsigned char octet = 0;
    std::uint32_t length = 1;
    EXPECT_EQ(zlibCompress(&world_, &octet, &length, &octet, 1, nullptr), VYR_RC_NO_ZLIB);
    loadZlib = load;
}

TEST_F(Zlib, PrefixNumbers)
{
    constexpr struct
    {
        const char* octets;
        int code;
        std::uint32_t first, second, left;
    } cases[] = {
        {"81 00 05 AA BB", 0, 128, 5, 2},
        {"00 00", 0, 0, 0, 0},
        {"8F FF FF FF 7F 8F FF FF FF 7E 01", 0, UINT32_MAX, UINT32_MAX - 1, 1},
        {"85", VYR_RC_INVALID_ENCODING, 99, 99, 1},
        {"05", VYR_RC_INVALID_ENCODING, 5, 99, 1},
        {"05 80 80 80 80 80 01", VYR_RC_INVALID_ENCODING, 5, 99, 7},
    };
    for (const auto& [octets, code, first, second, left] : cases) {
        const Octets input = hex(octets);
        VyrBuf buffer = bufferOf(input);
        std::uint32_t one = 99, two = 99;
        EXPECT_EQ(vyrSkipCompressionPrefix(&world_, &buffer, &one, &two), code) << octets;
        EXPECT_TRUE(one == first && two == second && buffer.length == left) << octets;
        EXPECT_EQ(buffer.value, input.data() + input.size() - left);
    }
    VyrBuf nothing{};
    EXPECT_EQ(vyrSkipCompressionPrefix(&world_, &nothing, nullptr, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrSkipCompressionPrefix(&world_, nullptr, nullptr, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrSkipCompressionPrefix(nullptr, &nothing, nullptr, nullptr), VYR_RC_BAD_ARGUMENT);
}

TEST_F(Zlib, RoutinesAreKeptForTheMemoryManager)
{
    VyrCompressHook compress{}, decompress{};
    VyrCompressEstimator estimator{};
    std::uintptr_t information = 1;
    EXPECT_EQ(vyrGetCompressDecompressFunctions(&world_, &compress, nullptr), 0);
    EXPECT_EQ(vyrGetCompressDecompressFunctions(&world_, nullptr, &decompress), 0);
    EXPECT_TRUE(compress == zlibCompress && decompress == zlibExpand);
    EXPECT_EQ(vyrGetCompressDecompressInfo(&world_, &information), 0);
    EXPECT_EQ(information, 0u);

    // Too little room for what random octets come to, so compressing fails.
    const VyrCompressEstimator tooLow = [](VyrGlobal*, std::uint32_t plainLength) { return plainLength / 2; };
    EXPECT_EQ(vyrSetCompSizeEstimator(&world_, tooLow), 0);
    EXPECT_EQ(vyrGetCompSizeEstimator(&world_, &estimator), 0);
    EXPECT_EQ(vyrGetCompSizeEstimator(&world_, nullptr), 0);
    EXPECT_EQ(estimator, tooLow);
    EXPECT_EQ(run(vyrCompress, hex("01 23 45 67 89 AB CD EF")).failure,
              "115 E0255S: Encoding compression/decompression error, code -5.\n");

    VyrGlobal blank{};
    vyrLinkZlib(&blank);
    vyrLinkZlib(nullptr);
    for (VyrGlobal* const world : {&blank, static_cast<VyrGlobal*>(nullptr)}) {
        EXPECT_EQ(vyrSetCompressDecompressFunctions(world, nullptr, nullptr), VYR_RC_BAD_ARGUMENT);
        EXPECT_EQ(vyrGetCompressDecompressFunctions(world, &compress, &decompress), VYR_RC_BAD_ARGUMENT);
        EXPECT_EQ(vyrSetCompressDecompressInfo(world, 1), VYR_RC_BAD_ARGUMENT);
        EXPECT_EQ(vyrGetCompressDecompressInfo(world, &information), VYR_RC_BAD_ARGUMENT);
        EXPECT_EQ(vyrSetCompSizeEstimator(world, nullptr), VYR_RC_BAD_ARGUMENT);
        EXPECT_EQ(vyrGetCompSizeEstimator(world, &estimator), VYR_RC_BAD_ARGUMENT);
    }
}

} // namespace

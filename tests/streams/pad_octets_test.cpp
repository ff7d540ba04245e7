// Messages that follow each other with filler between them.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "tests/support/block_manager.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

TEST(PadOctets, AreSteppedOver)
{
    constexpr struct
    {
        const char* octets;
        int padding, code;
        std::uint32_t left;
    } cases[] = {
        {"00 00 00 30 00", 0, 0, 2},
        {"00 00 00 30 00", 0x100, 0, 2}, // its low octet counts
        {"30 00", 0, 0, 2},
        {"FF FF 00", -1, 0, 1},
        {"00 00", 0, VYR_RC_INPUT_TOO_SHORT, 0},
        {"", 0, VYR_RC_INPUT_TOO_SHORT, 0},
    };
    inAnyMemory([&] {
        TableBuilder types;
        World world(types);
        for (const auto& [octets, padding, code, left] : cases) {
            Octets input = hex(octets);
            input.reserve(1); // an address, also for none
            VyrBuf rest{static_cast<std::uint32_t>(input.size()), input.data()};
            EXPECT_EQ(vyrSkipPadBytes(&world, &rest, padding), code) << octets;
            EXPECT_EQ(rest.length, left) << octets;
            EXPECT_EQ(rest.value, input.data() + input.size() - left) << octets;
        }
        EXPECT_EQ(world.errorRoutine, nullptr);
    });
    TableBuilder types;
    World world(types);
    VyrBuf nothing{};
    EXPECT_EQ(vyrSkipPadBytes(nullptr, &nothing, 0), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrSkipPadBytes(&world, nullptr, 0), VYR_RC_NULL_IN_INPUT);
    EXPECT_EQ(vyrSkipPadBytes(&world, &nothing, 0), VYR_RC_NULL_IN_INPUT);
    std::uint8_t octet = 0;
    VyrBuf tooLong{0x80000000, &octet};
    EXPECT_EQ(vyrSkipPadBytes(&world, &tooLong, 0), VYR_RC_BAD_ARGUMENT) << "vyrDecode refuses it, too";
}

struct Entry
{
    std::int32_t number;
    Counted<char> text;
};

class PaddedMessages : public testing::Test
{
protected:
    PaddedMessages() { types_.pdu(entry_); }

    // Entries 1, 2, 3, ... with more and more zeros between them.
    Octets messages(World& world, int count)
    {
        Octets all;
        for (int number = 1; number <= count; ++number) {
            const Octets encoding = world.encode(VYR_BER, Entry{number, pointingTo("text")});
            all = all + encoding + Octets(static_cast<std::size_t>(number), 0);
        }
        return all;
    }

    // Decodes what input has, or what the world's input file has. Returns how many entries there were.
    static int decodeAll(World& world, VyrBuf input)
    {
        int count = 0;
        while (vyrSkipPadBytes(&world, &input, 0) == 0) {
            int pdu = 1;
            void* value = nullptr;
            EXPECT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message();
            if (!value) break;
            EXPECT_EQ(static_cast<Entry*>(value)->number, ++count);
            EXPECT_EQ(textOf(static_cast<Entry*>(value)->text), "text");
            vyrFreePDU(&world, pdu, value);
        }
        return count;
    }

    TableBuilder types_;
    Type entry_ = types_.sequence<Entry>("Entry", {types_.field("number", types_.integer(), &Entry::number),
                                                   types_.field("text", types_.utf8String(), &Entry::text)});
};

TEST_F(PaddedMessages, AreAllFoundInMemory)
{
    inAnyMemory([&] {
        World world(types_, vyrLinkBer);
        Octets octets = messages(world, 20);
        vyrSetPresetDecFlags(&world, VYR_PRESET_UPDATE_INPUT);
        EXPECT_EQ(decodeAll(world, {static_cast<std::uint32_t>(octets.size()), octets.data()}), 20);
    });
}

TEST_F(PaddedMessages, AreAllFoundInAFile)
{
    const auto path = std::filesystem::temp_directory_path() / ("vyr-padded-" + std::to_string(::getpid()));
    for (const std::uint32_t flags : {0u, static_cast<std::uint32_t>(COMPRESS)}) {
        for (const std::uint32_t blockSize : {0, 40}) {
            World world(types_, vyrLinkBer, vyrLinkZlib);
            vyrSetFlags(&world, flags);
            const Octets octets = messages(world, 200);
            std::ofstream{path, std::ios::binary}.write(reinterpret_cast<const char*>(octets.data()),
                                                        static_cast<std::streamsize>(octets.size()));
            world.blockSize = blockSize;
            ASSERT_EQ(vyrOpenDecoderInputFile(&world, path.c_str()), 0);
            unsigned char unused = 0;
            EXPECT_EQ(decodeAll(world, {0, &unused}), 200) << "in blocks of " << blockSize;
            EXPECT_EQ(vyrCloseDecoderInputFile(&world), 0);
        }
    }
    std::filesystem::remove(path);
}

TEST_F(PaddedMessages, AreAllFoundInAMarkedFile)
{
    World world(types_, vyrLinkBer);
    const Octets octets = Octets(3, 0) + messages(world, 5);
    std::string path = testing::TempDir() + "vyr-marked-" + std::to_string(getpid());
    std::ofstream{path, std::ios::binary}.write(reinterpret_cast<const char*>(octets.data()), std::ssize(octets));
    VyrBuf input{0, static_cast<unsigned char*>(vyrMarkObj(&world, VYR_FILE, path.data()))};

    EXPECT_EQ(vyrSkipPadBytes(&world, &input, 0), 0);
    for (int round = 0; round < 2; ++round) {
        int pdu = 1;
        void* value = nullptr;
        ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message();
        EXPECT_EQ(static_cast<Entry*>(value)->number, 1) << "a decode moves on only when it is asked to";
        vyrFreePDU(&world, pdu, value);
    }
    vyrSetPresetDecFlags(&world, VYR_PRESET_UPDATE_INPUT);
    EXPECT_EQ(decodeAll(world, input), 5);
    std::remove(path.c_str());
}

} // namespace
} // namespace vyr::test

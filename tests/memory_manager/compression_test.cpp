// Encodings that travel compressed, through the default memory manager and a hook that shortens runs.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "tests/memory_manager/managed_world.hpp"
#include "tests/support/hex.hpp"
#include "vyr/messages.h"

using namespace vyr;
using namespace vyr::test;

namespace {

constexpr int tooLittleRoom = -5;

// {count, octet} pairs.
int compressRuns(VyrGlobal*, unsigned char* output, std::uint32_t* length, const unsigned char* input, std::uint32_t size,
                 std::uintptr_t*)
{
    std::uint32_t used = 0;
    for (std::uint32_t index = 0; index < size;) {
        std::uint32_t run = 1;
        while (run < 255 && index + run < size && input[index + run] == input[index]) ++run;
        if (used + 2 > *length) return tooLittleRoom;
        output[used++] = static_cast<unsigned char>(run);
        output[used++] = input[index];
        index += run;
    }
    *length = used;
    return 0;
}

int expandRuns(VyrGlobal*, unsigned char* output, std::uint32_t* length, const unsigned char* input, std::uint32_t size,
               std::uintptr_t* information)
{
    if (information && *information == 7) return -7;
    std::uint32_t used = 0;
    for (std::uint32_t index = 0; index + 1 < size; index += 2) {
        if (input[index] > *length - used) return tooLittleRoom;
        std::memset(output + used, input[index + 1], input[index]);
        used += input[index];
    }
    *length = used;
    return 0;
}

class Compression : public testing::Test
{
protected:
    Compression()
    {
        world_.ownBlock.compressHooks.compress = compressRuns;
        world_.ownBlock.compressHooks.decompress = expandRuns;
        decode();
    }
    void encode() { world_.callerIsDecoder = world_.decoding = 0, world_.encFlags = COMPRESS, world_.decFlags = 0; }
    void decode() { world_.callerIsDecoder = world_.decoding = 1, world_.encFlags = 0, world_.decFlags = COMPRESS; }

    int codeOfReading(const Octets& input)
    {
        return world_.call([&] { Reader{world_, input.data(), input.size()}; });
    }

    ManagedWorld world_;
};

TEST_F(Compression, AnEncodingIsCompressedWhereverItGoes)
{
    encode();
    const std::string plain = std::string(300, 'a') + "b";
    const Octets expected = hex("82 2D 06 FF 61 2D 61 01 62"); // 301 octets in 6
    char buffer[9];
    for (const bool forward : {true, false}) {
        for (void* const place : {static_cast<void*>(nullptr), static_cast<void*>(buffer)}) {
            EXPECT_EQ(world_.call([&] {
                Writer writer{world_, forward, place, sizeof buffer};
                writer.put(plain);
                const std::string_view encoding = writer.finish();
                EXPECT_EQ((Octets{encoding.data(), encoding.size()}), expected);
                if (!place) vyrFreeBuf(&world_, const_cast<char*>(encoding.data()));
            }),
                      0);
        }
        EXPECT_EQ(world_.call([&] {
            Writer writer{world_, forward, buffer, 8};
            writer.put(plain);
            writer.finish();
        }),
                  VYR_RC_BUFFER_TOO_SMALL);
        world_.mm->discardOutput(&world_);
    }
}

TEST_F(Compression, InputIsExpandedAndWhatFollowsItIsFound)
{
    const Octets input = hex("05 04 03 78 02 79") + hex("01 02 01 7A");
    EXPECT_EQ(world_.call([&] {
        Reader first{world_, input.data(), input.size()};
        EXPECT_EQ(first.read(9), "xxxyy");
        const void* rest;
        EXPECT_EQ(first.close(rest), 4);
        EXPECT_EQ(rest, input.data() + 6);
        Reader second{world_, rest, 4};
        EXPECT_EQ(second.read(9), "z");
        EXPECT_EQ(second.close(rest), 0);

        // Opened again, an input begins at its start.
        EXPECT_EQ((Reader{world_, input.data(), input.size()}.read(9)), "xxxyy");
    }),
              0);
}

// As a conversion does it: the input is what the hook makes, so the output must be left as it is.
TEST_F(Compression, WhatWasCompressedOnTheWayInIsNotCompressedOnTheWayOut)
{
    encode();
    EXPECT_EQ(world_.call([&] {
        Reader reader{world_, "aaaa", 4};
        const std::string compressed = reader.read(99);
        EXPECT_EQ((Octets{compressed.data(), compressed.size()}), hex("04 02 04 61"));
        Writer writer{world_, true};
        writer.put(compressed);
        const std::string_view result = writer.finish();
        EXPECT_EQ(result, compressed);
        vyrFreeBuf(&world_, const_cast<char*>(result.data()));
        EXPECT_EQ(reader.close(), 0);
    }),
              0);
}

TEST_F(Compression, BadInputIsRefused)
{
    const struct
    {
        const char* octets;
        int code;
    } inputs[] = {
        {"", VYR_RC_INPUT_TOO_SHORT},
        {"85", VYR_RC_INPUT_TOO_SHORT},                         // a number that does not end
        {"80 80 80 80 80 01 02 01 61", VYR_RC_INPUT_TOO_SHORT}, // one of more than five octets
        {"01 03 01 61", VYR_RC_INPUT_TOO_SHORT},                // fewer octets than stated
        {"02 02 01 61", VYR_RC_COMPRESSION},                    // fewer plain octets than stated
        {"01 02 02 61", VYR_RC_COMPRESSION},                    // more
        {"8F FF FF FF 7F 02 01 61", VYR_RC_COMPRESSION},        // four gigabytes, says a stranger
    };
    for (const auto& input : inputs) EXPECT_EQ(codeOfReading(hex(input.octets)), input.code) << input.octets;

    world_.ownBlock.compressHooks.information = 7;
    EXPECT_EQ(codeOfReading(hex("01 02 01 61")), VYR_RC_COMPRESSION);
    world_.ownBlock.compressHooks.decompress = nullptr;
    EXPECT_EQ(codeOfReading(hex("01 02 01 61")), VYR_RC_COMPRESSION);
}

TEST_F(Compression, AFileEndsAfterAMessageNotInsideOne)
{
    constexpr std::string_view twoMessages = "\1\2\1x\1\2\1y";
    constexpr struct
    {
        std::size_t size;
        int codeOfSecond;
    } files[] = {{4, VYR_RC_BEYOND_INPUT_FILE}, {5, VYR_RC_INPUT_TOO_SHORT}, {7, VYR_RC_INPUT_TOO_SHORT}, {8, 0}};
    const std::string name = std::filesystem::temp_directory_path() / ("vyr-compressed-" + std::to_string(::getpid()));
    world_.decFlags |= SMART_POINTER;
    for (const auto& [size, codeOfSecond] : files) {
        std::ofstream{name} << twoMessages.substr(0, size);
        ASSERT_EQ(vyrOpenDecoderInputFile(&world_, name.c_str()), 0);
        EXPECT_EQ(codeOfReading({}), 0);
        EXPECT_EQ(codeOfReading({}), codeOfSecond) << size;
        EXPECT_EQ(vyrCloseDecoderInputFile(&world_), 0);
    }
    std::filesystem::remove(name);
}

TEST_F(Compression, TheDecodingLengthBoundsWhatInputExpandsTo)
{
    const Octets input = hex("0A 02 0A 61");
    world_.decFlags |= RESTRAIN;
    world_.decLength = 10;
    EXPECT_EQ(codeOfReading(input), 0);
    world_.decLength = 9;
    EXPECT_EQ(codeOfReading(input), VYR_RC_BUFFER_TOO_SMALL);
}

} // namespace

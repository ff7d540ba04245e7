/*
 * Converts octets between binary, hex and Base64 with vyrConvertData and checks results, messages
 * and what is left in memory. Input and output are either plain buffers or objects, which are
 * marked first and then named by a handle in the buffer's value. Block sizes are varied so that
 * pieces end in the middle of a hex pair or a Base64 group. Most tests go through World::convert,
 * which turns success and failure alike into one string to compare; the others call the function
 * directly to watch the caller's own buffer. Marked objects stay with the world until they are
 * unmarked or its object stack is freed.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "tests/support/block_manager.hpp"
#include "tests/support/empty_table.hpp"
#include "vyrapi.h"

using namespace vyr::test;

namespace {

// The vector test lists its texts in this same order and uses one index for both.
constexpr VyrDataForm forms[] = {VYR_FORM_BINARY, VYR_FORM_HEX, VYR_FORM_BASE64};

// Nothing is copied: the buffer points into the text, which must outlive it. The cast drops const,
// so use the result for input only.
VyrBuf bufferOf(std::string_view text)
{
    return {static_cast<std::uint32_t>(text.size()), reinterpret_cast<unsigned char*>(const_cast<char*>(text.data()))};
}

struct World : VyrGlobal
{
    World() : VyrGlobal{} { EXPECT_EQ(vyrinit(this, &emptyTable), 0); }
    ~World() { vyrterm(this); }

    // Into a new buffer. After a failure: its code and message.
    std::string convert(VyrBuf input, VyrDataForm from, VyrDataForm to)
    {
        // An empty output asks for new memory, which is freed below once its octets are copied.
        // After a failure it must still be empty, as nobody would free it.
        VyrBuf output{};
        const int code = vyrConvertData(this, &input, from, &output, to);
        if (code != 0) {
            EXPECT_TRUE(!output.value && output.length == 0);
            // The code stands before the message, which is why expected failures begin with a
            // number, such as "5 Invalid sequence".
            return std::to_string(code) + ' ' + vyrGetErrMsg(this);
        }
        const std::string result{output.value, output.value + output.length};
        vyrFreeBuf(this, output.value);
        return result;
    }
    std::string convert(std::string_view input, VyrDataForm from, VyrDataForm to) { return convert(bufferOf(input), from, to); }
};

TEST(Convert, TheVectorsOfRfc4648)
{
    World world;
    constexpr struct
    {
        const char *plain, *base64, *hex;
    } vectors[] = {
        {"", "", ""},
        {"f", "Zg==", "66"},
        {"fo", "Zm8=", "666F"},
        {"foo", "Zm9v", "666F6F"},
        {"foob", "Zm9vYg==", "666F6F62"},
        {"fooba", "Zm9vYmE=", "666F6F6261"},
        {"foobar", "Zm9vYmFy", "666F6F626172"},
        {"\xFB\xFF\xBE", "+/++", "FBFFBE"}, // the last digits of the alphabet
    };
    for (const auto& [plain, base64, hex] : vectors) {
        const char* const texts[] = {plain, hex, base64};
        for (int from = 0; from < 3; ++from) {
            // All nine pairs are tried, those from a form to itself included.
            for (int to = 0; to < 3; ++to) EXPECT_EQ(world.convert(texts[from], forms[from], forms[to]), texts[to]);
        }
    }
}

TEST(Convert, TextsAsTheyAreWritten)
{
    constexpr std::string_view invalid = "5 Invalid sequence of octets in the input buffer.  Input position ";
    // Spaces and line ends are skipped in both forms. Hex refuses other strangers, and a last
    // single digit counts as the high half: "4 1 4" gives 0x41 0x40. Base64 also skips octets such
    // as 0x7F or a bar, but not the minus sign, and it stops reading after complete padding.
    // Places count from one, so the G in "41G2" is at 3.
    struct
    {
        std::string_view text;
        VyrDataForm form;
        std::string octets; // or the place of the fault
    } const cases[] = {
        {"4 1 4", VYR_FORM_HEX, "A@"},
        {"\t4a\r\n4B\v\f", VYR_FORM_HEX, "JK"},
        {"41G2", VYR_FORM_HEX, "!3"},
        {"41\xFF", VYR_FORM_HEX, "!3"},
        {"Zm9v\r\nYm Fy\x7F\xFF|", VYR_FORM_BASE64, "foobar"},
        {"Zg==?ignored", VYR_FORM_BASE64, "f"},
        {"Zm8=Zm8=", VYR_FORM_BASE64, "fo"},
        {"Zm9vZ", VYR_FORM_BASE64, "!5"}, // ends inside a group
        {"Zm9vZg=", VYR_FORM_BASE64, "!7"},
        {"Zm9v-m9v", VYR_FORM_BASE64, "!5"}, // another alphabet
        {"Z===", VYR_FORM_BASE64, "!2"},
        {"Zg=v", VYR_FORM_BASE64, "!4"},
        {" \n", VYR_FORM_BASE64, ""},
    };
    for (const std::size_t blockSize : {0, 1, 2}) {
        // Declared before the world, so that it is destroyed after it and the world ends while the
        // manager is still in use.
        const BlockManager::InUse manager;
        BlockManager::inputBlock = blockSize;
        World world;
        for (const auto& [text, form, octets] : cases) {
            SCOPED_TRACE(text);
            std::string expected = octets;
            // "!3" stands for the full message with input position 3.
            if (octets.starts_with('!')) expected = std::string{invalid} + octets.substr(1) + ".\n";
            EXPECT_EQ(world.convert(text, form, VYR_FORM_BINARY), expected);

            // The same text once more as an object. The result and the place of a fault must not
            // depend on where the blocks end.
            VyrBuf object = bufferOf(text);
            object.value = static_cast<unsigned char*>(vyrMarkObj(&world, VYR_MEMORY, object.value));
            EXPECT_EQ(world.convert(object, form, VYR_FORM_BINARY), expected) << "in blocks of " << blockSize;
            vyrUnmarkObj(&world, object.value);
        }
    }
}

// Every length up to a few blocks of text, through memory and through blocks of every size.
TEST(Convert, EverythingTurnsBackIntoWhatItCameFrom)
{
    std::string octets;
    // 37 is odd, so the forty octets all differ.
    for (int i = 0; i < 40; ++i) octets += static_cast<char>(i * 37);
    const BlockManager::InUse manager;
    World world;
    for (std::size_t length = 1; length <= octets.size(); ++length) {
        const std::string_view plain{octets.data(), length};
        for (const VyrDataForm first : forms) {
            const std::string text = world.convert(plain, VYR_FORM_BINARY, first);
            for (const VyrDataForm second : forms) {
                const std::string other = world.convert(text, first, second);
                EXPECT_EQ(world.convert(other, second, VYR_FORM_BINARY), plain);

                // Ample: the longest text is 40 octets in hex, which is 80 digits.
                char room[200];
                for (const std::size_t block : {1, 2, 3, 7}) {
                    BlockManager::inputBlock = block;
                    // Output blocks of 7, 6, 5 and 1 octets against input blocks of 1, 2, 3 and 7,
                    // so the two sides seldom end a block together.
                    BlockManager::outputBlock = 8 - block;
                    VyrBuf input = bufferOf(text), output{sizeof room, nullptr};
                    input.value = static_cast<unsigned char*>(vyrMarkObj(&world, VYR_MEMORY, input.value));
                    output.value = static_cast<unsigned char*>(vyrMarkObj(&world, VYR_MEMORY, room));
                    EXPECT_EQ(vyrConvertData(&world, &input, first, &output, second), 0);
                    // The text is read from room itself, because output.value now holds the handle
                    // and not the address.
                    EXPECT_EQ((std::string_view{room, output.length}), other);
                    // Drops both objects marked in this round.
                    vyrFreeObjectStack(&world);
                }
            }
        }
    }
}

TEST(Convert, BuffersOfTheCaller)
{
    World world;
    // Eight places and a final zero. Base64 of "foobar" fills exactly the eight, so room can still
    // be read as a string afterwards.
    unsigned char room[9] = "........";
    VyrBuf input = bufferOf("foobar");
    // One octet too few. The size is checked before anything is written, and the dots stay.
    VyrBuf output{7, room};
    EXPECT_EQ(vyrConvertData(&world, &input, VYR_FORM_BINARY, &output, VYR_FORM_BASE64), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_STREQ(vyrGetErrMsg(&world), "Output buffer too small.  Input position 0.\n");
    EXPECT_STREQ(reinterpret_cast<char*>(room), "........");
    output.length = 8;
    EXPECT_EQ(vyrConvertData(&world, &input, VYR_FORM_BINARY, &output, VYR_FORM_BASE64), 0);
    EXPECT_STREQ(reinterpret_cast<char*>(room), "Zm9vYmFy");
    // In place, into something shorter.
    EXPECT_EQ(vyrConvertData(&world, &output, VYR_FORM_BASE64, &output, VYR_FORM_BINARY), 0);
    // Four digits become three octets, so writing never overtakes reading. The length goes from 8
    // to 6.
    EXPECT_EQ((std::string_view{reinterpret_cast<char*>(output.value), output.length}), "foobar");

    // With no input the unknown form 8 is not even noticed, and the output keeps its address. With
    // one octet of input the same form is an error.
    VyrBuf nothing{0, room};
    EXPECT_EQ(vyrConvertData(&world, &nothing, VYR_FORM_BINARY, &output, 8), 0);
    EXPECT_TRUE(output.length == 0 && output.value == room);
    EXPECT_EQ(world.convert("x", VYR_FORM_HEX, static_cast<VyrDataForm>(8)), "25 Unknown data format was requested.\n");
    EXPECT_EQ(vyrConvertData(nullptr, &input, 1, &output, 1), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrConvertData(&world, nullptr, 1, &output, 1), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrConvertData(&world, &input, 1, nullptr, 1), VYR_RC_BAD_ARGUMENT);
}

// Objects are converted piece by piece. What fails then leaves nothing behind, and the world as it was.
TEST(Convert, FailuresBetweenBlocks)
{
    const BlockManager::InUse manager;
    World world;
    // Flags other than zero, to see at the end that the conversions left them alone.
    world.encFlags = DEFINITE | TRAPPING;
    VyrBuf input = bufferOf("foobar");
    void* const object = vyrMarkObj(&world, VYR_MEMORY, input.value);
    input.value = static_cast<unsigned char*>(object);
    // "foobar" now comes as four octets and then two. The first four already need eight hex
    // digits, one more than room has, so the failure is reported at position 4 and not at 0 as for
    // plain memory.
    BlockManager::inputBlock = 4;

    unsigned char room[7];
    VyrBuf output{sizeof room, room};
    EXPECT_EQ(vyrConvertData(&world, &input, VYR_FORM_BINARY, &output, VYR_FORM_HEX), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_STREQ(vyrGetErrMsg(&world), "Output buffer too small.  Input position 4.\n");
    EXPECT_TRUE(output.length == sizeof room && output.value == room);

    output.value = static_cast<unsigned char*>(vyrMarkObj(&world, VYR_MEMORY, room));
    EXPECT_EQ(vyrConvertData(&world, &input, VYR_FORM_BINARY, &output, VYR_FORM_HEX), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_STREQ(vyrGetErrMsg(&world), "Output buffer too small at input position 4.\n");

    // A length without memory is no room. It is set to 0 when the conversion fails, here at the
    // "o", which is not a hex digit.
    VyrBuf none{7, nullptr};
    EXPECT_EQ(vyrConvertData(&world, &input, VYR_FORM_HEX, &none, VYR_FORM_BINARY), VYR_RC_INVALID_ENCODING);
    EXPECT_EQ(none.length, 0u);

    // The result has twelve digits: a block of 11 is too small, and 12 is just enough.
    world.blockSize = 11;
    EXPECT_EQ(world.convert(input, VYR_FORM_BINARY, VYR_FORM_HEX),
              "18 Failed to allocate memory due to too small 'vyrblock' value.  Input position 0.\n");
    world.blockSize = 12;

    // The marked input may hold blocks of its own, so later counts are compared with this one and
    // not with zero.
    const std::size_t blocks = BlockManager::liveBlocks();
    int failures = 0;
    // Lets the first allocation fail, then the second, and so on until a conversion gets through.
    // The limit of 20 ends the loop if that never happens.
    for (std::string result; result != "666F6F626172"; ++failures) {
        ASSERT_LT(failures, 20);
        BlockManager::failAt = failures + 1;
        result = world.convert(input, VYR_FORM_BINARY, VYR_FORM_HEX);
        // failAt is back at 0 once the failure has struck, so the message must appear exactly when
        // it did.
        EXPECT_EQ(result.starts_with("8 Out of memory"), BlockManager::failAt == 0) << result;
        BlockManager::failAt = 0;
        EXPECT_EQ(BlockManager::liveBlocks(), blocks);
    }
    // The successful last round is counted too, so more than one means that at least one
    // allocation failed.
    EXPECT_GT(failures, 1);
    EXPECT_EQ(world.encFlags, std::uint32_t{DEFINITE | TRAPPING});
    EXPECT_EQ(world.errorRoutine, nullptr);
    vyrFreeObjectStack(&world);
}

class ConvertFiles : public testing::Test
{
protected:
    // The process number keeps test programs that run at the same time out of each other's folder.
    ConvertFiles() : folder_{std::filesystem::temp_directory_path() / ("vyr-convert-" + std::to_string(::getpid()))}
    {
        std::filesystem::create_directory(folder_);
    }
    ~ConvertFiles() override { std::filesystem::remove_all(folder_); }

    // The length is 0, as the file itself tells how much there is to read.
    VyrBuf file(const char* name)
    {
        return {0, static_cast<unsigned char*>(vyrMarkObj(&world_, VYR_FILE, (folder_ / name).string().data()))};
    }
    // Binary mode, so that no line ends are translated.
    void write(const char* name, std::string_view text) { std::ofstream{folder_ / name, std::ios::binary} << text; }
    std::string contents(const char* name)
    {
        std::ifstream file{folder_ / name, std::ios::binary};
        return {std::istreambuf_iterator{file}, {}};
    }

    std::filesystem::path folder_;
    World world_;
};

TEST_F(ConvertFiles, FromFileToFileAndMemory)
{
    std::string octets;
    // Unsigned, because the square outgrows 32 bits and has to wrap around. The octets number a
    // multiple of three, so the Base64 text is exactly 400000 digits without padding.
    for (unsigned i = 0; i < 300000; ++i) octets += static_cast<char>(i * i >> 7);
    write("octets", octets);
    for (const std::uint32_t blockSize : {0, 1000}) {
        world_.blockSize = blockSize;
        VyrBuf plain = file("octets"), text = file("text"), back = file("back");
        ASSERT_EQ(vyrConvertData(&world_, &plain, VYR_FORM_BINARY, &text, VYR_FORM_BASE64), 0) << vyrGetErrMsg(&world_);
        EXPECT_EQ(text.length, 400000u);
        ASSERT_EQ(vyrConvertData(&world_, &text, VYR_FORM_BASE64, &back, VYR_FORM_BINARY), 0) << vyrGetErrMsg(&world_);
        EXPECT_EQ(back.length, 300000u);
        EXPECT_TRUE(contents("back") == octets);

        // The length still holds the 400000 from writing. It is cleared so that the buffer is
        // again as file() makes it.
        text.length = 0;
        EXPECT_TRUE(world_.convert(text, VYR_FORM_BASE64, VYR_FORM_BINARY) == octets);
        EXPECT_TRUE(contents("text") == world_.convert(octets, VYR_FORM_BINARY, VYR_FORM_BASE64));
        // Converting replaces neither the handle nor its object, so unmarking must still find it.
        // The other two go with the stack, and the next round marks all three anew.
        ASSERT_EQ(vyrUnmarkObj(&world_, text.value), 0) << "the buffer still names the file";
        vyrFreeObjectStack(&world_);
    }
}

TEST_F(ConvertFiles, FilesThatAreEmptyWrongOrNotThere)
{
    write("empty", "");
    write("wrong", "4G");
    EXPECT_EQ(world_.convert(file("empty"), VYR_FORM_HEX, VYR_FORM_BINARY), "");
    EXPECT_EQ(world_.convert(file("wrong"), VYR_FORM_HEX, VYR_FORM_BINARY),
              "5 Invalid sequence of octets in the input buffer.  Input position 2.\n");
    EXPECT_EQ(world_.convert(file("missing"), VYR_FORM_HEX, VYR_FORM_BINARY),
              "86 Can not open input file: " + (folder_ / "missing").string() + ".\n");

    write("old", "old");
    // The input has to be opened before the output, or a missing input would cost the caller the
    // old contents.
    VyrBuf missing = file("missing"), old = file("old");
    EXPECT_EQ(vyrConvertData(&world_, &missing, VYR_FORM_HEX, &old, VYR_FORM_BINARY), VYR_RC_NO_INPUT_DATA);
    EXPECT_EQ(contents("old"), "old") << "the output was begun without an input";
    VyrBuf nowhere = file("no folder/file"), input = bufferOf("41");
    EXPECT_EQ(vyrConvertData(&world_, &input, VYR_FORM_HEX, &nowhere, VYR_FORM_BINARY), VYR_RC_SERIOUS_ERROR);
    EXPECT_STREQ(vyrGetErrMsg(&world_), "Cannot open output file.\n");
    // Not every system has this device, on which opening succeeds and writing fails for lack of
    // space.
    if (!std::filesystem::exists("/dev/full")) return;
    // An absolute path replaces the folder when the two are joined, so this names the device
    // itself.
    VyrBuf full = file("/dev/full");
    EXPECT_EQ(vyrConvertData(&world_, &input, VYR_FORM_HEX, &full, VYR_FORM_BINARY), VYR_RC_SERIOUS_ERROR);
    EXPECT_STREQ(vyrGetErrMsg(&world_), "Error writing to file.\n");
}

} // namespace

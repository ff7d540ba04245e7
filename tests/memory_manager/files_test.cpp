// Files as decoder input and encoder output of the default memory manager.
#include <gtest/gtest.h>
#include <pthread.h>
#include <sys/stat.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/file.hpp"
#include "tests/memory_manager/managed_world.hpp"
#include "tests/support/cancelled_thread.hpp"
#include "tests/support/world.hpp"
#include "vyr/messages.h"

using namespace vyr;
using namespace vyr::test;

namespace {

// Decodes from real files and encodes into them, and checks the octets, the return codes and what
// remains in the files. A test puts files into the fixture's own folder, opens one for the world
// or marks its name with vyrMarkObj, and runs a Reader or Writer inside world.call. The place
// reached in an opened file belongs to the world and outlasts one call, so the order of the calls
// matters. The last two tests cancel a thread around a read and around a close instead. Since the
// fixture compares the number of open files before and after, a world must have let go of its
// files when the test body ends.
class MemoryFiles : public testing::Test
{
protected:
    // The process number keeps test processes that run side by side out of each other's folders.
    MemoryFiles() : folder_{std::filesystem::temp_directory_path() / ("vyr-files-" + std::to_string(::getpid()))}
    {
        std::filesystem::create_directory(folder_);
        openFiles_ = openFiles();
    }
    ~MemoryFiles() override
    {
        // By now the locals of the test body are destroyed, so a file that a world still holds
        // counts as a leak.
        EXPECT_EQ(openFiles(), openFiles_) << "files were left open";
        std::filesystem::remove_all(folder_);
    }

    std::string path(const char* name) const { return folder_ / name; }
    std::string write(const char* name, std::string_view text) const
    {
        // The temporary stream is closed at the end of this statement, so the text is in the file
        // before its path is handed out.
        std::ofstream{path(name), std::ios::binary} << text;
        return path(name);
    }
    std::string contents(const char* name) const
    {
        std::ifstream file{path(name), std::ios::binary};
        return {std::istreambuf_iterator{file}, {}};
    }

    // Coders open their input and output like this, when it may be something else than memory.
    template <class Coder, class... Arguments>
    static Coder open(ManagedWorld& world, Arguments&&... arguments)
    {
        // SMART_POINTER is read while the constructor opens its input or output, so it is set just
        // around that. Coders that a test constructs directly after this do not get it.
        world.decFlags |= SMART_POINTER;
        Coder coder(world, std::forward<Arguments>(arguments)...);
        world.decFlags &= ~std::uint32_t{SMART_POINTER};
        return coder;
    }

private:
    // The iterator's own descriptor for the folder is counted too. It is in both counts, so
    // comparing them stays right.
    static long openFiles() { return std::distance(std::filesystem::directory_iterator{"/proc/self/fd"}, {}); }

    std::filesystem::path folder_;
    long openFiles_;
};

TEST_F(MemoryFiles, OneDecodeGoesOnWhereTheLastOneStopped)
{
    for (const std::uint32_t blockSize : {0u, 1u, 4u}) {
        ManagedWorld world;
        world.blockSize = blockSize;
        // Blocks seldom end where a message does. With four octets to a block, "first," ends
        // inside the second block, and the "se" behind it must reach the next call.
        ASSERT_EQ(vyrOpenDecoderInputFile(&world, write("input", "first,second,third").c_str()), 0);
        // The refusal leaves the first file in place: the reads below still get its octets.
        EXPECT_EQ(vyrOpenDecoderInputFile(&world, "other"), VYR_RC_INPUT_FILE_BUSY);
        for (const char* expected : {"first,", "second,", "third"}) {
            EXPECT_EQ(world.call([&] {
                Reader reader = open<Reader>(world, "", 0);
                EXPECT_EQ(reader.read(std::strlen(expected)), expected);
                // For the opened file, close answers -1 instead of a count of the octets left.
                EXPECT_EQ(reader.close(), -1);
            }),
                      0);
        }
        // After "third" the file is used up, so merely opening the input fails, before any read.
        EXPECT_EQ(world.call([&] { open<Reader>(world, "", 0); }), VYR_RC_BEYOND_INPUT_FILE);
        EXPECT_EQ(vyrCloseDecoderInputFile(&world), 0);
        EXPECT_EQ(vyrCloseDecoderInputFile(&world), VYR_RC_INPUT_FILE_CLOSE);
    }
}

// A contained value is decoded from memory, between two parts of the file.
TEST_F(MemoryFiles, AnInputThatWasLeftCanBeTakenUpAgain)
{
    ManagedWorld world;
    world.blockSize = 4;
    void* const marked = vyrMarkObj(&world, VYR_FILE, write("marked", "abcdefgh").data());
    ASSERT_EQ(vyrOpenDecoderInputFile(&world, write("input", "ABCDEFGH").c_str()), 0);
    const char* const callersInput = "";
    for (const void* const input : {static_cast<const void*>(callersInput), static_cast<const void*>(marked)}) {
        EXPECT_EQ(world.call([&] {
            // The outer reader takes three of eight octets, so one octet of its first block of
            // four is still unread when it closes.
            Reader outer = open<Reader>(world, input, 0);
            const std::string first = outer.read(3);
            const void* rest;
            // The handle in rest and the number in left together are what it takes to go on later,
            // so both are kept while the inner value is read.
            const std::int32_t left = outer.close(rest);
            Reader inner{world, "12", 2};
            EXPECT_EQ(inner.read(9), "12");
            EXPECT_EQ(inner.close(), 0);
            // A left of -1 passes through the casts as the largest std::uint32_t, and the manager
            // has to accept it as it gave it. This reader is constructed without SMART_POINTER, as
            // rest is the manager's own handle.
            Reader again{world, rest, static_cast<std::size_t>(left)};
            // Asking for nine where five are left makes the read run into the end of the input:
            // "ABC" and "DEFGH" give the whole again.
            EXPECT_EQ(first + again.read(9), input == marked ? "abcdefgh" : "ABCDEFGH");
            again.close();
        }),
                  0);
    }
    // Octets in memory stay what they are.
    char octets[] = "octets";
    void* const memory = vyrMarkObj(&world, VYR_MEMORY, octets);
    // The size 6 leaves out the array's terminating zero.
    EXPECT_EQ(world.call([&] { EXPECT_EQ(open<Reader>(world, memory, 6).read(9), "octets"); }), 0);

    // In the next call it begins anew.
    EXPECT_EQ(world.call([&] { EXPECT_EQ(open<Reader>(world, marked, 0).read(9), "abcdefgh"); }), 0);
}

TEST_F(MemoryFiles, WhatWasReadAheadCanBeTakenOutAndGivenBack)
{
    ManagedWorld world;
    VyrBuf ahead{};
    // Nothing has been decoded yet, so there are no octets read ahead to hand out.
    EXPECT_EQ(vyrGetBuffer(&world, &ahead), VYR_RC_TRAILING_BUFFER_UNSET);
    ASSERT_EQ(vyrOpenDecoderInputFile(&world, write("input", "1234").c_str()), 0);
    world.call([&] {
        Reader reader = open<Reader>(world, "", 0);
        reader.read(1);
        reader.close();
    });
    // One octet of "1234" was used. The other three had already been taken from the file, and
    // would be lost to anybody who went on reading the file by other means.
    EXPECT_EQ(vyrGetBuffer(&world, &ahead), 0);
    EXPECT_EQ((std::string{ahead.value, ahead.value + ahead.length}), "234");
    EXPECT_EQ(vyrSetBuffer(&world, &ahead), 0);
    EXPECT_EQ(vyrSetBuffer(&world, &ahead), VYR_RC_INITIAL_BUFFER_SET);
    // The buffer is freed before the next decode, which still finds "234". The manager therefore
    // must not depend on the caller's octets after vyrSetBuffer.
    vyrFreeBuf(&world, ahead.value);
    EXPECT_EQ(world.call([&] { EXPECT_EQ(open<Reader>(world, "", 0).read(9), "234"); }), 0);
    EXPECT_EQ(vyrCloseDecoderInputFile(&world), 0);
}

TEST_F(MemoryFiles, EncodingsFollowEachOtherInTheOutputFile)
{
    ManagedWorld world;
    // Opening has to empty the file. Otherwise the old text would show up in the comparison at the
    // end.
    write("output", "what was there before");
    ASSERT_EQ(vyrOpenEncoderOutputFile(&world, path("output").c_str()), 0);
    EXPECT_EQ(vyrOpenEncoderOutputFile(&world, "other"), VYR_RC_OUTPUT_FILE_BUSY);
    std::string expected;
    for (const bool forward : {true, false}) {
        // The small size fits into one block, while the large one makes the manager hand over
        // blocks in the middle of an encoding.
        for (const std::size_t size : {5, 100000}) {
            const std::string octets(size, forward ? 'f' : 'b');
            // From here on the name write means this lambda and no longer the fixture's function.
            const auto write = [&] {
                Writer writer = open<Writer>(world, forward);
                writer.put(octets);
                return writer;
            };
            EXPECT_EQ(world.call([&] { EXPECT_EQ(write().finish().size(), size); }), 0);
            expected += octets;

            // Of an encoding that fails nothing remains, and a count writes nothing.
            EXPECT_EQ(world.call([&] { write(), unwind(5); }), 5);
            // The failed call ended before finish, so what it had put is still pending and has to
            // be dropped before the next encoding.
            world.mm->discardOutput(&world);
            world.encFlags = DETERMINE_ENC_LENGTH;
            EXPECT_EQ(world.call([&] { open<Writer>(world, forward).finish(); }), 0);
            world.encFlags = 0;
        }
    }
    EXPECT_EQ(vyrCloseEncoderOutputFile(&world), 0);
    EXPECT_EQ(vyrCloseEncoderOutputFile(&world), VYR_RC_OUTPUT_FILE_CLOSE);
    // Comparing inside EXPECT_TRUE keeps a failure from printing both strings of 200,010 octets.
    EXPECT_TRUE(contents("output") == expected);
}

// Each write takes a system call.
TEST_F(MemoryFiles, OutputIsWrittenInLargePieces)
{
    ManagedWorld world;
    ASSERT_EQ(vyrOpenEncoderOutputFile(&world, path("output").c_str()), 0);
    EXPECT_EQ(world.call([&] {
        Writer writer = open<Writer>(world, true);
        writer.put(std::string(10'000, 'x'));
        // The first 10,000 octets are still held in memory. The next 100,000 are too many to hold,
        // so some must reach the file before finish.
        EXPECT_EQ(contents("output").size(), 0u);
        writer.put(std::string(100'000, 'x'));
        EXPECT_GT(contents("output").size(), 0u);
        writer.finish();
    }),
              0);
    // The file is complete although it is not closed yet, so finish must have written the
    // remainder.
    EXPECT_EQ(contents("output").size(), 110'000u);
    EXPECT_EQ(vyrCloseEncoderOutputFile(&world), 0);
}

TEST_F(MemoryFiles, MarkedFilesStandForBuffersAndStrings)
{
    ManagedWorld world;
    std::string name = write("string", "0123456789");
    void* const string = vyrMarkObj(&world, VYR_FILE, name.data());
    // The string that path returns is gone after this statement, so the mark needs its own copy of
    // the name.
    void* const encoding = vyrMarkObj(&world, VYR_FILE, path("encoding").data());
    name = "the name was copied";
    EXPECT_STREQ(static_cast<const char*>(vyrGetObj(&world, string)), path("string").c_str());
    for (const bool forward : {true, false}) {
        EXPECT_EQ(world.call([&] {
            EXPECT_EQ(world.mm->readObjectOctet(&world, string, 9), '9');
            Writer writer{world, forward, encoding, 0};
            writer.put("<");
            // byteOffset says where in the object the copy begins: five octets from offset 4 of
            // "0123456789" are "45678".
            world.byteOffset = 4;
            writer.putObject(string, 5);
            world.byteOffset = 0;
            const std::string_view result = writer.finish();
            // For a marked file the result is the mark itself and not a pointer to octets, so only
            // the size of this view may be used.
            EXPECT_EQ(result.data(), encoding);
            EXPECT_EQ(result.size(), 6u);
        }),
                  0);
        // Backward, what is put first ends up last. The second round also shows that a new
        // encoding replaces the file's old contents.
        EXPECT_EQ(contents("encoding"), forward ? "<45678" : "45678<");
    }
    EXPECT_EQ(vyrFreeObjectStack(&world), 0);
    EXPECT_EQ(vyrTestObj(&world, string), VYR_OBJECT_NONE);
}

TEST_F(MemoryFiles, FailuresSayWhatWentWrong)
{
    ManagedWorld world;
    EXPECT_EQ(vyrOpenDecoderInputFile(&world, path("missing").c_str()), VYR_RC_INPUT_FILE_OPEN);
    EXPECT_EQ(vyrOpenDecoderInputFile(&world, nullptr), VYR_RC_INPUT_FILE_OPEN);
    EXPECT_EQ(vyrOpenEncoderOutputFile(&world, path("missing/file").c_str()), VYR_RC_OUTPUT_FILE_OPEN);
    EXPECT_EQ(vyrSetTimeout(&world, 1), VYR_RC_BAD_REPRESENTATION);
    EXPECT_EQ(vyrMarkObj(&world, VYR_SOCKET, &world), nullptr);

    void* const missing = vyrMarkObj(&world, VYR_FILE, path("missing/file").data());
    // A folder can be opened for reading on Linux, but reading from it fails, hence the code for
    // reading below.
    void* const folder = vyrMarkObj(&world, VYR_FILE, path("").data());
    void* const shorter = vyrMarkObj(&world, VYR_FILE, write("short", "12").data());
    EXPECT_EQ(world.call([&] { Reader{world, missing, 0}; }), VYR_RC_NO_INPUT_DATA);
    EXPECT_EQ(world.call([&] { Reader{world, folder, 0}; }), VYR_RC_MM_READ);
    EXPECT_EQ(world.call([&] { Writer(world, true, missing); }), VYR_RC_MM_OUTPUT_OPEN);
    EXPECT_EQ(world.call([&] { Writer(world, true).putObject(shorter, 3); }), VYR_RC_MM_READ);
    // Linux lets this device be opened and fails writes to it for lack of space, so the error
    // comes from writing.
    void* const full = vyrMarkObj(&world, VYR_FILE, const_cast<char*>("/dev/full"));
    EXPECT_EQ(world.call([&] {
        Writer writer{world, true, full};
        writer.put("x");
        writer.finish();
    }),
              VYR_RC_MM_WRITE);
}

// A thread that waits for a pipe's next message is ended, and another goes on with the world.
TEST_F(MemoryFiles, GiveACancelledReaderNoOctetsThatItNeverRead)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer reports the end of a cancelled thread itself";
#endif
    // The lambda and the pointer below are static, so that the thread function can use them
    // without a capture and still convert to a plain function pointer.
    static const auto receive = [](World& world) {
        const unsigned char none = 0;
        return world.decode<std::int32_t>(VYR_BER, Octets{&none, 1});
    };
    static World* reading;
    TableBuilder types;
    World world{types.pdu(types.integer().as<std::int32_t>()), vyrLinkBer};
    reading = &world;
    std::ofstream messages{path("messages")};
    // A BER INTEGER: tag 2, length 1, value 7. In the next message \10 is octal, so its value is
    // 8.
    messages << "\2\1\7" << std::flush;
    ASSERT_EQ(vyrOpenDecoderInputFile(&world, path("messages").c_str()), 0);
    EXPECT_EQ(*receive(world), 7);
    messages << "\2\1\10" << std::flush;
    expectCancelled([](void*) -> void* {
        // A thread's cancellation is deferred by default and takes effect at the next cancellation
        // point, such as read. The message is already in the file, so the thread ends without
        // having taken it, and the decode after it must still find 8.
        pthread_cancel(pthread_self()); // as soon as it reads
        receive(*reading);
        return nullptr;
    });
    EXPECT_EQ(*receive(world), 8);
    vyrCloseDecoderInputFile(&world);
}

// POSIX lets close end a cancelled thread, but files are closed by destructors.
TEST_F(MemoryFiles, AreClosedBeforeACancelledThreadEnds)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer reports the end of a cancelled thread itself";
#endif
    static std::string name;
    name = write("message", "text");
    const auto readAndClose = [](void*) -> void* {
        {
            // The file is destroyed at the end of this block, with the cancellation pending. Were
            // the thread ended inside close, the unwinding would start in a destructor, which must
            // not let it out.
            const platform::File file = platform::File::toRead(name.c_str());
            pthread_cancel(pthread_self());
        }
        // This is where the thread should end, after the file is closed.
        pthread_testcancel();
        return nullptr;
    };
    expectCancelled(readAndClose);
}

} // namespace

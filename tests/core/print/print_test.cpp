/*
 * Checks where vyrPrint sends formatted text and what it returns: a trace window, an application's
 * routine, a stream, a trace file, or standard output when there is no world. The hooks below
 * append to the shared string heard, with a prefix naming the route, while a memory stream keeps
 * what was written directly. The fixture builds a world by hand and empties heard; a derived one
 * adds a file on disk and removes it afterwards. Octet strings and the character class table are
 * covered at the end.
 */
#include "core/print/print.hpp"

#include <gtest/gtest.h>

#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>
#include <utility>

#include "platform/fault_trap.hpp"
#include "vyr/messages.h"
#include "vyr/values.h"
#include "vyr/world_block.h"

namespace vyr {
namespace {

// A stream that remembers.
class Stream
{
public:
    // open_memstream keeps the addresses of text_ and length_, so both are declared, and thus
    // initialised, before file_.
    Stream() : file_{open_memstream(&text_, &length_)} {}
    ~Stream()
    {
        // Closing comes first because fclose still updates text_; the buffer it leaves there
        // belongs to the caller and is freed next.
        std::fclose(file_);
        std::free(text_);
    }
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;

    operator FILE*() const { return file_; }
    std::string text() const
    {
        // The library brings text_ and length_ up to date only on a flush or close, so reading
        // them without this could miss recent output.
        std::fflush(file_);
        return {text_, length_};
    }

private:
    char* text_ = nullptr;
    std::size_t length_ = 0;
    FILE* file_;
};

std::string heard; // by the routines below, as the application's

std::string formatted(const char* format, va_list arguments)
{
    char text[4096];
    std::vsnprintf(text, sizeof text, format, arguments);
    return text;
}

// The result 111 differs from the length of the short texts used here, which tells that this
// routine answered and not a stream. 222 and 333 below serve the same end.
int hearPrint(VyrGlobal*, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    heard += "print: " + formatted(format, arguments);
    va_end(arguments);
    return 111;
}

int hearVprint(VyrGlobal*, const char* format, va_list arguments)
{
    heard += "vprint: " + formatted(format, arguments);
    return 222;
}

int hearStreamPrint(FILE*, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    heard += "stream: " + formatted(format, arguments);
    va_end(arguments);
    return 333;
}

class Print : public testing::Test
{
protected:
    Print()
    {
        // heard outlives a test, so text from an earlier one must go before the first comparison.
        heard.clear();
        world.block = &block;
        world.controlTable = &table;
    }

    VyrControlTable table{};
    VyrGlobal world{};
    VyrWorldBlock block{};
    Stream stream;
};

TEST_F(Print, GoesToTheFirstPlaceThatIsThere)
{
    EXPECT_EQ(vyrPrint(&world, "a%d", 1), 0);
    // A routine alone is not enough: as long as the world has no stream, the hook is not called
    // and the result is 0.
    vyrSetUserPrint(&world, nullptr, hearPrint);
    EXPECT_EQ(vyrPrint(&world, "b%d", 1), 0) << "no stream, no print";

    vyrSetUserPrint(&world, stream, nullptr);
    EXPECT_EQ(vyrPrint(&world, "c%d", 1), 2);
    world.printFunc = hearStreamPrint;
    EXPECT_EQ(vyrPrint(&world, "d%d", 1), 333);
    // A print function equal to the default counts as none set, so the text goes to the stream
    // itself and the result is its length, 2 for e1.
    world.defaultPrintFunc = hearStreamPrint;
    EXPECT_EQ(vyrPrint(&world, "e%d", 1), 2);
    // The null stream leaves the earlier one in place, which h1 proves by arriving there further
    // down.
    vyrSetUserPrint(&world, nullptr, hearPrint);
    EXPECT_EQ(vyrPrint(&world, "f%d", 1), 111);
    vyrSetUserVprint(&world, nullptr, hearVprint);
    EXPECT_EQ(vyrPrint(&world, "g%d", 1), 222);
    // Without a control table both hooks are passed over and the stream is written directly.
    world.controlTable = nullptr;
    EXPECT_EQ(vyrPrint(&world, "h%d", 1), 2);

    EXPECT_EQ(stream.text(), "c1e1h1");
    EXPECT_EQ(heard, "stream: d1print: f1vprint: g1");
}

TEST_F(Print, PrefersAnOpenTraceWindow)
{
    // traceWindow is shared by the whole program, so the old value is kept and put back at the
    // end; otherwise later tests could print into these lambdas.
    const TraceWindow none = std::exchange(traceWindow, TraceWindow{[](VyrGlobal&, const char* format, va_list arguments) {
                                                                        heard += "window: " + formatted(format, arguments);
                                                                        return 444;
                                                                    },
                                                                    [](VyrGlobal&, const char* text, bool isError) {
                                                                        heard += (isError ? "!" : "") + std::string{text};
                                                                    }});
    world.traceWindow = this;
    EXPECT_EQ(vyrPrint(&world, "a"), 0) << "a window without its file";
    EXPECT_EQ(vyrOpenTraceFile(&world, "/nowhere/trace"), VYR_RC_TRACE_FILE_OPEN);
    EXPECT_EQ(heard, "!Unable To Open a Tracing File");
    heard.clear();
    // The window is used only once both pointers in the world are set; then its own result, 444,
    // is passed on.
    world.tempTraceFile = stream;
    EXPECT_EQ(vyrPrint(&world, "b%s", "c"), 444);
    EXPECT_EQ(heard, "window: bc");
    traceWindow = none;
}

TEST(PrintWithoutAWorld, GoesToStandardOutput)
{
    testing::internal::CaptureStdout();
    EXPECT_EQ(vyrPrint(nullptr, "%s %d", "text", 5), 6);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "text 5");
}

TEST_F(Print, WritesTextsOfAnyLength)
{
    vyrSetUserPrint(&world, stream, nullptr);
    std::string all;
    // The lengths lie just around 1024, with the newline adding one more character, and 70000 lies
    // far beyond; a fixed buffer that cuts the text would show.
    for (const std::size_t length : {1022, 1023, 1024, 1025, 70000}) {
        const std::string text(length, 'x');
        EXPECT_EQ(vyrPrint(&world, "%s\n", text.c_str()), static_cast<int>(length) + 1);
        all += text + "\n";
    }
    EXPECT_EQ(stream.text(), all);
}

// A trapped fault jumps out of the printing. Other threads must still be able to write to the stream.
TEST_F(Print, LeavesNoStreamLockedAfterAFault)
{
    class BadText final : public platform::Trapped
    {
    public:
        explicit BadText(VyrGlobal& world) : world_{world} {}
        void run() override { vyrPrint(&world_, "%s", text_); }
        void describe(int) noexcept override {}
        void undo() noexcept override {}

    private:
        VyrGlobal& world_;
        // Address 16 is not mapped on the usual platforms, so reading the text faults in the midst
        // of the formatting.
        const char* text_ = reinterpret_cast<const char*>(16);
    } badText{world};

    vyrSetUserPrint(&world, stream, nullptr);
    EXPECT_NE(platform::runTrapped(badText), 0);
    bool usable = false;
    // A second thread has to try, since a FILE lock is recursive and the thread that already holds
    // it would get it again.
    std::thread{[&] {
        usable = ftrylockfile(stream) == 0;
        if (usable) funlockfile(stream);
    }}.join();
    EXPECT_TRUE(usable);
    // A lock left behind belongs to this thread, which did the printing, so it has to be released
    // here.
    if (!usable) funlockfile(stream);
}

// Every argument reaches a routine that only knows ten words, and nothing behind the last argument is read.
TEST_F(Print, HandsPrintRoutinesTheirArguments)
{
    vyrSetUserPrint(&world, stream, hearPrint);
    const auto hears = [&](auto... arguments) {
        heard.clear();
        vyrPrint(&world, arguments...);
        return heard;
    };
    EXPECT_EQ(hears("100%%"), "print: 100%");
    EXPECT_EQ(hears("%d %s %c%c %05u %-4x|%p", -7, "seven", 'a', 'b', 42u, 0xABu, nullptr),
              "print: -7 seven ab 00042 ab  |(nil)");
    // The stars take their numbers from the arguments: width 5 puts three blanks before ab,
    // precision 2 cuts cdef to cd.
    EXPECT_EQ(hears("%*s%.*s|%hhd %hd", 5, "ab", 2, "cdef", -3, -4), "print:    abcd|-3 -4");
    // The 9 behind the 64-bit values would come out wrong if one of them were handed over with too
    // few or too many words.
    EXPECT_EQ(hears("%lld %llx %d", -5000000000LL, 0xFEDCBA9876543210ULL, 9), "print: -5000000000 fedcba9876543210 9");
    EXPECT_EQ(hears("%ld %zu %d", -5L, sizeof(int), 9), "print: -5 4 9");
    EXPECT_EQ(hears("%d %.3f %s", 1, 2.5, "x"), "print: 1 2.500 x");
    EXPECT_EQ(hears("%d%d%d%d%d%d%d%d%d%d", 1, 2, 3, 4, 5, 6, 7, 8, 9, 0), "print: 1234567890");
    // Eleven values are one more than the ten words such a routine knows, yet the last still
    // arrives.
    EXPECT_EQ(hears("%d%d%d%d%d%d%d%d%d%d%d", 1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 1), "print: 12345678901");
    EXPECT_EQ(hears("%lld%lld%lld%lld%lld%lld", 1LL, 2LL, 3LL, 4LL, 5LL, 6LL), "print: 123456");
}

TEST_F(Print, HooksCanBeAskedFor)
{
    FILE* nowStream = nullptr;
    VyrUserPrint print = nullptr;
    VyrUserVprint vprint = nullptr;
    EXPECT_EQ(vyrSetUserPrint(&world, stream, hearPrint), &world);
    EXPECT_EQ(vyrSetUserVprint(&world, nullptr, hearVprint), &world);
    vyrGetUserPrint(&world, &nowStream, &print);
    vyrGetUserVprint(&world, nullptr, &vprint);
    EXPECT_EQ(nowStream, static_cast<FILE*>(stream));
    EXPECT_EQ(print, hearPrint);
    EXPECT_EQ(vprint, hearVprint);

    const VyrRoutine functions[1] = {};
    EXPECT_EQ(vyrInitUserFunctions(&world, functions), &block);
    // The block keeps the address of the caller's array and no copy, so the array has to live as
    // long as the block uses it.
    EXPECT_EQ(block.userFunctions, functions);
}

TEST_F(Print, BearsWorldsThatAreNotSetUp)
{
    VyrGlobal blank{};
    for (VyrGlobal* const none : {static_cast<VyrGlobal*>(nullptr), &blank}) {
        VyrUserVprint vprint = hearVprint;
        EXPECT_EQ(vyrSetUserPrint(none, nullptr, nullptr), none);
        EXPECT_EQ(vyrSetUserVprint(none, nullptr, hearVprint), nullptr);
        EXPECT_EQ(vyrInitPrintFunctions(none, nullptr), nullptr);
        vyrGetUserPrint(none, nullptr, nullptr);
        vyrGetUserVprint(none, nullptr, &vprint);
        EXPECT_EQ(vprint, hearVprint) << "left alone";
    }
    EXPECT_EQ(vyrPrint(&blank, "text"), 0);
    EXPECT_EQ(vyrOpenTraceFile(nullptr, "x"), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrOpenTraceFile(&blank, nullptr), VYR_RC_TRACE_FILE_OPEN);
    EXPECT_EQ(vyrCloseTraceFile(nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCloseTraceFile(&blank), 0);
}

// ---- Trace files ----

class TraceFile : public Print
{
protected:
    ~TraceFile() override { std::filesystem::remove(path); }

    std::string contents() const
    {
        std::ostringstream text;
        text << std::ifstream{path}.rdbuf();
        return text.str();
    }

    // The test's own name keeps the files of different tests apart, also when they run at once.
    const std::string path = testing::TempDir() + "vyr_trace_" + testing::UnitTest::GetInstance()->current_test_info()->name();
};

TEST_F(TraceFile, TakesThePlaceOfTheStream)
{
    vyrSetUserPrint(&world, stream, nullptr);
    EXPECT_EQ(vyrOpenTraceFile(&world, path.c_str()), 0);
    vyrPrint(&world, "one ");
    EXPECT_EQ(vyrOpenTraceFile(&world, "/nowhere/other"), VYR_RC_TRACE_FILE_BUSY);
    vyrPrint(&world, "two");
    EXPECT_EQ(contents(), "one two") << "to be read while it is written";
    EXPECT_EQ(vyrCloseTraceFile(&world), 0);
    vyrPrint(&world, "three");
    EXPECT_EQ(contents(), "one two");
    EXPECT_EQ(stream.text(), "three");
}

TEST_F(TraceFile, WorksWithoutAStreamBefore)
{
    EXPECT_EQ(vyrOpenTraceFile(&world, path.c_str()), 0);
    EXPECT_EQ(vyrOpenTraceFile(&world, path.c_str()), VYR_RC_TRACE_FILE_BUSY);
    vyrPrint(&world, "text");
    EXPECT_EQ(vyrCloseTraceFile(&world), 0);
    EXPECT_EQ(world.printStream, nullptr);
    EXPECT_EQ(contents(), "text");
    EXPECT_EQ(vyrOpenTraceFile(&world, path.c_str()), 0) << "and again";
    EXPECT_EQ(vyrCloseTraceFile(&world), 0);
}

TEST_F(TraceFile, LeavesAStreamAloneThatCameLater)
{
    vyrOpenTraceFile(&world, path.c_str());
    // A stream set while the trace file is open replaces it, so closing must not put the older
    // state back over it.
    vyrSetUserPrint(&world, stream, nullptr);
    EXPECT_EQ(vyrCloseTraceFile(&world), 0);
    EXPECT_EQ(vyrPrint(&world, "text"), 4);
    EXPECT_EQ(stream.text(), "text");
}

TEST_F(TraceFile, TellsWhenTextIsLost)
{
    // /dev/full opens normally but refuses writes for lack of space, which is how lost text is
    // provoked.
    if (!std::filesystem::exists("/dev/full")) GTEST_SKIP() << "needs a full disk";
    vyrSetUserPrint(&world, stream, nullptr);
    EXPECT_EQ(vyrOpenTraceFile(&world, "/dev/full"), 0);
    vyrPrint(&world, "text");
    EXPECT_EQ(vyrCloseTraceFile(&world), VYR_RC_TRACE_FILE_CLOSE);
    EXPECT_EQ(vyrCloseTraceFile(&world), 0) << "it is closed all the same";
    EXPECT_EQ(world.printStream, static_cast<FILE*>(stream));
}

// ---- Octet strings ----

TEST_F(Print, ShowsOctetsAsAddressOrText)
{
    vyrSetUserPrint(&world, stream, nullptr);
    const auto shown = [&](auto print, const char* text) {
        const std::size_t before = stream.text().size();
        print(&world, text);
        return stream.text().substr(before);
    };
    EXPECT_EQ(shown(vyrPrintOctetAsIPAddress, "'C0A80001'H"), "192.168.0.1");
    EXPECT_EQ(shown(vyrPrintOctetAsIPAddress, "'FF'H"), "255");
    // 41 and 42 are A and B; 0A is a line feed, which is not printable and shows as a question
    // mark.
    EXPECT_EQ(shown(vyrPrintOctetAsASCII, "'41420A'H"), "\"AB?\"");
    EXPECT_EQ(shown(vyrPrintOctetAsASCII, "'ffFF'H").size(), 4u) << "lower-case digits mean nothing, but harm nothing";
    // None of these holds a whole octet; a single digit such as 'A'H is half of one and shows
    // nothing.
    for (const char* const empty : {static_cast<const char*>(nullptr), "", "'", "'H", "''H", "'A'H"}) {
        EXPECT_EQ(shown(vyrPrintOctetAsIPAddress, empty), "");
        EXPECT_EQ(shown(vyrPrintOctetAsASCII, empty), "\"\"");
    }
}

TEST(CharacterClasses, AreThoseOfTheCLocale)
{
    const std::string uri = "!#$%&'()*+,-./0123456789:;=?@ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz~";
    for (int c = 0; c < 256; ++c) {
        const auto word = [](bool set, int flag) { return set ? flag : 0; };
        // The C library's own classification, bit by bit, is the measure. c stays within 0 to 255,
        // a range these functions accept.
        const int expected = word(c < 128, 0x1) | word(std::iscntrl(c), 0x2) | word(std::isdigit(c), 0x4) |
                             word(std::islower(c), 0x8) | word(std::isgraph(c), 0x10) | word(std::isprint(c), 0x20) |
                             word(std::ispunct(c), 0x40) | word(std::isspace(c), 0x80) | word(std::isupper(c), 0x100) |
                             word(std::isxdigit(c), 0x200) | word(std::isblank(c), 0x400) |
                             word(uri.find(static_cast<char>(c)) != uri.npos, 0x800);
        EXPECT_EQ(_vyrCharFlags[c], expected) << c;
    }
}

} // namespace
} // namespace vyr

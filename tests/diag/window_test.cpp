// The meaning of the trace window, with a scripted user in place of the library that draws it.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <deque>
#include <vector>

#include "diag/trace/screen.hpp"
#include "tests/diag/traced_world.hpp"
#include "tests/support/rules.hpp"

namespace vyr::test {
namespace {

using namespace diag;
using testing::ElementsAre;
using testing::IsEmpty;
using Texts = std::vector<std::string>;

// The first half is the script that a test writes, the second half what the window has done. It is
// one global object because the library consists of plain function pointers.
struct User
{
    bool hasDisplay = true;
    std::deque<Command> commands; // one for each update
    Answer answer = Answer::yes;
    std::string fileName;

    LineReader readLine = nullptr; // while the window is open
    Texts lines;
    Texts boxes;
} user;

// Stands in for the drawing library. Opening stores the reader and closing clears it, so
// user.readLine tells the tests whether a window is open.
constexpr WindowLibrary scripted{
    .open = [](LineReader readLine) { return user.hasDisplay && (user.readLine = readLine); },
    .close = [] { user.readLine = nullptr; },
    .update =
        [](std::size_t count, std::size_t firstChanged) {
            user.lines.resize(count);
            // Lines before firstChanged are not read again, so a window that names too late a line
            // leaves old text here for a test to find.
            for (std::size_t line = firstChanged; line < count; ++line) user.lines[line] = user.readLine(line);
            // A script that has run out means a user who does nothing.
            if (user.commands.empty()) return Command::none;
            const Command command = user.commands.front();
            user.commands.pop_front();
            return command;
        },
    .allowTextCommands = [](bool) {},
    .showBox =
        [](const Box& box) {
            if (!user.hasDisplay) return Answer::notShown;
            user.boxes.push_back(box.caption + std::string{": "} + box.text);
            return user.answer;
        },
    .askFileName =
        [](std::span<char> name) {
            std::snprintf(name.data(), name.size(), "%s", user.fileName.c_str());
            return user.answer;
        },
    .showAbout = [] { return user.answer; },
};

class TraceWindowMeaning : public TracedWorld
{
protected:
    TraceWindowMeaning()
    {
        // The object outlives a test, so the script and results of the previous one must go.
        user = {};
        builtInWindowLibrary = &scripted;
    }
    ~TraceWindowMeaning() override { builtInWindowLibrary = nullptr; }

    // The boxes that follow.
    Texts choose(Command command, const std::string& meanwhile = "")
    {
        // The command goes to the front, ahead of anything already scripted. Printing causes the
        // update that delivers it, even when the text is empty.
        user.commands.push_front(command);
        print(meanwhile);
        // Taking the boxes out keeps those of one choice from showing up in the next.
        return std::exchange(user.boxes, {});
    }
    Texts saveAs(const std::string& name)
    {
        user.fileName = name;
        return choose(Command::saveAs);
    }
};

TEST_F(TraceWindowMeaning, textBecomesLines)
{
    ASSERT_EQ(openWindow(), 0);
    const std::string longText(70000, 'x');
    print("a");
    EXPECT_THAT(user.lines, ElementsAre("a"));
    // 9 counts the characters printed, line ends and the carriage return included. On screen the
    // return vanishes and a tab becomes eight spaces, wherever it stands.
    EXPECT_EQ(vyrPrint(&world_, "b\n\n\t%d\t.\r\n", 7), 9);
    // The text continues no open line here, since the one before ended. A very long line must
    // arrive whole and in one piece.
    print(longText + "\n");
    print("\nend");
    EXPECT_THAT(user.lines, ElementsAre("ab", "", "        7        .", longText, "", "end"));
}

TEST_F(TraceWindowMeaning, thereIsOneWindowUntilItsWorldEnds)
{
    EXPECT_EQ(vyrOpenTraceWindow(nullptr), 6);
    ASSERT_EQ(openWindow(), 0);
    // A second window is refused both to the world that has one and to another world.
    EXPECT_EQ(vyrOpenTraceWindow(&world_), 24);
    VyrGlobal other;
    ASSERT_EQ(vyrinit(&other, &table_), 0);
    EXPECT_EQ(vyrOpenTraceWindow(&other), 24);
    print("old\n");
    vyrWterm(&world_);
    EXPECT_FALSE(user.readLine);

    ASSERT_EQ(vyrOpenTraceWindow(&other), 0);
    vyrPrint(&other, "new\n");
    // The new window starts empty, without the text of the first.
    EXPECT_THAT(user.lines, ElementsAre("new"));
    // The plain vyrterm has to close the window just as vyrWterm does.
    vyrterm(&other);
    EXPECT_FALSE(user.readLine);
    EXPECT_TRUE(std::filesystem::is_empty(folder_));
}

TEST_F(TraceWindowMeaning, saveAsCopiesWhatWasPrintedSinceReset)
{
    const std::string path = folder_ + "/saved";
    ASSERT_EQ(openWindow(), 0);
    EXPECT_THAT(saveAs(path), ElementsAre("Warning: No Trace Info Available"));
    // The text is stored before the command is handled, so the reset takes it away together with
    // the open last line.
    choose(Command::reset, "one\ntwo\nopen");
    EXPECT_THAT(user.lines, IsEmpty());
    EXPECT_THAT(saveAs(path), ElementsAre("Warning: No Trace Info Available"));

    // A tab, a very long line and a missing last line end: the file must repeat them exactly, not
    // as the window shows them.
    const std::string text = "\tfirst\n" + std::string(25000, 'x') + "\nlast";
    print(text);
    EXPECT_EQ(user.lines.size(), 3u);
    user.answer = Answer::no;
    EXPECT_THAT(saveAs(path), IsEmpty());
    user.answer = Answer::notShown;
    EXPECT_THAT(saveAs(path), ElementsAre("Error: Cannot Create a Dialog Box"));
    EXPECT_FALSE(std::filesystem::exists(path));

    user.answer = Answer::yes;
    // The percent sign must come through unchanged in the message, so the name must not serve as a
    // format.
    EXPECT_THAT(saveAs(path + "/%s"), ElementsAre("Error: Cannot Open Output File: " + path + "/%s"));
    // This Linux device can be opened but refuses what is written, which separates the two errors.
    EXPECT_THAT(saveAs("/dev/full"), ElementsAre("Error: Cannot Write Output File: /dev/full"));
    EXPECT_THAT(saveAs(path), ElementsAre("Info: File " + path + " Was Successfully Written"));
    EXPECT_EQ(contentsOf(path), text);

    // saveAs puts its own command in front, so the exit is delivered by an update during the
    // copying. No message of success may follow.
    user.commands = {Command::exit};
    EXPECT_THAT(saveAs(path), ElementsAre("Warning: Do You Really Want To Exit?")) << "in the middle of the copy";
    EXPECT_FALSE(world_.traceWindow);
}

TEST_F(TraceWindowMeaning, exitAsksOnceAndWaitsForTheWriter)
{
    const std::string question = "Warning: Do You Really Want To Exit?";
    const std::string running = "Info: Encoder/Decoder Appears To Be Running.  Please Wait Until It Exits...";
    ASSERT_EQ(openWindow(), 0);
    user.answer = Answer::no;
    EXPECT_THAT(choose(Command::exit), ElementsAre(question));
    user.answer = Answer::yes;
    // Text arrived since the last look, so a coder seems to be at work. The answer yes is noted
    // and the window stays for now.
    EXPECT_THAT(choose(Command::exit, "a\nb\n"), ElementsAre(question, running));
    EXPECT_TRUE(user.readLine);
    // Nothing was printed this time, so the exit goes through without asking again.
    EXPECT_THAT(choose(Command::exit), IsEmpty());
    EXPECT_FALSE(user.readLine);

    ASSERT_EQ(vyrOpenTraceWindow(&world_), 0);
    // A reopened window has forgotten the earlier answer and asks anew.
    EXPECT_THAT(choose(Command::exit, "a\n"), ElementsAre(question, running));
    EXPECT_THAT(choose(Command::exit, "a\n"), IsEmpty());
    EXPECT_FALSE(world_.traceWindow) << "the user insists";

    // With the window gone, printing must still reach an ordinary trace file.
    ASSERT_EQ(vyrOpenTraceFile(&world_, (folder_ + "/stream").c_str()), 0);
    print("after");
    EXPECT_EQ(contentsOf(folder_ + "/stream"), "after");
}

// A contained value is encoded by a second world, which has copies of the window and the file.
TEST_F(TraceWindowMeaning, mayGoAwayAtAnyLineOfACodersTrace)
{
    TableBuilder t;
    t.pdu(t.containing(t.octetString(), t.integer().as<std::int32_t>()).as<Contained<std::int32_t>>());
    World world(t, linkOf(rulesNamed("DER"), t));
    vyrSetEncodingFlags(&world, DEBUGPDU | AUTOMATIC_ENCDEC);
    std::int32_t number = 5;
    Contained<std::int32_t> value{};
    // The inner value is given decoded, so the encoder has to encode it itself and trace that too.
    value.decoded = &number;

    std::size_t texts = 0;
    // The display is lost one update later in each round. The loop ends when encoding finishes
    // before that command is fetched, so the queue is not empty; until then the window is gone and
    // can be opened again.
    for (; user.commands.empty(); ++texts) {
        ASSERT_EQ(vyrOpenTraceWindow(&world), 0);
        user.commands.assign(texts, Command::none);
        user.commands.push_back(Command::displayLost);
        // An OCTET STRING of three octets around the INTEGER 5, unharmed by the loss of the
        // window.
        EXPECT_EQ(world.encode(VYR_DER, value), hex("04 03 02 01 05"));
    }
    // Makes sure that the window was lost at several different points.
    EXPECT_GT(texts, 2u);
}

TEST_F(TraceWindowMeaning, aFullDiskLosesWholeTextsAndIsToldOnce)
{
    ASSERT_EQ(openWindow(), 0);
    print("one\n");
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // "one" and its line end take 4 bytes, so 2 of the next text still fit, and that half must not
    // remain. The hard limit is kept, because an ordinary process could not raise it again.
    const rlimit full{6, usual.rlim_max};
    // The signal would end the process; ignored, it leaves the write to fail with an error.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    print("two\n");
    print("three\n");
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    // Writing resumes once there is room, directly behind the last complete text.
    print("four\n");
    EXPECT_THAT(user.boxes, ElementsAre("Error: Error Writing a Temporary File"));
    EXPECT_THAT(user.lines, ElementsAre("one", "four"));
}

// It would outlive a process that ends without vyrWterm.
TEST_F(TraceWindowMeaning, theTextIsInNoFolder)
{
    ASSERT_EQ(openWindow(), 0);
    print("secret\n");
    // Checked while the window is open: the temporary file exists but has no name to be found by.
    EXPECT_TRUE(std::filesystem::is_empty(folder_));
    EXPECT_THAT(user.lines, ElementsAre("secret"));
}

TEST_F(TraceWindowMeaning, aDamagedFileIsTold)
{
    ASSERT_EQ(openWindow(), 0);
    print("one\n");
    // Empties the file behind the window's back, so the places it remembers for its lines no
    // longer exist.
    ASSERT_EQ(::ftruncate(::fileno(world_.tempTraceFile), 0), 0);
    print("two\n");
    print("three\n");
    // Two texts after the damage give one message between them, and saving adds its own.
    EXPECT_THAT(saveAs(folder_ + "/saved"),
                ElementsAre("Error: Cannot Read Temporary File", "Error: Cannot Read Tracing Info Temporary File"));
}

TEST_F(TraceWindowMeaning, withoutATemporaryFileIs27)
{
    setenv("TMPDIR", (folder_ + "/missing").c_str(), 1);
    // The last argument stands for a window of the application. The temporary file is needed in
    // that case too.
    EXPECT_EQ(vyrWinit(&world_, &table_, nullptr, this), 27);
    // A failed start must not leave the world half set up.
    EXPECT_FALSE(world_.controlTable);
    EXPECT_EQ(openWindow(), 27);
    EXPECT_EQ(std::exchange(user.boxes, {}), Texts(2, "Error: Unable To Open a Temporary File"));
    choose(Command::exit, "lost\n");
    EXPECT_FALSE(user.readLine);
}

TEST_F(TraceWindowMeaning, forTheApplicationsWindowTextIsOnlyCollected)
{
    ASSERT_EQ(vyrWinit(&world_, &table_, nullptr, this), 0);
    // The application has its own window, so a second one is refused.
    EXPECT_EQ(vyrOpenTraceWindow(&world_), 24);
    print("a\t");
    // The application may move the position while reading, and the next text must still land at
    // the end.
    std::rewind(world_.tempTraceFile);
    print("b\n");
    EXPECT_EQ(contentsOf(world_.tempTraceName), "a\tb\n");
    // This file has a name, unlike the window's own, so its owner alone may read and write it.
    EXPECT_EQ(std::filesystem::status(world_.tempTraceName).permissions(), std::filesystem::perms{0600});
    // A folder cannot be opened for writing, which gives 27 and a warning.
    EXPECT_EQ(vyrOpenTraceFile(&world_, folder_.c_str()), 27);
    EXPECT_THAT(user.boxes, ElementsAre("Warning: Unable To Open a Tracing File"));
    vyrWterm(&world_);
    EXPECT_TRUE(std::filesystem::is_empty(folder_));
}

TEST_F(TraceWindowMeaning, startUpTakesATableFromALibrary)
{
    EXPECT_EQ(vyrWinit(&world_, nullptr, "libvyr-nowhere.so", nullptr), 97);
    // The first library does not exist, while this one can be loaded but offers no control table.
    // Both give 97.
    EXPECT_EQ(vyrWinit(&world_, nullptr, "libm.so.6", nullptr), 97);
    ASSERT_EQ(vyrWinit(&world_, nullptr, "libvyr_test_plugin.so", nullptr), 0);
    EXPECT_EQ(world_.controlTable->pduCount, 3);
    EXPECT_TRUE(world_.ctModule);
    vyrWterm(&world_);
    // The end must release the library and clear what pointed into it.
    EXPECT_FALSE(world_.ctModule || world_.mmModule || world_.memMgr);
    EXPECT_THAT(user.boxes, IsEmpty());
}

TEST_F(TraceWindowMeaning, withoutADisplayBoxesAreLines)
{
    user.hasDisplay = false;
    // An outdated table is refused with 7 and a null world with 6, each with one line on the error
    // stream. That no window can be opened is told by the result 24 alone.
    const VyrControlTable outdated{.version = 14};
    testing::internal::CaptureStderr();
    EXPECT_EQ(vyrWinit(nullptr, &table_, nullptr, nullptr), 6);
    EXPECT_EQ(vyrWinit(&world_, &outdated, nullptr, this), 7);
    EXPECT_EQ(openWindow(), 24);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Error: VyrGlobal/Control Table Pointer Is NULL\nError: Cannot Initialize in Vyrinit()\n");
    EXPECT_TRUE(std::filesystem::is_empty(folder_));
}

} // namespace
} // namespace vyr::test

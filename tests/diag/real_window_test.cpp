// The window as vyrwin draws it, on a display of the test's own (Xvfb), with a user who presses real keys (xdotool).
#include <gmock/gmock.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <clocale>
#include <csignal>
#include <thread>

#include "diag/trace/screen.hpp"
#include "tests/diag/traced_world.hpp"

namespace vyr::test {
namespace {

using namespace std::chrono_literals;

// Must equal the window's title exactly, since turnTo searches for it from first to last
// character.
constexpr char mainTitle[] = "Trace Info Window";

// A process has one connection to a display, and none after it has lost that.
template <class Test>
void inOwnProcess(Test test)
{
    // Text still in the buffers would be copied by fork and printed twice.
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        // Ends a child that hangs: the signal kills it, and the parent sees a status other than 0.
        alarm(180);
        test();
        std::fflush(nullptr);
        // Leaves without the exit handlers that the child inherited from the parent, which is why
        // the output is flushed by hand. A failed expectation becomes exit code 1 and so a failure
        // in the parent.
        _exit(testing::Test::HasFailure());
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

class Display
{
public:
    Display()
    {
        int ends[2];
        if (pipe(ends) != 0) cannot("no pipe");
        server_ = fork();
        if (server_ == 0) {
            // Takes the server down with the test's process, even when that ends by _exit or a
            // signal and no destructor runs.
            prctl(PR_SET_PDEATHSIG, SIGTERM);
            const std::string descriptor = std::to_string(ends[1]);
            // With -displayfd the server picks a free display number itself and writes it to the
            // pipe, so tests running side by side don't collide.
            execlp("Xvfb", "Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", "1024x768x24", "-noreset", nullptr);
            _exit(127);
        }
        // Without this the read below would never see the end of the pipe if the server fails to
        // start.
        close(ends[1]);
        std::string name = ":";
        // The server answers with digits and a line feed: "99\n" makes ":99". A bare ":" means
        // that no number came.
        for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';) name += digit;
        close(ends[0]);
        if (name == ":") cannot("Xvfb does not start");
        setenv("DISPLAY", name.c_str(), 1);
    }
    ~Display() { end(); }

    void end()
    {
        if (server_ == 0) return;
        kill(server_, SIGTERM);
        // Sets server_ to 0, so the destructor does nothing after a test has ended the display
        // itself.
        waitpid(std::exchange(server_, 0), nullptr, 0);
    }

private:
    pid_t server_;
};

void xdotool(const std::string& arguments)
{
    // The time limit matters because a search with --sync waits until the window appears.
    if (std::system(("timeout 60 xdotool " + arguments + " >/dev/null").c_str()) == 0) return;
    ADD_FAILURE() << "xdotool " << arguments;
    std::fflush(nullptr);
    _exit(1); // the program may be waiting in a dialog
}

// Waits for a window and, as no window manager does it, gives it the keyboard.
void turnTo(const std::string& title) { xdotool("search --sync --onlyvisible --name '^" + title + "$' windowfocus --sync"); }

void press(const std::string& title, const std::string& keys)
{
    turnTo(title);
    xdotool("key --delay 60 " + keys);
}

// Leaves the dialog that reports the result open; the caller has to answer it.
void saveAs(const std::string& path)
{
    press(mainTitle, "alt+f s");
    turnTo("Trace Info File");
    xdotool("type --delay 2 '" + path + "'");
    xdotool("key Return");
}

// The program's loop runs for as long as the user does something.
template <class User, class Program>
void together(User user, Program program)
{
    // Declared before the thread, which is joined first when the function ends and so never writes
    // to a variable that is gone. The program's part stays on the calling thread.
    std::atomic<bool> done = false;
    std::jthread thread{[&] {
        user();
        done = true;
    }};
    while (!done) program();
}

class RealWindow : public TracedWorld
{
protected:
    void idle()
    {
        // Printing nothing adds no text but gives the window a chance to deal with its events.
        print("");
        std::this_thread::sleep_for(2ms);
    }
    template <class User>
    void whileIdle(User user)
    {
        together(user, [&] { idle(); });
    }
};

TEST_F(RealWindow, savesResetsAndExitsByKeys)
{
    inOwnProcess([&] {
        const Display display;
        ASSERT_EQ(openWindow(), 0);
        // Holds what could go wrong on the way to the file: a tab, a two-byte character, an octet
        // that isn't UTF-8, a line of 70000 characters and a last line without an end.
        const std::string text = "first\n\tsecond \xC3\xA9 \xFF @>\n" + std::string(70000, 'x') + "\nopen";
        print(text);
        whileIdle([&] {
            saveAs(folder_ + "/saved");
            press("Info", "Return");
            // The folder doesn't exist, so this save has to end in the Error dialog.
            saveAs(folder_ + "/missing/saved");
            press("Error", "Return");
            press(mainTitle, "Escape alt+f a");
            press("About Trace", "Escape");
            press(mainTitle, "alt+f x");
            // Answering "n" keeps the window, which is checked below by traceWindow.
            press("Warning", "n");
            press(mainTitle, "alt+f r alt+f s");
            press("Warning", "Return"); // there is no text
        });
        EXPECT_EQ(contentsOf(folder_ + "/saved"), text);
        ASSERT_TRUE(world_.traceWindow);
        print("new\n");
        // The reset has emptied the temporary file too, so just the text printed since is there.
        EXPECT_EQ(contentsOf(temporaryFile()), "new\n");

        whileIdle([&] {
            press(mainTitle, "alt+f x");
            press("Warning", "Return");
        });
        while (world_.traceWindow) idle();
        EXPECT_EQ(vyrOpenTraceWindow(&world_), 0);
    });
}

TEST_F(RealWindow, answersWhileLinesPourIn)
{
    inOwnProcess([&] {
        const Display display;
        ASSERT_EQ(openWindow(), 0);
        int lines = 0;
        const auto printLine = [&] { vyrPrint(&world_, "line %06d\n", lines++); };
        while (lines < 100000) printLine();
        together(
            [&] {
                saveAs(folder_ + "/saved");
                press("Info", "Return");
            },
            printLine);
        const std::string saved = contentsOf(folder_ + "/saved");
        EXPECT_EQ(saved.substr(99999 * 12, 12), "line 099999\n");
        // Printing went on after the save, so the temporary file may be longer but must begin with
        // the saved text.
        EXPECT_TRUE(contentsOf(temporaryFile()).starts_with(saved));
    });
}

// The window asks for the lines that it draws, which tells where it stands.
TEST_F(RealWindow, scrollsByKeysAndBar)
{
    inOwnProcess([&] {
        constexpr std::size_t count = 100000;
        // Static because the callback is a plain function pointer and can't capture.
        static std::size_t first, last;
        const Display display;
        const diag::WindowLibrary& library = *diag::windowLibrary();
        ASSERT_TRUE(library.open([](std::size_t line) {
            first = std::min(first, line);
            last = std::max(last, line);
            return std::string_view{"text"};
        }));
        const auto update = [&] {
            library.update(count, count);
            std::this_thread::sleep_for(2ms);
        };
        const auto drawnAfter = [&](const std::string& action) {
            // Starts with an empty range, so any line drawn replaces both ends. The loop after the
            // action waits for the first drawing.
            first = count;
            last = 0;
            together([&] { xdotool(action); }, update);
            while (first == count) update();
        };
        library.update(count, 0);
        together([] { turnTo(mainTitle); }, update);

        drawnAfter("key Down");
        EXPECT_EQ(first, 1u);
        const std::size_t page = last - first;
        drawnAfter("key Next");
        EXPECT_NEAR(first, 1 + page, 1);
        drawnAfter("key Prior");
        EXPECT_EQ(first, 1u);
        drawnAfter("key End");
        EXPECT_EQ(last, count - 1);
        drawnAfter("search --name '" + std::string{mainTitle} + "' windowsize %1 800 700");
        // At the end of the text a taller window must show earlier lines as well, so the range
        // grows.
        EXPECT_GT(last - first, page + 5) << "more text, no empty space below it";
        drawnAfter("search --name '" + std::string{mainTitle} + "' windowsize %1 800 520");
        drawnAfter("key End");
        drawnAfter("key Up");
        EXPECT_EQ(last, count - 2);
        drawnAfter("key Home");
        EXPECT_EQ(first, 0u);
        // A middle click at height 265 of 520 lies about halfway down the bar, so the last line
        // should be near 50000, give or take 10000.
        drawnAfter("search --name '" + std::string{mainTitle} + "' mousemove --window %1 792 265 click 2");
        EXPECT_NEAR(last, count / 2, count / 10);
    });
}

TEST_F(RealWindow, theProgramOutlivesTheDisplay)
{
    // The display goes away in four states: after a plain key, with the menu open, in the file
    // dialog and in the warning.
    for (const char* keys : {"Down", "alt+f", "alt+f s", "alt+f x"}) {
        SCOPED_TRACE(keys);
        inOwnProcess([&] {
            Display display;
            ASSERT_EQ(openWindow(), 0);
            print("text\n");
            whileIdle([&] {
                press(mainTitle, keys);
                // Lets the menu or dialog open before the display ends.
                std::this_thread::sleep_for(200ms);
                display.end();
            });
            while (world_.traceWindow) print("more\n");
            EXPECT_EQ(vyrOpenTraceWindow(&world_), 24);
            // The temporary file must go with the window, though nobody closed it.
            EXPECT_TRUE(std::filesystem::is_empty(folder_));
        });
    }
}

TEST_F(RealWindow, withoutADisplayTheProgramGoesOnInItsLocale)
{
    inOwnProcess([&] {
        unsetenv("DISPLAY");
        setenv("LC_ALL", "C.UTF-8", 1);
        ASSERT_TRUE(diag::windowLibrary());
        testing::internal::CaptureStderr();
        EXPECT_EQ(openWindow(), 24);
        EXPECT_EQ(vyrWinit(nullptr, nullptr, nullptr, nullptr), 6);
        // The whole captured text is this one line from vyrWinit, so the failed openWindow has
        // printed nothing.
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: VyrGlobal/Control Table Pointer Is NULL\n");
        // LC_ALL asks for another locale, so "C" shows that the failed attempt left the program's
        // own setting in place.
        EXPECT_STREQ(std::setlocale(LC_CTYPE, nullptr), "C");
    });
}

} // namespace
} // namespace vyr::test

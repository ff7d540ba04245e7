// vyrwin: the trace window's user interface, drawn with FLTK. This file has its entry points, and keeps FLTK from harming the
// application:
//
//  - FLTK ends the process when there is no display or the connection breaks. Here Fl::fatal throws instead, each entry
//    catches, and FLTK is left alone from then on; its objects are not even destroyed.
//  - A write to a broken connection raises SIGPIPE, which would end the process as well.
//  - Opening the display changes LC_CTYPE, even when it fails.
#include <FL/Fl.H>
#include <FL/x.H>
#include <signal.h>

#include <clocale>
#include <new>
#include <string>
#include <utility>

#include "diag/window/dialogs.hpp"
#include "diag/window/main_window.hpp"
#include "diag/window_library.hpp"
#include "vyr/base.h"

namespace vyr::diag::window {
namespace {

struct DisplayLost
{
};

bool displayIsOpen = false;
bool displayIsLost = false;
MainWindow* mainWindow = nullptr;

class Precautions
{
public:
    Precautions()
    {
        sigemptyset(&pipeSignal_);
        sigaddset(&pipeSignal_, SIGPIPE);
        pthread_sigmask(SIG_BLOCK, &pipeSignal_, &oldMask_);
    }
    ~Precautions()
    {
        constexpr timespec noWait{};
        if (displayIsLost && !sigismember(&oldMask_, SIGPIPE)) sigtimedwait(&pipeSignal_, nullptr, &noWait);
        pthread_sigmask(SIG_SETMASK, &oldMask_, nullptr);
        Fl::fatal = oldFatal_;
    }
    Precautions(const Precautions&) = delete;
    Precautions& operator=(const Precautions&) = delete;

private:
    static void fatal(const char*, ...) { throw DisplayLost{}; }

    sigset_t pipeSignal_;
    sigset_t oldMask_;
    Fl_Abort_Handler oldFatal_ = std::exchange(Fl::fatal, fatal);
};

void openDisplay()
{
    struct KeptLocale
    {
        std::string name = std::setlocale(LC_CTYPE, nullptr);
        ~KeptLocale() { std::setlocale(LC_CTYPE, name.c_str()); }
    } const locale;
    fl_open_display();
    displayIsOpen = true;
}

// The action's result; `otherwise` when FLTK can't be used.
template <class Result, class Action>
Result guarded(Result otherwise, Action action)
{
    if (displayIsLost) return otherwise;
    const Precautions precautions;
    try {
        if (!displayIsOpen) openDisplay();
        return action();
    } catch (const DisplayLost&) {
        displayIsLost = true;
    } catch (const std::bad_alloc&) { // FLTK's state is unknown after it
        displayIsLost = true;
    }
    return otherwise;
}

bool open(LineReader readLine)
{
    return guarded(false, [&] {
        mainWindow = new MainWindow{readLine};
        mainWindow->show();
        // The first lines are to be seen even if no other follows soon. A window manager may hold the window back, though.
        for (int tries = 0; tries < 20 && !mainWindow->lines().wasDrawn(); ++tries) Fl::wait(0.025);
        return true;
    });
}

void close()
{
    guarded(false, [] {
        mainWindow->hide(); // here, where it may throw, rather than in the destructor
        delete std::exchange(mainWindow, nullptr);
        Fl::flush();
        return true;
    });
}

Command update(std::size_t lineCount, std::size_t firstChanged)
{
    return guarded(Command::displayLost, [&] {
        mainWindow->lines().setLines(lineCount, firstChanged);
        Fl::check();
        return mainWindow->takeCommand();
    });
}

void allowTextCommands(bool allowed)
{
    if (!displayIsLost) mainWindow->allowTextCommands(allowed);
}

} // namespace
} // namespace vyr::diag::window

using namespace vyr::diag;

extern "C" VYR_API const WindowLibrary vyrWindowLibrary{
    .version = WindowLibrary::currentVersion,
    .open = window::open,
    .close = window::close,
    .update = window::update,
    .allowTextCommands = window::allowTextCommands,
    .showBox = [](const Box& box) { return window::guarded(Answer::notShown, [&] { return window::showBox(box); }); },
    .askFileName =
        [](std::span<char> name) { return window::guarded(Answer::notShown, [&] { return window::askFileName(name); }); },
    .showAbout = [] { return window::guarded(Answer::notShown, window::showAbout); },
};

// What vyrapi asks of the library that draws the trace window (vyrwin, in window/).
//
//     library.open(readLine);
//     while (...) {
//         ... more lines ...
//         switch (library.update(lineCount, firstChanged)) { case Command::reset: ... }
//     }
//     library.close();
//
// That library only displays and prompts. It keeps no text, and it returns the user's commands instead of calling back, so
// nothing is freed or closed beneath a running event handler. No function throws, ends the process or waits for a display.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>

namespace vyr::diag {

enum class Command
{
    none,
    saveAs,
    reset,
    exit,
    about,
    displayLost // the window is gone
};

enum class Answer
{
    yes, // also OK
    no,  // also Cancel
    notShown
};

enum class Icon
{
    none,
    stop,
    information,
    question // with the buttons Yes and No
};

struct Box
{
    const char* caption;
    const char* text;
    Icon icon;
    bool beeps;
};

// A line as it is to be drawn; valid until the next call.
using LineReader = std::string_view (*)(std::size_t line);

struct WindowLibrary
{
    static constexpr int currentVersion = 1;
    int version;

    bool (*open)(LineReader readLine);
    void (*close)();

    // Shows that there are lineCount lines, of which those from firstChanged on are new or longer, and handles the events that
    // are waiting. Fewer lines than before are a new text, shown from its top left corner.
    Command (*update)(std::size_t lineCount, std::size_t firstChanged);
    void (*allowTextCommands)(bool allowed); // Save As and Reset

    // These wait for the user, and need no open window. name holds a NUL-terminated proposal, and after yes the user's choice.
    Answer (*showBox)(const Box& box);
    Answer (*askFileName)(std::span<char> name);
    Answer (*showAbout)();
};

// The name under which the library exports its WindowLibrary.
constexpr char windowLibrarySymbol[] = "vyrWindowLibrary";

} // namespace vyr::diag

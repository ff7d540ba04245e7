// The one trace window of the process: its owner, its text and its commands.
//
// VyrGlobal.traceWindow of its owner is the address of this object, and so it is in the worlds that code contained values for
// the owner. Any other value there is a window of the application.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "diag/trace/text.hpp"
#include "diag/window_library.hpp"
#include "vyr/world.h"

namespace vyr::diag {

class Window
{
public:
    static Window& instance();

    bool isOpen() const { return owner_ != nullptr; }
    bool belongsTo(const VyrGlobal& world) const { return owner_ == &world; }

    bool open(VyrGlobal& owner);
    void useFile(std::FILE* emptyFile) { text_ = WindowText{emptyFile}; }
    void close(); // the owner loses window and temporary file

    // Stores the whole text, then lets the user act, who may close the window. False when the text could not be stored.
    bool print(std::string_view text);

private:
    static std::string_view readLine(std::size_t line);

    void answerUser(std::size_t firstChangedLine);
    void saveAs();
    void copyToFile();
    void exit();

    VyrGlobal* owner_ = nullptr;
    const WindowLibrary* library_ = nullptr;
    WindowText text_;
    std::string line_; // being drawn
    std::array<char, 261> fileName_{};
    bool writerIsIdle_ = true; // the last print brought no text
    bool exitAsked_ = false;
    bool readFailed_ = false;
    bool readFailureShown_ = false; // once per text: the repaint after the box would fail again
};

} // namespace vyr::diag

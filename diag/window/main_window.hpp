// The window itself: a menu bar above the lines of the trace.
#pragma once

#include <FL/Fl_Browser_.H>
#include <FL/Fl_Double_Window.H>
#include <FL/Fl_Menu_Bar.H>

#include <cstddef>
#include <queue>

#include "diag/window_library.hpp"

namespace vyr::diag::window {

// A browser that holds no items: it asks for a line when it draws it. An item is the line's number plus 1.
class LineView : public Fl_Browser_
{
public:
    LineView(int x, int y, int width, int height, LineReader readLine);

    void setLines(std::size_t count, std::size_t firstChanged);
    bool wasDrawn() const { return wasDrawn_; }

private:
    int handle(int event) override;
    void draw() override;
    void resize(int x, int y, int width, int height) override;
    int textHeight() const;
    int lastPosition() const { return std::max(full_height() - textHeight(), 0); }
    bool scrollByKey(int key);
    int pageLines() const;
    void updateScrollbar();

    void* itemOf(std::size_t line) const { return line < count_ ? reinterpret_cast<void*>(line + 1) : nullptr; }
    static std::size_t lineOf(void* item) { return reinterpret_cast<std::size_t>(item) - 1; }

    void* item_first() const override { return itemOf(0); }
    void* item_next(void* item) const override { return itemOf(lineOf(item) + 1); }
    void* item_prev(void* item) const override { return itemOf(lineOf(item) - 1); }
    int item_height(void*) const override { return lineHeight_; }
    int incr_height() const override { return lineHeight_; }
    int full_height() const override { return static_cast<int>(count_) * lineHeight_; }
    int item_width(void* item) const override;
    void item_draw(void* item, int x, int y, int width, int height) const override;

    LineReader readLine_;
    int lineHeight_;
    double characterWidth_;
    std::size_t count_ = 0;
    std::size_t countOfScrollbar_ = 0; // the count that the vertical scrollbar was last drawn for
    bool wasDrawn_ = false;
};

class MainWindow : public Fl_Double_Window
{
public:
    explicit MainWindow(LineReader readLine);

    LineView& lines() { return lines_; }
    Command takeCommand();
    void allowTextCommands(bool allowed);

private:
    template <Command command>
    static void choose(Fl_Widget*, void* window)
    {
        static_cast<MainWindow*>(window)->commands_.push(command);
    }

    Fl_Menu_Bar menu_;
    LineView lines_;
    std::queue<Command> commands_; // several, when the user was faster than the program
    bool allowsTextCommands_ = true;
};

} // namespace vyr::diag::window

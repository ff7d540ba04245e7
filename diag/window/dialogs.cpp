#include "diag/window/dialogs.hpp"

#include <FL/Fl.H>
#include <FL/Fl_Box.H>
#include <FL/Fl_Input.H>
#include <FL/Fl_Return_Button.H>
#include <FL/Fl_Window.H>
#include <FL/fl_ask.H>
#include <FL/fl_draw.H>

#include <algorithm>
#include <cstdio>

namespace vyr::diag::window {
namespace {

constexpr int gap = 16;
constexpr int buttonWidth = 84;
constexpr int rowHeight = 28;
constexpr int iconSize = 40;
constexpr int narrowest = 2 * buttonWidth + 5 * gap;

// A modal window with its buttons below the contents. Widgets that are made after it become its children, which it deletes.
//
// Dialogs are made with new and deleted by finish only: when the display goes away in between, their destructors must not run.
class Dialog : public Fl_Window
{
public:
    Dialog(const char* caption, int width, int contentsHeight)
        : Fl_Window{std::max(width, narrowest), contentsHeight + rowHeight + 3 * gap}
    {
        copy_label(caption);
    }

    // Enter presses the first button. Escape and the close button of the frame mean no.
    Answer ask(const char* yes, const char* no = nullptr)
    {
        const int top = h() - gap - rowHeight;
        const int left = (w() - (no ? 2 * buttonWidth + gap : buttonWidth)) / 2;
        (new Fl_Return_Button{left, top, buttonWidth, rowHeight, yes})->callback(press<Answer::yes>, this);
        if (no) (new Fl_Button{left + buttonWidth + gap, top, buttonWidth, rowHeight, no})->callback(press<Answer::no>, this);
        end();

        if (const Fl_Window* const parent = Fl::first_window()) {
            position(std::max(parent->x() + (parent->w() - w()) / 2, 0), std::max(parent->y() + (parent->h() - h()) / 3, 0));
        }
        set_modal();
        show();
        while (shown()) Fl::wait();
        return answer_;
    }

    Answer finish()
    {
        const Answer answer = answer_;
        delete this;
        Fl::flush();
        return answer;
    }

private:
    template <Answer answer>
    static void press(Fl_Widget*, void* dialog)
    {
        static_cast<Dialog*>(dialog)->answer_ = answer;
        static_cast<Dialog*>(dialog)->hide();
    }

    Answer answer_ = Answer::no;
};

// A label would take the @ in a file name for a symbol.
class PlainText : public Fl_Widget
{
public:
    PlainText(int x, int y, int width, int height, const char* text) : Fl_Widget{x, y, width, height}, text_{text} {}

private:
    void draw() override
    {
        fl_font(FL_HELVETICA, FL_NORMAL_SIZE);
        fl_color(FL_FOREGROUND_COLOR);
        fl_draw(text_, x(), y(), w(), h(), FL_ALIGN_LEFT | FL_ALIGN_WRAP, nullptr, 0);
    }

    const char* text_;
};

void addIcon(Icon icon, int top)
{
    const char* const sign = icon == Icon::stop ? "\u00D7" : icon == Icon::question ? "?" : "i";
    Fl_Box& disc = *new Fl_Box{FL_OFLAT_BOX, gap, top, iconSize, iconSize, sign};
    disc.color(icon == Icon::stop ? fl_rgb_color(0xC8, 0x28, 0x28) : fl_rgb_color(0x30, 0x70, 0xC0));
    disc.labelcolor(FL_WHITE);
    disc.labelfont(FL_HELVETICA_BOLD);
    disc.labelsize(26);
}

} // namespace

Answer showBox(const Box& box)
{
    int width = 560; // where lines wrap
    int height = 0;
    fl_font(FL_HELVETICA, FL_NORMAL_SIZE);
    fl_measure(box.text, width, height, 0);
    width += gap / 2;
    height = std::max(height, iconSize);
    const int left = box.icon == Icon::none ? gap : iconSize + 2 * gap;

    Dialog& dialog = *new Dialog{box.caption, left + width + gap, height};
    if (box.icon != Icon::none) addIcon(box.icon, gap + (height - iconSize) / 2);
    new PlainText{left, gap, width, height, box.text};
    if (box.beeps) fl_beep(FL_BEEP_ERROR);
    box.icon == Icon::question ? dialog.ask("&Yes", "&No") : dialog.ask("OK");
    return dialog.finish();
}

Answer askFileName(std::span<char> name)
{
    constexpr int width = 460;
    constexpr int labelWidth = 84;
    Dialog& dialog = *new Dialog{"Trace Info File", width, rowHeight};
    Fl_Input& input = *new Fl_Input{gap + labelWidth, gap, width - labelWidth - 2 * gap, rowHeight, "&File Name:"};
    input.maximum_size(static_cast<int>(name.size()) - 1);
    input.value(name.data());
    input.position(input.size(), 0); // selected, so that typing replaces it
    if (dialog.ask("Ok", "Cancel") == Answer::yes) std::snprintf(name.data(), name.size(), "%s", input.value());
    return dialog.finish();
}

Answer showAbout()
{
    Dialog& dialog = *new Dialog{"About Trace", narrowest, rowHeight};
    new Fl_Box{gap, gap, narrowest - 2 * gap, rowHeight, "Trace Window"};
    dialog.ask("OK");
    return dialog.finish();
}

} // namespace vyr::diag::window

/*
 * Shows a trace text that it doesn't store: the view keeps a line count and asks the reader for a
 * line when FLTK measures or draws one. setLines takes in a new count and picks a full redraw, a
 * step of the scrollbar or nothing; draw then records the count that the scrollbar shows. Menu
 * choices go the other way: callbacks push commands on a queue, and takeCommand hands them to the
 * program one per call, so no callback touches the text or closes the window.
 */
#include "diag/window/main_window.hpp"

#include <FL/Fl.H>
#include <FL/Fl_Pixmap.H>
#include <FL/Fl_RGB_Image.H>
#include <FL/fl_draw.H>
#include <FL/fl_utf8.h>

#include <algorithm>
#include <limits>
#include <string_view>

namespace vyr::diag::window {
namespace {

constexpr int firstWidth = 800;
constexpr int firstHeight = 520;
constexpr int menuHeight = 26;
constexpr int margin = 4;

// clang-format off
constexpr const char* iconPixels[] = {
    "16 16 3 1", "# c #203050", "= c #3070C0", ". c #FFFFFF",
    "################",
    "#==============#",
    "#==============#",
    "################",
    "#..............#",
    "#.#######......#",
    "#..............#",
    "#...#########..#",
    "#..............#",
    "#...######.....#",
    "#..............#",
    "#...########...#",
    "#..............#",
    "#.###..........#",
    "#..............#",
    "################",
};
// clang-format on

// What follows the first characters of a text in UTF-8. An octet that is no UTF-8 counts as a character, as FLTK draws it.
std::string_view afterCharacters(std::string_view text, int count)
{
    // A text with fewer characters than count leaves an empty rest. For an octet that starts no
    // valid sequence, fl_utf8decode sets the length to 1, so the loop still gets on.
    for (; count > 0 && !text.empty(); --count) {
        int length = 1;
        fl_utf8decode(text.data(), text.data() + text.size(), &length);
        text.remove_prefix(static_cast<std::size_t>(length));
    }
    return text;
}

} // namespace

LineView::LineView(int x, int y, int width, int height, LineReader readLine)
    : Fl_Browser_{x, y, width, height}, readLine_{readLine}
{
    end();
    box(FL_FLAT_BOX);
    color(FL_WHITE);
    has_scrollbar(BOTH_ALWAYS);
    textfont(FL_COURIER);
    textsize(13);
    // fl_height and fl_width measure the font set last, so this comes first. Both results are
    // divisors later, hence the lower limit of 1.
    fl_font(textfont(), textsize());
    lineHeight_ = std::max(fl_height(), 1);
    characterWidth_ = std::max(fl_width("0"), 1.0);
    scrollbar.linesize(lineHeight_);
    hscrollbar.linesize(static_cast<int>(characterWidth_));
}

void LineView::setLines(std::size_t count, std::size_t firstChanged)
{
    // With lines of 16 pixels this is 67108863 lines. The half of the range that is left over
    // keeps sums such as the top line plus a page from overflowing in scrollByKey. Lines beyond
    // the limit are not shown.
    const auto mostLines = static_cast<std::size_t>(std::numeric_limits<int>::max() / 2 / lineHeight_); // pixels are ints
    count = std::min(count, mostLines);
    const bool isNewText = count < count_;
    count_ = count;
    if (isNewText) new_list();

    // Drawing costs far more than printing, so lines that arrive below the page are drawn only as steps of the thumb.
    const auto lastOnPage = static_cast<std::size_t>(position() / lineHeight_ + pageLines() + 1);
    const bool hasNewLines = firstChanged < count;
    if (isNewText || (hasNewLines && firstChanged <= lastOnPage)) {
        redraw();
    } else if (!hasNewLines || count_ > countOfScrollbar_ + countOfScrollbar_ / 64) {
        // Reached when printing has paused, so that the thumb catches up, or when the count has
        // grown by more than a 64th: after a drawing at 6400 lines, the next step comes at 6501.
        updateScrollbar();
    }
}

void LineView::updateScrollbar()
{
    if (countOfScrollbar_ != count_) damage(FL_DAMAGE_EXPOSE); // draws no line
}

void LineView::draw()
{
    // The base class sets the scrollbar from the current count, so the count is recorded after it.
    // wasDrawn_ ends the wait in open().
    Fl_Browser_::draw();
    countOfScrollbar_ = count_;
    wasDrawn_ = true;
}

int LineView::handle(int event)
{
    // Accepting the focus is what makes FLTK send the keys here. A key that scrollByKey doesn't
    // know gives 0, and FLTK may then offer it elsewhere, such as to the menu.
    if (event == FL_FOCUS || event == FL_UNFOCUS) return 1;
    if (event == FL_KEYBOARD) return scrollByKey(Fl::event_key());
    // The thumb may lag behind the count, so the next event of another kind brings it up to date.
    updateScrollbar();
    return Fl_Browser_::handle(event);
}

// At the end of the text, a taller window shows more of what comes before it.
void LineView::resize(int x, int y, int width, int height)
{
    // With 100 lines of 16 pixels and a text area that grows from 320 to 480, the last position
    // falls from 1280 to 1120, and the view moves back to it.
    Fl_Browser_::resize(x, y, width, height);
    if (position() > lastPosition()) position(lastPosition());
}

int LineView::textHeight() const
{
    int x, y, width, height;
    bbox(x, y, width, height);
    return height;
}

// At least 1, so that the page keys still move a view that is lower than one line.
int LineView::pageLines() const { return std::max(textHeight() / lineHeight_, 1); }

bool LineView::scrollByKey(int key)
{
    int x, y, width, height;
    bbox(x, y, width, height);
    const auto scrollTo = [&](int line) {
        position(std::clamp(line * lineHeight_, 0, lastPosition()));
        return true;
    };
    const auto panBy = [&](int characters) {
        const int wanted = hposition() + static_cast<int>(characters * characterWidth_);
        // full_width may be less than the view's width; the inner max keeps the upper bound from
        // falling below 0, which clamp doesn't allow.
        hposition(std::clamp(wanted, 0, std::max(full_width() - width, 0)));
        return true;
    };
    // Rounds down to a whole line: at position 40 with lines of 16 pixels the top line is 2, so Up
    // goes to 16 and Down to 48.
    const int topLine = position() / lineHeight_;
    switch (key) {
        case FL_Up: return scrollTo(topLine - 1);
        case FL_Down: return scrollTo(topLine + 1);
        case FL_Page_Up: return scrollTo(topLine - pageLines());
        case FL_Page_Down: return scrollTo(topLine + pageLines());
        case FL_Home: return scrollTo(0);
        case FL_End: return scrollTo(static_cast<int>(count_));
        case FL_Left: return panBy(-8);
        case FL_Right: return panBy(8);
        default: return false;
    }
}

int LineView::item_width(void* item) const
{
    // Counting characters is enough because the font has a fixed pitch: 100 characters of 7.8
    // pixels give 780, plus 8 for the margins.
    const std::string_view line = readLine_(lineOf(item));
    const int characters = fl_utf_nb_char(reinterpret_cast<const unsigned char*>(line.data()), static_cast<int>(line.size()));
    return static_cast<int>(characters * characterWidth_) + 2 * margin;
}

// Only the visible characters are drawn: the display's coordinates have 16 bits.
void LineView::item_draw(void* item, int x, int y, int, int height) const
{
    // At hposition 404 with characters 8 pixels wide, 50 are skipped. FLTK passes an x already
    // moved left by 404, so adding the margin and 50 * 8 puts the first one drawn at the view's
    // left edge.
    const int skipped = static_cast<int>(std::max(hposition() - margin, 0) / characterWidth_);
    std::string_view visible = afterCharacters(readLine_(lineOf(item)), skipped);
    // Cuts off what follows the characters that fit. The 2 extra ones cover those partly visible
    // at either edge.
    visible.remove_suffix(afterCharacters(visible, static_cast<int>(w() / characterWidth_) + 2).size());
    fl_font(textfont(), textsize());
    fl_color(FL_BLACK);
    const int left = x + margin + static_cast<int>(skipped * characterWidth_);
    fl_draw(visible.data(), static_cast<int>(visible.size()), left, y + height - fl_descent());
}

MainWindow::MainWindow(LineReader readLine)
    : Fl_Double_Window{firstWidth, firstHeight, "Trace Info Window"},
      menu_{0, 0, firstWidth, menuHeight},
      lines_{0, menuHeight, firstWidth, firstHeight - menuHeight, readLine}
{
    // The window has been the current group since its base constructor ran, which made the menu
    // and the view its children. Widgets made later must not join them.
    end();
    menu_.box(FL_THIN_UP_BOX);
    menu_.add("&File/&Save As...", 0, choose<Command::saveAs>, this);
    menu_.add("&File/&Reset", 0, choose<Command::reset>, this);
    menu_.add("&File/E&xit", 0, choose<Command::exit>, this);
    menu_.add("&File/&About Trace...", 0, choose<Command::about>, this);

    // FLTK calls this for the close button of the frame, and for Escape.
    callback([](Fl_Widget* window, void*) {
        // Escape is ignored. The cast to MainWindow comes before the conversion to void*, because
        // choose casts straight back to that type.
        if (Fl::event() == FL_CLOSE) choose<Command::exit>(window, static_cast<MainWindow*>(window));
    });
    // The lines take up a change of size, while the menu bar keeps its height.
    resizable(lines_);
    size_range(200, 100);
    xclass("TraceWClass");
    const Fl_Pixmap pixels{iconPixels};
    const Fl_RGB_Image image{&pixels};
    icon(&image);
    lines_.take_focus();
}

Command MainWindow::takeCommand()
{
    if (commands_.empty()) return Command::none;
    const Command command = commands_.front();
    // A command that isn't allowed now stays at the front, and later ones wait behind it, so the
    // user's order is kept.
    if (!allowsTextCommands_ && (command == Command::saveAs || command == Command::reset)) return Command::none;
    commands_.pop();
    return command;
}

void MainWindow::allowTextCommands(bool allowed)
{
    // The flag holds back commands that were queued before the menu items became inactive; the
    // loop finds those items by the callbacks they were added with.
    allowsTextCommands_ = allowed;
    for (Fl_Callback* const action : {choose<Command::saveAs>, choose<Command::reset>})
        menu_.mode(menu_.find_index(action), allowed ? 0 : FL_MENU_INACTIVE);
}

} // namespace vyr::diag::window

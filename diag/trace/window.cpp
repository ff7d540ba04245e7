/*
 * Connects the traced world, its stored text and the window library. The window has no event loop
 * of its own here: print() stores text and then calls answerUser(), which reports the changed
 * lines and carries out the command that comes back. The library fetches lines through readLine().
 * Since a command may close the window, code that has called answerUser() must check isOpen()
 * before it touches the owner or the text again.
 */
#include "diag/trace/window.hpp"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <new>
#include <utility>

#include "core/world/life.hpp"
#include "diag/trace/screen.hpp"
#include "platform/file.hpp"

namespace vyr::diag {
namespace {

bool confirmed(Answer dialog)
{
    if (dialog == Answer::notShown) showError("Cannot Create a Dialog Box");
    return dialog == Answer::yes;
}

} // namespace

// Never destroyed: a world may be ended by the destructor of one of the application's static objects.
Window& Window::instance()
{
    // A union doesn't destroy its members by itself, so the empty destructor leaves the window
    // usable during the exit of the process.
    static union Lasting
    {
        ~Lasting() {}
        Window window{};
    } lasting;
    return lasting.window;
}

bool Window::open(VyrGlobal& owner)
{
    if (isOpen()) return false;
    library_ = windowLibrary();
    if (!library_ || !library_->open(readLine)) return false;
    owner_ = &owner;
    owner.traceWindow = this;
    // These would otherwise carry over from the previous owner.
    exitAsked_ = readFailed_ = readFailureShown_ = false;
    return true;
}

void Window::close()
{
    // Needs an open window. The library goes first because it draws from text_, and text_ lets go
    // of the file before removeTemporaryTrace() ends it.
    library_->close();
    text_ = {};
    line_.clear();
    line_.shrink_to_fit();
    removeTemporaryTrace(*owner_);
    std::exchange(owner_, nullptr)->traceWindow = nullptr;
}

bool Window::print(std::string_view text)
{
    // An unfinished last line changes with new text: of 3 lines with the last one open, drawing
    // restarts at index 2. Empty text changes nothing.
    const std::size_t firstChanged = text.empty() ? text_.lineCount() : text_.finishedLines();
    const bool stored = text_.append(text);
    writerIsIdle_ = text.empty();
    answerUser(firstChanged);
    return stored;
}

std::string_view Window::readLine(std::size_t line)
{
    Window& window = instance();
    std::optional<std::string> shown = window.text_.shownLine(line);
    window.readFailed_ |= !shown;
    // The returned view points into line_, so it is valid until the next call.
    window.line_ = std::move(shown).value_or(std::string{});
    return window.line_;
}

void Window::answerUser(std::size_t firstChangedLine)
{
    switch (library_->update(text_.lineCount(), firstChangedLine)) {
        case Command::none: break;
        case Command::saveAs: return saveAs();
        case Command::reset:
            text_.clear();
            readFailed_ = readFailureShown_ = false;
            return answerUser(0);
        case Command::exit: return exit();
        case Command::about: confirmed(library_->showAbout()); break;
        case Command::displayLost: return close();
    }
    // Not reached after closing, since those cases return.
    if (readFailed_ && !std::exchange(readFailureShown_, true)) showError("Cannot Read Temporary File");
}

void Window::saveAs()
{
    if (text_.size() == 0) {
        showBox({"Warning", "No Trace Info Available", Icon::none, true});
        return;
    }
    // copyToFile() takes commands between chunks, and its offsets rely on the text not shrinking
    // meanwhile.
    library_->allowTextCommands(false);
    if (confirmed(library_->askFileName(fileName_))) copyToFile();
    if (isOpen()) library_->allowTextCommands(true);
}

// Handles the window's events between chunks, so the user may close it meanwhile.
void Window::copyToFile()
{
    constexpr std::size_t partSize = 10000;
    char message[64 + sizeof fileName_];
    const auto withName = [&](const char* before, const char* after = "") {
        std::snprintf(message, sizeof message, "%s%s%s", before, fileName_.data(), after);
        return message;
    };

    const std::unique_ptr<char[]> buffer{new (std::nothrow) char[partSize]};
    if (!buffer) return showError("Cannot Allocate Memory");
    platform::File file = platform::File::toWrite(fileName_.data());
    if (!file) return showError(withName("Cannot Open Output File: "));

    bool written = true;
    // A text of 25000 bytes is written as 10000, 10000 and 5000. The user is answered before each
    // chunk but the first.
    for (std::uint64_t offset = 0; written && offset < text_.size(); offset += partSize) {
        if (offset != 0) answerUser(text_.lineCount());
        if (!isOpen()) return;
        const auto count = static_cast<std::size_t>(std::min<std::uint64_t>(partSize, text_.size() - offset));
        if (!text_.read(offset, {buffer.get(), count})) return showError("Cannot Read Tracing Info Temporary File");
        written = file.write({reinterpret_cast<const unsigned char*>(buffer.get()), count});
    }
    // close() is checked as well, because buffered octets may fail to reach the disk that late.
    if (!written || !file.close()) return showError(withName("Cannot Write Output File: "));
    showBox({"Info", withName("File ", " Was Successfully Written"), Icon::information});
}

void Window::exit()
{
    if (exitAsked_) return close(); // the user insists
    // A question that can't be shown counts as consent.
    if (showBox({"Warning", "Do You Really Want To Exit?", Icon::question, true}) == Answer::no) return;
    // While a coder seems to be running, the first request just sets exitAsked_, and the next one
    // closes without asking.
    if (writerIsIdle_ || text_.lineCount() == 0) return close();
    showBox({"Info", "Encoder/Decoder Appears To Be Running.  Please Wait Until It Exits...", Icon::information});
    exitAsked_ = true;
}

} // namespace vyr::diag

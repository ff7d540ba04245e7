/*
 * Keeps the text in a file and an index of line starts in memory. append() writes the file first
 * and then extends the index, undoing both on failure, so that size_, the index and the file
 * agree; shownLine() relies on this to find a line by two neighbouring starts.
 */
#include "diag/trace/text.hpp"

#include <algorithm>
#include <new>

#include "diag/trace/screen.hpp"
#include "platform/temporary_file.hpp"

namespace vyr::diag {

bool appendToFile(std::FILE* file, std::string_view text)
{
    // The stream's error mark remembers that a box was shown. A successful write leaves it
    // cleared, so the next failure is shown again.
    const bool failedBefore = std::ferror(file);
    std::clearerr(file);
    if (std::fwrite(text.data(), 1, text.size(), file) == text.size() && std::fflush(file) == 0) return true;
    if (!failedBefore) showError("Error Writing a Temporary File");
    return false;
}

bool WindowText::append(std::string_view text)
{
    if (text.empty()) return true;
    if (!appendToFile(file_, text)) {
        // Part of the text may have been written; cutting at size_ removes it.
        platform::cutOff(file_, size_);
        return false;
    }
    const std::size_t linesBefore = lineCount();
    try {
        if (!lastLineIsOpen_) lineStarts_.push_back(size_);
        // With size_ 10, "ab\ncd\n" adds the starts 10 and 13. The final line end adds none: its
        // successor starts with the next text.
        for (std::size_t end = text.find('\n'); end < text.size() - 1; end = text.find('\n', end + 1))
            lineStarts_.push_back(size_ + end + 1);
    } catch (const std::bad_alloc&) {
        lineStarts_.resize(linesBefore);
        platform::cutOff(file_, size_);
        showError("Unable To Alocate a Memory Block");
        return false;
    }
    size_ += text.size();
    lastLineIsOpen_ = text.back() != '\n';
    return true;
}

void WindowText::clear()
{
    // If the file can't be cut, the text and its index stay as they were.
    if (size_ != 0 && platform::cutOff(file_, 0)) *this = WindowText{file_};
}

bool WindowText::read(std::uint64_t offset, std::span<char> room) const { return platform::readAt(file_, offset, room); }

std::optional<std::string> WindowText::shownLine(std::size_t line) const
try {
    constexpr std::size_t blanksForTab = 8;
    constexpr std::uint64_t longestShown = 1 << 20; // a line is read at each repaint; Save As has all of it
    if (line >= lineCount()) return "";

    // The last line has no successor and ends with the text.
    const std::uint64_t end = line + 1 < lineCount() ? lineStarts_[line + 1] : size_;
    std::string octets(static_cast<std::size_t>(std::min(end - lineStarts_[line], longestShown)), '\0');
    if (!read(lineStarts_[line], octets)) return std::nullopt;
    while (octets.ends_with('\n') || octets.ends_with('\r')) octets.pop_back();

    std::string shown;
    for (const char c : octets) c == '\t' ? shown.append(blanksForTab, ' ') : shown.append(1, c);
    return shown;
} catch (const std::bad_alloc&) {
    return std::nullopt;
}

} // namespace vyr::diag

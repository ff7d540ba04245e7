// The text of the trace window. It lies in the world's temporary file; only where its lines start is kept in memory.
#pragma once

#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::diag {

// On failure shows a message box and returns false. Consecutive failures get one box: a full disk fails every print.
bool appendToFile(std::FILE* file, std::string_view text);

class WindowText
{
public:
    WindowText() = default;
    explicit WindowText(std::FILE* emptyFile) : file_{emptyFile} {}

    // Appends all of the text or none. On failure shows a message box and returns false.
    bool append(std::string_view text);
    void clear();

    std::uint64_t size() const { return size_; }
    std::size_t lineCount() const { return lineStarts_.size(); }
    std::size_t finishedLines() const { return lineCount() - lastLineIsOpen_; }

    bool read(std::uint64_t offset, std::span<char> room) const;

    // Without its line end, and with 8 blanks for each TAB. Nothing when it can't be read.
    std::optional<std::string> shownLine(std::size_t line) const;

private:
    std::FILE* file_ = nullptr;
    std::uint64_t size_ = 0;
    std::vector<std::uint64_t> lineStarts_;
    bool lastLineIsOpen_ = false; // the next text continues it
};

} // namespace vyr::diag

// printf formatting into memory, for the print streams.
#pragma once

#include <cstdarg>
#include <cstdio>
#include <memory>
#include <new>

namespace vyr {

// Formats a text in memory. Streams are given only finished text: a bad pointer in a printed value may end the call in the
// middle of formatting, and a stream that vprintf was writing to would stay locked.
class FormattedText
{
public:
    FormattedText(const char* format, std::va_list arguments)
    {
        std::va_list again;
        va_copy(again, arguments);
        length_ = std::vsnprintf(room_, sizeof room_, format, arguments);
        if (length_ >= static_cast<int>(sizeof room_)) {
            const std::size_t size = static_cast<std::size_t>(length_) + 1;
            long_.reset(new (std::nothrow) char[size]);
            length_ = long_ ? std::vsnprintf(long_.get(), size, format, again) : -1;
        }
        va_end(again);
    }

    const char* get() const { return long_ ? long_.get() : room_; }
    int length() const { return length_; } // negative: there is no text

private:
    char room_[1024];
    std::unique_ptr<char[]> long_;
    int length_;
};

} // namespace vyr

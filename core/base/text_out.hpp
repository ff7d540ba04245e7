// Writes text into a buffer of fixed size. What does not fit is dropped and counted; the text always ends with a NUL.
//
// Allocates nothing and uses no locale, so it may also run in a signal handler.
#pragma once

#include <algorithm>
#include <charconv>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>

namespace vyr {

class TextOut
{
public:
    explicit TextOut(std::span<char> room) : begin_{room.data()}, end_{room.data()}, limit_{room.data() + room.size() - 1}
    {
        *end_ = '\0';
    }

    TextOut& operator<<(std::string_view text)
    {
        const std::size_t fits = std::min(text.size(), this->room());
        text.copy(end_, fits);
        advance(fits);
        missing_ += text.size() - fits;
        return *this;
    }
    TextOut& operator<<(char character) { return *this << std::string_view{&character, 1}; }
    template <std::integral Number>
    TextOut& operator<<(Number number)
    {
        return this->number(number, 10);
    }
    template <std::integral Number>
    TextOut& number(Number number, int base)
    {
        char digits[66];
        return *this << std::string_view{digits, std::to_chars(digits, digits + sizeof digits, number, base).ptr};
    }

    TextOut& fill(char character, std::size_t count)
    {
        const std::size_t fits = std::min(count, room());
        std::memset(end_, character, fits);
        advance(fits);
        missing_ += count - fits;
        return *this;
    }
    // A decimal number, with zeros before it when it has less than width digits.
    TextOut& padded(std::uint32_t number, std::size_t width)
    {
        char digits[10];
        const std::string_view text{digits, std::to_chars(digits, digits + sizeof digits, number).ptr};
        return fill('0', width - std::min(width, text.size())) << text;
    }

    std::size_t size() const { return static_cast<std::size_t>(end_ - begin_); }
    std::size_t room() const { return static_cast<std::size_t>(limit_ - end_); }
    bool cut() const { return missing_ > 0; }
    std::size_t missing() const { return missing_; } // characters that did not fit
    std::string_view text() const { return {begin_, size()}; }

    // Truncates the text to an earlier size().
    void shorten(std::size_t size)
    {
        end_ = begin_ + size;
        *end_ = '\0';
        missing_ = 0;
    }

private:
    void advance(std::size_t count)
    {
        end_ += count;
        *end_ = '\0';
    }

    char* begin_;
    char* end_;
    char* limit_;
    std::size_t missing_ = 0;
};

} // namespace vyr

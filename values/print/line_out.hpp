// Buffers the value printer's text for vyrPrint, line by line: the application's print routines get whole lines, and a stream
// is not written to for every word.
//
//     LineOut out{world};
//     out << "{ " << number << " }";
//     out.endLine();                     // or flush(): what is not flushed is lost
#pragma once

#include <array>
#include <charconv>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <string_view>

#include "core/base/text_out.hpp"
#include "vyr/print.h"

namespace vyr {

// For a parameter `most`: no limit on the characters of a text.
inline constexpr std::uint64_t noLimit = std::numeric_limits<std::uint64_t>::max();

class LineOut
{
public:
    explicit LineOut(VyrGlobal& world) : world_{&world} {}
    explicit LineOut(TextOut& target) : target_{&target} {} // in place of vyrPrint
    LineOut(const LineOut&) = delete;
    LineOut& operator=(const LineOut&) = delete;

    LineOut& operator<<(std::string_view text)
    {
        while (text.size() > line_.room()) {
            const std::size_t fits = line_.room();
            line_ << text.substr(0, fits);
            text.remove_prefix(fits);
            flush();
        }
        line_ << text;
        return *this;
    }
    LineOut& operator<<(char character) { return *this << std::string_view{&character, 1}; }
    template <std::integral Number>
    LineOut& operator<<(Number number)
    {
        char digits[24];
        return *this << std::string_view{digits, std::to_chars(digits, std::end(digits), number).ptr};
    }

    void endLine()
    {
        *this << '\n';
        flush();
    }

    // After a failure in a print routine the rest is dropped.
    void flush()
    {
        if (line_.size() == 0 || isFlushing_) return;
        isFlushing_ = true;
        if (target_)
            *target_ << line_.text();
        else
            vyrPrint(world_, "%s", room_.data());
        isFlushing_ = false;
        line_.shorten(0);
    }

private:
    VyrGlobal* world_ = nullptr;
    TextOut* target_ = nullptr;
    std::array<char, 1000> room_{}; // zeros, so that the text ends wherever a memory fault stopped the writing
    TextOut line_{room_};
    bool isFlushing_ = false;
};

} // namespace vyr

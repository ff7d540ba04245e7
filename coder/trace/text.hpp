// The contents of a value as traces show them.
//
//     TraceText text{world};
//     text.hex(octets)                 0x0a1b
//     text.quoted("Smith")             "Smith"
//
// Long contents are cut and end with " ...": after VyrGlobal.traceLimit characters, unless that is 0, and where the room ends.
// The room grows as needed unless VyrGlobal.blockSize limits the blocks that may be taken; VyrGlobal.traceCapacity tells it.
//
// A text is good until the next one is written. Its memory ends with the call.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/base/text_out.hpp"
#include "core/model/arcs.hpp"
#include "vyr/world.h"

namespace vyr {

class TraceText
{
public:
    using Octets = std::span<const std::uint8_t>;

    explicit TraceText(VyrGlobal& world);
    TraceText(const TraceText&) = delete;
    TraceText& operator=(const TraceText&) = delete;

    template <std::integral Number>
    const char* number(Number number)
    {
        return (out() << number).text().data();
    }

    // A text of ours.
    const char* plain(std::string_view text);

    // In quotes, with a question mark for each character that can't be printed.
    const char* quoted(std::string_view text);

    // width: octets that are cut or shown together.
    const char* hex(Octets octets, std::size_t width = 1);

    // Characters of width octets in the machine's order, shown with the most significant octet first.
    const char* characters(const void* characters, std::size_t count, std::size_t width);

    // { 1 2 840 }, no more than 20 arcs of it.
    const char* arcs(Arcs arcs);

    // The same from contents octets, with all arcs that there is room for. What is no identifier is shown in hexadecimal.
    const char* identifier(Octets contents, bool isRelative);

    // 10 * 2^-3. mantissa: any number of octets, most significant first.
    const char* real(bool isNegative, Octets mantissa, std::int64_t exponent);
    const char* real(double number); // finite

private:
    static constexpr std::size_t smallest = 40;

    struct Shown
    {
        std::size_t count;
        bool isCut;
    };
    // How many of count units of width characters are shown, when around characters stand around them.
    Shown fit(std::size_t count, std::size_t width, std::size_t around);

    bool reserve(std::uint64_t characters);
    void takeBlock(std::size_t characters);
    TextOut out() const { return TextOut{{room_, world_.traceCapacity + 1}}; }

    VyrGlobal& world_;
    void* block_ = nullptr;
    std::array<char, smallest + 1> area_;
    char* room_ = area_.data();
};

} // namespace vyr

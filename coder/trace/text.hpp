// The contents of a value as traces show them.
//
//     TraceText text{world};
//     text.hex(octets)                 0x0a1b
//     text.quoted("Smith")             "Smith"
//
// Long contents are cut and end with " ...": after VyrGlobal.traceLimit characters (unless 0), or where the buffer ends.
// The buffer grows as needed unless VyrGlobal.blockSize limits allocations; VyrGlobal.traceCapacity is its size.
//
// A text is valid until the next one is written. Its memory is freed with the call.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "core/base/octets.hpp"
#include "core/base/text_out.hpp"
#include "core/model/arcs.hpp"
#include "vyr/world.h"

namespace vyr {

class TraceText
{
public:
    explicit TraceText(VyrGlobal& world);
    TraceText(const TraceText&) = delete;
    TraceText& operator=(const TraceText&) = delete;

    template <std::integral Number>
    const char* number(Number number)
    {
        return (out() << number).text().data();
    }

    // Unquoted and unfiltered: for texts that the library made itself.
    const char* plain(std::string_view text);

    // In quotes, with a question mark for each character that can't be printed.
    const char* quoted(std::string_view text);

    // width: the text is cut only at multiples of this many octets.
    const char* hex(Octets octets, std::size_t width = 1);

    // Characters of width octets in the machine's order, shown with the most significant octet first.
    const char* characters(const void* characters, std::size_t count, std::size_t width);

    // { 1 2 840 }; at most 20 arcs.
    const char* arcs(Arcs arcs);

    // Like arcs, but from contents octets and with all its arcs as long as the buffer may grow. Malformed contents are shown in
    // hexadecimal.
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
    // How many of `count` units, of `width` characters each, can be shown when `around` more characters enclose them.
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

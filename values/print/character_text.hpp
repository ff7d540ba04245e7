// Character strings in value notation (X.680 41). Quotation marks are doubled. Characters that can't be shown become numbers:
// {0, 13} in types of 8-bit characters, {0, 0, 38, 58} in the others.
//
//     "plain"      {0, 7}      {"two", {0, 13}, {0, 10}, "lines"}
//
//     writeCharacters(out, {pieces, Coding::octets}, {.most = limit});
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>

#include "core/model/pieces.hpp"
#include "values/print/line_out.hpp"

namespace vyr {

// Some consecutive pieces of a string.
struct PieceRun
{
    auto begin() const { return first; }
    std::default_sentinel_t end() const { return {}; }

    std::counted_iterator<Pieces::Iterator> first; // counts the pieces
};

enum class Coding : std::uint8_t
{
    octets = 1,
    characters2 = 2,
    characters4 = 4,
    utf8
};
Coding codingOf(const VyrTypeEntry& characterString);

// Reads characters one by one, over the ends of pieces.
class CharacterReader
{
public:
    CharacterReader(PieceRun pieces, Coding coding) : pieces_{pieces}, coding_{coding} {}

    // The next character. None at the end, and where UTF-8 is malformed.
    std::optional<std::uint32_t> next();
    bool malformed() const { return malformed_; }

    PieceRun pieces() const { return pieces_; }
    Coding coding() const { return coding_; }

private:
    std::optional<std::uint8_t> octet();

    PieceRun pieces_; // still to come
    Octets octets_;
    Coding coding_;
    bool malformed_ = false;
};

struct PrintStyle
{
    std::string_view comma = ", ";
    bool showsAll = false;        // no character becomes a number
    std::uint64_t most = noLimit; // columns; then "..." instead
};

// A string that is malformed becomes hexadecimal.
void writeCharacters(LineOut& out, const CharacterReader& string, const PrintStyle& style);

} // namespace vyr

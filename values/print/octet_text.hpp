// Octets and bits in value notation: '01ABFF'H, '10110010 01'B.
//
//     HexText text{out, shownDigits};
//     for (const Piece piece : Pieces{string}) text.add({piece.data, piece.units});
//     text.end();
#pragma once

#include <cstdint>

#include "core/base/octets.hpp"
#include "values/print/line_out.hpp"

namespace vyr {

// The text of a whole string, added in pieces. After `most` digits it ends with " ...".
class HexText
{
public:
    HexText(LineOut& out, std::uint64_t most) : out_{out}, left_{most} { out << '\''; }
    void add(Octets octets);
    void end() { out_ << "'H"; }

private:
    LineOut& out_;
    std::uint64_t left_;
    bool isCut_ = false;
};

class BitText
{
public:
    BitText(LineOut& out, std::uint64_t most) : out_{out}, most_{most} { out << '\''; }
    void add(const std::uint8_t* octets, std::uint64_t bits);
    void end() { out_ << "'B"; }

private:
    LineOut& out_;
    std::uint64_t most_;
    std::uint64_t count_ = 0;
    bool isCut_ = false;
};

// A text of one piece, cut between octets.
inline void writeHex(LineOut& out, Octets octets, std::uint64_t most = noLimit)
{
    HexText text{out, most / 2 * 2};
    text.add(octets);
    text.end();
}

inline bool bitAt(const std::uint8_t* octets, std::uint64_t bit) { return octets[bit / 8] >> (7 - bit % 8) & 1; }

} // namespace vyr

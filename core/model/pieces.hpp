// Any string as a sequence of pieces, whatever its form: in place, behind a pointer, ended by a NUL, in linked segments.
//
//     for (const Piece piece : Pieces{value}) write(piece.data, piece.units);
//
// A string that is not segmented is one piece, also when it is empty. Units are what the kind counts: kindInfo(...).unit.
#pragma once

#include <array>
#include <cstdint>
#include <iterator>

#include "core/model/value.hpp"

namespace vyr {

struct Piece
{
    const std::uint8_t* data; // nullptr: the value holds a NULL pointer, whatever units says
    std::uint64_t units;
    const std::uint8_t* pointer; // where the pointer to data stands in the value, for marked objects; else nullptr
};

class Pieces
{
public:
    explicit Pieces(const Value& value);
    Pieces(const Pieces&) = delete;
    Pieces& operator=(const Pieces&) = delete;

    class Iterator
    {
    public:
        using value_type = Piece;
        using difference_type = std::ptrdiff_t;

        const Piece& operator*() const { return piece_; }
        const Piece* operator->() const { return &piece_; }
        Iterator& operator++();
        void operator++(int) { ++*this; }
        friend bool operator==(const Iterator& iterator, std::default_sentinel_t) { return iterator.done_; }

    private:
        friend Pieces;
        const Value* value_ = nullptr; // set for segmented strings
        const std::uint8_t* node_ = nullptr;
        Piece piece_{};
        bool done_ = false;
    };

    Iterator begin() const;
    std::default_sentinel_t end() const { return {}; }

    // Units of all pieces.
    std::uint64_t total() const;

private:
    Value value_;
    std::array<std::uint8_t, 8> integerBits_{}; // a BIT STRING held in an integer, first bit first
};

// Octets that a number of units takes.
constexpr std::uint64_t octetsOf(Unit unit, std::uint64_t units)
{
    switch (unit) {
        case Unit::bit: return units / 8 + (units % 8 != 0);
        case Unit::character2: return units * 2;
        case Unit::character4: return units * 4;
        default: return units;
    }
}

} // namespace vyr

// Any string as a sequence of pieces, whatever its form: in place, behind a pointer, ended by a NUL, in linked segments.
//
//     for (const Piece piece : Pieces{value}) write(piece.data, piece.units);
//
// A string that is not segmented is one piece, also when it is empty. Units are what the kind counts: kindInfo(...).unit.
//
// Where the form is already known, onlyPiece(value, Form::pointer) is the fast way to the same piece.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <iterator>

#include "core/base/octets.hpp"
#include "core/model/held_data.hpp"
#include "core/model/nodes.hpp"

namespace vyr {

struct Piece
{
    const std::uint8_t* data;
    std::uint64_t units;  // that can be read at data
    std::uint64_t length; // as the value states it: more than units when the data are missing, in a file, or too long
    const std::uint8_t* held = nullptr; // the pointer to the data as the value holds it; nullptr for data in place
    VyrObjectKind object = VYR_OBJECT_NONE;

    // Of a string that counts in octets.
    Octets octets() const { return {data, static_cast<std::size_t>(units)}; }

    // The value states a length, but its pointer is NULL.
    bool missing() const { return !data && length != 0 && object == VYR_OBJECT_NONE; }
};

namespace detail {

// start: the value, or one segment of it after its links. dataAt: offset of the data or their pointer from there.
inline Piece readPiece(const Value& string, Form form, const std::uint8_t* start, std::size_t dataAt, std::uint64_t room)
{
    const VyrTypeEntry& type = string.type;
    switch (form) {
        case Form::varying: {
            const std::uint64_t length = loadUnsigned(start, type.lenWidth);
            return {start + dataAt, checkedUnits(string.world, length < room ? length : room), length};
        }
        case Form::pointer: {
            const std::uint64_t length = checkedUnits(string.world, loadUnsigned(start, type.lenWidth));
            const std::uint8_t* const pointer = loadPointer(start + dataAt);
            if (length == 0) return {pointer, 0, 0, pointer};
            if (memory::plainHandles(string.world) && !(type.flags & VYR_TYPE_OBJECT_HANDLE)) // the usual case
                return {pointer, pointer ? length : 0, length, pointer};
            const HeldData held = heldData(string, pointer, octetsOf(string.kind().unit, length));
            return {held.data, held.data ? length : 0, length, pointer, held.object};
        }
        case Form::text: {
            const auto* const text = reinterpret_cast<const char*>(start + dataAt);
            const std::size_t length = room == UINT64_MAX || room == 0 ? std::strlen(text) : strnlen(text, room);
            return {start + dataAt, length, length};
        }
        default: {
            const std::uint64_t length = type.bound > 0 ? type.bound : 0;
            return {start, length, length};
        }
    }
}

} // namespace detail

// The piece of a string that is not segmented and whose bits don't lie in an integer.
inline Piece onlyPiece(const Value& string, Form form)
{
    return detail::readPiece(string, form, string.at, form == Form::text ? 0 : string.type.dataOffset,
                             roomInPlace(string.type));
}

// The octets of a BIT STRING that is held in an integer, the first bit in the top of the first octet.
std::array<std::uint8_t, 8> bitsOfInteger(const Value& bitString);

class Pieces
{
public:
    explicit Pieces(const Value& string, Order order = Order::forward)
        : string_{string}, form_{formOf(string.type)}, order_{order}, links_{linkOctets(string.world, string.type)}
    {
        if (string.type.kind == VYR_KIND_BIT_STRING_INT && string) integerBits_ = bitsOfInteger(string);
        if (links_ != 0 && order == Order::backward) pushNodes(string_, nodeSize());
    }
    Pieces(const Pieces&) = delete;
    Pieces& operator=(const Pieces&) = delete;

    class Iterator
    {
    public:
        using value_type = Piece;
        using difference_type = std::ptrdiff_t;

        Piece operator*() const { return pieces_->at(node_); }
        Iterator& operator++()
        {
            node_ = pieces_->links_ ? pieces_->following(node_) : nullptr;
            return *this;
        }
        void operator++(int) { ++*this; }
        friend bool operator==(const Iterator& iterator, std::default_sentinel_t) { return iterator.node_ == nullptr; }

    private:
        friend Pieces;
        const Pieces* pieces_ = nullptr;
        const std::uint8_t* node_ = nullptr;
    };

    Iterator begin() const
    {
        Iterator first;
        first.pieces_ = this;
        first.node_ = links_ && string_ ? following(string_.at) : string_.at;
        return first;
    }
    std::default_sentinel_t end() const { return {}; }

private:
    std::size_t nodeSize() const { return string_.type.dataOffset + sizeof(void*); }
    const std::uint8_t* following(const std::uint8_t* node) const
    {
        return order_ == Order::forward ? nextNode(string_, node, nodeSize()) : popNode(string_.world, nodeSize());
    }
    Piece at(const std::uint8_t* node) const
    {
        if (links_) return detail::readPiece(string_, form_, node + links_, string_.type.dataOffset - links_, UINT64_MAX);
        Piece piece = onlyPiece(string_, form_);
        if (string_.type.kind == VYR_KIND_BIT_STRING_INT) piece.data = integerBits_.data();
        return piece;
    }

    Value string_;
    Form form_;
    Order order_;
    std::size_t links_;
    std::array<std::uint8_t, 8> integerBits_{};
};

// Units of all pieces.
std::uint64_t totalUnits(const Value& string);

} // namespace vyr

// The characters of a string as numbers, whatever its form.
//
//     Characters characters{value};
//     while (const auto character = characters.next()) ...
//     if (characters.malformed()) ...
#pragma once

#include <cstdint>
#include <optional>

#include "core/model/pieces.hpp"
#include "core/primitives/utf8.hpp"
#include "core/table/string_types.hpp"

namespace vyr {

// Character strings that are not segmented. The others are not checked.
constexpr bool hasCharacters(const VyrTypeEntry& type)
{
    return kindInfo(type).family == Family::characterString && kindInfo(type).links == Links::none;
}

class Characters
{
public:
    explicit Characters(const Value& string) : width_{static_cast<int>(octetsOf(string.kind().unit, 1))}
    {
        isUtf8_ = width_ == 1 && isUtf8String(string.type);
        const Piece piece = onlyPiece(string, formOf(string.type));
        if (piece.missing()) raise(string.world, Row::nullInInput);
        if (!piece.data) return;
        octets_ = {piece.data, static_cast<std::size_t>(octetsOf(string.kind().unit, piece.units))};
        if (string.type.kind != VYR_KIND_CHAR_STRING_PAD) return;
        while (!octets_.empty() && octets_.back() == ' ') octets_ = octets_.first(octets_.size() - 1); // padding
    }

    std::optional<std::uint32_t> next()
    {
        if (octets_.empty()) return std::nullopt;
        if (isUtf8_) {
            // An overlong form must not pass for the character that a constraint allows: the application sees other octets.
            const int length = utf8Length(octets_.front());
            const std::optional<std::uint32_t> character = takeUtf8(octets_);
            malformed_ = !character || utf8Size(*character) != length;
            return malformed_ ? std::nullopt : character;
        }
        const auto character = static_cast<std::uint32_t>(loadUnsigned(octets_.data(), width_));
        octets_ = octets_.subspan(static_cast<std::size_t>(width_));
        return character;
    }

    // The text is no UTF-8 where next() stopped.
    bool malformed() const { return malformed_; }

    Octets octetsLeft() const { return octets_; }
    int width() const { return width_; }
    bool isUtf8() const { return isUtf8_; }

private:
    Octets octets_;
    int width_;
    bool isUtf8_ = false;
    bool malformed_ = false;
};

} // namespace vyr

// From characters to the codes that PER sends and back (X.691 30.5).
//
// A character takes the bits that the size of its permitted alphabet needs, in the aligned variant the next power of two. Its
// code is its own value when the greatest character fits these bits, else its position in the alphabet.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "core/base/octets.hpp"
#include "core/table/plan.hpp"

namespace vyr {
class PlanMaker;
}

namespace vyr::per {

// For characters of one octet. All characters and codes are below 128.
struct Alphabet
{
    static constexpr std::uint8_t none = 0xFF;

    std::array<std::uint8_t, 256> codeOf;
    std::array<std::uint8_t, 256> characterOf;
    std::uint8_t bits;
    std::uint8_t perWord; // codes in wordBits

    // IA5String, VisibleString and their like: the characters are one range, and each is its own code of 7 or 8 bits. Eight of
    // them are then checked at once.
    bool isRange;
    bool isOwnCode; // the same for an alphabet with gaps, such as PrintableString: eight are moved at once, but checked singly
    std::uint64_t toLowest;  // added to an octet below 0x80, sets its top bit from the lowest character on; once for each octet
    std::uint64_t toOutside; // the same for what lies above the highest

    // Sets the top bit of each octet that is outside the range. One of 0x80 or more may also set that of higher octets.
    std::uint64_t outsideRange(std::uint64_t octets) const
    {
        return (octets | ~(octets + toLowest) | (octets + toOutside)) & 0x8080808080808080;
    }

    bool hasAll(const std::uint8_t* text, std::size_t count) const
    {
        std::uint8_t seen = 0;
        for (; count >= 4; count -= 4, text += 4) seen |= codeOf[text[0]] | codeOf[text[1]] | codeOf[text[2]] | codeOf[text[3]];
        for (; count != 0; --count) seen |= codeOf[*text++];
        return seen != none;
    }
};

// nullptr: the characters are sent as octets.
const Alphabet* planAlphabet(PlanMaker& maker, const TypePlan& type, bool isAligned);

// For BMPString and UniversalString. Compatibility flags change their codes, so this is no part of the plan.
class WideAlphabet
{
public:
    // isIgnored: every character has its own value, in its full width.
    WideAlphabet(const VyrGlobal& world, const TypePlan& type, bool isAligned, bool isIgnored);

    unsigned bits() const { return bits_; }
    std::optional<std::uint32_t> codeOf(std::uint32_t character) const;
    std::optional<std::uint32_t> characterOf(std::uint32_t code) const;

private:
    std::optional<std::uint32_t> positionOf(std::uint32_t character) const;

    unsigned bits_;
    bool isByPosition_ = false;
    std::uint32_t shift_ = 0;             // taken off a character that is sent by its value
    const std::uint32_t* tree_ = nullptr; // an alphabet across several rows; else
    Octets row_;                          // the characters less base_
    const std::uint8_t* positions_ = nullptr;
    std::uint32_t base_ = 0;
};

} // namespace vyr::per

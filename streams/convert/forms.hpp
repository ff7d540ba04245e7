// Octets in binary, in hexadecimal and in base64 (RFC 4648): one reader and one writer for all three.
//
//     const int octet = reader.take(character);
//     if (octet >= 0) writer.put(static_cast<std::uint8_t>(octet), out);      out(character) gets what is written
//
// Both take one character at a time, so a text may be cut anywhere.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "vyr/convert.h"
#include "vyr/values.h"

namespace vyr {

using DataForm = VyrDataForm;

inline constexpr std::string_view base64Digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// What an octet is in a base64 text: the value of a digit, or one of the enumerators below.
struct Base64Meaning
{
    enum : std::uint8_t
    {
        padding = 64,
        passedOver, // white space, control characters and all that is no ASCII may stand anywhere
        noDigit
    };
    static constexpr auto of = [] {
        std::array<std::uint8_t, 256> meanings;
        meanings.fill(passedOver);
        for (int character = '+'; character <= 'z'; ++character) meanings[character] = noDigit;
        for (std::uint8_t value = 0; value < base64Digits.size(); ++value) meanings[base64Digits[value]] = value;
        meanings['='] = padding;
        return meanings;
    }();
};

class FormReader
{
public:
    static constexpr int nothing = -1; // no octet is complete yet
    static constexpr int invalid = -2; // the character can't stand there

    explicit FormReader(DataForm form) : form_{form} {}

    // The octet that a character completes.
    int take(std::uint8_t character)
    {
        switch (form_) {
            case VYR_FORM_HEX: return takeHex(character);
            case VYR_FORM_BASE64: return takeBase64(character);
            default: return character;
        }
    }

    // The octet that the end of the text completes; invalid when the text can't end there.
    int finish() const
    {
        if (taken_ == 0) return nothing;
        return form_ == VYR_FORM_HEX ? static_cast<std::uint8_t>(bits_ << 4) : invalid;
    }

    // An upper bound for the octets in a text of this length.
    static constexpr std::uint64_t mostOctets(std::uint64_t length, DataForm form)
    {
        return form == VYR_FORM_HEX ? (length + 1) / 2 : form == VYR_FORM_BASE64 ? (length + 3) / 4 * 3 : length;
    }

private:
    // White space may stand anywhere.
    int takeHex(std::uint8_t character)
    {
        const std::uint16_t classes = _vyrCharFlags[character];
        if (!(classes & VYR_CHAR_HEX_DIGIT)) return classes & VYR_CHAR_SPACE ? nothing : invalid;
        const std::uint32_t digit = classes & VYR_CHAR_DIGIT ? character - '0' : (character | 0x20) - 'a' + 10;
        bits_ = bits_ << 4 | digit;
        taken_ ^= 1;
        return taken_ ? nothing : static_cast<std::uint8_t>(bits_);
    }

    int takeBase64(std::uint8_t character);

    DataForm form_;
    std::uint8_t taken_ = 0; // characters of an unfinished group
    bool padded_ = false;
    bool ended_ = false; // after a padded group
    std::uint32_t bits_ = 0;
};

// Groups of four characters hold three octets; "xx==" holds one, "xxx=" two, and either ends the data.
inline int FormReader::takeBase64(std::uint8_t character)
{
    const std::uint8_t meaning = Base64Meaning::of[character];
    if (meaning == Base64Meaning::passedOver || ended_) return nothing;
    const bool isPadding = meaning == Base64Meaning::padding;
    if (meaning == Base64Meaning::noDigit || (isPadding && taken_ == 1) || (!isPadding && padded_)) return invalid;

    bits_ = bits_ << 6 | (meaning & 0x3F); // padding in front of a group counts as 0
    taken_ = (taken_ + 1) % 4;
    if (isPadding && taken_ != 1) {
        padded_ = true;
        ended_ = taken_ == 0;
        return nothing;
    }
    constexpr int unused[] = {0, 0, 4, 2}; // low bits that belong to the next octet
    return taken_ == 1 ? nothing : static_cast<std::uint8_t>(bits_ >> unused[taken_]);
}

class FormWriter
{
public:
    explicit FormWriter(DataForm form) : form_{form} {}

    template <class Out>
    void put(std::uint8_t octet, Out&& out)
    {
        if (form_ == VYR_FORM_BINARY) return out(octet);
        const unsigned width = form_ == VYR_FORM_HEX ? 4 : 6;
        bits_ = bits_ << 8 | octet;
        for (pending_ += 8; pending_ >= width;) putDigit(bits_ >> (pending_ -= width), out);
    }

    // Pads the last group of a base64 text.
    template <class Out>
    void finish(Out&& out)
    {
        if (pending_ == 0) return;
        putDigit(bits_ << (6 - pending_), out);
        for (; pending_ < 6; pending_ += 2) out('=');
    }

    // The length of the text for a number of octets.
    static constexpr std::uint64_t sizeOf(std::uint64_t octets, DataForm form)
    {
        return form == VYR_FORM_HEX ? 2 * octets : form == VYR_FORM_BASE64 ? (octets + 2) / 3 * 4 : octets;
    }

private:
    template <class Out>
    void putDigit(std::uint32_t digit, Out&& out)
    {
        out(form_ == VYR_FORM_HEX ? "0123456789ABCDEF"[digit & 0xF] : base64Digits[digit & 0x3F]);
    }

    DataForm form_;
    unsigned pending_ = 0; // bits that no digit shows yet
    std::uint32_t bits_ = 0;
};

} // namespace vyr

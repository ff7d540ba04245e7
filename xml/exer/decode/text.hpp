// The text of a simple value, collected in working memory before it is stored in the value.
//
//     Collected text{decoder, decoder.text, limitOf(frame)};
//     readCharacters(frame, text);
//     text.requireFit(frame, text.total());
//     placeString(builder, type, place, text.octets());
#pragma once

#include <cstdint>
#include <string_view>

#include "coder/decode/budgets.hpp"
#include "xml/exer/decode/decoder.hpp"

namespace vyr::exer::decode {

// Keeps octets up to a limit and counts the rest.
class Collected
{
public:
    Collected(Decoder& decoder, Scratch& octets, std::uint64_t limit = longestValue)
        : decoder_{decoder}, octets_{octets}, limit_{limit}, room_{std::min(limit, workingRoom(decoder.world))}
    {
        octets.clear();
    }

    // The most working memory for a text: bounded when the value's memory is.
    static std::uint64_t workingRoom(const VyrGlobal& world)
    {
        return 2 * std::uint64_t{world.block->budgets.memoryLimit} + 256;
    }

    // The octets of one character are kept whole or not at all; a run of ASCII may be cut anywhere.
    void add(std::string_view character) { add(character, false); }
    void addRun(std::string_view run) { add(run, true); }
    void add(std::uint8_t octet)
    {
        if (++total_ <= room_)
            *octets_.extend(1) = octet;
        else
            overflow({});
    }
    // How many more octets are kept, and the place for at most so many.
    std::uint64_t room() const { return room_ - std::min(total_, room_); }
    std::uint8_t* extend(std::size_t count)
    {
        total_ += count;
        return octets_.extend(count);
    }
    void dropLast(std::size_t count)
    {
        total_ -= count;
        if (octets_.size() > total_) octets_.shorten(static_cast<std::size_t>(total_));
    }

    std::uint64_t total() const { return total_; }
    bool isCut() const { return total_ != octets_.size(); }
    Octets octets() const { return octets_.octets(); }
    std::string_view view() const { return asText(octets()); }

    // A value that was cut is refused with its length, unless its type is extensible.
    void requireFit(const ValueFrame& frame, std::uint64_t length) const
    {
        if (isCut() && !frame.type.plan->isExtensible) decoder_.scanner.fail(Row::sizeOfString, length);
    }

private:
    void add(std::string_view piece, bool mayBeCut)
    {
        total_ += piece.size();
        if (total_ <= room_)
            copyShort(octets_.extend(piece.size()), asOctets(piece).data(), piece.size());
        else
            overflow(mayBeCut ? piece : std::string_view{});
    }
    [[gnu::cold]] void overflow(std::string_view run);

    Decoder& decoder_;
    Scratch& octets_;
    const std::uint64_t limit_;
    const std::uint64_t room_;
    std::uint64_t total_ = 0;
};

// A name, a number or a time, in UTF-8, with the place where it begins. isWord: white space ends it, and that before it is
// skipped. Otherwise it is all text up to the next markup, with the type's WHITESPACE applied. Valid until the next text is
// read.
xml::Text readToken(ValueFrame& frame, bool isWord);

// The pending ASCII characters up to white space, at most the given number. Valid until the next text is read.
std::string_view readAsciiWord(Decoder& decoder, std::size_t most);

// Whether a string type holds a time, which is read as a word.
bool isTime(const TypePlan& type);

// Of a BOOLEAN, by its identifier; isText: or by a digit. Nothing for another text.
std::optional<bool> truthOf(const Type& type, std::string_view name, bool isText);

// Whether a word is a REAL, or an OBJECT IDENTIFIER or RELATIVE-OID. place: as in a ValueFrame.
bool isRealText(const Type& type, std::string_view word);
bool isOidText(const Decoder& decoder, const Type& type, std::string_view word, const std::uint8_t* place);

// Whether the items of a list are words.
bool hasWords(const Type& list);

// Octets as hexadecimal digits and as BASE64 (X.693 21). Both demand that white space or markup follows.
void readHex(ValueFrame& frame, Collected& octets);
void readBase64(ValueFrame& frame, Collected& octets);

// A text that was made here, as the value of a string type. NUL is refused where it would end the text.
void placeText(Decoder& decoder, const TypePlan& type, std::uint8_t* place, std::string_view text);

} // namespace vyr::exer::decode

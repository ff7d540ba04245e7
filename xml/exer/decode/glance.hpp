// A look at a text, to tell without an attempt which types it can't be a value of: a failed attempt takes microseconds, since
// it ends with an exception, and a list of words under USE-UNION may have several for each word.
//
//     Glance glance{frame};
//     while (index != last && glance.rulesOut(*alternatives[index].type, place)) ++index;
//
// What is ruled out here the type's routine would refuse, whatever the flags of the call. It may refuse more.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "xml/exer/decode/decoder.hpp"

namespace vyr::exer::decode {

class Glance
{
public:
    // At what is pending: the next word for an item of a LIST, else all that is left of the content.
    explicit Glance(const ValueFrame& frame)
        : decoder_{frame.decoder}, isWord_{frame.has(isItem)}, hasAttributes_{frame.tag && !frame.tag->attributes.empty()}
    {
    }

    // At the content of the element at the pending start tag.
    explicit Glance(Decoder& decoder)
        : decoder_{decoder}, isElement_{true}, hasAttributes_{!decoder.scanner.tag().attributes.empty()}
    {
    }

    Glance(const Glance&) = delete;
    Glance& operator=(const Glance&) = delete;

    // For a type whose value would be all of the text. place: its own, as in a ValueFrame. Not after a value has been read.
    bool rulesOut(const Type& type, const std::uint8_t* place);

private:
    void look();
    bool isNone(std::string_view text, const Type& type, const std::uint8_t* place);
    bool isNoneWithParts(std::string_view text, const Type& type);
    bool isNoStructure(std::string_view text, const Type& type) const;
    bool isNoNumber(std::string_view text, const Type& type, bool isAmongNames) const;
    bool isNoEnumerator(std::string_view text, const Type& type) const;
    bool isNoBitString(std::string_view text, const Type& type, const std::uint8_t* place) const;
    bool isNoOctetString(std::string_view text, const Type& type, const std::uint8_t* place) const;
    bool isNoString(std::string_view text, const Type& type, const std::uint8_t* place) const;
    bool isTooLong(std::uint64_t length, const Type& type, const std::uint8_t* place) const;

    Decoder& decoder_;
    const bool isElement_ = false;
    const bool isWord_ = false;
    const bool hasAttributes_; // one may tell the type

    bool hasLooked_ = false;
    std::optional<std::string_view> text_; // in decoder.text
    int typesLeft_ = 0;
};

// For a part of a candidate, whose routine would raise an error: whether the part is a simple value or LIST, and its text rules
// that out.
[[gnu::cold]] bool isNoValue(Decoder& decoder, const Type& type, const std::uint8_t* place); // its element is pending
[[gnu::cold]] bool isNoValue(const ValueFrame& content); // the content of an element that has been entered

} // namespace vyr::exer::decode

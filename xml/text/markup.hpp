// Splits XML text that lies in memory into markup and character data, and validates nothing: for the fragment check, the
// printer, and encoders that look into stored documents.
//
//     while (!text.empty()) {
//         const std::string_view characters = takeCharacterData(text);
//         if (!text.empty()) use(takeMarkup(text));
//     }
#pragma once

#include <cstdint>
#include <string_view>

#include "xml/text/ascii.hpp"

namespace vyr {

struct Markup
{
    enum class Kind : std::uint8_t
    {
        startTag,
        emptyTag,
        endTag,
        comment,
        instruction, // also the XML declaration
        cdata,
        declaration // DOCTYPE, with its internal subset
    };

    bool opensElement() const { return kind == Kind::startTag || kind == Kind::emptyTag; }

    Kind kind;
    std::string_view text; // from "<" to ">"
    bool isComplete;       // false: the text ends inside it
};

// What stands before the next "<".
constexpr std::string_view takeCharacterData(std::string_view& text)
{
    const std::string_view characters = text.substr(0, text.find('<'));
    text.remove_prefix(characters.size());
    return characters;
}

// text begins with "<".
Markup takeMarkup(std::string_view& text);

} // namespace vyr

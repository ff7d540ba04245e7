// Which names in an element's text may be namespace prefixes.
//
//     forEachPrefix(text, [&](std::string_view prefix, bool isAlone) { usesSchema |= !isAlone && prefix == "xsd"; });
//
// Before a colon any name may be one, also in a value: there are QNames and XPath. In an attribute a prefix may stand alone, as
// in exclude-result-prefixes="xsd xsi", but so may a word, as in unit="m". Elsewhere such a name is most likely a word.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>

#include "xml/text/fragment_check.hpp"
#include "xml/text/markup.hpp"

namespace vyr {

constexpr bool isInPrefix(char octet)
{
    const auto character = static_cast<std::uint8_t>(octet);
    return isAsciiLetter(character) || isDecimalDigit(character) || octet == '-' || octet == '.' || octet == '_' ||
           character >= 0x80;
}

template <class Visit>
void forEachName(std::string_view text, Visit visit)
{
    for (auto end = text.begin(); end != text.end();) {
        const auto start = std::find_if(end, text.end(), isInPrefix);
        end = std::find_if_not(start, text.end(), isInPrefix);
        if (start != end) visit(std::string_view{start, end});
    }
}

template <class Visit>
void forEachPrefix(std::string_view text, Visit visit)
{
    forEachName(text, [&](std::string_view name) {
        const std::size_t end = static_cast<std::size_t>(name.data() - text.data()) + name.size();
        if (text.substr(end).starts_with(':')) visit(name, false);
    });
    for (takeCharacterData(text); !text.empty(); takeCharacterData(text)) {
        Markup tag = takeMarkup(text);
        while (const auto attribute = tag.opensElement() ? takeAttribute(tag.text) : std::nullopt)
            if (!attribute->name.starts_with("xmlns"))
                forEachName(attribute->value, [&](std::string_view name) { visit(name, true); });
    }
}

} // namespace vyr
